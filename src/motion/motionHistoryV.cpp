/*
 * Updates the motion history in place like the portable kernel, but eight pixels at a time, in two
 * halves of four because each history value fills 32 bits.
 */
#include "lanes/pointwise.h"
#include "motion/functions.h"

using namespace nmb::motion;

void nmbUpdateMotionHistoryu8s32V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, int32_t* dst, uint32_t dstStride, int32_t timestamp,
                                  int32_t duration)
{
    const int32x4_t now = vdupq_n_s32(timestamp), length = vdupq_n_s32(duration);
    const auto four = [=](int32x4_t history, int16x4_t isStill) {
        // This addition wraps on overflow, just as the portable kernel's does.
        const uint32x4_t isOld = vcltq_s32(vaddq_s32(history, length), now);
        // Still pixels keep their history, or get 0 if it is too old. The others get the
        // timestamp.
        return vbslq_s32(vreinterpretq_u32_s32(vmovl_s16(isStill)),
                         vbicq_s32(history, vreinterpretq_s32_u32(isOld)), now);
    };
    const auto eight = [=](Vector<int32_t, 8> history, uint8x8_t moves) {
        // Widening with the sign keeps the mask's bits all equal, which the bitwise selection in
        // "four" relies on.
        const int16x8_t isStill = vmovl_s8(vreinterpret_s8_u8(vceq_u8(moves, vdup_n_u8(0))));
        return int32x4x2_t{
            {four(__builtin_shufflevector(history, history, 0, 1, 2, 3), vget_low_s16(isStill)),
             four(__builtin_shufflevector(history, history, 4, 5, 6, 7), vget_high_s16(isStill))}};
    };
    eachPlace(inVectors<8>(eight), srcWidth, srcHeight, Plane{dst, dstStride},
              Plane<const int32_t>{dst, dstStride}, Plane{src, srcStride});
}
