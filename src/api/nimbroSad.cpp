#include "frame/dispatch.h"

using namespace nmb;

void nmbSumOfAbsoluteDiffs8x8u8(const uint8_t* patch, const uint8_t* src, uint32_t width, uint32_t height,
                                uint32_t srcStride, uint16_t* dst)
{
    defaultStride(srcStride, width);
    Choice choice(368);
    choice.dspNeeds(width * height > smallImage && multiples(8, src, dst, srcStride));
    choice.gpuNeeds(patch && src && dst && multiples(16, src, dst));
    NMB_CHECK(choice, patch && src && dst && width && height);
    choice.call(nmbSumOfAbsoluteDiffs8x8u8C, patch, 8, src, width, height, srcStride, dst, 2 * width);
}

void nmbSumOfAbsoluteDiffs8x8u8_v2(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                   uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint16_t* dst,
                                   uint32_t dstStride)
{
    defaultStride(patchStride, 8);
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, 2 * srcWidth);
    Choice choice(368);
    choice.dspNeeds(srcWidth * srcHeight > smallImage && multiples(8, src, dst, srcStride, dstStride));
    choice.gpuNeeds(patch && src && dst && multiples(16, src, dst) && patchStride >= 8 &&
                    srcStride >= srcWidth && dstStride >= 2 * srcWidth);
    // clang-format off
    NMB_CHECK(choice, patch && src && dst && (patchStride >= 8) && srcWidth && srcHeight && (srcStride >= srcWidth) && (dstStride >= srcWidth*2));
    // clang-format on
    choice.call(nmbSumOfAbsoluteDiffs8x8u8C, patch, patchStride, src, srcWidth, srcHeight, srcStride, dst,
                dstStride);
}

void nmbSumOfAbsoluteDiffs16x16u8(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                  uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint16_t* dst,
                                  uint32_t dstStride)
{
    defaultStride(patchStride, 16);
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, 2 * srcWidth);
    Choice choice(InternalId{9});
    choice.remoteNeeds(patch && src && dst && multiples(16, src, dst) && patchStride >= 16 &&
                       srcStride >= srcWidth && dstStride >= 2 * srcWidth);
    // clang-format off
    NMB_CHECK(choice, patch && src && dst && (patchStride >= 16) && srcWidth && srcHeight && (srcStride >= srcWidth) && (dstStride >= srcWidth*2));
    // clang-format on
    choice.call(nmbSumOfAbsoluteDiffs16x16u8C, patch, patchStride, src, srcWidth, srcHeight, srcStride, dst,
                dstStride);
}

uint32_t nmbSumOfAbsoluteDiff8x8u8(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                   uint32_t srcStride)
{
    Choice choice(InternalId{8});
    choice.remoteNeeds(patch && src && multiples(16, patch, src) && patchStride >= 8);
    NMB_CHECK_VALUE(choice, 0, patch && src && patchStride >= 8);
    return choice.call(nmbSumOfAbsoluteDiff8x8u8C, patch, patchStride, src, srcStride);
}

uint32_t nmbSumOfAbsoluteDiff16x16u8(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                     uint32_t srcStride)
{
    Choice choice(InternalId{7});
    choice.dspAlwaysNeeds(false);
    choice.gpuNeeds(patch && src && patchStride >= 16);
    NMB_CHECK_VALUE(choice, 0, patch && src && patchStride >= 16);
    return choice.call(nmbSumOfAbsoluteDiff16x16u8C, patch, patchStride, src, srcStride);
}
