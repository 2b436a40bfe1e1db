#include "colour/chroma.h"
#include "colour/functions.h"
#include "core/rows.h"
#include "lanes/blocks.h"
#include "lanes/moveRow.h"
#include "lanes/neon.h"

using namespace nmb::colour;

// Whether the processor has instructions that split interleaved pairs into two vectors, and join them.
// Without them, some kernels below call the portable kernel for all rows: compilers find better shuffles for
// its plain loop. With them, the portable kernel only gets rows that are too short for a vector.
#ifdef __ARM_NEON
static constexpr bool splitsPairs = true;
#else
static constexpr bool splitsPairs = false;
#endif

// ---- Kernels for single rows

namespace {

// The sources and destinations that moveRow() copies between: rows of two channels, interleaved as pairs or
// each in a row of its own.
struct PairsSource {
    const uint8_t* at;

    PairsSource operator+(ptrdiff_t samples) const { return {at + 2 * samples}; }
    void advance() { movePointer(at, 32); }
    void fetch() const { fetchAhead<64>(at); }
    uint8x16x2_t load() const { return vld2q_u8(at); }
};
struct PairsDestination {
    uint8_t* at;

    PairsDestination operator+(ptrdiff_t samples) const { return {at + 2 * samples}; }
    void advance() { movePointer(at, 32); }
    void store(const uint8x16x2_t& channels) const { vst2q_u8(at, channels); }
};
struct RowsSource {
    const uint8_t *first, *second;

    RowsSource operator+(ptrdiff_t samples) const { return {first + samples, second + samples}; }
    void advance() { movePointer(first, 16), movePointer(second, 16); }
    void fetch() const { fetchAhead<32>(first), fetchAhead<32>(second); }
    uint8x16x2_t load() const { return {{vld1q_u8(first), vld1q_u8(second)}}; }
};
struct RowsDestination {
    uint8_t *first, *second;

    RowsDestination operator+(ptrdiff_t samples) const { return {first + samples, second + samples}; }
    void advance() { movePointer(first, 16), movePointer(second, 16); }
    void store(const uint8x16x2_t& channels) const
    {
        vst1q_u8(first, channels.val[0]);
        vst1q_u8(second, channels.val[1]);
    }
};

} // namespace

void inmb_yuv_deinterleave_cbcrV(const uint8_t* src, uint32_t n, uint8_t* dst0, uint8_t* dst1)
{
    if (!moveRow(PairsSource{src}, RowsDestination{dst0, dst1}, n))
        inmb_yuv_deinterleave_cbcrC(src, n, dst0, dst1);
}

void inmb_yuv_interleave_chromaV(uint8_t* dst, uint32_t n, const uint8_t* src0, const uint8_t* src1)
{
    if (!moveRow(RowsSource{src0, src1}, PairsDestination{dst}, n))
        inmb_yuv_interleave_chromaC(dst, n, src0, src1);
}

// The downsampling kernels keep samples 0, 2, 4 and so on of n. Vector blocks read the samples between them
// too, so the last sample of an odd n is copied by itself.

void downsample_horizontalV(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    if (!moveBlocks<16>(
            n / 2, [=](size_t i) { return vld2q_u8(src + 2 * i).val[0]; },
            [=](size_t i, uint8x16_t even) { vst1q_u8(dst + i, even); }))
        downsample_horizontalC(src, dst, n);
    else if (n % 2)
        dst[n / 2] = src[n - 1];
}

void downsample_horizontal_iV(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    const auto load = [=](size_t i) {
        const uint16x8_t low = vreinterpretq_u16_u8(vld1q_u8(src + 4 * i)),
                         high = vreinterpretq_u16_u8(vld1q_u8(src + 4 * i + 16));
        return vreinterpretq_u8_u16(vuzpq_u16(low, high).val[0]);
    };
    if (!splitsPairs ||
        !moveBlocks<8, 2>(n / 2, load, [=](size_t i, uint8x16_t even) { vst1q_u8(dst + 2 * i, even); }))
        return downsample_horizontal_iC(src, dst, n);
    if (n % 2) {
        dst[n - 1] = src[2 * n - 2];
        dst[n] = src[2 * n - 1];
    }
}

