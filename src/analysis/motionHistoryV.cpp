/*
 * Updates a motion history in place, four pixels at a time: dst is both the result and the old
 * history that the lambda reads.
 */
#include "analysis/functions.h"
#include "lanes/pointwise.h"

using namespace nmb;

void nmbUpdateMotionHistoryu8s32V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, int32_t* dst, uint32_t dstStride, int32_t timestamp,
                                  int32_t duration)
{
    const int32x4_t now = vdupq_n_s32(timestamp), length = vdupq_n_s32(duration);
    const auto update = inVectors<4>([=](int32x4_t history, Vector<uint8_t, 4> silhouette) {
        const int32x4_t moves = __builtin_convertvector(silhouette, int32x4_t);
        // With timestamp 100 and duration 30, a history of 69 is old (99 < 100) and becomes 0
        // below, while 70 stays; a nonzero silhouette overrides both with 100.
        const uint32x4_t isOld = vcltq_s32(vaddq_s32(history, length), now);
        return vbslq_s32(vtstq_s32(moves, moves), now, vbicq_s32(history, vreinterpretq_s32_u32(isOld)));
    });
    eachPlace(update, srcWidth, srcHeight, Plane{dst, dstStride}, Plane<const int32_t>{dst, dstStride},
              Plane{src, srcStride});
}
