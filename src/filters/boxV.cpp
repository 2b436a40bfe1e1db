#include "filters/box.h"

#include "filters/functions.h"
#include "lanes/blocks.h"
#include "lanes/columns.h"

using namespace nmb::filters;

namespace {

// Returns eight sums: sum i is that of the "size" elements from element i on.
template <uint32_t size>
uint16x8_t sumOf(const uint16_t* elements)
{
    if constexpr (size == 11) {
        // Adds up 8 + 2 + 1 elements. The sums of 8 come from sums of 4, and those from sums of 2, shifted
        // into place: fewer instructions than adding 11 elements one by one.
        const uint16x8_t a = vld1q_u16(elements), b = vld1q_u16(elements + 8), c = vld1q_u16(elements + 16);
        const uint16x8_t pairs = vaddq_u16(a, vextq_u16(a, b, 1)),
                         nextPairs = vaddq_u16(b, vextq_u16(b, c, 1));
        const uint16x8_t fours = vaddq_u16(pairs, vextq_u16(pairs, nextPairs, 2));
        // Lanes 6 and 7 of nextFours are wrong, but only lanes 0 to 3 are used.
        const uint16x8_t nextFours = vaddq_u16(nextPairs, vextq_u16(nextPairs, nextPairs, 2));
        const uint16x8_t eights = vaddq_u16(fours, vextq_u16(fours, nextFours, 4));
        return vaddq_u16(eights, vaddq_u16(nextPairs, vextq_u16(b, c, 2)));
    } else {
        // Compilers would keep an address for each load, and these are too many for the registers.
        asm("" : "+r"(elements));
        // Loading neighbours takes half the time of shifting them into place.
        uint16x8_t sum = vld1q_u16(elements);
        for (size_t i = 1; i < size; ++i)
            sum = vaddq_u16(sum, vld1q_u16(elements + i));
        return sum;
    }
}

// Returns the means of eight windows of size x size pixels from their sums: sum * scale / 65536, rounded.
template <uint32_t size>
uint8x8_t scaled(uint16x8_t unsignedSums)
{
    const int16x8_t sums = vreinterpretq_s16_u16(unsignedSums);
    constexpr int16_t scale = boxScale<size>;
    // vqrdmulh and vqdmulh return twice the product, divided by 65536. So an even scale is halved first.
    // With an odd one the result is twice the mean, and is halved and rounded afterwards.
    if constexpr (scale % 2 == 0)
        return vmovn_u16(vreinterpretq_u16_s16(vqrdmulhq_n_s16(sums, scale / 2)));
    else
        return vrshrn_n_u16(vreinterpretq_u16_s16(vqdmulhq_n_s16(sums, scale)), 1);
}

struct BoxSteps {
    static void move(size_t n, uint16_t* sums, const uint8_t* added, const uint8_t* removed)
    {
        const auto moved = [](uint16x8_t sum, uint8x8_t in, uint8x8_t out) {
            return vsubw_u8(vaddw_u8(sum, in), out);
        };
        const bool done = moveBlocks<8>(
            n, [=](size_t x) { return moved(vld1q_u16(sums + x), vld1_u8(added + x), vld1_u8(removed + x)); },
            [=](size_t x, uint16x8_t sum) { vst1q_u16(sums + x, sum); });
        if (!done)
            inColumnEnds<8>(n, [=](auto columns) {
                columns.store(sums, moved(columns.load(sums), columns.load(added), columns.load(removed)));
            });
    }

    template <uint32_t size>
    static void mean(size_t n, uint8_t* to, const uint16_t* sums)
    {
        const auto eight = [=](size_t x) { return scaled<size>(sumOf<size>(sums + x)); };
        if (moveBlocks<8>(n, eight, [=](size_t x, uint8x8_t pixels) { vst1_u8(to + x, pixels); }))
            return;
        // Fewer than eight pixels are written in two parts, which may overlap: the first and the last 4
        // pixels, or of 3 pixels, the width of the narrowest images, the first and the last 2.
        const uint8x8_t few = eight(0);
        uint64_t pixels;
        memcpy(&pixels, &few, sizeof pixels);
        const size_t part = n < 4 ? 2 : 4;
        const uint64_t last = pixels >> 8 * (n - part);
        if (part == 4) {
            memcpy(to, &pixels, 4);
            memcpy(to + n - 4, &last, 4);
        } else {
            memcpy(to, &pixels, 2);
            memcpy(to + n - 2, &last, 2);
        }
    }
};

} // namespace

