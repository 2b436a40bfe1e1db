#include "arithmetic/functions.h"
#include "arithmetic/layout.h"
#include "lanes/blocks.h"
#include "lanes/lanes.h"

#include <cstring>

using namespace nmb::arithmetic;

namespace {

// ---- Transposes, in square tiles that the registers hold

template <class T>
constexpr size_t side = sizeof(T) > 2 ? 4 : 8;

template <class T>
auto zip(Vector<T, side<T>> a, Vector<T, side<T>> b)
{
    if constexpr (sizeof(T) == 1)
        return vzip_u8(a, b);
    else if constexpr (sizeof(T) == 2)
        return vzipq_u16(a, b);
    else
        return vzipq_u32(a, b);
}

// Each round zips the first half of the rows with the second.
template <class T, class V, size_t n>
void transpose(V (&rows)[n])
{
    V zipped[n];
    // Only unrolled do they stay in registers.
#pragma clang loop unroll(full)
    for (size_t round = 1; round < n; round *= 2) {
#pragma clang loop unroll(full)
        for (size_t i = 0; i < n / 2; ++i) {
            const auto pair = zip<T>(rows[i], rows[i + n / 2]);
            zipped[2 * i] = pair.val[0];
            zipped[2 * i + 1] = pair.val[1];
        }
        std::copy_n(zipped, n, rows);
    }
}

template <class T>
void transposeTile(Plane<const T> src, const T* from, Plane<T> dst, T* to)
{
    Vector<T, side<T>> rows[side<T>];
#pragma clang loop unroll(full)
    for (auto& row : rows) {
        row = load<side<T>>(from);
        from = src.below(from);
    }
    transpose<T>(rows);
#pragma clang loop unroll(full)
    for (const auto& row : rows) {
        store<side<T>>(to, row);
        to = dst.below(to);
    }
}

// Each pixel is loaded into its place as a word, of which a byte belongs to a neighbour: the last, or in the
// last column, where that could lie outside the image, the first.
void transposeTile(Plane<const Rgb888> src, const Rgb888* from, Plane<Rgb888> dst, Rgb888* to)
{
    Vector<uint32_t, 4> columns[4];
#pragma clang loop unroll(full)
    for (int y = 0; y < 4; ++y) {
        const uint8_t* const bytes = reinterpret_cast<const uint8_t*>(from);
#pragma clang loop unroll(full)
        for (int x = 0; x < 4; ++x) {
            uint32_t word;
            memcpy(&word, bytes + (x < 3 ? 3 * x : 8), sizeof word);
            columns[x][y] = word;
        }
        from = src.below(from);
    }
#pragma clang loop unroll(full)
    for (int x = 0; x < 4; ++x) {
        const uint8x16_t words = vreinterpretq_u8_u32(columns[x]);
        const uint8x8x2_t pixels = {{vget_low_u8(words), vget_high_u8(words)}};
        const uint8x8_t skipped = vdup_n_u8(x == 3);
        const uint8x8_t first = {0, 1, 2, 4, 5, 6, 8, 9}, rest = {10, 12, 13, 14, 10, 12, 13, 14};
        const uint8x8_t end = vtbl2_u8(pixels, vadd_u8(rest, skipped));
        const uint32_t lastWord = vget_lane_u32(vreinterpret_u32_u8(end), 0);
        uint8_t* const bytes = reinterpret_cast<uint8_t*>(to);
        vst1_u8(bytes, vtbl2_u8(pixels, vadd_u8(first, skipped)));
        memcpy(bytes + 8, &lastWord, sizeof lastWord);
        to = dst.below(to);
    }
}

// False when the image is smaller than a tile. The last tiles of a row or column overlap the ones before.
// Strips of columns keep the rows that are being written in the cache.
template <class T>
bool transpose(Plane<const T> src, uint32_t width, uint32_t height, Plane<T> dst)
{
    constexpr size_t n = side<T>, strip = 64;
    if (width < n || height < n)
        return false;
    for (size_t left = 0; left < width; left += strip)
        for (size_t y = 0; y < height; y += n)
            for (size_t x = left; x < width && x < left + strip; x += n) {
                const size_t column = std::min(x, width - n), row = std::min(y, height - n);
                transposeTile(src, src.row(row) + column, dst, dst.row(column) + row);
            }
    return true;
}

} // namespace

