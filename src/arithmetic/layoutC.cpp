#include "arithmetic/functions.h"
#include "arithmetic/layout.h"
#include "core/assertion.h"
#include "core/table256.h"

#include <algorithm>
#include <cstring>

using namespace nmb::arithmetic;

namespace {

template <class T>
void transpose(Plane<const T> src, uint32_t width, uint32_t height, Plane<T> dst)
{
    for (size_t y = 0; y < height; ++y)
        for (size_t x = 0; x < width; ++x)
            dst.row(x)[y] = src.row(y)[x];
}

} // namespace

void nmbTransposeu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                     uint8_t* dst, uint32_t dstStride)
{
    transpose(Plane{src, srcStride}, srcWidth, srcHeight, Plane{dst, dstStride});
}

void nmbTransposeu16C(const uint16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                      uint16_t* dst, uint32_t dstStride)
{
    transpose(Plane{src, srcStride}, srcWidth, srcHeight, Plane{dst, dstStride});
}

void nmbTransposef32C(const float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, float* dst,
                      uint32_t dstStride)
{
    transpose(Plane{src, srcStride}, srcWidth, srcHeight, Plane{dst, dstStride});
}

nmbResult nmbTransposeRGB888u8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint8_t* dst, uint32_t dstStride)
{
    NMB_ASSERT("src/cpu/nimbroArithmC", 1212, NIMBRO_RESULT_BAD_ARGUMENT,
               src && dst && srcWidth && srcHeight && (srcStride >= 3*srcWidth) && (dstStride >= 3*srcHeight));
    transpose(Plane{reinterpret_cast<const Rgb888*>(src), srcStride}, srcWidth, srcHeight,
              Plane{reinterpret_cast<Rgb888*>(dst), dstStride});
    return NIMBRO_RESULT_OK;
}

namespace {

struct Rows {
    template <class T>
    static void copy(const T* from, T* to, size_t n)
    {
        std::copy_n(from, n, to);
    }

    template <class T>
    static void reverseCopy(const T* from, T* to, size_t n)
    {
        std::reverse_copy(from, from + n, to);
    }

    template <class T>
    static void exchange(T* a, T* b, size_t n)
    {
        for (size_t i = 0; i < n; ++i)
            std::swap(a[i], b[n - 1 - i]);
    }
};

} // namespace

void nmbFlipu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
                uint32_t dstStride, int32_t dir)
{
    flip<Rows>("nmbFlipu8", src, srcWidth, srcHeight, srcStride, dst, dstStride, dir);
}

void nmbFlipu16C(const uint16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                 uint16_t* dst, uint32_t dstStride, int32_t dir)
{
    flip<Rows>("nmbFlipu16", src, srcWidth, srcHeight, srcStride, dst, dstStride, dir);
}

nmbResult nmbFlipRGB888u8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride, int32_t dir)
{
    NMB_ASSERT("src/cpu/nimbroArithmC", 1245, NIMBRO_RESULT_BAD_ARGUMENT,
               src && dst && srcWidth && srcHeight && (srcStride >= 3*srcWidth) && (dstStride >= 3*srcWidth));
    const bool done = flip<Rows>("nmbFlipRGB888u8", reinterpret_cast<const Rgb888*>(src), srcWidth, srcHeight,
                                 srcStride, reinterpret_cast<Rgb888*>(dst), dstStride, dir);
    return done ? NIMBRO_RESULT_OK : NIMBRO_RESULT_BAD_ARGUMENT;
}

int nmbCopyC(void* dst, const void* src, uint32_t size)
{
    memcpy(dst, src, size);
    return 0;
}

namespace {

// The cosine of k / 256 turns in Q14, truncated, for k from -64 to 255.
constexpr int16_t cosine(int k)
{
    constexpr int16_t quarter[65] = {
        16384, 16379, 16364, 16339, 16305, 16260, 16206, 16142, 16069, 15985, 15892, 15790, 15678,
        15557, 15426, 15286, 15136, 14978, 14810, 14634, 14449, 14255, 14053, 13842, 13622, 13395,
        13159, 12916, 12665, 12406, 12139, 11866, 11585, 11297, 11002, 10701, 10393, 10079, 9759,
        9434,  9102,  8765,  8423,  8075,  7723,  7366,  7005,  6639,  6269,  5896,  5519,  5139,
        4756,  4369,  3980,  3589,  3196,  2801,  2404,  2005,  1605,  1205,  803,   402,   0};
    const int half = k < 0 ? -k : k <= 128 ? k : 256 - k;
    return half <= 64 ? quarter[half] : -quarter[128 - half];
}

} // namespace

#define PHASOR(k)                                                                                            \
    {                                                                                                        \
        cosine(k), cosine(k - 64)                                                                            \
    }
const int16_t phasorLUT[256][2] = {NMB_TABLE_256(PHASOR)};

void nmbCopyRotated17x17u8C(const uint8_t* region, uint8_t* patch, uint32_t orientation)
{
    const auto& phasor = phasorOf(orientation);
    for (int v = -patchReach; v <= patchReach; ++v)
        for (int u = -patchReach; u <= patchReach; ++u)
            *patch++ = rotatedPixel(region, phasor, u, v);
}
