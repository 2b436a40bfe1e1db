// Local normalisation: the sums over a box around each pixel, and the normalisation of float images. The
// portable and the vector variant share them.
#pragma once

#include "core/rows.h"
#include "core/scratch.h"

#include <algorithm>

namespace nmb::statistics {

// The sums of the boxes around a row's pixels: for each box, the difference of two running sums along the
// row.
template <class Sum>
struct SumsOfBoxes {
    const Sum *before, *upTo;

    Sum operator[](size_t x) const { return upTo[x] - before[x]; }
};

// The boxes around a row's pixels. At the image's sides they are cut off.
template <class Sum, class Square>
struct RowOfBoxes {
    SumsOfBoxes<Sum> sums;
    SumsOfBoxes<Square> squares;
    const uint32_t* columns; // width of each box
    const float* shares;     // 1 / columns
    uint32_t rows;           // height of the row's boxes
    float rowShare;          // 1 / rows
};

// Goes through an image's rows with the boxes around their pixels. Its scratch buffer also has room for the
// caller: "more" elements of each of the types More, which more<0>(), more<1>() and so on return.
template <class Pixel, class Sum, class Square, class... More>
class Boxes {
public:
    Boxes(uint32_t width, uint32_t height, uint32_t boxWidth, uint32_t boxHeight, Size more = 0)
        // A box of twice the image's size covers all of it from any pixel: larger boxes are cut to that.
        : width_(width), height_(height), across_(std::min<uint64_t>(boxWidth, 2 * uint64_t(width))),
          down_(std::min<uint64_t>(boxHeight, 2 * uint64_t(height))), length_(width + across_ + block),
          memory_({length_, length_, width, width, width, (void(sizeof(More)), more)...})
    {
    }

    explicit operator bool() const { return bool(memory_); }

    template <size_t i>
    auto* more() const
    {
        return std::get<5 + i>(memory_.parts());
    }

    // Calls sumUp(top, bottom, sums, squares) and then row(y, boxes) for every row. sumUp() must make sums[x]
    // the sum of the pixels in columns 0 to x and rows top to bottom - 1, and squares[x] that of their
    // squares. The sums are 0 before the first call. sumUp() may overwrite up to 8 elements ("block") after
    // them, so that it can store whole vectors.
    template <class SumUp, class Row>
    void eachRow(SumUp sumUp, Row row) const
    {
        Sum* const sums = std::get<0>(memory_.parts());
        Square* const squares = std::get<1>(memory_.parts());
        uint32_t* const columns = std::get<2>(memory_.parts());
        float* const shares = std::get<3>(memory_.parts());
        std::fill_n(sums, length_, Sum(0));
        std::fill_n(squares, length_, Square(0));
        for (size_t x = 0; x < width_; ++x) {
            columns[x] = extent(x, across_, width_);
            shares[x] = 1 / static_cast<float>(columns[x]);
        }
        // The running sums continue beyond both sides of the image: all boxes then are differences of
        // elements that are across_ apart.
        const size_t first = across_ / 2 + 1, end = first + width_;
        for (size_t y = 0; y < height_; ++y) {
            const uint32_t rows = extent(y, down_, height_);
            const size_t top = y - std::min(y, down_ / 2);
            sumUp(top, top + rows, sums + first, squares + first);
            std::fill(sums + end, sums + length_, sums[end - 1]);
            std::fill(squares + end, squares + length_, squares[end - 1]);
            row(y, RowOfBoxes<Sum, Square>{{sums, sums + across_},
                                           {squares, squares + across_},
                                           columns,
                                           shares,
                                           rows,
                                           1 / static_cast<float>(rows)});
        }
    }

    // Calls row(y, boxes) for every row, with running sums that follow the boxes down the image: move(in,
    // out, sums, squares) adds the row of pixels "in" to them and subtracts the row "out".
    template <class Move, class Row>
    void eachRow(Plane<const Pixel> image, Move move, Row row) const
    {
        Pixel* const none = std::get<4>(memory_.parts());
        std::fill_n(none, width_, Pixel(0));
        size_t known = 0, next = 0;
        const auto sumUp = [&](size_t top, size_t bottom, Sum* sums, Square* squares) {
            while (known < top || next < bottom) {
                const Pixel* const in = next < bottom ? image.row(next++) : none;
                const Pixel* const out = known < top ? image.row(known++) : none;
                move(in, out, sums, squares);
            }
        };
        eachRow(sumUp, row);
    }

private:
    static constexpr size_t block = 8;

