// Element-wise operations on images: an element of the result depends only on the elements at the same
// position in the sources. The result may therefore overwrite a source.
//
// eachPlace() calls a row function, row(n, to, from...), which calculates n elements from n of each source.
// singly() makes a row function from an operation on single elements, inVectors() in lanes/pointwise.h from
// one on vectors.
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

// Calls a row function for an image and a single pixel, which is the last source, as if an image were filled
// with it.
template <class Row, class T, size_t Channels, class... S>
void eachPlace(Row row, uint32_t width, uint32_t height, const T (&pixel)[Channels], Plane<T> dst,
               Plane<S>... sources)
{
    // The pixel repeated. Rows are calculated in parts of this length, a multiple of 1 to 4 channels.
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
