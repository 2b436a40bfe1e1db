#include "lanes/lanes.h"
#include "statistics/functions.h"
#include "statistics/integral.h"
#include "statistics/offers.h"

#include <algorithm>

using namespace nmb::statistics;

namespace {

// ---- Running sums: lane i of the result is the sum of the lanes 0 to i

// Neighbouring lanes are first added in pairs: the sums need wider lanes anyway, and only half as many
// remain. The running sums of the pairs are the results for odd lanes. Subtracting the odd lane's value gives
// the result for the even lane before it. Results for even lanes are in val[0], those for odd lanes in
// val[1].

uint16x8x2_t runningSums(uint8x16_t values)
{
    uint16x8_t sums = vpaddlq_u8(values);
    sums = vaddq_u16(sums, vreinterpretq_u16_u64(vshlq_n_u64(vreinterpretq_u64_u16(sums), 16)));
    sums = vaddq_u16(sums, vreinterpretq_u16_u64(vshlq_n_u64(vreinterpretq_u64_u16(sums), 32)));
    const uint16x4_t low = vget_low_u16(sums);
    sums = vcombine_u16(low, vadd_u16(vget_high_u16(sums), vdup_lane_u16(low, 3)));
    const uint16x8_t withoutSecond = vsubq_u16(sums, vshrq_n_u16(vreinterpretq_u16_u8(values), 8));
    return {{withoutSecond, sums}};
}

uint32x4x2_t runningSums(uint16x8_t values)
{
    uint32x4_t sums = vpaddlq_u16(values);
    sums = vaddq_u32(sums, vreinterpretq_u32_u64(vshlq_n_u64(vreinterpretq_u64_u32(sums), 32)));
    const uint32x2_t low = vget_low_u32(sums);
    sums = vcombine_u32(low, vadd_u32(vget_high_u32(sums), vdup_lane_u32(low, 1)));
    const uint32x4_t withoutSecond = vsubq_u32(sums, vshrq_n_u32(vreinterpretq_u32_u16(values), 16));
    return {{withoutSecond, sums}};
}

// ---- Sums of 32 and of 64 bits

// Writes a row of the integral image in blocks. store() writes above + before + more: "above" is the integral
// image's previous row, "before" has the sum of the row's earlier values in each lane, and "more" the running
// sums of the next values. addLast() adds the last of these running sums to "before".
template <class Sum>
struct Sums;

template <>
struct Sums<uint32_t> {
    using V = uint32x4_t;
    static V all(const uint32_t* value) { return vld1q_dup_u32(value); }

    static void store(const uint32_t* above, V before, uint32x4x2_t more, uint32_t* to)
    {
        uint32x4x2_t sums = vld2q_u32(above);
        sums.val[0] = vaddq_u32(vaddq_u32(sums.val[0], before), more.val[0]);
        sums.val[1] = vaddq_u32(vaddq_u32(sums.val[1], before), more.val[1]);
        vst2q_u32(to, sums);
    }
    static void store(const uint32_t* above, V before, uint16x8x2_t more, uint32_t* to)
    {
        uint32x4x2_t low = vld2q_u32(above), high = vld2q_u32(above + 8);
        for (int odd = 0; odd < 2; ++odd) {
            low.val[odd] = vaddw_u16(vaddq_u32(low.val[odd], before), vget_low_u16(more.val[odd]));
            high.val[odd] = vaddw_u16(vaddq_u32(high.val[odd], before), vget_high_u16(more.val[odd]));
        }
        vst2q_u32(to, low);
        vst2q_u32(to + 8, high);
    }
    static V addLast(V before, uint32x4x2_t more)
    {
        return vaddq_u32(before, vdupq_lane_u32(vget_high_u32(more.val[1]), 1));
    }
    static V addLast(V before, uint16x8x2_t more)
    {
        return vaddw_u16(before, vdup_lane_u16(vget_high_u16(more.val[1]), 3));
    }
};

template <>
struct Sums<uint64_t> {
    using V = uint64x2_t;
    static V all(const uint64_t* value) { return vld1q_dup_u64(value); }

    static void store(const uint64_t* above, V before, uint32x4x2_t more, uint64_t* to)
    {
        const uint32x4x2_t inOrder = vzipq_u32(more.val[0], more.val[1]);
        for (const uint32x4_t four : inOrder.val) {
            const V low = vaddw_u32(vaddq_u64(vld1q_u64(above), before), vget_low_u32(four));
            const V high = vaddw_u32(vaddq_u64(vld1q_u64(above + 2), before), vget_high_u32(four));
            vst1q_u64(to, low);
            vst1q_u64(to + 2, high);
            above += 4;
            to += 4;
        }
    }
    static V addLast(V before, uint32x4x2_t more)
    {
        return vaddw_u32(before, vdup_lane_u32(vget_high_u32(more.val[1]), 1));
    }
};

// ---- The values of a row that are added up: sums(x) gives the running sums of "block" values from x on

struct Pixels {
    static constexpr size_t block = 16;
    const uint8_t* from;

