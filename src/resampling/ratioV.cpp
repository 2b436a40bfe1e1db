#include "resampling/ratio.h"

#include "lanes/fetch.h"
#include "lanes/neon.h"

#include <algorithm>
#include <array>
#include <type_traits>

namespace nmb::resampling {

namespace {

// Eight neighbouring groups of Size columns: columns[i] has column i of each group. ColumnGroups of a single
// column can also have the column behind it.
template <size_t Size, bool HasNext = false>
struct ColumnGroups {
    uint8x8_t columns[Size + HasNext];

    explicit ColumnGroups(const uint8_t* from)
    {
        if constexpr (Size == 1) {
            for (size_t i = 0; i <= HasNext; ++i)
                columns[i] = vld1_u8(from + i);
        } else if constexpr (Size == 2) {
            set(vld2_u8(from));
        } else {
            static_assert(Size == 4);
            set(vld4_u8(from));
        }
    }

private:
    template <class Registers>
    void set(const Registers& registers)
    {
        std::copy_n(registers.val, Size, columns);
    }
};

// Divides the source into groups of Size columns and copies those at Places out of each group: Pattern<4, 2>
// scales by 1/4.
template <size_t Size, size_t... Places>
struct Pattern {
    static constexpr size_t size = Size, copies = sizeof...(Places), places[] = {Places...};

    // Copies from n groups of columns, at least 8, and from "height" groups of rows. Rows::copies rows are
    // copied from group y: rows(y, i) returns the source of the i-th one, which is written Rows::times times.
    // correct(block, columns, x) may change the pixels that are copied from the groups x to x + 7.
    template <class Rows, class Correct>
    static void scale(Rows rows, Plane<uint8_t> dst, size_t n, size_t height, Correct correct)
    {
        if (n > 128) {
            for (size_t y = 0; y < height; ++y)
#pragma clang loop unroll(full)
                for (size_t i = 0; i < Rows::copies; ++i) {
                    const uint8_t* const from = rows(y, i);
                    uint8_t* const to = dst.row(Rows::times * (Rows::copies * y + i));
                    eachStrip(n, [=]<size_t Blocks>(std::integral_constant<size_t, Blocks>, size_t x) {
                        fetchAhead<8 * Size * Blocks>(from + Size * x);
                        copy<Blocks, Rows::times>(from + Size * x, to + copies * x, dst.stride, x, correct);
                    });
                }
            return;
        }
        // Narrow images are scaled in vertical strips: the loop over short rows would take longer than
        // copying.
#pragma clang loop unroll(full)
        for (size_t i = 0; i < Rows::copies; ++i)
            eachStrip(n, [=]<size_t Blocks>(std::integral_constant<size_t, Blocks>, size_t x) {
                for (size_t y = 0; y < height; ++y)
                    copy<Blocks, Rows::times>(rows(y, i) + Size * x,
                                              dst.row(Rows::times * (Rows::copies * y + i)) + copies * x,
                                              dst.stride, x, correct);
            });
    }

private:
    // Calls strip(blocks, x) for strips of 8 * blocks groups, from group x on, that together cover n groups.
    // The last strip may overlap the one before it.
    template <class Strip>
    static void eachStrip(size_t n, const Strip& strip)
    {
        // As many blocks as fit the registers: they are all loaded before the first is stored.
        constexpr size_t most = copies == 1 ? 4 : 2;
        const size_t whole = n - n % (8 * most);
        for (size_t x = 0; x < whole; x += 8 * most)
            strip(std::integral_constant<size_t, most>(), x);
        for (size_t x = whole; x < n; x += 8)
            strip(std::integral_constant<size_t, 1>(), std::min(x, n - 8));
    }

    // Copies pixels of 8 * Blocks groups to each of "Times" rows, "stride" bytes apart.
    template <size_t Blocks, size_t Times, class Correct>
    static void copy(const uint8_t* from, uint8_t* to, size_t stride, size_t x, Correct correct)
    {
        constexpr bool hasNext = std::max({Places...}) == Size;
        uint8x8_t blocks[Blocks][copies];
        for (size_t i = 0; i < Blocks; ++i) {
            const ColumnGroups<Size, hasNext> groups(from + 8 * Size * i);
            for (size_t j = 0; j < copies; ++j)
                blocks[i][j] = groups.columns[places[j]];
            correct(blocks[i], groups.columns, x + 8 * i);
        }
        for (size_t time = 0; time < Times; ++time, to += stride)
            for (size_t i = 0; i < Blocks; ++i)
                store(to + 8 * copies * i, blocks[i]);
    }

