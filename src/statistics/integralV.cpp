#include "lanes/blocks.h"
#include "lanes/columns.h"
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

// ---- The sums of a strip: of as many neighbouring columns as one call of runningSums() adds up

uint32x4_t inAllLanes(const uint32_t* value)
{
    return vld1q_dup_u32(value);
}
uint64x2_t inAllLanes(const uint64_t* value)
{
    return vld1q_dup_u64(value);
}

// Sums of 32 bits are kept in pairs of vectors: one for four even columns, one for the odd columns beside
// them.
template <size_t count>
void loadSums(const uint32_t* from, uint32x4_t (&sums)[count])
{
    for (size_t i = 0; i < count; i += 2, from += 8) {
        const uint32x4x2_t pair = vld2q_u32(from);
        sums[i] = pair.val[0], sums[i + 1] = pair.val[1];
    }
}
template <size_t count>
void storeSums(uint32_t* to, const uint32x4_t (&sums)[count], uint32x4_t left)
{
    for (size_t i = 0; i < count; i += 2, to += 8) {
        const uint32x4x2_t pair = {{sums[i] + left, sums[i + 1] + left}};
        vst2q_u32(to, pair);
    }
}
void addSums(uint32x4_t (&sums)[2], uint32x4x2_t more)
{
    sums[0] += more.val[0];
    sums[1] += more.val[1];
}
void addSums(uint32x4_t (&sums)[4], uint16x8x2_t more)
{
    sums[0] = vaddw_u16(sums[0], vget_low_u16(more.val[0]));
    sums[1] = vaddw_u16(sums[1], vget_low_u16(more.val[1]));
    sums[2] = vaddw_u16(sums[2], vget_high_u16(more.val[0]));
    sums[3] = vaddw_u16(sums[3], vget_high_u16(more.val[1]));
}

// Sums of 64 bits are kept in the order of the columns.
void loadSums(const uint64_t* from, uint64x2_t (&sums)[4])
{
    for (size_t i = 0; i < 4; ++i)
        sums[i] = vld1q_u64(from + 2 * i);
}
void storeSums(uint64_t* to, const uint64x2_t (&sums)[4], uint64x2_t left)
{
    for (size_t i = 0; i < 4; ++i)
        vst1q_u64(to + 2 * i, sums[i] + left);
}
void addSums(uint64x2_t (&sums)[4], uint32x4x2_t more)
{
    // Each half of pairs.val has an even column and the odd one to its right.
    const uint32x4x2_t pairs = vtrnq_u32(more.val[0], more.val[1]);
    sums[0] = vaddw_u32(sums[0], vget_low_u32(pairs.val[0]));
    sums[1] = vaddw_u32(sums[1], vget_low_u32(pairs.val[1]));
    sums[2] = vaddw_u32(sums[2], vget_high_u32(pairs.val[0]));
    sums[3] = vaddw_u32(sums[3], vget_high_u32(pairs.val[1]));
}

// ---- The values of a row that are added up: sums(x) gives the running sums of "block" values from x on

struct Pixels {
    static constexpr size_t block = 16;
    const uint8_t* from;

    auto sums(size_t x) const
    {
        nmb::fetchNext<block>(from + x);
        return runningSums(vld1q_u8(from + x));
    }
};

struct Squares {
    static constexpr size_t block = 8;
    const uint8_t* from;

    uint32_t operator()(size_t x) const { return square(from[x]); }
    auto sums(size_t x) const
    {
        nmb::fetchNext<block>(from + x);
        const uint8x8_t pixels = vld1_u8(from + x);
        return runningSums(vmull_u8(pixels, pixels));
    }
};

// Pixels in blocks of 8, for rows that are shorter than a block of 16.
struct FewPixels {
    static constexpr size_t block = 8;
    const uint8_t* from;

    uint32_t operator()(size_t x) const { return from[x]; }
    auto sums(size_t x) const { return runningSums(vmovl_u8(vld1_u8(from + x))); }
};

// One component of interleaved chroma: the first or second byte of each pair.
template <bool Second>
struct OfPairs {
    static constexpr size_t block = 16;
    const uint8_t* from;

    uint32_t operator()(size_t x) const { return from[2 * x + Second]; }
    auto sums(size_t x) const
    {
        nmb::fetchNext<2 * block>(from + 2 * x);
        return runningSums(vld2q_u8(from + 2 * x).val[Second]);
    }
};

