// Separable convolution, row by row: first down the columns, then along the row of these sums. Sums is a
// class with the code of the portable or the vector variant for kernels of "count" taps:
//
//     down(n, to, rows, taps, count)           writes n sums down the columns; rows(i) is multiplied by
//                                              taps[i]
//     across(n, to, line, taps, count, fits)   writes n sums along "line", a row of such sums, saturated to
//                                              16 bits; "fits" says that they can't exceed 16 bits
#pragma once

#include "core/rows.h"
#include "core/scratch.h"
#include "filters/functions.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <numeric>

namespace nmb::filters {

// What the caller promises about a kernel's taps. Any other value is invalid.
enum KernelHint : uint32_t { general, symmetric, antisymmetric };

struct SeparableKernel {
    const int16_t* taps;
    uint32_t length;
    uint32_t hint; // a KernelHint, or an invalid value from the caller

    uint32_t reach() const { return length / 2; }
    bool hasValidHint() const { return hint <= antisymmetric; }
};

// The taps in reverse order: correlating with them is convolving with the kernel. "given" has the caller's
// taps. In "mirrored" one half is the mirror image of the other, as the hint promises; firstHalf says that
// the first half of the caller's taps is the one that is kept.
struct FlippedKernel {
    int16_t *given, *mirrored;

    FlippedKernel(const SeparableKernel& kernel, int16_t* memory, bool firstHalf)
        : given(memory), mirrored(memory + kernel.length)
    {
        const uint32_t length = kernel.length, half = kernel.reach();
        std::reverse_copy(kernel.taps, kernel.taps + length, given);
        std::copy_n(given, length, mirrored);
        if (kernel.hint != symmetric && kernel.hint != antisymmetric)
            return;
        for (uint32_t i = 0; i < half; ++i) {
            // In reverse order, the first half of the caller's taps comes last.
            const uint32_t opposite = length - 1 - i;
            const int16_t tap = mirrored[firstHalf ? opposite : i];
            mirrored[firstHalf ? i : opposite] = static_cast<int16_t>(kernel.hint == symmetric ? tap : -tap);
        }
        if (kernel.hint == antisymmetric)
            mirrored[half] = 0;
    }
};

struct SeparableCall {
    uint32_t width, height;
    Plane<const uint8_t> src;
    Plane<int16_t> dst;
    SeparableKernel row, column;
    bool firstHalf;
    nmbBorderType borderType;
    int32_t borderValue;
    bool frame, interior; // whether to write the pixels whose window leaves the image, and the others
    bool shortColumns;    // sums of the column kernel fit 16 bits
    bool shortSums;       // sums of the row kernel fit 16 bits too

    // True if the row kernel's hint is invalid. Such a call fails, but only after it has written the pixels
    // whose window leaves the image on the left: callers may rely on these.
    bool refusesRow() const { return interior && !row.hasValidHint(); }
};

// Columns from "from" to before "to" that are filtered with the same taps.
struct Run {
    uint32_t from = 0, to = 0;
    const int16_t* taps = nullptr;

