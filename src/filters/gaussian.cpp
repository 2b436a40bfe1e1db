#include "filters/functions.h"
#include "filters/offers.h"

using namespace nmb::filters;

namespace {

constexpr uint32_t leastWidth = 7;

// True for widths from 2 to 6, which the 3x3 filter refuses. Widths 0 and 1 are refused by later checks,
// which log other texts.
bool isTooNarrow(uint32_t width)
{
    return width > 1 && width < leastWidth;
}

} // namespace

// ---- 3x3

void nmbFilterGaussian3x3u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst,
                            int32_t blurBorder)
{
    if (isTooNarrow(width))
        return logRefused();
    Choice<nmbFilterGaussian3x3u8C> choice;
    choice.gpuNeeds(multiples(2, width, height));
    choice.dspAlwaysNeeds(multiples(4, src, dst, width));
    NMB_CHECK(choice, src && dst && width && height);
    choice.call(src, width, height, width, dst, width, blurBorder);
}

void nmbFilterGaussian3x3u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               uint8_t* dst, uint32_t dstStride, int32_t blurBorder)
{
    if (isTooNarrow(srcWidth))
        return logRefused();
    smooth3x3(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder, __func__);
}

void nmb::filters::smooth3x3(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride, int32_t blurBorder, const char* function)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbFilterGaussian3x3u8C> choice(function);
    choice.remoteNeeds(!isTooNarrow(srcWidth));
    choice.gpuNeeds(multiples(2, srcWidth, srcHeight));
    choice.dspNeeds(srcWidth * srcHeight > smallImage && multiples(4, src, dst, srcStride, dstStride) &&
                    srcWidth >= 4 && srcHeight >= 3);
    NMB_CHECK(choice, src && dst && (srcWidth > 1) && (srcHeight > 1) && (srcStride >= srcWidth) &&
                      (dstStride >= srcWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder);
}

bool nmb::filters::isSmooth3x3Observed()
{
    return isObserved<nmbFilterGaussian3x3u8C>();
}

// ---- 5x5

void nmbFilterGaussian5x5u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst,
                            int32_t blurBorder)
{
    Choice<nmbFilterGaussian5x5u8C> choice;
    choice.gpuNeeds(multiples(4, width) && multiples(2, height));
    choice.dspAlwaysNeeds(multiples(16, src, dst) && multiples(8, width));
    NMB_CHECK(choice, src && dst && width && height && height > 4 && width > 4);
    choice.call(src, width, height, width, dst, width, blurBorder);
}

void nmbFilterGaussian5x5u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               uint8_t* dst, uint32_t dstStride, int32_t blurBorder)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbFilterGaussian5x5u8C> choice;
    choice.gpuNeeds(multiples(4, srcWidth) && multiples(2, srcHeight));
    choice.dspAlwaysNeeds(multiples(16, src, dst) && multiples(8, srcStride, dstStride) &&
                          srcStride >= srcWidth && dstStride >= srcWidth);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >= srcWidth) && dstStride &&
                      srcHeight > 4 && srcWidth > 4);
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder);
}

void nmbFilterGaussian5x5s16(const int16_t* src, uint32_t width, uint32_t height, int16_t* dst,
                             int32_t blurBorder)
{
    Choice<nmbFilterGaussian5x5s16C> choice;
    choice.gpuNeeds(multiples(16, src, dst));
    choice.dspNeeds(width * height > smallImage && multiples(8, src, width) && multiples(4, dst));
    choice.row(uint64_t(width) * sizeof(int16_t));
    NMB_CHECK(choice, src && dst && width && height && height > 1);
    const uint32_t stride = width * sizeof(int16_t);
    choice.call(src, width, height, stride, dst, stride, blurBorder);
}

void nmbFilterGaussian5x5s16_v2(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                int16_t* dst, uint32_t dstStride, int32_t blurBorder)
{
    defaultStride(srcStride, srcWidth * sizeof(int16_t));
    defaultStride(dstStride, srcWidth * sizeof(int16_t));
    Choice<nmbFilterGaussian5x5s16C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcStride, dstStride) && srcStride >= srcWidth &&
                    dstStride >= srcWidth);
    choice.dspNeeds(srcWidth * srcHeight > smallImage && multiples(8, src, srcStride, srcWidth) &&
                    multiples(4, dst, dstStride));
    choice.row(uint64_t(srcWidth) * sizeof(int16_t));
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >= srcWidth*sizeof(int16_t)) &&
                      (dstStride >= srcWidth*sizeof(int16_t)) && srcHeight > 1);
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder);
}

void nmbFilterGaussian5x5s32(const int32_t* src, uint32_t width, uint32_t height, int32_t* dst,
                             int32_t blurBorder)
{
    Choice<nmbFilterGaussian5x5s32C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, width));
    choice.dspNeeds(width * height > smallImage && multiples(8, src, dst, width));
    choice.row(uint64_t(width) * sizeof(int32_t));
    NMB_CHECK(choice, src && dst && width && height && width > 4 && height > 4);
    const uint32_t stride = width * sizeof(int32_t);
    choice.call(src, width, height, stride, dst, stride, blurBorder);
}

void nmbFilterGaussian5x5s32_v2(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                int32_t* dst, uint32_t dstStride, int32_t blurBorder)
{
    defaultStride(srcStride, srcWidth * sizeof(int32_t));
    defaultStride(dstStride, srcWidth * sizeof(int32_t));
    Choice<nmbFilterGaussian5x5s32C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcStride, dstStride) && srcStride >= srcWidth &&
                    dstStride >= srcWidth);
    choice.dspNeeds(srcWidth * srcHeight > smallImage &&
                    multiples(8, src, dst, srcStride, srcWidth, dstStride));
    choice.row(uint64_t(srcWidth) * sizeof(int32_t));
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >= srcWidth*sizeof(int32_t)) &&
                      (dstStride >= srcWidth*sizeof(int32_t)) && srcWidth > 4 && srcHeight > 4);
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder);
}

// ---- 11x11

void nmbFilterGaussian11x11u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst,
                              int32_t blurBorder)
{
    Choice<nmbFilterGaussian11x11u8C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, width));
    choice.dspNeeds(height >= 11 && width * height > smallImage && multiples(4, width, src, dst));
    NMB_CHECK(choice, src && dst && width && height && height > 10 && width > 10);
    choice.call(src, width, height, width, dst, width, blurBorder);
}

void nmbFilterGaussian11x11u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, uint8_t* dst, uint32_t dstStride, int32_t blurBorder)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbFilterGaussian11x11u8C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcStride, dstStride) && srcStride >= srcWidth &&
                    dstStride >= srcWidth);
    choice.dspNeeds(srcStride * srcHeight > smallImage && srcHeight >= 11 &&
                    multiples(4, srcWidth, srcStride, dstStride, src, dst));
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >= srcWidth) && dstStride &&
                      srcHeight > 10 && srcWidth > 10);
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder);
}
