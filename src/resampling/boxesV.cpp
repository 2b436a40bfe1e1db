#include "core/rows.h"
#include "lanes/blocks.h"
#include "lanes/neon.h"
#include "resampling/boxes.h"
#include "resampling/exported.h"
#include "resampling/functions.h"

using namespace nmb;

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

} // namespace

void ScaleDownMNu8CoreV(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                        uint16_t* columnSums, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                        uint32_t dstStride, const uint8_t* columnCounts, uint8_t)
{
    reduceBoxes(widenRow, addRow, {src, srcStride}, srcWidth, srcHeight, columnSums, {dst, dstStride},
                dstWidth, dstHeight, columnCounts);
}
