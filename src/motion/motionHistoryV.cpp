#include "core/rows.h"
#include "lanes/blocks.h"
#include "lanes/neon.h"
#include "motion/functions.h"

using namespace nmb::motion;

void nmbUpdateMotionHistoryu8s32V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, int32_t* dst, uint32_t dstStride, int32_t timestamp,
                                  int32_t duration)
{
    if (srcWidth < 8)
        return nmbUpdateMotionHistoryu8s32C(src, srcWidth, srcHeight, srcStride, dst, dstStride, timestamp,
                                            duration);
    const int32x4_t now = vdupq_n_s32(timestamp), length = vdupq_n_s32(duration);
    const auto four = [=](int32x4_t history, int16x4_t isStill) {
        const uint32x4_t isOld = vcltq_s32(vaddq_s32(history, length), now);
        return vbslq_s32(vreinterpretq_u32_s32(vmovl_s16(isStill)),
                         vbicq_s32(history, vreinterpretq_s32_u32(isOld)), now);
    };
    const auto update = [=](const uint8_t* silhouette, int32_t* history, uint32_t n) {
        const auto eight = [=](size_t x) {
            const uint8x8_t pixels = vld1_u8(silhouette + x);
            const int16x8_t isStill = vmovl_s8(vreinterpret_s8_u8(vceq_u8(pixels, vdup_n_u8(0))));
            const int32x4_t low = four(vld1q_s32(history + x), vget_low_s16(isStill));
            const int32x4_t high = four(vld1q_s32(history + x + 4), vget_high_s16(isStill));
            vst1q_s32(history + x, low);
            vst1q_s32(history + x + 4, high);
        };
        coverBlocks<8>(0, n, eight); // the last blocks may overlap: updating a pixel twice changes nothing
    };
    eachRow(srcWidth, srcHeight, update, Plane{src, srcStride}, Plane{dst, dstStride});
}
