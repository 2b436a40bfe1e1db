// Normalised cross-correlation (NCC) of a patch with the windows around a centre, shared by all searches. For
// a patch p and a window w, both less their means, it is
//
//     sum(p * w) / sqrt(sum(p * p) * sum(w * w))
//
// The code calls these sums the numerator, the patch's variance and the window's variance. From the n pixels
// as they are, each is calculated as
//
//     sum(a * b) - sum(a) * sum(b) / n
#pragma once

#include "core/convert.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <type_traits>

namespace nmb::matching {

// The sums of a window's pixels and of their squares.
template <class Sum>
struct WindowSums {
    uint32_t sum;
    Sum squares;
};

// Integral images of the searched region: entry (x, y) is the sum of the pixels left of column x and above
// row y, modulo 2^32. The sum of the squares of a large window may not fit in 32 bits; therefore the window
// is divided into bands of bandHeight rows, whose sums do fit.
struct Integrals {
    const uint32_t *sums, *squares;
    size_t stride, patchWidth, patchHeight, bandHeight;

    uint32_t sum(size_t x, size_t y) const { return sumOf(sums, x, y, patchHeight); }
    // 32 bits are enough when there is one band.
    template <class Sum>
    Sum sumOfSquares(size_t x, size_t y) const
    {
        if constexpr (std::is_same_v<Sum, uint32_t>)
            return sumOf(squares, x, y, patchHeight);
        Sum sum = 0;
        for (size_t row = 0; row < patchHeight; row += bandHeight)
            sum += sumOf(squares, x, y + row, std::min(bandHeight, patchHeight - row));
        return sum;
    }

private:
    uint32_t sumOf(const uint32_t* table, size_t x, size_t y, size_t rows) const
    {
        const uint32_t *const top = table + y * stride + x, *const bottom = top + rows * stride;
        return bottom[patchWidth] + top[0] - top[patchWidth] - bottom[0];
    }
};

// Calculates sum(a) * sum(b) / n, the term by which the formulas above allow for the means, for n = 64
// pixels.
struct MeansOf64Pixels {
    using Sum = uint32_t;

    static uint32_t product(uint32_t a, uint32_t b) { return (a * b) >> 6; }
    static uint32_t exactSquare(uint32_t a) { return product(a, a); }
};

// As MeansOf64Pixels, for any number of pixels. SumOfSquares must have room for the sum of their squares.
// product() is fast, for the search; exactSquare() is exact, for the result.
template <class SumOfSquares>
struct MeansOfAnyPixels {
    using Sum = SumOfSquares;

    uint32_t pixels;
    float inverse = 1 / static_cast<float>(pixels);

    Sum product(uint32_t a, uint32_t b) const
    {
        const uint64_t product = uint64_t(a) * b;
        if (product > UINT32_MAX) [[unlikely]]
            return toInteger<Sum>(inverse * static_cast<float>(product));
        // ARMv7 converts 32 bits with an instruction, but 64 bits with a call.
        return toInteger<Sum>(inverse * static_cast<float>(static_cast<uint32_t>(product)));
    }
    Sum exactSquare(uint32_t a) const { return static_cast<Sum>(uint64_t(a) * a / pixels); }
};

// The correlation times 128. Rounding can make it a little more than 128 where the contrast is low.
inline int16_t nccScore(float numerator, float patchVariance, float windowVariance)
{
    const float score = numerator * 128.0f / std::sqrt(patchVariance * windowVariance);
    return static_cast<int16_t>(toInteger<int32_t>(score > 0 ? score + 0.5f : score - 0.5f));
}

// The peak of the parabola through three neighbouring scores, as an offset from the middle one.
inline float peakOffset(int16_t before, int16_t middle, int16_t after)
{
    const int16_t curvature = static_cast<int16_t>(4 * middle - 2 * (before + after));
    return curvature ? static_cast<float>(after - before) / static_cast<float>(curvature) : 0;
}

// The score of a search that ended because the contrast was below the threshold.
constexpr int32_t rejectedScore = -127;

// Searches a region for the window that correlates best with a patch. Positions are offsets (dx, dy) from the
// centre of the search, up to halfWidth and halfHeight in both directions.
template <class Means>
class CorrelationSearch {
public:
    using Sum = typename Means::Sum;
    using Difference = std::make_signed_t<Sum>;
    using Sums = WindowSums<Sum>;

    // "numerators" is working memory, with room for integrals.stride * (2 * halfHeight + 1) numbers.
    CorrelationSearch(const Integrals& integrals, Means means, Sums patch, int32_t halfWidth,
                      int32_t halfHeight, float* numerators)
        : patchVariance(static_cast<Difference>(patch.squares - means.product(patch.sum, patch.sum))),
          integrals_(integrals), means_(means), patch_(patch), halfWidth_(halfWidth), halfHeight_(halfHeight),
          numerators_(numerators)
    {
    }

