// Normalised correlation of a patch with the windows around a centre: what all searches share.
#pragma once

#include "core/convert.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <type_traits>

namespace nmb::matching {

// Sum holds that of all squares.
template <class Sum>
struct WindowSums {
    uint32_t sum;
    Sum squares;
};

// Tables of the searched region, bordered: entry (x, y) sums up the pixels left of column x and above row y.
// They wrap, so that only as many rows of a window as a band has can be summed up at once.
struct Integrals {
    const uint32_t *sums, *squares;
    size_t stride, patchWidth, patchHeight, bandHeight;

    template <class Sum>
    WindowSums<Sum> window(size_t x, size_t y) const
    {
        const auto in = [=, this](const uint32_t* table, size_t row, size_t rows) {
            const uint32_t *const top = table + (y + row) * stride + x, *const bottom = top + rows * stride;
            return bottom[patchWidth] + top[0] - top[patchWidth] - bottom[0];
        };
        Sum ofSquares = 0;
        for (size_t row = 0; row < patchHeight; row += bandHeight)
            ofSquares += in(squares, row, std::min(bandHeight, patchHeight - row));
        return {in(sums, 0, patchHeight), ofSquares};
    }
};

// How sums of 64 pixels lose their mean.
struct MeanOf64 {
    using Sum = uint32_t;

    static uint32_t mean(uint32_t a, uint32_t b) { return (a * b) >> 6; }
    static uint32_t exactMean(uint32_t a) { return mean(a, a); }
};

// The same for any number of pixels whose squares have such a sum: quickly for the search, exactly for what
// it reports.
template <class SumOfSquares>
struct MeanOfAny {
    using Sum = SumOfSquares;

    uint32_t pixels;
    float inverse = 1 / static_cast<float>(pixels);

    Sum mean(uint32_t a, uint32_t b) const
    {
        return toInteger<Sum>(inverse * static_cast<float>(uint64_t(a) * b));
    }
    Sum exactMean(uint32_t a) const { return static_cast<Sum>(uint64_t(a) * a / pixels); }
};

// 128 for a window that differs from the patch in brightness and contrast only; a little more where the
// contrast is so low that rounding shows.
inline int16_t nccScore(float numerator, float patchVariance, float windowVariance)
{
    const float score = numerator * 128.0f / std::sqrt(patchVariance * windowVariance);
    return static_cast<int16_t>(toInteger<int32_t>(score > 0 ? score + 0.5f : score - 0.5f));
}

// Where the parabola through three scores has its peak, beside the middle one.
inline float peakOffset(int16_t before, int16_t middle, int16_t after)
{
    const int16_t curvature = static_cast<int16_t>(4 * middle - 2 * (before + after));
    return curvature ? static_cast<float>(after - before) / static_cast<float>(curvature) : 0;
}

constexpr int32_t rejectedScore = -127;

template <class Mean>
class CorrelationSearch {
public:
    using Sum = typename Mean::Sum;
    using Difference = std::make_signed_t<Sum>;
    using Sums = WindowSums<Sum>;

    // numerators is work space: rows of the integrals' stride, as many as there are positions.
    CorrelationSearch(const Integrals& integrals, Mean mean, Sums patch, int32_t halfWidth,
                      int32_t halfHeight, float* numerators)
        : patchVariance(static_cast<Difference>(patch.squares - mean.mean(patch.sum, patch.sum))),
          integrals_(integrals), mean_(mean), patch_(patch), halfWidth_(halfWidth), halfHeight_(halfHeight),
          numerators_(numerators)
    {
    }

    // extent(dy) says how far a row goes to both sides, dots(dx, dy, n, to) writes the patch's dot products
    // with n windows from there on. False when nothing correlates. Of equal matches the first one counts.
    template <class Extent, class Dots>
    bool run(Extent extent, Dots dots, Sum* products)
    {
        float bestNumerator = 1, bestVariance = 1; // the numerator squared
        for (int32_t dy = -halfHeight_; dy <= halfHeight_; ++dy) {
            const int32_t half = extent(dy);
            std::fill_n(&numeratorAt(-halfWidth_, dy), 2 * halfWidth_ + 1, 0.0f);
            dots(-half, dy, static_cast<uint32_t>(2 * half + 1), products);
            for (int32_t dx = -half; dx <= half; ++dx) {
                const Sums window = windowAt(dx, dy);
                const Difference numerator =
                    static_cast<Difference>(products[dx + half] - mean_.mean(patch_.sum, window.sum));
                if (numerator <= 0)
                    continue;
                const Difference variance =
                    static_cast<Difference>(window.squares - mean_.mean(window.sum, window.sum));
                if (variance <= 0) { // a flat window, whose numerator is noise
                    metFlat = true;
                    continue;
                }
                const float n = static_cast<float>(numerator), d = static_cast<float>(variance);
                numeratorAt(dx, dy) = n;
                if (hasPosition && !(bestVariance * (n * n) > bestNumerator * d))
                    continue;
                hasPosition = true;
                x = dx;
                y = dy;
                bestNumerator = n * n;
                bestVariance = d;
            }
        }
        // A numerator of 1 says as little as none.
        return bestNumerator != 1;
    }

    Difference varianceAt(int32_t dx, int32_t dy) const
    {
        const Sums window = windowAt(dx, dy);
        return static_cast<Difference>(window.squares - mean_.exactMean(window.sum));
    }

    // 0 where there is no contrast.
    int16_t scoreAt(int32_t dx, int32_t dy) const
    {
        const Difference variance = varianceAt(dx, dy);
        return variance > 0 && patchVariance > 0
                   ? nccScore(numeratorAt(dx, dy), static_cast<float>(patchVariance),
                              static_cast<float>(variance))
                   : 0;
    }

    // How far the peak lies beside the best position. Without neighbours that correlate it isn't known; the
    // last position but one isn't asked.
    float offsetX(int16_t score) const { return offset(x, halfWidth_, 1, 0, score); }
    float offsetY(int16_t score) const { return offset(y, halfHeight_, 0, 1, score); }

    int32_t x = 0, y = 0; // the best position beside the centre
    const Difference patchVariance;
    bool hasPosition = false, metFlat = false;

private:
    Sums windowAt(int32_t dx, int32_t dy) const
    {
        return integrals_.template window<Sum>(static_cast<size_t>(dx + halfWidth_),
                                               static_cast<size_t>(dy + halfHeight_));
    }
    float& numeratorAt(int32_t dx, int32_t dy) const
    {
        return numerators_[size_t(dy + halfHeight_) * integrals_.stride + size_t(dx + halfWidth_)];
    }

    float offset(int32_t place, int32_t half, int32_t dx, int32_t dy, int16_t score) const
    {
        if (place <= -half || place >= half - 1 || numeratorAt(x - dx, y - dy) <= 0 ||
            numeratorAt(x + dx, y + dy) <= 0)
            return 0;
        return peakOffset(scoreAt(x - dx, y - dy), score, scoreAt(x + dx, y + dy));
    }

    const Integrals integrals_;
    const Mean mean_;
    const Sums patch_;
    const int32_t halfWidth_, halfHeight_;
    float* const numerators_;
};

} // namespace nmb::matching
