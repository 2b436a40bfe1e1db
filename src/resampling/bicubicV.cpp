#include "lanes/lanes.h"
#include "lanes/numbers.h"
#include "resampling/bicubic.h"
#include "resampling/functions.h"

using namespace nmb::resampling;

namespace {

// The 3 x 3 kernel weights: one vector for each row of taps, whose lanes 0 to 2 are the taps before, at and
// after the point
struct CubicWeights {
    float32x4_t above, beside, below;

    CubicWeights(float column, float row)
    {
        const float parts[] = {column, row, 1 - column, 1 - row};
        const float32x4_t near = vld1q_f32(parts), far = vaddq_f32(near, vdupq_n_f32(1)),
                          one = vdupq_n_f32(1);
        const float32x4_t n = vaddq_f32(vmulq_n_f32(near, 1.25f), vdupq_n_f32(-2.25f));
        const float32x4_t inner = vaddq_f32(one, vmulq_f32(near, vmulq_f32(near, n)));
        const float32x4_t f = vaddq_f32(vdupq_n_f32(3.75f), vmulq_n_f32(far, -0.75f));
        const float32x4_t g = vaddq_f32(vdupq_n_f32(-6), vmulq_f32(far, f));
        const float32x4_t before = vaddq_f32(vdupq_n_f32(3), vmulq_f32(far, g));

        const float32x2x2_t first = vzip_f32(vget_low_f32(before), vget_low_f32(inner));
        const float32x2_t after = vget_high_f32(inner);
        const float32x4_t across = vcombine_f32(first.val[0], after);
        above = vmulq_lane_f32(across, first.val[1], 0);
        beside = vmulq_lane_f32(across, first.val[1], 1);
        below = vmulq_lane_f32(across, after, 1);
    }
};

// The weighted sum over 3 x 3 taps that all lie inside the source. The kernel's four taps along an axis add
// up to 1, and the one that is left out is never positive. So "weights" is at least 1, but for rounding.
struct InnerSum {
    int32x4_t channels; // lane 3 is undefined
    float weights;

    void writeFirst(uint8_t* to) const
    {
        const float32x4_t mean = vcvtq_f32_s32(channels) / vdupq_n_f32(weights);
        store(toWords(vminq_f32(vmaxq_f32(mean, vdupq_n_f32(0)), vdupq_n_f32(255))), to);
    }
    void write(uint8_t* to) const
    {
        if (weights < 1)
            store(channels, to);
        else
            writeFirst(to);
    }

private:
    static void store(int32x4_t channels, uint8_t* to)
    {
        const uint16x4_t narrow = vmovn_u32(vreinterpretq_u32_s32(channels));
        const uint8x8_t bytes = vmovn_u16(vcombine_u16(narrow, narrow));
        const uint32_t pixel = vget_lane_u32(vreinterpret_u32_u8(bytes), 0);
        memcpy(to, &pixel, 3);
    }
};

// Adds up the weighted source pixels; (x, y) is the upper left one. The kernel's last column and row are
// left out, so there are 3 x 3. The sampled point lies to the lower right of the middle one, by the
// fractions column and row.
InnerSum sumInner(Plane<const uint8_t> pixels, size_t x, size_t y, float column, float row)
{
    const CubicWeights weights(column, row);
    const uint8_t* at = pixels.row(y) + 3 * x;
    int32x4_t channels = vdupq_n_s32(0);
    const auto addLine = [&](float32x4_t line) {
        // Three pixels are nine bytes; two overlapping loads avoid reading beyond them.
        const uint16x8_t first = vmovl_u8(load<8>(at)), last = vmovl_u8(load<8>(at + 1));
        const auto add = [&](float32x4_t products) { channels = vaddq_s32(channels, toWords(products)); };
        add(vmulq_lane_f32(toFloat(vget_low_u16(first)), vget_low_f32(line), 0));
        add(vmulq_lane_f32(toFloat(vget_low_u16(vextq_u16(first, first, 3))), vget_low_f32(line), 1));
        add(vmulq_lane_f32(toFloat(vget_low_u16(vextq_u16(last, last, 5))), vget_high_f32(line), 0));
        at = pixels.below(at);
    };
    addLine(weights.above);
    addLine(weights.beside);
    addLine(weights.below);
    const float32x4_t sums = vaddq_f32(vaddq_f32(weights.above, weights.beside), weights.below);
    return {channels, vgetq_lane_f32(sums, 2) + (vgetq_lane_f32(sums, 0) + vgetq_lane_f32(sums, 1))};
}

} // namespace

void nmb3ChannelTransformAffineClippedBCu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, const float* affineMatrix, uint8_t* dst,
                                            uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                                            uint32_t* dstBorder)
{
    const Source from = {{src, srcStride}, srcWidth, srcHeight};
    // The portable variant uses 4 x 4 taps for the first pixel of a span. Here it gets 3 x 3 like the others;
    // only where some of the 4 x 4 lie outside the source, it is calculated as in the portable variant.
    const auto first = [&](int64_t x, int64_t y, uint8_t* to) {
        const CubicTaps column(x, srcWidth, 2), row(y, srcHeight, 2);
        if (column.end - column.begin == 4 && row.end - row.begin == 4)
            sumInner(from.pixels, size_t(column.begin), size_t(row.begin), column.part, row.part)
                .writeFirst(to);
        else
            CubicSum(from, column, row).writeFirst(to);
    };
    const auto others = [&](uint8_t* to, const ClippedSpan& span) {
        ClippedSpan taps = span; // positions of the upper left taps
        taps.x -= 65536;
        taps.y -= 65536;
        const auto single = [&](size_t i) { sampleBicubic(from, span.xAt(i), span.yAt(i), to + 3 * i); };
        const auto run = [&](size_t i, size_t end) {
            const auto part = [](uint32_t position) {
                return static_cast<float>(int32_t(position & 0xFFFF)) * (1 / 65536.0f);
            };
            uint32_t x = static_cast<uint32_t>(taps.xAt(i)), y = static_cast<uint32_t>(taps.yAt(i));
            for (; i < end; ++i, x += uint32_t(span.xStep), y += uint32_t(span.yStep))
                sumInner(from.pixels, x >> 16, y >> 16, part(x), part(y)).write(to + 3 * i);
        };
        const auto limit = [](uint32_t size) {
            return std::min((int64_t(size) - 2) * 65536, int64_t(1) << 32) - 1;
        };
        taps.split(limit(srcWidth), limit(srcHeight), run, single);
    };
    warpBicubic(from, affineMatrix, {dst, dstStride}, dstWidth, dstHeight, dstBorder, first, others);
}