    // Finds the position with the highest correlation, the first one among equals. Row dy is searched from
    // column -extent(dy) to extent(dy), both included. writeDots(dx, dy, n, products) writes the patch's dot
    // products with n windows: the one at (dx, dy) and those to the right of it. Returns false when no window
    // has a positive correlation.
    template <class Extent, class WriteDots>
    bool run(Extent extent, WriteDots writeDots, Sum* products)
    {
        // Correlations are compared by their squares, numerator^2 / variance, multiplied out.
        float bestNumeratorSquared = 1, bestVariance = 1;
        for (int32_t dy = -halfHeight_; dy <= halfHeight_; ++dy) {
            const int32_t half = extent(dy);
            std::fill_n(&numeratorAt(-halfWidth_, dy), 2 * halfWidth_ + 1, 0.0f);
            writeDots(-half, dy, static_cast<uint32_t>(2 * half + 1), products);
            for (int32_t dx = -half; dx <= half; ++dx) {
                const size_t column = size_t(dx + halfWidth_), row = size_t(dy + halfHeight_);
                const uint32_t sum = integrals_.sum(column, row);
                const Difference numerator =
                    static_cast<Difference>(products[dx + half] - means_.product(patch_.sum, sum));
                if (numerator <= 0)
                    continue;
                const Difference variance = static_cast<Difference>(
                    integrals_.template sumOfSquares<Sum>(column, row) - means_.product(sum, sum));
                if (variance <= 0) { // a flat window: its numerator is only a rounding error
                    metFlatWindow = true;
                    continue;
                }
                const float n = static_cast<float>(numerator), d = static_cast<float>(variance);
                numeratorAt(dx, dy) = n;
                if (hasPosition && !(bestVariance * (n * n) > bestNumeratorSquared * d))
                    continue;
                hasPosition = true;
                x = dx;
                y = dy;
                bestNumeratorSquared = n * n;
                bestVariance = d;
            }
        }
        // 1 is also the start value, so a best numerator of exactly 1 counts as "not found".
        return bestNumeratorSquared != 1;
    }

    Difference varianceAt(int32_t dx, int32_t dy) const
    {
        const size_t column = size_t(dx + halfWidth_), row = size_t(dy + halfHeight_);
        return static_cast<Difference>(integrals_.template sumOfSquares<Sum>(column, row) -
                                       means_.exactSquare(integrals_.sum(column, row)));
    }

    // The correlation at a position, times 128; 0 where the patch or the window has no contrast.
    int16_t scoreAt(int32_t dx, int32_t dy) const
    {
        const Difference variance = varianceAt(dx, dy);
        return variance > 0 && patchVariance > 0
                   ? nccScore(numeratorAt(dx, dy), static_cast<float>(patchVariance),
                              static_cast<float>(variance))
                   : 0;
    }

    // The offset of the correlation's peak from the best position, whose score is given. 0 when a neighbour
    // has no positive correlation, and at the ends of the search, where one neighbour is missing. The last
    // position but one counts as an end, too: results depend on it.
    float offsetX(int16_t score) const { return offset(x, halfWidth_, 1, 0, score); }
    float offsetY(int16_t score) const { return offset(y, halfHeight_, 0, 1, score); }

    int32_t x = 0, y = 0; // the best position
    const Difference patchVariance;
    bool hasPosition = false, metFlatWindow = false;

private:
    float& numeratorAt(int32_t dx, int32_t dy) const
    {
        return numerators_[size_t(dy + halfHeight_) * integrals_.stride + size_t(dx + halfWidth_)];
    }

    float offset(int32_t position, int32_t half, int32_t dx, int32_t dy, int16_t score) const
    {
        if (position <= -half || position >= half - 1 || numeratorAt(x - dx, y - dy) <= 0 ||
            numeratorAt(x + dx, y + dy) <= 0)
            return 0;
        return peakOffset(scoreAt(x - dx, y - dy), score, scoreAt(x + dx, y + dy));
    }

    const Integrals integrals_;
    const Means means_;
    const Sums patch_;
    const int32_t halfWidth_, halfHeight_;
    float* const numerators_;
};

// How a search ended. Those from noMemory on count as "notFound" for callers of the public functions.
enum SearchResult : int32_t {
    found,
    badSize,
    leavesImage,
    notFound,
    flatPatch,
    flatWindow,
    noMemory,
    exceedsTables
};

// The caller's variables for the results of a search. subX and subY may be null.
template <class Coordinate>
struct MatchOutputs {
    Coordinate *x, *y;
    int32_t* score;
    float *subX, *subY;
};

// Carries out a search around a centre: run() calls search.run() and returns its result. Patches and windows
// whose variance is below the threshold are rejected, unless that is 0.
template <class Means, class Coordinate, class Run>
SearchResult findMatch(CorrelationSearch<Means>& search, uint32_t centerX, uint32_t centerY,
                       int32_t varianceThreshold, const MatchOutputs<Coordinate>& to, Run run)
{
    if (varianceThreshold && search.patchVariance < varianceThreshold) {
        *to.score = rejectedScore;
        return flatPatch;
    }
    const bool isMatch = run();
    if (search.hasPosition) {
        *to.x = static_cast<Coordinate>(int64_t(centerX) + search.x);
        *to.y = static_cast<Coordinate>(int64_t(centerY) + search.y);
    }
    if (!isMatch)
        return notFound;
    if (varianceThreshold && search.varianceAt(search.x, search.y) <= varianceThreshold) {
        *to.score = rejectedScore;
        return flatWindow;
    }
    const int16_t score = search.scoreAt(search.x, search.y);
    *to.score = score;
    if (to.subX) {
        *to.subX = search.offsetX(score);
        *to.subY = search.offsetY(score);
    }
    return found;
}

} // namespace nmb::matching
