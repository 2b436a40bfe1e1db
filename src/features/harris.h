// Corner detectors with a score from the products of gradients, smoothed over 5 x 5 pixels. A corner has the
// highest score in the 5 x 5 pixels around it. A few image rows are processed at once, with buffers for the
// state of the vertical smoothing, and for the scores of these rows and of the four before them.
#pragma once

#include "core/assertion.h"
#include "core/scratch.h"
#include "features/corners.h"
#include "features/functions.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace nmb::features {

// The Harris score det - trace^2 / 16 of the matrix (xx xy, xy yy), which has the smoothed products of the
// gradients.
struct HarrisScore {
    using Type = int32_t;

    int32_t threshold;

    int32_t operator()(int32_t xx, int32_t yy, int32_t xy) const
    {
        return xx * yy - xy * xy - ((xx + yy) * (xx + yy) >> 4);
    }
};

// The smaller eigenvalue of the matrix (xx xy, xy yy):
//     (xx + yy) / 2 - sqrt(xy^2 + ((xx - yy) / 2)^2)
// A comparison without the slow root shows which scores are below the threshold. These are set to minus
// infinity, so that any corner beside them is higher.
struct EigenvalueScore {
    using Type = float;
    // nearlyOne leaves a margin for rounding: scores near the threshold are calculated.
    static constexpr float nearlyOne = 0.99999f, none = -std::numeric_limits<float>::infinity();

    float threshold;

    float operator()(int32_t xx, int32_t yy, int32_t xy) const
    {
        const float halfX = static_cast<float>(xx) * 0.5f, halfY = static_cast<float>(yy) * 0.5f;
        const float mean = halfX + halfY, difference = halfX - halfY, mixed = static_cast<float>(xy);
        const float square = mixed * mixed + difference * difference, left = mean - threshold;
        return left > 0 && left * left > square * nearlyOne ? smaller(mean, square) : none;
    }

    static float smaller(float mean, float square)
    {
        return static_cast<float>(double(mean) - std::sqrt(double(square)));
    }
};

// The buffered rows. They are longer than the image is wide, as vector code writes whole blocks.
template <class Score, uint32_t rowsAtOnce>
struct HarrisRows {
    static constexpr uint32_t padding = 16, count = rowsAtOnce + 4;

    uint32_t pitch;
    Score* scores;     // "count" rows: that of image row y has the index y % count
    int16_t* products; // three rows; the vector variant keeps other things here, which begin as bytes of 255
    int32_t* sums;     // the vertical smoothing's last sums: four for each product of a column

    int16_t* productRow(uint32_t i) const { return products + size_t(i) * pitch; }
    Score* scoresOf(uint32_t y) const { return scores + size_t(y % count) * pitch; }
};

// Kernels is a class of the portable or the vector variant, with
//
//     rowsAtOnce
//         the number of image rows that are best processed at once
//     addRows(scoring, src, width, stride, y, n, rows)
//         adds the image rows y to y + n - 1, of which the first begins at "src", to the buffers. Writes the
//         scores of the rows y - 2 to y + n - 3 by the formula of "scoring". The first valid scores are those
//         of the third row added.
//     eachCandidate(threshold, row, above, below, columns, found)
//         calls found(x) for the scores above the threshold in the range "columns" of a row of scores, until
//         found returns false. With the rows above and below it may leave out scores that aren't the highest
//         of their neighbours.

// Whether a score is higher than all others in the 5 x 5 pixels around it.
template <class Rows>
bool isPeak(const Rows& rows, uint32_t x, uint32_t y)
{
    const auto score = rows.scoresOf(y)[x];
    for (uint32_t i = 0; i < 5; ++i) {
        const auto* const scores = rows.scoresOf(y - 2 + i) + x;
        for (int dx = -2; dx <= 2; ++dx)
            if ((i != 2 || dx) && !(score > scores[dx]))
                return false;
    }
    return true;
}

