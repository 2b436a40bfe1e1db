#include "core/rows.h"
#include "lanes/blocks.h"
#include "lanes/neon.h"
#include "resampling/boxes.h"
#include "resampling/exported.h"
#include "resampling/functions.h"

#include <algorithm>
#include <iterator>

using namespace nmb::resampling;

namespace {

void widenRow(const uint8_t* from, uint16_t* sums, size_t n)
{
    eachBlock<16>(
        n,
        [=](size_t x) {
            const uint8x16_t bytes = vld1q_u8(from + x);
            vst1q_u16(sums + x, vmovl_u8(vget_low_u8(bytes)));
            vst1q_u16(sums + x + 8, vmovl_u8(vget_high_u8(bytes)));
        },
        [=](size_t x) { sums[x] = from[x]; });
}

void addRow(const uint8_t* from, uint16_t* sums, size_t n)
{
    eachBlock<16>(
        n,
        [=](size_t x) {
            const uint8x16_t bytes = vld1q_u8(from + x);
            const uint16x8_t low = vld1q_u16(sums + x), high = vld1q_u16(sums + x + 8);
            vst1q_u16(sums + x, vaddw_u8(low, vget_low_u8(bytes)));
            vst1q_u16(sums + x + 8, vaddw_u8(high, vget_high_u8(bytes)));
        },
        [=](size_t x) { sums[x] = static_cast<uint16_t>(sums[x] + from[x]); });
}

// Calculates the means of boxes that are one or two columns wide, eight at a time: their column sums are
// picked out of 16 neighbouring ones by table look-ups. There is room for results of up to 4096 columns; for
// wider ones use divideBoxes().
class NarrowBoxes {
public:
    NarrowBoxes(const uint8_t* counts, uint32_t n, uint32_t srcWidth)
        : n_(n), fits_(n >= 8 && n <= 8 * std::size(steps_) && srcWidth >= 16 &&
                       *std::max_element(counts, counts + n) <= 2)
    {
        if (!fits_)
            return;
        for (uint32_t i = 0, x = 0, column = 0; i < (n + 7) / 8; ++i) {
            // Each step handles eight boxes. The last one ends with the row and may overlap the one before
            // it.
            for (const uint32_t first = std::min(8 * i, n - 8); x < first; ++x)
                column += counts[x];
            fill(steps_[i], counts + x, column, std::min(column, srcWidth - 16));
        }
    }

    explicit operator bool() const { return fits_; }

    void divide(const uint16_t* sums, uint32_t rows, uint8_t* to) const
    {
        // 2^24 / pixels, rounded up. A box has at most 2 x 20 pixels, so that sum * reciprocal fits 32 bits
        // and gives the exact quotient.
        const auto reciprocal = [](uint32_t pixels) {
            return vdupq_n_u32(((1 << 24) + pixels - 1) / pixels);
        };
        const uint32x4_t one = reciprocal(rows), two = reciprocal(2 * rows);
        const auto quotient = [=](uint16x4_t sum, uint16x4_t second) {
            const uint32x4_t isSingle = vceqq_u32(vmovl_u16(second), vdupq_n_u32(0xFFFF));
            return vshrn_n_u32(vmulq_u32(vmovl_u16(sum), vbslq_u32(isSingle, one, two)), 16);
        };
        for (uint32_t i = 0; i < (n_ + 7) / 8; ++i) {
            const Step& step = steps_[i];
            const uint8_t* from = reinterpret_cast<const uint8_t*>(sums + step.begin);
            const uint8x8x4_t table = {
                {vld1_u8(from), vld1_u8(from + 8), vld1_u8(from + 16), vld1_u8(from + 24)}};
            const auto half = [&](size_t at) {
                const uint8x8_t first = vld1_u8(step.first + at), second = vld1_u8(step.second + at);
                const uint16x4_t sum = vadd_u16(vreinterpret_u16_u8(vtbl4_u8(table, first)),
                                                vreinterpret_u16_u8(vtbl4_u8(table, second)));
                return quotient(sum, vreinterpret_u16_u8(second));
            };
            vst1_u8(to + std::min(8 * i, n_ - 8), vshrn_n_u16(vcombine_u16(half(0), half(8)), 8));
        }
    }

private:
    // The look-up indices for eight boxes. The table holds the bytes of 16 column sums, of which the first
    // belongs to source column "begin". "first" picks the first column of each box, "second" the second one;
    // for a box of one column it is 0xFF, which gives 0.
    struct Step {
        uint32_t begin;
        uint8_t first[16], second[16];
    };

    static void fill(Step& step, const uint8_t* counts, uint32_t column, uint32_t begin)
    {
        step.begin = begin;
        for (uint32_t i = 0; i < 8; column += counts[i++])
            for (uint32_t byte = 0; byte < 2; ++byte) {
                const uint32_t at = 2 * (column - begin) + byte;
                step.first[2 * i + byte] = static_cast<uint8_t>(at);
                step.second[2 * i + byte] = static_cast<uint8_t>(counts[i] == 2 ? at + 2 : 0xFF);
            }
    }

    uint32_t n_;
    bool fits_;
    Step steps_[512];
};

} // namespace

void ScaleDownMNu8CoreV(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                        uint16_t* columnSums, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                        uint32_t dstStride, const uint8_t* columnCounts, uint8_t)
{
    const NarrowBoxes narrow(columnCounts, dstWidth, srcWidth);
    const auto divide = [&](const uint16_t* sums, uint32_t rows, uint8_t* to) {
        if (narrow)
            narrow.divide(sums, rows, to);
        else
            divideBoxes(sums, columnCounts, rows, to, dstWidth);
    };
    reduceBoxes({src, srcStride}, srcWidth, srcHeight, columnSums, {dst, dstStride}, dstHeight, widenRow,
                addRow, divide);
}
