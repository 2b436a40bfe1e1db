#include "lanes/inverseV.h"
#include "resampling/functions.h"
#include "resampling/pairs.h"
#include "resampling/perspective.h"

#include <algorithm>

using namespace nmb::resampling;

namespace {

// ARMv7 can't divide vectors. Its estimate of 1 / x, refined twice, is off by the last bit or two.
float32x4_t reciprocal(float32x4_t numbers)
{
#ifdef __ARM_NEON
    return estimatedInverse<2>(numbers);
#else
    return 1 / numbers;
#endif
}

// Steps along a row of the result, four pixels at a time, and calculates their source positions.
class HomogeneousWalk {
public:
    HomogeneousWalk(const Homogeneous& start, const Homogeneous& step)
        : x_(lanes(start.x, step.x)), y_(lanes(start.y, step.y)),
          w_(lanes(start.w, step.w)), step_{4 * step.x, 4 * step.y, 4 * step.w}
    {
        place();
    }

    // Calls point(x, y) with the source positions of the next four pixels.
    template <class Point>
    void next(Point&& point)
    {
        const float32x4_t x = column_, y = row_;
        x_ = vaddq_f32(x_, vdupq_n_f32(step_.x));
        y_ = vaddq_f32(y_, vdupq_n_f32(step_.y));
        w_ = vaddq_f32(w_, vdupq_n_f32(step_.w));
        place(); // for the next call: point() hides the latency
        point(x, y);
    }

    // The source position of the first pixel that next() hasn't reached yet, in homogeneous coordinates
    Homogeneous first() const
    {
        return {vgetq_lane_f32(x_, 0), vgetq_lane_f32(y_, 0), vgetq_lane_f32(w_, 0)};
    }

private:
    void place()
    {
        const float32x4_t part = reciprocal(w_);
        column_ = vmulq_f32(x_, part);
        row_ = vmulq_f32(y_, part);
    }

    static float32x4_t lanes(float start, float step)
    {
        const float numbers[] = {0, 1, 2, 3};
        return vaddq_f32(vdupq_n_f32(start), vmulq_n_f32(vld1q_f32(numbers), step));
    }

    float32x4_t x_, y_, w_, column_, row_;
    Homogeneous step_;
};

// The offsets of the source pixels nearest to some points. "inside" masks the points that lie inside the
// source; the others have offset 0.
struct NearestPoints {
    uint32_t offsets[pointsAhead];
    uint16_t inside[pointsAhead];

    void set(size_t i, float32x4_t x, float32x4_t y, const Source& src)
    {
        const auto nearest = [](float32x4_t position) {
            return vreinterpretq_u32_s32(vcvtq_s32_f32(vaddq_f32(position, vdupq_n_f32(0.5f))));
        };
        // Negative positions become huge unsigned numbers, so one comparison finds the points outside on
        // either side.
        const uint32x4_t column = nearest(x), row = nearest(y);
        const uint32x4_t isInside =
            vandq_u32(vcltq_u32(column, vdupq_n_u32(src.width)), vcltq_u32(row, vdupq_n_u32(src.height)));
        vst1q_u32(offsets + i, vandq_u32(vmlaq_n_u32(column, row, src.pixels.stride), isInside));
        vst1_u16(inside + i, vmovn_u32(isInside));
    }

    uint8x8_t sample(size_t i, const Source& src) const { return gather(src.pixels.data, offsets + i); }
};

template <uint32_t pixelBytes>
struct BilinearPoints {
    FloatPoints points;
    uint16_t inside[pointsAhead];

