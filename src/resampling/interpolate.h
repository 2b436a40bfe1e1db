// Images of any size, each pixel between two columns and two rows of the source.
#pragma once

#include "core/rows.h"
#include "core/scratch.h"

#include <algorithm>
#include <utility>

namespace nmb::resampling {

// One direction: pixel i of the result lies between source pixel at[i] and the next, which have these
// weights. A source of one pixel has no next one; it stands for it.
template <class Weight>
struct Axis {
    uint32_t* at;
    Weight *near, *far;
    uint32_t size, last, next; // the last pixel of the source; how far the next one is, 1 or 0

    // The last pixel is given as the next of the one before it, so that nobody looks behind it.
    void set(uint32_t i, uint32_t pixel, Weight nearWeight, Weight farWeight) const
    {
        const bool isLast = pixel >= last && next;
        at[i] = isLast ? last - 1 : pixel;
        near[i] = isLast ? 0 : nearWeight;
        far[i] = isLast ? nearWeight : farWeight;
    }
};

// Set both axes, then run(). A Method works on rows:
//
//     Method(columns, source width, memory)            may keep as many Tables as tables(columns) says
//     along(columns, row, line)                        a row of the source at the width of the result
//     between(near line, far line, weights..., to, n)  a row of the result
//     together(columns, two rows, weights..., to)      both in one; false when it can't
template <class Method>
class Interpolation {
public:
    using Weight = typename Method::Weight;
    using Line = typename Method::Line;

    Interpolation(uint32_t srcWidth, uint32_t srcHeight, uint32_t dstWidth, uint32_t dstHeight)
        : memory_({lengthOf(dstWidth), lengthOf(dstWidth), lengthOf(dstWidth), lengthOf(dstHeight),
                   lengthOf(dstHeight), lengthOf(dstHeight), 2 * lengthOf(dstWidth),
                   Method::tables(dstWidth)})
    {
        if (!memory_)
            return;
        const auto& [at, near, far, rowAt, rowNear, rowFar, lines, tables] = memory_.parts();
        columns = {at, near, far, dstWidth, srcWidth - 1, srcWidth > 1};
        rows = {rowAt, rowNear, rowFar, dstHeight, srcHeight - 1, srcHeight > 1};
    }

    explicit operator bool() const { return bool(memory_); }

    // Each row of the source is worked on once for all rows of the result in a sequence that need it.
    void run(Plane<const uint8_t> src, Plane<uint8_t> dst) const
    {
        // Copies, which nothing that is written can change
        const Axis<Weight> columns = this->columns, rows = this->rows;
        Line* const lines = std::get<6>(memory_.parts());
        const Method method(columns, columns.last + 1, std::get<7>(memory_.parts()));
        struct {
            Line* line;
            size_t row;
        } near = {lines, SIZE_MAX}, far = {lines + lengthOf(columns.size), SIZE_MAX};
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
    }

    Axis<Weight> columns, rows;

private:
    // Lines and axes have room for whole blocks.
    static size_t lengthOf(uint32_t size) { return (size_t(size) + 15) / 16 * 16; }

    const ScratchParts<uint32_t, Weight, Weight, uint32_t, Weight, Weight, Line, typename Method::Table>
        memory_;
};

} // namespace nmb::resampling