void downsample_and_interleave_horizontalV(const uint8_t* srcCb, const uint8_t* srcCr, uint8_t* dst,
                                           uint32_t n)
{
    const auto load = [=](size_t i) -> uint8x16x2_t {
        return {{vld2q_u8(srcCb + 2 * i).val[0], vld2q_u8(srcCr + 2 * i).val[0]}};
    };
    if (!moveBlocks<16, 2>(n / 2, load, [=](size_t i, uint8x16x2_t pairs) { vst2q_u8(dst + 2 * i, pairs); }))
        return downsample_and_interleave_horizontalC(srcCb, srcCr, dst, n);
    if (n % 2) {
        dst[n - 1] = srcCb[n - 1];
        dst[n] = srcCr[n - 1];
    }
}

void upsample_and_interleave_horizontalV(const uint8_t* srcCb, const uint8_t* srcCr, uint8_t* dst, uint32_t n)
{
    const auto load = [=](size_t i) -> uint8x16x2_t { return {{vld1q_u8(srcCb + i), vld1q_u8(srcCr + i)}}; };
    const auto store = [=](size_t i, const uint8x16x2_t& pairs) {
        const uint8x16x4_t twice = {{pairs.val[0], pairs.val[1], pairs.val[0], pairs.val[1]}};
        vst4q_u8(dst + 4 * i, twice);
    };
    if (!splitsPairs || !moveBlocks<16, 2>(n, load, store))
        upsample_and_interleave_horizontalC(srcCb, srcCr, dst, n);
}

void downsample_and_deinterleave_horizontalV(const uint8_t* src, uint8_t* dstCb, uint8_t* dstCr, uint32_t n)
{
    const auto load = [=](size_t i) -> uint8x16x2_t {
        const uint8x16x4_t pairs = vld4q_u8(src + 4 * i);
        return {{pairs.val[0], pairs.val[1]}};
    };
    const auto store = [=](size_t i, const uint8x16x2_t& planes) {
        vst1q_u8(dstCb + i, planes.val[0]);
        vst1q_u8(dstCr + i, planes.val[1]);
    };
    if (!moveBlocks<16, 2>(n / 2, load, store))
        return downsample_and_deinterleave_horizontalC(src, dstCb, dstCr, n);
    if (n % 2) {
        dstCb[n / 2] = src[2 * n - 2];
        dstCr[n / 2] = src[2 * n - 1];
    }
}

void upsample_and_deinterleave_horizontalV(const uint8_t* src, uint8_t* dstCb, uint8_t* dstCr, uint32_t n)
{
    const auto twice = [](uint8_t* to, uint8x16_t plane) {
        const uint8x16x2_t both = {{plane, plane}};
        vst2q_u8(to, both);
    };
    const auto store = [=](size_t i, const uint8x16x2_t& planes) {
        twice(dstCb + 2 * i, planes.val[0]);
        twice(dstCr + 2 * i, planes.val[1]);
    };
    if (!splitsPairs || !moveBlocks<16, 2>(
                            n, [=](size_t i) { return vld2q_u8(src + 2 * i); }, store))
        upsample_and_deinterleave_horizontalC(src, dstCb, dstCr, n);
}

// Calculates (3 near + far + 2) >> 2 as (near + (near + far) / 2 + 1) / 2, whose steps fit 8 bits.
static uint8x16_t blend(uint8x16_t near, uint8x16_t far)
{
    return vrhaddq_u8(near, vhaddq_u8(near, far));
}

// The two new samples between each of the 16 source values from index "at" on and the next value of the same
// channel, which lies "next" bytes further.
static uint8x16x2_t between(OneRow from, size_t at, size_t next)
{
    const uint8x16_t left = vld1q_u8(from.row + at), right = vld1q_u8(from.row + at + next);
    return {{blend(left, right), blend(right, left)}};
}

