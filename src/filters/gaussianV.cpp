#include "filters/gaussian.h"

#include "filters/functions.h"
#include "lanes/columns.h"

#include <algorithm>

using namespace nmb::filters;

namespace {

// The sums for a vector of pixels. They are wider than the pixels and fill two vectors.
template <class V>
struct Halves {
    V low, high;

    friend Halves operator+(Halves a, Halves b) { return {a.low + b.low, a.high + b.high}; }
};

// The number of rows in a tile. For each tile, Taps - 1 rows around it are read as well: a ninth of all rows
// read.
template <size_t Taps>
constexpr size_t tileHeight = 8 * (Taps - 1);

// Smooths down the columns: calls store(i, sum) with the weighted sum of the rows i to i + Taps - 1, for i
// from 0 to n - 1. sums(i) returns row i, already summed up along the row. isAhead says that a row is
// summed up before the result above it is stored: an in-order processor then needn't wait for either, but it
// takes more registers.
template <size_t Taps, bool isAhead = false, class Sums, class Store>
void goDown(size_t n, Sums sums, Store store)
{
    BinomialSum<Taps - 1, decltype(sums(0))> column;
    for (size_t i = 0; i < Taps - 1; ++i)
        column.next(sums(i));
    // How often the loops are unrolled: more copies wouldn't fit the registers.
    constexpr int together = Taps > 5 ? 4 : 2;
    if constexpr (isAhead) {
        auto row = sums(Taps - 1);
#pragma clang loop unroll_count(together)
        for (size_t i = 1; i < n; ++i) {
            const auto next = sums(i + Taps - 1);
            store(i - 1, column.next(row));
            row = next;
        }
        store(n - 1, column.next(row));
    } else {
#pragma clang loop unroll_count(together)
        for (size_t i = 0; i < n; ++i)
            store(i, column.next(sums(i + Taps - 1)));
    }
}

// The function down() that smooth() needs, for filters whose running sums for all columns of a vector fit the
// registers.
template <size_t Taps, bool isAhead = false>
constexpr auto allDown = [](size_t n, auto sums, auto finish, auto store) {
    goDown<Taps, isAhead>(n, sums, [&](size_t i, auto sum) { store(i, finish(i, sum)); });
};

// ---- Margins: the pixels whose window reaches outside the image. Pixels outside count as zeros, so that the
// sums are those of the pixels inside.

// In the upper and the lower margin, a sum is divided by the weights of the window's columns, 2^(Taps - 1)
// together, and then by those of its rows that lie inside the image. The second division multiplies by the
// reciprocal, in units of 1/2^rowShift. It is rounded up, and all quotients are exact.
template <size_t Taps>
constexpr int rowShift = Taps > 5 ? 28 : 15;

template <size_t Taps>
uint8x16_t divided(Halves<uint16x8_t> sums, uint32_t inverse)
{
    const auto half = [=](uint16x8_t sum) {
        const int16x8_t rest = vreinterpretq_s16_u16(vshrq_n_u16(sum, Taps - 1));
        return vmovn_u16(vreinterpretq_u16_s16(vqdmulhq_n_s16(rest, int16_t(inverse))));
    };
    return vcombine_u8(half(sums.low), half(sums.high));
}

// For the 11x11 filter, whose down() takes the upper byte of each result: returns the quotients times 256.
template <size_t Taps>
uint16x4_t divided(uint32x4_t sums, uint32_t inverse)
{
    constexpr int shift = rowShift<Taps>;
    const uint32x4_t rest = vshrq_n_u32(sums, Taps - 1);
    const uint32x2_t factor = vdup_n_u32(inverse);
    const uint32x4_t pixels = vcombine_u32(vshrn_n_u64(vmull_u32(vget_low_u32(rest), factor), shift),
                                           vshrn_n_u64(vmull_u32(vget_high_u32(rest), factor), shift));
    return vmovn_u32(vshlq_n_u32(pixels, 8));
}

// Sets the upper and the lower margin without the corners. sumsOf(columns, y) returns the weighted sums along
// row y for a block of columns; smooth() explains down().
template <size_t Taps, size_t Size, class Sums, class Down>
void smoothOutermostRows(uint32_t width, uint32_t height, Plane<uint8_t> dst, Sums sumsOf, Down down)
{
    constexpr size_t reach = Taps / 2;
    for (const size_t top : {size_t(0), height - reach}) {
        std::array<uint32_t, reach> inverses;
        for (size_t i = 0; i < reach; ++i)
            inverses[i] = (1u << rowShift<Taps>) / TapsInside<Taps>(top + i, height).sum + 1;
        inColumns<Size>(width - 2 * reach, [=](auto columns) {
            const auto sums = [=](size_t i) {
                const size_t y = top + i - reach;
                return y < height ? sumsOf(columns, y) : decltype(sumsOf(columns, y)){};
            };
            down(
                reach, sums, [=](size_t i, auto sum) { return divided<Taps>(sum, inverses[i]); },
                [=](size_t i, auto pixels) { columns.store(dst.row(top + i) + reach, pixels); });
        });
    }
}

// Sets the left and the right margin with the corners. smooth() explains across().
template <size_t Taps, size_t Size, class Across>
void smoothOutermostColumns(uint32_t width, uint32_t height, Plane<const uint8_t> src, Plane<uint8_t> dst,
                            Across across)
{
    using Division = Division<Taps, uint8_t>;
    constexpr size_t reach = Taps / 2;
    for (const size_t left : {size_t(0), width - reach}) {
        const size_t begin = std::max(left, reach) - reach, end = std::min<size_t>(left + 2 * reach, width);
        const auto sumsOf = [=](size_t i) {
            uint8_t padded[Size + 2 * reach] = {};
            const size_t y = i - reach;
            if (y < height)
                std::copy(src.row(y) + begin, src.row(y) + end, padded + (begin + reach - left));
            return across([&](size_t j) { return load<Size>(padded + j); });
        };
        using Inverses = std::array<typename Division::Inverse, reach>;
        const auto inversesFor = [=](uint32_t rows) {
            Inverses inverses;
            for (size_t i = 0; i < reach; ++i)
                inverses[i] = Division::inverse(rows * TapsInside<Taps>(left + i, width).sum);
            return inverses;
        };
        const Inverses inside = inversesFor(1 << (Taps - 1));
        goDown<Taps>(height, sumsOf, [=](size_t y, auto sums) {
            const bool isInside = y >= reach && y + reach < height;
            const Inverses inverses = isInside ? inside : inversesFor(TapsInside<Taps>(y, height).sum);
            std::conditional_t<(Taps > 5), uint32_t, uint16_t> each[Size];
            static_assert(sizeof each == sizeof sums);
            memcpy(each, &sums, sizeof each);
            for (size_t i = 0; i < reach; ++i)
                dst.row(y)[left + i] = uint8_t(Division::quotient(each[i], inverses[i]));
        });
    }
}

// ---- Filters

// Smooths an image. The filters pass three functions:
//
//     across(load)                   returns the weighted sums along a row for a block of columns; load(j)
//                                    returns the pixels under column j of the windows
//     down(n, sums, finish, store)   makes n rows of results: adds up what sums(i) returns for row i, divides
//                                    by finish(i, sum), and writes with store(i, pixels)
//     finish(i, sum)                 divides the sum of a whole window by the sum of its weights
template <size_t Taps, size_t Size, class T, class Across, class Down, class Finish>
void smooth(const T* source, uint32_t width, uint32_t height, uint32_t srcStride, T* result,
            uint32_t dstStride, int32_t blurBorder, Across across, Down down, Finish finish)
{
    constexpr size_t reach = Taps / 2, margins = 2 * reach;
    const Plane src(source, srcStride);
    const Plane dst(result, dstStride);
    const auto sumsOf = [&](auto columns, size_t y) {
        return across([&, row = src.row(y)](size_t j) { return columns.load(row + j); });
    };
    const bool hasInterior = width > margins && height > margins;
    if (hasInterior)
        inTiles<Size, tileHeight<Taps>>(
            width - margins, 0, height - margins, [&](auto columns, size_t y, size_t end) {
                down(
                    end - y, [&](size_t i) { return sumsOf(columns, y + i); }, finish,
                    [=](size_t i, auto pixels) { columns.store(dst.row(y + i + reach) + reach, pixels); });
            });
    if (blurBorder != 1)
        return;
    if constexpr (sizeof(T) == 1) {
        if (hasInterior) {
            smoothOutermostRows<Taps, Size>(width, height, dst, sumsOf, down);
            if constexpr (Taps > 3)
                smoothOutermostColumns<Taps, Size>(width, height, src, dst, across);
            else // one column on each side is too few for vectors
                for (const size_t x : {0u, width - 1})
                    smoothLine<Taps, false>(x, 0, height, width, height, src, dst);
            return;
        }
    }
    smoothMargins<Taps>(width, height, src, dst);
}

} // namespace

