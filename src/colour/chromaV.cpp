#include "colour/chroma.h"
#include "colour/colours.h"
#include "colour/functions.h"
#include "core/rows.h"
#include "lanes/blocks.h"
#include "lanes/moveRow.h"
#include "lanes/neon.h"
#include "lanes/pointwise.h"

using namespace nmb::colour;

// ---- Kernels for single rows

namespace {

constexpr auto loadPairs = [](const uint8_t* pairs) { return vld2q_u8(pairs); };
// Loads pairs 0, 2, 4 and so on of 32.
constexpr auto loadEvenPairs = [](const uint8_t* pairs) -> uint8x16x2_t {
    const uint8x16x4_t twos = vld4q_u8(pairs);
    return {{twos.val[0], twos.val[1]}};
};
constexpr auto storePairs = [](const uint8x16x2_t& channels, uint8_t* pairs) { vst2q_u8(pairs, channels); };
constexpr auto loadRows = [](const uint8_t* first, const uint8_t* second) -> uint8x16x2_t {
    return {{vld1q_u8(first), vld1q_u8(second)}};
};
constexpr auto storeRows = [](const uint8x16x2_t& channels, uint8_t* first, uint8_t* second) {
    vst1q_u8(first, channels.val[0]);
    vst1q_u8(second, channels.val[1]);
};

} // namespace

void inmb_yuv_deinterleave_cbcrV(const uint8_t* src, uint32_t n, uint8_t* dst0, uint8_t* dst1)
{
    if (!moveRow(blocks(loadPairs, reads<2>(src)), blocks(storeRows, writes<1>(dst0), writes<1>(dst1)), n))
        inmb_yuv_deinterleave_cbcrC(src, n, dst0, dst1);
}

void inmb_yuv_interleave_chromaV(uint8_t* dst, uint32_t n, const uint8_t* src0, const uint8_t* src1)
{
    if (!moveRow(blocks(loadRows, reads<1>(src0), reads<1>(src1)), blocks(storePairs, writes<2>(dst)), n))
        inmb_yuv_interleave_chromaC(dst, n, src0, src1);
}

// The downsampling kernels keep samples 0, 2, 4 and so on of n. Vector blocks read the samples between them
// too, so the last sample of an odd n is copied by itself.

void downsample_horizontalV(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    const auto load = [](const uint8_t* from) { return vld2q_u8(from).val[0]; };
    const auto store = [](uint8x16_t even, uint8_t* to) { vst1q_u8(to, even); };
    if (!moveRow(blocks(load, reads<2>(src)), blocks(store, writes<1>(dst)), n / 2))
        downsample_horizontalC(src, dst, n);
    else if (n % 2)
        dst[n / 2] = src[n - 1];
}

void downsample_horizontal_iV(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    // Rows too short for blocks of 16 pairs are moved in blocks of 8.
    const auto loadEight = [](const uint8_t* from) {
        return vreinterpretq_u8_u16(vld2q_u16(reinterpret_cast<const uint16_t*>(from)).val[0]);
    };
    const auto storeEight = [](uint8x16_t even, uint8_t* to) { vst1q_u8(to, even); };
    const auto from = reads<4>(src);
    const auto to = writes<2>(dst);
    if (!splitsPairs || (!moveRow(blocks(loadEvenPairs, from), blocks(storePairs, to), n / 2) &&
                         !moveRow<8>(blocks<8>(loadEight, from), blocks<8>(storeEight, to), n / 2)))
        return downsample_horizontal_iC(src, dst, n);
    if (n % 2) {
        dst[n - 1] = src[2 * n - 2];
        dst[n] = src[2 * n - 1];
    }
}

void downsample_and_interleave_horizontalV(const uint8_t* srcCb, const uint8_t* srcCr, uint8_t* dst,
                                           uint32_t n)
{
    const auto load = [](const uint8_t* cb, const uint8_t* cr) -> uint8x16x2_t {
        return {{vld2q_u8(cb).val[0], vld2q_u8(cr).val[0]}};
    };
    if (!moveRow(blocks(load, reads<2>(srcCb), reads<2>(srcCr)), blocks(storePairs, writes<2>(dst)), n / 2))
        return downsample_and_interleave_horizontalC(srcCb, srcCr, dst, n);
    if (n % 2) {
        dst[n - 1] = srcCb[n - 1];
        dst[n] = srcCr[n - 1];
    }
}

void upsample_and_interleave_horizontalV(const uint8_t* srcCb, const uint8_t* srcCr, uint8_t* dst, uint32_t n)
{
    const auto store = [](const uint8x16x2_t& pairs, uint8_t* to) {
        const uint8x16x4_t twice = {{pairs.val[0], pairs.val[1], pairs.val[0], pairs.val[1]}};
        vst4q_u8(to, twice);
    };
    if (!splitsPairs ||
        !moveRow(blocks(loadRows, reads<1>(srcCb), reads<1>(srcCr)), blocks(store, writes<4>(dst)), n))
        upsample_and_interleave_horizontalC(srcCb, srcCr, dst, n);
}

void downsample_and_deinterleave_horizontalV(const uint8_t* src, uint8_t* dstCb, uint8_t* dstCr, uint32_t n)
{
    if (!moveRow(blocks(loadEvenPairs, reads<4>(src)), blocks(storeRows, writes<1>(dstCb), writes<1>(dstCr)),
                 n / 2))
        return downsample_and_deinterleave_horizontalC(src, dstCb, dstCr, n);
    if (n % 2) {
        dstCb[n / 2] = src[2 * n - 2];
        dstCr[n / 2] = src[2 * n - 1];
    }
}

