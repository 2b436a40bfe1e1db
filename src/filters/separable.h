// The separable convolution, row by row, for both variants. Lines has the sums that it consists of:
//
//     down(n, to, rows, taps, count)              n sums of a column of pixels, one from each of the rows
//     across(n, to, line, taps, count, narrow)    n sums of as many neighbours in a line of such sums,
//                                                 saturated, or in 16 bits where they are known to fit
#pragma once

#include "core/rows.h"
#include "core/scratch.h"
#include "filters/functions.h"

#include <algorithm>
#include <cstdlib>

namespace nmb {

// A kernel in the order of the pixels, flipped, and as it is meant to be by its caller's hint.
class SeparableKernel {
public:
    // The hint's place among those of its direction: general, symmetric, antisymmetric. Of a kernel that has
    // such a half, the first taps count or the last ones.
    SeparableKernel(const int16_t* kernel, uint32_t length, uint32_t hint, bool firstHalf)
        : taps_(Size(length) * 2), length_(length), hasHint_(hint <= 2)
    {
        if (!taps_)
            return;
        std::reverse_copy(kernel, kernel + length, given());
        std::copy_n(given(), length, meant());
        if (hint != 1 && hint != 2)
            return;
        const uint32_t half = length / 2;
        for (uint32_t i = 0; i < half; ++i) {
            const uint32_t mirrored = length - 1 - i;
            // What comes last in the kernel is first here.
            int16_t& from = meant()[firstHalf ? mirrored : i];
            int16_t& to = meant()[firstHalf ? i : mirrored];
            to = static_cast<int16_t>(hint == 1 ? from : -from);
        }
        if (hint == 2)
            meant()[half] = 0;
    }

    explicit operator bool() const { return bool(taps_); }
    bool hasHint() const { return hasHint_; }
    bool isAsMeant() const { return std::equal(given(), given() + length_, meant()); }

