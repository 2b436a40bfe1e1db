/*
 * Checks the arguments of the adaptive thresholds, which compare pixels with a smoothed copy of
 * the image, and passes them to the chosen variant. The strides go through defaultStride() before
 * the conditions and checks read them. Then the Choice learns what the DSP, and for the mean also
 * the GPU, demands of the image. These demands and the checks differ between the window sizes, so
 * a limit taken from one function may not hold for another.
 */
#include "filters/functions.h"

using namespace nmb::filters;

void nmbAdaptiveThresholdGaussian3x3u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint8_t maxValue, uint32_t thresholdType,
                                       int32_t value, uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbAdaptiveThresholdGaussian3x3u8C> choice;
    // Only images of more than smallImage pixels meet this, with addresses, width and strides that
    // are multiples of 8: a width of 640 will do, 644 won't.
    choice.dspNeeds(srcWidth * srcHeight > smallImage &&
                    multiples(8, src, dst, srcWidth, srcStride, dstStride) && srcWidth >= 8 &&
                    srcHeight >= 3);
    // Images of 2 x 2 pixels pass, though they are smaller than the window; the condition for the
    // DSP asks for three rows itself.
    NMB_CHECK(choice, src && dst && (srcWidth > 1) && (srcHeight > 1) && (srcStride >= srcWidth) &&
              (dstStride >= srcWidth));
    // Neither thresholdType nor value has been checked. The portable variant takes any: a type
    // above 1 gives zeros, and type 0 with a value of 300 gives maxValue everywhere.
    choice.call(src, srcWidth, srcHeight, srcStride, maxValue, thresholdType, value, dst, dstStride);
}

void nmbAdaptiveThresholdGaussian5x5u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint8_t maxValue, uint32_t thresholdType,
                                       int32_t value, uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbAdaptiveThresholdGaussian5x5u8C> choice;
    // A least height isn't needed here, since the check below demands five rows anyway.
    choice.dspNeeds(srcWidth * srcHeight > smallImage &&
                    multiples(4, src, dst, srcWidth, srcStride, dstStride) && srcWidth >= 16);
    // Here dstStride only has to be nonzero, so threshold() in adaptiveC.cpp tests for itself that
    // it covers the width before it works in bands.
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride >= srcWidth) && dstStride &&
              srcHeight > 4 && srcWidth > 4);
    choice.call(src, srcWidth, srcHeight, srcStride, maxValue, thresholdType, value, dst, dstStride);
}

void nmbAdaptiveThresholdGaussian11x11u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, uint8_t maxValue, uint32_t thresholdType,
                                         int32_t value, uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbAdaptiveThresholdGaussian11x11u8C> choice;
    choice.dspNeeds(srcWidth * srcHeight > smallImage &&
                    multiples(4, src, dst, srcWidth, srcStride, dstStride));
    NMB_CHECK(choice, src && dst && srcWidth > 10 && srcHeight && (srcStride >= srcWidth) && dstStride &&
              srcHeight > 10);
    // The portable variant smooths the whole image into dst and then compares it with src, so the
    // two must not overlap.
    choice.call(src, srcWidth, srcHeight, srcStride, maxValue, thresholdType, value, dst, dstStride);
}

void nmbAdaptiveThresholdMean3x3u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, uint8_t maxValue, uint32_t thresholdType,
                                   int32_t value, uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbAdaptiveThresholdMean3x3u8C> choice;
    choice.gpuNeeds(multiples(2, srcWidth));
    // Unlike for the Gaussian windows, the number of pixels doesn't count here, and src may be a
    // multiple of 4 where dst needs 8.
    choice.dspNeeds(multiples(8, srcWidth, srcStride, dstStride, dst) && multiples(4, src) &&
                    srcWidth >= 24 && srcHeight >= 3);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && srcStride && dstStride &&
              ( srcStride >=srcWidth ) && srcWidth > 2 && srcHeight > 2);
    choice.call(src, srcWidth, srcHeight, srcStride, maxValue, thresholdType, value, dst, dstStride);
}

void nmbAdaptiveThresholdMean5x5u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, uint8_t maxValue, uint32_t thresholdType,
                                   int32_t value, uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbAdaptiveThresholdMean5x5u8C> choice;
    choice.gpuNeeds(multiples(2, srcWidth));
    // Widths from 5 to 11 pass the check below but don't meet this condition.
    choice.dspNeeds(multiples(4, srcWidth, srcStride, dstStride, src) && multiples(8, dst) &&
                    srcWidth >= 12 && srcHeight >= 5);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && srcStride && dstStride &&
              (srcStride >=srcWidth) && srcWidth > 4 && srcHeight > 4);
    choice.call(src, srcWidth, srcHeight, srcStride, maxValue, thresholdType, value, dst, dstStride);
}

void nmbAdaptiveThresholdMean11x11u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, uint8_t maxValue, uint32_t thresholdType,
                                     int32_t value, uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbAdaptiveThresholdMean11x11u8C> choice;
    choice.gpuNeeds(multiples(2, srcWidth));
    // The least height equals that of the check below, but the least width is larger: 12 columns
    // pass the check and still don't meet this.
    choice.dspNeeds(multiples(4, srcWidth, srcStride, dstStride, src) && multiples(8, dst) &&
                    srcWidth >= 16 && srcHeight >= 11);
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && srcStride && dstStride &&
              ( srcStride >=srcWidth) && srcWidth > 10 && srcHeight > 10);
    choice.call(src, srcWidth, srcHeight, srcStride, maxValue, thresholdType, value, dst, dstStride);
}