void upsample_and_deinterleave_horizontalV(const uint8_t* src, uint8_t* dstCb, uint8_t* dstCr, uint32_t n)
{
    const auto store = [](const uint8x16x2_t& planes, uint8_t* cb, uint8_t* cr) {
        const uint8x16x2_t cbs = {{planes.val[0], planes.val[0]}}, crs = {{planes.val[1], planes.val[1]}};
        vst2q_u8(cb, cbs);
        vst2q_u8(cr, crs);
    };
    if (!splitsPairs ||
        !moveRow(blocks(loadPairs, reads<2>(src)), blocks(store, writes<2>(dstCb), writes<2>(dstCr)), n))
        upsample_and_deinterleave_horizontalC(src, dstCb, dstCr, n);
}

// Calculates (3 near + far + 2) >> 2 as (near + (near + far) / 2 + 1) / 2, whose steps fit 8 bits.
static uint8x16_t blend(uint8x16_t near, uint8x16_t far)
{
    return vrhaddq_u8(near, vhaddq_u8(near, far));
}

// The two new samples between each of 16 source values and the next value of the same channel, which lies
// "next" bytes further.
static uint8x16x2_t between(size_t next, const uint8_t* row)
{
    const uint8x16_t left = vld1q_u8(row), right = vld1q_u8(row + next);
    return {{blend(left, right), blend(right, left)}};
}

// The same, interpolated between two rows.
static uint8x16x2_t between(size_t next, const uint8_t* near, const uint8_t* far)
{
    struct Sums {
        uint16x8_t low, high;
    };
    const auto sums = [=](size_t i) -> Sums {
        const uint8x16_t nears = vld1q_u8(near + i), fars = vld1q_u8(far + i);
        const uint8x8_t three = vdup_n_u8(3);
        return {vmlal_u8(vmovl_u8(vget_low_u8(fars)), vget_low_u8(nears), three),
                vmlal_u8(vmovl_u8(vget_high_u8(fars)), vget_high_u8(nears), three)};
    };
    const Sums left = sums(0), right = sums(next);
    // For each new sample, x is the sum in the nearer column and y that in the farther one.
    // (3 x + y + 8) >> 4 is calculated as (x + (x + y) / 2 + 4) >> 3: x + y is the same for both samples
    // between two columns.
    const uint16x8_t low = vaddq_u16(left.low, right.low), high = vaddq_u16(left.high, right.high);
    const auto weighed = [=](Sums x) {
        return vcombine_u8(vrshrn_n_u16(vsraq_n_u16(x.low, low, 1), 3),
                           vrshrn_n_u16(vsraq_n_u16(x.high, high, 1), 3));
    };
    return {{weighed(left), weighed(right)}};
}

// Upsamples a row to "count" samples. "from" is what upsampleRow() takes; "rows" are the one or two rows in
// it.
template <size_t Components, class Samples, class... Row>
static void upsampleBlocks(Samples from, uint8_t* dst, size_t count, const Row*... rows)
{
    constexpr size_t size = 16 / Components;
    const auto load = [](const Row*... rows) { return between(Components, rows...); };
    const auto store = [](const uint8x16x2_t& samples, uint8_t* to) {
        if constexpr (Components == 1) {
            vst2q_u8(to, samples);
        } else {
            // Joins (Cb, Cr) pairs as 16-bit elements, which may have any address.
            const uint16x8x2_t pairs = {
                {vreinterpretq_u16_u8(samples.val[0]), vreinterpretq_u16_u8(samples.val[1])}};
            vst2q_u16(reinterpret_cast<uint16_t*>(to), pairs);
        }
    };
    if (count &&
        moveRow<size>(blocks<size>(load, reads<Components>(rows)...),
                      blocks<size>(store, writes<2 * Components>(dst + Components)), (count - 1) / 2))
        upsampleEnds<Components>(from, dst, count);
    else
        upsampleRow<Components>(from, dst, count);
}

void chroma_up_hori_planarV(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    upsampleBlocks<1>(OneRow{src}, dst, 2 * size_t(n), src);
}

void chroma_up_2d_planarV(const uint8_t* near, const uint8_t* far, uint8_t* dst, uint32_t n)
{
    upsampleBlocks<1>(TwoRows{near, far}, dst, 2 * size_t(n), near, far);
}

void chroma_up_vertV(const uint8_t* near, const uint8_t* far, uint8_t* dst, uint32_t n)
{
    inVectors<16>([](uint8x16_t near, uint8x16_t far) { return blend(near, far); })(2 * size_t(n), dst, near,
                                                                                    far);
}

void chroma_up_horiV(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    upsampleBlocks<2>(OneRow{src}, dst, n, src);
}

void chroma_up_2dV(const uint8_t* near, const uint8_t* far, uint8_t* dst, uint32_t n)
{
    upsampleBlocks<2>(TwoRows{near, far}, dst, n, near, far);
}

// ---- Functions for whole planes

void nmbColorCbCrSwapu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                         uint8_t* dst, uint32_t dstStride)
{
    if (!splitsPairs)
        return nmbColorCbCrSwapu8C(src, srcWidth, srcHeight, srcStride, dst, dstStride);
    const auto load = [](const uint8_t* from) -> uint8x16x2_t {
        const uint8x16x2_t channels = vld2q_u8(from);
        return {{channels.val[1], channels.val[0]}};
    };
    const auto swap = [=](const uint8_t* from, uint8_t* to, uint32_t n) {
        if (!moveRow(blocks(load, reads<2>(from)), blocks(storePairs, writes<2>(to)), n))
            swapPairs(from, to, n);
    };
    eachPixelRow(srcWidth, srcHeight, swap, Groups{src, srcStride, 2}, Groups{dst, dstStride, 2});
}
