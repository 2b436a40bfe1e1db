#include "arithmetic/functions.h"
#include "arithmetic/layout.h"
#include "lanes/blocks.h"
#include "lanes/neon.h"

#include <cstring>

using namespace nmb;

namespace {

// ---- Vectors by element

template <class T>
struct Lanes;

#define LANES_OF(T, V, suffix)                                                                               \
    template <>                                                                                              \
    struct Lanes<T> {                                                                                        \
        static constexpr size_t count = 16 / sizeof(T);                                                      \
        static V##_t load(const T* from) { return vld1q_##suffix(from); }                                    \
        static void store(T* to, V##_t v) { vst1q_##suffix(to, v); }                                         \
        static V##x2_t zip(V##_t a, V##_t b) { return vzipq_##suffix(a, b); }                                \
        static V##_t reverse(V##_t v)                                                                        \
        {                                                                                                    \
            v = vrev64q_##suffix(v);                                                                         \
            return vcombine_##suffix(vget_high_##suffix(v), vget_low_##suffix(v));                           \
        }                                                                                                    \
    };

LANES_OF(uint8_t, uint8x16, u8)
LANES_OF(uint16_t, uint16x8, u16)
LANES_OF(uint32_t, uint32x4, u32)

template <>
struct Lanes<Rgb888> {
    static constexpr size_t count = 16;
    static uint8x16x3_t load(const Rgb888* from) { return vld3q_u8(from->channels); }
    static void store(Rgb888* to, uint8x16x3_t v) { vst3q_u8(to->channels, v); }
    static uint8x16x3_t reverse(uint8x16x3_t v)
    {
        for (uint8x16_t& channel : v.val)
            channel = Lanes<uint8_t>::reverse(channel);
        return v;
    }
};

// ---- Transposes

// Transposes as many vectors as one has lanes: each round zips the first half of them with the second.
template <class T, class V, size_t n>
void transpose(V (&rows)[n])
{
    V zipped[n];
    // Only unrolled do they stay in registers.
#pragma clang loop unroll(full)
    for (size_t round = 1; round < n; round *= 2) {
#pragma clang loop unroll(full)
        for (size_t i = 0; i < n / 2; ++i) {
            const auto pair = Lanes<T>::zip(rows[i], rows[i + n / 2]);
            zipped[2 * i] = pair.val[0];
            zipped[2 * i + 1] = pair.val[1];
        }
        std::copy_n(zipped, n, rows);
    }
}

template <class T>
void transposeTile(Plane<const T> src, size_t x, size_t y, Plane<T> dst)
{
    using L = Lanes<T>;
    decltype(L::load(nullptr)) rows[L::count];
    for (size_t i = 0; i < L::count; ++i)
        rows[i] = L::load(src.row(y + i) + x);
    transpose<T>(rows);
    for (size_t i = 0; i < L::count; ++i)
        L::store(dst.row(x + i) + y, rows[i]);
}

// Channel by channel, as the registers hold only one.
void transposeTile(Plane<const Rgb888> src, size_t x, size_t y, Plane<Rgb888> dst)
{
    using L = Lanes<Rgb888>;
    uint8x16_t channels[3][L::count];
    for (size_t i = 0; i < L::count; ++i) {
        const uint8x16x3_t row = L::load(src.row(y + i) + x);
        for (size_t c = 0; c < 3; ++c)
            channels[c][i] = row.val[c];
    }
    for (auto& rows : channels)
        transpose<uint8_t>(rows);
    for (size_t i = 0; i < L::count; ++i)
        L::store(dst.row(x + i) + y, {channels[0][i], channels[1][i], channels[2][i]});
}

// False when the image is smaller than a tile. The last tiles of a row or column overlap the ones before.
// Strips of columns keep the rows that are being written in the cache.
template <class T>
bool transpose(Plane<const T> src, uint32_t width, uint32_t height, Plane<T> dst)
{
    constexpr size_t n = Lanes<T>::count, strip = 64;
    if (width < n || height < n)
        return false;
    for (size_t left = 0; left < width; left += strip)
        for (size_t y = 0; y < height; y += n)
            for (size_t x = left; x < width && x < left + strip; x += n)
                transposeTile(src, std::min(x, width - n), std::min(y, height - n), dst);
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

struct Rows {
    template <class T>
    static void reverseCopy(const T* from, T* to, size_t n)
    {
        using L = Lanes<T>;
        eachBlock<L::count>(
            n, [=](size_t i) { L::store(to + n - L::count - i, L::reverse(L::load(from + i))); },
            [=](size_t i) { to[n - 1 - i] = from[i]; });
    }

    template <class T>
    static void exchange(T* a, T* b, size_t n)
    {
        using L = Lanes<T>;
        eachBlock<L::count>(
            n,
            [=](size_t i) {
                T* mirrored = b + n - L::count - i;
                const auto kept = L::load(a + i);
                L::store(a + i, L::reverse(L::load(mirrored)));
                L::store(mirrored, L::reverse(kept));
            },
            [=](size_t i) { std::swap(a[i], b[n - 1 - i]); });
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
