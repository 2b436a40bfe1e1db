// weigh() and weighLine() of weigh.h, in vectors. The classes below that have add() hold the sums of products
// for "size" neighbouring columns.
#pragma once

#include "filters/weigh.h"
#include "lanes/columns.h"

#include <algorithm>

namespace nmb::filters {

// Adds up products for 16 columns of bytes, in 16 bits, for taps from -255 to 255. The sums may wrap.
struct ShortSums {
    static constexpr size_t size = 16, groups = 4;
    int16x8_t low = {}, high = {};

    void add(uint8x16_t pixels, int16_t tap)
    {
        uint16x8_t a = vreinterpretq_u16_s16(low), b = vreinterpretq_u16_s16(high);
        if (tap < 0) {
            const uint8x8_t weight = vdup_n_u8(uint8_t(-tap));
            a = vmlsl_u8(a, vget_low_u8(pixels), weight);
            b = vmlsl_u8(b, vget_high_u8(pixels), weight);
        } else {
            const uint8x8_t weight = vdup_n_u8(uint8_t(tap));
            a = vmlal_u8(a, vget_low_u8(pixels), weight);
            b = vmlal_u8(b, vget_high_u8(pixels), weight);
        }
        low = vreinterpretq_s16_u16(a);
        high = vreinterpretq_s16_u16(b);
    }
};

// Adds up products for 8 columns of 16-bit pixels, in 16 bits.
struct SumsOfShorts {
    static constexpr size_t size = 8, groups = 4;
    int16x8_t all = {};

    void add(int16x8_t pixels, int16_t tap) { all = vmlaq_n_s16(all, pixels, tap); }
};

// Adds up products for 8 columns, in 32 bits.
struct LongSums {
    static constexpr size_t size = 8, groups = 4;
    int32x4_t low = {}, high = {};

    void add(int16x8_t pixels, int16_t tap)
    {
        low = vmlal_n_s16(low, vget_low_s16(pixels), tap);
        high = vmlal_n_s16(high, vget_high_s16(pixels), tap);
    }
    void add(uint8x8_t pixels, int16_t tap) { add(vreinterpretq_s16_u16(vmovl_u8(pixels)), tap); }
};

// Adds up products for 16 columns of bytes, in 32 bits.
struct LongSumsTwice {
    static constexpr size_t size = 16, groups = 2;
    LongSums low, high;

    void add(uint8x16_t pixels, int16_t tap)
    {
        low.add(vget_low_u8(pixels), tap);
        high.add(vget_high_u8(pixels), tap);
    }
};

// Makes a "finish" for weighV<LongSumsTwice>() from one for weighV<LongSums>().
template <class Finish>
auto inHalves(Finish finish)
{
    return [=](const LongSumsTwice& sums) {
        const auto low = finish(sums.low), high = finish(sums.high);
        if constexpr (sizeof low == 8)
            return vcombine_u8(low, high);
        else
            return int16x8x2_t{{low, high}};
    };
}

inline int32x4x2_t asTheyAre(const LongSums& sums)
{
    return {{sums.low, sums.high}};
}

inline int16x8_t saturated(const LongSums& sums)
{
    return vcombine_s16(vqmovn_s32(sums.low), vqmovn_s32(sums.high));
}

// A "finish" for weighV(): divides sums by 2^shift, rounds halves up, and saturates to D. A negative shift
// multiplies instead. Products of more than 32 bits saturate here, while the portable variant keeps their low
// 32 bits.
template <class D>
struct ScaledTo {
    int left;

    explicit ScaledTo(int32_t shift) : left(-std::clamp(shift, -127, 127)) {}

