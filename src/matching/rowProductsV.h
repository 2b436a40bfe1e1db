// Dot products and distances between one vector and four others at once.
#pragma once

#include "lanes/lanes.h"

#include <array>
#include <cstddef>
#include <cstdint>

namespace nmb::matching {

// A block of elements as floats: four from floats, eight from bytes.
inline std::array<float32x4_t, 1> loadBlock(const float* from)
{
    return {vld1q_f32(from)};
}

inline std::array<float32x4_t, 2> loadBlock(const uint8_t* from)
{
    const uint16x8_t wide = vmovl_u8(load<8>(from));
    return {vcvtq_f32_u32(vmovl_u16(vget_low_u16(wide))), vcvtq_f32_u32(vmovl_u16(vget_high_u16(wide)))};
}

// For each of four rows, the sum of n terms of x[i] and row[i]. add(sum, x, row) adds a term in each lane.
// Whole blocks are summed first, then the remaining elements.
template <class T, class Add>
inline float32x4_t sumTerms(const T* x, const float* const (&rows)[4], size_t n, Add add)
{
    float32x4_t sums[4] = {vdupq_n_f32(0), vdupq_n_f32(0), vdupq_n_f32(0), vdupq_n_f32(0)};
    constexpr size_t block = 4 * std::tuple_size_v<decltype(loadBlock(x))>;
    size_t i = 0;
    for (const size_t whole = n - n % block; i < whole;)
        for (const float32x4_t part : loadBlock(x + i)) {
            for (int r = 0; r < 4; ++r)
                sums[r] = add(sums[r], part, vld1q_f32(rows[r] + i));
            i += 4;
        }
    float32x4_t sum = totals(sums[0], sums[1], sums[2], sums[3]);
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

} // namespace nmb::matching
