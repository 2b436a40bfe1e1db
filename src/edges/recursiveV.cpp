#include "edges/functions.h"
#include "edges/recursive.h"
#include "lanes/blocks.h"
#include "lanes/columns.h"
#include "lanes/numbers.h"

using namespace nmb;

namespace {

struct Lines {
    static void follow(size_t n, float* to, const float* row, const float* links, const float* before)
    {
        const auto followed = [](float32x4_t row, float32x4_t link, float32x4_t before) {
            return vaddq_f32(vmulq_f32(before, link), vmulq_f32(row, vsubq_f32(vdupq_n_f32(1), link)));
        };
        const bool done = moveBlocks<4>(
            n,
            [=](size_t x) {
                return followed(vld1q_f32(row + x), vld1q_f32(links + x), vld1q_f32(before + x));
            },
            [=](size_t x, float32x4_t values) { vst1q_f32(to + x, values); });
        if (!done)
            inColumnEnds<4>(n, [=](auto columns) {
                columns.store(to, followed(columns.load(row), columns.load(links), columns.load(before)));
            });
    }

    static void mean(size_t n, uint8_t* to, const float* a, const float* b)
    {
        const float32x4_t half = vdupq_n_f32(0.5f);
        inColumns<4>(n, [=](auto columns) {
            const float32x4_t mean = vmulq_f32(vaddq_f32(columns.load(a), columns.load(b)), half);
            const uint16x4_t pixels = truncated(vaddq_f32(mean, half));
            columns.store(to, (Vector<uint8_t, 4>)vget_lane_u32(
                                  vreinterpret_u32_u8(vmovn_u16(vcombine_u16(pixels, pixels))), 0));
        });
    }
};

} // namespace

nmbResult nmbBilateralFilterRecursiveu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                         float sigmaColor, float sigmaSpace)
{
    return smoothRecursively<Lines>(src, srcWidth, srcHeight, srcStride, dst, dstStride, sigmaColor,
                                    sigmaSpace);
}
