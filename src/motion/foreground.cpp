/*
 * Receives the search for foreground in integral images of a luma plane and two chroma planes of
 * half its width. It settles the strides, states what the DSP and the GPU need, checks the
 * arguments and passes them to the chosen variant, which writes one mask byte per output pixel.
 */
#include "motion/functions.h"

using namespace nmb::motion;

void nmbFindForegroundIntegrateImageYCbCr420u32(const uint32_t* bgIntegralY, const uint32_t* bgIntegralCb,
                                                const uint32_t* bgIntegralCr, const uint32_t* fgIntegralY,
                                                const uint32_t* fgIntegralCb, const uint32_t* fgIntegralCr,
                                                uint32_t srcWidth, uint32_t srcHeight, uint32_t srcYStride,
                                                uint32_t srcCbStride, uint32_t srcCrStride,
                                                uint8_t* outputMask, uint32_t outputWidth,
                                                uint32_t outputHeight, uint32_t outputMaskStride,
                                                float threshold)
{
    // Strides are in bytes. An integral row has one value more than the image has pixels: for a
    // width of 640 that is 641 values or 2564 bytes, and the default of 2592 covers them.
    defaultStride(srcYStride, 4 * srcWidth + 32);
    defaultStride(srcCbStride, 4 * (srcWidth / 2) + 32);
    defaultStride(srcCrStride, 4 * (srcWidth / 2) + 32);
    defaultStride(outputMaskStride, outputWidth);
    Choice<nmbFindForegroundIntegrateImageYCbCr420u32C> choice;
    // It is enough if either the integral image, with its extra row and column, or the mask is
    // larger than smallImage.
    choice.dspNeeds((srcWidth + 1) * (srcHeight + 1) > smallImage || outputWidth * outputHeight > smallImage);
    choice.gpuNeeds(multiples(16, outputMask, bgIntegralY, bgIntegralCb, bgIntegralCr, fgIntegralY,
                              fgIntegralCb, fgIntegralCr, srcWidth) &&
                    multiples(8, srcYStride, srcCbStride, srcCrStride, outputMaskStride) &&
                    srcYStride >= 4 * srcWidth && srcCbStride >= srcWidth / 16 &&
                    srcCrStride >= srcWidth / 16 && outputMaskStride >= outputWidth);
    choice.row(4 * (uint64_t(srcWidth) + 1));
    // The output sizes must not be 0, because the C variant divides by them to get the size of a
    // block.
    NMB_CHECK(choice, bgIntegralY && bgIntegralCb && bgIntegralCr && fgIntegralY && fgIntegralCb &&
              fgIntegralCr && outputMask && srcWidth && srcHeight && (srcYStride >= srcWidth*4) &&
              (srcCbStride >= (srcWidth/2)*4) && (srcCrStride >= (srcWidth/2)*4) && outputWidth &&
              outputHeight && (outputMaskStride >= outputWidth));
    choice.call(bgIntegralY, bgIntegralCb, bgIntegralCr, fgIntegralY, fgIntegralCb, fgIntegralCr, srcWidth,
                srcHeight, srcYStride, srcCbStride, srcCrStride, outputMask, outputWidth, outputHeight,
                outputMaskStride, threshold);
}
