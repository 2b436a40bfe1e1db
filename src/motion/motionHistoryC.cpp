/*
 * Portable update of the motion history, one pixel at a time and in place, as dst is both read and
 * written.
 */
#include "core/pointwise.h"
#include "motion/functions.h"

using namespace nmb::motion;

void nmbUpdateMotionHistoryu8s32C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, int32_t* dst, uint32_t dstStride, int32_t timestamp,
                                  int32_t duration)
{
    const auto update = singly([=](int32_t history, uint8_t moves) {
        // Unsigned addition wraps where a signed overflow would be undefined. With timestamp 10
        // and duration 5, a history of 4 ends at 9 and becomes 0, while 5 stays.
        const auto end = static_cast<int32_t>(uint32_t(history) + uint32_t(duration));
        return moves ? timestamp : end < timestamp ? 0 : history;
    });
    eachPlace(update, srcWidth, srcHeight, Plane{dst, dstStride}, Plane<const int32_t>{dst, dstStride},
              Plane{src, srcStride});
}
