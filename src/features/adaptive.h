// Harris corners with positions between the pixels. Scores are divided by the gradients' strength in a wider
// neighbourhood, so that places with little contrast have corners too. Beyond its edges the image counts as
// black.
#pragma once

#include "core/rows.h"
#include "core/scratch.h"
#include "features/corners.h"
#include "features/functions.h"
#include "nimbro/filters.h"

#include <algorithm>
#include <array>
#include <utility>

namespace nmb::features {

// Gradients come from two filters of five taps: one smooths along one axis, the other differentiates along
// the other axis. The derivative is positive where the brightness falls; as gradients are only multiplied
// with each other, the sign has no effect.
constexpr int16_t smoothing[] = {39, 255, 437, 255, 39}, derivative[] = {112, 283, 0, -283, -112};

// Gaussian kernels with standard deviations of 2 and 4 pixels, in 1/32768.
constexpr int16_t narrow[] = {73, 287, 885, 2124, 3969, 5774, 6543, 5774, 3969, 2124, 885, 287, 73};
constexpr int16_t wide[] = {36,   75,   144,  260,  443,  708,  1063, 1499, 1986, 2471, 2889, 3173, 3274,
                            3173, 2889, 2471, 1986, 1499, 1063, 708,  443,  260,  144,  75,   36};

// Products of gradients are also calculated for a frame of this width around the image.
constexpr uint32_t frame = 2;

// The products xx, yy and xy of the gradients in x and y: pointers to three planes of width + 2 * frame
// columns, or to the same row in each of them.
using Products = std::array<int16_t*, 3>;

// The peak of the parabola through the scores at position - 1, position and position + 1, in steps of 1/128
// pixel.
inline float peakPosition(uint32_t position, int32_t before, int32_t score, int32_t after)
{
    constexpr int32_t limit = 1 << 22;
    const int32_t slope = std::clamp((after - before) >> 1, -limit, limit);
    const int32_t bend = ((after + before) >> 1) - score;
    const int32_t offset = -128 * slope / (2 * (bend ? bend : 1));
    return static_cast<float>(int32_t(position) * 128 + offset) * (1 / 128.f);
}

// The number of zeros on each side of the buffered rows: the horizontal filter reads two pixels beyond the
// frame.
constexpr uint32_t padding = frame + 2;

// Writes the products of all gradients to "planes". "rows" is working memory for two rows of
// width + 2 * padding values, "black" for a row of pixels.
template <class Kernels>
void setProducts(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride, const Products& planes,
                 int32_t* rows, uint8_t* black)
{
    const uint32_t length = width + 2 * padding;
    std::fill_n(rows, size_t(length) * 2, 0);
    std::fill_n(black, width, uint8_t(0));
    int32_t *const smooth = rows + padding, *const slope = smooth + length;
    for (uint32_t y = 0; y < height + 2 * frame; ++y) {
        const uint8_t* around[5];
        for (uint32_t i = 0; i < 5; ++i) {
            const uint32_t row = y + i - frame - 2; // above the image it wraps to a number beyond the height
            around[i] = row < height ? src + size_t(row) * stride : black;
        }
        Kernels::filterColumns(around, width, smooth, slope);
        const size_t first = size_t(y) * (width + 2 * frame);
        Kernels::filterRows(smooth - frame, slope - frame, width + 2 * frame,
                            {planes[0] + first, planes[1] + first, planes[2] + first});
    }
}

struct Position {
    uint32_t x, y;
};

// Writes the corners' exact positions to xy, column by column, and returns their number, at most "capacity".
// As corners are found row by row, "found" keeps them until it is known where each column begins in the list;
// it has room for all pixels, and nextInColumn for all columns.
template <class Kernels>
uint32_t listCorners(const int32_t* scores, uint32_t width, uint32_t height, int32_t threshold,
                     Position* found, uint32_t* nextInColumn, float* xy, uint32_t capacity)
{
    size_t numFound = 0;
    std::fill_n(nextInColumn, width, 0);
    const InnerRange inColumns(width, 2), inRows(height, 2);
    for (uint32_t y = inRows.begin; y < inRows.end; ++y)
        Kernels::eachPeak(scores + size_t(y) * width, width, threshold, inColumns, [&](uint32_t x) {
            found[numFound++] = {x, y};
            ++nextInColumn[x];
        });
    uint32_t count = 0;
    for (uint32_t x = 0; x < width; ++x)
        count += std::exchange(nextInColumn[x], count);
    for (const Position* at = found; at != found + numFound; ++at) {
        const uint32_t index = nextInColumn[at->x]++;
        if (index >= capacity)
            continue;
        const int32_t* const score = scores + size_t(at->y) * width + at->x;
        xy[size_t(2) * index] = peakPosition(at->x, score[-1], score[0], score[1]);
        xy[size_t(2) * index + 1] = peakPosition(at->y, score[-ptrdiff_t(width)], score[0], score[width]);
    }
    return std::min(count, capacity);
}

// Finds the corners, writes their positions to xy and returns their number. "capacity" is the number of
// corners for which xy has room. Kernels is a class of the portable or the vector variant, with
//
//     filterColumns(rows, width, smooth, slope)
//         filters five rows of "width" pixels vertically: smoothed to "smooth", differentiated to "slope"
//     filterRows(smooth, slope, n, products)
//         makes n gradients in x and in y of these by filtering horizontally, and writes their products
//     setScores(narrow, wide, n, scores)
//         writes the Harris scores of n pixels from their narrowly smoothed products, each divided by the
//         gradients' strength in the wider neighbourhood: (xx + yy)^2 / 40000. "wide" has no xy
//     eachPeak(scores, width, threshold, columns, found)
//         calls found(x) for each corner in a row of scores; "width" is the distance of rows, "columns" the
//         part of the row that is searched
template <class Kernels>
uint32_t findAdaptive(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride, float* xy,
                      uint32_t capacity, int32_t threshold)
{
    const uint32_t planeWidth = width + 2 * frame, planeHeight = height + 2 * frame;
    const Size area = (Size(width) + 2 * frame) * (Size(height) + 2 * frame);
    const ScratchParts<int16_t, int32_t, uint32_t, int32_t, uint8_t> memory(
        {area * 7, area, width, (Size(width) + 2 * padding) * 2, width});
    if (!capacity || !memory)
        return 0;
    int16_t* planes;
    int32_t *scores, *rows;
    uint32_t* nextInColumn;
    uint8_t* black;
    std::tie(planes, scores, nextInColumn, rows, black) = memory.parts();
    const auto plane = [&](size_t i) { return planes + i * area.value(); };
    const Products products = {plane(0), plane(1), plane(2)}, smooth = {plane(3), plane(4), plane(5)};
    setProducts<Kernels>(src, width, height, stride, products, rows, black);
    const auto blur = [&](const auto& kernel, const int16_t* from, int16_t* to) {
        nmbFilterCorrSepNxNs16(kernel, std::size(kernel), from, planeWidth, planeHeight, planeWidth * 2,
                               plane(6), to, planeWidth * 2);
    };
    for (size_t i = 0; i < 3; ++i)
        blur(narrow, products[i], smooth[i]);
    // Results take the place of products that aren't needed any more.
    const Products strength = {products[2], products[0]};
    blur(wide, products[0], strength[0]);
    blur(wide, products[1], strength[1]);
    for (size_t y = 0; y < height; ++y) {
        const size_t first = (y + frame) * planeWidth + frame;
        Kernels::setScores({smooth[0] + first, smooth[1] + first, smooth[2] + first},
                           {strength[0] + first, strength[1] + first}, width, scores + y * width);
    }

    return listCorners<Kernels>(scores, width, height, threshold, reinterpret_cast<Position*>(planes),
                                nextInColumn, xy, capacity);
}

// Whether a score is above the threshold, compared as floats, and none in the 5 x 5 pixels around is higher.
inline bool isAdaptivePeak(const int32_t* score, uint32_t width, int32_t threshold)
{
    if (!(static_cast<float>(*score) > static_cast<float>(threshold)))
        return false;
    for (ptrdiff_t y = -2; y <= 2; ++y)
        for (ptrdiff_t x = -2; x <= 2; ++x)
            if (score[y * ptrdiff_t(width) + x] > *score)
                return false;
    return true;
}

} // namespace nmb::features
