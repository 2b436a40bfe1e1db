#include "edges/bilateral.h"

#include "edges/functions.h"
#include "lanes/lanes.h"

using namespace nmb;

namespace {

template <int reach>
void filterRow(int n, uint8_t* to, const uint8_t* pixels, const float* values, const float* spatial,
               const float* colour)
{
    uint8_t line[BilateralTile::width];
    for (int x = 0; x < n; x += 4) {
        const float* const around[] = {colour - pixels[x], colour - pixels[x + 1], colour - pixels[x + 2],
                                       colour - pixels[x + 3]};
        float32x4_t sums = vdupq_n_f32(0), weights = sums;
#pragma clang loop unroll_count(4)
        for (int k = 0; k < Disc<reach>::count; ++k) {
            const int at = x + disc<reach>.at[k];
            const uint8_t* const here = pixels + at;
            const float32x4_t weight = vmulq_n_f32(
                float32x4_t{around[0][here[0]], around[1][here[1]], around[2][here[2]], around[3][here[3]]},
                spatial[k]);
            weights = vaddq_f32(weights, weight);
            sums = vmlaq_f32(sums, vld1q_f32(values + at), weight);
        }
        // The quotient can be a little too small.
        float32x4_t inverse = vrecpeq_f32(weights);
        inverse = vmulq_f32(inverse, vrecpsq_f32(weights, inverse));
        const uint32x4_t means = vcvtq_u32_f32(vaddq_f32(vmulq_f32(sums, inverse), vdupq_n_f32(0.5f)));
        const uint16x4_t narrow = vmovn_u32(means);
        const uint32_t four = vget_lane_u32(vreinterpret_u32_u8(vmovn_u16(vcombine_u16(narrow, narrow))), 0);
        memcpy(line + x, &four, sizeof four);
    }
    memcpy(to, line, size_t(n));
}

} // namespace

void nmbBilateralFilter5x5u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              uint8_t* dst, uint32_t dstStride)
{
    filterBilateral<2>(src, srcWidth, srcHeight, srcStride, dst, dstStride, spaceWeight55, colorWeight,
                       filterRow<2>);
}

void nmbBilateralFilter7x7u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              uint8_t* dst, uint32_t dstStride)
{
    filterBilateral<3>(src, srcWidth, srcHeight, srcStride, dst, dstStride, spaceWeight77, colorWeight,
                       filterRow<3>);
}

void nmbBilateralFilter9x9u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              uint8_t* dst, uint32_t dstStride)
{
    filterBilateral<4>(src, srcWidth, srcHeight, srcStride, dst, dstStride, spaceWeight99, colorWeight,
                       filterRow<4>);
}

nmbResult nmbBilateralFilter5x5u8_v2V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, uint8_t* dst, uint32_t dstStride, float sigmaColor,
                                      float sigmaSpace)
{
    if (sigmaColor == 50 && sigmaSpace == 1.0f)
        nmbBilateralFilter5x5u8(src, srcWidth, srcHeight, srcStride, dst, dstStride);
    else
        filterBilateral<2>(src, srcWidth, srcHeight, srcStride, dst, dstStride, sigmaColor, sigmaSpace,
                           filterRow<2>);
    return NIMBRO_RESULT_OK;
}

nmbResult nmbBilateralFilter7x7u8_v2V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, uint8_t* dst, uint32_t dstStride, float sigmaColor,
                                      float sigmaSpace)
{
    if (sigmaColor == 50 && sigmaSpace == 1.5f)
        nmbBilateralFilter7x7u8(src, srcWidth, srcHeight, srcStride, dst, dstStride);
    else
        filterBilateral<3>(src, srcWidth, srcHeight, srcStride, dst, dstStride, sigmaColor, sigmaSpace,
                           filterRow<3>);
    return NIMBRO_RESULT_OK;
}

nmbResult nmbBilateralFilter9x9u8_v2V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, uint8_t* dst, uint32_t dstStride, float sigmaColor,
                                      float sigmaSpace)
{
    if (sigmaColor == 50 && sigmaSpace == 2.0f)
        nmbBilateralFilter9x9u8(src, srcWidth, srcHeight, srcStride, dst, dstStride);
    else
        filterBilateral<4>(src, srcWidth, srcHeight, srcStride, dst, dstStride, sigmaColor, sigmaSpace,
                           filterRow<4>);
    return NIMBRO_RESULT_OK;
}
