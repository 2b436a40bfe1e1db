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
// exported pointer kernel_ points: the portable or the vector one.
#define NMB_LAYOUT(function, kernel, Source, Destination)                                                    \
    void kernel##C(const uint8_t* src, uint8_t* dst, uint32_t n)                                             \
    {                                                                                                        \
        convertRow<Source, Destination>(src, dst, n);                                                        \
    }                                                                                                        \
    void function##C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,          \
                     uint8_t* dst, uint32_t dstStride)                                                       \
    {                                                                                                        \
        convertImage<Source, Destination>(kernel##_, src, srcWidth, srcHeight, srcStride, dst, dstStride);   \
    }
#include "colour/rgb.def"
