#include "resampling/bicubic.h"
#include "resampling/functions.h"
#include "resampling/numbers.h"

using namespace nmb;

namespace {

// The weights of the pixels before a point, at it and behind it, for both coordinates
struct CubicWeights {
    float before[4], inner[4]; // column, row; column, row, column behind, row behind

    CubicWeights(float column, float row)
    {
        const float parts[] = {column, row, 1 - column, 1 - row};
        const float32x4_t near = vld1q_f32(parts), far = vaddq_f32(near, vdupq_n_f32(1)),
                          one = vdupq_n_f32(1);
        const float32x4_t n = vaddq_f32(vmulq_n_f32(near, 1.25f), vdupq_n_f32(-2.25f));
        vst1q_f32(inner, vaddq_f32(one, vmulq_f32(near, vmulq_f32(near, n))));
        const float32x4_t f = vaddq_f32(vdupq_n_f32(3.75f), vmulq_n_f32(far, -0.75f));
        const float32x4_t g = vaddq_f32(vdupq_n_f32(-6), vmulq_f32(far, f));
        vst1q_f32(before, vaddq_f32(vdupq_n_f32(3), vmulq_f32(far, g)));
    }
};

// The sum over 3 x 3 pixels that all lie inside
CubicSum sumInner(const Source& src, const CubicTaps& column, const CubicTaps& row)
{
    const CubicWeights weights(column.part, row.part);
    const float across[] = {weights.before[0], weights.inner[0], weights.inner[2]},
                down[] = {weights.before[1], weights.inner[1], weights.inner[3]};
    float sums[3];
    for (size_t i = 0; i < 3; ++i)
        sums[i] = across[i] * down[0] + across[i] * down[1] + across[i] * down[2];

    int32x4_t channels = vdupq_n_s32(0);
    for (size_t j = 0; j < 3; ++j) {
        // Nine bytes, of which no more may be read
        const uint8_t* at = src.pixels.row(row.begin + j) + 3 * size_t(column.begin);
        const uint16x8_t first = vmovl_u8(vld1_u8(at)), last = vmovl_u8(vld1_u8(at + 1));
        const auto add = [&](uint16x4_t pixel, float weight) {
            const float32x4_t product = vmulq_n_f32(toFloat(pixel), weight);
            channels = vaddq_s32(channels, vcvtq_s32_f32(product));
        };
        add(vget_low_u16(first), down[j] * across[0]);
        add(vget_low_u16(vextq_u16(first, first, 3)), down[j] * across[1]);
        add(vget_low_u16(vextq_u16(last, last, 5)), down[j] * across[2]);
    }
    CubicSum sum(sums[2] + (sums[0] + sums[1]));
    int32_t all[4];
    vst1q_s32(all, channels);
    std::copy_n(all, 3, sum.channels);
    return sum;
}

} // namespace

void nmb3ChannelTransformAffineClippedBCu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, const float* affineMatrix, uint8_t* dst,
                                            uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                                            uint32_t* dstBorder)
{
    const Source from = {{src, srcStride}, srcWidth, srcHeight};
    // The first pixel of a row has a fourth row and column of taps, which count only where some are cut off.
    const auto sum = [&](int64_t x, int64_t y, int32_t behind) {
        const CubicTaps column(x, srcWidth, behind), row(y, srcHeight, behind);
        if (column.end - column.begin == behind + 2 && row.end - row.begin == behind + 2)
            return sumInner(from, column, row);
        return CubicSum(from, column, row);
    };
    warpBicubic(
        from, affineMatrix, {dst, dstStride}, dstWidth, dstHeight, dstBorder,
        [&](int64_t x, int64_t y, uint8_t* to) { sum(x, y, 2).writeFirst(to); },
        [&](int64_t x, int64_t y, uint8_t* to) { sum(x, y, 1).write(to); });
}
