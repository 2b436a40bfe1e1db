// Converts YCbCr 4:2:0 in one buffer, and the blocks of JPEG images, to RGB: the formulas and the loops over
// an image, which the portable and the vector variant share.
#pragma once

#include "colour/chromaRows.h"
#include "core/pixels.h"

#include <algorithm>

namespace nmb::colour {

// The numbers with which a conversion calculates red, green and blue:
//
//     cb, cr = chromaScale * sample - centre
//     colour = (luma * (Y - black) + ((weightOfCb * cb + weightOfCr * cr + offset) >> chromaShift)) >> shift
//
// Y below black counts as black, and the colour is clamped to 0..255.
struct YuvFormula {
    int black, luma;
    int chromaScale, centre;
    int redCr, greenCb, greenCr, blueCb, offset, chromaShift;
    int shift;
};

// Video range (black is 16), weights with 10 fraction bits. The luma weight, 1192, is stored divided by 8, so
// that luma times weight fits 16 bits. Chroma terms are shifted right by the same 3 bits before luma is
// added: rounding down in two steps gives the same result as in one.
constexpr YuvFormula yuvToRgba = {.black = 16,
                                  .luma = 1192 >> 3,
                                  .chromaScale = 1,
                                  .centre = 128,
                                  .redCr = 1634,
                                  .greenCb = -400,
                                  .greenCr = -833,
                                  .blueCb = 2066,
                                  .offset = 0,
                                  .chromaShift = 3,
                                  .shift = 10 - 3};
// Video range, weights with 8 fraction bits. Here the offset subtracts black from the colour, not from luma:
// so luma below 16 doesn't count as black, but makes the colour darker still.
constexpr YuvFormula yuvTo565 = {.black = 0,
                                 .luma = 298 >> 1,
                                 .chromaScale = 1,
                                 .centre = 128,
                                 .redCr = 409,
                                 .greenCb = -100,
                                 .greenCr = -208,
                                 .blueCb = 517,
                                 .offset = -16 * 298,
                                 .chromaShift = 1,
                                 .shift = 8 - 1};
// Full range, weights with 14 fraction bits. Chroma is centred on 127.5, so samples are doubled to stay whole
// numbers. Chroma terms are rounded before luma is added.
constexpr YuvFormula jpegToRgb = {.black = 0,
                                  .luma = 1,
                                  .chromaScale = 2,
                                  .centre = 255,
                                  .redCr = 22970,
                                  .greenCb = -5638,
                                  .greenCr = -11700,
                                  .blueCb = 29032,
                                  .offset = 1 << 14,
                                  .chromaShift = 14 + 1,
                                  .shift = 0};

// What chroma adds to red, green and blue: calculated once for all pixels that share a (Cb, Cr) pair.
template <YuvFormula f>
struct YuvTerms {
    int red, green, blue;

    explicit YuvTerms(ChromaPair pair)
    {
        const int cb = f.chromaScale * pair.cb - f.centre, cr = f.chromaScale * pair.cr - f.centre;
        red = (f.redCr * cr + f.offset) >> f.chromaShift;
        green = (f.greenCb * cb + f.greenCr * cr + f.offset) >> f.chromaShift;
        blue = (f.blueCb * cb + f.offset) >> f.chromaShift;
    }

    Colour pixel(int y) const
    {
        const int luma = f.luma * std::max(y - f.black, 0);
        const auto colour = [=](int term) {
            return static_cast<uint8_t>(std::clamp((luma + term) >> f.shift, 0, 255));
        };
        return {colour(red), colour(green), colour(blue), 255};
    }
};

// ---- 4:2:0 in one buffer: a plane of luma, directly followed by a plane of chroma pairs

template <YuvFormula Formula, class Pixels, bool CrFirst, bool Rotated>
struct Yuv420 {
    static constexpr YuvFormula formula = Formula;
    using Layout = Pixels;
    static constexpr bool crFirst = CrFirst, rotated = Rotated;

    // Bytes from a destination pixel to the next one. Images that are rotated by 180 degrees are written
    // backwards.
    static constexpr ptrdiff_t step = (rotated ? -1 : 1) * ptrdiff_t(Layout::bytes);

    static YuvTerms<formula> termsOf(ChromaPair pair)
    {
        return YuvTerms<formula>(crFirst ? ChromaPair{pair.cr, pair.cb} : pair);
    }

    // One or two luma rows and the chroma row that they share.
    struct Strip {
        const uint8_t *luma, *pairs;
        uint8_t* dst;
        uint32_t width, rows, lumaStride;
        ptrdiff_t dstStride;
        bool cut; // the last pair lacks its second byte

        // Where the pixels for columns x to x + n - 1 of row y are written: the lowest of their addresses,
        // also if the image is rotated and they lie there in reverse order.
        uint8_t* to(size_t x, size_t n, size_t y) const
        {
            return dst + ptrdiff_t(y) * dstStride + (rotated ? width - x - n : x) * Layout::bytes;
        }

