// Scales images to any size by interpolation between two columns and two rows of the source.
#pragma once

#include "core/scratch.h"
#include "resampling/scaling.h"

#include <algorithm>
#include <concepts>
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

// The loops of one variant. A line is a source row that has been interpolated to the width of the result.
template <class T>
concept LineMethod = requires(const T method, const Axis<typename T::Weight> columns, const uint8_t* row,
                              typename T::Line* line, typename T::Weight weight, uint8_t* to)
{
    // Constructed from the columns, the width of the source, and memory for tables(width of the result)
    // elements
    requires std::constructible_from<T, decltype(columns), uint32_t, typename T::Table*>;
    Size(T::tables(uint32_t()));
    method.along(columns, row, line);                         // interpolates a source row to a line
    method.between(line, line, weight, weight, to, size_t()); // interpolates two lines to a row of the result
};

// Scales an image. Usage: construct, test for memory, set both axes, run().
template <LineMethod Method>
class Interpolation {
public:
    using Weight = typename Method::Weight;
    using Line = typename Method::Line;

    explicit Interpolation(const Scaling& image)
        : image_(image), memory_({lengthOf(image.dstWidth), lengthOf(image.dstHeight),
                                  2 * lengthOf(image.dstWidth), Method::tables(image.dstWidth)})
    {
        if (!memory_)
            return;
        const auto axis = [](void* memory, uint32_t src, uint32_t dst) {
            uint32_t* const at = static_cast<uint32_t*>(memory);
            Weight* const near = reinterpret_cast<Weight*>(at + lengthOf(dst));
            return Axis<Weight>{at, near, near + lengthOf(dst), dst, src - 1, src > 1};
        };
        columns = axis(std::get<0>(memory_.parts()), image.srcWidth, image.dstWidth);
        rows = axis(std::get<1>(memory_.parts()), image.srcHeight, image.dstHeight);
    }

    explicit operator bool() const { return bool(memory_); }

    // Interpolates each source row only once: neighbouring rows of the result share its line.
    void run() const
    {
        // Local copies: the compiler needn't read them again after each store.
        const Axis<Weight> columns = this->columns, rows = this->rows;
        const Plane src = image_.src;
        const Plane dst = image_.dst;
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

    // The elements of an Axis for one pixel: three arrays, one after the other.
    struct Pixel {
        uint32_t at;
        Weight near, far;
    };

    const Scaling image_;
    const ScratchParts<Pixel, Pixel, Line, typename Method::Table> memory_;
};

} // namespace nmb::resampling
