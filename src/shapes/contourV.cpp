/*
 * Turns an image into zeros and ones in place: clears the outermost pixels, then takes the minimum
 * of each byte and 1, so 200 becomes 1.
 */
#include "core/rows.h"
#include "lanes/pointwise.h"
#include "shapes/contour.h"
#include "shapes/functions.h"

using namespace nmb::shapes;

void nmbPreProcessu8V(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride)
{
    clearOutermostPixels(src, srcWidth, srcHeight, srcStride);
    const auto binary = [](uint8x16_t pixels) { return vminq_u8(pixels, vdupq_n_u8(1)); };
    eachPlace(inVectors<16>(binary), srcWidth, srcHeight, Plane<uint8_t>(src, srcStride),
              Plane<const uint8_t>(src, srcStride));
}
