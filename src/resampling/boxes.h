// Reductions by any ratio: how source pixels are shared out among the pixels of the result.
#pragma once

#include "core/rows.h"
#include "resampling/exported.h"

namespace nmb {

// Source pixel i belongs to pixel i * dst / src of the result, rounded down. So each gets a run of src / dst
// pixels, or of one more.
class Runs {
public:
    Runs(uint32_t src, uint32_t dst) : src_(src), dst_(dst) {}

    // Takes the next source pixel; true when it is the last of its run.
    bool closes()
    {
        sum_ += dst_;
        if (sum_ < src_)
            return false;
        sum_ -= src_;
        return true;
    }

private:
    uint64_t src_, dst_, sum_ = 0;
};

// Columns are added up over the rows of a box, then over its width. widen(row, sums, n) starts the sums and
// add(row, sums, n) goes on with them.
template <class Widen, class Add>
void reduceBoxes(Widen&& widen, Add&& add, Plane<const uint8_t> src, uint32_t srcWidth, uint32_t srcHeight,
                 uint16_t* columnSums, Plane<uint8_t> dst, uint32_t dstWidth, uint32_t dstHeight,
                 const uint8_t* columnCounts)
{
    Runs runs(srcHeight, dstHeight);
    size_t row = 0;
    for (size_t y = 0; y < dstHeight; ++y) {
        widen(src.row(row++), columnSums, srcWidth);
        uint32_t rows = 1;
        for (; !runs.closes(); ++rows)
            add(src.row(row++), columnSums, srcWidth);
        const uint16_t* column = columnSums;
        uint8_t* to = dst.row(y);
        for (size_t x = 0; x < dstWidth; ++x) {
            const uint32_t count = columnCounts[x], pixels = count * rows;
            uint32_t sum = *column++;
            for (uint32_t i = 1; i < count; ++i)
                sum += *column++;
            to[x] = static_cast<uint8_t>(pixels > 1 ? uint64_t(sum) * mn_div_table[pixels] >> 32 : sum);
        }
    }
}

} // namespace nmb
