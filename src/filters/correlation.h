// Filters with a kernel that isn't separable. The portable and the vector variant each pass a function
// sums(n, to, rows), which calculates n neighbouring results and writes them to "to". rows(i) is the row of
// pixels under row i of the kernel: rows(i)[j] lies under tap j for the first result.
#pragma once

#include "core/rows.h"
#include "core/scratch.h"
#include "filters/functions.h"
#include "filters/weigh.h"
#include "nimbro/unprefixed.h"

namespace nmb::filters {

// Filters the pixels whose window, of length x length pixels, lies inside the image. All others stay as they
// are.
template <class Sums, class D>
nmbResult correlateInside(Sums sums, uint32_t length, const uint8_t* source, uint32_t width, uint32_t height,
                          uint32_t srcStride, D* result, uint32_t dstStride)
{
    const size_t reach = length / 2;
    const Plane src(source, srcStride);
    const Plane dst(result, dstStride);
    if (width > 2 * reach)
        for (size_t y = 0; y + 2 * reach < height; ++y)
            sums(width - 2 * reach, dst.row(y + reach) + reach, [=](size_t i) { return src.row(y + i); });
    return NIMBRO_RESULT_OK;
}

// The width of an image with kernelWidth / 2 more pixels on both sides.
inline Size paddedWidth(uint32_t width, uint32_t kernelWidth)
{
    return Size(kernelWidth / 2) * 2 + width;
}

// Filters all pixels. They are read from a copy of the image with half a window more on each side, which
// borderType and borderValue fill.
template <class Sums, class D>
nmbResult convolvePadded(Sums sums, uint32_t kernelWidth, uint32_t kernelHeight, const uint8_t* source,
                         uint32_t width, uint32_t height, uint32_t srcStride, D* result, uint32_t dstStride,
                         nmbBorderType borderType, uint8_t borderValue)
{
    const Size stride = paddedWidth(width, kernelWidth);
    const Scratch<uint8_t> padded((Size(kernelHeight / 2) * 2 + height) * stride);
    if (!padded)
        return NIMBRO_RESULT_NO_MEMORY;
    PadImageu8(source, width, height, srcStride, padded, kernelWidth, kernelHeight, borderType, borderValue);
    const Plane<const uint8_t> src(padded, stride.value());
    const Plane dst(result, dstStride);
    for (size_t y = 0; y < height; ++y)
        sums(width, dst.row(y), [=](size_t i) { return src.row(y + i); });
    return NIMBRO_RESULT_OK;
}

struct ValidConvolution {
    const int16_t* src1;
    uint32_t width1, height1, stride1;
    const int16_t* src2;
    uint32_t width2, height2, stride2;
    int32_t* dst;
    uint32_t dstStride;
};

// Convolves src1 with the kernel src2, which is turned by 180 degrees for it. sums(n, to, rows, taps) does
// what sums() at the top of this file does; taps(i) is row i of the turned kernel.
template <class Sums>
void convolveValid(const ValidConvolution& call, Sums sums)
{
    const Plane src(call.src1, call.stride1);
    const Plane dst(call.dst, call.dstStride);
    const size_t pitch = call.stride2 / sizeof(int16_t), n = call.width1 - call.width2 + 1;
    const auto taps = turnedTaps(call.src2, call.width2, call.height2, pitch);
    for (size_t y = 0; y + call.height2 <= call.height1; ++y)
        sums(
            n, dst.row(y), [=](size_t i) { return src.row(y + i); }, taps);
}

} // namespace nmb::filters

// Defines the filters of one variant, C or V, that scale their sums by a power of two. The file that uses
// this macro must have functions correlateScaled() and convolveScaled() for results of type D.
#define NMB_SCALED_CORRELATIONS(variant)                                                                     \
    NMB_CORRELATION(nmbFilterCorrNxNu8##variant, uint8_t)                                                    \
    NMB_CORRELATION(nmbFilterCorrNxNu8s16##variant, int16_t)                                                 \
    NMB_CONVOLUTION(nmbFilterConvolveMxNu8##variant, uint8_t)                                                \
    NMB_CONVOLUTION(nmbFilterConvolveMxNu8s16##variant, int16_t)
#define NMB_CORRELATION(name, D)                                                                             \
    nmbResult name(const int8_t* kernel, uint32_t N, int32_t shift, const uint8_t* src, uint32_t srcWidth,   \
                   uint32_t srcHeight, uint32_t srcStride, D* dst, uint32_t dstStride)                       \
    {                                                                                                        \
        return correlateScaled(kernel, N, shift, src, srcWidth, srcHeight, srcStride, dst, dstStride);       \
    }
#define NMB_CONVOLUTION(name, D)                                                                             \
    nmbResult name(const int16_t* kernel, uint32_t kernelWidth, uint32_t kernelHeight, int32_t shift,        \
                   const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, D* dst,    \
                   uint32_t dstStride, nmbBorderType borderType, uint8_t borderValue)                        \
    {                                                                                                        \
        return convolveScaled(kernel, kernelWidth, kernelHeight, shift, src, srcWidth, srcHeight, srcStride, \
                              dst, dstStride, borderType, borderValue);                                      \
    }
