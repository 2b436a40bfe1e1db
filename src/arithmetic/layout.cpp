#include "arithmetic/functions.h"

#include <algorithm>

using namespace nmb::arithmetic;

namespace {

// Excludes the DSP and the GPU where they can't transpose or flip an image. The DSP only takes images whose
// "size" exceeds smallImage: transposes measure it with the stride, flips with the width.
void limit(Variant& choice, uint32_t size, const void* src, uint32_t srcStride, const void* dst,
           uint32_t dstStride)
{
    choice.dspNeeds(size > smallImage && multiples(8, src, dst, srcStride, dstStride));
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcStride, dstStride));
}

} // namespace

void nmbTransposeu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                    uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcHeight);
    Choice<nmbTransposeu8C> choice;
    limit(choice, srcStride * srcHeight, src, srcStride, dst, dstStride);
    NMB_CHECK(choice,
              src && dst && srcWidth && srcHeight && (srcStride >= srcWidth) && (dstStride >= srcHeight));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbTransposeu16(const uint16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                     uint16_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, 2 * srcWidth);
    defaultStride(dstStride, 2 * srcHeight);
    Choice<nmbTransposeu16C> choice;
    choice.row(uint64_t(std::max(srcWidth, srcHeight)) * sizeof *src);
    limit(choice, srcStride * srcHeight, src, srcStride, dst, dstStride);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >= srcWidth*2) &&
              (dstStride >= srcHeight*2));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbTransposef32(const float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, float* dst,
                     uint32_t dstStride)
{
    defaultStride(srcStride, 4 * srcWidth);
    defaultStride(dstStride, 4 * srcHeight);
    Choice<nmbTransposef32C> choice;
    choice.row(uint64_t(std::max(srcWidth, srcHeight)) * sizeof *src);
    limit(choice, srcStride * srcHeight, src, srcStride, dst, dstStride);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >= srcWidth*4) &&
              (dstStride >= srcHeight*4));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

nmbResult nmbTransposeRGB888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               uint8_t* dst, uint32_t dstStride)
{
    Choice<nmbTransposeRGB888u8C> choice;
    if (!choice.accepts(isImage<3>(src, srcWidth, srcStride) && isImage<3>(dst, srcHeight, dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbFlipu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
               uint32_t dstStride, int32_t dir)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbFlipu8C> choice;
    limit(choice, 2 * srcWidth * srcHeight, src, srcStride, dst, dstStride);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >= srcWidth) &&
                          (dstStride >= srcWidth) && dir >= 1 && dir <= 3);
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride, dir);
}

void nmbFlipu16(const uint16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint16_t* dst,
                uint32_t dstStride, int32_t dir)
{
    defaultStride(srcStride, 2 * srcWidth);
    defaultStride(dstStride, 2 * srcWidth);
    Choice<nmbFlipu16C> choice;
    choice.row(uint64_t(srcWidth) * sizeof *src);
    limit(choice, 2 * srcWidth * srcHeight, src, srcStride, dst, dstStride);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >= srcWidth*2) &&
              (dstStride >= srcWidth*2) && dir >= 1 && dir <= 3);
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride, dir);
}

nmbResult nmbFlipRGB888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstStride, int32_t dir)
{
    Choice<nmbFlipRGB888u8C> choice;
    if (!choice.accepts(srcHeight && isImage<3>(src, srcWidth, srcStride) &&
                        isImage<3>(dst, srcWidth, dstStride)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, dst, dstStride, dir);
}

int nmbCopy(void* dst, const void* src, uint32_t size)
{
    const Choice<nmbCopyC> choice;
    if (!choice.accepts(dst && src))
        return -1;
    return choice.call(dst, src, size);
}

void nmbCopyRotated17x17u8(const uint8_t* region, uint8_t* patch, uint32_t orientation)
{
    Choice<nmbCopyRotated17x17u8C> choice;
    choice.dspNeeds(false);
    NMB_CHECK(choice, region && patch);
    choice.call(region, patch, orientation);
}
