#include "lanes/neon.h"
#include "resampling/functions.h"
#include "resampling/nearest.h"
#include "resampling/pick.h"
#include "resampling/ratio.h"

#include <cmath>
#include <cstdio>

using namespace nmb::resampling;

namespace {

// Tells pickPixels from which source column each column of the result comes, or the same for rows.
class StepPixels {
public:
    // NearestSteps::hasStep() must be true.
    explicit StepPixels(const NearestStep& step)
        : step_(NearestSteps(step).step()), last_(static_cast<uint16_t>(step.src - 1))
    {
    }

    void next(uint16_t* to, uint32_t n)
    {
        const uint16x8_t last = vdupq_n_u16(last_);
        const uint64x2_t two = vdupq_n_u64(2 * step_);
        uint64x2_t pair = vcombine_u64(vcreate_u64(position_), vcreate_u64(position_ + step_));
        const auto four = [&] {
            const uint64x2_t next = vaddq_u64(pair, two);
            const uint32x4_t high = vcombine_u32(vshrn_n_u64(pair, 32), vshrn_n_u64(next, 32));
            pair = vaddq_u64(next, two);
            return vshrn_n_u32(high, NearestSteps::fraction - 32);
        };
        for (uint32_t i = 0; i < n; i += 8) {
            const uint16x4_t left = four(), right = four();
            vst1q_u16(to + i, vminq_u16(vcombine_u16(left, right), last));
        }
        position_ += n * step_;
    }

private:
    uint64_t step_, position_ = 0; // times 2^NearestSteps::fraction
    uint16_t last_;                // the last source pixel
};

// Scales without tables where both axes have the same simple ratio. Returns false, with nothing written, for
// other ratios. Both steps must be valid.
bool scaleByRatio(Plane<const uint8_t> src, Plane<uint8_t> dst, const NearestMap& map)
{
    const NearestStep &columns = map.columns, &rows = map.rows;
    const StepRatio* const ratio = StepRatio::find(columns.src, columns.dst);
    // The step's error grows evenly along an axis. The exact positions are multiples of 1 / ratio->dst. So
    // while the error is smaller than that, it only changes positions that are integers, and those only if it
    // is negative.
    const auto isSmall = [=](const NearestStep& step) { return std::abs(step.drift) * ratio->dst <= 1; };
    if (!ratio || !ratio->is(rows.src, rows.dst) || !isSmall(columns) || !isSmall(rows))
        return false;
    ratio->scale(src, dst, columns.dst, rows.dst, columns.drift < 0, rows.drift < 0);
    return true;
}

} // namespace

int32_t nmbScaleDownNNu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    const Plane from{src, srcStride ? srcStride : srcWidth};
    const Plane to{dst, dstStride ? dstStride : dstWidth};
    const NearestMap map(srcWidth, srcHeight, dstWidth, dstHeight);
    if (map.columns.isValid && map.rows.isValid && scaleByRatio(from, to, map))
        return 0;
    if ((srcWidth == dstWidth && srcHeight == dstHeight) || map.columns.isRefused() || map.rows.isRefused() ||
        !NearestSteps::hasStep(srcWidth, dstWidth) || !NearestSteps::hasStep(srcHeight, dstHeight))
        return nmbScaleDownNNu8C(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
    if (pickPixels(from, srcWidth, StepPixels(map.columns), StepPixels(map.rows), to, dstWidth, dstHeight,
                   unalignedScratch))
        return 0;
    puts("Error - no enough memory");
    return 1;
}
