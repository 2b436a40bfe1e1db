#include "filters/functions.h"
#include "lanes/pointwise.h"

using namespace nmb::filters;

void adaptiveThresholdV(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                        uint8_t maxValue, uint32_t thresholdType, int32_t value, uint8_t* dst,
                        uint32_t dstStride)
{
    // A pixel is bright if pixel > smoothed - value. Unsigned bytes can't hold negative numbers, so this is
    // compared as smoothed - pixel < value for a positive value, and as pixel - smoothed > -value for all
    // others. A difference that would be negative saturates to 0, which gives the same answer.
    const uint8x16_t offset = vdupq_n_u8(uint8_t(std::min(std::abs(int64_t(value)), int64_t(255)))),
                     light = vdupq_n_u8(maxValue), inverse = vdupq_n_u8(thresholdType & 1 ? 255 : 0);
    const auto write = [&](auto isAbove) {
        const auto mark = [=](uint8x16_t pixels, uint8x16_t smoothed) {
            return vandq_u8(veorq_u8(isAbove(pixels, smoothed), inverse), light);
        };
        eachPlace(inVectors<16>(mark), srcWidth, srcHeight, Plane(dst, dstStride), Plane(src, srcStride),
                  Plane<const uint8_t>(dst, dstStride));
    };
    if (value > 0)
        write([=](uint8x16_t pixels, uint8x16_t smoothed) {
            return vcltq_u8(vqsubq_u8(smoothed, pixels), offset);
        });
    else
        write([=](uint8x16_t pixels, uint8x16_t smoothed) {
            return vcgtq_u8(vqsubq_u8(pixels, smoothed), offset);
        });
}