        // Converts column x, which is even, and the next one if there is one.
        void convertPair(size_t x) const
        {
            const auto terms =
                termsOf(cut && x + 1 == width ? lastPair(pairs, width) : ChromaPair{pairs[x], pairs[x + 1]});
            for (size_t y = 0; y < rows; ++y)
                for (size_t i = x; i < std::min<size_t>(x + 2, width); ++i)
                    Layout::store(to(i, 1, y), terms.pixel(luma[y * lumaStride + i]));
        }
    };

    // Calls convert(strip) for all strips from top to bottom.
    template <class Convert>
    static void each(Convert&& convert, const uint8_t* src, uint32_t width, uint32_t height,
                     uint32_t lumaStride, uint32_t chromaStride, uint8_t* dst, uint32_t dstStride)
    {
        const uint8_t* chroma = src + size_t(lumaStride) * height;
        eachChromaRow(Sampling::s420, height, [&](ChromaRow row) {
            convert(Strip{.luma = src + row.luma * lumaStride,
                          .pairs = chroma + row.index * chromaStride,
                          .dst = dst + (rotated ? height - 1 - row.luma : row.luma) * dstStride,
                          .width = width,
                          .rows = row.lumaRows,
                          .lumaStride = lumaStride,
                          .dstStride = rotated ? -ptrdiff_t(dstStride) : ptrdiff_t(dstStride),
                          .cut = pairsAreCut(width, chromaStride)});
        });
    }
};

using YCrCbToRgba = Yuv420<yuvToRgba, RGBA8888, true, false>;
using YuvToRgb565 = Yuv420<yuvTo565, RGB565, false, false>;
using YuvToRgb565Rotated = Yuv420<yuvTo565, RGB565, false, true>;

// ---- JPEG units (MCUs): H x V blocks of luma, then a block of Cb and one of Cr

template <uint32_t Horizontal, uint32_t Vertical>
struct JpegUnit {
    static constexpr uint32_t H = Horizontal, V = Vertical;
    static constexpr uint32_t side = 8, block = side * side; // a block is stored row by row
    static constexpr uint32_t columns = side * H, rows = side * V;
    static constexpr uint32_t cb = block * H * V, cr = cb + block, size = cr + block;

    // Where a row's first 8 luma samples lie in the unit. The next 8 columns belong to the next block,
    // "block" bytes further.
    static constexpr uint32_t luma(uint32_t row) { return row / side * H * block + row % side * side; }

    // Calls convert(unit, y, columns, rows, dst, dstStride) for a part of each unit, of up to partRows rows
    // from its row y on. "unit" points to the unit's samples, dst to the part's upper left pixel in the
    // result. "columns" and "rows" say how much lies in the image: less at the right and lower edge. Parts
    // are converted from left to right, so that lines of the cache are written whole; for more rows at once a
    // processor would need more write buffers than it has.
    static constexpr uint32_t partRows = 4;
    template <class Convert>
    static void each(Convert&& convert, const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
    {
        if (width > INT32_MAX || height > INT32_MAX) // negative sizes, from callers that use signed ones
            return;
        const size_t stride = size_t(width) * RGB888::bytes, across = (width + columns - 1) / columns;
        for (size_t y = 0; y < height; y += partRows) {
            const uint8_t* unit = src + y / rows * across * size;
            for (size_t x = 0; x < width; x += columns, unit += size)
                convert(unit, y % rows, std::min<size_t>(columns, width - x),
                        std::min<size_t>(partRows, height - y), dst + y * stride + x * RGB888::bytes, stride);
        }
    }
};

} // namespace nmb::colour

// These macros define a variant's conversions of whole images. The variant must have defined
// convertStrip<Format>(strip) and convertUnit<JpegUnit<H, V>>(unit, y, columns, rows, dst, dstStride).
#define NMB_YCRCB_TO_RGBA(function)                                                                          \
    void function(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcYStride,            \
                  uint32_t srcCStride, uint8_t* dst, uint32_t dstStride)                                     \
    {                                                                                                        \
        YCrCbToRgba::each(convertStrip<YCrCbToRgba>, src, srcWidth, srcHeight, srcYStride, srcCStride, dst,  \
                          dstStride & ~3u);                                                                  \
    }
#define NMB_YUV_TO_RGB565(function, Format)                                                                  \
    void function(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)                         \
    {                                                                                                        \
        Format::each(convertStrip<Format>, src, width, height, width, width, dst, width * 2);                \
    }
#define NMB_JPEG_TO_RGB(function, H, V)                                                                      \
    void function(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)                         \
    {                                                                                                        \
        JpegUnit<H, V>::each(convertUnit<JpegUnit<H, V>>, src, width, height, dst);                          \
    }
