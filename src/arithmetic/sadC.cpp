#include "arithmetic/functions.h"
#include "core/rows.h"

using namespace nmb::arithmetic;

namespace {

template <size_t N>
uint32_t difference(Plane<const uint8_t> patch, Plane<const uint8_t> window)
{
    uint32_t sum = 0;
    for (size_t y = 0; y < N; ++y)
        for (size_t x = 0; x < N; ++x) {
            const int d = patch.row(y)[x] - window.row(y)[x];
            sum += d < 0 ? -d : d;
        }
    return sum;
}

template <size_t N>
void differences(Plane<const uint8_t> patch, Plane<const uint8_t> src, uint32_t width, uint32_t height,
                 Plane<uint16_t> dst)
{
    for (size_t y = 0; y + N <= height; ++y)
        for (size_t x = 0; x + N <= width; ++x)
            dst.row(y + N / 2)[x + N / 2] =
                static_cast<uint16_t>(difference<N>(patch, Plane{src.row(y) + x, src.stride}));
}

} // namespace

uint32_t nmbSumOfAbsoluteDiff8x8u8C(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                    uint32_t srcStride)
{
    return difference<8>({patch, patchStride}, {src, srcStride});
}

uint32_t nmbSumOfAbsoluteDiff16x16u8C(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                      uint32_t srcStride)
{
    return difference<16>({patch, patchStride}, {src, srcStride});
}

void nmbSumOfAbsoluteDiffs8x8u8C(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                 uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint16_t* dst,
                                 uint32_t dstStride)
{
    differences<8>({patch, patchStride}, {src, srcStride}, srcWidth, srcHeight, {dst, dstStride});
}

void nmbSumOfAbsoluteDiffs16x16u8C(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                   uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint16_t* dst,
                                   uint32_t dstStride)
{
    differences<16>({patch, patchStride}, {src, srcStride}, srcWidth, srcHeight, {dst, dstStride});
}
