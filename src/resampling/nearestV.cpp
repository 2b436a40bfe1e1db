#include "lanes/neon.h"
#include "resampling/byTwo.h"
#include "resampling/functions.h"
#include "resampling/nearest.h"
#include "resampling/pick.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

using namespace nmb::resampling;

namespace {

// Tells pickPixels from which source column each column of the result comes, or the same for rows.
class StepPixels {
public:
    StepPixels(const NearestSteps& steps, uint32_t src) : steps_(steps), last_(static_cast<uint16_t>(src - 1))
    {
    }

    void next(uint16_t* to, uint32_t n)
    {
        if (steps_.isEven()) {
            even(to, n);
        } else {
            // Stores can't change a local copy, so the compiler can vectorise the loop.
            const NearestSteps steps = steps_;
            for (uint32_t i = 0; i < n; ++i)
                to[i] = static_cast<uint16_t>(steps(done_ + i));
        }
        done_ += n;
    }

private:
    void even(uint16_t* to, uint32_t n) const
    {
        const uint32_t step = steps_.step();
        const int32x4_t shift = vdupq_n_s32(-static_cast<int32_t>(std::min(steps_.shift(), 32u)));
        const uint32x4_t fourSteps = vdupq_n_u32(4 * step);
        uint32x4_t low = vmulq_n_u32(vaddq_u32(vdupq_n_u32(done_), uint32x4_t{0, 1, 2, 3}), step);
        for (uint32_t i = 0; i < n; i += 8) {
            const uint32x4_t high = vaddq_u32(low, fourSteps);
            const uint16x8_t pixels =
                vcombine_u16(vmovn_u32(vshlq_u32(low, shift)), vmovn_u32(vshlq_u32(high, shift)));
            vst1q_u16(to + i, vminq_u16(pixels, vdupq_n_u16(last_)));
            low = vaddq_u32(high, fourSteps);
        }
    }

    NearestSteps steps_;
    uint32_t done_ = 0;
    uint16_t last_; // the last source pixel
};

} // namespace

int32_t nmbScaleDownNNu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    const NearestMap map(srcWidth, srcHeight, dstWidth, dstHeight);
    if ((srcWidth == dstWidth && srcHeight == dstHeight) || !map.columns.fits() || !map.rows.fits() ||
        srcWidth > UINT16_MAX || srcHeight > UINT16_MAX)
        return nmbScaleDownNNu8C(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
    const Plane from{src, srcStride ? srcStride : srcWidth};
    const Plane to{dst, dstStride ? dstStride : dstWidth};
    if (ReduceRow* const reduceRow = rowReducer(srcWidth, dstWidth)) {
        // Exact positions are whole numbers here. The step's error grows evenly along the row. So while it
        // stays below one pixel, it changes no position if it is positive, and all but the first if negative.
        const double drift = map.columns.drift();
        if (std::abs(drift) <= 1) {
            for (uint32_t y = 0; y < dstHeight; ++y)
                reduceRow(from.row(map.rows(y)), to.row(y), dstWidth, drift < 0);
            return 0;
        }
    }
    if (pickPixels(from, srcWidth, StepPixels(map.columns, srcWidth), StepPixels(map.rows, srcHeight), to,
                   dstWidth, dstHeight, unalignedScratch))
        return 0;
    puts("Error - no enough memory");
    return 1;
}
