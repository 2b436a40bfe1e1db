#include "colour/functions.h"
#include "colour/rgbToYCbCr.h"
#include "core/rows.h"

using namespace nmb::colour;
using enum nmb::colour::Sampling;

namespace {

// Converts a row: writes the luma of all pixels, and for each group of Step pixels, k, calls chroma(k, pair)
// with the (Cb, Cr) pair of its first one. Writes nothing if the width isn't a multiple of Step.
template <class Layout, int Step, class Chroma>
void convertRow(const uint8_t* src, uint8_t* dstY, int32_t width, Chroma&& chroma)
{
    if (width % Step)
        return;
    for (int32_t i = 0; i < width; ++i)
        dstY[i] = lumaOf(Layout::load(src + i * Layout::bytes));
    for (int32_t k = 0; k < width / Step; ++k)
        chroma(k, chromaOf(Layout::load(src + k * Step * Layout::bytes)));
}

// Converts an image. "chroma" is one plane of pairs, or a plane of Cb and one of Cr. Rows are converted by
// the kernel to which "cell" points. It writes luma and chroma; but in 4:2:0 only the upper of two rows gives
// its chroma, and the kernel in "lumaCell" writes the luma of the lower one.
template <class Layout, Sampling sampling, class Row, class... Chroma>
void convertImage(Row* const& cell, nmbRgbToLumaRow* const& lumaCell, const uint8_t* src, uint32_t width,
                  uint32_t height, uint32_t srcStride, uint8_t* dstY, uint32_t dstYStride,
                  Groups<Chroma>... chroma)
{
    defaultStride(srcStride, width * Layout::bytes);
    defaultStride(dstYStride, width);
    if (rowsCanJoin(sampling, width))
        joinRows(width, height,
                 srcStride == width * Layout::bytes && dstYStride == width &&
                     ((chroma.stride == chroma.bytes * (width / sharedColumns(sampling))) && ...));
    const Groups source{src, srcStride, Layout::bytes};
    const Groups luma{dstY, dstYStride, 1};
    eachChromaRow(sampling, height, [&](ChromaRow row) {
        current(cell)(source.row(row.luma), luma.row(row.luma), chroma.row(row.index)..., width);
        if (row.lumaRows == 2)
            current(lumaCell)(source.row(row.luma + 1), luma.row(row.luma + 1), width);
    });
}

} // namespace

// These functions take the first component of RGB pixels for blue, as the public header warns: hence the BGR
// layouts.
#define LUMA_ROW(kernel, Layout)                                                                             \
    void kernel(const uint8_t* src, uint8_t* dstY, int32_t width)                                            \
    {                                                                                                        \
        convertRow<Layout, 1>(src, dstY, width, [](int32_t, ChromaPair) {});                                 \
    }
LUMA_ROW(rgb5652yC, BGR565)
LUMA_ROW(rgb8882yC, BGR888)
LUMA_ROW(rgba88882yC, BGRA8888)

#define PLANAR_ROW(kernel, Layout, step)                                                                     \
    void kernel(const uint8_t* src, uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr, int32_t width)            \
    {                                                                                                        \
        convertRow<Layout, step>(                                                                            \
            src, dstY, width, [=](int32_t k, ChromaPair pair) { dstCb[k] = pair.cb, dstCr[k] = pair.cr; });  \
    }
PLANAR_ROW(rgb5652yuvpC, BGR565, 1)
PLANAR_ROW(rgb8882yuvpC, BGR888, 1)
PLANAR_ROW(rgba88882yuvpC, BGRA8888, 1)
PLANAR_ROW(rgb5652yyuvpC, BGR565, 2)
PLANAR_ROW(rgb8882yyuvpC, BGR888, 2)
PLANAR_ROW(rgba88882yyuvpC, BGRA8888, 2)

#define PAIRED_ROW(kernel, Layout, step)                                                                     \
    void kernel(const uint8_t* src, uint8_t* dstY, uint8_t* dstC, int32_t width)                             \
    {                                                                                                        \
        convertRow<Layout, step>(src, dstY, width, [=](int32_t k, ChromaPair pair) {                         \
            dstC[2 * k] = pair.cb, dstC[2 * k + 1] = pair.cr;                                                \
        });                                                                                                  \
    }
PAIRED_ROW(rgb5652yuvC, BGR565, 1)
PAIRED_ROW(rgb8882yuvC, BGR888, 1)
PAIRED_ROW(rgba88882yuvC, BGRA8888, 1)
PAIRED_ROW(rgb5652yyuvC, BGR565, 2)
PAIRED_ROW(rgb8882yyuvC, BGR888, 2)
PAIRED_ROW(rgba88882yyuvC, BGRA8888, 2)

