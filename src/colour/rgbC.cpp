#include "colour/functions.h"
#include "core/pixels.h"
#include "core/rows.h"

using namespace nmb::colour;

namespace {

template <class Source, class Destination>
void convertRow(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    for (size_t i = 0; i < n; ++i)
        Destination::template store<moving>(dst + i * Destination::bytes,
                                            Source::template load<moving>(src + i * Source::bytes));
}

template <class Source, class Destination>
void convertImage(nmbRgbRow* const& cell, const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                  uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth * Source::bytes);
    defaultStride(dstStride, srcWidth * Destination::bytes);
    eachPixelRow(
        srcWidth, srcHeight,
        [&](const uint8_t* from, uint8_t* to, uint32_t n) { current(cell)(from, to, n); },
        Groups{src, srcStride, Source::bytes}, Groups{dst, dstStride, Destination::bytes});
}

} // namespace

// Defines the portable row kernel, and the conversion of an image. That calls the kernel to which the
// exported pointer "cell" points: the portable or the vector one.
#define LAYOUT(function, cell, kernel, Source, Destination)                                                  \
    void kernel(const uint8_t* src, uint8_t* dst, uint32_t n)                                                \
    {                                                                                                        \
        convertRow<Source, Destination>(src, dst, n);                                                        \
    }                                                                                                        \
    void function(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,             \
                  uint8_t* dst, uint32_t dstStride)                                                          \
    {                                                                                                        \
        convertImage<Source, Destination>(cell, src, srcWidth, srcHeight, srcStride, dst, dstStride);        \
    }

LAYOUT(nmbColorRGB565ToRGB888u8C, rgb565_to_rgb888_, rgb565_to_rgb888C, RGB565, RGB888)
LAYOUT(nmbColorRGB565ToRGBA8888u8C, rgb565_to_rgba8888_, rgb565_to_rgba8888C, RGB565, RGBA8888)
LAYOUT(nmbColorRGB565ToBGR565u8C, rgb565_to_bgr565_, rgb565_to_bgr565C, RGB565, BGR565)
LAYOUT(nmbColorRGB565ToBGR888u8C, rgb565_to_bgr888_, rgb565_to_bgr888C, RGB565, BGR888)
LAYOUT(nmbColorRGB565ToBGRA8888u8C, rgb565_to_bgra8888_, rgb565_to_bgra8888C, RGB565, BGRA8888)
LAYOUT(nmbColorRGB888ToRGB565u8C, rgb888_to_rgb565_, rgb888_to_rgb565C, RGB888, RGB565)
LAYOUT(nmbColorRGB888ToRGBA8888u8C, rgb888_to_rgba8888_, rgb888_to_rgba8888C, RGB888, RGBA8888)
LAYOUT(nmbColorRGB888ToBGR565u8C, rgb888_to_bgr565_, rgb888_to_bgr565C, RGB888, BGR565)
LAYOUT(nmbColorRGB888ToBGR888u8C, rgb888_to_bgr888_, rgb888_to_bgr888C, RGB888, BGR888)
LAYOUT(nmbColorRGB888ToBGRA8888u8C, rgb888_to_bgra8888_, rgb888_to_bgra8888C, RGB888, BGRA8888)
LAYOUT(nmbColorRGBA8888ToRGB565u8C, rgba8888_to_rgb565_, rgba8888_to_rgb565C, RGBA8888, RGB565)
LAYOUT(nmbColorRGBA8888ToRGB888u8C, rgba8888_to_rgb888_, rgba8888_to_rgb888C, RGBA8888, RGB888)
LAYOUT(nmbColorRGBA8888ToBGR565u8C, rgba8888_to_bgr565_, rgba8888_to_bgr565C, RGBA8888, BGR565)
LAYOUT(nmbColorRGBA8888ToBGR888u8C, rgba8888_to_bgr888_, rgba8888_to_bgr888C, RGBA8888, BGR888)
LAYOUT(nmbColorRGBA8888ToBGRA8888u8C, rgba8888_to_bgra8888_, rgba8888_to_bgra8888C, RGBA8888, BGRA8888)
