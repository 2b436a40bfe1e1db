// The loops that Interpolation (interpolate.h) asks for, in vectors, for lines of any type of number
#pragma once

#include "lanes/blocks.h"
#include "resampling/columns.h"
#include "resampling/interpolate.h"
#include "resampling/pairs.h"
#include "resampling/windows.h"

#include <algorithm>
#include <type_traits>

namespace nmb::resampling {

// Numbers is a class that holds eight neighbouring elements of a line, which is a source row interpolated to
// the width of the result. It has
//
//     Numbers(from), store(to)                       read and write a line
//     Numbers(near pixels, far pixels, weights...)   interpolates between columns
//     withMix(near weight, far weight, run)          calls run(mix): mix(near, far) interpolates between two
//                                                    lines and returns eight pixels
//     single(near pixel, far pixel, weights...)      interpolates one element between columns
//     blocksOfRows                                   1 or 2: for how many source rows two blocks of eight fit
//                                                    into the vector registers
//     mixesLines                                     whether there is room to mix with a stored line, too
//     Exact                                          a class that interpolates between columns faster, with
//                                                    weights for which its set() returns true
template <class Numbers>
class VectorLines {
public:
    using Weight = typename Numbers::Weight;
    using Line = typename Numbers::Line;
    using Exact = typename Numbers::Exact;
    static constexpr bool mixesLines = Numbers::mixesLines;
    // The memory for tables holds a Window and an Exact for each block of eight columns.
    using Table = uint8_t;
    static Size tables(uint32_t width)
    {
        return Size(Windows::count(width)) * Size(sizeof(Window) + sizeof(Exact));
    }

    VectorLines(const Axis<Weight>& columns, uint32_t srcWidth, uint8_t* memory)
    {
        const uint32_t n = columns.size, count = Windows::count(n);
        Window* const windows = reinterpret_cast<Window*>(memory);
        exact_ = reinterpret_cast<Exact*>(windows + count);
        windows_ = Windows(windows, n, srcWidth, 1, columns.at);
        firstExact_ = count;
        for (uint32_t i = count; windows_ && i--; firstExact_ = i) {
            const uint32_t x = Windows::first(n, i);
            if (!exact_[i].set(columns.near + x, columns.far + x, windows[i].places))
                break;
        }
    }

    void along(const Axis<Weight>& columns, const uint8_t* row, Line* line) const
    {
        const bool isDone = eachEight(
            columns, [](size_t, Numbers numbers) { return numbers; },
            [=](size_t x, const Numbers& numbers) { numbers.store(line + x); }, row);
        for (size_t x = 0; !isDone && x < columns.size; ++x) {
            const uint8_t* at = row + columns.at[x];
            line[x] = Numbers::single(at[0], at[columns.next], columns.near[x], columns.far[x]);
        }
    }

    void between(const Line* near, const Line* far, Weight nearWeight, Weight farWeight, uint8_t* to,
                 size_t n) const
    {
        Numbers::withMix(nearWeight, farWeight, [=](const auto& mix) {
            // Reads eight elements of both lines, also where fewer are left: the lines have room for them.
            const auto eight = [=](size_t x) { return mix(Numbers(near + x), Numbers(far + x)); };
            const auto two = [=](size_t x) {
                const uint8x8_t left = eight(x), right = eight(x + 8);
                vst1q_u8(to + x, vcombine_u8(left, right));
            };
            if (!coverColumns(
                    n, [=](size_t x) { vst1_u8(to + x, eight(x)); }, two)) {
                uint8_t few[8];
                vst1_u8(few, eight(0));
                std::copy_n(few, n, to);
            }
        });
    }

    bool together(const Axis<Weight>& columns, const Line* near, const uint8_t* nearRow,
                  const uint8_t* farRow, Line* far, Weight nearWeight, Weight farWeight, uint8_t* to) const
    {
        const auto write = [=](size_t x, const Mixed& mixed) {
            mixed.far.store(far + x);
            vst1_u8(to + x, mixed.pixels);
        };
        bool isDone = false;
        Numbers::withMix(nearWeight, farWeight, [&](const auto& mix) {
            if (near)
                isDone = eachEight(
                    columns,
                    [=](size_t x, const Numbers& far) {
                        return Mixed{far, mix(Numbers(near + x), far)};
                    },
                    write, farRow);
            else
                isDone = eachEight(
                    columns,
                    [=](size_t, const Numbers& near, const Numbers& far) {
                        return Mixed{far, mix(near, far)};
                    },
                    write, nearRow, farRow);
        });
        return isDone;
    }

private:
    struct Mixed {
        Numbers far;
        uint8x8_t pixels;
    };

    // For each block of eight columns, of which x is the first: interpolates along each source row, which
    // gives one Numbers for each, and calls write(x, read(x, these Numbers...)). Returns false for rows that
    // are too short.
    template <class Read, class Write, class... Row>
    bool eachEight(const Axis<Weight>& columns, Read read, Write write, const Row*... rows) const
    {
        const uint32_t* const at = columns.at;
        const Weight *const near = columns.near, *const far = columns.far;
        if (windows_) {
            const auto each = [&](uint32_t begin, uint32_t end, const auto& numbers) {
                windows_.template each<Numbers::blocksOfRows>(
                    begin, end,
                    [=](size_t i, size_t x, uint8x8_t places, const auto&... stretches) {
                        const uint8x8_t next = vadd_u8(places, vdup_n_u8(1));
                        return read(x, numbers(i, x, stretches.pick(places), stretches.pick(next))...);
                    },
                    write, rows...);
            };
            each(0, firstExact_, [=](size_t, size_t x, uint8x8_t a, uint8x8_t b) {
                return Numbers(a, b, near + x, far + x);
            });
            if constexpr (std::is_invocable_v<Exact, uint8x8_t, uint8x8_t>)
                if (const uint32_t count = Windows::count(columns.size); firstExact_ < count)
                    each(firstExact_, count, [exact = exact_](size_t i, size_t, uint8x8_t a, uint8x8_t b) {
                        return exact[i](a, b);
                    });
            return true;
        }
        const auto gathered = [=](size_t x, const uint8_t* row) {
            const Pairs pairs(row, at + x);
            return Numbers(pairs.first, pairs.second, near + x, far + x);
        };
        return columns.next &&
               coverBlocks<8>(0, columns.size, [=](size_t x) { write(x, read(x, gathered(x, rows)...)); });
    }

    Windows windows_;
    Exact* exact_;
    uint32_t firstExact_; // the block from which on Exact serves all blocks
};

} // namespace nmb::resampling