#define PLANAR(function, Layout, sampling, cell, lumaCell)                                                   \
    void function(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,             \
                  uint8_t* dstY, uint8_t* dstCb, uint8_t* dstCr, uint32_t dstYStride, uint32_t dstCbStride,  \
                  uint32_t dstCrStride)                                                                      \
    {                                                                                                        \
        defaultStride(dstCbStride, srcWidth / sharedColumns(sampling));                                      \
        defaultStride(dstCrStride, srcWidth / sharedColumns(sampling));                                      \
        convertImage<Layout, sampling>(cell, lumaCell, src, srcWidth, srcHeight, srcStride, dstY,            \
                                       dstYStride, Groups{dstCb, dstCbStride, 1},                            \
                                       Groups{dstCr, dstCrStride, 1});                                       \
    }
PLANAR(nmbColorRGB565ToYCbCr444Planaru8C, BGR565, s444, rgb5652yuvp_, rgb5652y_)
PLANAR(nmbColorRGB565ToYCbCr422Planaru8C, BGR565, s422, rgb5652yyuvp_, rgb5652y_)
PLANAR(nmbColorRGB565ToYCbCr420Planaru8C, BGR565, s420, rgb5652yyuvp_, rgb5652y_)
PLANAR(nmbColorRGB888ToYCbCr444Planaru8C, BGR888, s444, rgb8882yuvp_, rgb8882y_)
PLANAR(nmbColorRGB888ToYCbCr422Planaru8C, BGR888, s422, rgb8882yyuvp_, rgb8882y_)
PLANAR(nmbColorRGB888ToYCbCr420Planaru8C, BGR888, s420, rgb8882yyuvp_, rgb8882y_)
PLANAR(nmbColorRGBA8888ToYCbCr444Planaru8C, BGRA8888, s444, rgba88882yuvp_, rgba88882y_)
PLANAR(nmbColorRGBA8888ToYCbCr422Planaru8C, BGRA8888, s422, rgba88882yyuvp_, rgba88882y_)
PLANAR(nmbColorRGBA8888ToYCbCr420Planaru8C, BGRA8888, s420, rgba88882yyuvp_, rgba88882y_)

#define PSEUDO_PLANAR(function, Layout, sampling, cell, lumaCell)                                            \
    void function(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,             \
                  uint8_t* dstY, uint8_t* dstC, uint32_t dstYStride, uint32_t dstCStride)                    \
    {                                                                                                        \
        defaultStride(dstCStride, sampling == s444 ? 2 * srcWidth : srcWidth);                               \
        convertImage<Layout, sampling>(cell, lumaCell, src, srcWidth, srcHeight, srcStride, dstY,            \
                                       dstYStride, Groups{dstC, dstCStride, 2});                             \
    }
PSEUDO_PLANAR(nmbColorRGB565ToYCbCr444PseudoPlanaru8C, BGR565, s444, rgb5652yuv_, rgb5652y_)
PSEUDO_PLANAR(nmbColorRGB565ToYCbCr422PseudoPlanaru8C, BGR565, s422, rgb5652yyuv_, rgb5652y_)
PSEUDO_PLANAR(nmbColorRGB565ToYCbCr420PseudoPlanaru8C, BGR565, s420, rgb5652yyuv_, rgb5652y_)
PSEUDO_PLANAR(nmbColorRGB888ToYCbCr444PseudoPlanaru8C, BGR888, s444, rgb8882yuv_, rgb8882y_)
PSEUDO_PLANAR(nmbColorRGB888ToYCbCr422PseudoPlanaru8C, BGR888, s422, rgb8882yyuv_, rgb8882y_)
PSEUDO_PLANAR(nmbColorRGB888ToYCbCr420PseudoPlanaru8C, BGR888, s420, rgb8882yyuv_, rgb8882y_)
PSEUDO_PLANAR(nmbColorRGBA8888ToYCbCr444PseudoPlanaru8C, BGRA8888, s444, rgba88882yuv_, rgba88882y_)
PSEUDO_PLANAR(nmbColorRGBA8888ToYCbCr422PseudoPlanaru8C, BGRA8888, s422, rgba88882yyuv_, rgba88882y_)
PSEUDO_PLANAR(nmbColorRGBA8888ToYCbCr420PseudoPlanaru8C, BGRA8888, s420, rgba88882yyuv_, rgba88882y_)
