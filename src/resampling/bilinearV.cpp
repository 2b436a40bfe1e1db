#include "core/assertion.h"
#include "resampling/bilinear.h"
#include "resampling/functions.h"
#include "resampling/lines.h"

using namespace nmb::resampling;

namespace {

struct Q11Numbers {
    using Weight = uint16_t;
    using Line = uint32_t;

    uint32x4_t low, high;

    explicit Q11Numbers(const uint32_t* from) : low(vld1q_u32(from)), high(vld1q_u32(from + 4)) {}
    Q11Numbers(uint8x8_t near, uint8x8_t far, const uint16_t* nearWeights, const uint16_t* farWeights)
    {
        const uint16x8_t a = vmovl_u8(near), b = vmovl_u8(far);
        const uint16x8_t nearWeight = vld1q_u16(nearWeights), farWeight = vld1q_u16(farWeights);
        low = vmlal_u16(vmull_u16(vget_low_u16(a), vget_low_u16(nearWeight)), vget_low_u16(b),
                        vget_low_u16(farWeight));
        high = vmlal_u16(vmull_u16(vget_high_u16(a), vget_high_u16(nearWeight)), vget_high_u16(b),
                         vget_high_u16(farWeight));
    }

    void store(uint32_t* to) const
    {
        vst1q_u32(to, low);
        vst1q_u32(to + 4, high);
    }

    friend uint8x8_t bytes(const Q11Numbers& near, const Q11Numbers& far, uint16_t nearWeight,
                           uint16_t farWeight)
    {
        const auto four = [=](uint32x4_t a, uint32x4_t b) {
            const uint32x4_t sum = vaddq_u32(vmulq_n_u32(a, nearWeight), vdupq_n_u32(1 << 21));
            return vshrn_n_u32(vmlaq_n_u32(sum, b, farWeight), 16);
        };
        return vshrn_n_u16(vcombine_u16(four(near.low, far.low), four(near.high, far.high)), 6);
    }

    static uint32_t single(uint32_t near, uint32_t far, uint32_t nearWeight, uint32_t farWeight)
    {
        return near * nearWeight + far * farWeight;
    }
};

} // namespace

void nmbScaleDownBLu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                       uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    if (dstWidth < 5)
        return nmbScaleDownBLu8C(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
    if (!scaleBilinear<VectorLines<Q11Numbers>>(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight,
                                                dstStride))
        logAssertion("src/lanex/nimbroScaleV", 4155, "buffer");
}
