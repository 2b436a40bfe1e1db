/*
 * Portable kernel for the image alignment: addRow passes one column after another, from begin up
 * to but not including end, to AlignmentSums::add, and sumAlignment gets addRow together with the
 * images and the outputs.
 */
#include "motion/jacobian.h"

using namespace nmb::motion;

void nmbJacobianSE2f32C(const uint8_t* warpedImage, const uint16_t* warpedBorder, const uint8_t* targetImage,
                        const int16_t* targetDX, const int16_t* targetDY, uint32_t width, uint32_t height,
                        uint32_t stride, float* sumJTJ, float* sumJTE, float* sumError, uint32_t* numPixels)
{
    const auto addRow = [](const AlignedRow& row, size_t begin, size_t end, AlignmentSums& sums) {
        for (size_t x = begin; x < end; ++x)
            sums.add(row, x);
    };
    sumAlignment(addRow, warpedImage, warpedBorder, targetImage, targetDX, targetDY, width, height, stride,
                 sumJTJ, sumJTE, sumError, numPixels);
}
