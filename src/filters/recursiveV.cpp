#include "filters/functions.h"
#include "filters/recursive.h"
#include "lanes/blocks.h"
#include "lanes/columns.h"
#include "lanes/numbers.h"
#include "lanes/pointwise.h"

using namespace nmb::filters;

namespace {

float32x4_t followed(float32x4_t row, float32x4_t link, float32x4_t before)
{
    return vaddq_f32(vmulq_f32(before, link), vmulq_f32(row, vsubq_f32(vdupq_n_f32(1), link)));
}

struct RecursiveSteps {
    // Goes from column to column, with a lane for each of the four rows. "pixels" and "work" therefore hold
    // the four pixels of a column side by side.
    static void acrossFour(size_t n, const uint8_t* const* from, float* to, const Links& links, float* work,
                           uint8_t* pixels)
    {
        if (n < 8)
            return smoothAcross<4>(n, from, to, links);

        coverBlocks<8>(0, n, [=](size_t x) {
            const uint8x8x4_t rows = {
                {vld1_u8(from[0] + x), vld1_u8(from[1] + x), vld1_u8(from[2] + x), vld1_u8(from[3] + x)}};
            vst4_u8(pixels + 4 * x, rows);
        });
        float* const linked = to; // "to" first holds the links between each column and the next
        links.between(4 * (n - 1), pixels, pixels + 4, linked);

        // Smooths to the right and to the left at the same time, as each column has to wait for the one
        // before it. Until both ways meet in the middle, "work" gets the smoothed columns; from there on each
        // way adds its columns to those of the other.
        const auto column = [=](size_t x) {
            return toFloat(vget_low_u16(
                vmovl_u8(vreinterpret_u8_u32(vld1_dup_u32(reinterpret_cast<const uint32_t*>(pixels) + x)))));
        };
        size_t right = 0, left = n - 1;
        float32x4_t toRight = column(right), toLeft = column(left);
        const auto next = [&] {
            const float32x4_t one = vdupq_n_f32(1), linkRight = vld1q_f32(linked + 4 * right++),
                              linkLeft = vld1q_f32(linked + 4 * --left);
            float32x4_t ownRight = vmulq_f32(column(right), vsubq_f32(one, linkRight)),
                        ownLeft = vmulq_f32(column(left), vsubq_f32(one, linkLeft));
            toRight = vmulq_f32(toRight, linkRight);
            toLeft = vmulq_f32(toLeft, linkLeft);
            toRight = vaddq_f32(toRight, ownRight);
            toLeft = vaddq_f32(toLeft, ownLeft);
        };
        const auto store = [&](float32x4_t atRight, float32x4_t atLeft) {
            vst1q_f32(work + 4 * right, atRight);
            vst1q_f32(work + 4 * left, atLeft);
        };
        store(toRight, toLeft);
        while (left - right > 2) {
            next();
            store(toRight, toLeft);
        }
        if (left - right == 2) {
            next();
            vst1q_f32(work + 4 * right, vaddq_f32(toRight, toLeft));
        }
        while (left) {
            next();
            store(vaddq_f32(toRight, vld1q_f32(work + 4 * right)),
                  vaddq_f32(toLeft, vld1q_f32(work + 4 * left)));
        }

        coverBlocks<4>(0, n, [=](size_t x) {
            const float32x4x4_t rows = vld4q_f32(work + 4 * x);
            for (size_t i = 0; i < 4; ++i)
                vst1q_f32(to + i * n + x, vmulq_n_f32(rows.val[i], 0.5f));
        });
    }

    static void follow(size_t n, float* to, const float* row, const float* links, const float* before)
    {
        const bool done = moveBlocks<4>(
            n,
            [=](size_t x) {
                if (x % 8 == 0)
                    prefetchAhead<32>(row + x);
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
        const auto mean = [](Vector<float, 8> a, Vector<float, 8> b) {
            const auto sums = (a + b) * 0.5f + 0.5f;
            uint16x4_t halves[2];
            for (int i = 0; i < 2; ++i) {
                float32x4_t half;
                memcpy(&half, reinterpret_cast<const float*>(&sums) + 4 * i, sizeof half);
                halves[i] = truncated(half);
            }
            return vmovn_u16(vcombine_u16(halves[0], halves[1]));
        };
        inVectors<8>(mean)(n, to, a, b);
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
