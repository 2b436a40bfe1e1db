#include "filters/functions.h"
#include "filters/recursive.h"
#include "lanes/blocks.h"
#include "lanes/columns.h"
#include "lanes/numbers.h"

using namespace nmb::filters;

namespace {

float32x4_t followed(float32x4_t row, float32x4_t link, float32x4_t before)
{
    return vaddq_f32(vmulq_f32(before, link), vmulq_f32(row, vsubq_f32(vdupq_n_f32(1), link)));
}

struct RecursiveSteps {
    // Goes from column to column, with a lane for each of the four rows. "to" first holds the pixels as
    // floats, column by column.
    static void acrossFour(size_t n, const uint8_t* const* from, float* to, float* work, const Links& links)
    {
        const auto pixelsOf = [=](int row, size_t x) {
            uint32_t four;
            memcpy(&four, from[row] + x, sizeof four);
            return toFloat(vget_low_u16(vmovl_u8(vreinterpret_u8_u32(vdup_n_u32(four)))));
        };
        eachBlock<4>(
            n,
            [=](size_t x) {
                const float32x4x4_t four = {{pixelsOf(0, x), pixelsOf(1, x), pixelsOf(2, x), pixelsOf(3, x)}};
                vst4q_f32(to + 4 * x, four);
            },
            [=](size_t x) {
                for (size_t i = 0; i < 4; ++i)
                    to[4 * x + i] = from[i][x];
            });

        // Returns the links between the columns x and x + 1 of the four rows. The loops look them up a step
        // ahead, so that they needn't wait for them.
        const auto linksBehind = [=, &links](size_t x) {
            const auto link = [=, &links](int row) { return links(from[row][x], from[row][x + 1]); };
            return float32x4_t{link(0), link(1), link(2), link(3)};
        };
        const size_t last = n - 1;
        float32x4_t state = vld1q_f32(to), next = n > 1 ? linksBehind(0) : state;
        vst1q_f32(work, state);
        for (size_t x = 1; x < n; ++x) {
            const float32x4_t linked = next;
            next = linksBehind(std::min(x, last - 1));
            state = followed(vld1q_f32(to + 4 * x), linked, state);
            vst1q_f32(work + 4 * x, state);
        }
        const auto addBack = [=](size_t x, float32x4_t state) {
            vst1q_f32(work + 4 * x, vmulq_n_f32(vaddq_f32(vld1q_f32(work + 4 * x), state), 0.5f));
        };
        state = vld1q_f32(to + 4 * last);
        addBack(last, state);
        for (size_t x = last; x-- > 0;) {
            const float32x4_t linked = next;
            next = linksBehind(x ? x - 1 : 0);
            state = followed(vld1q_f32(to + 4 * x), linked, state);
            addBack(x, state);
        }

        eachBlock<4>(
            n,
            [=](size_t x) {
                const float32x4x4_t four = vld4q_f32(work + 4 * x);
                for (size_t i = 0; i < 4; ++i)
                    vst1q_f32(to + i * n + x, four.val[i]);
            },
            [=](size_t x) {
                for (size_t i = 0; i < 4; ++i)
                    to[i * n + x] = work[4 * x + i];
            });
    }

    static void follow(size_t n, float* to, const float* row, const float* links, const float* before)
    {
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
    return smoothRecursively<RecursiveSteps>(src, srcWidth, srcHeight, srcStride, dst, dstStride, sigmaColor,
                                             sigmaSpace);
}