    int16_t* given() const { return taps_; }
    int16_t* meant() const { return taps_ + length_; }

private:
    Scratch<int16_t> taps_;
    uint32_t length_;
    bool hasHint_;
};

struct SeparableCall {
    uint32_t width, height;
    Plane<const uint8_t> src;
    Plane<int16_t> dst;
    const SeparableKernel &row, &column;
    uint32_t rowLength, columnLength;
    nmbBorderType borderType;
    int32_t borderValue;
    bool frame, interior;
    bool narrow; // no result leaves 16 bits
};

// T holds the sums of the column kernel.
template <class Lines, class T>
nmbResult convolveSeparable(const SeparableCall& call)
{
    const uint32_t width = call.width, reachX = call.rowLength / 2, reachY = call.columnLength / 2;
    const bool fill = call.borderType == NIMBRO_BORDER_FILL;
    const Scratch<const uint8_t*> rows(call.columnLength);
    const Scratch<T> line(Size(width) + reachX * Size(2));
    const Scratch<uint8_t> outside(fill ? width : 1);
    if (!rows || !line || !outside)
        return NIMBRO_RESULT_NO_MEMORY;
    if (fill)
        std::fill_n(+outside, width, static_cast<uint8_t>(call.borderValue));

    // The frame's columns end here, and begin again.
    const uint32_t left = std::min(reachX, width), right = std::max(left, width - left);
    const bool inOnePass = call.frame && call.row.isAsMeant();
    for (int64_t y = 0; y < call.height; ++y) {
        const bool isInside = y >= reachY && y + reachY < call.height;
        if (!isInside && !call.frame)
            continue;
        for (uint32_t i = 0; i < call.columnLength; ++i) {
            const int64_t at = y + i - reachY, nearest = std::clamp<int64_t>(at, 0, call.height - 1);
            rows[i] = fill && at != nearest ? +outside : call.src.row(size_t(nearest));
        }
        const bool whole = call.interior || !isInside;
        const int16_t* const taps = isInside && call.interior ? call.column.meant() : call.column.given();
        const auto down = [&](uint32_t from, uint32_t to) {
            Lines::down(
                to - from, line + reachX + from, [&](size_t i) { return rows[i] + from; }, taps,
                call.columnLength);
        };
        if (whole || width <= 4 * uint64_t(reachX)) {
            down(0, width);
        } else {
            down(0, 2 * reachX);
            down(width - 2 * reachX, width);
        }
        if (call.frame) {
            std::fill_n(+line, reachX, fill ? T(call.borderValue) : line[reachX]);
            std::fill_n(line + reachX + width, reachX, fill ? T(call.borderValue) : line[reachX + width - 1]);
        }

        const auto across = [&](uint32_t from, uint32_t to, const int16_t* taps) {
            Lines::across(to - from, call.dst.row(size_t(y)) + from, line + from, taps, call.rowLength,
                          call.narrow);
        };
        if (call.interior && !call.row.hasHint()) {
            if (call.frame)
                across(0, left, call.row.given());
        } else if (whole && inOnePass) {
            across(0, width, call.row.given());
        } else {
            if (call.frame) {
                across(0, left, call.row.given());
                across(right, width, call.row.given());
            }
            if (whole)
                across(left, right, call.interior ? call.row.meant() : call.row.given());
        }
    }
    return call.interior && !call.row.hasHint() ? NIMBRO_RESULT_BAD_ARGUMENT : NIMBRO_RESULT_OK;
}

// Of a kernel with a hint the portable variant reads the first half, the vector one the last.
template <class Lines, bool firstHalf>
nmbResult convolveSeparable(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride,
                            const int16_t* rowKernel, uint32_t rowLength, nmbSepKernelType rowHint,
                            const int16_t* columnKernel, uint32_t columnLength, nmbSepKernelType columnHint,
                            int16_t* dst, uint32_t dstStride, nmbBorderType borderType, int32_t borderValue,
                            nmbFilterRegion region)
{
    const bool interior = region == NIMBRO_REGION_ALL || region == NIMBRO_REGION_INTERIOR;
    const bool frame = region <= NIMBRO_REGION_FRAME && borderType != NIMBRO_BORDER_SKIP;
    if (!rowKernel || !columnKernel)
        return NIMBRO_RESULT_BAD_ARGUMENT;
    if (frame && borderType != NIMBRO_BORDER_FILL && borderType != NIMBRO_BORDER_CLAMP)
        return NIMBRO_RESULT_BAD_ARGUMENT;
    // Hints for columns follow those for rows.
    const uint32_t hint = columnHint ? uint32_t(columnHint) - NIMBRO_KERNEL_ANTISYMMETRIC_X : 0;
    if (interior && (hint > 2 || (columnHint && !hint)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    if (!interior && !frame)
        return NIMBRO_RESULT_OK;

    const SeparableKernel row(rowKernel, rowLength, uint32_t(rowHint), firstHalf);
    const SeparableKernel column(columnKernel, columnLength, hint, firstHalf);
    if (!row || !column)
        return NIMBRO_RESULT_NO_MEMORY;

    // The largest sums that pixels can give, by either sign of the taps.
    int64_t positive = 0, negative = 0, all = 0;
    for (uint32_t i = 0; i < columnLength; ++i)
        (columnKernel[i] > 0 ? positive : negative) += 255 * std::abs(columnKernel[i]);
    for (uint32_t i = 0; i < rowLength; ++i)
        all += std::abs(rowKernel[i]);
    const int64_t largest = std::max(positive, negative);
    const SeparableCall call = {.width = width,
                                .height = height,
                                .src = {src, srcStride},
                                .dst = {dst, dstStride},
                                .row = row,
                                .column = column,
                                .rowLength = rowLength,
                                .columnLength = columnLength,
                                .borderType = borderType,
                                .borderValue = borderValue,
                                .frame = frame,
                                .interior = interior,
                                // A border value counts like a sum, even where all taps are 0.
                                .narrow = std::max<int64_t>(largest, 255) * all <= INT16_MAX};
    return largest <= INT16_MAX ? convolveSeparable<Lines, int16_t>(call)
                                : convolveSeparable<Lines, int32_t>(call);
}

} // namespace nmb
