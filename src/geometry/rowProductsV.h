// A vector against four rows at once.
#pragma once

#include "lanes/neon.h"

#include <cstddef>
#include <cstdint>
#include <cstring>

namespace nmb {

inline float32x2_t pairs(float32x4_t a)
{
    return vpadd_f32(vget_low_f32(a), vget_high_f32(a));
}

// The totals of four vectors.
inline float32x4_t totals(const float32x4_t (&sums)[4])
{
    return vcombine_f32(vpadd_f32(pairs(sums[0]), pairs(sums[1])), vpadd_f32(pairs(sums[2]), pairs(sums[3])));
}

inline float32x4_t loadFour(const float* from)
{
    return vld1q_f32(from);
}

inline float32x4_t loadFour(const uint8_t* from)
{
    uint32_t four;
    memcpy(&four, from, sizeof four);
    return vcvtq_f32_u32(vmovl_u16(vget_low_u16(vmovl_u8(vcreate_u8(four)))));
}

// For each of four rows the sum of its n terms add(sum, x, row). Whole blocks go first, of four floats or
// eight bytes; what is left follows one by one.
template <class T, class Add>
inline float32x4_t sumTerms(const T* x, const float* const (&rows)[4], size_t n, Add add)
{
    float32x4_t sums[4] = {vdupq_n_f32(0), vdupq_n_f32(0), vdupq_n_f32(0), vdupq_n_f32(0)};
    constexpr size_t block = sizeof(T) == 1 ? 8 : 4;
    size_t i = 0;
    for (const size_t whole = n - n % block; i < whole; i += 4) {
        const float32x4_t part = loadFour(x + i);
        for (int r = 0; r < 4; ++r)
            sums[r] = add(sums[r], part, vld1q_f32(rows[r] + i));
    }
    float32x4_t sum = totals(sums);
    for (; i < n; ++i) {
        const float32x4_t column = {rows[0][i], rows[1][i], rows[2][i], rows[3][i]};
        sum = add(sum, vdupq_n_f32(static_cast<float>(x[i])), column);
    }
    return sum;
}

constexpr auto addProduct = [](float32x4_t sum, float32x4_t x, float32x4_t row) {
    return vmlaq_f32(sum, x, row);
};
constexpr auto addSquaredDifference = [](float32x4_t sum, float32x4_t x, float32x4_t row) {
    const float32x4_t difference = vsubq_f32(x, row);
    return vmlaq_f32(sum, difference, difference);
};

} // namespace nmb
