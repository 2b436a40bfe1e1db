/*
 * Converts luma and chroma to RGB565, RGB888 and RGBA8888, with the chroma in two planes or in
 * pairs. One template, convertRow, does the work for a row; macros wrap it into plain functions,
 * one for each combination of chroma form, layout and step. The public functions hand such a row
 * function to planarToRgb or pseudoPlanarToRgb, which get the strides and the sampling. The 4:2:0
 * functions use the same row functions as the 4:2:2 ones, so the two differ only in the sampling
 * argument.
 */
#include "cpu/nimbroYCbCrToRgb.h"
#include "frame/assertion.h"
#include "frame/rows.h"

using namespace nmb;
using enum nmb::Sampling;

// Rows that share chroma call a length of 1 an error, and convert the pixel all the same.
template <class Layout, int Step, int line, class Chroma>
static void convertRow(const uint8_t* luma, Chroma chroma, uint8_t* dst, int32_t length)
{
    // Only logs, and control goes on. With a length of 1 the loop below runs zero times and the
    // tail converts the pixel; with a length of 0 the line is logged too, but nothing is written.
    // For a Step of 1 the condition is constantly false.
    if (Step == 2 && length < 2)
        logAssertion("src/cpu/nimbroColorC", line, "length > 1");
    // "i" counts pixels while "dst" counts bytes, hence the factor. The terms come in as an
    // argument so that pixels which share chroma can share them.
    const auto convert = [=](int32_t i, ChromaTerms terms) {
        Layout::store(dst + i * Layout::bytes, rgbOf(luma[i], terms));
    };
    // The chroma terms are worked out once for each group of Step pixels. With a length of 5 and a
    // Step of 2, k is 0 and 1, which covers pixels 0 to 3.
    for (int32_t k = 0; k < length / Step; ++k) {
        const ChromaTerms terms(chroma[k]);
        for (int32_t i = 0; i < Step; ++i)
            convert(k * Step + i, terms);
    }
    // The odd pixel at the end has a chroma sample of its own: with a length of 5 and a Step of 2,
    // pixel 4 uses chroma[2]. A chroma row must therefore hold (length + 1) / 2 samples, rounded
    // down. With a Step of 1 there is never a remainder.
    if (length % Step > 0)
        convert(length - 1, ChromaTerms(chroma[length / Step]));
}

// "line" is the one that the log names.
#define PLANAR_ROW(converter, Layout, step, line)                                                            \
    static void converter(const uint8_t* luma, const uint8_t* cb, const uint8_t* cr, uint8_t* dst,           \
                          int32_t length)                                                                    \
    {                                                                                                        \
        convertRow<Layout, step, line>(luma, ChromaPlanes{cb, cr}, dst, length);                             \
    }
// The last argument matters only for a step of 2, as a step of 1 never logs; hence the zeros. The
// other numbers are literals that the log shows beside a fixed path, so they don't follow the
// lines of this file. The order of the channels comes from the Layout argument, not from the
// converter's name.
PLANAR_ROW(yuvp2bgr565, RGB565, 1, 0)
PLANAR_ROW(yuvp2bgr888, RGB888, 1, 0)
PLANAR_ROW(yuvp2bgra, RGBA8888, 1, 0)
PLANAR_ROW(yyuvp2bgr565, RGB565, 2, 185)
PLANAR_ROW(yyuvp2bgr888, RGB888, 2, 275)
PLANAR_ROW(yyuvp2bgra, RGBA8888, 2, 353)

#define PAIRED_ROW(converter, Layout, step, line)                                                            \
    static void converter(const uint8_t* luma, const uint8_t* pairs, uint8_t* dst, int32_t length)           \
    {                                                                                                        \
        convertRow<Layout, step, line>(luma, ChromaPairs{pairs}, dst, length);                               \
    }
