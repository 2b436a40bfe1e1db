#include "matching/descriptor.h"

#include "lanes/lanes.h"
#include "lanes/numbers.h"
#include "matching/functions.h"

#include <algorithm>
#include <array>

using namespace nmb::matching;

namespace {

// Sums of weighted gradients, and of their magnitudes, over the five rows of a band of cells: one for each of
// 16 columns. Only very strong gradients saturate.
struct ColumnSums {
    int16x8_t sums[2] = {vdupq_n_s16(0), vdupq_n_s16(0)};
    uint16x8_t magnitudes[2] = {vdupq_n_u16(0), vdupq_n_u16(0)};

    void add(const uint8_t* after, const uint8_t* before, uint8x16_t weights)
    {
        const uint8x16_t a = vld1q_u8(after), b = vld1q_u8(before);
        add(0, vget_low_u8(a), vget_low_u8(b), vget_low_u8(weights));
        add(1, vget_high_u8(a), vget_high_u8(b), vget_high_u8(weights));
    }

    // Splits the sums into those of the three cells, whose columns are 0 to 4, 5 to 9 and 10 to 14. The four
    // lanes of each result are still to be added up.
    void splitIntoCells(int32x4_t (&cells)[3], uint32x4_t (&magnitudeCells)[3]) const
    {
        alignas(16) static constexpr uint16_t first[2][8] = {{65535, 65535, 65535, 65535, 65535},
                                                             {65535, 65535}};
        const uint16x8_t low = vld1q_u16(first[0]), high = vld1q_u16(first[1]);
        const auto take = [](int16x8_t all, uint16x8_t mask) {
            return vandq_s16(all, vreinterpretq_s16_u16(mask));
        };
        cells[0] = vpaddlq_s16(take(sums[0], low));
        cells[1] = vpadalq_s16(vpaddlq_s16(take(sums[0], vmvnq_u16(low))), take(sums[1], high));
        cells[2] = vpaddlq_s16(take(sums[1], vmvnq_u16(high)));
        magnitudeCells[0] = vpaddlq_u16(vandq_u16(magnitudes[0], low));
        magnitudeCells[1] =
            vpadalq_u16(vpaddlq_u16(vbicq_u16(magnitudes[0], low)), vandq_u16(magnitudes[1], high));
        magnitudeCells[2] = vpaddlq_u16(vbicq_u16(magnitudes[1], high));
    }

private:
    void add(int half, uint8x8_t after, uint8x8_t before, uint8x8_t weights)
    {
        const int16x8_t gradient = vreinterpretq_s16_u16(vsubl_u8(after, before));
        const int16x8_t weighted = vmulq_s16(gradient, vreinterpretq_s16_u16(vmovl_u8(weights)));
        sums[half] = vqaddq_s16(sums[half], weighted);
        magnitudes[half] = vaddq_u16(magnitudes[half], vreinterpretq_u16_s16(vabsq_s16(weighted)));
    }
};

int32x2_t addPairs(int32x4_t a)
{
    return vpadd_s32(vget_low_s32(a), vget_high_s32(a));
}

} // namespace

