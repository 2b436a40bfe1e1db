// The sums over the box around each pixel.
#pragma once

#include "analysis/integral.h"
#include "core/scratch.h"

namespace nmb {

// The corners of a row of boxes, in a table of sums.
template <class Sum>
struct Corners {
    const Sum *topLeft, *topRight, *bottomLeft, *bottomRight;

    Sum total(size_t x) const { return bottomRight[x] - bottomLeft[x] - topRight[x] + topLeft[x]; }
};

// What there is to know about the boxes around a row's pixels.
template <class Sum, class Square>
struct RowOfBoxes {
    Corners<Sum> sums;
    Corners<Square> squares;
    const uint32_t* counts; // pixels in each box
    const float* shares;    // of a column of pixels in its box's width
    float rowShare;         // of a row in its height
};

// Bordered tables of sums and squares that go on beyond the image's sides, so that each box has its corners
// the same way apart.
template <class Sum, class Square>
class Boxes {
public:
    Boxes(uint32_t width, uint32_t height, uint32_t boxWidth, uint32_t boxHeight)
        // From twice the image's size on a box holds all of it.
        : width_(width), height_(height), across_(std::min<uint64_t>(boxWidth, 2 * uint64_t(width))),
          down_(std::min<uint64_t>(boxHeight, 2 * uint64_t(height))), row_(width + across_),
          sums_(Size(row_) * (Size(height) + 1)), squares_(Size(row_) * (Size(height) + 1)), columns_(width),
          counts_(width), shares_(width)
    {
        if (*this) {
            std::fill_n(static_cast<Sum*>(sums_), row_, Sum(0));
            std::fill_n(static_cast<Square*>(squares_), row_, Square(0));
        }
    }

    explicit operator bool() const { return sums_ && squares_ && columns_ && counts_ && shares_; }

    // Entries for (width + 1) x (height + 1) places, to be filled but for the first row and column before the
    // rows are read.
    Plane<Sum> sums() const { return table<Sum>(sums_); }
    Plane<Square> squares() const { return table<Square>(squares_); }

    // Calls row(y, boxes) for every row of pixels.
    template <class Row>
    void eachRow(Row row) const
    {
        for (size_t y = 0; y <= height_; ++y) {
            extend(sums_ + y * row_);
            extend(squares_ + y * row_);
        }
        for (size_t x = 0; x < width_; ++x) {
            columns_[x] = extent(x, across_, width_);
            shares_[x] = 1 / static_cast<float>(columns_[x]);
        }
        uint32_t known = 0;
        for (size_t y = 0; y < height_; ++y) {
            const uint32_t rows = extent(y, down_, height_);
            if (rows != known)
                for (size_t x = 0; x < width_; ++x)
                    counts_[x] = columns_[x] * rows;
            known = rows;
            const size_t top = y - std::min(y, down_ / 2);
            row(y, RowOfBoxes<Sum, Square>{corners<Sum>(sums_, top, top + rows),
                                           corners<Square>(squares_, top, top + rows), counts_, shares_,
                                           1 / static_cast<float>(rows)});
        }
    }

private:
    template <class T>
    Plane<T> table(T* entries) const
    {
        return {entries + across_ / 2, static_cast<uint32_t>(row_ * sizeof(T))};
    }

    template <class T>
    void extend(T* row) const
    {
        const size_t first = across_ / 2, last = first + width_;
        std::fill(row, row + first + 1, T(0));
        std::fill(row + last + 1, row + row_, row[last]);
    }

    template <class T>
    Corners<T> corners(const T* entries, size_t top, size_t bottom) const
    {
        const T *const upper = entries + top * row_, *const lower = entries + bottom * row_;
        return {upper, upper + across_, lower, lower + across_};
    }

    // Columns or rows of the box around a place that lie in the image.
    static uint32_t extent(size_t at, size_t box, size_t length)
    {
        return static_cast<uint32_t>(std::min(at + box - box / 2, length) - (at - std::min(at, box / 2)));
    }

    const size_t width_, height_, across_, down_, row_;
    const Scratch<Sum> sums_;
    const Scratch<Square> squares_;
    const Scratch<uint32_t> columns_, counts_;
    const Scratch<float> shares_;
};

// Real images in both variants: rows() makes a row function from an operation on elements or vectors, for
// which real() converts counts and inverseRoot() is nmbIsqrt().
template <class Rows, class Real, class InverseRoot>
inline nmbResult normalizeBox(Rows rows, Real real, InverseRoot inverseRoot, Plane<const float> src,
                              uint32_t width, uint32_t height, uint32_t boxWidth, uint32_t boxHeight,
                              bool divideByDeviation, Plane<float> dst)
{
    // Sums over the whole image, in which the parts of a box would get lost in single precision
    const Boxes<double, double> boxes(width, height, boxWidth, boxHeight);
    const Scratch<float> sums(width), squares(width); // of a row's boxes
    if (!boxes || !sums || !squares)
        return NIMBRO_RESULT_NO_MEMORY;
    for (size_t y = 0; y < height; ++y) {
        const float* const row = src.row(y);
        const auto add = [=](const Plane<double>& table, auto value) {
            const double* const above = table.row(y) + 1;
            double* const sum = table.row(y + 1) + 1;
            double inRow = 0;
            for (size_t x = 0; x < width; ++x)
                sum[x] = above[x] + (inRow += value(row[x]));
        };
        add(boxes.sums(), [](double pixel) { return pixel; });
        add(boxes.squares(), [](double pixel) { return pixel * pixel; });
    }

    boxes.eachRow([&](size_t y, const auto& box) {
        for (size_t x = 0; x < width; ++x)
            sums[x] = static_cast<float>(box.sums.total(x));
        if (!divideByDeviation) {
            const auto normalize = rows([share = box.rowShare](auto pixel, auto sum, auto columnShare) {
                return pixel - columnShare * (share * sum);
            });
            return normalize(width, dst.row(y), src.row(y), +sums, box.shares);
        }
        for (size_t x = 0; x < width; ++x)
            squares[x] = static_cast<float>(box.squares.total(x));
        const auto normalize = rows(
            [=, share = box.rowShare](auto pixel, auto sum, auto ofSquares, auto columnShare, auto count) {
                const auto mean = columnShare * (share * sum);
                const auto freedom = real(count - 1);
                const auto spread = freedom * (ofSquares - sum * mean);
                const auto result = freedom * inverseRoot(spread) * (pixel - mean);
                // Equal pixels have no deviation but what rounding makes up.
                return spread > 0 ? result : decltype(result){};
            });
        normalize(width, dst.row(y), src.row(y), +sums, +squares, box.shares, box.counts);
    });
    return NIMBRO_RESULT_OK;
}

} // namespace nmb
