#include "core/size.h"
#include "lanes/numbers.h"
#include "resampling/functions.h"
#include "resampling/lines.h"
#include "resampling/scale.h"
#include "resampling/whole.h"

using namespace nmb::resampling;

namespace {

struct Eight {
    using Weight = float;
    using Line = float;

    float32x4_t low, high;

    Eight(float32x4_t low, float32x4_t high) : low(low), high(high) {}
    explicit Eight(uint16x8_t numbers)
        : low(toFloat(vget_low_u16(numbers))), high(toFloat(vget_high_u16(numbers)))
    {
    }
    explicit Eight(uint8x8_t bytes) : Eight(vmovl_u8(bytes)) {}
    explicit Eight(const float* from) : Eight(vld1q_f32(from), vld1q_f32(from + 4)) {}

    Eight(uint8x8_t near, uint8x8_t far, const float* nearWeights, const float* farWeights)
        : Eight(Eight(nearWeights) * Eight(near) + Eight(farWeights) * Eight(far))
    {
    }

    friend Eight operator*(Eight a, Eight b) { return {vmulq_f32(a.low, b.low), vmulq_f32(a.high, b.high)}; }
    friend Eight operator*(Eight a, float b) { return {vmulq_n_f32(a.low, b), vmulq_n_f32(a.high, b)}; }
    friend Eight operator+(Eight a, Eight b) { return {vaddq_f32(a.low, b.low), vaddq_f32(a.high, b.high)}; }

    void store(float* to) const
    {
        vst1q_f32(to, low);
        vst1q_f32(to + 4, high);
    }

    friend uint8x8_t bytes(Eight near, Eight far, float nearWeight, float farWeight)
    {
        return (near * nearWeight + far * farWeight).rounded();
    }

    static float single(float near, float far, float nearWeight, float farWeight)
    {
        return nearWeight * near + farWeight * far;
    }

    uint8x8_t rounded() const
    {
        const auto half = [](float32x4_t numbers) {
            return truncated(vaddq_f32(numbers, vdupq_n_f32(0.5f)));
        };
        return vmovn_u16(vcombine_u16(half(low), half(high)));
    }
};

class RoundedMeans {
public:
    explicit RoundedMeans(uint32_t n)
        : part_(1 / static_cast<float>(n)), shifts_(isPowerOfTwo(n)),
          shift_(vdupq_n_s16(static_cast<int16_t>(-__builtin_ctz(n))))
    {
    }

    uint8x8_t operator()(uint16x8_t sums) const
    {
        return shifts_ ? vmovn_u16(vrshlq_u16(sums, shift_)) : (Eight(sums) * part_).rounded();
    }

private:
    float part_;
    bool shifts_;
    int16x8_t shift_;
};

struct Method : VectorLines<Eight> {
    using VectorLines::VectorLines;

    // Where only one direction is reduced, the other's weights are applied to finished sums.
    static void average(const SpannedRows& rows, uint8_t* to, size_t n)
    {
        const float inner = rows.innerColumn, top = rows.row.firstWeight, bottom = rows.row.lastWeight;
        const auto four = [&](size_t x) {
            const float32x4x4_t spans = vld4q_f32(reinterpret_cast<const float*>(rows.columns + x));
            const float32x4_t first = spans.val[2], last = spans.val[3];
            const auto at = [=](const float* values) { return vld1q_f32(values + x); };
            if (!rows.reducesRows) {
                const auto across = [=](const SpannedRow& row) {
                    const float32x4_t sum =
                        vaddq_f32(vmulq_f32(first, at(row.first)), vmulq_n_f32(at(row.inner), inner));
                    return vaddq_f32(sum, vmulq_f32(last, at(row.last)));
                };
                return rows.row.first == rows.row.last ? across(rows.top)
                                                       : vaddq_f32(vmulq_n_f32(across(rows.top), top),
                                                                   vmulq_n_f32(across(rows.bottom), bottom));
            }
            if (!rows.reducesColumns) {
                const auto down = [&](float* SpannedRow::*values) {
                    float32x4_t sum = vmulq_n_f32(at(rows.top.*values), top);
                    if (rows.hasMiddle())
                        sum = vaddq_f32(sum, vmulq_n_f32(at(rows.middle.*values), rows.innerRow));
                    return vaddq_f32(sum, vmulq_n_f32(at(rows.bottom.*values), bottom));
                };
                return vaddq_f32(vmulq_f32(first, down(&SpannedRow::first)),
                                 vmulq_f32(last, down(&SpannedRow::last)));
            }
            const auto end = [=](float32x4_t weights, float weight, const float* values) {
                return vmulq_f32(vmulq_n_f32(weights, weight), at(values));
            };
            const auto between = [=](const SpannedRow& row, float weight) {
                return vmulq_n_f32(vmulq_n_f32(at(row.inner), weight), inner);
            };
            float32x4_t sum = vaddq_f32(end(first, top, rows.top.first), between(rows.top, top));
            sum = vaddq_f32(sum, end(last, top, rows.top.last));
            if (rows.hasMiddle()) {
                const float32x4_t sides =
                    vaddq_f32(vmulq_f32(first, at(rows.middle.first)), vmulq_f32(last, at(rows.middle.last)));
                sum = vaddq_f32(sum, vaddq_f32(vmulq_n_f32(at(rows.middle.inner), rows.innerRow * inner),
                                               vmulq_n_f32(sides, rows.innerRow)));
            }
            sum = vaddq_f32(sum, end(first, bottom, rows.bottom.first));
            sum = vaddq_f32(sum, between(rows.bottom, bottom));
            return vaddq_f32(sum, end(last, bottom, rows.bottom.last));
        };
        const auto eight = [&](size_t x) { return Eight(four(x), four(x + 4)).rounded(); };
        if (!coverBlocks<8>(0, n, [&](size_t x) { vst1_u8(to + x, eight(x)); })) {
            uint8_t few[8];
            vst1_u8(few, eight(0));
            std::copy_n(few, n, to);
        }
    }

    static void nearest(Plane<const uint8_t> src, uint32_t srcWidth, uint32_t srcHeight, Plane<uint8_t> dst,
                        uint32_t dstWidth, uint32_t dstHeight)
    {
        const ScratchParts<uint32_t, Window> memory({dstWidth, Windows::count(dstWidth)});
        if (!memory)
            return scaleNearest(src, srcWidth, srcHeight, dst, dstWidth, dstHeight);
        const auto [columns, windows] = memory.parts();
        CentreWalk across(srcWidth, dstWidth), down(srcHeight, dstHeight);
        for (uint32_t x = 0; x < dstWidth; ++x)
            columns[x] = across.pixel();
        pickPixels(src, srcWidth, columns, windows, dst, dstWidth, dstHeight,
                   [&](uint32_t) { return down.pixel(); });
    }

    static void whole(Plane<const uint8_t> src, uint32_t srcWidth, uint32_t srcHeight, Plane<uint8_t> dst,
                      uint32_t dstWidth, uint32_t dstHeight)
    {
        if (srcWidth < dstWidth || srcHeight < dstHeight ||
            !reduceWhole<RoundedMeans>(src, srcWidth / dstWidth, srcHeight / dstHeight, dst, dstWidth,
                                       dstHeight))
            scaleWhole(src, srcWidth, srcHeight, dst, dstWidth, dstHeight);
    }
};

} // namespace

nmbResult nmbScaleu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                      uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                      nmbInterpolationType interpolation)
{
    return scale<Method>(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride,
                         interpolation);
}
