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
    // Goes from column to column, with a lane for each of the four rows. "to" first holds the pixels as
    // floats, column by column.
    static void acrossFour(size_t n, const uint8_t* const* from, float* to, float* const* work,
                           const Links& links)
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

        // The links between the columns x and x + 1 of the four rows.
        float* const linked = work[0];
        const auto eightLinks = [=, &links](size_t x) {
            const auto differences = [=](int row) {
                return vabd_u8(vld1_u8(from[row] + x), vld1_u8(from[row] + x + 1));
            };
            uint8_t columns[32];
            const uint8x8x4_t rows = {{differences(0), differences(1), differences(2), differences(3)}};
            vst4_u8(columns, rows);
            links.lookUp(32, columns, linked + 4 * x);
        };
        if (!coverBlocks<8>(0, n - 1, eightLinks))
            for (size_t x = 0; x + 1 < n; ++x)
                for (size_t i = 0; i < 4; ++i)
                    linked[4 * x + i] = links(from[i][x], from[i][x + 1]);

        // Goes both ways at the same time, as each column has to wait for the one before it.
        float *const right = work[1], *const left = work[2];
        const size_t last = 4 * (n - 1);
        float32x4_t toRight = vld1q_f32(to), toLeft = vld1q_f32(to + last);
        vst1q_f32(right, toRight);
        vst1q_f32(left + last, toLeft);
        for (size_t x = 4, back = last; back; x += 4) {
            back -= 4;
            toRight = followed(vld1q_f32(to + x), vld1q_f32(linked + x - 4), toRight);
            toLeft = followed(vld1q_f32(to + back), vld1q_f32(linked + back), toLeft);
            vst1q_f32(right + x, toRight);
            vst1q_f32(left + back, toLeft);
        }

        eachBlock<4>(
            n,
            [=](size_t x) {
                const float32x4x4_t a = vld4q_f32(right + 4 * x), b = vld4q_f32(left + 4 * x);
                for (size_t i = 0; i < 4; ++i)
                    vst1q_f32(to + i * n + x, vmulq_n_f32(vaddq_f32(a.val[i], b.val[i]), 0.5f));
            },
            [=](size_t x) {
                for (size_t i = 0; i < 4; ++i)
                    to[i * n + x] = (right[4 * x + i] + left[4 * x + i]) * 0.5f;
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
