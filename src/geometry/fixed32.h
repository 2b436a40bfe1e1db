// Floating point made of integers: a number is m / 2^q, with a mantissa m of 32 bits and its own exponent q.
// Results are normalised: their mantissas use all 31 bits beside the sign. 0 has the exponent 127.
#pragma once

#include "nimbro/geometry.h"
#include "nimbro/unprefixed.h"

#include <algorithm>
#include <cstddef>

namespace nmb::geometry {

struct Fixed32 {
    int32_t m = 0;
    int16_t q = 127;

    constexpr Fixed32() = default;
    constexpr Fixed32(int32_t m, int q) : m(m), q(static_cast<int16_t>(q)) {}

    explicit operator bool() const { return m; }
};

constexpr Fixed32 fixedOne = {0x40000000, 30};

inline int32_t saturated(int64_t value)
{
    return static_cast<int32_t>(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX));
}

inline Fixed32 normalised(Fixed32 a)
{
    if (!a)
        return {};
    const int shift = __builtin_clrsb(a.m);
    return {static_cast<int32_t>(static_cast<uint32_t>(a.m) << shift), a.q + shift};
}

// m / 2^shift, also for shifts beyond 31
inline int32_t shiftedRight(int32_t m, int shift)
{
    return shift > 31 ? 0 : m >> shift;
}

// The mantissas of two numbers, brought to the smaller one of their exponents. One of them may lose low bits.
struct Aligned {
    int32_t a, b;
    int16_t q;

    Aligned(Fixed32 first, Fixed32 second)
    {
        const int16_t d = static_cast<int16_t>(first.q - second.q);
        a = d > 0 ? shiftedRight(first.m, d) : first.m;
        b = d > 0 ? second.m : shiftedRight(second.m, -d);
        q = d > 0 ? second.q : first.q;
    }
};

inline Fixed32 operator-(Fixed32 a)
{
    return {saturated(-int64_t(a.m)), a.q};
}

inline Fixed32 magnitude(Fixed32 a)
{
    return a.m < 0 ? -a : a;
}

inline Fixed32 doubled(Fixed32 a)
{
    return {a.m, a.q - 1};
}

// a * b, but not normalised: for use in sums, as operator+ normalises.
inline Fixed32 product(Fixed32 a, Fixed32 b)
{
    return {multh_32(a.m, b.m), a.q + b.q - 32};
}

inline Fixed32 operator*(Fixed32 a, Fixed32 b)
{
    return normalised(product(a, b));
}

inline Fixed32 operator+(Fixed32 a, Fixed32 b)
{
    // A product that is 0 can have a small exponent. Aligning the other number to that would cut off low
    // bits.
    if (!a || !b)
        return normalised(a ? a : b);
    uint16_t q;
    const int32_t m = L_add_diffQ(a.m, a.q, b.m, b.q, &q);
    return {m, static_cast<int16_t>(q)};
}

inline bool operator>(Fixed32 a, Fixed32 b)
{
    const Aligned both(a, b);
    return both.a > both.b;
}

// 1 / a. a must not be 0.
Fixed32 reciprocal(Fixed32 a);
// The square root of a, which must not be negative.
Fixed32 root(Fixed32 a);

} // namespace nmb::geometry