    void set(size_t i, float32x4_t x, float32x4_t y, const Source& src)
    {
        const int32x4_t left = vcvtq_s32_f32(x), top = vcvtq_s32_f32(y);
        const auto isBefore = [](int32x4_t pixel, uint32_t last) {
            return vcltq_u32(vreinterpretq_u32_s32(pixel), vdupq_n_u32(last));
        };
        const uint32x4_t both =
            vandq_u32(vcgeq_f32(vminq_f32(x, y), vdupq_n_f32(0)),
                      vandq_u32(isBefore(left, src.width - 1), isBefore(top, src.height - 1)));
        const uint32x4_t offset = vmlaq_n_u32(vmulq_n_u32(vreinterpretq_u32_s32(left), pixelBytes),
                                              vreinterpretq_u32_s32(top), src.pixels.stride);
        vst1q_u32(points.offsets + i, vandq_u32(offset, both));
        vst1q_f32(points.x + i, vsubq_f32(x, vcvtq_f32_s32(left)));
        vst1q_f32(points.y + i, vsubq_f32(y, vcvtq_f32_s32(top)));
        vst1_u16(inside + i, vmovn_u32(both));
    }

    uint8x8_t sample(size_t i, const Source& src) const
    {
        return points.sample(i, src.pixels.data, src.pixels.stride);
    }
};

template <class Points, class Single>
void warp(const Source& src, const float* matrix, Plane<uint8_t> dst, uint32_t width, uint32_t height,
          Single&& single)
{
    const Homogeneous step = columnOf(matrix, 0);
    Points points = {};
    warpPerspective(matrix, dst, height, [&](const Homogeneous& start, uint8_t* to) {
        HomogeneousWalk walk(start, step);
        const auto part = [&](size_t first, size_t n) {
            for (size_t i = 0; i < n; i += 4)
                walk.next([&](float32x4_t column, float32x4_t row) { points.set(i, column, row, src); });
            for (size_t i = 0; i < n; i += 8) {
                const uint8x8_t pixels =
                    vand_u8(points.sample(i, src), vmovn_u16(vld1q_u16(points.inside + i)));
                if (i + 8 <= n) {
                    vst1_u8(to + first + i, pixels);
                } else {
                    uint8_t few[8];
                    vst1_u8(few, pixels);
                    std::copy_n(few, 4, to + first + i);
                }
            }
        };
        size_t x = eachPart(width, part);
        for (Homogeneous point = walk.first(); x < width; ++x, point += step)
            single(src, point, to + x);
    });
}

// ---- Three channels: a pixel takes four lanes, of which the last is unused.

// Two neighbouring pixels of three bytes each. Reads exactly these six bytes. Lane 3 is undefined.
struct PixelPair {
    int16x4_t left, right;

    explicit PixelPair(const uint8_t* from)
    {
        uint32x2_t bytes = vdup_n_u32(0);
        bytes = vset_lane_u32(readWord<uint32_t>(from), bytes, 0);
        bytes = vset_lane_u32(readWord<uint32_t>(from + 2), bytes, 1);
        const int16x8_t wide = vreinterpretq_s16_u16(vmovl_u8(vreinterpret_u8_u32(bytes)));
        left = vget_low_s16(wide);
        right = vget_low_s16(vextq_s16(wide, wide, 5));
    }