    // How many columns or rows of the box around a pixel lie in the image.
    static uint32_t extent(size_t at, size_t box, size_t length)
    {
        return static_cast<uint32_t>(std::min(at + box - box / 2, length) - (at - std::min(at, box / 2)));
    }

    const size_t width_, height_, across_, down_, length_;
    const ScratchParts<Sum, Square, uint32_t, float, Pixel, More...> memory_;
};

// Moves boxes down by a row. sums[x] is the sum of the columns 0 to x of the rows that the boxes cover: the
// row "in" is added and the row "out" subtracted. Updates the sums of squared pixels, too, unless "squares"
// is null. An in-order processor would wait for each operation in double precision, so loops are unrolled.
template <class Pixel, class Sum, class Square>
inline void moveSumsSingly(size_t n, const Pixel* __restrict in, const Pixel* __restrict out,
                           Sum* __restrict sums, Square* __restrict squares)
{
    using Number = std::conditional_t<std::is_same_v<Pixel, float>, double, int32_t>;
    Sum change = 0;
    Square ofSquares = 0;
    if (!squares) {
#pragma clang loop unroll_count(4)
        for (size_t x = 0; x < n; ++x)
            sums[x] += change += static_cast<Sum>(Number(in[x]) - Number(out[x]));
        return;
    }
#pragma clang loop unroll_count(4)
    for (size_t x = 0; x < n; ++x) {
        const Number more = in[x], less = out[x];
        sums[x] += change += static_cast<Sum>(more - less);
        squares[x] += ofSquares += static_cast<Square>(more * more - less * less);
    }
}

// Normalises float images. rows(operation) returns a function that applies an operation to all elements of a
// row, one by one or in vectors. real() converts whole numbers to float, and inverseRoot() calculates 1 /
// sqrt(x). Both take what the operation gets: an element or a vector.
template <class Rows, class Real, class InverseRoot>
inline nmbResult normalizeBox(Rows rows, Real real, InverseRoot inverseRoot, Plane<const float> src,
                              uint32_t width, uint32_t height, uint32_t boxWidth, uint32_t boxHeight,
                              bool divideByDeviation, Plane<float> dst)
{
    // Running sums need double precision: they grow along the row, and a box is a small difference of two of
    // them.
    const Boxes<float, double, double, float, float> boxes(width, height, boxWidth, boxHeight, width);
    if (!boxes)
        return NIMBRO_RESULT_NO_MEMORY;
    const auto move = [=](const float* in, const float* out, double* sums, double* squares) {
        moveSumsSingly(width, in, out, sums, divideByDeviation ? squares : nullptr);
    };
    float *const sums = boxes.template more<0>(), *const squares = boxes.template more<1>();
    boxes.eachRow(src, move, [=](size_t y, const auto& box) {
#pragma clang loop unroll_count(4)
        for (size_t x = 0; x < width; ++x)
            sums[x] = static_cast<float>(box.sums[x]);
        if (!divideByDeviation) {
            const auto normalize = rows([share = box.rowShare](auto pixel, auto sum, auto columnShare) {
                return pixel - columnShare * (share * sum);
            });
            return normalize(width, dst.row(y), src.row(y), sums, box.shares);
        }
#pragma clang loop unroll_count(4)
        for (size_t x = 0; x < width; ++x)
            squares[x] = static_cast<float>(box.squares[x]);
        const auto normalize =
            rows([=, share = box.rowShare, rows = box.rows](auto pixel, auto sum, auto ofSquares,
                                                            auto columnShare, auto columns) {
                const auto mean = columnShare * (share * sum);
                const auto freedom = real(columns * rows - 1);
                const auto spread = freedom * (ofSquares - sum * mean);
                const auto result = freedom * inverseRoot(spread) * (pixel - mean);
                // For equal pixels, rounding can make the variance 0 or negative.
                return spread > 0 ? result : decltype(result){};
            });
        normalize(width, dst.row(y), src.row(y), sums, squares, box.shares, box.columns);
    });
    return NIMBRO_RESULT_OK;
}

} // namespace nmb::statistics