void nmbTransposeu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                     uint8_t* dst, uint32_t dstStride)
{
    if (!transpose(Plane{src, srcStride}, srcWidth, srcHeight, Plane{dst, dstStride}))
        nmbTransposeu8C(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbTransposeu16V(const uint16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                      uint16_t* dst, uint32_t dstStride)
{
    if (!transpose(Plane{src, srcStride}, srcWidth, srcHeight, Plane{dst, dstStride}))
        nmbTransposeu16C(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbTransposef32V(const float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, float* dst,
                      uint32_t dstStride)
{
    if (!transpose(Plane{reinterpret_cast<const uint32_t*>(src), srcStride}, srcWidth, srcHeight,
                   Plane{reinterpret_cast<uint32_t*>(dst), dstStride}))
        nmbTransposef32C(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

nmbResult nmbTransposeRGB888u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint8_t* dst, uint32_t dstStride)
{
    if (!transpose(Plane{reinterpret_cast<const Rgb888*>(src), srcStride}, srcWidth, srcHeight,
                   Plane{reinterpret_cast<Rgb888*>(dst), dstStride}))
        nmbTransposeRGB888u8C(src, srcWidth, srcHeight, srcStride, dst, dstStride);
    return NIMBRO_RESULT_OK;
}

// ---- Flips

namespace {

// Size pixels from the last to the first.
template <size_t Size, class T>
auto reversed(const T* from)
{
    if constexpr (sizeof(T) == 3) {
        const uint8x8x3_t pixels = vld3_u8(from->channels);
        return uint8x8x3_t{{vrev64_u8(pixels.val[0]), vrev64_u8(pixels.val[1]), vrev64_u8(pixels.val[2])}};
    } else {
        return loadReversed<Size>(from);
    }
}

template <class T, class V>
void put(T* to, const V& pixels)
{
    if constexpr (sizeof(T) == 3)
        vst3_u8(to->channels, pixels);
    else
        store<sizeof(V) / sizeof(T)>(to, pixels);
}

struct Rows {
    template <class T, size_t Size = sizeof(T) == 3 ? 8 : 16 / sizeof(T)>
    static void reverseCopy(const T* from, T* to, size_t n)
    {
        if (n >= Size)
            moveBlocks<Size>(
                n, [=](size_t i) { return reversed<Size>(from + i); },
                [=](size_t i, const auto& pixels) { put(to + n - Size - i, pixels); });
        else if constexpr (Size * sizeof(T) == 16)
            reverseCopy<T, Size / 2>(from, to, n);
        else
            std::reverse_copy(from, from + n, to);
    }

    template <class T, size_t Size = sizeof(T) == 3 ? 8 : 16 / sizeof(T)>
    static void exchange(T* a, T* b, size_t n)
    {
        if (n >= Size) {
            const auto both = [=](size_t i) {
                return std::pair(reversed<Size>(a + i), reversed<Size>(b + n - Size - i));
            };
            moveBlocks<Size>(n, both, [=](size_t i, const auto& pixels) {
                put(a + i, pixels.second);
                put(b + n - Size - i, pixels.first);
            });
        } else if constexpr (Size * sizeof(T) == 16) {
            exchange<T, Size / 2>(a, b, n);
        } else {
            for (size_t i = 0; i < n; ++i)
                std::swap(a[i], b[n - 1 - i]);
        }
    }
};

} // namespace

void nmbFlipu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
                uint32_t dstStride, int32_t dir)
{
    flip<Rows>("nmbFlipu8", src, srcWidth, srcHeight, srcStride, dst, dstStride, dir);
}

void nmbFlipu16V(const uint16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                 uint16_t* dst, uint32_t dstStride, int32_t dir)
{
    flip<Rows>("nmbFlipu16", src, srcWidth, srcHeight, srcStride, dst, dstStride, dir);
}

nmbResult nmbFlipRGB888u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride, int32_t dir)
{
    // The portable form copies the image then.
    if (src != dst && (dir < 1 || dir > 3))
        return NIMBRO_RESULT_OK;
    if (srcWidth < 8)
        return nmbFlipRGB888u8C(src, srcWidth, srcHeight, srcStride, dst, dstStride, dir);
    const bool done = flip<Rows>("nmbFlipRGB888u8", reinterpret_cast<const Rgb888*>(src), srcWidth, srcHeight,
                                 srcStride, reinterpret_cast<Rgb888*>(dst), dstStride, dir);
    return done ? NIMBRO_RESULT_OK : NIMBRO_RESULT_BAD_ARGUMENT;
}

// ---- Copies

int nmbCopyV(void* dst, const void* src, uint32_t size)
{
    if (!dst)
        return 1;
    memcpy(dst, src, size);
    return 0;
}

void nmbCopyRotated17x17u8V(const uint8_t* region, uint8_t* patch, uint32_t orientation)
{
    const auto& phasor = phasorOf(orientation);
    const int32x4_t steps = {0, 1, 2, 3};
    for (int v = -patchReach; v <= patchReach; ++v, patch += 2 * patchReach + 1) {
        for (int u = -patchReach; u < patchReach; u += 8) {
            uint16_t upper[8], lower[8]; // pairs of neighbours
            uint16x4_t parts[2][2];
            for (int half = 0; half < 2; ++half) {
                const int32x4_t across = vaddq_s32(steps, vdupq_n_s32(u + 4 * half));
                const int32x4_t x =
                    vshlq_n_s32(vmlaq_n_s32(vdupq_n_s32(-v * phasor[1]), across, phasor[0]), 2);
                const int32x4_t y =
                    vshlq_n_s32(vmlaq_n_s32(vdupq_n_s32(v * phasor[0]), across, phasor[1]), 2);
                const int32x4_t at = vmlaq_n_s32(vshrq_n_s32(x, 16), vshrq_n_s32(y, 16), regionSize);
                int32_t offsets[4];
                vst1q_s32(offsets, at);
                for (int i = 0; i < 4; ++i) {
                    const uint8_t* pixel = region + regionMiddle + offsets[i];
                    memcpy(upper + 4 * half + i, pixel, 2);
                    memcpy(lower + 4 * half + i, pixel + regionSize, 2);
                }
                parts[0][half] = vmovn_u32(vreinterpretq_u32_s32(x));
                parts[1][half] = vmovn_u32(vreinterpretq_u32_s32(y));
            }
            // Half a fraction, whose doubled product with a difference leaves the whole part in the high
            // half.
            const auto mix = [&](int16x8_t a, int16x8_t b, const uint16x4_t(&part)[2]) {
                const uint16x8_t halved = vshrq_n_u16(vcombine_u16(part[0], part[1]), 1);
                return vaddq_s16(a, vqdmulhq_s16(vsubq_s16(b, a), vreinterpretq_s16_u16(halved)));
            };
            const auto widened = [](uint8x8_t a) { return vreinterpretq_s16_u16(vmovl_u8(a)); };
            const uint8x8x2_t top = vld2_u8(reinterpret_cast<const uint8_t*>(upper));
            const uint8x8x2_t bottom = vld2_u8(reinterpret_cast<const uint8_t*>(lower));
            const int16x8_t value =
                mix(mix(widened(top.val[0]), widened(top.val[1]), parts[0]),
                    mix(widened(bottom.val[0]), widened(bottom.val[1]), parts[0]), parts[1]);
            vst1_u8(patch + patchReach + u, vmovn_u16(vreinterpretq_u16_s16(value)));
        }
        patch[2 * patchReach] = rotatedPixel(region, phasor, patchReach, v);
    }
}
