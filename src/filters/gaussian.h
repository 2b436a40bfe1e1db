// The weights of the Gaussian filters, and their results near the border of the image, for both variants.
#pragma once

#include "core/rows.h"

#include <algorithm>
#include <array>

namespace nmb::filters {

// The weights along a row. A weight of the window is the product of two of them.
template <size_t Taps>
constexpr std::array<uint32_t, Taps> binomial()
{
    std::array<uint32_t, Taps> row = {1};
    for (size_t level = 1; level < Taps; ++level)
        for (size_t i = level; i > 0; --i)
            row[i] += row[i - 1];
    return row;
}

// The window's weights along a line of "size" pixels, around the one at "at". Taps outside the line have
// weight 0, and the place of the nearest pixel, so that it can be read.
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

// Divides sums by the weight of their window: multiplies them by 2^shift / weight, rounded up. This is exact,
// as the shift has the bits of the largest sum and those of the largest weight. With 32-bit pixels the
// product fits 64 bits only for weights from 64 on; their images are at least as large as the window, whose
// corners have 121 or more.
template <size_t Taps, class T>
struct Division {
    static constexpr int weightBits = 2 * (Taps - 1), pixelBits = 8 * sizeof(T) - std::is_signed_v<T>,
                         shift = std::min(pixelBits + weightBits, 31) + weightBits;
    using Inverse = std::conditional_t<pixelBits + shift <= 32, uint32_t, uint64_t>;

    static Inverse inverse(uint32_t weight)
    {
        return static_cast<Inverse>(double((uint64_t(1) << shift) - 1) / weight) + 1;
    }
    static uint32_t quotient(uint32_t sum, Inverse inverse)
    {
        return static_cast<uint32_t>(sum * inverse >> shift);
    }
};

// Smooths the pixels from "begin" to before "end" of one row or column, whose number is "place".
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
        // For each place along the line the weighted sum across it. The first one lies "reach" places before
        // "begin".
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
            // Sums of 32-bit pixels wrap. Quotients are rounded towards zero.
            const bool isNegative = std::is_signed_v<T> && static_cast<int32_t>(sum) < 0;
            const uint32_t quotient = Division::quotient(isNegative ? -sum : sum, inverses[i]);
            smoothed[i] = static_cast<T>(isNegative ? -quotient : quotient);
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
