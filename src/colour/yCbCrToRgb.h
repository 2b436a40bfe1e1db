// Converts full-range BT.601 to RGB: a single pixel, and the loops over an image, which the portable and the
// vector variant share.
#pragma once

#include "colour/chromaRows.h"
#include "colour/functions.h"
#include "core/pixels.h"
#include "core/rows.h"
#include "lanes/prefetch.h"

#include <algorithm>

namespace nmb::colour {

// R = Y + 1.402 Cr, G = Y - 0.344 Cb - 0.714 Cr, B = Y + 1.772 Cb, where grey has Cb = Cr = 0. The weights
// have 8 fraction bits.
constexpr int redCr = 359, greenCb = -88, greenCr = -183, blueCb = 454;

// What a chroma pair adds to red, green and blue, times 256. Each term includes 128, which rounds the result.
struct ChromaTerms {
    int red, green, blue;

    explicit ChromaTerms(ChromaPair pair)
        : red(redCr * (pair.cr - 128) + 128),
          green(greenCb * (pair.cb - 128) + greenCr * (pair.cr - 128) + 128),
          blue(blueCb * (pair.cb - 128) + 128)
    {
    }
};

inline Colour rgbOf(uint8_t luma, ChromaTerms terms)
{
    const auto component = [=](int term) {
        return static_cast<uint8_t>(std::clamp((256 * luma + term) >> 8, 0, 255));
    };
    return {component(terms.red), component(terms.green), component(terms.blue), 255};
}

// The chroma of a row. chroma[k] is its pair k, either from a row of Cb and one of Cr (ChromaPlanes), or from
// a row of pairs (ChromaPairs).
struct ChromaPlanes {
    const uint8_t *cb, *cr;

    ChromaPair operator[](size_t k) const { return {cb[k], cr[k]}; }
};

struct ChromaPairs {
    const uint8_t* pairs;

