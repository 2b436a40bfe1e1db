// Row functions for eachPlace() in vectors.
#pragma once

#include "core/pointwise.h"
#include "lanes/lanes.h"

namespace nmb {

// Makes a row function from an operation on vectors of so many elements. Those behind the last multiple of
// Single are done one by one: float elements there keep subnormal numbers, which NEON takes for zero.
template <size_t Size, size_t Single = 1, class Operation>
constexpr auto inVectors(Operation operation)
{
    return [=](size_t n, auto* to, const auto*... from) {
        const size_t whole = n - n % Single;
        if (whole >= Size) {
            // The last block may overlap the one before it, and "to" may be a source: so it is read first.
            const size_t end = whole - Size;
            const auto last = operation(load<Size>(from + end)...);
            size_t i = 0;
            // A processor that runs instructions in order waits for each result that is stored at once.
            for (; i + 4 * Size <= end; i += 4 * Size) {
                const auto a = operation(load<Size>(from + i)...);
                const auto b = operation(load<Size>(from + i + Size)...);
                const auto c = operation(load<Size>(from + i + 2 * Size)...);
                const auto d = operation(load<Size>(from + i + 3 * Size)...);
                store<Size>(to + i, a);
                store<Size>(to + i + Size, b);
                store<Size>(to + i + 2 * Size, c);
                store<Size>(to + i + 3 * Size, d);
            }
            if (i + 2 * Size <= end) {
                const auto a = operation(load<Size>(from + i)...);
                const auto b = operation(load<Size>(from + i + Size)...);
                store<Size>(to + i, a);
                store<Size>(to + i + Size, b);
                i += 2 * Size;
            }
#pragma clang loop unroll(disable)
            for (; i < end; i += Size)
                store<Size>(to + i, operation(load<Size>(from + i)...));
            store<Size>(to + end, last);
        } else if (whole) {
            inEnds<Size>(whole, operation, to, from...);
        }
        if constexpr (Single > 1)
            singly(operation)(n - whole, to + whole, (from + whole)...);
    };
}

} // namespace nmb
