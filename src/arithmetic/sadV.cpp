#include "arithmetic/functions.h"
#include "core/rows.h"
#include "lanes/blocks.h"
#include "lanes/lanes.h"

using namespace nmb::arithmetic;

namespace {

// How many vectors of 16 bytes hold a block of Side x Side pixels. Each has one row of 16 pixels, or two of
// 8.
template <size_t Side>
constexpr size_t vectorsOfBlock = Side* Side / 16;

template <size_t Side>
uint8x16_t loadVector(const uint8_t* block, size_t stride, size_t index)
{
    if constexpr (Side == 16)
        return vld1q_u8(block + index * stride);
    else
        return vcombine_u8(vld1_u8(block + 2 * index * stride), vld1_u8(block + (2 * index + 1) * stride));
}

// Partial sums of the absolute differences. How they are spread over the lanes differs between ARM and x86;
// their total for a whole block is at most 256 * 255 and fits 16 bits.
uint16x8_t differences(uint8x16_t a, uint8x16_t b)
{
#ifdef __ARM_NEON
    return vpaddlq_u8(vabdq_u8(a, b));
#else
    return (uint16x8_t)_mm_sad_epu8((__m128i)a, (__m128i)b);
#endif
}

uint16x8_t addDifferences(uint16x8_t sums, uint8x16_t a, uint8x16_t b)
{
#ifdef __ARM_NEON
    return vpadalq_u8(sums, vabdq_u8(a, b));
#else
    return sums + differences(a, b);
#endif
}

// The sum of absolute differences of the patch and a window. patch(index) returns a vector of the patch.
template <size_t Side, class Patch>
uint16_t matchOne(Patch patch, const uint8_t* window, size_t stride)
{
    uint16x8_t sums = vdupq_n_u16(0);
    for (size_t i = 0; i < vectorsOfBlock<Side>; ++i)
        sums = addDifferences(sums, patch(i), loadVector<Side>(window, stride, i));
    return static_cast<uint16_t>(total(sums));
}

// The sums of absolute differences of the patch and four windows that begin at neighbouring columns. Each
// vector of the patch is loaded once for all four, and the same instructions add up the lanes of all four
// sums.
template <size_t Side, class Patch>
uint16x4_t matchFour(Patch patch, const uint8_t* window, size_t stride)
{
    uint16x8_t sums[4];
    const auto addVector = [&](size_t i) {
        const uint8x16_t ofPatch = patch(i);
        for (size_t x = 0; x < 4; ++x) {
            const uint8x16_t ofWindow = loadVector<Side>(window + x, stride, i);
            sums[x] = i ? addDifferences(sums[x], ofPatch, ofWindow) : differences(ofPatch, ofWindow);
        }
    };
    addVector(0);
    for (size_t i = 1; i < vectorsOfBlock<Side>; ++i)
        addVector(i);
    const auto pairs = [](uint16x8_t v) { return vpadd_u16(vget_low_u16(v), vget_high_u16(v)); };
    return vpadd_u16(vpadd_u16(pairs(sums[0]), pairs(sums[1])), vpadd_u16(pairs(sums[2]), pairs(sums[3])));
}

#ifdef __ARM_NEON
// Writes the sums of absolute differences of an 8 x 8 patch and 32 windows that begin at neighbouring
// columns. Each pixel of the patch is compared with those of all windows at once.
void matchThirtyTwo(const uint8_t* patch, size_t patchStride, const uint8_t* windows, size_t stride,
                    uint16_t* to)
{
    // Differences are widened and added as products with 1, which takes a vector unit of 64 bits half as long
    // as vaddw_u8(). Compilers that knew the factor would choose vaddw_u8().
    uint8x8_t one = vdup_n_u8(1);
    computeFirst(one);
    uint16x8_t sums[4] = {};
    for (size_t y = 0; y < 8; ++y) {
#    pragma clang loop unroll(full)
        for (size_t x = 0; x < 8; ++x) {
            const uint8x16_t pixel = vld1q_dup_u8(patch + x), first = vabdq_u8(vld1q_u8(windows + x), pixel),
                             last = vabdq_u8(vld1q_u8(windows + x + 16), pixel);
            sums[0] = vmlal_u8(sums[0], vget_low_u8(first), one);
            sums[1] = vmlal_u8(sums[1], vget_high_u8(first), one);
            sums[2] = vmlal_u8(sums[2], vget_low_u8(last), one);
            sums[3] = vmlal_u8(sums[3], vget_high_u8(last), one);
        }
        patch += patchStride;
        windows += stride;
    }
    for (size_t i = 0; i < 4; ++i)
        vst1q_u16(to + 8 * i, sums[i]);
}
#endif

// Writes the sum of absolute differences for every place of the patch in the image.
template <size_t Side>
void matchEverywhere(const uint8_t* patch, uint32_t patchStride, Plane<const uint8_t> src, uint32_t width,
                     uint32_t height, Plane<uint16_t> dst)
{
    if (width < Side)
        return;
    const size_t places = width - Side + 1;
    uint8x16_t vectors[vectorsOfBlock<Side>];
    for (size_t i = 0; i < vectorsOfBlock<Side>; ++i)
        vectors[i] = loadVector<Side>(patch, patchStride, i);
    const auto ofPatch = [&](size_t i) { return vectors[i]; };
    for (size_t y = 0; y + Side <= height; ++y) {
        const uint8_t* const from = src.row(y);
        uint16_t* const to = dst.row(y + Side / 2) + Side / 2;
#ifdef __ARM_NEON
        // Not on x86, where matchFour() is faster because an instruction sums differences.
        if (Side == 8 && coverBlocks<32>(0, places, [=](size_t x) {
                matchThirtyTwo(patch, patchStride, from + x, src.stride, to + x);
            }))
            continue;
#endif
        size_t x = 0;
        for (; x + 4 <= places; x += 4)
            vst1_u16(to + x, matchFour<Side>(ofPatch, from + x, src.stride));
        for (; x < places; ++x)
            to[x] = matchOne<Side>(ofPatch, from + x, src.stride);
    }
}

} // namespace

uint32_t nmbSumOfAbsoluteDiff8x8u8V(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                    uint32_t srcStride)
{
    return matchOne<8>([=](size_t i) { return loadVector<8>(patch, patchStride, i); }, src, srcStride);
}

uint32_t nmbSumOfAbsoluteDiff16x16u8V(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                      uint32_t srcStride)
{
    return matchOne<16>([=](size_t i) { return loadVector<16>(patch, patchStride, i); }, src, srcStride);
}

void nmbSumOfAbsoluteDiffs8x8u8V(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                 uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint16_t* dst,
                                 uint32_t dstStride)
{
    matchEverywhere<8>(patch, patchStride, {src, srcStride}, srcWidth, srcHeight, {dst, dstStride});
}

void nmbSumOfAbsoluteDiffs16x16u8V(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                   uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint16_t* dst,
                                   uint32_t dstStride)
{
    matchEverywhere<16>(patch, patchStride, {src, srcStride}, srcWidth, srcHeight, {dst, dstStride});
}
