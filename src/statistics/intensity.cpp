/*
 * Decides where four intensity functions run: on the DSP, on the GPU or in a CPU variant. Each
 * function wraps its portable C variant in a Choice, tells it which sizes and alignments the two
 * accelerators need, checks the arguments and passes them on with choice.call. The order matters,
 * because the requirements and the check work on the same object that finally makes the call.
 */
#include "statistics/functions.h"

using namespace nmb::statistics;

void nmbImageIntensityStats(const uint8_t* src, uint32_t srcWidth, uint32_t recLeft, uint32_t recTop,
                            uint32_t recWidth, uint32_t recHeight, float* mean, float* variance)
{
    // The variance is divided by the number of pixels less one, so a single pixel would divide by
    // zero. Empty rectangles end here too, before the mean is divided by their count of zero.
    if (recWidth * recHeight < 2)
        return logRefused();
    Choice<nmbImageIntensityStatsC> choice;
    choice.dspNeeds(recWidth * recHeight > smallImage && multiples(8, srcWidth));
    choice.gpuNeeds(multiples(16, src) && multiples(8, srcWidth));
    NMB_CHECK(choice, src && mean && variance && srcWidth && recHeight && recWidth);
    choice.call(src, srcWidth, recLeft, recTop, recWidth, recHeight, mean, variance);
}

void nmbImageIntensityHistogram(const uint8_t* src, uint32_t srcWidth, uint32_t recLeft, uint32_t recTop,
                                uint32_t recWidth, uint32_t recHeight, uint32_t* histogram)
{
    Choice<nmbImageIntensityHistogramC> choice;
    choice.dspNeeds(srcWidth * recHeight > smallImage && !multiples(8, srcWidth) && recWidth >= 24 &&
                    multiples(8, src) && multiples(16, histogram));
    choice.gpuNeeds(multiples(16, src, histogram) && multiples(8, srcWidth));
    NMB_CHECK(choice, src && histogram && srcWidth);
    choice.call(src, srcWidth, recLeft, recTop, recWidth, recHeight, histogram);
}

void nmbImageHistogramEqualizeu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    // Both strides are settled first, because the alignment tests, the check and the call read
    // them.
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbImageHistogramEqualizeu8C> choice;
    choice.dspNeeds(srcWidth * srcHeight > smallImage && multiples(8, src, dst, srcStride, dstStride));
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcStride, dstStride));
    NMB_CHECK(choice, src && dst && srcWidth && srcHeight && (srcStride>=srcWidth) && (dstStride>=srcWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbImageSpatialHistogramu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint32_t binCount, uint32_t gridCols, uint32_t gridRows, float* histogram)
{
    defaultStride(srcStride, srcWidth);
    Choice<nmbImageSpatialHistogramu8C> choice;
    choice.dspNeeds(srcWidth * srcHeight > smallImage);
    choice.gpuNeeds(multiples(16, src) && multiples(8, srcStride));
    // The grid isn't part of this condition: for zero columns or rows, the portable variant
    // returns and leaves the histogram as it was.
    NMB_CHECK(choice, src && histogram && srcWidth && (srcStride>=srcWidth));
    choice.call(src, srcWidth, srcHeight, srcStride, binCount, gridCols, gridRows, histogram);
}
