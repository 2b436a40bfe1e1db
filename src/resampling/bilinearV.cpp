#include "core/assertion.h"
#include "lanes/numbers.h"
#include "resampling/bilinear.h"
#include "resampling/functions.h"
#include "resampling/interpolateV.h"
#include "resampling/whole.h"

using namespace nmb::resampling;

namespace {

// Eight elements of a line (interpolate.h), each stored as high * 8 + rest: elements have 19 bits, but
// vectors multiply numbers of 16 bits fastest. "high" is the sum for the weights divided by 8, and at most
// 255 * 256: a pixel's two weights add up to q11 (2048), or to q11 + 1 if both were rounded up.
struct Q11Numbers {
    using Weight = uint16_t;
    using Line = uint32_t;
    static constexpr bool holdsAll = true;
    struct Weights;

    uint16x8_t high, rest;

    explicit Q11Numbers(const uint32_t* from)
        : high(vld1q_u16(reinterpret_cast<const uint16_t*>(from))),
          rest(vld1q_u16(reinterpret_cast<const uint16_t*>(from + 4)))
    {
    }
    Q11Numbers(uint16x8_t high, uint16x8_t rest) : high(high), rest(rest) {}

    void store(uint32_t* to) const
    {
        vst1q_u16(reinterpret_cast<uint16_t*>(to), high);
        vst1q_u16(reinterpret_cast<uint16_t*>(to + 4), rest);
    }

    // Returns a function that interpolates eight pixels between two lines.
    static auto mix(uint16_t nearWeight, uint16_t farWeight)
    {
        return [=](const Q11Numbers& near, const Q11Numbers& far) {
            // Four results with 3 fractional bits: sums have 22, 11 from the columns' weights and 11 from the
            // rows'.
            const auto four = [=](auto half) {
                const auto sum = [=](uint16x8_t a, uint16x8_t b) {
                    return vmlal_n_u16(vmull_n_u16(half(a), nearWeight), half(b), farWeight);
                };
                return vshrn_n_u32(vsraq_n_u32(sum(near.high, far.high), sum(near.rest, far.rest), 3), 16);
            };
            return vrshrn_n_u16(vcombine_u16(four([](uint16x8_t a) { return vget_low_u16(a); }),
                                             four([](uint16x8_t a) { return vget_high_u16(a); })),
                                3);
        };
    }
};

// The weights of eight columns, split like the elements: near * 8 + nearRest, and far * 8 + farRest
struct Q11Numbers::Weights {
    uint8_t near[8], far[8], nearRest[8], farRest[8];

    bool set(const uint16_t* nearWeights, const uint16_t* farWeights, uint8_t*)
    {
        const auto split = [](const uint16_t* weights, uint8_t* high, uint8_t* rest) {
            const uint16x8_t all = vld1q_u16(weights);
            const uint8x8_t eighths = vqshrn_n_u16(all, 3); // saturates: 2048 becomes 255, with a rest of 8
            vst1_u8(high, eighths);
            vst1_u8(rest, vsub_u8(vmovn_u16(all), vshl_n_u8(eighths, 3)));
        };
        split(nearWeights, near, nearRest);
        split(farWeights, far, farRest);
        return true;
    }

    Q11Numbers operator()(uint8x8_t a, uint8x8_t b) const
    {
        const uint8x16_t high = vld1q_u8(near), rest = vld1q_u8(nearRest);
        const auto sum = [=](uint8x16_t weights) {
            return vmlal_u8(vmull_u8(a, vget_low_u8(weights)), b, vget_high_u8(weights));
        };
        return {sum(high), sum(rest)};
    }
};

// Does the same as setQ11 for pixels i to i + 7. axis.last must be below 2^24: a float can't hold all larger
// numbers, and one that is rounded up would lie outside the source.
void setEight(const Q11Axis& axis, uint32_t i, const float (&positions)[8])
{
    // As in Axis::set: the last source pixel is stored as the right neighbour of the one before it.
    const int32x4_t lastNear = vdupq_n_s32(static_cast<int32_t>(axis.last - axis.next));
    const float32x4_t last = vdupq_n_f32(static_cast<float>(axis.last));
    const auto weight = [](float32x4_t part) { // rounded from 12 fractional bits to 11
        return vrshrn_n_u32(vcvtq_n_u32_f32(part, 12), 1);
    };
    uint16x4_t near[2], far[2];
    for (uint32_t half = 0; half < 2; ++half) {
        const float32x4_t at = vminq_f32(vmaxq_f32(vld1q_f32(positions + 4 * half), vdupq_n_f32(0)), last);
        const int32x4_t pixel = vminq_s32(toWords(at), lastNear);
        const float32x4_t part = vsubq_f32(at, vcvtq_f32_s32(pixel));
        vst1q_u32(axis.at + i + 4 * half, vreinterpretq_u32_s32(pixel));
        near[half] = weight(vsubq_f32(vdupq_n_f32(1), part));
        far[half] = weight(part);
    }
    vst1q_u16(axis.near + i, vcombine_u16(near[0], near[1]));
    vst1q_u16(axis.far + i, vcombine_u16(far[0], far[1]));
}

struct Q11Method : VectorLines<Q11Numbers> {
    using VectorLines::VectorLines;

    static constexpr auto bilinearByTwo = nmb::resampling::bilinearByTwo;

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
    if (dstWidth < 8)
        return nmbScaleDownBLu8C(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride);
    if (!scaleBilinear<Q11Method>(
            {{src, srcStride}, srcWidth, srcHeight, {dst, dstStride}, dstWidth, dstHeight}))
        logAssertion("src/lanex/nimbroScaleV", 4155, "buffer");
}
