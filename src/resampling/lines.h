// The loops that Interpolation (interpolate.h) asks for, in vectors, for lines of any type of number
#pragma once

#include "lanes/blocks.h"
#include "resampling/interpolate.h"
#include "resampling/pairs.h"
#include "resampling/windows.h"

#include <algorithm>

namespace nmb::resampling {

// Numbers is a class that holds eight neighbouring elements of a line, which is a source row interpolated to
// the width of the result. It has
//
//     Numbers(from), store(to)                       read and write eight elements
//     mix(near weight, far weight)                   returns a function that interpolates between eight
//                                                    elements of two lines and returns eight pixels
//     Weights                                        a class that holds the weights of eight columns:
//                                                    weights(near pixels, far pixels) interpolates between
//                                                    columns, set() returns false for weights that don't fit
//     holdsAll                                       whether set() returns true for all weights
//     Numbers(near pixels, far pixels, weights...)   interpolates between columns with any weights
//     blocksOfRows                                   1 or 2: for how many source rows two blocks of eight fit
//                                                    into the vector registers
//     mixesLines                                     whether the vector registers have room to interpolate
//                                                    between a source row and a stored line in one pass
template <class Numbers>
class VectorLines {
public:
    using Weight = typename Numbers::Weight;
    using Line = typename Numbers::Line;
    static constexpr bool mixesLines = Numbers::mixesLines;
    // The memory for tables holds a Window and Numbers::Weights for each block of eight columns.
    using Table = uint8_t;
    static Size tables(uint32_t width)
    {
        return Size(Windows::count(width)) * Size(sizeof(Window) + sizeof(Weights));
    }

    VectorLines(const Axis<Weight>& columns, uint32_t srcWidth, uint8_t* memory)
        : count_(Windows::count(columns.size)), firstHeld_(count_)
    {
        const uint32_t n = columns.size;
        Window* const windows = reinterpret_cast<Window*>(memory);
        weights_ = reinterpret_cast<Weights*>(windows + count_);
        windows_ = Windows(windows, n, srcWidth, 1, columns.at);
        for (uint32_t i = count_; i--; firstHeld_ = i) {
            const uint32_t x = Windows::first(n, i);
            if (!weights_[i].set(columns.near + x, columns.far + x, windows_ ? windows[i].places : nullptr))
                break;
        }
    }

    void along(const Axis<Weight>& columns, const uint8_t* row, Line* line) const
    {
        const uint8_t single[] = {*row, *row};
        eachEight(
            columns, [](size_t, const Numbers& numbers) { return numbers; },
            [=](size_t x, const Numbers& numbers) { numbers.store(line + inLine(x)); },
            columns.next ? row : single);
    }

    // Not inlined, so that the compiler keeps more of the loop in registers.
    [[gnu::noinline]] void between(const Line* near, const Line* far, Weight nearWeight, Weight farWeight,
                                   uint8_t* to, size_t n) const
    {
        const auto mix = Numbers::mix(nearWeight, farWeight);
        const auto eight = [=](size_t x) { return mix(Numbers(near + x), Numbers(far + x)); };
        const size_t last = n - 8;
        size_t x = 0;
        for (; x < last; x += 16) {
            const uint8x8_t left = eight(x), right = eight(x + 8);
            vst1_u8(to + x, left);
            vst1_u8(to + std::min(x + 8, last), right);
        }
        if (x < n)
            vst1_u8(to + last, eight(x));
    }

    bool together(const Axis<Weight>& columns, const Line* near, const uint8_t* nearRow,
                  const uint8_t* farRow, Line* far, Weight nearWeight, Weight farWeight, uint8_t* to) const
    {
        if (!columns.next)
            return false;
        const auto write = [=](size_t x, const Mixed& mixed) {
            mixed.far.store(far + inLine(x));
            vst1_u8(to + x, mixed.pixels);
        };
        const auto mix = Numbers::mix(nearWeight, farWeight);
        if (near)
            eachEight(
                columns,
                [=](size_t x, const Numbers& far) {
                    return Mixed{far, mix(Numbers(near + inLine(x)), far)};
                },
                write, farRow);
        else
            eachEight(
                columns,
                [=](size_t, const Numbers& near, const Numbers& far) {
                    return Mixed{far, mix(near, far)};
                },
                write, nearRow, farRow);
        return true;
    }

private:
    using Weights = typename Numbers::Weights;

    struct Mixed {
        Numbers far;
        uint8x8_t pixels;
    };

    // The place in a line of the block of eight columns that begins with column x. In the result the last two
    // blocks may overlap, in a line they don't: so Numbers may store its elements in any order.
    static size_t inLine(size_t x) { return (x + 7) / 8 * 8; }

    // For each block of eight columns, which begins with column x: interpolates each of the source rows to
    // eight elements, one Numbers for each row, and calls write(x, read(x, numbers...)). Rows must have at
    // least two pixels.
    template <class Read, class Write, class... Row>
    void eachEight(const Axis<Weight>& columns, Read read, Write write, const Row*... rows) const
    {
        // held() interpolates with weights_[i], any() also with weights that don't fit there. i is the index
        // of a block, and x its first column.
        const auto held = [weights = weights_](size_t i, size_t, uint8x8_t a, uint8x8_t b) {
            return weights[i](a, b);
        };
        const auto any = [&] {
            if constexpr (Numbers::holdsAll)
                return held;
            else
                return [near = columns.near, far = columns.far](size_t, size_t x, uint8x8_t a, uint8x8_t b) {
                    return Numbers(a, b, near + x, far + x);
                };
        }();
        if (!windows_) {
            const auto gathered = [=, at = columns.at](size_t x, const uint8_t* row) {
                const Pairs pairs(row, at + x);
                return any(inLine(x) / 8, x, pairs.first, pairs.second);
            };
            coverBlocks<8>(0, columns.size, [=](size_t x) { write(x, read(x, gathered(x, rows)...)); });
            return;
        }
        const auto each = [&](uint32_t begin, uint32_t end, const auto& numbers) {
            windows_.template each<Numbers::blocksOfRows>(
                begin, end,
                [=](size_t i, size_t x, uint8x8_t places, const auto&... stretches) {
                    const uint8x8_t next = vadd_u8(places, vdup_n_u8(1));
                    return read(x, numbers(i, x, stretches.pick(places), stretches.pick(next))...);
                },
                write, rows...);
        };
        if constexpr (!Numbers::holdsAll)
            each(0, firstHeld_, any);
        if (firstHeld_ < count_)
            each(firstHeld_, count_, held);
    }

    Windows windows_;
    Weights* weights_;
    uint32_t count_;     // number of blocks of eight columns
    uint32_t firstHeld_; // from this block on, all weights fit weights_
};

} // namespace nmb::resampling
