#include "lanes/neon.h"
#include "resampling/copyPixels.h"
#include "resampling/functions.h"
#include "resampling/nearest.h"

#include <cstdio>

using namespace nmb::resampling;

namespace {

// Sets to[i] to the source column, or row, that column, or row, i of the result is copied from.
// NearestSteps::hasStep() must be true.
void setNearest(const NearestStep& axis, uint16_t* to)
{
    const uint64_t step = NearestSteps(axis).step(); // times 2^NearestSteps::fraction
    const uint16x8_t last = vdupq_n_u16(static_cast<uint16_t>(axis.src - 1));
    const uint64x2_t two = vdupq_n_u64(2 * step);
    uint64x2_t pair = vcombine_u64(vcreate_u64(0), vcreate_u64(step));
    const auto four = [&] {
        const uint64x2_t next = vaddq_u64(pair, two);
        const uint32x4_t high = vcombine_u32(vshrn_n_u64(pair, 32), vshrn_n_u64(next, 32));
        pair = vaddq_u64(next, two);
        return vshrn_n_u32(high, NearestSteps::fraction - 32);
    };
    for (uint32_t i = 0; i < axis.dst; i += 8) {
        const uint16x4_t left = four(), right = four();
        vst1q_u16(to + i, vminq_u16(vcombine_u16(left, right), last));
    }
}

} // namespace

int32_t nmbScaleDownNNu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    const Scaling image{{src, srcStride ? srcStride : srcWidth}, srcWidth, srcHeight,
                        {dst, dstStride ? dstStride : dstWidth}, dstWidth, dstHeight};
    const NearestMap map(srcWidth, srcHeight, dstWidth, dstHeight);
    if ((srcWidth == dstWidth && srcHeight == dstHeight) || map.columns.isRefused() || map.rows.isRefused() ||
        !NearestSteps::hasStep(srcWidth, dstWidth) || !NearestSteps::hasStep(srcHeight, dstHeight))
        return nmbScaleDownNNu8C(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
    if (copyPixels(
            image, [&](uint16_t* columns) { setNearest(map.columns, columns); },
            [&](uint16_t* rows) { setNearest(map.rows, rows); }, unalignedScratch))
        return 0;
    if (dstWidth <= 160) // narrow images are scaled without memory, too
        return nmbScaleDownNNu8C(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
    puts("Error - no enough memory");
    return 1;
}
