// Scales images to any size by interpolation between two columns and two rows of the source.
#pragma once

#include "core/rows.h"
#include "core/scratch.h"

#include <algorithm>
#include <utility>

namespace nmb::resampling {

// Source pixels and weights along one axis: pixel i of the result is source pixel at[i] times near[i] plus
// source pixel at[i] + next times far[i]. next is 1, or 0 for a source with a single pixel.
template <class Weight>
struct Axis {
    uint32_t* at;
    Weight *near, *far;
    uint32_t size; // of the result
    uint32_t last; // index of the last source pixel
    uint32_t next;

    // Sets the source pixels and weights for pixel i of the result. The last source pixel is stored as the
    // right neighbour of the one before it, so that at[i] + next always exists.
    void set(uint32_t i, uint32_t pixel, Weight nearWeight, Weight farWeight) const
    {
        const bool isLast = pixel >= last && next;
        at[i] = isLast ? last - 1 : pixel;
        near[i] = isLast ? 0 : nearWeight;
        far[i] = isLast ? nearWeight : farWeight;
    }
};

// Scales an image. Usage: construct, test for memory, set both axes, run(). A "line" is a source row that has
// been interpolated to the width of the result. Method is a class with the loops of one variant. It has
//
//     Method(columns, source width, tables)             a constructor. "tables" is memory for
//                                                       Method::tables(width) elements of type Method::Table
//     along(columns, row, line)                         interpolates a source row to a line
//     between(near line, far line, weights..., to, n)   interpolates two lines to a row of the result
//
// and may have
//
//     together(columns, near line or null, near row, far row, far line, weights..., to)
//                                                       does along() for the far row and between() at once,
//                                                       or returns false. Without a near line it does along()
//                                                       for the near row, too, but doesn't store that line.
//     mixesLines                                        whether together() takes a near line
template <class Method>
class Interpolation {
public:
    using Weight = typename Method::Weight;
    using Line = typename Method::Line;

    Interpolation(uint32_t srcWidth, uint32_t srcHeight, uint32_t dstWidth, uint32_t dstHeight)
        : memory_({lengthOf(dstWidth), lengthOf(dstHeight), 2 * lengthOf(dstWidth), Method::tables(dstWidth)})
    {
        if (!memory_)
            return;
        const auto axis = [](void* memory, uint32_t src, uint32_t dst) {
            uint32_t* const at = static_cast<uint32_t*>(memory);
            Weight* const near = reinterpret_cast<Weight*>(at + lengthOf(dst));
            return Axis<Weight>{at, near, near + lengthOf(dst), dst, src - 1, src > 1};
        };
        columns = axis(std::get<0>(memory_.parts()), srcWidth, dstWidth);
        rows = axis(std::get<1>(memory_.parts()), srcHeight, dstHeight);
    }

    explicit operator bool() const { return bool(memory_); }

    // Interpolates each source row only once: neighbouring rows of the result share its line.
    void run(Plane<const uint8_t> src, Plane<uint8_t> dst) const
    {
        // Local copies: the compiler needn't read them again after each store.
        const Axis<Weight> columns = this->columns, rows = this->rows;
        Line* const lines = std::get<2>(memory_.parts());
        const Method method(columns, columns.last + 1, std::get<3>(memory_.parts()));
        struct {
            Line* line;
            size_t row;
        } near = {lines, SIZE_MAX}, far = {lines + lengthOf(columns.size), SIZE_MAX};
        for (uint32_t y = 0; y < rows.size; ++y) {
            const size_t nearRow = rows.at[y], farRow = nearRow + rows.next;
            if (far.row == nearRow)
                std::swap(near, far);
            if constexpr (requires { Method::mixesLines; }) {
                // A near line that isn't here yet won't be stored, so no other row may need it.
                const bool hasNear = near.row == nearRow,
                           isNearDone = y + 1 == rows.size || rows.at[y + 1] != nearRow;
                if (far.row != farRow && (hasNear ? Method::mixesLines : isNearDone) &&
                    method.together(columns, hasNear ? near.line : nullptr, src.row(nearRow), src.row(farRow),
                                    far.line, rows.near[y], rows.far[y], dst.row(y))) {
                    far.row = farRow;
                    continue;
                }
            }
            if (near.row != nearRow)
                method.along(columns, src.row(near.row = nearRow), near.line);
            if (far.row != farRow)
                method.along(columns, src.row(far.row = farRow), far.line);
            method.between(near.line, far.line, rows.near[y], rows.far[y], dst.row(y), columns.size);
        }
    }

    Axis<Weight> columns, rows;

private:
    // The elements to allocate for a line or an axis of "size" pixels: rounded up to whole vectors
    static size_t lengthOf(uint32_t size) { return (size_t(size) + 15) / 16 * 16; }

    // The elements of an Axis for one pixel: three arrays lie behind each other.
    struct Pixel {
        uint32_t at;
        Weight near, far;
    };

    const ScratchParts<Pixel, Pixel, Line, typename Method::Table> memory_;
};

} // namespace nmb::resampling