void nmbFilterGaussian3x3u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride, int32_t blurBorder)
{
    const auto across = [=](auto load) {
        const uint8x16_t a = load(0), b = load(1), c = load(2);
        uint16x8_t low = vaddl_u8(vget_low_u8(a), vget_low_u8(c)),
                   high = vaddl_u8(vget_high_u8(a), vget_high_u8(c));
        computeFirst(low, high);
        return Halves<uint16x8_t>{vmlal_u8(low, vget_low_u8(b), vdup_n_u8(2)),
                                  vmlal_u8(high, vget_high_u8(b), vdup_n_u8(2))};
    };
    const auto finish = [](size_t, Halves<uint16x8_t> sums) {
        return vcombine_u8(vshrn_n_u16(sums.low, 4), vshrn_n_u16(sums.high, 4));
    };
    if (srcWidth > 1)
        smooth<3, 16>(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder, across,
                      allDown<3, true>, finish);
}

void nmbFilterGaussian5x5u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             uint8_t* dst, uint32_t dstStride, int32_t blurBorder)
{
    const auto half = [](uint8x8_t a, uint8x8_t b, uint8x8_t c, uint8x8_t d, uint8x8_t e) {
        uint16x8_t sum = vaddl_u8(a, e), inner = vaddl_u8(b, d);
        computeFirst(sum, inner);
        return vaddq_u16(vmlal_u8(sum, c, vdup_n_u8(6)), vshlq_n_u16(inner, 2));
    };
    const auto across = [=](auto load) {
        const uint8x16_t a = load(0), b = load(1), c = load(2), d = load(3), e = load(4);
        Halves<uint16x8_t> sums = {
            half(vget_low_u8(a), vget_low_u8(b), vget_low_u8(c), vget_low_u8(d), vget_low_u8(e)),
            half(vget_high_u8(a), vget_high_u8(b), vget_high_u8(c), vget_high_u8(d), vget_high_u8(e))};
        computeFirst(sums.low, sums.high);
        return sums;
    };
    const auto finish = [](size_t, Halves<uint16x8_t> sums) {
        return vcombine_u8(vshrn_n_u16(sums.low, 8), vshrn_n_u16(sums.high, 8));
    };
    smooth<5, 16>(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder, across, allDown<5>,
                  finish);
}

