/*
 * Entry point of the motion history update: settles both strides, states which sizes and
 * alignments the DSP and the GPU need, checks the arguments and calls the chosen kernel.
 */
#include "motion/functions.h"

using namespace nmb::motion;

void nmbUpdateMotionHistoryu8s32(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, int32_t* dst, uint32_t dstStride, int32_t timestamp,
                                 int32_t duration)
{
    defaultStride(srcStride, srcWidth);
    defaultStride(dstStride, 4 * srcWidth);
    Choice<nmbUpdateMotionHistoryu8s32C> choice;
    choice.dspNeeds(srcHeight * srcStride * 4 > smallImage && multiples(8, srcWidth, srcStride, src, dst) &&
                    !(dstStride & 0x31));
    choice.gpuNeeds(multiples(16, src, dst) && multiples(8, srcWidth, srcStride, dstStride) &&
                    srcStride >= srcWidth && dstStride >= 4 * srcWidth);
    // A row of dst has 4 bytes per pixel. In 32 bits, 2^30 columns would give 0.
    choice.row(4 * uint64_t(srcWidth));
    NMB_CHECK(choice, src && dst && (srcStride >= srcWidth) && (dstStride >= srcWidth * sizeof(int32_t)));
    choice.call(src, srcWidth, srcHeight, srcStride, dst, dstStride, timestamp, duration);
}