    auto operator()(const LongSums& sums) const
    {
        const int32x4_t by = vdupq_n_s32(left);
        return narrowed(
            vcombine_s16(vqmovn_s32(vqrshlq_s32(sums.low, by)), vqmovn_s32(vqrshlq_s32(sums.high, by))));
    }
    auto operator()(const ShortSums& sums) const
    {
        const int16x8_t by = vdupq_n_s16(int16_t(left));
        const auto low = narrowed(vqrshlq_s16(sums.low, by)), high = narrowed(vqrshlq_s16(sums.high, by));
        if constexpr (sizeof(D) == 1)
            return vcombine_u8(low, high);
        else
            return int16x8x2_t{{low, high}};
    }

private:
    static auto narrowed(int16x8_t values)
    {
        if constexpr (sizeof(D) == 1)
            return vqmovun_s16(values);
        else
            return values;
    }
};

// A block of columns and the sums of products for it.
template <class Columns, class Sums>
struct Gathered {
    Columns columns;
    Sums sums = {};
};

// Sets to[x] to finish(sums) for n columns, as weigh() does: "sums" is an object of the class Sums, one of
// those above, and has added up taps(i)[j] * rows(i)[x + j]. Up to Sums::groups blocks of columns are added
// up together, so that they share the loading of each tap. "isCached" says that the rows were written just
// before.
template <class Sums, bool isCached = false, class D, class Rows, class Taps, class Finish>
void weighV(size_t n, D* to, Rows rows, size_t height, size_t width, Taps taps, Finish finish)
{
    const auto gather = [=](auto... groups) {
        for (size_t i = 0; i < height; ++i) {
            auto tap = taps(i);
            const auto* row = rows(i);
            for (size_t j = 0; j < width; ++j, ++row, ++tap)
                (groups.sums.add(groups.columns.load(row), *tap), ...);
        }
        (groups.columns.store(to, finish(groups.sums)), ...);
    };
    constexpr size_t size = Sums::size;
    using Group = Gathered<Columns<size>, Sums>;
    if (n < size)
        return inColumnEnds<size>(n, [=](auto ends) { gather(Gathered<decltype(ends), Sums>{ends}); });
    size_t x = 0;
    // Only the last row is prefetched: those above have been read for other results.
    constexpr size_t bytes = size * sizeof(*rows(0));
    if constexpr (Sums::groups == 4)
        for (; x + 4 * size <= n; x += 4 * size) {
            if constexpr (!isCached)
                prefetchAhead<4 * bytes>(rows(height - 1) + x);
            gather(Group{{x}}, Group{{x + size}}, Group{{x + 2 * size}}, Group{{x + 3 * size}});
        }
    // The second of two blocks may overlap the first one.
    for (; x + size < n; x += 2 * size) {
        if constexpr (!isCached)
            prefetchAhead<2 * bytes>(rows(height - 1) + x);
        gather(Group{{x}}, Group{{std::min(x + size, n - size)}});
    }
    if (x < n)
        gather(Group{{n - size}});
}

// Filters a line as if zeros stood before and after it: weighLine() in vectors, with the same parameters.
// whole() also calculates the windows that reach beyond the line, from a copy of the line's end with zeros
// after it. single() is called only for kernels of more than 32 taps.
template <class D, class Pixel, class Tap, class Whole, class Single>
void weighLineV(size_t width, D* to, const Pixel* line, const Tap* taps, size_t count, Whole whole,
                Single single)
{
    constexpr size_t mostTaps = 32, shortLine = 48, atOnce = 8;
    const size_t before = count / 2, after = count - 1 - before;
    if (count > mostTaps)
        return weighLine(width, to, line, taps, count, whole, single);
    // The line, or one of its ends, with zeros for the pixels beyond.
    Pixel padded[shortLine + mostTaps] = {};
    if (width <= shortLine) {
        std::copy_n(line, width, padded + before);
        return whole(width, to, padded);
    }
    const size_t left = std::max(before, atOnce), right = std::max(after, atOnce);
    std::copy_n(line, left + after, padded + before);
    whole(left, to, padded);
    whole(width - left - right, to + left, line + left - before);
    std::copy_n(line + width - right - before, before + right, padded);
    std::fill_n(padded + before + right, after, Pixel(0));
    whole(right, to + width - right, padded);
}

} // namespace nmb::filters