void nmbFilterGaussian5x5s16V(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              int16_t* dst, uint32_t dstStride, int32_t blurBorder)
{
    const auto half = [](int16x4_t a, int16x4_t b, int16x4_t c, int16x4_t d, int16x4_t e) {
        int32x4_t outer = vaddl_s16(a, e), inner = vaddl_s16(b, d);
        computeFirst(outer, inner);
        return vaddq_s32(vmlal_n_s16(outer, c, 6), vshlq_n_s32(inner, 2));
    };
    const auto across = [=](auto load) {
        const int16x8_t a = load(0), b = load(1), c = load(2), d = load(3), e = load(4);
        Halves<int32x4_t> sums = {
            half(vget_low_s16(a), vget_low_s16(b), vget_low_s16(c), vget_low_s16(d), vget_low_s16(e)),
            half(vget_high_s16(a), vget_high_s16(b), vget_high_s16(c), vget_high_s16(d), vget_high_s16(e))};
        computeFirst(sums.low, sums.high);
        return sums;
    };
    const auto finish = [](size_t, Halves<int32x4_t> sums) {
        return vcombine_s16(vshrn_n_s32(sums.low, 8), vshrn_n_s32(sums.high, 8));
    };
    smooth<5, 8>(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder, across, allDown<5>, finish);
}

