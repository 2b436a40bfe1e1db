#include "geometry/fixed32.h"

#include <utility>

using namespace nmb::geometry;

int32_t multh_32(int32_t a, int32_t b)
{
    return static_cast<int32_t>((int64_t(a) * b) >> 32);
}

int32_t L_add_diffQ(int32_t a, int16_t qa, int32_t b, int16_t qb, uint16_t* q)
{
    const Aligned both({a, qa}, {b, qb});
    const int32_t sum = static_cast<int32_t>(static_cast<uint32_t>(both.a) + static_cast<uint32_t>(both.b));
    const bool overflows = ((both.a ^ sum) & (both.b ^ sum)) < 0;
    const Fixed32 result =
        overflows ? Fixed32((sum >> 1) ^ INT32_MIN, both.q - 1) : normalised({sum, both.q});
    *q = static_cast<uint16_t>(result.q);
    return result.m;
}

void nmbSwap_fixed32(int32_t* a, uint16_t* qa, int32_t* b, uint16_t* qb)
{
    std::swap(*a, *b);
    std::swap(*qa, *qb);
}

// Newton's method: y becomes y (2 - 2 x y), which converges to 1 / (2 x). x and y are in units of 2^-31.
Fixed32 nmb::geometry::reciprocal(Fixed32 a)
{
    a = normalised(a);
    const int64_t x = magnitude(a).m, high = x >> 16, low = x & 65535;
    int32_t y = 0x55555555;
    for (int i = 0; i < 5; ++i) {
        const int64_t yHigh = y >> 16, yLow = y & 65535;
        const int64_t error = high * yHigh + ((high * yLow + low * yHigh + 0x8000) >> 16) - (1 << 30);
        y = saturated(-int64_t(saturated((error * y + (1 << 28)) >> 29)));
    }
    return normalised({a.m < 0 ? -y : y, 61 - a.q});
}

// Finds the square root bit by bit: 16 bits, then 8 more.
Fixed32 nmb::geometry::root(Fixed32 a)
{
    a = normalised(a);
    if (!a)
        return {};
    if (a.q & 1)
        a = {a.m >> 1, a.q - 1};
    uint32_t rest = static_cast<uint32_t>(a.m), result = 0;
    const auto addBits = [&](uint32_t bit) {
        for (; bit; bit >>= 2) {
            const bool fits = rest >= result + bit;
            rest -= fits ? result + bit : 0;
            result = (result >> 1) + (fits ? bit : 0);
        }
    };
    addBits(1 << 30);
    if (rest < 65536) {
        rest <<= 16;
        result <<= 16;
    } else {
        // The remainder is too large to be shifted by 16 bits. It exceeds the root, so the root's next bit,
        // 1/2, is set. With it, the remainder shrinks by (root + 1/2)^2 - root^2 = root + 1/4, and fits.
        // After the shift, 1/4 is 16384.
        rest = ((rest - result) << 16) - 16384;
        result = (result << 16) | 0x8000;
    }
    addBits(1 << 14);
    result += rest > result;
    return normalised({static_cast<int32_t>(result), a.q / 2 + 8});
}
