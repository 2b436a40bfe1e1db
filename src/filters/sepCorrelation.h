// Correlations with a kernel for columns and one for rows. Passes is a class with the code of the portable or
// the vector variant for n neighbouring results:
//
//     line(width, to, line, taps, count, whole, single)   filters a row as if zeros stood beyond its ends:
//                                                         weighLine() (weigh.h) or weighLineV() (weighV.h).
//                                                         whole(n, to, pixels) filters n windows, the first
//                                                         of which begins at "pixels"; single(sum) makes a
//                                                         result of one sum of products
//     fractions(n, to, rows, height, width, taps)         adds up height x width products with taps in units
//                                                         of 1/2^15, and rounds
//     across(taps, count, shift, use)                     calls use(whole) with a function "whole" for
//                                                         line(): it adds up "count" products along a row,
//                                                         and divides the sum by 2^shift
//     down(n, to, rows, count, taps, shift)               adds up "count" products down a column, and divides
//                                                         the sum by 2^shift
//
// down() writes bytes, the other functions 16-bit integers.
#pragma once

#include "core/convert.h"
#include "core/rows.h"
#include "core/scratch.h"
#include "filters/functions.h"
#include "filters/weigh.h"
#include "nimbro/unprefixed.h"

#include <algorithm>
#include <cstring>

namespace nmb::filters {

// Divides a sum of products by 2^15, the unit of the taps, and rounds it.
inline int16_t fromFraction(uint32_t sum)
{
    return static_cast<int16_t>((sum + 0x4000) >> 15);
}

template <class Passes>
void correlateFractions(const int16_t* kernel, int32_t length, const int16_t* source, uint32_t width,
                        uint32_t height, uint32_t srcStride, int16_t* between, int16_t* result,
                        uint32_t dstStride)
{
    // Drops pairs of zeros, one at either end of the kernel. They don't change any result.
    for (; length > 2 && !kernel[0] && !kernel[length - 1]; length -= 2)
        ++kernel;
    if (length < 1)
        return;
    const size_t count = size_t(length), reach = count / 2;
    const Plane src(source, srcStride);
    const Plane tmp(between, srcStride);
    const Plane dst(result, dstStride);
    // Sums down n columns from column x on.
    const auto down = [=](size_t y, size_t x, size_t n) {
        const size_t first = reach - std::min(reach, y), last = std::min(count, height + reach - y);
        Passes::fractions(
            n, tmp.row(y) + x, [=](size_t i) { return src.row(y + first - reach + i) + x; }, last - first, 1,
            packedTaps(kernel + first, 1));
    };
    const auto whole = [=](size_t n, int16_t* to, const int16_t* from) {
        Passes::fractions(
            n, to, [=](size_t) { return from; }, 1, count, packedTaps(kernel, count));
    };
    const auto across = [=](size_t y) {
        Passes::line(width, dst.row(y), tmp.row(y), kernel, count, whole, fromFraction);
    };
    // Rows of "between" are read again while they are still in the cache. The result may overwrite the
    // source: its rows follow when no sum down the columns needs them any more.
    if (count * srcStride < 28000) {
        for (size_t y = 0; y < height + reach; ++y) {
            if (y < height)
                down(y, 0, width);
            if (y >= reach)
                across(y - reach);
        }
        return;
    }
    // The L1 cache can't hold the rows under a window, but part of their columns.
    constexpr size_t rows = 16, columns = 256;
    for (size_t begin = 0, done = 0; begin < height; begin += rows) {
        const size_t end = std::min<size_t>(begin + rows, height);
        for (size_t x = 0; x < width; x += columns)
            for (size_t y = begin; y < end; ++y)
                down(y, x, std::min(columns, width - x));
        for (; done + reach < end || (done < height && end == height); ++done)
            across(done);
    }
}

// Defines the function "name" for a kernel of "length" taps.
#define NMB_CORRELATE_FRACTIONS(name, length)                                                                \
    void name(const int16_t* kernel, const int16_t* srcImg, uint32_t w, uint32_t h, uint32_t srcStride,      \
              int16_t* tmpImg, int16_t* dstImg, uint32_t dstStride)                                          \
    {                                                                                                        \
        correlateFractions<Passes>(kernel, length, srcImg, w, h, srcStride, tmpImg, dstImg, dstStride);      \
    }

template <class Passes>
nmbResult correlateBytes(const int8_t* rowKernel, uint32_t rowLength, const int8_t* columnKernel,
                         uint32_t columnLength, int32_t kernelShift, const uint8_t* source, uint32_t width,
                         uint32_t height, uint32_t srcStride, uint8_t* result, uint32_t dstStride)
{
    // A ring of the sums along the last columnLength rows, and their taps in the order of the ring
    const ScratchParts<int16_t, int16_t> memory({Size(width) * columnLength, columnLength});
    if (!memory)
        return NIMBRO_RESULT_NO_MEMORY;
    const auto [sums, columnTaps] = memory.parts();
    memset(sums, 0, size_t(width) * columnLength * sizeof *sums);
    // Vector code loads taps of 16 bits faster than bytes. A row kernel has at most 32 taps.
    int16_t rowTaps[32];
    std::copy_n(rowKernel, rowLength, rowTaps);
    const Plane src(source, srcStride);
    const Plane dst(result, dstStride);
    const int32_t first = int32_t(Shifts_Tbl[rowLength]);
    // The taps of both kernels are in units of 1/2^kernelShift. The first pass divides by 2^first, the second
    // by what is left. Shifts beyond 62 give the same results as 62.
    const int32_t second = 2 * std::clamp(kernelShift, -62, 62) - first;
    const auto single = [=](uint32_t sum) { return scaled(int32_t(sum), first); };
    const size_t reach = columnLength / 2, below = columnLength - 1 - reach;
    const auto following = [=](size_t place) { return place + 1 < columnLength ? place + 1 : 0; };
    Passes::across(rowTaps, rowLength, first, [&, sums = sums, columnTaps = columnTaps](auto whole) {
        for (size_t next = 0, place = 0; next < height + below; ++next, place = following(place)) {
            if (next < height)
                Passes::line(width, sums + place * width, src.row(next), rowTaps, rowLength, whole, single);
            if (next < below)
                continue;
            // The window's first row follows the latest one in the ring. Rows outside the image don't count.
            const size_t y = next - below;
            for (size_t i = 0, to = following(place); i < columnLength; ++i, to = following(to))
                columnTaps[to] = y + i - reach < height ? columnKernel[i] : 0;
            Passes::down(
                width, dst.row(y), [=](size_t i) { return sums + i * width; }, columnLength, columnTaps,
                second);
        }
    });
    return NIMBRO_RESULT_OK;
}

} // namespace nmb::filters