void nmbFilterGaussian5x5s32V(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              int32_t* dst, uint32_t dstStride, int32_t blurBorder)
{
    // Sums of 32-bit pixels can overflow. They are unsigned, so that they wrap.
    const auto across = [](auto load) {
        const auto in = [&](size_t j) { return vreinterpretq_u32_s32(load(j)); };
        const uint32x4_t b = in(1), c = in(2), d = in(3);
        const uint32x4_t outer = vaddq_u32(vaddq_u32(in(0), in(4)), vshlq_n_u32(c, 1));
        return vaddq_u32(outer, vshlq_n_u32(vaddq_u32(vaddq_u32(b, d), c), 2));
    };
    const auto finish = [](size_t, uint32x4_t sums) { return vshrq_n_s32(vreinterpretq_s32_u32(sums), 8); };
    smooth<5, 4>(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder, across, allDown<5, true>,
                 finish);
}

void nmbFilterGaussian11x11u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               uint8_t* dst, uint32_t dstStride, int32_t blurBorder)
{
    // Each binomial weight is split into small + 4 * large, such as 45 = 1 + 4 * 11. Sums with either part of
    // the weights fit 16 bits, sums with the whole weights don't.
    const auto across = [](auto load) {
        const auto pair = [&](size_t j) { return vaddl_u8(load(j), load(10 - j)); };
        const uint16x8_t b = pair(1), c = pair(2), e = pair(4);
        const uint16x8_t small = vaddq_u16(vaddq_u16(pair(0), c), vshlq_n_u16(vaddq_u16(b, e), 1));
        uint16x8_t large = vmlaq_n_u16(vshlq_n_u16(b, 1), c, 11);
        large = vmlaq_n_u16(vmlaq_n_u16(large, pair(3), 30), e, 52);
        large = vmlal_u8(large, load(5), vdup_n_u8(63));
        return Halves<uint32x4_t>{vaddw_u16(vshll_n_u16(vget_low_u16(large), 2), vget_low_u16(small)),
                                  vaddw_u16(vshll_n_u16(vget_high_u16(large), 2), vget_high_u16(small))};
    };
    // goDown() keeps ten rows of sums. For all eight columns they would need more registers than there are,
    // so it goes down the left four columns first, and then down the right ones.
    const auto down = [](size_t n, auto sums, auto finish, auto store) {
        uint32x4_t low[tileHeight<11> + 10], high[tileHeight<11> + 10];
        for (size_t i = 0; i < n + 10; ++i) {
            const Halves<uint32x4_t> both = sums(i);
            low[i] = both.low;
            high[i] = both.high;
        }
        uint16x4_t left[tileHeight<11>];
        goDown<11>(
            n, [&](size_t i) { return low[i]; }, [&](size_t i, uint32x4_t sum) { left[i] = finish(i, sum); });
        goDown<11>(
            n, [&](size_t i) { return high[i]; },
            [&](size_t i, uint32x4_t sum) {
                store(i, vshrn_n_u16(vcombine_u16(left[i], finish(i, sum)), 8));
            });
    };
    const auto finish = [](size_t, uint32x4_t sum) { return vshrn_n_u32(sum, 12); };
    smooth<11, 8>(src, srcWidth, srcHeight, srcStride, dst, dstStride, blurBorder, across, down, finish);
}
