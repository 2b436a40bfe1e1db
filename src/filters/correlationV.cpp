#include "filters/correlation.h"

#include "filters/byteKernel.h"
#include "filters/weighV.h"

#include <algorithm>

using namespace nmb::filters;

namespace {

// Adds up the products for 4 neighbouring results, in floats. Each product is rounded before it is added, as
// in the portable variant.
struct SumsOfFloats {
    static constexpr size_t size = 4, groups = 4;
    float32x4_t all = {};

    void add(float32x4_t pixels, float tap) { all = vaddq_f32(all, vmulq_n_f32(pixels, tap)); }
};

// Chooses the fastest function sums() for these taps (correlation.h describes it) and returns walk(sums),
// which filters the image with it. "stride" is the size of a row of pixels in bytes, as sums() reads them;
// "columns" is the number of results in a row.
template <class Taps, class Finish, class Walk>
nmbResult weighWhole(size_t height, size_t width, Taps taps, size_t stride, size_t columns, Finish finish,
                     Walk walk)
{
    const ByteKernel small(height, width, taps, stride, columns);
    if (small)
        return walk([=, &small](size_t n, auto* to, auto rows) { small.weigh(n, to, rows(0), finish); });
    if (small.fitsSign())
        return walk([=](size_t n, auto* to, auto rows) {
            weighV<ShortSums>(n, to, rows, height, width, taps, finish);
        });
    if (columns < LongSumsTwice::size)
        return walk([=](size_t n, auto* to, auto rows) {
            weighV<LongSums>(n, to, rows, height, width, taps, finish);
        });
    return walk([=](size_t n, auto* to, auto rows) {
        weighV<LongSumsTwice>(n, to, rows, height, width, taps, inHalves(finish));
    });
}

// Filters the pixels whose window lies inside the image, in the fastest way for these taps.
template <class Tap, class D, class Finish>
nmbResult correlateWhole(const Tap* kernel, uint32_t length, Finish finish, const uint8_t* src,
                         uint32_t width, uint32_t height, uint32_t srcStride, D* dst, uint32_t dstStride)
{
    const size_t margins = length / 2 * 2;
    if (width <= margins)
        return NIMBRO_RESULT_OK;
    return weighWhole(length, length, packedTaps(kernel, length), srcStride, width - margins, finish,
                      [=](auto sums) {
                          return correlateInside(sums, length, src, width, height, srcStride, dst, dstStride);
                      });
}

template <class D>
nmbResult correlateScaled(const int8_t* kernel, uint32_t length, int32_t shift, const uint8_t* src,
                          uint32_t width, uint32_t height, uint32_t srcStride, D* dst, uint32_t dstStride)
{
    return correlateWhole(kernel, length, ScaledTo<D>(shift), src, width, height, srcStride, dst, dstStride);
}

template <class D>
nmbResult convolveScaled(const int16_t* kernel, uint32_t kernelWidth, uint32_t kernelHeight, int32_t shift,
                         const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride, D* dst,
                         uint32_t dstStride, nmbBorderType borderType, uint8_t borderValue)
{
    return weighWhole(kernelHeight, kernelWidth, turnedTaps(kernel, kernelWidth, kernelHeight, kernelWidth),
                      paddedWidth(width, kernelWidth).value(), width, ScaledTo<D>(shift), [=](auto sums) {
                          return convolvePadded(sums, kernelWidth, kernelHeight, src, width, height,
                                                srcStride, dst, dstStride, borderType, borderValue);
                      });
}

// Divides sums by 16, rounded down, and saturates them to bytes.
struct Sixteenth {
    uint8x16_t operator()(const ShortSums& sums) const
    {
        return vcombine_u8(vqshrun_n_s16(sums.low, 4), vqshrun_n_s16(sums.high, 4));
    }
    uint8x8_t operator()(const LongSums& sums) const
    {
        return vqmovun_s16(vcombine_s16(vqshrn_n_s32(sums.low, 4), vqshrn_n_s32(sums.high, 4)));
    }
};

} // namespace

void nmbFilterCorr3x3s8V(const int8_t* kernel, const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                         uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    correlateWhole(kernel, 3, Sixteenth(), src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

nmbResult nmbFilterCorrNxNu8f32V(const float* kernel, uint32_t N, const uint8_t* src, uint32_t srcWidth,
                                 uint32_t srcHeight, uint32_t srcStride, float* dst, uint32_t dstStride)
{
    constexpr size_t mostTaps = 31;
    if (N > mostTaps)
        return nmbFilterCorrNxNu8f32C(kernel, N, src, srcWidth, srcHeight, srcStride, dst, dstStride);
    const auto taps = packedTaps(kernel, N);

    // Filters the image in tiles, whose pixels are converted to floats once instead of for each tap.
    constexpr size_t width = 64, height = 16, pitch = width + mostTaps - 1;
    float pixels[(height + mostTaps - 1) * pitch];
    const size_t reach = N / 2, margins = 2 * reach;
    const Plane from(src, srcStride);
    const Plane to(dst, dstStride);
    for (size_t top = 0; top + margins < srcHeight; top += height)
        for (size_t left = 0; left + margins < srcWidth; left += width) {
            const size_t n = std::min(width, srcWidth - margins - left),
                         end = std::min(height, srcHeight - margins - top);
            for (size_t y = 0; y < end + N - 1; ++y)
                std::copy_n(from.row(top + y) + left, n + N - 1, pixels + y * pitch);
            for (size_t y = 0; y < end; ++y)
                weighV<SumsOfFloats>(
                    n, to.row(top + y + reach) + left + reach,
                    [&](size_t i) { return pixels + (y + i) * pitch; }, N, N, taps,
                    [](const SumsOfFloats& sums) { return sums.all; });
        }
    return NIMBRO_RESULT_OK;
}

NMB_SCALED_CORRELATIONS(V)

void nmbConvValids16V(const int16_t* src1, uint32_t src1Width, uint32_t src1Height, uint32_t src1Stride,
                      const int16_t* src2, uint32_t src2Width, uint32_t src2Height, uint32_t src2Stride,
                      int32_t* dst, uint32_t dstStride)
{
    convolveValid(
        {src1, src1Width, src1Height, src1Stride, src2, src2Width, src2Height, src2Stride, dst, dstStride},
        [=](size_t n, int32_t* to, auto rows, auto taps) {
            weighV<LongSums>(n, to, rows, src2Height, src2Width, taps, asTheyAre);
        });
}
