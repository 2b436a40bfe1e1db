#include "lanes/blocks.h"
#include "resampling/functions.h"
#include "resampling/pairs.h"
#include "resampling/remap.h"

#include <algorithm>
#include <cstring>

using namespace nmb::resampling;

namespace {

// ---- Nearest

// True if the source has pixels and their offsets fit 32 bits.
bool hasPixels(const Source& src)
{
    return src.width && src.height && (Size(src.pixels.stride) * src.height).fits();
}

// The source pixels nearest to four points. Positions are rounded in single precision. NaN lies outside the
// source here, but copySingle() takes it for 0: results depend on both.
template <uint32_t pixelBytes>
struct NearestFour {
    uint32x4_t offsets, inside; // "inside" is a mask of the points that lie inside the source.

    NearestFour(const float* columns, const float* rows, const Source& src)
    {
        const float32x4_t x = vld1q_f32(columns), y = vld1q_f32(rows), half = vdupq_n_f32(0.5f);
        const auto nearest = [=](float32x4_t position) {
            return vreinterpretq_u32_s32(vcvtq_s32_f32(vaddq_f32(position, half)));
        };
        const uint32x4_t column = nearest(x), row = nearest(y);
        inside = vandq_u32(
            vcgtq_f32(vminq_f32(x, y), vnegq_f32(half)),
            vandq_u32(vcltq_u32(column, vdupq_n_u32(src.width)), vcltq_u32(row, vdupq_n_u32(src.height))));
        offsets = vandq_u32(vmlaq_n_u32(vmulq_n_u32(column, pixelBytes), row, src.pixels.stride), inside);
    }
};

// The source pixels nearest to up to pointsAhead points. They are copied in blocks.
template <size_t Channels>
struct NearestPixels;

template <>
struct NearestPixels<1> {
    static constexpr size_t block = 8;

    uint32_t offsets[pointsAhead];
    uint8_t inside[pointsAhead];

    void set(size_t i, const float* columns, const float* rows, const Source& src)
    {
        prefetchAhead<32>(columns);
        prefetchAhead<32>(rows);
        const NearestFour<1> low(columns, rows, src), high(columns + 4, rows + 4, src);
        vst1q_u32(offsets + i, low.offsets);
        vst1q_u32(offsets + i + 4, high.offsets);
        vst1_u8(inside + i, vmovn_u16(vcombine_u16(vmovn_u32(low.inside), vmovn_u32(high.inside))));
    }
    void copy(size_t i, const uint8_t* from, uint8_t* to) const
    {
        vst1_u8(to, vand_u8(gather(from, offsets + i), vld1_u8(inside + i)));
    }
};

template <>
struct NearestPixels<4> {
    static constexpr size_t block = 4;

    uint32_t offsets[pointsAhead], inside[pointsAhead];

