// Converts full-range BT.601 to RGB: a single pixel, and the loops over an image, which the portable and the
// vector variant share.
#pragma once

#include "colour/chromaRows.h"
#include "colour/functions.h"
#include "core/pixels.h"
#include "core/rows.h"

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

// Converts an image: calls convert(luma row, chroma rows..., destination row, width) for its rows. "chroma"
// is one plane of pairs, or a plane of Cb and one of Cr. If "convert" has a member both(), that converts the
// two rows of a 4:2:0 image that share a chroma row in one call. Rows{dst, dstStride}.row(y) returns the
// address of the destination's row y.
template <class Layout, Sampling sampling, class Rows, class Convert, class... Chroma>
inline void convertImage(Convert convert, uint32_t width, uint32_t height, Groups<const uint8_t> luma,
                         uint8_t* dst, uint32_t dstStride, Groups<Chroma>... chroma)
{
    if (rowsCanJoin(sampling, width))
        joinRows(width, height,
                 luma.stride == width && dstStride == width * Layout::bytes &&
                     ((chroma.stride == chroma.bytes * chromaColumns(sampling, width)) && ...));
    const Rows image{dst, dstStride};
    eachChromaRow(sampling, height, [&](ChromaRow row) {
        if constexpr (requires { convert.both(dst, dst, width, luma.data, luma.data, chroma.data...); })
            if (row.lumaRows == 2)
                return convert.both(image.row(row.luma), image.row(row.luma + 1), width, luma.row(row.luma),
                                    luma.row(row.luma + 1), chroma.row(row.index)...);
        for (size_t y = row.luma; y < row.luma + row.lumaRows; ++y)
            convert(luma.row(y), chroma.row(row.index)..., image.row(y), width);
    });
}

template <class Layout, Sampling sampling, class Rows, class Convert>
inline void planarToRgb(Convert convert, const uint8_t* srcY, const uint8_t* srcCb, const uint8_t* srcCr,
                        uint32_t width, uint32_t height, uint32_t srcYStride, uint32_t srcCbStride,
                        uint32_t srcCrStride, uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcYStride, width);
    defaultStride(srcCbStride, chromaColumns(sampling, width));
    defaultStride(srcCrStride, chromaColumns(sampling, width));
    defaultStride(dstStride, width * Layout::bytes);
    convertImage<Layout, sampling, Rows>(convert, width, height, Groups{srcY, srcYStride, 1}, dst, dstStride,
                                         Groups{srcCb, srcCbStride, 1}, Groups{srcCr, srcCrStride, 1});
}

template <class Layout, Sampling sampling, class Rows, class Convert>
inline void pseudoPlanarToRgb(Convert convert, const uint8_t* srcY, const uint8_t* srcC, uint32_t width,
                              uint32_t height, uint32_t srcYStride, uint32_t srcCStride, uint8_t* dst,
                              uint32_t dstStride)
{
    defaultStride(srcYStride, width);
    defaultStride(srcCStride, sampling == Sampling::s444 ? 2 * width : width);
    defaultStride(dstStride, width * Layout::bytes);
    // convert() takes a signed width: one above INT32_MAX is negative for it, and nothing is converted.
    const bool cut = sampling != Sampling::s444 && width <= INT32_MAX && pairsAreCut(width, srcCStride);
    convertImage<Layout, sampling, Rows>(convert, width - cut, height, Groups{srcY, srcYStride, 1}, dst,
                                         dstStride, Groups{srcC, srcCStride, 2});
    for (size_t y = 0; cut && y < height; ++y) {
        const uint8_t* const pairs = srcC + y / sharedRows(sampling) * srcCStride;
        Layout::store(Rows{dst, dstStride}.row(y) + (width - 1) * Layout::bytes,
                      rgbOf(srcY[y * srcYStride + width - 1], ChromaTerms(lastPair(pairs, width))));
    }
}

} // namespace nmb::colour

// Define a variant's functions for images. "converter" converts a row of pixels. The variant must have a type
// Rows<Layout, sampling>, which finds the rows of the destination.
#define NMB_PLANAR_TO_RGB(function, converter, Layout, sampling)                                             \
    void function(const uint8_t* srcY, const uint8_t* srcCb, const uint8_t* srcCr, uint32_t srcWidth,        \
                  uint32_t srcHeight, uint32_t srcYStride, uint32_t srcCbStride, uint32_t srcCrStride,       \
                  uint8_t* dst, uint32_t dstStride)                                                          \
    {                                                                                                        \
        planarToRgb<Layout, sampling, Rows<Layout, sampling>>(converter, srcY, srcCb, srcCr, srcWidth,       \
                                                              srcHeight, srcYStride, srcCbStride,            \
                                                              srcCrStride, dst, dstStride);                  \
    }
#define NMB_PSEUDO_PLANAR_TO_RGB(function, converter, Layout, sampling)                                      \
    void function(const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth, uint32_t srcHeight,           \
                  uint32_t srcYStride, uint32_t srcCStride, uint8_t* dst, uint32_t dstStride)                \
    {                                                                                                        \
        pseudoPlanarToRgb<Layout, sampling, Rows<Layout, sampling>>(                                         \
            converter, srcY, srcC, srcWidth, srcHeight, srcYStride, srcCStride, dst, dstStride);             \
    }