    float32x4_t mix(float part) const
    {
        return vaddq_f32(vcvtq_f32_s32(vmovl_s16(left)),
                         vmulq_n_f32(vcvtq_f32_s32(vsubl_s16(right, left)), part));
    }
};

void warpThree(const Source& src, const float* matrix, Plane<uint8_t> dst, uint32_t width, uint32_t height)
{
    const Homogeneous step = columnOf(matrix, 0);
    BilinearPoints<3> ahead = {};
    const auto single = [&](size_t i) {
        const FloatPoints& points = ahead.points;
        const uint8_t* const top = src.pixels.data + points.offsets[i];
        const float32x4_t above = PixelPair(top).mix(points.x[i]),
                          below = PixelPair(top + src.pixels.stride).mix(points.x[i]);
        return truncated(vaddq_f32(above, vmulq_n_f32(vsubq_f32(below, above), points.y[i])));
    };
    const auto two = [&](size_t i) { return vmovn_u16(vcombine_u16(single(i), single(i + 1))); };
    const auto four = [&](size_t i, uint8_t* to) {
        static constexpr uint8_t places[] = {0, 1, 2, 4, 5, 6, 8, 9, 10, 12, 13, 14, 16, 16, 16, 16};
        if (!readWord<uint64_t>(reinterpret_cast<const uint8_t*>(ahead.inside + i))) {
            std::fill_n(to, 12, uint8_t(0));
            return;
        }
        const int32x4_t inside = vmovl_s16(vreinterpret_s16_u16(vld1_u16(ahead.inside + i)));
        const uint8x8x2_t pixels = {{vand_u8(two(i), vreinterpret_u8_s32(vget_low_s32(inside))),
                                     vand_u8(two(i + 2), vreinterpret_u8_s32(vget_high_s32(inside)))}};
        vst1_u8(to, vtbl2_u8(pixels, vld1_u8(places)));
        const uint32_t last = vget_lane_u32(vreinterpret_u32_u8(vtbl2_u8(pixels, vld1_u8(places + 8))), 0);
        memcpy(to + 8, &last, sizeof last);
    };
    warpPerspective(matrix, dst, height, [&](const Homogeneous& start, uint8_t* to) {
        HomogeneousWalk walk(start, step);
        const auto part = [&](size_t first, size_t n) {
            for (size_t i = 0; i < n; i += 4)
                walk.next([&](float32x4_t column, float32x4_t row) { ahead.set(i, column, row, src); });
            for (size_t i = 0; i < n; i += 4)
                four(i, to + 3 * (first + i));
        };
        size_t x = eachPart(width, part);
        for (Homogeneous point = walk.first(); x < width; ++x, point += step)
            sampleBilinear<3>(src, point, to + 3 * x);
    });
}

} // namespace

nmbResult nmbWarpPerspectiveu8_v3V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                   uint32_t dstStride, const float* proj, nmbInterpolationType interpolation)
{
    const Source from = {{src, srcStride}, srcWidth, srcHeight};
    if (interpolation > NIMBRO_INTERP_AREA || dstWidth < 4 || !from.isServed())
        return nmbWarpPerspectiveu8_v3C(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight,
                                        dstStride, proj, interpolation);
    if (interpolation == NIMBRO_INTERP_NEAREST)
        warp<NearestPoints>(from, proj, {dst, dstStride}, dstWidth, dstHeight,
                            [](const Source& source, const Homogeneous& point, uint8_t* to) {
                                sampleNearest(source, point, to);
                            });
    else
        warp<BilinearPoints<1>>(from, proj, {dst, dstStride}, dstWidth, dstHeight, sampleBilinear<1>);
    return NIMBRO_RESULT_OK;
}

void nmbWarpPerspectiveu8_v2V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                              const float* proj)
{
    nmbWarpPerspectiveu8_v3V(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride, proj,
                             NIMBRO_INTERP_BILINEAR);
}

void nmbWarpPerspectiveu8V(const uint8_t* src, uint32_t srcwidth, uint32_t srcheight, uint8_t* dst,
                           uint32_t dstwidth, uint32_t dstheight, const float* proj)
{
    nmbWarpPerspectiveu8_v2V(src, srcwidth, srcheight, srcwidth, dst, dstwidth, dstheight, dstwidth, proj);
}

void nmb3ChannelWarpPerspectiveu8_v2V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                      uint32_t dstStride, const float* proj)
{
    const Source from = {{src, srcStride}, srcWidth, srcHeight};
    if (dstWidth >= 4 && from.isServed())
        warpThree(from, proj, {dst, dstStride}, dstWidth, dstHeight);
    else
        nmb3ChannelWarpPerspectiveu8_v2C(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight,
                                         dstStride, proj);
}

void nmb3ChannelWarpPerspectiveu8V(const uint8_t* src, uint32_t srcwidth, uint32_t srcheight, uint8_t* dst,
                                   uint32_t dstwidth, uint32_t dstheight, const float* proj)
{
    nmb3ChannelWarpPerspectiveu8_v2V(src, srcwidth, srcheight, 3 * srcwidth, dst, dstwidth, dstheight,
                                     3 * dstwidth, proj);
}