    void set(size_t i, const float* columns, const float* rows, const Source& src)
    {
        prefetchAhead<16>(columns);
        prefetchAhead<16>(rows);
        const NearestFour<4> four(columns, rows, src);
        vst1q_u32(offsets + i, four.offsets);
        vst1q_u32(inside + i, four.inside);
    }
    void copy(size_t i, const uint8_t* from, uint8_t* to) const
    {
        uint32x4_t pixels = vdupq_n_u32(0);
        pixels = vsetq_lane_u32(readWord<uint32_t>(from + offsets[i]), pixels, 0);
        pixels = vsetq_lane_u32(readWord<uint32_t>(from + offsets[i + 1]), pixels, 1);
        pixels = vsetq_lane_u32(readWord<uint32_t>(from + offsets[i + 2]), pixels, 2);
        pixels = vsetq_lane_u32(readWord<uint32_t>(from + offsets[i + 3]), pixels, 3);
        vst1q_u8(to, vreinterpretq_u8_u32(vandq_u32(pixels, vld1q_u32(inside + i))));
    }
};

template <size_t Channels>
void copySingle(const Source& src, float x, float y, uint8_t* to)
{
    const uint32_t column = toInteger<uint32_t>(x + 0.5f), row = toInteger<uint32_t>(y + 0.5f);
    if (!(x <= -0.5f) && !(y <= -0.5f) && column < src.width && row < src.height)
        std::copy_n(src.pixels.row(row) + Channels * size_t(column), Channels, to);
    else
        std::fill_n(to, Channels, uint8_t(0));
}

// "src" is a copy: through a reference, it would be read again after each store.
template <size_t Channels>
void remapNearest(const Source src, Plane<uint8_t> dst, uint32_t width, uint32_t height, const Maps& maps)
{
    // copySingle() serves the last columns, up to three. Results depend on it: it treats NaN differently.
    const uint32_t whole = width - width % 4;
    const uint8_t* const from = src.pixels.data;
    NearestPixels<Channels> points;
    constexpr size_t block = points.block;
    const auto cover = [](size_t n, auto&& each) {
        if constexpr (block == 4) // n is a multiple of 4, so no block overlaps another.
            for (size_t i = 0; i < n; i += block)
                each(i);
        else
            coverBlocks<block>(0, n, each);
    };
    for (size_t y = 0; y < height; ++y) {
        const float *const columns = maps.x.row(y), *const rows = maps.y.row(y);
        uint8_t* const to = dst.row(y);
        const auto part = [&](const float* columns, const float* rows, uint8_t* to, size_t n) {
            cover(n, [&](size_t i) { points.set(i, columns + i, rows + i, src); });
            cover(n, [&](size_t i) { points.copy(i, from, to + Channels * i); });
        };
        const auto all = [&](size_t x, size_t n) { part(columns + x, rows + x, to + Channels * x, n); };
        if (whole && !coverParts<block>(0, whole, all)) { // the row has only half a block
            float fewColumns[block] = {}, fewRows[block] = {};
            uint8_t few[block * Channels];
            std::copy_n(columns, block / 2, fewColumns);
            std::copy_n(rows, block / 2, fewRows);
            part(fewColumns, fewRows, few, block);
            std::copy_n(few, block / 2 * Channels, to);
        }
        for (size_t x = whole; x < width; ++x)
            copySingle<Channels>(src, columns[x], rows[x], to + Channels * x);
    }
}

// ---- Bilinear

// Points between source pixels: the offset of the pixel to the upper left of each, and how far it lies from
// there towards the right and the lower neighbour. They are valid only where areInner() is true.
template <uint32_t pixelBytes>
struct MixedPoints {
    uint32_t offsets[pointsAhead];
    float x[pointsAhead], y[pointsAhead];
    uint8_t inner[pointsAhead];

    // Sets points i to i + 7. Takes "src" by value: the compiler would read a reference again after each
    // store.
    void set(size_t i, const float* columns, const float* rows, const Source src)
    {
        struct Four {
            uint32x4_t offsets, inner;
            float32x4_t x, y;
        };
        const auto four = [=](float32x4_t x, float32x4_t y) {
            const int32x4_t column = vcvtq_s32_f32(x), row = vcvtq_s32_f32(y);
            const auto isBefore = [](int32x4_t pixel, uint32_t last) {
                return vcltq_u32(vreinterpretq_u32_s32(pixel), vdupq_n_u32(last));
            };
            return Four{vmlaq_n_u32(vmulq_n_u32(vreinterpretq_u32_s32(column), pixelBytes),
                                    vreinterpretq_u32_s32(row), src.pixels.stride),
                        vandq_u32(vcgeq_f32(vminq_f32(x, y), vdupq_n_f32(0)),
                                  vandq_u32(isBefore(column, src.width - 1), isBefore(row, src.height - 1))),
                        vsubq_f32(x, vcvtq_f32_s32(column)), vsubq_f32(y, vcvtq_f32_s32(row))};
        };
        prefetchAhead<32>(columns);
        prefetchAhead<32>(rows);
        const Four low = four(vld1q_f32(columns), vld1q_f32(rows)),
                   high = four(vld1q_f32(columns + 4), vld1q_f32(rows + 4));
        const auto store = [=, this](size_t i, const Four& four) {
            vst1q_u32(offsets + i, four.offsets);
            vst1q_f32(x + i, four.x);
            vst1q_f32(y + i, four.y);
        };
        store(i, low);
        store(i + 4, high);
        vst1_u8(inner + i, vmovn_u16(vcombine_u16(vmovn_u32(low.inner), vmovn_u32(high.inner))));
    }

