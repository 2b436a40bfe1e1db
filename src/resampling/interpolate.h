// Images of any size, each pixel between two columns and two rows of the source.
#pragma once

#include "core/rows.h"
#include "core/scratch.h"

#include <algorithm>
#include <utility>

namespace nmb {

// One direction: pixel i of the result lies between source pixel at[i] and the next, which have these
// weights. A source of one pixel has no next one; it stands for it.
template <class Weight>
struct Axis {
    const Scratch<uint32_t> at;
    const Scratch<Weight> near, far;
    const uint32_t size, last, next; // the last pixel of the source; how far the next one is, 1 or 0

    Axis(uint32_t src, uint32_t dst) : at(dst), near(dst), far(dst), size(dst), last(src - 1), next(src > 1)
    {
    }

    explicit operator bool() const { return at && near && far; }

    // The last pixel is given as the next of the one before it, so that nobody looks behind it.
    void set(uint32_t i, uint32_t pixel, Weight nearWeight, Weight farWeight)
    {
        const bool isLast = pixel >= last && next;
        at[i] = isLast ? last - 1 : pixel;
        near[i] = isLast ? 0 : nearWeight;
        far[i] = isLast ? nearWeight : farWeight;
    }
};

// A Method works on rows:
//
//     along(columns, row, line)                        a row of the source at the width of the result
//     between(near line, far line, weights..., to, n)  a row of the result
//     together(columns, two rows, weights..., to)      both in one; false when it can't
//
// Each row of the source is worked on once for all rows of the result in a sequence that need it. False
// without memory.
template <class Method>
bool interpolate(const Method& method, Plane<const uint8_t> src, const Axis<typename Method::Weight>& columns,
                 const Axis<typename Method::Weight>& rows, Plane<uint8_t> dst)
{
    using Line = typename Method::Line;
    const size_t length = (size_t(columns.size) + 15) / 16 * 16;
    const Scratch<Line> memory(2 * length);
    if (!columns || !rows || !memory)
        return false;
    struct {
        Line* line;
        size_t row;
    } near = {memory, SIZE_MAX}, far = {memory + length, SIZE_MAX};
    for (uint32_t y = 0; y < rows.size; ++y) {
        const size_t nearRow = rows.at[y], farRow = nearRow + rows.next;
        if (far.row == nearRow)
            std::swap(near, far);
        const bool isShared = near.row == nearRow || (y + 1 < rows.size && rows.at[y + 1] <= farRow);
        if (!isShared && method.together(columns, src.row(nearRow), src.row(farRow), rows.near[y],
                                         rows.far[y], dst.row(y)))
            continue;
        if (near.row != nearRow)
            method.along(columns, src.row(near.row = nearRow), near.line);
        if (far.row != farRow)
            method.along(columns, src.row(far.row = farRow), far.line);
        method.between(near.line, far.line, rows.near[y], rows.far[y], dst.row(y), columns.size);
    }
    return true;
}

} // namespace nmb
