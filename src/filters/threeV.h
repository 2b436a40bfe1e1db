// Filters bytes with windows of 3 x 3 pixels, a row at a time from left to right: rows are read and written
// in order, so that neither memory nor the stride of an image matters much. Even and odd columns lie in
// vectors of their own, because the windows of two neighbouring pixels share two columns. vld2 and vst2
// separate and join them at no cost.
#pragma once

#include "lanes/fetch.h"
#include "lanes/lanes.h"

#include <array>

namespace nmb::filters {

// Filters a row of n pixels, at least 16.
//
//     rows                                   the source rows under the windows
//     below                                  the one that will be needed next
//     down(a, b, c)                          adds up eight columns, from their pixels in these rows
//     write(x, before, even, odd, behind)    writes 16 pixels from column x on. "even" and "odd" are the sums
//                                            of their columns, "before" those of the columns before the even
//                                            ones, and "behind" those of the columns behind the odd ones.
//                                            Outside the row they are zeros.
//     writeEnd                               does the same for the first and the last pixels of the row
template <class Down, class Write, class WriteEnd>
__attribute__((always_inline)) inline void inThrees(std::array<const uint8_t*, 3> rows, const uint8_t* below,
                                                    size_t n, Down down, Write write, WriteEnd writeEnd)
{
    constexpr size_t size = 16;
    struct Sums {
        uint16x8_t even, odd;
    };
    const auto sumsAt = [=](const std::array<const uint8_t*, 3>& rows, size_t x) {
        const uint8x8x2_t a = vld2_u8(rows[0] + x), b = vld2_u8(rows[1] + x), c = vld2_u8(rows[2] + x);
        return Sums{down(a.val[0], b.val[0], c.val[0]), down(a.val[1], b.val[1], c.val[1])};
    };
    const auto before = [](uint16x8_t left, uint16x8_t odd) { return vextq_u16(left, odd, 7); };
    const auto behind = [](uint16x8_t even, uint16x8_t right) { return vextq_u16(even, right, 1); };
    const uint16x8_t outside = vdupq_n_u16(0);

    auto next = rows;
    const auto sumsOfNext = [&] {
        const Sums sums = sumsAt(next, 0);
        for (const uint8_t*& row : next)
            movePointer(row, size);
        return sums;
    };
    Sums here = sumsOfNext();
    uint16x8_t left = before(outside, here.odd);
    size_t x = 0;
    const auto step = [&](auto write) {
        const Sums right = sumsOfNext();
        write(x, left, here.even, here.odd, behind(here.even, right.even));
        left = before(here.odd, right.odd);
        here = right;
        x += size;
    };
    if (2 * size <= n)
        step(writeEnd);
    for (; x + 3 * size <= n; x += 2 * size) {
        fetchLine<0>(below);
        movePointer(below, 2 * size);
        const Sums middle = sumsOfNext(), last = sumsOfNext();
        write(x, left, here.even, here.odd, behind(here.even, middle.even));
        write(x + size, before(here.odd, middle.odd), middle.even, middle.odd,
              behind(middle.even, last.even));
        left = before(middle.odd, last.odd);
        here = last;
    }
    fetchLine<0>(below);
    if (x + 2 * size <= n)
        step(write);
    if (x + size < n) {
        // The last 16 pixels overlap these.
        writeEnd(x, left, here.even, here.odd, sumsAt(rows, x + 1).odd);
        x = n - size;
        left = sumsAt(rows, x - 1).even;
        here = sumsAt(rows, x);
    }
    writeEnd(x, left, here.even, here.odd, behind(here.even, outside));
}

} // namespace nmb::filters