// Writes the rows from "top" up to, but without, "bottom" of the strip that begins at column x. The sums of
// the strip's own columns stay in registers. In each row, the table's element to the left of the strip is
// added to them.
template <class Values, class Sum>
void integrateStrip(Plane<const uint8_t> src, size_t x, size_t top, size_t bottom, Plane<Sum> table)
{
    static constexpr Sum none = 0;
    Sum* to = table.row(top) + x;
    Plane<const Sum> left{x ? to - 1 : &none, x ? table.stride : 0};
    using V = std::conditional_t<sizeof(Sum) == 4, uint32x4_t, uint64x2_t>;
    V sums[Values::block * sizeof(Sum) / 16] = {};
    if (top) {
        const Sum* const above = table.row(top - 1) + x;
        loadSums(above, sums);
        const V outside = inAllLanes(x ? above - 1 : &none);
        for (V& some : sums)
            some -= outside;
    }
    // The running sums of a row are calculated before the row above is written, so that an in-order processor
    // needn't wait for them.
    const uint8_t* from = src.row(top);
    auto next = Values{from}.sums(x);
    const auto put = [&](auto calculateNext) {
        addSums(sums, next);
        calculateNext();
        storeSums(to, sums, inAllLanes(left.data));
        to = table.below(to);
        left.data = left.below(left.data);
    };
    // Strips of eight columns have too few instructions to fill the wait, so two of their rows are unrolled.
#pragma clang loop unroll_count(Values::block == 16 ? 1 : 2)
    for (size_t y = top + 1; y < bottom; ++y)
        put([&] {
            from = src.below(from);
            next = Values{from}.sums(x);
        });
    put([] {});
}

// Fills a table that has no border. Rows that are shorter than a block of Values are read as FewValues, and
// must not be shorter than a block of these.
template <class Values, class FewValues, class Sum>
void integrateStrips(Plane<const uint8_t> src, size_t width, size_t height, Plane<Sum> table)
{
    if (Values::block > FewValues::block && width < Values::block)
        return integrateStrips<FewValues, FewValues>(src, width, height, table);
    inTiles(std::max<size_t>(8, tileRows(src.stride, table.stride)), 0, height,
            [&](size_t top, size_t bottom) {
                coverBlocks<Values::block>(
                    0, width, [&](size_t x) { integrateStrip<Values>(src, x, top, bottom, table); });
            });
}

// Fills a table that has no border of zeros above and to the left.
template <class Values, class FewValues, class Sum>
void integrateWithoutBorder(Plane<const uint8_t> src, uint32_t width, uint32_t height, Plane<Sum> table)
{
    if (width < FewValues::block)
        integrate(src, width, height, table, [](const uint8_t* from) { return FewValues{from}; });
    else
        integrateStrips<Values, FewValues>(src, width, height, table);
}

// Fills a table whose first row and column are 0.
template <class Values, class FewValues>
void integrateWithBorder(Plane<const uint8_t> src, uint32_t width, uint32_t height, Plane<uint32_t> table)
{
    integrateWithoutBorder<Values, FewValues>(src, width, height, insideBorder(table, width, height));
}

constexpr auto integratePixels = integrateWithBorder<Pixels, FewPixels>;

void integratePatch(Plane<const uint8_t> src, uint32_t x, uint32_t y, uint32_t width, uint32_t height,
                    Plane<uint32_t> sums, Plane<uint32_t> ofSquares)
{
    const Plane patch{src.row(y) + x, src.stride};
    integratePixels(patch, width, height, sums);
    integrateWithBorder<Squares, Squares>(patch, width, height, ofSquares);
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
    integrateWithoutBorder<Pixels, FewPixels>({src, srcStride}, srcWidth, srcHeight,
                                              Plane{dstIntgrl, dstIntgrlStride});
    integrateWithoutBorder<Squares, Squares>({src, srcStride}, srcWidth, srcHeight,
                                             Plane{dstIntgrlSqrd, dstIntgrlSqrdStride});
}

void nmbIntegrateImageYCbCr420PseudoPlanaru8V(const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth,
                                              uint32_t srcHeight, uint32_t srcYStride, uint32_t srcCStride,
                                              uint32_t* integralY, uint32_t* integralCb, uint32_t* integralCr,
                                              uint32_t integralYStride, uint32_t integralCbStride,
                                              uint32_t integralCrStride)
{
    integratePixels({srcY, srcYStride}, srcWidth, srcHeight, {integralY, integralYStride});
    const uint32_t width = srcWidth / 2, height = srcHeight / 2;
    integrateWithBorder<OfPairs<false>, OfPairs<false>>({srcC, srcCStride}, width, height,
                                                        {integralCb, integralCbStride});
    integrateWithBorder<OfPairs<true>, OfPairs<true>>({srcC, srcCStride}, width, height,
                                                      {integralCr, integralCrStride});
}

// ---- Patches

NMB_INTEGRATE_PATCHES(V)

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
