// The vector form of an interpolation's method.
#pragma once

#include "lanes/blocks.h"
#include "resampling/interpolate.h"
#include "resampling/pairs.h"
#include "resampling/windows.h"

namespace nmb::resampling {

// Numbers are eight values of a line:
//
//     Numbers(from)                                 from memory, and store(to)
//     Numbers(near, far pixels, their weights)      across columns
//     bytes(numbers, a weight for each)             between the lines
//     single(near, far pixel, their weights)        one value
template <class Numbers>
class VectorLines {
public:
    using Weight = typename Numbers::Weight;
    using Line = typename Numbers::Line;
    using Table = Window;

    static uint32_t tables(uint32_t width) { return Windows::count(width); }

    VectorLines(const Axis<Weight>& columns, uint32_t srcWidth, Window* windows)
        : windows_(windows, columns.size, srcWidth, 1, [&](uint32_t x) { return columns.at[x]; })
    {
    }

    void along(const Axis<Weight>& columns, const uint8_t* row, Line* line) const
    {
        const bool isDone = eachEight(
            columns, [=](size_t x, Numbers numbers) { numbers.store(line + x); }, row);
        for (size_t x = 0; !isDone && x < columns.size; ++x) {
            const uint8_t* at = row + columns.at[x];
            line[x] = Numbers::single(at[0], at[columns.next], columns.near[x], columns.far[x]);
        }
    }

    void between(const Line* near, const Line* far, Weight nearWeight, Weight farWeight, uint8_t* to,
                 size_t n) const
    {
        // The lines have room for whole blocks.
        const auto eight = [=](size_t x) {
            return bytes(Numbers(near + x), Numbers(far + x), nearWeight, farWeight);
        };
        if (!coverBlocks<8>(0, n, [=](size_t x) { vst1_u8(to + x, eight(x)); })) {
            uint8_t few[8];
            vst1_u8(few, eight(0));
            std::copy_n(few, n, to);
        }
    }

    // Both steps in one, for rows that no other row of the result needs. False where that can't be done.
    bool together(const Axis<Weight>& columns, const uint8_t* nearRow, const uint8_t* farRow,
                  Weight nearWeight, Weight farWeight, uint8_t* to) const
    {
        return eachEight(
            columns,
            [=](size_t x, Numbers near, Numbers far) {
                vst1_u8(to + x, bytes(near, far, nearWeight, farWeight));
            },
            nearRow, farRow);
    }

private:
    // eight(x, numbers of each row); false for rows that are too short.
    template <class Eight, class... Row>
    bool eachEight(const Axis<Weight>& columns, Eight&& eight, const Row*... rows) const
    {
        const auto numbers = [&](size_t x, uint8x8_t near, uint8x8_t far) {
            return Numbers(near, far, columns.near + x, columns.far + x);
        };
        const auto inWindow = [&](const Window& window, size_t x, const uint8_t* row) {
            const uint8x8x2_t pixels = window.load(row);
            return numbers(x, window.pick(pixels), window.pick(pixels, 1));
        };
        const auto gathered = [&](size_t x, const uint8_t* row) {
            const Pairs pairs(row, columns.at + x);
            return numbers(x, pairs.first, pairs.second);
        };
        if (windows_) {
            windows_.each([&](size_t x, const Window& window) { eight(x, inWindow(window, x, rows)...); });
            return true;
        }
        return columns.next &&
               coverBlocks<8>(0, columns.size, [&](size_t x) { eight(x, gathered(x, rows)...); });
    }

    Windows windows_;
};

} // namespace nmb::resampling
