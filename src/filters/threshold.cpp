/*
 * Public entries that turn byte images into black and white ones, by a fixed threshold, by Otsu's
 * automatic one or by a range. Each checks its arguments and calls the variant that Choice
 * selects; all but the range function first set rules for the GPU and the DSP. Where there are
 * strides, defaultStride() has to come first, because the rules and checks read them.
 */
#include "filters/functions.h"

using namespace nmb::filters;

void nmbFilterThresholdu8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst,
                          uint32_t threshold)
{
    Choice<nmbFilterThresholdu8C> choice;
    // Rows are packed here: the width is passed on as the stride of both images, so it has to meet
    // the rule for strides.
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, width));
    choice.dspNeeds(width * height > smallImage && multiples(8, width, src, dst));
    // Read as signed, a threshold from 2^31 on is negative, so a caller's -1 is refused. Values
    // from 256 to 2^31 - 1 pass, and the portable and vector variants treat them as 255.
    NMB_CHECK(choice, src && dst && (signed)threshold >= 0);
    choice.call(src, width, height, width, dst, width, threshold);
}

// Sets which images the GPU and the DSP take, for the functions with strides.
static void addStrideRules(Variant& choice, const uint8_t* src, uint32_t width, uint32_t height,
                           uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcStride, dstStride) && srcStride >= width &&
                    dstStride >= width);
    choice.dspNeeds(srcStride * height > smallImage && multiples(8, width, srcStride, dstStride, src, dst));
}

void nmbFilterThresholdu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride, uint32_t threshold)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbFilterThresholdu8C> choice;
    addStrideRules(choice, src, srcWidth, srcHeight, srcStride, dst, dstStride);
    NMB_CHECK(choice, src && dst && dstStride && srcStride && (srcStride >=srcWidth) &&
                          (signed)threshold >= 0);
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride, threshold);
}

void nmbFilterThresholdOtsuu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              uint8_t* dst, uint32_t dstStride, int32_t thresholdType)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbFilterThresholdOtsuu8C> choice;
    addStrideRules(choice, src, srcWidth, srcHeight, srcStride, dst, dstStride);
    NMB_CHECK(choice, src && dst && srcStride >= srcWidth && dstStride >= srcWidth);
    // The type isn't checked: the portable variant takes 1 as inverted and any other value as not
    // inverted.
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride, thresholdType);
}

nmbResult nmbFilterThresholdRangeu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                    uint32_t lowThreshold, uint32_t highThreshold)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, srcWidth);
    Choice<nmbFilterThresholdRangeu8C> choice;
    // A low threshold above the high one is accepted. No pixel lies in such a range, so the result
    // is all 0.
    if (!choice.accepts(src && dst && srcStride && dstStride && srcStride >= srcWidth &&
                        dstStride >= srcWidth))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    // If an accelerator declines, callStatus() runs the vector variant, so the caller gets an
    // image all the same.
    return choice.callStatus(src, srcWidth, srcHeight, srcStride, dst, dstStride, lowThreshold,
                             highThreshold);
}
