#include "resampling/functions.h"
#include "resampling/nearest.h"
#include "resampling/pick.h"

#include <cstdio>

using namespace nmb::resampling;

namespace {

// What pickPixels asks for: the source pixels of neighbouring columns or rows
class StepPixels {
public:
    explicit StepPixels(const NearestSteps& steps) : steps_(steps) {}

    void next(uint16_t* to, uint32_t n)
    {
        const uint32_t end = done_ + n;
        if (steps_.isEven()) {
            EvenSteps even = steps_.from<EvenSteps>(done_);
            for (uint32_t i = 0; i < n; i += 8)
                vst1q_u16(to + i, even.nextEight());
        } else {
            // Stores can't change a local copy, so the compiler can vectorise the loop.
            const NearestSteps steps = steps_;
            for (uint32_t i = done_; i < end; ++i)
                *to++ = static_cast<uint16_t>(steps(i));
        }
        done_ = end;
    }

private:
    NearestSteps steps_;
    uint32_t done_ = 0;
};

} // namespace

int32_t nmbScaleDownNNu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    const NearestMap map(srcWidth, srcHeight, dstWidth, dstHeight);
    if ((srcWidth == dstWidth && srcHeight == dstHeight) || !map.columns.fits() || !map.rows.fits() ||
        srcWidth > UINT16_MAX || srcHeight > UINT16_MAX)
        return nmbScaleDownNNu8C(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
    if (pickPixels({src, srcStride ? srcStride : srcWidth}, srcWidth, StepPixels(map.columns),
                   StepPixels(map.rows), {dst, dstStride ? dstStride : dstWidth}, dstWidth, dstHeight,
                   unalignedScratch))
        return 0;
    puts("Error - no enough memory");
    return 1;
}