    uint32_t operator()(size_t x) const { return from[x]; }
    auto sums(size_t x) const { return runningSums(vld1q_u8(from + x)); }
};

struct Squares {
    static constexpr size_t block = 8;
    const uint8_t* from;

    uint32_t operator()(size_t x) const { return square(from[x]); }
    auto sums(size_t x) const { return runningSums(eight(vld1_u8(from + x))); }
    static uint16x8_t eight(uint8x8_t pixels) { return vmull_u8(pixels, pixels); }
};

// Pixels in blocks of 8, for rows that are shorter than a block of 16.
struct FewPixels {
    static constexpr size_t block = 8;
    const uint8_t* from;

    uint32_t operator()(size_t x) const { return from[x]; }
    auto sums(size_t x) const { return runningSums(eight(vld1_u8(from + x))); }
    static uint16x8_t eight(uint8x8_t pixels) { return vmovl_u8(pixels); }
};

// One component of interleaved chroma: the first or second byte of each pair.
template <bool Second>
struct OfPairs {
    static constexpr size_t block = 16;
    const uint8_t* from;

    uint32_t operator()(size_t x) const { return from[2 * x + Second]; }
    auto sums(size_t x) const { return runningSums(vld2q_u8(from + 2 * x).val[Second]); }
};

// One component of interleaved chroma in blocks of 8, for rows that are shorter than a block of 16.
template <bool Second>
struct OfFewPairs {
    static constexpr size_t block = 8;
    const uint8_t* from;

    uint32_t operator()(size_t x) const { return from[2 * x + Second]; }
    auto sums(size_t x) const
    {
        const uint16x8_t pairs = vreinterpretq_u16_u8(vld1q_u8(from + 2 * x));
        return runningSums(Second ? vshrq_n_u16(pairs, 8) : vandq_u16(pairs, vdupq_n_u16(255)));
    }
};

// Writes a row of the integral image, sums[x] = above[x] + values(0) + ... + values(x), in blocks. addRow()
// writes rows that are too short for that, and the first row, which has none above.
template <class Values, class Sum>
void addRowV(size_t n, Values values, const Sum* above, Sum* sums)
{
    using S = Sums<Sum>;
    constexpr size_t block = Values::block;
    if (!above || n < block)
        return addRow(n, values, above, sums);
    typename S::V before{};
    const auto put = [&](size_t x, const auto& more) {
        S::store(above + x, before, more, sums + x);
        before = S::addLast(before, more);
    };
    size_t x = 0;
    // The running sums of a block are calculated before the block to the left is written, so that an in-order
    // processor needn't wait for them.
    auto next = values.sums(0);
#pragma clang loop unroll_count(2)
    for (; x + 2 * block <= n; x += block) {
        const auto sums = next;
        next = values.sums(x + block);
        put(x, sums);
    }
    put(x, next);
    x += block;
    if (x < n) {
#ifdef __ARM_NEON
        x = n - block;
        before = S::all(sums + x - 1) - S::all(above + x - 1);
        put(x, values.sums(x));
#else
        // On ARM the last block overlaps the one before, and writes some sums twice. On x86 the rest of the
        // row is summed singly: the next row would load vectors that two stores have written, and x86
        // processors wait until such stores have reached the cache.
        addRow(
            n - x, [=](size_t i) { return values(x + i); }, above + x, sums + x, sums[x - 1] - above[x - 1]);
#endif
    }
}

template <class Values>
auto adding(uint32_t width)
{
    return [=](const uint8_t* from, const auto* above, auto* sums) {
        addRowV(width, Values{from}, above, sums);
    };
}

template <class Values, class FewValues>
void integrate(Plane<const uint8_t> src, uint32_t width, uint32_t height, Plane<uint32_t> table)
{
    if (width < Values::block)
        integrateBordered(src, width, height, table, adding<FewValues>(width));
    else
        integrateBordered(src, width, height, table, adding<Values>(width));
}

constexpr auto integratePixels = integrate<Pixels, FewPixels>;

void integratePatch(Plane<const uint8_t> src, uint32_t x, uint32_t y, uint32_t width, uint32_t height,
                    Plane<uint32_t> sums, Plane<uint32_t> ofSquares)
{
    const Plane patch{src.row(y) + x, src.stride};
    integratePixels(patch, width, height, sums);
    integrateBordered(patch, width, height, ofSquares, adding<Squares>(width));
}

// Writes the integral image of a patch with size x size pixels, behind a row and a column of zeros. The sums
// of the row above stay in registers.
template <uint32_t size, class Values>
void integrateFixed(Plane<const uint8_t> patch, uint32_t* table)
{
    constexpr uint32_t rest = size % 8, whole = size - rest;
    static_assert(rest == 2 || rest == 4);
    // Even and odd columns of the row above, and its last columns.
    uint32x4x2_t above[whole / 8] = {};
    uint32x4_t end = {};
    std::fill_n(table, size + 1, 0);
    for (uint32_t y = 0; y < size; ++y) {
        const uint8_t* const from = patch.row(y);
        uint32_t* const sums = table + (y + 1) * (size + 1) + 1;
        sums[-1] = 0;
        uint32x4_t before = vdupq_n_u32(0);
#pragma clang loop unroll(full)
        for (uint32_t x = 0; x < whole; x += 8) {
            const uint32x4x2_t more = Values{from}.sums(x);
            uint32x4x2_t& eight = above[x / 8];
            eight.val[0] = vaddq_u32(eight.val[0], vaddq_u32(before, more.val[0]));
            eight.val[1] = vaddq_u32(eight.val[1], vaddq_u32(before, more.val[1]));
            vst2q_u32(sums + x, eight);
            before = Sums<uint32_t>::addLast(before, more);
        }
        const uint8x8_t last = vext_u8(vld1_u8(from + size - 8), vdup_n_u8(0), 8 - rest);
        const uint32x4x2_t more = runningSums(Values::eight(last));
        end = vaddq_u32(end, vaddq_u32(before, vzipq_u32(more.val[0], more.val[1]).val[0]));
        if constexpr (rest == 4)
            vst1q_u32(sums + whole, end);
        else
            vst1_u32(sums + whole, vget_low_u32(end));
    }
}

template <uint32_t size>
void integrateFixed(Plane<const uint8_t> src, uint32_t x, uint32_t y, uint32_t* sums, uint32_t* ofSquares)
{
    const Plane patch{src.row(y) + x, src.stride};
    integrateFixed<size, FewPixels>(patch, sums);
    integrateFixed<size, Squares>(patch, ofSquares);
}

} // namespace