int32_t nmbDescriptor17x17u8To36s8V(const uint8_t* patch, int8_t* descriptor, int32_t* normSquared)
{
    int32x4_t sums[9];
    for (int band = 0; band < 3; ++band) {
        ColumnSums dx, dy;
        for (int y = cellSide * band; y < cellSide * (band + 1); ++y) {
            const uint8_t* const row = patch + patchSide * (y + 1);
            const uint8x16_t weights = vld1q_u8(gradientWeights[y]);
            dx.add(row + 2, row, weights);
            dy.add(row + patchSide + 1, row - patchSide + 1, weights);
        }
        int32x4_t x[3], y[3];
        uint32x4_t magnitudeX[3], magnitudeY[3];
        dx.splitIntoCells(x, magnitudeX);
        dy.splitIntoCells(y, magnitudeY);
        for (int c = 0; c < 3; ++c) {
            const int32x2_t plain = vpadd_s32(addPairs(x[c]), addPairs(y[c]));
            const int32x2_t magnitude = vpadd_s32(addPairs(vreinterpretq_s32_u32(magnitudeX[c])),
                                                  addPairs(vreinterpretq_s32_u32(magnitudeY[c])));
            sums[3 * band + c] = vshrq_n_s32(vcombine_s32(plain, magnitude), 3);
        }
    }
    int32x4_t squares = vdupq_n_s32(0), largest = vdupq_n_s32(0);
    for (const int32x4_t cell : sums)
        squares = vmlaq_s32(squares, cell, cell);
    const uint32_t square = total(vreinterpretq_u32_s32(squares));
    if (!square)
        return -1;
    const int32x4_t limit = vdupq_n_s32(clampingLimit(square));
    for (int32x4_t& cell : sums) {
        cell = vmaxq_s32(vminq_s32(cell, limit), vnegq_s32(limit));
        largest = vmaxq_s32(largest, vabsq_s32(cell));
    }
    int32x2_t most = vpmax_s32(vget_low_s32(largest), vget_high_s32(largest));
    most = vpmax_s32(most, most);
    const float scale = 127.0f / static_cast<float>(vget_lane_s32(most, 0));
    int32x4_t norm = vdupq_n_s32(0);
    const auto values = [&](int32x4_t cell) {
        const int32x4_t scaled = toWords(vmulq_n_f32(vcvtq_f32_s32(cell), scale));
        norm = vmlaq_s32(norm, scaled, scaled);
        return vmovn_s32(scaled);
    };
    for (int i = 0; i < 8; i += 2)
        vst1_s8(descriptor + 4 * i, vmovn_s16(vcombine_s16(values(sums[i]), values(sums[i + 1]))));
    const int16x4_t last = values(sums[8]);
    const int32x2_t bytes = vreinterpret_s32_s8(vmovn_s16(vcombine_s16(last, last)));
    const int32_t four = vget_lane_s32(bytes, 0);
    memcpy(descriptor + 32, &four, 4);
    *normSquared = total(norm);
    return 0;
}

int32_t nmbDescriptorSampledMeanAndVar36f32V(const float* descriptors, int32_t first, int32_t last,
                                             const uint32_t* indices, float* means, float* vars, uint32_t)
{
    const int32_t n = sampleSize(first, last);
    const float inverse = n ? 1 / static_cast<float>(n) : 0;
    constexpr int vectors = 3;
    for (int j = 0; j < descriptorSize; j += 4 * vectors) {
        float32x4_t sums[vectors], squares[vectors];
        std::fill_n(sums, vectors, vdupq_n_f32(0));
        std::fill_n(squares, vectors, vdupq_n_f32(0));
        // The next descriptor is loaded before this one is added up.
        const auto load = [=](int32_t k) {
            const float* const from = descriptors + size_t(indices[first + k]) * descriptorSize + j;
            return std::array{vld1q_f32(from), vld1q_f32(from + 4), vld1q_f32(from + 8)};
        };
        std::array<float32x4_t, vectors> next = {};
        if (n > 0)
            next = load(0);
        for (int32_t k = 0; k < n; ++k) {
            const std::array<float32x4_t, vectors> now = next;
            next = load(std::min(k + 1, n - 1));
            for (int i = 0; i < vectors; ++i) {
                squares[i] = vmlaq_f32(squares[i], now[i], now[i]);
                sums[i] = vaddq_f32(now[i], sums[i]);
            }
        }
        for (int i = 0; i < vectors; ++i) {
            const float32x4_t mean = vmulq_n_f32(sums[i], inverse);
            vst1q_f32(means + j + 4 * i, mean);
            vst1q_f32(vars + j + 4 * i, vmlsq_f32(squares[i], sums[i], mean));
        }
    }
    return 0;
}