    // True if points i to i + 7 have all four neighbours inside the source.
    bool areInner(size_t i) const
    {
        uint64_t all;
        memcpy(&all, inner + i, sizeof all);
        return !~all;
    }
};

// Weights of two neighbouring source pixels along one axis. At the border, a point has only one
// neighbour inside the source. Its pair is then the outermost one inside, and the pixel that isn't its
// neighbour has weight 0. Points outside have two weights of 0.
struct WeighedPair {
    uint32x4_t pixel; // index of the first pixel of the pair
    float32x4_t first, second;

    WeighedPair(float32x4_t position, uint32_t size)
    {
        const int32x4_t truncated = vcvtq_s32_f32(position);
        const uint32x4_t isAbove = vcgtq_f32(vcvtq_f32_s32(truncated), position);
        const int32x4_t before = vaddq_s32(truncated, vreinterpretq_s32_u32(isAbove)); // floor(position)
        const int32x4_t inside =
            vminq_s32(vmaxq_s32(before, vdupq_n_s32(0)), vdupq_n_s32(static_cast<int32_t>(size - 2)));
        const int32x4_t shift = vsubq_s32(before, inside); // -1 or 1 at the border
        const uint32x4_t isInner = vceqq_s32(shift, vdupq_n_s32(0)),
                         isBefore = vceqq_s32(shift, vdupq_n_s32(-1)),
                         isLast = vceqq_s32(shift, vdupq_n_s32(1));
        const float32x4_t far = vsubq_f32(position, vcvtq_f32_s32(before)),
                          near = vsubq_f32(vdupq_n_f32(1), far);
        const auto either = [](uint32x4_t a, float32x4_t weight, uint32x4_t b, float32x4_t other) {
            return vreinterpretq_f32_u32(vorrq_u32(vandq_u32(a, vreinterpretq_u32_f32(weight)),
                                                   vandq_u32(b, vreinterpretq_u32_f32(other))));
        };
        first = either(isInner, near, isBefore, far);
        second = either(isInner, far, isLast, near);
        pixel = vreinterpretq_u32_s32(inside);
    }
};

// The weights of the four neighbours of each of four points
struct NeighbourWeights {
    float32x4_t topLeft, topRight, bottomLeft, bottomRight;