void nmbIntegrateImageu8_v2V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint32_t* dst, uint32_t dstStride)
{
    integratePixels({src, srcStride}, srcWidth, srcHeight, {dst, dstStride});
}

void nmbIntegrateImageu8u64V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint32_t* dstIntgrl, uint64_t* dstIntgrlSqrd, uint32_t dstIntgrlStride,
                             uint32_t dstIntgrlSqrdStride)
{
    integrateUnbordered({src, srcStride}, srcHeight, Plane{dstIntgrl, dstIntgrlStride},
                        adding<Pixels>(srcWidth));
    integrateUnbordered({src, srcStride}, srcHeight, Plane{dstIntgrlSqrd, dstIntgrlSqrdStride},
                        adding<Squares>(srcWidth));
}

void nmbIntegrateImageYCbCr420PseudoPlanaru8V(const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth,
                                              uint32_t srcHeight, uint32_t srcYStride, uint32_t srcCStride,
                                              uint32_t* integralY, uint32_t* integralCb, uint32_t* integralCr,
                                              uint32_t integralYStride, uint32_t integralCbStride,
                                              uint32_t integralCrStride)
{
    integratePixels({srcY, srcYStride}, srcWidth, srcHeight, {integralY, integralYStride});
    const uint32_t width = srcWidth / 2, height = srcHeight / 2;
    integrate<OfPairs<false>, OfFewPairs<false>>({srcC, srcCStride}, width, height,
                                                 {integralCb, integralCbStride});
    integrate<OfPairs<true>, OfFewPairs<true>>({srcC, srcCStride}, width, height,
                                               {integralCr, integralCrStride});
}

// ---- Patches

void nmbIntegratePatchu8V(const uint8_t* src, uint32_t, uint32_t, uint32_t srcStride, uint32_t patchX,
                          uint32_t patchY, uint32_t patchW, uint32_t patchH, uint32_t* intgrlImgOut,
                          uint32_t* intgrlSqrdImgOut)
{
    integratePatch({src, srcStride}, patchX, patchY, patchW, patchH, {intgrlImgOut, packedSums(patchW)},
                   {intgrlSqrdImgOut, packedSums(patchW)});
}