    uint32_t count() const { return to - from; }
};

// What is calculated for a row: the column kernel is applied in all columns, and the row kernel then in those
// of "results".
struct RowPlan {
    const int16_t* columnTaps;
    std::array<Run, 3> results;
};

// isInside says that the windows of this row don't reach above or below the image. The mirrored column kernel
// is used in such rows, the mirrored row kernel in the columns whose windows don't reach beside the image.
// All other pixels, and all if only the frame is written, get the taps as given.
inline RowPlan planRow(const SeparableCall& call, const FlippedKernel& row, const FlippedKernel& column,
                       bool isInside)
{
    const uint32_t width = call.width, reach = call.row.reach();
    // The columns before "left" and those from "right" on belong to the frame.
    const uint32_t left = std::min(reach, width), right = std::max(left, width - left);
    const bool whole = call.interior || !isInside;
    const int16_t* const middleTaps = call.interior ? row.mirrored : row.given;

    RowPlan plan = {isInside && call.interior ? column.mirrored : column.given, {}};
    const Run leftFrame = {0, left, row.given}, rightFrame = {right, width, row.given};
    const Run middle = {left, right, middleTaps};
    if (call.refusesRow())
        plan.results = {{call.frame ? leftFrame : Run()}};
    else if (!call.frame)
        plan.results = {{middle}};
    else if (!whole)
        plan.results = {{leftFrame, rightFrame}};
    else if (std::equal(row.given, row.given + call.row.length, middleTaps))
        plan.results = {{{0, width, row.given}}};
    else
        plan.results = {{leftFrame, middle, rightFrame}};
    return plan;
}

// T is the type of the column kernel's sums: int16_t where they fit, else int32_t.
template <class Sums, class T>
nmbResult convolveSeparable(const SeparableCall& call)
{
    const uint32_t width = call.width, reachX = call.row.reach(), reachY = call.column.reach();
    const uint32_t rowLength = call.row.length, columnLength = call.column.length;
    const bool fill = call.borderType == NIMBRO_BORDER_FILL;
    const ScratchParts<const uint8_t*, T, int16_t> memory(
        {columnLength, Size(width) + reachX * Size(2), (Size(rowLength) + columnLength) * 2});
    if (!memory)
        return NIMBRO_RESULT_NO_MEMORY;
    const auto [rows, line, taps] = memory.parts();
    const FlippedKernel row(call.row, taps, call.firstHalf);
    const FlippedKernel column(call.column, taps + 2 * size_t(rowLength), call.firstHalf);
    const RowPlan insidePlan = planRow(call, row, column, true);
    const RowPlan framePlan = planRow(call, row, column, false);

    for (int64_t y = 0; y < call.height; ++y) {
        const bool isInside = y >= reachY && y + reachY < call.height;
        if (!isInside && !call.frame)
            continue;
        const RowPlan& plan = isInside ? insidePlan : framePlan;
        // The column kernel's taps from "first" to before "last" are multiplied by rows of pixels. The others
        // lie outside the image and are multiplied by the border value.
        const auto first = uint32_t(fill ? std::max<int64_t>(reachY - y, 0) : 0);
        const auto last =
            uint32_t(fill ? std::min<int64_t>(call.height - y + reachY, columnLength) : columnLength);
        for (uint32_t i = first; i < last; ++i)
            rows[i] = call.src.row(size_t(std::clamp<int64_t>(y + i - reachY, 0, call.height - 1)));

        T* const sums = line + reachX;
        const int16_t* const columnTaps = plan.columnTaps;
        Sums::down(
            width, sums, [=, rows = rows + first](size_t i) { return rows[i]; }, columnTaps + first,
            last - first);
        const uint32_t tapsOutside = std::accumulate(columnTaps + last, columnTaps + columnLength,
                                                     std::accumulate(columnTaps, columnTaps + first, 0u));
        const uint32_t outside = tapsOutside * uint32_t(call.borderValue);
        for (uint32_t x = 0; outside && x < width; ++x) {
            const uint32_t sum = uint32_t(sums[x]) + outside;
            sums[x] = call.shortColumns ? int16_t(sum) : T(sum);
        }
        if (call.frame) {
            std::fill_n(line, reachX, fill ? T(call.borderValue) : line[reachX]);
            std::fill_n(line + reachX + width, reachX, fill ? T(call.borderValue) : line[reachX + width - 1]);
        }
        for (const Run& run : plan.results)
            if (run.count())
                Sums::across(run.count(), call.dst.row(size_t(y)) + run.from, line + run.from, run.taps,
                             rowLength, call.shortSums);
    }
    return call.refusesRow() ? NIMBRO_RESULT_BAD_ARGUMENT : NIMBRO_RESULT_OK;
}

// firstHalf says which half of a symmetric or antisymmetric kernel counts: the first for the portable
// variant, the last for the vector variant.
template <class Sums, bool firstHalf>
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
    // The caller's hints for column kernels are numbered on from those for row kernels: 3 and 4 mean
    // symmetric and antisymmetric.
    const uint32_t hint = columnHint ? uint32_t(columnHint) - NIMBRO_KERNEL_ANTISYMMETRIC_X : 0;
    if (interior && (hint > antisymmetric || (columnHint && !hint)))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    if (!interior && !frame)
        return NIMBRO_RESULT_OK;

    // The column kernel's largest sum is "positive", for an image that is white (255) under its positive taps
    // and black under the others; its smallest one is -negative. "all" is the sum of the row kernel's taps
    // without their signs.
    int64_t positive = 0, negative = 0, all = 0;
    for (uint32_t i = 0; i < columnLength; ++i)
        (columnKernel[i] > 0 ? positive : negative) += 255 * std::abs(columnKernel[i]);
    for (uint32_t i = 0; i < rowLength; ++i)
        all += std::abs(rowKernel[i]);
    const int64_t largest = std::max(positive, negative);
    const SeparableCall call = {
        .width = width,
        .height = height,
        .src = {src, srcStride},
        .dst = {dst, dstStride},
        .row = {rowKernel, rowLength, uint32_t(rowHint)},
        .column = {columnKernel, columnLength, hint},
        .firstHalf = firstHalf,
        .borderType = borderType,
        .borderValue = borderValue,
        .frame = frame,
        .interior = interior,
        .shortColumns = largest <= INT16_MAX,
        // The border value stands beside the image in place of a sum of the column kernel. So the row kernel
        // is multiplied by up to 255 even where all column taps are 0.
        .shortSums = std::max<int64_t>(largest, 255) * all <= INT16_MAX};
    // The caller's border value may exceed a byte. With shortSums its low 16 bits are used, else the whole
    // value. If that doesn't fit 16 bits, all sums of the column kernel are stored in 32 bits.
    const bool fits = call.shortSums || borderValue == int16_t(borderValue);
    return call.shortColumns && fits ? convolveSeparable<Sums, int16_t>(call)
                                     : convolveSeparable<Sums, int32_t>(call);
}

} // namespace nmb::filters

// Defines a variant of nmbFilterConvSepMxNs16. The file that uses this macro must have a class SeparableSums.
#define NMB_CONVOLVE_SEPARABLE(name, firstHalf)                                                              \
    nmbResult name(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,            \
                   const int16_t* rowKernel, uint32_t rowKernelLength, nmbSepKernelType rowSymmetry,         \
                   const int16_t* colKernel, uint32_t colKernelLength, nmbSepKernelType colSymmetry,         \
                   int16_t* dst, uint32_t dstStride, nmbBorderType borderType, int32_t borderValue,          \
                   nmbFilterRegion mode)                                                                     \
    {                                                                                                        \
        return convolveSeparable<SeparableSums, firstHalf>(                                                  \
            src, srcWidth, srcHeight, srcStride, rowKernel, rowKernelLength, rowSymmetry, colKernel,         \
            colKernelLength, colSymmetry, dst, dstStride, borderType, borderValue, mode);                    \
    }
