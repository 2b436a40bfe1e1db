#include "arithmetic/functions.h"

using namespace nmb::arithmetic;

void nmbSumOfAbsoluteDiffs8x8u8(const uint8_t* patch, const uint8_t* src, uint32_t width, uint32_t height,
                                uint32_t srcStride, uint16_t* dst)
{
    defaultStride(srcStride, width);
    Choice<nmbSumOfAbsoluteDiffs8x8u8C> choice;
    choice.row(uint64_t(width) * sizeof *dst);
    choice.dspNeeds(width * height > smallImage && multiples(8, src, dst, srcStride));
    choice.gpuNeeds(patch && src && dst && multiples(16, src, dst));
    NMB_CHECK(choice, patch && src && dst && width && height);
    choice.call(patch, 8, src, width, height, srcStride, dst, 2 * width);
}

void nmbSumOfAbsoluteDiffs8x8u8_v2(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                   uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint16_t* dst,
                                   uint32_t dstStride)
{
    defaultStride(patchStride, 8);
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, 2 * srcWidth);
    Choice<nmbSumOfAbsoluteDiffs8x8u8C> choice;
    choice.row(uint64_t(srcWidth) * sizeof *dst);
    choice.dspNeeds(srcWidth * srcHeight > smallImage && multiples(8, src, dst, srcStride, dstStride));
    choice.gpuNeeds(patch && src && dst && multiples(16, src, dst) && patchStride >= 8 &&
                    srcStride >= srcWidth && dstStride >= 2 * srcWidth);
    NMB_CHECK(choice, patch && src && dst && (patchStride >= 8) && srcWidth && srcHeight &&
              (srcStride >= srcWidth) && (dstStride >= srcWidth*2));
    choice.call(patch, patchStride, src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbSumOfAbsoluteDiffs16x16u8(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                  uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint16_t* dst,
                                  uint32_t dstStride)
{
    defaultStride(patchStride, 16);
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, 2 * srcWidth);
    Choice<nmbSumOfAbsoluteDiffs16x16u8C> choice;
    choice.row(uint64_t(srcWidth) * sizeof *dst);
    choice.remoteNeeds(patch && src && dst && multiples(16, src, dst) && patchStride >= 16 &&
                       srcStride >= srcWidth && dstStride >= 2 * srcWidth);
    NMB_CHECK(choice, patch && src && dst && (patchStride >= 16) && srcWidth && srcHeight &&
              (srcStride >= srcWidth) && (dstStride >= srcWidth*2));
    choice.call(patch, patchStride, src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

uint32_t nmbSumOfAbsoluteDiff8x8u8(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                   uint32_t srcStride)
{
    Choice<nmbSumOfAbsoluteDiff8x8u8C> choice;
    choice.remoteNeeds(patch && src && multiples(16, patch, src) && patchStride >= 8);
    if (!choice.accepts(patch && src && patchStride >= 8))
        return 0;
    return choice.call(patch, patchStride, src, srcStride);
}

uint32_t nmbSumOfAbsoluteDiff16x16u8(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                     uint32_t srcStride)
{
    Choice<nmbSumOfAbsoluteDiff16x16u8C> choice;
    choice.dspAlwaysNeeds(false);
    choice.gpuNeeds(patch && src && patchStride >= 16);
    if (!choice.accepts(patch && src && patchStride >= 16))
        return 0;
    return choice.call(patch, patchStride, src, srcStride);
}
