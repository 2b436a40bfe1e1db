#include "colour/yCbCrToRgb.h"
#include "core/assertion.h"
#include "core/rows.h"

using namespace nmb::colour;
using enum nmb::colour::Sampling;

template <class Layout, Sampling sampling>
using Rows = Plane<uint8_t>;

// Where two pixels share a chroma pair, a length of 1 is logged as an error, but the pixel is converted.
template <class Layout, int Step, int line, class Chroma>
static void convertRow(const uint8_t* luma, Chroma chroma, uint8_t* dst, int32_t length)
{
    if (Step == 2 && length < 2)
        logAssertion("src/cpu/nimbroColorC", line, "length > 1");
    convertSingly<Layout, Step>(luma, chroma, dst, length);
}

// Defines a row function. "line" is the line number that is logged with a length of 1.
#define PLANAR_ROW(converter, Layout, step, line)                                                            \
    static void converter(const uint8_t* luma, const uint8_t* cb, const uint8_t* cr, uint8_t* dst,           \
                          int32_t length)                                                                    \
    {                                                                                                        \
        convertRow<Layout, step, line>(luma, ChromaPlanes{cb, cr}, dst, length);                             \
    }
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

NMB_PLANAR_TO_RGB(nmbColorYCbCr444PlanarToRGB565u8C, yuvp2bgr565, RGB565, s444)
NMB_PLANAR_TO_RGB(nmbColorYCbCr444PlanarToRGB888u8C, yuvp2bgr888, RGB888, s444)
NMB_PLANAR_TO_RGB(nmbColorYCbCr444PlanarToRGBA8888u8C, yuvp2bgra, RGBA8888, s444)
NMB_PLANAR_TO_RGB(nmbColorYCbCr422PlanarToRGB565u8C, yyuvp2bgr565, RGB565, s422)
NMB_PLANAR_TO_RGB(nmbColorYCbCr422PlanarToRGB888u8C, yyuvp2bgr888, RGB888, s422)
NMB_PLANAR_TO_RGB(nmbColorYCbCr422PlanarToRGBA8888u8C, yyuvp2bgra, RGBA8888, s422)
NMB_PLANAR_TO_RGB(nmbColorYCbCr420PlanarToRGB565u8C, yyuvp2bgr565, RGB565, s420)
NMB_PLANAR_TO_RGB(nmbColorYCbCr420PlanarToRGB888u8C, yyuvp2bgr888, RGB888, s420)
NMB_PLANAR_TO_RGB(nmbColorYCbCr420PlanarToRGBA8888u8C, yyuvp2bgra, RGBA8888, s420)

NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr444PseudoPlanarToRGB565u8C, yuv2bgr565, RGB565, s444)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr444PseudoPlanarToRGB888u8C, yuv2bgr888, RGB888, s444)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr444PseudoPlanarToRGBA8888u8C, yuv2bgra, RGBA8888, s444)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr422PseudoPlanarToRGB565u8C, yyuv2bgr565, RGB565, s422)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr422PseudoPlanarToRGB888u8C, yyuv2bgr888, RGB888, s422)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr422PseudoPlanarToRGBA8888u8C, yyuv2bgra, RGBA8888, s422)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr420PseudoPlanarToRGB565u8C, yyuv2bgr565, RGB565, s420)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr420PseudoPlanarToRGB888u8C, yyuv2bgr888, RGB888, s420)
NMB_PSEUDO_PLANAR_TO_RGB(nmbColorYCbCr420PseudoPlanarToRGBA8888u8C, yyuv2bgra, RGBA8888, s420)
