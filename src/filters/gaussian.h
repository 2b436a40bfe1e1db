// The weights of the Gaussian filters, and the filters' results near the border of the image: what the
// portable and the vector variant share.
#pragma once

#include "core/rows.h"

#include <algorithm>
#include <array>

namespace nmb::filters {

// Binomial coefficients, such as 1 4 6 4 1. The weight of a pixel is the product of two: that of its column
// and that of its row in the window.
template <size_t Taps>
constexpr std::array<uint32_t, Taps> binomial()
{
    std::array<uint32_t, Taps> row = {1};
    for (size_t level = 1; level < Taps; ++level)
        for (size_t i = level; i > 0; --i)
            row[i] += row[i - 1];
    return row;
}

// The weights in one direction, along a line of "size" pixels (a row or a column), for the window around
// pixel "at". places[i] is the pixel with weights[i]. Beyond the ends of the line the weight is 0, and the
// place is that of the nearest pixel, which can be read. "sum" is that of the weights.
template <size_t Taps>
struct TapsInside {
    std::array<uint32_t, Taps> weights = binomial<Taps>();
    size_t places[Taps];
    uint32_t sum = 0;

    TapsInside(size_t at, size_t size)
    {
        constexpr size_t reach = Taps / 2;
        for (size_t i = 0; i < Taps; ++i) {
            places[i] = std::min(std::max(at + i, reach) - reach, size - 1);
            weights[i] *= places[i] + reach == at + i;
            sum += weights[i];
        }
    }
};

// Divides a sum of weighted pixels by the sum of their weights, "weight": multiplies it by inverse(weight),
// which is 2^shift / weight, rounded up, and shifts the product to the right. The quotient is exact, because
// 2^shift is at least the largest sum times the largest weight.
//
// The product of the sum and inverse(weight) must fit 64 bits. For 32-bit pixels it does if "weight" is at
// least 64. Their only filter has 5 x 5 taps and takes images from 5 x 5 pixels on. So the smallest weight
// is 121, in the corners of the image: 3 x 3 of the taps lie inside it and weigh (6 + 4 + 1)^2.
template <size_t Taps, class T>
struct Division {
    static constexpr int weightBits = 2 * (Taps - 1), pixelBits = 8 * sizeof(T) - std::is_signed_v<T>,
                         shift = std::min(pixelBits + weightBits, 31) + weightBits;
    using Inverse = std::conditional_t<pixelBits + shift <= 32, uint32_t, uint64_t>;

    static constexpr Inverse inverse(uint32_t weight)
    {
        return static_cast<Inverse>(double((uint64_t(1) << shift) - 1) / weight) + 1;
    }
    // Dividing the absolute value rounds negative pixels towards zero.
    static T quotient(uint32_t sum, Inverse inverse)
    {
        const bool isNegative = std::is_signed_v<T> && static_cast<int32_t>(sum) < 0;
        const auto quotient = static_cast<uint32_t>((isNegative ? -sum : sum) * inverse >> shift);
        return static_cast<T>(isNegative ? -quotient : quotient);
    }
};

// Smooths part of a row, or of a column unless isRow: the pixels from "begin" to before "end". "place" is the
// number of the row or column.
template <size_t Taps, bool isRow, class T>
void smoothLine(size_t place, size_t begin, size_t end, uint32_t width, uint32_t height, Plane<const T> src,
                Plane<T> dst)
{
    using Division = Division<Taps, T>;
    constexpr size_t reach = Taps / 2, part = 128;
    static constexpr auto weights = binomial<Taps>();
    const size_t length = isRow ? width : height;
    const TapsInside<Taps> across(place, isRow ? height : width);
    const auto pixel = [](auto image, size_t along, size_t across) {
        return isRow ? image.row(across) + along : image.row(along) + across;
    };
    for (; begin < end; begin += part) {
        const size_t n = std::min(part, end - begin);
        // covered[i] is the weighted sum across the line at pixel begin - reach + i: for a row, the sum down
        // that column. Outside the image it stays 0.
        uint32_t covered[part + 2 * reach] = {};
        const size_t first = begin - std::min(reach, begin), last = std::min(begin + n + reach, length);
        for (size_t i = first; i < last; ++i) {
            uint32_t sum = 0;
            for (size_t j = 0; j < Taps; ++j)
                sum += across.weights[j] * static_cast<uint32_t>(*pixel(src, i, across.places[j]));
            covered[i + reach - begin] = sum;
        }
        typename Division::Inverse inverses[part];
        std::fill_n(inverses, n, Division::inverse(across.sum << (Taps - 1)));
        for (size_t i = 0; i < n; ++i)
            if (begin + i < reach || begin + i + reach >= length)
                inverses[i] = Division::inverse(across.sum * TapsInside<Taps>(begin + i, length).sum);
        T smoothed[part];
        for (size_t i = 0; i < n; ++i) {
            uint32_t sum = 0;
            for (size_t j = 0; j < Taps; ++j)
                sum += weights[j] * covered[i + j];
            smoothed[i] = Division::quotient(sum, inverses[i]);
        }
        for (size_t i = 0; i < n; ++i)
            *pixel(dst, begin + i, place) = smoothed[i];
    }
}

// Smooths the pixels whose window reaches outside the image.
template <size_t Taps, class T>
void smoothMargins(uint32_t width, uint32_t height, Plane<const T> src, Plane<T> dst)
{
    constexpr size_t reach = Taps / 2;
    const auto outermost = [](size_t size, auto smooth) {
        for (size_t i = 0; i < size; ++i)
            if (i < reach || i + reach >= size)
                smooth(i);
    };
    outermost(height, [=](size_t y) { smoothLine<Taps, true>(y, 0, width, width, height, src, dst); });
    if (height > 2 * reach)
        outermost(width, [=](size_t x) {
            smoothLine<Taps, false>(x, reach, height - reach, width, height, src, dst);
        });
}

} // namespace nmb::filters