static uint8x16x2_t between(TwoRows from, size_t at, size_t next)
{
    struct Sums {
        uint16x8_t low, high;
    };
    const auto sums = [=](size_t i) -> Sums {
        const uint8x16_t near = vld1q_u8(from.near + i), far = vld1q_u8(from.far + i);
        const uint8x8_t three = vdup_n_u8(3);
        return {vmlal_u8(vmovl_u8(vget_low_u8(far)), vget_low_u8(near), three),
                vmlal_u8(vmovl_u8(vget_high_u8(far)), vget_high_u8(near), three)};
    };
    const Sums left = sums(at), right = sums(at + next);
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

template <size_t Components, class Samples>
static void upsampleBlocks(Samples from, uint8_t* dst, size_t count)
{
    const auto read = [=](size_t i) { return between(from, i * Components, Components); };
    const auto write = [=](size_t i, const uint8x16x2_t& samples) {
        uint8_t* const to = dst + (2 * i + 1) * Components;
        if constexpr (Components == 1) {
            vst2q_u8(to, samples);
        } else {
            const uint16x8x2_t pairs =
                vzipq_u16(vreinterpretq_u16_u8(samples.val[0]), vreinterpretq_u16_u8(samples.val[1]));
            vst1q_u8(to, vreinterpretq_u8_u16(pairs.val[0]));
            vst1q_u8(to + 16, vreinterpretq_u8_u16(pairs.val[1]));
        }
    };
    // Two blocks at a time, so that an in-order processor needn't wait for the results of one. Samples
    // between two rows take more registers: for two blocks some would first have to be saved, which is slower
    // for short rows.
    constexpr size_t size = 16 / Components;
    const size_t n = (count - 1) / 2;
    const bool done =
        count && (Samples::bits == 0 ? moveBlocks<size, 2>(n, read, write)
                                     : coverBlocks<size>(0, n, [=](size_t i) { write(i, read(i)); }));
    if (done)
        upsampleEnds<Components>(from, dst, count);
    else
        upsampleRow<Components>(from, dst, count);
}

void chroma_up_hori_planarV(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    upsampleBlocks<1>(OneRow{src}, dst, 2 * size_t(n));
}

void chroma_up_2d_planarV(const uint8_t* near, const uint8_t* far, uint8_t* dst, uint32_t n)
{
    upsampleBlocks<1>(TwoRows{near, far}, dst, 2 * size_t(n));
}

void chroma_up_vertV(const uint8_t* near, const uint8_t* far, uint8_t* dst, uint32_t n)
{
    if (!moveBlocks<16>(
            2 * size_t(n), [=](size_t i) { return blend(vld1q_u8(near + i), vld1q_u8(far + i)); },
            [=](size_t i, uint8x16_t row) { vst1q_u8(dst + i, row); }))
        chroma_up_vertC(near, far, dst, n);
}

void chroma_up_horiV(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    upsampleBlocks<2>(OneRow{src}, dst, n);
}

void chroma_up_2dV(const uint8_t* near, const uint8_t* far, uint8_t* dst, uint32_t n)
{
    upsampleBlocks<2>(TwoRows{near, far}, dst, n);
}

// ---- Functions for whole planes

namespace {

struct SwappedPairs : PairsSource {
    SwappedPairs operator+(ptrdiff_t samples) const { return {PairsSource::operator+(samples)}; }
    uint8x16x2_t load() const
    {
        const uint8x16x2_t channels = PairsSource::load();
        return {{channels.val[1], channels.val[0]}};
    }
};

} // namespace

void nmbColorCbCrSwapu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                         uint8_t* dst, uint32_t dstStride)
{
    if (!splitsPairs)
        return nmbColorCbCrSwapu8C(src, srcWidth, srcHeight, srcStride, dst, dstStride);
    const auto swap = [](const uint8_t* from, uint8_t* to, uint32_t n) {
        if (!moveRow(SwappedPairs{{from}}, PairsDestination{to}, n))
            swapPairs(from, to, n);
    };
    eachPixelRow(srcWidth, srcHeight, swap, Groups{src, srcStride, 2}, Groups{dst, dstStride, 2});
}
