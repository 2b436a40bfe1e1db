// Corners by the gradients around them. An image streams through a few rows: the products of a row's
// gradients, their sums over a window of 5 x 5 pixels, and the scores of five rows, among which a corner has
// the highest.
#pragma once

#include "core/assertion.h"
#include "core/scratch.h"
#include "features/corners.h"
#include "features/functions.h"

#include <cmath>
#include <limits>

namespace nmb::features {

// Of a pixel's smoothed products: their determinant, less a sixteenth of their trace's square.
struct HarrisScore {
    using Type = int32_t;

    int32_t threshold;

    int32_t operator()(int32_t xx, int32_t yy, int32_t xy) const
    {
        return xx * yy - xy * xy - ((xx + yy) * (xx + yy) >> 4);
    }
};

// The smaller eigenvalue, but minus infinity for most that don't get over the threshold: these are lower than
// every corner in any case, and roots take long.
struct EigenvalueScore {
    using Type = float;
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

// The rows between an image and its corners. They have room for the last vector.
template <class Score>
struct HarrisRows {
    static constexpr uint32_t room = 16;

    uint32_t pitch;
    Score* scores;     // of five rows: image row y stands in row y % 5
    int16_t* products; // of the last row's gradients: a plane each for xx, yy and xy
    int32_t* sums;     // 12 for each column, which go on from row to row

    int16_t* plane(uint32_t i) const { return products + size_t(i) * pitch; }
    Score* scoresOf(uint32_t y) const { return scores + size_t(y % 5) * pitch; }
};

// Takes in an image's next row. Once there are five, the row two above it gets its scores.
template <class Kernels, class Scoring, class Rows>
void takeRow(const Scoring& scoring, const uint8_t* row, uint32_t width, uint32_t stride, uint32_t y,
             const Rows& rows)
{
    Kernels::setProducts(row, width, stride, rows);
    Kernels::setScores(scoring, width, rows, rows.scoresOf(y + 3));
}

template <class Score>
bool isPeak(const Score* const (&rows)[5], uint32_t x)
{
    const Score score = rows[2][x];
    for (int y = 0; y < 5; ++y)
        for (int beside = -2; beside <= 2; ++beside)
            if ((y != 2 || beside) && !(score > rows[y][ptrdiff_t(x) + beside]))
                return false;
    return true;
}

// Calls found(x, y) for each score above the threshold that is the highest of its 5 x 5, until that returns
// false.
template <class Kernels, class Scoring, class Found>
void findPeaks(const Scoring& scoring, const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
               uint32_t border, const HarrisRows<typename Scoring::Type>& rows, Found found)
{
    const uint32_t distance = std::max(border, 5u);
    const Inner inColumns(width, distance), inRows(height, distance);
    if (inColumns.empty() || inRows.empty())
        return;
    std::fill_n(rows.sums, size_t(12) * rows.pitch, 0);
    std::fill_n(rows.products, size_t(3) * rows.pitch, int16_t(0)); // vectors see some behind a row
    bool go = true;
    for (uint32_t last = inRows.begin - 4; go && last < inRows.end + 4; ++last) {
        takeRow<Kernels>(scoring, src + size_t(last) * stride, width, stride, last, rows);
        const uint32_t y = last - 4;
        if (last < inRows.begin + 4)
            continue;
        const typename Scoring::Type* around[5];
        for (uint32_t i = 0; i < 5; ++i)
            around[i] = rows.scoresOf(y + 3 + i);
        Kernels::eachCandidate(scoring.threshold, around[2], around[1], around[3], inColumns,
                               [&](uint32_t x) { return go = !isPeak(around, x) || found(x, y); });
    }
}

// The memory of a search, from a pool that may be empty.
template <class Score>
class HarrisMemory {
public:
    HarrisMemory(uint32_t width, unsigned alignment)
        : pitch_(Size(width) + HarrisRows<Score>::room),
          memory_({pitch_ * 5, pitch_ * 3, pitch_ * 12}, alignment)
    {
    }

    explicit operator bool() const { return bool(memory_); }
    HarrisRows<Score> rows() const
    {
        const auto [scores, products, sums] = memory_.parts();
        return {pitch_.value(), scores, products, sums};
    }

private:
    const Size pitch_;
    const ScratchParts<Score, int16_t, int32_t> memory_;
};

// The line is that of the message when there is no memory.
template <class Kernels>
void findHarris(int line, const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                uint32_t border, Corners corners, int32_t threshold, const BitMask& mask)
{
    if (!mask.fits() || corners.full())
        return;
    const HarrisMemory<int32_t> memory(width, unalignedScratch);
    if (!memory)
        return logAssertion("src/cpu/nimbroHarrisC", line, "corner && grads && blurgrads");
    findPeaks<Kernels>(HarrisScore{threshold}, src, width, height, stride, border, memory.rows(),
                       [&](uint32_t x, uint32_t y) {
                           if (!mask.excludes(x, y))
                               corners.add(x, y);
                           return !corners.full();
                       });
}

// Whether a corner has one before it in the list that is nearer than the distance.
inline bool isCrowded(const Corners& corners, uint32_t x, uint32_t y, float distance)
{
    const float least = distance * distance;
    for (size_t i = corners.count(); i-- > 0;) {
        const int64_t wayX = int64_t(corners[i][0]) - x, wayY = int64_t(corners[i][1]) - y;
        if (!(static_cast<float>(wayY * wayY) < least))
            return false; // the others are higher still
        if (static_cast<float>(wayX * wayX + wayY * wayY) < least)
            return true;
    }
    return false;
}

template <class Kernels>
nmbResult findGoodFeatures(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride,
                           float minDistance, uint32_t border, float threshold, Corners corners)
{
    const HarrisMemory<float> memory(width, 16);
    if (!memory)
        return NIMBRO_RESULT_NO_MEMORY;
    if (corners.full())
        return NIMBRO_RESULT_OK;
    findPeaks<Kernels>(EigenvalueScore{threshold}, src, width, height, stride, border, memory.rows(),
                       [&](uint32_t x, uint32_t y) {
                           if (!(minDistance > 1) || !isCrowded(corners, x, y, minDistance))
                               corners.add(x, y);
                           return !corners.full();
                       });
    return NIMBRO_RESULT_OK;
}

// The highest score of the 5 x 5 pixels around a position.
template <class Kernels>
uint32_t findLocalMaximum(const uint8_t* src, uint32_t width, uint32_t height, uint32_t stride, uint32_t posX,
                          uint32_t posY, uint32_t* maxX, uint32_t* maxY, uint32_t* maxScore)
{
    constexpr uint32_t size = 11, half = size / 2;
    if (!Inner(width, half).has(posX) || !Inner(height, half).has(posY))
        return 0;
    // Turned by half a circle: here gradients count to the other side, which rounds them differently.
    uint8_t patch[size * size];
    for (uint32_t y = 0; y < size; ++y) {
        const uint8_t* const row = src + size_t(posY + half - y) * stride + posX - half;
        std::reverse_copy(row, row + size, patch + size_t(y) * size);
    }
    constexpr uint32_t pitch = size + HarrisRows<int32_t>::room;
    int32_t scores[5 * pitch], sums[12 * pitch] = {};
    int16_t products[3 * pitch] = {};
    const HarrisRows<int32_t> rows = {pitch, scores, products, sums};
    for (uint32_t y = 1; y < size - 1; ++y)
        takeRow<Kernels>(HarrisScore{}, patch + size_t(y) * size, size, size, y, rows);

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