    NeighbourWeights(float32x4_t left, float32x4_t right, float32x4_t top, float32x4_t bottom)
        : topLeft(vmulq_f32(left, top)), topRight(vmulq_f32(right, top)), bottomLeft(vmulq_f32(left, bottom)),
          bottomRight(vmulq_f32(right, bottom))
    {
    }
    // x, y: fractions of the positions of points whose neighbours all lie inside
    NeighbourWeights(const float* x, const float* y)
        : NeighbourWeights(vsubq_f32(vdupq_n_f32(1), vld1q_f32(x)), vld1q_f32(x),
                           vsubq_f32(vdupq_n_f32(1), vld1q_f32(y)), vld1q_f32(y))
    {
    }
};

// Returns the weights for four points anywhere, also at the border or outside, and stores the offsets of
// their upper left neighbours.
template <uint32_t pixelBytes>
NeighbourWeights setAnywhere(const Source& src, const float* columns, const float* rows, uint32_t* offsets)
{
    const WeighedPair x(vld1q_f32(columns), src.width), y(vld1q_f32(rows), src.height);
    vst1q_u32(offsets, vmlaq_n_u32(vmulq_n_u32(x.pixel, pixelBytes), y.pixel, src.pixels.stride));
    return {x.first, x.second, y.first, y.second};
}

uint8x8_t mixEight(const Source& src, const uint32_t* offsets, const NeighbourWeights& first,
                   const NeighbourWeights& second)
{
    const Pairs top(src.pixels.data, offsets), bottom(src.pixels.data + src.pixels.stride, offsets);
    const auto half = [&](const NeighbourWeights& weights, auto&& part) {
        const auto weighted = [&](uint8x8_t pixels, float32x4_t weight) {
            return vmulq_f32(toFloat(part(vmovl_u8(pixels))), weight);
        };
        const float32x4_t sum = vaddq_f32(
            vaddq_f32(vaddq_f32(weighted(top.first, weights.topLeft), weighted(top.second, weights.topRight)),
                      weighted(bottom.first, weights.bottomLeft)),
            weighted(bottom.second, weights.bottomRight));
        return truncated(vaddq_f32(sum, vdupq_n_f32(belowHalf)));
    };
    return vmovn_u16(vcombine_u16(half(first, [](uint16x8_t a) { return vget_low_u16(a); }),
                                  half(second, [](uint16x8_t a) { return vget_high_u16(a); })));
}

void remapBilinear(const Source src, Plane<uint8_t> dst, uint32_t width, uint32_t height, const Maps& maps)
{
    MixedPoints<1> ahead;
    for (size_t y = 0; y < height; ++y) {
        const float *columns = maps.x.row(y), *rows = maps.y.row(y);
        uint8_t* to = dst.row(y);
        const auto part = [&](size_t first, size_t n) {
            eachEight(n, [&](size_t i) { ahead.set(i, columns + first + i, rows + first + i, src); });
            eachEight(n, [&](size_t i) {
                const auto write = [&](const uint32_t* offsets, const NeighbourWeights& low,
                                       const NeighbourWeights& high) {
                    vst1_u8(to + first + i, mixEight(src, offsets, low, high));
                };
                if (ahead.areInner(i))
                    return write(ahead.offsets + i, {ahead.x + i, ahead.y + i},
                                 {ahead.x + i + 4, ahead.y + i + 4});
                uint32_t offsets[8];
                const float *const x = columns + first + i, *const y = rows + first + i;
                const NeighbourWeights low = setAnywhere<1>(src, x, y, offsets),
                                       high = setAnywhere<1>(src, x + 4, y + 4, offsets + 4);
                write(offsets, low, high);
            });
        };
        if (!coverParts(0, width, part))
            for (size_t x = 0; x < width; ++x)
                mixNeighbours<1>(src, columns[x], rows[x], to + x);
    }
}

uint8x8_t loadPair(const uint8_t* from)
{
    uint8x8_t pixels = vld1_u8(from);
#ifdef __ARM_NEON
    asm("" : "+w"(pixels)); // keeps clang from loading it through core registers
#endif
    return pixels;
}

// Interpolates two RGBA pixels at once, which hides the latency of each. above[i] points to the upper left
// neighbour of pixel i, weights[i] has the weights of its four neighbours, and halves[i] is added to round.
uint8x8_t mixRgba(const uint8_t* const (&above)[2], uint32_t stride, const float* const (&weights)[2],
                  const float* halves)
{
    uint16x8_t top[2], bottom[2];
    float32x4_t sum[2];
    const auto both = [](auto&& step) {
        step(0);
        step(1);
    };
    const auto weighted = [&](uint16x4_t pixel, int i, int neighbour) {
        return vmulq_n_f32(toFloat(pixel), weights[i][neighbour]);
    };
    both([&](int i) { top[i] = vmovl_u8(loadPair(above[i])); });
    both([&](int i) { bottom[i] = vmovl_u8(loadPair(above[i] + stride)); });
    both([&](int i) { sum[i] = weighted(vget_low_u16(top[i]), i, 0); });
    both([&](int i) { sum[i] = vaddq_f32(sum[i], weighted(vget_high_u16(top[i]), i, 1)); });
    both([&](int i) { sum[i] = vaddq_f32(sum[i], weighted(vget_low_u16(bottom[i]), i, 2)); });
    both([&](int i) { sum[i] = vaddq_f32(sum[i], weighted(vget_high_u16(bottom[i]), i, 3)); });
    both([&](int i) { sum[i] = vaddq_f32(sum[i], vdupq_n_f32(halves[i])); });
    return vmovn_u16(vcombine_u16(truncated(sum[0]), truncated(sum[1])));
}

void remapBilinearRgba(const Source& src, Plane<uint8_t> dst, uint32_t width, uint32_t height,
                       const Maps& maps)
{
    const uint8_t* const pixels = src.pixels.data;
    const uint32_t stride = src.pixels.stride;
    MixedPoints<4> ahead;
    // For each point: the weights of its four neighbours, and the number that is added to round
    float weights[pointsAhead][4], halves[pointsAhead + 1] = {};
    for (size_t y = 0; y < height; ++y) {
        // columns and rows must have at least eight elements, even if n is less.
        const auto part = [&](const float* columns, const float* rows, uint8_t* to, size_t n) {
            uint32_t* const offsets = ahead.offsets;
            eachEight(std::max(n, size_t(8)), [&](size_t i) { ahead.set(i, columns + i, rows + i, src); });
            eachEight(std::max(n, size_t(8)), [&](size_t i) {
                const bool areInner = ahead.areInner(i);
                for (const size_t half : {i, i + 4}) {
                    const NeighbourWeights w =
                        areInner ? NeighbourWeights(ahead.x + half, ahead.y + half)
                                 : setAnywhere<4>(src, columns + half, rows + half, offsets + half);
                    const float32x4x4_t all = {{w.topLeft, w.topRight, w.bottomLeft, w.bottomRight}};
                    vst4q_f32(weights[half], all);
                }
                const int16x8_t inner = vmovl_s8(vreinterpret_s8_u8(vld1_u8(ahead.inner + i)));
                // Where all four neighbours lie inside the source, 1/2 is added to round, which takes
                // 0.49999997 to 1. Elsewhere it is the largest float below 1/2, which rounds exactly. Results
                // depend on this difference.
                const auto chosen = [](int16x4_t mask) {
                    return vbslq_f32(vreinterpretq_u32_s32(vmovl_s16(mask)), vdupq_n_f32(0.5f),
                                     vdupq_n_f32(belowHalf));
                };
                vst1q_f32(halves + i, chosen(vget_low_s16(inner)));
                vst1q_f32(halves + i + 4, chosen(vget_high_s16(inner)));
            });
            const auto mix = [=, &weights, &halves](size_t i, size_t second) {
                return mixRgba({pixels + offsets[i], pixels + offsets[second]}, stride,
                               {weights[i], weights[second]}, halves + i);
            };
            size_t i = 0;
            for (; i + 2 <= n; i += 2)
                vst1_u8(to + 4 * i, mix(i, i + 1));
            if (i < n) {
                const uint32_t pixel = vget_lane_u32(vreinterpret_u32_u8(mix(i, i)), 0);
                memcpy(to + 4 * i, &pixel, sizeof pixel);
            }
        };
        const float *columns = maps.x.row(y), *rows = maps.y.row(y);
        uint8_t* const to = dst.row(y);
        const auto all = [&](size_t x, size_t n) { part(columns + x, rows + x, to + 4 * x, n); };
        if (width && !coverParts(0, width, all)) {
            float fewColumns[8] = {}, fewRows[8] = {};
            copyFew(fewColumns, columns, width);
            copyFew(fewRows, rows, width);
            part(fewColumns, fewRows, to, width);
        }
    }
}

} // namespace

