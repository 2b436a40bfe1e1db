/*
 * NEON variants of the statistics and the equalisation, built on the same templates as the
 * portable ones. They replace just the inner steps: adding up a line of pixels, rounding the table
 * and looking pixels up in it.
 */
#include "lanes/lookup.h"
#include "lanes/numbers.h"
#include "statistics/functions.h"
#include "statistics/intensity.h"

using namespace nmb::statistics;

void nmbImageIntensityStatsV(const uint8_t* src, uint32_t srcWidth, uint32_t recLeft, uint32_t recTop,
                             uint32_t recWidth, uint32_t recHeight, float* mean, float* variance)
{
    intensityStats({src, srcWidth}, recLeft, recTop, recWidth, recHeight, mean, variance,
                   nmbIntegrateImageLineu8V);
}

// Rounds by adding 0.5 in single precision, where the portable form uses double precision: a value just below
// 0.5 becomes 1 here and 0 there.
void nmbImageHistogramEqualizeu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    const auto round = [](float scale, const uint32_t* counts, uint8_t* table) {
        const auto four = [=](int value) {
            const float32x4_t share = vmulq_n_f32(vcvtq_f32_u32(vld1q_u32(counts + value)), scale);
            return truncated(vaddq_f32(share, vdupq_n_f32(0.5f)));
        };
        // Two groups of four make eight entries. The last narrowing keeps the low byte of each
        // number, so 256 would turn into 0. This can't happen: counts grow up to the total, which
        // gives about 255.5 and is cut to 255.
        for (int value = 0; value < 256; value += 8)
            vst1_u8(table + value, vmovn_u16(vcombine_u16(four(value), four(value + 4))));
    };
    equalize({src, srcStride}, srcWidth, srcHeight, {dst, dstStride}, round, lookUp);
}
