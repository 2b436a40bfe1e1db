// Reductions by any ratio to the means of boxes of whole pixels
#pragma once

#include "resampling/exported.h"
#include "resampling/scaling.h"

#include <algorithm>

namespace nmb::resampling {

// Divides a row or column of "src" pixels into "dst" boxes: source pixel i belongs to box floor(i * dst /
// src). Box widths therefore differ by at most one pixel.
class Runs {
public:
    Runs(uint32_t src, uint32_t dst) : src_(src), dst_(std::min(src, dst)), left_(src) {}

    // The width of the next box
    uint32_t next()
    {
        uint32_t length = 1;
        for (; left_ > dst_; left_ -= dst_)
            ++length;
        left_ += src_ - dst_;
        return length;
    }

private:
    uint32_t src_, dst_, left_;
};

// Stores the widths of the next n boxes.
inline void setLengths(Runs runs, uint8_t* lengths, size_t n)
{
    for (size_t x = 0; x < n; ++x)
        lengths[x] = static_cast<uint8_t>(runs.next());
}

// Writes the means of the boxes of one row of the result. "column" has the sum of each source column over
// "rows" rows; box x is made of the next columnCounts[x] columns. Not inlined, so that the compiler keeps
// more of the loop in registers.
[[gnu::noinline]] inline void divideBoxes(const uint16_t* column, const uint8_t* columnCounts, uint32_t rows,
                                          uint8_t* to, size_t n)
{
    for (size_t x = 0; x < n; ++x) {
        const uint32_t count = columnCounts[x], pixels = count * rows;
        uint32_t sum = *column++;
        for (uint32_t i = 1; i < count; ++i)
            sum += *column++;
        to[x] = static_cast<uint8_t>(pixels > 1 ? uint64_t(sum) * mn_div_table[pixels] >> 32 : sum);
    }
}

// Calls average(from, rows, to) for each row "to" of the result, whose boxes consist of "rows" source rows,
// the first of them at "from". average() must write their means.
template <class Average>
void eachRowOfBoxes(const Scaling& image, Average&& average)
{
    Runs runs(image.srcHeight, image.dstHeight);
    size_t row = 0;
    for (size_t y = 0; y < image.dstHeight; ++y) {
        const uint32_t rows = runs.next();
        average(image.src.row(row), rows, image.dst.row(y));
        row += rows;
    }
}

// Reduces an image of pairs of bytes (interleaved chroma) in vectors. Widths are in pairs, and counts[x] is
// the number of columns in box x. Returns false, and does nothing, if there is no vector code for these
// sizes.
bool reduceBoxesOfPairs(const Scaling& image, const uint8_t* counts);

} // namespace nmb::resampling