// Defines all functions of one variant, C or V. The file that uses this macro must have a class Passes.
#define NMB_SEPARABLE_CORRELATIONS(variant)                                                                  \
    NMB_CORRELATE_FRACTIONS(nmbFilterCorrSep9x9s16##variant, 9)                                              \
    NMB_CORRELATE_FRACTIONS(nmbFilterCorrSep11x11s16##variant, 11)                                           \
    NMB_CORRELATE_FRACTIONS(nmbFilterCorrSep13x13s16##variant, 13)                                           \
    NMB_CORRELATE_FRACTIONS(nmbFilterCorrSep15x15s16##variant, 15)                                           \
    NMB_CORRELATE_FRACTIONS(nmbFilterCorrSep17x17s16##variant, 17)                                           \
    void nmbFilterCorrSepNxNs16##variant(const int16_t* kernel, int32_t knlSize, const int16_t* srcImg,      \
                                         uint32_t w, uint32_t h, uint32_t srcStride, int16_t* tmpImg,        \
                                         int16_t* dstImg, uint32_t dstStride)                                \
    {                                                                                                        \
        correlateFractions<Passes>(kernel, knlSize, srcImg, w, h, srcStride, tmpImg, dstImg, dstStride);     \
    }                                                                                                        \
    nmbResult nmbFilterCorrSepMxNu8##variant(                                                                \
        const int8_t* rowKernel, uint32_t rowKernelLength, const int8_t* colKernel,                          \
        uint32_t colKernelLength, int32_t kernelShift, const uint8_t* src, uint32_t srcWidth,                \
        uint32_t srcHeight, uint32_t srcStride, uint8_t* dst, uint32_t dstStride)                            \
    {                                                                                                        \
        return correlateBytes<Passes>(rowKernel, rowKernelLength, colKernel, colKernelLength, kernelShift,   \
                                      src, srcWidth, srcHeight, srcStride, dst, dstStride);                  \
    }
