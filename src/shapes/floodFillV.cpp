#include "lanes/lanes.h"
#include "shapes/floodFill.h"
#include "shapes/functions.h"

using namespace nmb::shapes::flood;

namespace {

struct SkipVectors {
    template <bool IsCopy>
    uint32_t operator()(Row<IsCopy> row, uint32_t x, uint32_t end) const
    {
        const uint8x16_t seedValue = vdupq_n_u8(row.seedValue);
        const auto closed = [&](uint32_t at) {
            const uint8x16_t dst = vld1q_u8(row.dst + at);
            return IsCopy ? veorq_u8(dst, seedValue)
                          : vorrq_u8(veorq_u8(vld1q_u8(row.src + at), seedValue), dst);
        };
        for (; x + 32 <= end; x += 32) {
            const uint8x16_t both = vorrq_u8(closed(x), closed(x + 16));
            const uint8x8_t any = vorr_u8(vget_low_u8(both), vget_high_u8(both));
            if (vget_lane_u64(vreinterpret_u64_u8(any), 0))
                break;
        }
        return x;
    }
};

} // namespace

void nmbFloodfillSimpleu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride, uint32_t seedX, uint32_t seedY, uint8_t newValue,
                           nmbConnectedComponent* component, uint8_t connectivity, void* lineBuffer)
{
    fillSimple<SkipVectors>(src, srcWidth, srcHeight, srcStride, dst, dstStride, seedX, seedY, newValue,
                            component, connectivity, lineBuffer);
}

nmbResult nmbFloodfillMergedu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint8_t* dst, uint32_t dstStride, uint32_t seedX, uint32_t seedY,
                                uint8_t newValue, nmbConnectedComponent* component, uint8_t connectivity)
{
    return fillMerged<SkipVectors>(src, srcWidth, srcHeight, srcStride, dst, dstStride, seedX, seedY,
                                   newValue, component, connectivity);
}