PAIRED_ROW(yuv2bgr565, RGB565, 1, 0)
PAIRED_ROW(yuv2bgr888, RGB888, 1, 0)
PAIRED_ROW(yuv2bgra, RGBA8888, 1, 0)
PAIRED_ROW(yyuv2bgr565, RGB565, 2, 510)
PAIRED_ROW(yyuv2bgr888, RGB888, 2, 599)
PAIRED_ROW(yyuv2bgra, RGBA8888, 2, 676)

#define PLANAR(function, converter, Layout, sampling)                                                        \
    void function(const uint8_t* srcY, const uint8_t* srcCb, const uint8_t* srcCr, uint32_t srcWidth,        \
                  uint32_t srcHeight, uint32_t srcYStride, uint32_t srcCbStride, uint32_t srcCrStride,       \
                  uint8_t* dst, uint32_t dstStride)                                                          \
    {                                                                                                        \
        planarToRgb<Layout, sampling, Plane<uint8_t>>(converter, srcY, srcCb, srcCr, srcWidth, srcHeight,    \
                                                      srcYStride, srcCbStride, srcCrStride, dst, dstStride); \
    }
PLANAR(nmbColorYCbCr444PlanarToRGB565u8C, yuvp2bgr565, RGB565, s444)
PLANAR(nmbColorYCbCr444PlanarToRGB888u8C, yuvp2bgr888, RGB888, s444)
PLANAR(nmbColorYCbCr444PlanarToRGBA8888u8C, yuvp2bgra, RGBA8888, s444)
PLANAR(nmbColorYCbCr422PlanarToRGB565u8C, yyuvp2bgr565, RGB565, s422)
PLANAR(nmbColorYCbCr422PlanarToRGB888u8C, yyuvp2bgr888, RGB888, s422)
PLANAR(nmbColorYCbCr422PlanarToRGBA8888u8C, yyuvp2bgra, RGBA8888, s422)
PLANAR(nmbColorYCbCr420PlanarToRGB565u8C, yyuvp2bgr565, RGB565, s420)
PLANAR(nmbColorYCbCr420PlanarToRGB888u8C, yyuvp2bgr888, RGB888, s420)
PLANAR(nmbColorYCbCr420PlanarToRGBA8888u8C, yyuvp2bgra, RGBA8888, s420)

#define PSEUDO_PLANAR(function, converter, Layout, sampling)                                                 \
    void function(const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth, uint32_t srcHeight,           \
                  uint32_t srcYStride, uint32_t srcCStride, uint8_t* dst, uint32_t dstStride)                \
    {                                                                                                        \
        pseudoPlanarToRgb<Layout, sampling, Plane<uint8_t>>(converter, srcY, srcC, srcWidth, srcHeight,      \
                                                            srcYStride, srcCStride, dst, dstStride);         \
    }
PSEUDO_PLANAR(nmbColorYCbCr444PseudoPlanarToRGB565u8C, yuv2bgr565, RGB565, s444)
PSEUDO_PLANAR(nmbColorYCbCr444PseudoPlanarToRGB888u8C, yuv2bgr888, RGB888, s444)
PSEUDO_PLANAR(nmbColorYCbCr444PseudoPlanarToRGBA8888u8C, yuv2bgra, RGBA8888, s444)
PSEUDO_PLANAR(nmbColorYCbCr422PseudoPlanarToRGB565u8C, yyuv2bgr565, RGB565, s422)
PSEUDO_PLANAR(nmbColorYCbCr422PseudoPlanarToRGB888u8C, yyuv2bgr888, RGB888, s422)
PSEUDO_PLANAR(nmbColorYCbCr422PseudoPlanarToRGBA8888u8C, yyuv2bgra, RGBA8888, s422)
PSEUDO_PLANAR(nmbColorYCbCr420PseudoPlanarToRGB565u8C, yyuv2bgr565, RGB565, s420)
PSEUDO_PLANAR(nmbColorYCbCr420PseudoPlanarToRGB888u8C, yyuv2bgr888, RGB888, s420)
PSEUDO_PLANAR(nmbColorYCbCr420PseudoPlanarToRGBA8888u8C, yyuv2bgra, RGBA8888, s420)