// Calls found(x, y) for each corner, until found returns false.
template <class Kernels, class Scoring, class Found>
void findPeaks(const Scoring& scoring, const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
               uint32_t border, const HarrisRows<typename Scoring::Type, Kernels::rowsAtOnce>& rows,
               Found found)
{
    const uint32_t distance = std::max(border, 5u);
    const InnerRange inColumns(width, distance), inRows(height, distance);
    if (inColumns.empty() || inRows.empty())
        return;
    std::fill_n(rows.sums, size_t(12) * rows.pitch, 0);
    std::fill_n(rows.products, size_t(3) * rows.pitch, -1);
    bool isWanted = true;
    const uint32_t end = inRows.end + 4;
    for (uint32_t first = inRows.begin - 4, n; isWanted && first < end; first += n) {
        n = std::min(Kernels::rowsAtOnce, end - first);
        Kernels::addRows(scoring, src + size_t(first) * stride, width, stride, first, n, rows);
        // Scores now reach down to row first + n - 3. Corners need two rows of scores below them.
        for (uint32_t y = std::max(first, inRows.begin + 4) - 4; isWanted && y + 4 < first + n; ++y) {
            Kernels::eachCandidate(scoring.threshold, rows.scoresOf(y), rows.scoresOf(y - 1),
                                   rows.scoresOf(y + 1), inColumns,
                                   [&](uint32_t x) { return isWanted = !isPeak(rows, x, y) || found(x, y); });
        }
    }
}

// Scratch memory for the buffered rows. Converts to false when there is none.
template <class Score, uint32_t rowsAtOnce>
class HarrisMemory {
    using Rows = HarrisRows<Score, rowsAtOnce>;

public:
    HarrisMemory(uint32_t width, unsigned alignment)
        : pitch_(Size(width) + Rows::padding),
          memory_({pitch_ * Rows::count, pitch_ * 3, pitch_ * 12}, alignment)
    {
    }

    explicit operator bool() const { return bool(memory_); }
    Rows rows() const
    {
        const auto [scores, products, sums] = memory_.parts();
        return {pitch_.value(), scores, products, sums};
    }

private:
    const Size pitch_;
    const ScratchParts<Score, int16_t, int32_t> memory_;
};

// Finds Harris corners: the common part of nmbCornerHarrisu8 and nmbCornerHarrisInMasku8. logLine is the
// source line that the log names when there is no memory.
template <class Kernels>
void findHarris(int logLine, const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                uint32_t border, Corners corners, int32_t threshold, const BitMask& mask)
{
    if (!mask.fits() || corners.full())
        return;
    const HarrisMemory<int32_t, Kernels::rowsAtOnce> memory(width, unalignedScratch);
    if (!memory)
        return logAssertion("src/cpu/nimbroHarrisC", logLine, "corner && grads && blurgrads");
    findPeaks<Kernels>(HarrisScore{threshold}, src, width, height, stride, border, memory.rows(),
                       [&](uint32_t x, uint32_t y) {
                           if (!mask.excludes(x, y))
                               corners.add(x, y);
                           return !corners.full();
                       });
}

// The smallest whole number that isn't below "limit" when it is rounded to a float.
inline int64_t wholeFrom(float limit)
{
    const double middle = (double(limit) + double(std::nextafter(limit, 0.f))) / 2;
    const int64_t whole = int64_t(std::ceil(std::min(middle, 9e18)));
    return whole + (static_cast<float>(whole) < limit);
}

// Whether the square of a listed corner's distance from (x, y) is below the limit. Inlined into the search
// for peaks, this loop would have no registers.
[[gnu::noinline]] inline bool hasCornerNearby(const Corners& corners, uint32_t x, uint32_t y,
                                              int64_t squareLimit)
{
    for (size_t i = corners.count(); i-- > 0;) {
        const int32_t dx = int32_t(corners[i][0] - x), dy = int32_t(corners[i][1] - y);
        const int64_t rowsSquared = int64_t(dy) * dy;
        if (rowsSquared >= squareLimit)
            return false; // the list is sorted by rows: all corners before this one are too far above, too
        if (int64_t(dx) * dx + rowsSquared < squareLimit)
            return true;
    }
    return false;
}

template <class Kernels>
nmbResult findGoodFeatures(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                           float minDistance, uint32_t border, float threshold, Corners corners)
{
    const HarrisMemory<float, Kernels::rowsAtOnce> memory(width, 16);
    if (!memory)
        return NIMBRO_RESULT_NO_MEMORY;
    if (corners.full())
        return NIMBRO_RESULT_OK;
    const int64_t squareLimit = minDistance > 1 ? wholeFrom(minDistance * minDistance) : 0;
    findPeaks<Kernels>(EigenvalueScore{threshold}, src, width, height, stride, border, memory.rows(),
                       [&](uint32_t x, uint32_t y) {
                           if (!hasCornerNearby(corners, x, y, squareLimit))
                               corners.add(x, y);
                           return !corners.full();
                       });
    return NIMBRO_RESULT_OK;
}

