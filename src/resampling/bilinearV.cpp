#include "core/assertion.h"
#include "lanes/numbers.h"
#include "resampling/bilinear.h"
#include "resampling/byTwo.h"
#include "resampling/functions.h"
#include "resampling/lines.h"

using namespace nmb::resampling;

namespace {

struct Q11Numbers {
    using Weight = uint16_t;
    using Line = uint32_t;
    static constexpr bool mixesLines = false;
    static constexpr size_t blocksOfRows = 2;
    struct Exact { // there is no faster way
        static bool set(const uint16_t*, const uint16_t*, uint8_t*) { return false; }
    };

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

    // Calls run(mix) once. mix(near, far) takes eight elements of each of two lines, which are source rows
    // interpolated to the width of the result, and interpolates eight pixels between them.
    template <class Run>
    static void withMix(uint16_t nearWeight, uint16_t farWeight, Run&& run)
    {
        const auto eight = [](const Q11Numbers& near, const Q11Numbers& far, auto&& four) {
            return vmovn_u16(vcombine_u16(four(near.low, far.low), four(near.high, far.high)));
        };
        if (nearWeight + farWeight == q11) // near + (far - near) * farWeight: one product
            run([=](const Q11Numbers& near, const Q11Numbers& far) {
                return eight(near, far, [=](uint32x4_t a, uint32x4_t b) {
                    const int32x4_t step = vreinterpretq_s32_u32(vmulq_n_u32(vsubq_u32(b, a), farWeight));
                    const int32x4_t sum = vsraq_n_s32(vreinterpretq_s32_u32(a), step, 11);
                    return vrshrn_n_u32(vreinterpretq_u32_s32(sum), 11);
                });
            });
        else // Both weights ended in 1/2 and were rounded up, so they add up to q11 + 1.
            run([=](const Q11Numbers& near, const Q11Numbers& far) {
                return eight(near, far, [=](uint32x4_t a, uint32x4_t b) {
                    const uint32x4_t sum = vmlaq_n_u32(vmulq_n_u32(a, nearWeight), b, farWeight);
                    return vshrn_n_u32(vaddq_u32(sum, vdupq_n_u32(1 << 21)), 16) >> 6;
                });
            });
    }

    static uint32_t single(uint32_t near, uint32_t far, uint32_t nearWeight, uint32_t farWeight)
    {
        return near * nearWeight + far * farWeight;
    }
};

// Does the same as setQ11 for pixels i to i + 7. axis.last must be below 2^24: a float can't hold all larger
// numbers, and one that is rounded up would lie outside the source.
void setEight(const Q11Axis& axis, uint32_t i, const float (&positions)[8])
{
    // As in Axis::set: the last source pixel is stored as the right neighbour of the one before it.
    const uint32x4_t last = vdupq_n_u32(axis.next ? axis.last : UINT32_MAX);
    const float32x4_t lastPosition = vdupq_n_f32(static_cast<float>(axis.last));
    const auto weight = [](float32x4_t part) {
        return vreinterpretq_u32_s32(toWords(vaddq_f32(vmulq_n_f32(part, q11), vdupq_n_f32(belowHalf))));
    };
    uint16x4_t near[2], far[2];
    for (uint32_t half = 0; half < 2; ++half) {
        const float32x4_t at =
            vminq_f32(vmaxq_f32(vld1q_f32(positions + 4 * half), vdupq_n_f32(0)), lastPosition);
        const int32x4_t whole = toWords(at);
        const uint32x4_t pixel = vreinterpretq_u32_s32(whole), isLast = vcgeq_u32(pixel, last);
        const float32x4_t part = vsubq_f32(at, vcvtq_f32_s32(whole));
        const uint32x4_t first = weight(vsubq_f32(vdupq_n_f32(1), part)), second = weight(part);
        vst1q_u32(axis.at + i + 4 * half, vaddq_u32(pixel, isLast));
        near[half] = vmovn_u32(vbicq_u32(first, isLast));
        far[half] = vmovn_u32(vbslq_u32(isLast, first, second));
    }
    vst1q_u16(axis.near + i, vcombine_u16(near[0], near[1]));
    vst1q_u16(axis.far + i, vcombine_u16(far[0], far[1]));
}

struct Q11Method : VectorLines<Q11Numbers> {
    using VectorLines::VectorLines;

    static constexpr auto byTwo = scaleBilinearByTwo;

    template <class Position>
    static void setAxis(const Q11Axis& axis, Position&& position)
    {
        const auto eight = [&](size_t i) {
            float positions[8];
            for (uint32_t lane = 0; lane < 8; ++lane)
                positions[lane] = position(static_cast<uint32_t>(i) + lane);
            setEight(axis, static_cast<uint32_t>(i), positions);
        };
        if (axis.last >= 1u << 24 || !coverBlocks<8>(0, axis.size, eight))
            for (uint32_t i = 0; i < axis.size; ++i)
                setQ11(axis, i, position(i));
    }
};

} // namespace

void nmbScaleDownBLu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                       uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    if (dstWidth < 5)
        return nmbScaleDownBLu8C(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
    if (!scaleBilinear<Q11Method>(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride))
        logAssertion("src/lanex/nimbroScaleV", 4155, "buffer");
}