void nmbBoxFilter3x3u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                        uint8_t* dst, uint32_t dstStride)
{
    filterBox<3, BoxSteps>(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbBoxFilter5x5u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                        uint8_t* dst, uint32_t dstStride)
{
    filterBox<5, BoxSteps>(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

void nmbBoxFilter11x11u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstStride)
{
    filterBox<11, BoxSteps>(src, srcWidth, srcHeight, srcStride, dst, dstStride);
}

// ---- Floats

namespace {

void transpose(float32x4_t (&rows)[4])
{
    const float32x4x2_t a = vtrnq_f32(rows[0], rows[1]), b = vtrnq_f32(rows[2], rows[3]);
    for (int i = 0; i < 2; ++i) {
        rows[i] = vcombine_f32(vget_low_f32(a.val[i]), vget_low_f32(b.val[i]));
        rows[i + 2] = vcombine_f32(vget_high_f32(a.val[i]), vget_high_f32(b.val[i]));
    }
}

struct FloatBoxSteps {
    // Adds up neighbours in four rows at once, with a lane for each row. Along a single row every sum would
    // have to wait for the one before it.
    static void across(size_t n, float* const* to, const float* const* from, size_t reach)
    {
        if (reach < 2) {
            for (int i = 0; i < 4; ++i)
                acrossFew(n, to[i], from[i], reach);
            return;
        }
        const auto column = [=](size_t x) {
            return float32x4_t{from[0][x], from[1][x], from[2][x], from[3][x]};
        };
        float32x4_t sums = vdupq_n_f32(0);
        const auto store = [&](size_t x) {
            for (int i = 0; i < 4; ++i)
                to[i][x] = sums[i];
        };
        for (size_t x = 0; x < n && x <= reach; ++x)
            sums = vaddq_f32(sums, column(x));
        store(0);
        size_t x = 1;
        for (; x <= reach && x + reach < n; ++x) {
            sums = vaddq_f32(sums, column(x + reach));
            store(x);
        }
        for (; x + reach + 4 <= n; x += 4) {
            float32x4_t four[4];
            for (int i = 0; i < 4; ++i)
                four[i] = vsubq_f32(vld1q_f32(from[i] + x + reach), vld1q_f32(from[i] + x - reach - 1));
            transpose(four);
            for (float32x4_t& next : four)
                next = sums = vaddq_f32(sums, next);
            transpose(four);
            for (int i = 0; i < 4; ++i)
                vst1q_f32(to[i] + x, four[i]);
        }
        for (; x < n; ++x) {
            if (x + reach < n)
                sums = vaddq_f32(sums, vsubq_f32(column(x + reach), column(x - reach - 1)));
            else if (x > reach)
                sums = vsubq_f32(sums, column(x - reach - 1));
            store(x);
        }
    }

    // Sums up windows of 1 or 3 pixels (a "reach" of 0 or 1) along a single row of at least 5 pixels. The
    // vector loop adds up each window afresh. The portable variant updates the sum of the window before
    // instead, which can round differently.
    static void acrossFew(size_t n, float* to, const float* from, size_t reach)
    {
        to[0] = reach ? from[0] + from[1] : from[0];
        if (reach)
            to[1] = to[0] + from[2];
        size_t x = reach + 1;
        for (; x + reach + 4 <= n; x += 4) {
            const float32x4_t first = vld1q_f32(from + x - reach);
            vst1q_f32(to + x, reach
                                  ? vaddq_f32(vaddq_f32(first, vld1q_f32(from + x)), vld1q_f32(from + x + 1))
                                  : first);
        }
        for (; x + reach < n; ++x)
            to[x] = to[x - 1] + (from[x + reach] - from[x - reach - 1]);
        if (reach)
            to[n - 1] = to[n - 2] - from[n - 3];
    }

    static void down(size_t n, float* to, float* sums, const float* added, const float* removed, float scale)
    {
        const auto each = [=](auto change) {
            moveBlocks<4>(
                n, [=](size_t x) { return change(vld1q_f32(sums + x), x); },
                [=](size_t x, float32x4_t sum) {
                    vst1q_f32(sums + x, sum);
                    vst1q_f32(to + x, vmulq_n_f32(sum, scale));
                });
        };
        if (added && removed)
            each([=](float32x4_t sum, size_t x) {
                return vaddq_f32(sum, vsubq_f32(vld1q_f32(added + x), vld1q_f32(removed + x)));
            });
        else if (added)
            each([=](float32x4_t sum, size_t x) { return vaddq_f32(sum, vld1q_f32(added + x)); });
        else if (removed)
            each([=](float32x4_t sum, size_t x) { return vsubq_f32(sum, vld1q_f32(removed + x)); });
        else
            each([=](float32x4_t sum, size_t) { return sum; });
    }
};

} // namespace

void nmbBoxFilterNxNf32V(const float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                         uint32_t N, float* dst, uint32_t dstStride)
{
    filterBox<FloatBoxSteps>(src, srcWidth, srcHeight, srcStride, N, dst, dstStride);
}