// Finds the highest Harris score in the 5 x 5 pixels around a position, and returns 1. Returns 0 if all
// scores are negative, or if the position is too near to the image's border.
template <class Kernels>
uint32_t findLocalMaximum(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride, uint32_t posX,
                          uint32_t posY, uint32_t* maxX, uint32_t* maxY, uint32_t* maxScore)
{
    constexpr uint32_t size = 11, half = size / 2;
    if (!InnerRange(width, half).has(posX) || !InnerRange(height, half).has(posY))
        return 0;
    // The patch is rotated by 180 degrees, because this function defines gradients with the opposite sign:
    // halving rounds them down, so -5 becomes -3 and 5 becomes 2.
    uint8_t patch[size * size];
    for (uint32_t y = 0; y < size; ++y) {
        const uint8_t* const row = src + size_t(posY + half - y) * stride + posX - half;
        std::reverse_copy(row, row + size, patch + size_t(y) * size);
    }
    constexpr uint32_t atOnce = Kernels::rowsAtOnce;
    using Rows = HarrisRows<int32_t, atOnce>;
    constexpr uint32_t pitch = size + Rows::padding;
    int32_t scores[Rows::count * pitch], sums[12 * pitch] = {};
    int16_t products[3 * pitch];
    const Rows rows = {pitch, scores, products, sums};
    for (uint32_t y = 1; y < size - 1; y += atOnce)
        Kernels::addRows(HarrisScore{-1}, patch + size_t(y) * size, size, size, y,
                         std::min(atOnce, size - 1 - y), rows);

    int32_t best = -1;
    for (uint32_t y = 0; y < 5; ++y)
        for (uint32_t x = 0; x < 5; ++x) {
            const int32_t score = rows.scoresOf(size - 4 - y)[size - 4 - x];
            if (score > best) {
                best = score;
                *maxX = posX + x - 2;
                *maxY = posY + y - 2;
            }
        }
    if (best < 0)
        return 0;
    *maxScore = uint32_t(best);
    return 1;
}

} // namespace nmb::features

// Defines the functions of a variant: C (portable) or V (vector).
#define NMB_HARRIS(variant, Kernels)                                                                         \
    void nmbCornerHarrisu8##variant(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,    \
                                    uint32_t border, uint32_t* xy, uint32_t nCornersMax,                     \
                                    uint32_t* numcorners, int32_t threshold)                                 \
    {                                                                                                        \
        findHarris<Kernels>(188, src, width, height, stride, border, {xy, nCornersMax, numcorners},          \
                            threshold, {});                                                                  \
    }                                                                                                        \
    void nmbCornerHarrisInMasku8##variant(const uint8_t* srcImg, uint32_t width, uint32_t height,            \
                                          uint32_t stride, uint32_t border, uint32_t* xy,                    \
                                          uint32_t nCornersMax, uint32_t* numcorners, int32_t threshold,     \
                                          const uint8_t* bitMask, uint32_t maskWidth, uint32_t maskHeight)   \
    {                                                                                                        \
        findHarris<Kernels>(922, srcImg, width, height, stride, border, {xy, nCornersMax, numcorners},       \
                            threshold, {bitMask, maskWidth, maskHeight, width, height});                     \
    }                                                                                                        \
    uint32_t nmbLocalHarrisMaxu8##variant(const uint8_t* src, uint32_t width, uint32_t height,               \
                                          uint32_t stride, uint32_t posX, uint32_t posY, uint32_t* maxX,     \
                                          uint32_t* maxY, uint32_t* maxScore)                                \
    {                                                                                                        \
        return findLocalMaximum<Kernels>(src, width, height, stride, posX, posY, maxX, maxY, maxScore);      \
    }                                                                                                        \
    nmbResult nmbGoodFeatureToTracku8##variant(                                                              \
        const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride, float minDistance,             \
        uint32_t border, float threshold, uint32_t* xy, uint32_t nCornersMax, uint32_t* numcorners)          \
    {                                                                                                        \
        return findGoodFeatures<Kernels>(src, width, height, stride, minDistance, border, threshold,         \
                                         {xy, nCornersMax, numcorners});                                     \
    }
