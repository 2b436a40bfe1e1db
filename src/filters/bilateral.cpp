#include "filters/functions.h"

using namespace nmb::filters;

void nmbBilateralFilter5x5u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbBilateralFilter5x5u8C> choice;
    choice.dspNeeds(srcWidth * srcHeight > smallImage);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >=srcWidth) &&
              (dstStride >=srcWidth) && srcWidth > 4 && srcHeight > 4);
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbBilateralFilter7x7u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbBilateralFilter7x7u8C> choice;
    choice.dspNeeds(srcWidth * srcHeight > smallImage);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >=srcWidth) &&
              (dstStride >=srcWidth) && srcWidth > 6 && srcHeight > 6);
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbBilateralFilter9x9u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbBilateralFilter9x9u8C> choice;
    choice.dspNeeds(srcWidth * srcHeight > smallImage);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >=srcWidth) &&
              (dstStride >=srcWidth) && srcWidth > 8 && srcHeight > 8);
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

// ---- With the caller's standard deviations

namespace {

template <auto& portable>
nmbResult filter(Choice<portable> choice, uint32_t least, const uint8_t* src, uint32_t srcWidth,
                 uint32_t srcHeight, uint32_t srcStride, uint8_t* dst, uint32_t dstStride, float sigmaColor,
                 float sigmaSpace)
{
    if (!choice.accepts(isImage(src, srcWidth, srcStride) && isImage(dst, srcWidth, dstStride) &&
                        srcWidth >= least && srcHeight >= least && sigmaColor > 0 && sigmaSpace > 0))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, dst, dstStride, sigmaColor, sigmaSpace);
}

} // namespace

#define FILTER(name, size)                                                                                   \
    nmbResult name(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,            \
                   uint8_t* dst, uint32_t dstStride, float sigmaColor, float sigmaSpace)                     \
    {                                                                                                        \
        return filter(Choice<name##C>(), size, src, srcWidth, srcHeight, srcStride, dst, dstStride,          \
                      sigmaColor, sigmaSpace);                                                               \
    }

FILTER(nmbBilateralFilter5x5u8_v2, 5)
FILTER(nmbBilateralFilter7x7u8_v2, 7)
FILTER(nmbBilateralFilter9x9u8_v2, 9)

nmbResult nmbBilateralFilterRecursiveu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                        float sigmaColor, float sigmaSpace)
{
    defaultStride(dstStride, srcWidth);
    Choice<nmbBilateralFilterRecursiveu8C> choice;
    if (!choice.accepts(isImage(src, srcWidth, srcStride) && srcHeight && dst && sigmaColor > 0 &&
                        sigmaSpace > 0))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, dst, dstStride, sigmaColor, sigmaSpace);
}
