// The loops that Interpolation (interpolate.h) asks for, in vectors, for lines of any type of number
#pragma once

#include "lanes/blocks.h"
#include "resampling/columns.h"
#include "resampling/interpolate.h"
#include "resampling/pairs.h"
#include "resampling/windows.h"

#include <algorithm>

namespace nmb::resampling {

// Numbers is a class that holds eight neighbouring elements of a line, which is a source row interpolated to
// the width of the result. It has
//
//     Numbers(from), store(to)                       read and write a line
//     Numbers(near pixels, far pixels, weights...)   interpolates between columns
//     withMix(near weight, far weight, run)          calls run(mix): mix(near, far) interpolates between two
//                                                    lines and returns eight pixels
//     single(near pixel, far pixel, weights...)      interpolates one element between columns
template <class Numbers>
class VectorLines {
public:
    using Weight = typename Numbers::Weight;
    using Line = typename Numbers::Line;
    using Table = Window;

    static uint32_t tables(uint32_t width) { return Windows::count(width); }

    VectorLines(const Axis<Weight>& columns, uint32_t srcWidth, Window* windows)
        : windows_(windows, columns.size, srcWidth, 1, columns.at)
    {
    }

    void along(const Axis<Weight>& columns, const uint8_t* row, Line* line) const
    {
        const bool isDone = eachEight(
            columns, [](Numbers numbers) { return numbers; },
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

    // Calculates a row of the result straight from two source rows, without storing their lines. This is
    // faster where no other row of the result needs these lines. Returns false for rows that are too short.
    bool together(const Axis<Weight>& columns, const uint8_t* nearRow, const uint8_t* farRow,
                  Weight nearWeight, Weight farWeight, uint8_t* to) const
    {
        bool isDone = false;
        Numbers::withMix(nearWeight, farWeight, [&](const auto& mix) {
            isDone = eachEight(
                columns, mix, [=](size_t x, uint8x8_t pixels) { vst1_u8(to + x, pixels); }, nearRow, farRow);
        });
        return isDone;
    }

private:
    // For each block of eight columns, of which x is the first: interpolates along each source row, which
    // gives one Numbers for each, and calls write(x, read(these Numbers...)). Returns false for rows that are
    // too short.
    template <class Read, class Write, class... Row>
    bool eachEight(const Axis<Weight>& columns, Read read, Write write, const Row*... rows) const
    {
        const uint32_t* const at = columns.at;
        const Weight *const near = columns.near, *const far = columns.far;
        if (windows_) {
            windows_.each(
                [=](size_t, size_t x, uint8x8_t places, const auto&... stretches) {
                    const uint8x8_t next = vadd_u8(places, vdup_n_u8(1));
                    return read(Numbers(stretches.pick(places), stretches.pick(next), near + x, far + x)...);
                },
                write, rows...);
            return true;
        }
        const auto gathered = [=](size_t x, const uint8_t* row) {
            const Pairs pairs(row, at + x);
            return Numbers(pairs.first, pairs.second, near + x, far + x);
        };
        return columns.next &&
               coverBlocks<8>(0, columns.size, [=](size_t x) { write(x, read(gathered(x, rows)...)); });
    }

    Windows windows_;
};

} // namespace nmb::resampling
