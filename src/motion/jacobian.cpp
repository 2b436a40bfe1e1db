/*
 * Receives the call for the sums of a Gauss-Newton alignment step, states what each accelerator
 * needs and passes it on.
 */
#include "motion/functions.h"

using namespace nmb::motion;

// clang-format off
void nmbJacobianSE2f32(const uint8_t* warpedImage, const uint16_t* warpedBorder, const uint8_t* targetImage,
                       const int16_t* targetDX, const int16_t* targetDY, uint32_t width, uint32_t height,
                       uint32_t stride, float* sumJTJ, float* sumJTE, float* sumError, uint32_t* numPixels)
{
    // The stride counts elements, not bytes: sumAlignment in jacobian.h applies it to the 8-bit
    // images and the 16-bit gradients alike.
    defaultStride(stride, width);
    Choice<nmbJacobianSE2f32C> choice;
    choice.gpuNeeds(multiples(16, warpedImage, targetImage, warpedBorder, targetDX, targetDY, sumJTJ) &&
                    multiples(8, stride) && stride >= width);
    // sumAlignment likewise wants an even width and height, and returns without writing any sums
    // otherwise.
    choice.dspNeeds(width * height > smallImage && multiples(2, width, height) &&
                    multiples(4, warpedImage, targetImage) && multiples(8, targetDX, targetDY));
    NMB_CHECK(choice, warpedImage && warpedBorder && targetImage && targetDX && targetDY && sumJTJ &&
              sumJTE && sumError && numPixels);
    choice.call(warpedImage, warpedBorder, targetImage, targetDX, targetDY, width, height, stride, sumJTJ,
                sumJTE, sumError, numPixels);
}
// clang-format on