nmbResult nmbIntegratePatchu8_v3V(const uint8_t* src, uint32_t, uint32_t, uint32_t srcStride, uint32_t patchX,
                                  uint32_t patchY, uint32_t patchW, uint32_t patchH, uint32_t* intgrlImgOut,
                                  uint32_t intgrlStride, uint32_t* intgrlSqrdImgOut,
                                  uint32_t intgrlSqrdStride)
{
    integratePatch({src, srcStride}, patchX, patchY, patchW, patchH, {intgrlImgOut, intgrlStride},
                   {intgrlSqrdImgOut, intgrlSqrdStride});
    return NIMBRO_RESULT_OK;
}

void nmbIntegratePatch12x12u8V(const uint8_t* src, uint32_t, uint32_t, uint32_t srcStride, uint32_t patchX,
                               uint32_t patchY, uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut)
{
    integrateFixed<12>({src, srcStride}, patchX, patchY, intgrlImgOut, intgrlSqrdImgOut);
}

void nmbIntegratePatch18x18u8V(const uint8_t* src, uint32_t, uint32_t, uint32_t srcStride, uint32_t patchX,
                               uint32_t patchY, uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut)
{
    integrateFixed<18>({src, srcStride}, patchX, patchY, intgrlImgOut, intgrlSqrdImgOut);
}

void nmbIntegratePackedPatch12x12u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t patchX, uint32_t patchY, uint32_t* intgrlImgOut,
                                     uint32_t* intgrlSqrdImgOut)
{
    nmbIntegratePatch12x12u8V(src, srcWidth, srcHeight, srcWidth, patchX, patchY, intgrlImgOut,
                              intgrlSqrdImgOut);
}

void nmbIntegratePackedPatch18x18u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t patchX, uint32_t patchY, uint32_t* intgrlImgOut,
                                     uint32_t* intgrlSqrdImgOut)
{
    nmbIntegratePatch18x18u8V(src, srcWidth, srcHeight, srcWidth, patchX, patchY, intgrlImgOut,
                              intgrlSqrdImgOut);
}

// ---- Lines

namespace {

// The sums of pixels and of their squares, spread over lanes. Their totals wrap in 32 bits.
struct LineSums {
    uint32x4_t pixels = vdupq_n_u32(0), low = pixels, high = pixels;

    void add(uint8x16_t more)
    {
        pixels = vpadalq_u16(pixels, vpaddlq_u8(more));
        addSquares(more);
    }

    void addFour(const uint8_t* from)
    {
        const uint8x16_t a = vld1q_u8(from), b = vld1q_u8(from + 16), c = vld1q_u8(from + 32),
                         d = vld1q_u8(from + 48);
        pixels = vpadalq_u16(pixels, vpadalq_u8(vpadalq_u8(vpadalq_u8(vpaddlq_u8(a), b), c), d));
        addSquares(a);
        addSquares(b);
        addSquares(c);
        addSquares(d);
    }

    uint32_t ofSquares() const { return total(vaddq_u32(low, high)); }

private:
    void addSquares(uint8x16_t more)
    {
        const uint8x8_t first = vget_low_u8(more), second = vget_high_u8(more);
        low = vpadalq_u16(low, vmull_u8(first, first));
        high = vpadalq_u16(high, vmull_u8(second, second));
    }
};

} // namespace

void nmbIntegrateImageLineu8V(const uint8_t* imageIn, uint32_t numPxls, uint32_t* intgrl,
                              uint32_t* intgrlSqrd)
{
    if (numPxls < 16)
        return nmbIntegrateImageLineu8C(imageIn, numPxls, intgrl, intgrlSqrd);
    LineSums sums;
    size_t i = 0;
    for (; i + 64 <= numPxls; i += 64)
        sums.addFour(imageIn + i);
    for (; i + 16 <= numPxls; i += 16)
        sums.add(vld1q_u8(imageIn + i));
    if (i < numPxls) {
        // Loads the last 16 pixels and clears those that were already added.
        constexpr uint8_t lanes[16] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15};
        const uint8_t added = static_cast<uint8_t>(16 - (numPxls - i));
        const uint8x16_t fresh = vcgeq_u8(vld1q_u8(lanes), vdupq_n_u8(added));
        sums.add(vandq_u8(vld1q_u8(imageIn + numPxls - 16), fresh));
    }
    *intgrl = total(sums.pixels);
    *intgrlSqrd = sums.ofSquares();
}

void nmbIntegrateImageLine64u8V(const uint8_t* imageIn, uint16_t* intgrl, uint32_t* intgrlSqrd)
{
    LineSums sums;
    sums.addFour(imageIn);
    *intgrl = static_cast<uint16_t>(total(sums.pixels));
    *intgrlSqrd = sums.ofSquares();
}
