// Doubles chroma rows or columns: what the portable and the vector variant share. Each new sample lies a
// quarter of the way from one source sample to the next, and is 3/4 of the nearer and 1/4 of the other.
#pragma once

#include <cstddef>
#include <cstdint>

namespace nmb::colour {

// Rounds a sum that has "bits" fraction bits; halves are rounded up.
constexpr uint8_t rounded(uint32_t sum, int bits)
{
    return static_cast<uint8_t>((sum + (1u << bits >> 1)) >> bits);
}

constexpr uint8_t blend(uint32_t near, uint32_t far)
{
    return rounded(3 * near + far, 2);
}

// The source of upsampleRow(). OneRow is a row of the image. TwoRows is interpolated between two rows, 3/4
// "near" and 1/4 "far": its values have 2 fraction bits.
struct OneRow {
    static constexpr int bits = 0;
    const uint8_t* row;

    uint32_t operator[](size_t i) const { return row[i]; }
};
struct TwoRows {
    static constexpr int bits = 2;
    const uint8_t *near, *far;

    uint32_t operator[](size_t i) const { return 3 * near[i] + far[i]; }
};

inline void swapPairs(const uint8_t* from, uint8_t* to, size_t n)
{
    for (size_t i = 0; i < n; ++i) {
        const uint8_t cb = from[2 * i];
        to[2 * i] = from[2 * i + 1];
        to[2 * i + 1] = cb;
    }
}

// Sets the first of "count" upsampled samples, and the last one if "count" is even. Both have a source sample
// on one side only, and repeat it. Components is 2 for interleaved (Cb, Cr) pairs, else 1.
template <size_t Components, class Samples>
inline void upsampleEnds(Samples from, uint8_t* dst, size_t count)
{
    for (size_t c = 0; c < Components; ++c) {
        dst[c] = rounded(from[c], from.bits);
        if (count % 2 == 0)
            dst[(count - 1) * Components + c] = rounded(from[(count / 2 - 1) * Components + c], from.bits);
    }
}

template <size_t Components, class Samples>
inline void upsampleRow(Samples from, uint8_t* dst, size_t count)
{
    constexpr size_t next = Components;
    if (!count)
        return;
    upsampleEnds<Components>(from, dst, count);
    for (size_t i = 0; i < (count - 1) / 2; ++i)
        for (size_t c = 0; c < Components; ++c) {
            const uint32_t left = from[i * next + c], right = from[(i + 1) * next + c];
            dst[(2 * i + 1) * next + c] = rounded(3 * left + right, from.bits + 2);
            dst[(2 * i + 2) * next + c] = rounded(left + 3 * right, from.bits + 2);
        }
}

} // namespace nmb::colour
