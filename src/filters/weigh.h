// Weighted sums of pixels, for filters with a kernel from the caller.
#pragma once

#include "core/convert.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <limits>
#include <type_traits>

namespace nmb::filters {

// taps(i) returns row i of a kernel: as it lies in memory, or turned by 180 degrees, as convolutions need it.
template <class Tap>
constexpr auto packedTaps(const Tap* taps, size_t width)
{
    return [=](size_t i) { return taps + i * width; };
}
template <class Tap>
constexpr auto turnedTaps(const Tap* taps, size_t width, size_t height, size_t pitch)
{
    return [=](size_t i) { return std::reverse_iterator(taps + (height - 1 - i) * pitch + width); };
}

// Sets n columns to finish(the sum of taps(i)[j] * rows(i)[x + j]) over a kernel of height x width taps.
// Integer sums are unsigned, so that they may wrap; float ones add in the order of the taps.
template <class Sum, class D, class Rows, class Taps, class Finish>
void weigh(size_t n, D* to, Rows rows, size_t height, size_t width, Taps taps, Finish finish)
{
    using Product = std::common_type_t<Sum, unsigned>; // products of uint16_t would be signed
    constexpr size_t part = 256;
    for (size_t from = 0; from < n; from += part) {
        const size_t count = std::min(part, n - from);
        std::array<Sum, part> sums = {};
        for (size_t i = 0; i < height; ++i) {
            auto tap = taps(i);
            const auto* row = rows(i) + from;
            for (size_t j = 0; j < width; ++j, ++row, ++tap) {
                const Product weight = static_cast<Sum>(*tap);
                for (size_t x = 0; x < count; ++x)
                    sums[x] += weight * static_cast<Sum>(row[x]);
            }
        }
        for (size_t x = 0; x < count; ++x)
            to[from + x] = static_cast<D>(finish(sums[x]));
    }
}

// Divides a sum by 2^shift, halves rounded upward, and saturates it. A negative shift multiplies instead, and
// keeps only the low 32 bits before it saturates.
template <class D>
auto scaledTo(int32_t shift)
{
    return [=](uint32_t sum) {
        using Limits = std::numeric_limits<D>;
        return std::clamp<int32_t>(scaled(int32_t(sum), shift), Limits::min(), Limits::max());
    };
}

// One sum of products along a row, which may wrap.
template <class Pixel, class Taps>
uint32_t weighOne(const Pixel* pixels, Taps taps, size_t count)
{
    uint32_t sum = 0;
    for (size_t i = 0; i < count; ++i)
        sum += static_cast<uint32_t>(taps[i] * pixels[i]);
    return sum;
}

// Filters a line with a kernel of one row, as if zeros stood beside the line. whole(n, to, line) writes the
// results whose window lies inside, single(sum) turns the sum of another window into its result.
template <class D, class Pixel, class Tap, class Whole, class Single>
void weighLine(size_t width, D* to, const Pixel* line, const Tap* taps, size_t count, Whole whole,
               Single single)
{
    const size_t reach = count / 2;
    const size_t left = std::min(reach, width), right = width >= count ? width - count + 1 + reach : left;
    const auto ends = [&](size_t x, size_t end) {
        for (; x < end; ++x) {
            const size_t first = reach - std::min(reach, x), last = std::min(count, width + reach - x);
            to[x] = static_cast<D>(single(weighOne(line + (x + first - reach), taps + first, last - first)));
        }
    };
    ends(0, left);
    if (left < right)
        whole(right - left, to + left, line);
    ends(right, width);
}

} // namespace nmb::filters
