#include "resampling/functions.h"

using namespace nmb::resampling;

// ---- Halving

void nmbScaleDownBy2Gaussian5x5u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
{
    if (!multiples(2, width, height))
        return logRefused();
    Choice<nmbScaleDownBy2Gaussian5x5u8C> choice;
    choice.gpuNeeds(multiples(16, src, dst));
    choice.dspNeeds(height >= 5 && multiples(4, src, width) && width * height > smallImage);
    NMB_CHECK(choice, src && dst && width && height && ((width & 1) == 0 ) && ((height & 1) == 0));
    choice.call(src, width, height, dst);
}

void nmbScaleDownBy2Gaussian5x5u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth / 2);
    Choice<nmbScaleDownBy2Gaussian5x5u8_v2C> choice;
    choice.gpuNeeds(multiples(16, src, dst) && multiples(2, srcHeight) &&
                    multiples(8, srcStride, dstStride) && srcStride >= srcWidth && dstStride >= srcWidth / 2);
    choice.dspNeeds(srcHeight >= 5 && multiples(4, src, srcWidth, srcStride) &&
                    srcWidth * srcHeight > smallImage);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && ((srcWidth & 1) == 0 ) &&
              ((srcHeight & 1) == 0) && (srcStride >= srcWidth) && (dstStride >= srcWidth/2));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbScaleDownBy2Gaussian5x5f32(const float* srcImg, uint32_t width, uint32_t height, float* dst)
{
    Choice<nmbScaleDownBy2Gaussian5x5f32C> choice;
    choice.remoteNeeds(srcImg && multiples(16, srcImg) && multiples(2, height) && multiples(8, width));
    if (!dst)
        srcImg = nullptr; // makes NMB_CHECK refuse a null dst, which its condition doesn't mention
    NMB_CHECK(choice, srcImg && width && height && ((width & 1) == 0 ) && ((height & 1) == 0));
    choice.call(srcImg, width, height, dst);
}

void nmbScaleDownBy2Gaussian5x5f32_v2(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, float* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth * 4);
    defaultStride(dstStride, srcWidth * 2);
    Choice<nmbScaleDownBy2Gaussian5x5f32_v2C> choice;
    choice.remoteNeeds(src && multiples(16, src) && multiples(8, srcStride, dstStride) &&
                       multiples(2, srcHeight));
    choice.row(uint64_t(srcWidth) * 4);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && ((srcWidth & 1) == 0 ) &&
              ((srcHeight & 1) == 0) && (srcStride >= srcWidth*4) && (dstStride >= srcWidth*2));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

// ---- Doubling

void nmbScaleUpBy2Gaussian5x5u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst)
{
    Choice<nmbScaleUpBy2Gaussian5x5u8C> choice;
    choice.gpuNeeds(multiples(2, width));
    choice.dspNeeds(multiples(4, src) && multiples(8, dst, width) && width * height > smallImage);
    choice.row(uint64_t(width) * 2);
    NMB_CHECK(choice, src && dst && width && height);
    choice.call(src, width, height, width, dst, 2 * width);
}

void nmbScaleUpBy2Gaussian5x5u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, 2 * srcWidth);
    Choice<nmbScaleUpBy2Gaussian5x5u8C> choice;
    choice.gpuNeeds(multiples(2, srcWidth));
    choice.dspNeeds(multiples(4, src, srcStride) && multiples(8, dst, srcWidth, dstStride) &&
                    srcWidth * srcHeight > smallImage);
    choice.row(uint64_t(srcWidth) * 2);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >= srcWidth) &&
              (dstStride >= srcWidth*2));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}
