#include "lanes/neon.h"
#include "resampling/functions.h"
#include "resampling/nearest.h"
#include "resampling/pick.h"
#include "resampling/ratio.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>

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

// Scales the width by a simple ratio and the height by any other.
[[gnu::noinline]] void scaleRows(const StepRatio& ratio, Plane<const uint8_t> src, Plane<uint8_t> dst,
                                 uint32_t dstWidth, uint32_t dstHeight, StepPixels rows, bool hasEarlyColumns)
{
    eachRows(rows, dstHeight, [&](const uint16_t* sources, uint32_t y, uint32_t n) {
        ratio.scaleRows(src, sources, {dst.row(y), dst.stride}, dstWidth, n, hasEarlyColumns);
    });
}

// Scales without tables where the ratio of the widths is simple. Returns false, with nothing written, for
// others. Sizes must fit 16 bits.
bool scaleByRatio(Plane<const uint8_t> src, uint32_t srcWidth, uint32_t srcHeight, Plane<uint8_t> dst,
                  uint32_t dstWidth, uint32_t dstHeight)
{
    const StepRatio* const ratio = StepRatio::find(srcWidth, dstWidth);
    if (!ratio)
        return false;
    const bool isSplit = std::max(NearestStep::bits(srcWidth, dstWidth),
                                  NearestStep::bits(srcHeight, dstHeight)) > NearestStep::mostBits;
    const NearestStep across(srcWidth, dstWidth, isSplit), down(srcHeight, dstHeight, isSplit);
    // The step's error grows evenly along an axis. The exact positions are multiples of 1 / ratio->dst. So
    // while the error is smaller than that, it only changes positions that are integers, and those only if it
    // is negative.
    const auto isSmall = [=](const NearestStep& step, uint32_t srcSize) {
        return uint64_t(std::abs(step.error())) * (srcSize * ratio->dst) <= 1u << (step.precision & 31);
    };
    if (!across.fits() || !down.fits() || !isSmall(across, srcWidth))
        return false;
    if (ratio->is(srcHeight, dstHeight) && isSmall(down, srcHeight))
        ratio->scale(src, dst, dstWidth, dstHeight, across.error() < 0, down.error() < 0);
    else
        scaleRows(*ratio, src, dst, dstWidth, dstHeight,
                  StepPixels(NearestSteps(srcHeight, dstHeight, isSplit), srcHeight), across.error() < 0);
    return true;
}

// Scales to any size. Returns false, with nothing written, if there is no memory. Not inlined, so that
// scaleByRatio() needn't wait until the registers that this function uses are saved.
[[gnu::noinline]] bool scaleByTables(Plane<const uint8_t> src, uint32_t srcWidth, uint32_t srcHeight,
                                     Plane<uint8_t> dst, uint32_t dstWidth, uint32_t dstHeight,
                                     const NearestMap& map)
{
    return pickPixels(src, srcWidth, StepPixels(map.columns, srcWidth), StepPixels(map.rows, srcHeight), dst,
                      dstWidth, dstHeight, unalignedScratch);
}

} // namespace

int32_t nmbScaleDownNNu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    const Plane from{src, srcStride ? srcStride : srcWidth};
    const Plane to{dst, dstStride ? dstStride : dstWidth};
    const bool fit16Bits = !((srcWidth | srcHeight | dstWidth | dstHeight) >> 16);
    if (fit16Bits && scaleByRatio(from, srcWidth, srcHeight, to, dstWidth, dstHeight))
        return 0;
    const NearestMap map(srcWidth, srcHeight, dstWidth, dstHeight);
    if ((srcWidth == dstWidth && srcHeight == dstHeight) || !map.columns.fits() || !map.rows.fits() ||
        srcWidth > UINT16_MAX || srcHeight > UINT16_MAX)
        return nmbScaleDownNNu8C(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
    if (scaleByTables(from, srcWidth, srcHeight, to, dstWidth, dstHeight, map))
        return 0;
    puts("Error - no enough memory");
    return 1;
}