    ChromaPair operator[](size_t k) const { return {pairs[2 * k], pairs[2 * k + 1]}; }
};

// Converts a row pixel by pixel; every Step pixels share a chroma pair.
template <class Layout, int Step, class Chroma>
void convertSingly(const uint8_t* luma, Chroma chroma, uint8_t* dst, int32_t length)
{
    const auto convert = [=](int32_t i, ChromaTerms terms) {
        Layout::store(dst + i * Layout::bytes, rgbOf(luma[i], terms));
    };
    for (int32_t k = 0; k < length / Step; ++k) {
        const ChromaTerms terms(chroma[k]);
        for (int32_t i = 0; i < Step; ++i)
            convert(k * Step + i, terms);
    }
    if (length % Step > 0)
        convert(length - 1, ChromaTerms(chroma[length / Step]));
}

// A row of luma, and where its pixels are written
struct LumaRow {
    const uint8_t* luma;
    uint8_t* dst;
};

// Converts an image: calls Variant::convert<Layout, columns that share a chroma pair>(width, chroma, row) for
// its rows, or convert<...>(width, chroma, upper row, lower row) for two rows of a 4:2:0 image that share
// their chroma. chroma(k) returns row k of the chroma planes; these have no gaps if "packed".
// Variant::Rows<Layout, sampling>{dst, dstStride}.row(y) returns the address of the destination's row y.
template <class Variant, class Layout, Sampling sampling, class Chroma>
inline void convertImage(uint32_t width, uint32_t height, const uint8_t* luma, uint32_t lumaStride,
                         uint8_t* dst, uint32_t dstStride, bool packed, Chroma chroma)
{
    constexpr int step = sharedColumns(sampling);
    if (rowsCanJoin(sampling, width))
        joinRows(width, height, packed && lumaStride == width && dstStride == width * Layout::bytes);
    const typename Variant::template Rows<Layout, sampling> image{dst, dstStride};
    const auto at = [&](size_t y) { return LumaRow{luma + y * lumaStride, image.row(y)}; };
    eachChromaRow(sampling, height, [&](ChromaRow row) {
        if (sampling == Sampling::s420 && row.lumaRows == 2) {
            // Prefetches the start of the next pair's lower row. That of its upper row is prefetched at the
            // end of this pair, which lies directly before it in memory.
            prefetchAhead<192, 0>(luma + (row.luma + 3) * lumaStride);
            Variant::template convert<Layout, step>(width, chroma(row.index), at(row.luma), at(row.luma + 1));
        } else {
            Variant::template convert<Layout, step>(width, chroma(row.index), at(row.luma));
        }
    });
}

template <class Variant, class Layout, Sampling sampling>
inline void planarToRgb(const uint8_t* srcY, const uint8_t* srcCb, const uint8_t* srcCr, uint32_t width,
                        uint32_t height, uint32_t srcYStride, uint32_t srcCbStride, uint32_t srcCrStride,
                        uint8_t* dst, uint32_t dstStride)
{
    const uint32_t columns = chromaColumns(sampling, width);
    defaultStride(srcYStride, width);
    defaultStride(srcCbStride, columns);
    defaultStride(srcCrStride, columns);
    defaultStride(dstStride, width * Layout::bytes);
    convertImage<Variant, Layout, sampling>(
        width, height, srcY, srcYStride, dst, dstStride, srcCbStride == columns && srcCrStride == columns,
        [=](size_t k) {
            return ChromaPlanes{srcCb + k * srcCbStride, srcCr + k * srcCrStride};
        });
}

template <class Variant, class Layout, Sampling sampling>
inline void pseudoPlanarToRgb(const uint8_t* srcY, const uint8_t* srcC, uint32_t width, uint32_t height,
                              uint32_t srcYStride, uint32_t srcCStride, uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcYStride, width);
    defaultStride(srcCStride, sampling == Sampling::s444 ? 2 * width : width);
    defaultStride(dstStride, width * Layout::bytes);
    // Rows take a signed width: one above INT32_MAX is negative for them, and nothing is converted.
    const bool cut = sampling != Sampling::s444 && width <= INT32_MAX && pairsAreCut(width, srcCStride);
    convertImage<Variant, Layout, sampling>(width - cut, height, srcY, srcYStride, dst, dstStride,
                                            srcCStride == 2 * chromaColumns(sampling, width - cut),
                                            [=](size_t k) { return ChromaPairs{srcC + k * srcCStride}; });
    const typename Variant::template Rows<Layout, sampling> image{dst, dstStride};
    for (size_t y = 0; cut && y < height; ++y) {
        const uint8_t* const pairs = srcC + y / sharedRows(sampling) * srcCStride;
        Layout::store(image.row(y) + (width - 1) * Layout::bytes,
                      rgbOf(srcY[y * srcYStride + width - 1], ChromaTerms(lastPair(pairs, width))));
    }
}

} // namespace nmb::colour

// Define a variant's functions for images. "Variant" is a type as convertImage() takes it.
#define NMB_PLANAR_TO_RGB(function, Variant, sampling, Layout)                                               \
    void function(const uint8_t* srcY, const uint8_t* srcCb, const uint8_t* srcCr, uint32_t srcWidth,        \
                  uint32_t srcHeight, uint32_t srcYStride, uint32_t srcCbStride, uint32_t srcCrStride,       \
                  uint8_t* dst, uint32_t dstStride)                                                          \
    {                                                                                                        \
        planarToRgb<Variant, Layout, Sampling::s##sampling>(                                                 \
            srcY, srcCb, srcCr, srcWidth, srcHeight, srcYStride, srcCbStride, srcCrStride, dst, dstStride);  \
    }
#define NMB_PSEUDO_PLANAR_TO_RGB(function, Variant, sampling, Layout)                                        \
    void function(const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth, uint32_t srcHeight,           \
                  uint32_t srcYStride, uint32_t srcCStride, uint8_t* dst, uint32_t dstStride)                \
    {                                                                                                        \
        pseudoPlanarToRgb<Variant, Layout, Sampling::s##sampling>(srcY, srcC, srcWidth, srcHeight,           \
                                                                  srcYStride, srcCStride, dst, dstStride);   \
    }
