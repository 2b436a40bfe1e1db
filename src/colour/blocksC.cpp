#include "colour/blocks.h"

#include "colour/functions.h"

using namespace nmb::colour;

namespace {

template <class Format>
void convertStrip(const typename Format::Strip& strip)
{
    const size_t whole = strip.width / 2;
    for (size_t y = 0; y < strip.rows; ++y) {
        const uint8_t *luma = strip.luma + y * strip.lumaStride, *pairs = strip.pairs;
        uint8_t* dst = strip.to(0, 1, y);
        for (size_t k = 0; k < whole; ++k) {
            const auto terms = Format::termsOf({pairs[2 * k], pairs[2 * k + 1]});
            for (size_t x = 2 * k; x < 2 * k + 2; ++x)
                Format::Layout::store(dst + ptrdiff_t(x) * Format::step, terms.pixel(luma[x]));
        }
    }
    if (strip.width % 2)
        strip.convertPair(2 * whole);
}

template <class Unit>
void convertUnit(const uint8_t* unit, uint32_t y, uint32_t columns, uint32_t rows, uint8_t* dst,
                 size_t dstStride)
{
    for (const uint32_t end = y + rows; y < end; ++y, dst += dstStride)
        for (uint32_t x = 0; x < columns; ++x) {
            const uint8_t* chroma = unit + y / Unit::V * Unit::side + x / Unit::H;
            const YuvTerms<jpegToRgb> terms({chroma[Unit::cb], chroma[Unit::cr]});
            const uint32_t luma = Unit::luma(y) + x / Unit::side * Unit::block + x % Unit::side;
            RGB888::store(dst + x * RGB888::bytes, terms.pixel(unit[luma]));
        }
}

// Converts a row of RGB888 to RGB565 and mirrors it. src points to the last byte of the source row.
void rgb888_to_rgb565_srcFromRight_dstFromLeft(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    for (size_t i = 0; i < n; ++i)
        RGB565::store<moving>(dst + i * RGB565::bytes, RGB888::load<moving>(src - 2 - i * RGB888::bytes));
}

} // namespace

NMB_YCRCB_TO_RGBA(nmbColorYCrCb420PseudoPlanarToRGB8888u8C)
NMB_YUV_TO_RGB565(nmbColorYUV420toRGB565u8C, YuvToRgb565)
NMB_YUV_TO_RGB565(nmbColorYUV420toRGB565u8Rotate180C, YuvToRgb565Rotated)
NMB_JPEG_TO_RGB(nmbColorYCrCbH1V1toRGB888u8C, 1, 1)
NMB_JPEG_TO_RGB(nmbColorYCrCbH1V2toRGB888u8C, 1, 2)
NMB_JPEG_TO_RGB(nmbColorYCrCbH2V1toRGB888u8C, 2, 1)
NMB_JPEG_TO_RGB(nmbColorYCrCbH2V2toRGB888u8C, 2, 2)

void nmbColorRGB888ToRGB565Rotate180u8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth * 3);
    defaultStride(dstStride, srcWidth * 2);
    for (size_t y = 0; y < srcHeight; ++y)
        rgb888_to_rgb565_srcFromRight_dstFromLeft(
            src + (srcHeight - 1 - y) * srcStride + size_t(srcWidth) * 3 - 1, dst + y * dstStride, srcWidth);
}