    static void store(uint8_t* to, const uint8x8_t (&block)[copies])
    {
        if constexpr (copies == 1) {
            vst1_u8(to, block[0]);
        } else {
            const uint8x8x2_t both = {{block[0], block[1]}};
            vst2_u8(to, both);
        }
    }
};

// A correct() for Pattern::scale() that changes nothing
constexpr auto keep = [](auto&, const auto&, size_t) {};

// Rows for Pattern::scale(), copied by the pattern P like the columns. isAbove(y, i) says whether the row at
// places[i] of group y is replaced by the row above it.
template <class P, class IsAbove>
struct PatternRows {
    static constexpr size_t copies = P::copies, times = 1;

    Plane<const uint8_t> src;
    IsAbove isAbove;

    const uint8_t* operator()(size_t y, size_t i) const
    {
        return src.row(P::size * y + P::places[i]) - (isAbove(y, i) ? src.stride : 0);
    }
};

// Rows for Pattern::scale(): each source row twice
struct DoubledRows {
    static constexpr size_t copies = 1, times = 2;

    Plane<const uint8_t> src;

    const uint8_t* operator()(size_t y, size_t) const { return src.row(y); }
};

// ---- nmbScaleu8

// Scales by a ratio whose positions floats hold exactly.
template <class P>
void scaleExact(Plane<const uint8_t> src, Plane<uint8_t> dst, uint32_t width, uint32_t height)
{
    const auto isAbove = [](size_t, size_t) { return false; };
    P::scale(PatternRows<P, decltype(isAbove)>{src, isAbove}, dst, width / P::copies, height / P::copies,
             keep);
}

// ---- nmbScaleDownNNu8

// Late is the pattern without early columns (see StepRatio), Early the one with them. Its groups begin one
// column further left: else the first place of each would lie in the group before it.
template <class Late, class Early, class Rows>
void scaleSteps(Rows rows, Plane<uint8_t> dst, uint32_t width, uint32_t height, bool hasEarlyColumns)
{
    constexpr size_t size = Late::size, copies = Late::copies;
    const size_t n = width / copies, down = height / Rows::copies;
    if (!hasEarlyColumns)
        return Late::scale(rows, dst, n, down, keep);
    // A row's first pixel has no left neighbour and is copied itself. So the first eight groups are copied by
    // Late, and only the first column of each is replaced by its left neighbour.
    Late::scale(rows, dst, 8, down, [](auto& block, const auto& columns, size_t) {
        block[0] = vext_u8(vdup_lane_u8(columns[0], 0), columns[size - 1], 7);
    });
    if (n == 8)
        return;
    const size_t begin = std::min<size_t>(8, n - 8);
    rows.src.data += begin * size - 1;
    Early::scale(rows, {dst.data + begin * copies, dst.stride}, n - begin, down, keep);
}

template <class Late, class Early = Late>
constexpr StepRatio ratioOf = {Late::size, Late::copies,
                               [](Plane<const uint8_t> src, Plane<uint8_t> dst, uint32_t width,
                                  uint32_t height, bool hasEarlyColumns, bool hasEarlyRows) {
                                   const size_t firstEarly = hasEarlyRows ? 1 : SIZE_MAX;
                                   const auto isAbove = [=](size_t y, size_t i) {
                                       return !i && y >= firstEarly;
                                   };
                                   scaleSteps<Late, Early>(PatternRows<Late, decltype(isAbove)>{src, isAbove},
                                                           dst, width, height, hasEarlyColumns);
                               }};

constexpr StepRatio ratios[] = {
    ratioOf<Pattern<2, 0>>,
    ratioOf<Pattern<4, 0>>,
    ratioOf<Pattern<1, 0, 0>, Pattern<1, 0, 1>>,
};

} // namespace

bool scaleCentresByRatio(Plane<const uint8_t> src, uint32_t srcWidth, uint32_t srcHeight, Plane<uint8_t> dst,
                         uint32_t dstWidth, uint32_t dstHeight)
{
    // For larger sizes, the products below may not fit, nor a float hold all positions exactly.
    if ((srcWidth | srcHeight | dstWidth | dstHeight) >> 21)
        return false;
    const auto is = [=](uint32_t from, uint32_t to) {
        return srcWidth * to == dstWidth * from && srcHeight * to == dstHeight * from && dstWidth >= 8 * to;
    };
    if (is(2, 1))
        scaleExact<Pattern<2, 1>>(src, dst, dstWidth, dstHeight);
    else if (is(4, 1))
        scaleExact<Pattern<4, 2>>(src, dst, dstWidth, dstHeight);
    else if (is(1, 2))
        Pattern<1, 0, 0>::scale(DoubledRows{src}, dst, srcWidth, srcHeight, keep);
    else
        return false;
    return true;
}

const StepRatio* StepRatio::find(uint32_t srcWidth, uint32_t dstWidth)
{
    for (const StepRatio& ratio : ratios)
        if (ratio.is(srcWidth, dstWidth))
            return dstWidth >= 8 * ratio.dst ? &ratio : nullptr;
    return nullptr;
}

} // namespace nmb::resampling
