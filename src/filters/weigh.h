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

// Returns a function taps(i), which returns row i of a kernel whose rows of "width" taps lie one after the
// other.
template <class Tap>
constexpr auto packedTaps(const Tap* taps, size_t width)
{
    return [=](size_t i) { return taps + i * width; };
}
// Returns a function taps(i) for the kernel turned by 180 degrees, as convolutions need it. "pitch" is the
// number of elements from row to row.
template <class Tap>
constexpr auto turnedTaps(const Tap* taps, size_t width, size_t height, size_t pitch)
{
    return [=](size_t i) { return std::reverse_iterator(taps + (height - 1 - i) * pitch + width); };
}

// Sets to[x] to finish(sum) for n columns, where "sum" adds up taps(i)[j] * rows(i)[x + j] over a kernel of
// height x width taps. Sum is the type that is added in: an unsigned one for integers, since their sums may
// wrap. Floats are added in the order of the taps.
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

// Returns a function "finish" for weigh(). It divides a sum by 2^shift, rounds halves up, and saturates to D.
// A negative shift multiplies instead, and only the low 32 bits of the product are saturated.
template <class D>
auto scaledTo(int32_t shift)
{
    return [=](uint32_t sum) {
        using Limits = std::numeric_limits<D>;
        return std::clamp<int32_t>(scaled(int32_t(sum), shift), Limits::min(), Limits::max());
    };
}

// Returns the sum of taps[i] * pixels[i]. It may wrap.
template <class Pixel, class Taps>
uint32_t weighOne(const Pixel* pixels, Taps taps, size_t count)
{
    uint32_t sum = 0;
    for (size_t i = 0; i < count; ++i)
        sum += static_cast<uint32_t>(taps[i] * pixels[i]);
    return sum;
}

// Filters a line with a kernel of one row, "count" taps, as if zeros stood before and after the line.
// whole(n, to, line) must write n results whose windows lie inside the line; the first window begins at its
// argument "line". single(sum) must return the result for a window that reaches outside, from its sum of
// products.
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
