#include "colour/functions.h"

using namespace nmb::colour;

void nmbColorCbCrSwapu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                        uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, 2 * srcWidth);
    defaultStride(dstStride, 2 * srcWidth);
    Choice<nmbColorCbCrSwapu8C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcStride, dstStride));
    choice.dspNeeds(srcWidth * srcHeight > smallImage && multiples(8, src, dst, srcStride, dstStride) &&
                    srcWidth >= 9 && !(srcWidth & 4) && srcHeight >= 40);
    choice.row(uint64_t(srcWidth) * 2);
    NMB_CHECK(choice, src && dst && (srcStride >= srcWidth*2) && (dstStride >= srcWidth*2));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

// Defines the public function for an upsampling. Packed rows have srcBytes * srcWidth bytes in the source and
// dstBytes * srcWidth in the result. The last argument is the check of the strides: it becomes part of the
// text that NMB_CHECK logs, so its wording must stay.
// clang-format off
#define UPSAMPLE(function, srcBytes, dstBytes, ...)                                                          \
    void function(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,  \
                  uint32_t dstStride)                                                                        \
    {                                                                                                        \
        defaultStride(srcStride, srcBytes * srcWidth);                                                       \
        defaultStride(dstStride, dstBytes * srcWidth);                                                       \
        Choice<function##C> choice;                                                                          \
        choice.remoteNeeds(multiples(16, src, dst) && multiples(8, srcStride, dstStride));                   \
        choice.row(uint64_t(srcWidth) * dstBytes);                                                           \
        NMB_CHECK(choice, src && srcWidth && srcHeight && dst && __VA_ARGS__);                               \
        choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);                                    \
    }

UPSAMPLE(nmbUpsample2DInterleavedu8, 2, 4, (srcStride >= srcWidth * 2) && (dstStride >= srcWidth * 4))
UPSAMPLE(nmbUpsample2Du8, 1, 2, (srcStride >= srcWidth) && (dstStride >=(2 * srcWidth)))
UPSAMPLE(nmbUpsampleHorizontalInterleavedu8, 2, 4, (srcStride >= srcWidth * 2) && (dstStride >= srcWidth * 4))
UPSAMPLE(nmbUpsampleHorizontalu8, 1, 2, (srcStride >= srcWidth) && (dstStride >= (2 * srcWidth)))
UPSAMPLE(nmbUpsampleVerticalInterleavedu8, 2, 2, (srcStride >= srcWidth * 2) && (dstStride >=srcWidth * 2))
UPSAMPLE(nmbUpsampleVerticalu8, 1, 1, (srcStride >= srcWidth) && (dstStride >=srcWidth))
// clang-format on

void nmbDeinterleaveu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                       uint8_t* dst0, uint32_t dst0Stride, uint8_t* dst1, uint32_t dst1Stride)
{
    Choice<nmbDeinterleaveu8C> choice;
    choice.remoteNeeds(multiples(16, src, dst0, dst1) && multiples(8, srcStride, dst0Stride, dst1Stride));
    choice.row(uint64_t(srcWidth) * 2);
    NMB_CHECK(choice, src && dst0 && dst1 && srcWidth && srcHeight && (srcStride == 0 ||
              srcStride >= srcWidth*2) &&
                      (dst0Stride == 0 || dst0Stride >= srcWidth) && (dst1Stride == 0 || dst1Stride >= srcWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, dst0, dst0Stride, dst1, dst1Stride);
}

void nmbInterleaveu8(const uint8_t* src0, const uint8_t* src1, uint32_t imageWidth, uint32_t imageHeight,
                     uint32_t src0Stride, uint32_t src1Stride, uint8_t* dst, uint32_t dstStride)
{
    defaultStride(src0Stride, imageWidth);
    defaultStride(src1Stride, imageWidth);
    defaultStride(dstStride, 2 * imageWidth);
    Choice<nmbInterleaveu8C> choice;
    choice.remoteNeeds(multiples(16, src0, src1, dst) && multiples(8, src0Stride, src1Stride, dstStride));
    choice.row(uint64_t(imageWidth) * 2);
    NMB_CHECK(choice, src0 && src1 && dst && imageWidth && imageHeight && (src0Stride >= imageWidth) &&
                      (src1Stride >= imageWidth) && (dstStride >= imageWidth*2));
    choice.call(src0, src1, imageWidth, imageHeight, src0Stride, src1Stride, dst, dstStride);
}