void nmbRemapRGBA8888NNu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                           const float* mapX, const float* mapY, uint32_t mapStride)
{
    const Source from = {{src, srcStride}, srcWidth, srcHeight};
    if (hasPixels(from))
        remapNearest<4>(from, {dst, dstStride}, dstWidth, dstHeight, {{mapX, mapStride}, {mapY, mapStride}});
    else
        nmbRemapRGBA8888NNu8C(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride, mapX,
                              mapY, mapStride);
}

void nmbRemapRGBA8888BLu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                           const float* mapX, const float* mapY, uint32_t mapStride)
{
    const Source from = {{src, srcStride}, srcWidth, srcHeight};
    if (from.isServed())
        remapBilinearRgba(from, {dst, dstStride}, dstWidth, dstHeight,
                          {{mapX, mapStride}, {mapY, mapStride}});
    else
        nmbRemapRGBA8888BLu8C(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride, mapX,
                              mapY, mapStride);
}

nmbResult nmbRemapu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                      uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                      const float* mapX, const float* mapY, uint32_t mapStride,
                      nmbInterpolationType interpolation)
{
    if (interpolation > NIMBRO_INTERP_BILINEAR)
        return NIMBRO_RESULT_BAD_ARGUMENT;
    const Source from = {{src, srcStride}, srcWidth, srcHeight};
    const bool isServed = interpolation == NIMBRO_INTERP_NEAREST ? hasPixels(from) : from.isServed();
    if (!isServed)
        return nmbRemapu8C(src, srcWidth, srcHeight, srcStride, dst, dstWidth, dstHeight, dstStride, mapX,
                           mapY, mapStride, interpolation);
    (interpolation == NIMBRO_INTERP_NEAREST ? remapNearest<1> : remapBilinear)(
        from, {dst, dstStride}, dstWidth, dstHeight, {{mapX, mapStride}, {mapY, mapStride}});
    return NIMBRO_RESULT_OK;
}
