#include "colour/functions.h"

using namespace nmb::colour;

void nmbColorYUV420toRGB8888u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
{
    Choice<nmbColorYCrCb420PseudoPlanarToRGB8888u8C> choice;
    choice.remoteNeeds(multiples(16, src, dst) && multiples(8, width));
    choice.dspNeeds(width * height > smallImage);
    choice.row(uint64_t(width) * 4);
    NMB_CHECK(choice, src && dst && width && height);
    choice.call(src, width, height, width, width, dst, width * 4);
}

void nmbColorYCrCb420PseudoPlanarToRGB8888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                             uint32_t srcYStride, uint32_t srcCStride, uint8_t* dst,
                                             uint32_t dstStride)
{
    defaultStride(srcYStride, srcWidth);
    defaultStride(srcCStride, srcWidth);
    defaultStride(dstStride, srcWidth * 4);
    Choice<nmbColorYCrCb420PseudoPlanarToRGB8888u8C> choice;
    choice.gpuNeeds(srcYStride == srcWidth && srcCStride == srcWidth && dstStride == srcWidth * 4);
    choice.dspAlwaysNeeds(multiples(16, src, dst) && multiples(8, srcYStride, srcCStride) &&
                          multiples(32, dstStride) && srcYStride >= srcWidth && srcCStride >= srcWidth &&
                          dstStride >= srcWidth * 4);
    choice.row(uint64_t(srcWidth) * 4);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && srcYStride && srcCStride && dstStride);
    choice.call(src, srcWidth, srcHeight, srcYStride, srcCStride, dst, dstStride);
}

void nmbColorYUV420toRGB565u8Rotate180(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
{
    Choice<nmbColorYUV420toRGB565u8Rotate180C> choice;
    choice.remoteNeeds(multiples(16, src, dst) && multiples(4, width));
    choice.row(uint64_t(width) * 2);
    NMB_CHECK(choice, src && dst && width && height);
    choice.call(src, width, height, dst);
}

// Defines a public function for images without strides. "src" is what the function calls its source: the
// condition that is logged contains this name. "bytes" is the size of a destination pixel. The GPU needs a
// width that is a multiple of "gpuWidth", the DSP needs dspRule to be true.
// clang-format off
#define PACKED(function, src, bytes, gpuWidth, dspRule)                                                      \
    void function(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)                         \
    {                                                                                                        \
        Choice<function##C> choice;                                                                          \
        choice.gpuNeeds(multiples(16, src, dst) && multiples(gpuWidth, width));                              \
        choice.dspNeeds(width * height > smallImage && dspRule);                                             \
        choice.row(uint64_t(width) * bytes);                                                                 \
        NMB_CHECK(choice, src && dst && width && height);                                                    \
        choice.call(src, width, height, dst);                                                                \
    }
// clang-format on

PACKED(nmbColorYUV420toRGB565u8, src, 2, 4, multiples(4, src, dst, width))
PACKED(nmbColorYCrCbH1V1toRGB888u8, src, 3, 8, multiples(8, src, dst) && multiples(4, width) && height >= 8)
PACKED(nmbColorYCrCbH1V2toRGB888u8, ysrc, 3, 8, multiples(4, ysrc, dst, width))
PACKED(nmbColorYCrCbH2V1toRGB888u8, src, 3, 8, multiples(4, src, dst, width))
PACKED(nmbColorYCrCbH2V2toRGB888u8, y_src, 3, 8, multiples(4, y_src, dst, width))

void nmbColorRGB888ToRGB565Rotate180u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    Choice<nmbColorRGB888ToRGB565Rotate180u8C> choice;
    choice.remoteNeeds(multiples(16, src, dst) && multiples(8, srcWidth, srcStride, dstStride));
    choice.row(uint64_t(srcWidth) * 3);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight &&
                      ( srcStride == 0 || srcStride >= (srcWidth*3*sizeof(uint8_t)) ) &&
                      ( dstStride == 0 || dstStride >= (srcWidth*2*sizeof(uint8_t))));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}
