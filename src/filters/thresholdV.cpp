/*
 * Vector variants of the thresholding functions, with the same results as the portable ones.
 * Thresholds are first limited to bytes and copied to all 16 lanes; eachPlace() then applies a
 * comparison to the image in vectors of 16 pixels.
 */
#include "filters/functions.h"
#include "lanes/pointwise.h"

using namespace nmb::filters;

void nmbFilterThresholdu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride, uint32_t threshold)
{
    const uint8x16_t least = vdupq_n_u8(uint8_t(std::min(threshold, 255u)));
    // A comparison sets all bits of a lane where it holds and clears them elsewhere. So the mask
    // already is the result, 255 or 0.
    eachPlace(inVectors<16>([=](uint8x16_t pixels) { return vcgeq_u8(pixels, least); }), srcWidth, srcHeight,
              Plane(dst, dstStride), Plane(src, srcStride));
}

void filterThresholdInvu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride, uint32_t threshold)
{
    // Limited to 255 as in the portable variant: with a threshold of 300, pixels of 255 still
    // become 0.
    const uint8x16_t end = vdupq_n_u8(uint8_t(std::min(threshold, 255u)));
    eachPlace(inVectors<16>([=](uint8x16_t pixels) { return vcltq_u8(pixels, end); }), srcWidth, srcHeight,
              Plane(dst, dstStride), Plane(src, srcStride));
}

nmbResult nmbFilterThresholdRangeu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                     uint32_t lowThreshold, uint32_t highThreshold)
{
    // No pixel reaches a lowThreshold above 255, which doesn't fit a byte. Instead the range is from low = 1
    // to high = 0, in which no pixel lies either.
    const bool none = lowThreshold > 255;
    const uint8x16_t low = vdupq_n_u8(none ? 1 : uint8_t(lowThreshold));
    // Without the limit a highThreshold of 300 would be cut to 44 and shut out brighter pixels. At
    // 255 it excludes none.
    const uint8x16_t high = vdupq_n_u8(none ? 0 : uint8_t(std::min(highThreshold, 255u)));
    const auto between = [=](uint8x16_t pixels) {
        return vandq_u8(vcgeq_u8(pixels, low), vcleq_u8(pixels, high));
    };
    eachPlace(inVectors<16>(between), srcWidth, srcHeight, Plane(dst, dstStride), Plane(src, srcStride));
    return NIMBRO_RESULT_OK;
}
