// Images whose every element depends only on the elements at its own place in the sources, so that the result
// may be one of the sources.
//
// A row function sets n elements from as many of each source: row(n, to, from...). singly() makes one from an
// operation on single elements; the vector variant has its own maker.
#pragma once

#include "core/rows.h"

#include <algorithm>
#include <array>

namespace nmb {

template <class Operation>
constexpr auto singly(Operation operation)
{
    return [=](size_t n, auto* to, const auto*... from) {
        for (size_t i = 0; i < n; ++i)
            to[i] = operation(from[i]...);
    };
}

template <class Row, class D, class... S>
void eachPlace(Row row, uint32_t width, uint32_t height, Plane<D> dst, Plane<S>... sources)
{
    eachRow(
        width,
        height, [=](D * to, S * ... from, uint32_t n) __attribute__((always_inline)) { row(n, to, from...); },
        dst, sources...);
}

// The last source is one pixel, everywhere the same.
template <class Row, class T, size_t Channels, class... S>
void eachPlace(Row row, uint32_t width, uint32_t height, const T (&pixel)[Channels], Plane<T> dst,
               Plane<S>... sources)
{
    // Part of a row of such pixels: long enough that going from part to part costs little.
    std::array<T, 192> same;
    std::copy_n(pixel, Channels, same.data());
    for (size_t i = Channels; i < same.size(); ++i)
        same[i] = same[i - Channels];
    const auto parts = [&](size_t n, T* to, S*... from) {
        for (size_t i = 0; i < n; i += same.size())
            row(std::min(n - i, same.size()), to + i, (from + i)..., same.data());
    };
    eachPlace(parts, width * Channels, height, dst, sources...);
}

} // namespace nmb
