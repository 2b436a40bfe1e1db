// What both variants of the Gaussian filters share: their windows, and the margins of their images.
#pragma once

#include "core/rows.h"

#include <algorithm>
#include <array>

namespace nmb {

// A row of the window, which is the product of this row and the same as a column.
template <size_t Taps>
constexpr std::array<uint32_t, Taps> binomial()
{
    std::array<uint32_t, Taps> row = {1};
    for (size_t level = 1; level < Taps; ++level)
        for (size_t i = level; i > 0; --i)
            row[i] += row[i - 1];
    return row;
}

// Smooths the pixels from begin to end of row y with the taps that lie inside the image.
template <size_t Taps, class T>
void smoothClipped(uint32_t width, uint32_t height, Plane<const T> src, Plane<T> dst, size_t y, size_t begin,
                   size_t end)
{
    constexpr size_t reach = Taps / 2, part = 128;
    constexpr auto weights = binomial<Taps>();
    // Rows and columns of the window from "first" on; sums of large pixels wrap.
    const auto inside = [](size_t at, size_t size) {
        return std::pair(at < reach ? reach - at : 0, std::min(Taps, size + reach - at));
    };
    const auto [top, bottom] = inside(y, height);
    uint32_t rowsWeight = 0;
    for (size_t i = top; i < bottom; ++i)
        rowsWeight += weights[i];

    for (; begin < end; begin += part) {
        const size_t stop = std::min(begin + part, end);
        const size_t from = begin - std::min(begin, reach), n = std::min<size_t>(width, stop + reach) - from;
        uint32_t sums[part + 2 * reach] = {};
        for (size_t i = top; i < bottom; ++i) {
            const T* const row = src.row(y + i - reach) + from;
            for (size_t x = 0; x < n; ++x)
                sums[x] += weights[i] * uint32_t(row[x]);
        }
        for (size_t x = begin; x < stop; ++x) {
            const auto [left, right] = inside(x, width);
            uint32_t sum = 0, weight = 0;
            for (size_t j = left; j < right; ++j) {
                sum += weights[j] * sums[x + j - reach - from];
                weight += weights[j];
            }
            weight *= rowsWeight;
            dst.row(y)[x] = std::is_signed_v<T> ? T(int32_t(sum) / int32_t(weight)) : T(sum / weight);
        }
    }
}

// Smooths the pixels whose window reaches outside the image.
template <size_t Taps, class T>
void smoothMargins(uint32_t width, uint32_t height, Plane<const T> src, Plane<T> dst)
{
    constexpr size_t reach = Taps / 2;
    for (size_t y = 0; y < height; ++y) {
        if (y < reach || y + reach >= height || width <= 2 * reach) {
            smoothClipped<Taps>(width, height, src, dst, y, 0, width);
        } else {
            smoothClipped<Taps>(width, height, src, dst, y, 0, reach);
            smoothClipped<Taps>(width, height, src, dst, y, width - reach, width);
        }
    }
}

} // namespace nmb
