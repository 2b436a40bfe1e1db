#include "arithmetic/functions.h"
#include "core/rows.h"
#include "lanes/lanes.h"

using namespace nmb::arithmetic;

namespace {

// Rows of a block, 16 bytes in a vector: one row of 16, or two of 8.
template <size_t N>
uint8x16_t rows(const uint8_t* block, size_t stride, size_t vector)
{
    if constexpr (N == 16)
        return vld1q_u8(block + vector * stride);
    else
        return vcombine_u8(vld1_u8(block + 2 * vector * stride), vld1_u8(block + (2 * vector + 1) * stride));
}

template <size_t N>
constexpr size_t vectors = N == 16 ? 16 : 4;

// Adds the differences of all bytes to the lanes, no matter which: only their total counts. It is at most
// 65280.
uint16x8_t add(uint16x8_t sums, uint8x16_t a, uint8x16_t b)
{
#ifdef __ARM_NEON
    return vpadalq_u8(sums, vabdq_u8(a, b));
#else
    return sums + (uint16x8_t)_mm_sad_epu8((__m128i)a, (__m128i)b);
#endif
}

template <size_t N, class Patch>
uint16_t difference(Patch patch, const uint8_t* window, size_t stride)
{
    uint16x8_t sums = vdupq_n_u16(0);
    for (size_t i = 0; i < vectors<N>; ++i)
        sums = add(sums, patch(i), rows<N>(window, stride, i));
    return static_cast<uint16_t>(total(sums));
}

template <size_t N>
void differences(const uint8_t* patch, uint32_t patchStride, Plane<const uint8_t> src, uint32_t width,
                 uint32_t height, Plane<uint16_t> dst)
{
    if (width < N || height < N)
        return;
    uint8x16_t kept[vectors<N>];
    for (size_t i = 0; i < vectors<N>; ++i)
        kept[i] = rows<N>(patch, patchStride, i);
    for (size_t y = 0; y + N <= height; ++y) {
        const uint8_t* from = src.row(y);
        uint16_t* to = dst.row(y + N / 2) + N / 2;
        for (size_t x = 0; x + N <= width; ++x)
            to[x] = difference<N>([&](size_t i) { return kept[i]; }, from + x, src.stride);
    }
}

} // namespace

uint32_t nmbSumOfAbsoluteDiff8x8u8V(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                    uint32_t srcStride)
{
    return difference<8>([=](size_t i) { return rows<8>(patch, patchStride, i); }, src, srcStride);
}

uint32_t nmbSumOfAbsoluteDiff16x16u8V(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                      uint32_t srcStride)
{
    return difference<16>([=](size_t i) { return rows<16>(patch, patchStride, i); }, src, srcStride);
}

void nmbSumOfAbsoluteDiffs8x8u8V(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                 uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint16_t* dst,
                                 uint32_t dstStride)
{
    differences<8>(patch, patchStride, {src, srcStride}, srcWidth, srcHeight, {dst, dstStride});
}

void nmbSumOfAbsoluteDiffs16x16u8V(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                   uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint16_t* dst,
                                   uint32_t dstStride)
{
    differences<16>(patch, patchStride, {src, srcStride}, srcWidth, srcHeight, {dst, dstStride});
}
