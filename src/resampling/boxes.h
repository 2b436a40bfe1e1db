// Reductions by any ratio: how source pixels are shared out among the pixels of the result.
#pragma once

#include "core/rows.h"
#include "resampling/exported.h"

namespace nmb::resampling {

// Source pixel i belongs to pixel i * dst / src of the result, rounded down. So each gets a run of src / dst
// pixels, or of one more.
class Runs {
public:
    Runs(uint32_t src, uint32_t dst) : src_(src), dst_(dst) {}

    // The length of the next one
    uint32_t next()
    {
        uint32_t length = 1;
        for (sum_ += dst_; sum_ < src_; sum_ += dst_)
            ++length;
        sum_ -= src_;
        return length;
    }

private:
    uint64_t src_, dst_, sum_ = 0;
};

// The lengths of the next n runs, a byte each.
inline void setLengths(Runs runs, uint8_t* lengths, size_t n)
{
    for (size_t x = 0; x < n; ++x)
        lengths[x] = static_cast<uint8_t>(runs.next());
}

// The means of boxes of "rows" rows, from the sums of their columns. Apart from its callers its loop
// keeps more in registers.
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

// Columns are added up over the rows of a box, then over its width: widen(row, sums, n) starts the sums,
// add(row, sums, n) goes on with them, and divide(sums, rows, to) makes a row of the result.
template <class Widen, class Add, class Divide>
void reduceBoxes(Plane<const uint8_t> src, uint32_t srcWidth, uint32_t srcHeight, uint16_t* columnSums,
                 Plane<uint8_t> dst, uint32_t dstHeight, Widen&& widen, Add&& add, Divide&& divide)
{
    Runs runs(srcHeight, dstHeight);
    size_t row = 0;
    for (size_t y = 0; y < dstHeight; ++y) {
        const uint32_t rows = runs.next();
        widen(src.row(row++), columnSums, srcWidth);
        for (uint32_t i = 1; i < rows; ++i)
            add(src.row(row++), columnSums, srcWidth);
        divide(columnSums, rows, dst.row(y));
    }
}

} // namespace nmb::resampling
