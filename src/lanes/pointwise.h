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
#pragma clang loop unroll_count(4)
            for (size_t i = 0; i < end; i += Size)
                store<Size>(to + i, operation(load<Size>(from + i)...));
            store<Size>(to + end, last);
        } else if (whole) {
            store<Size>(to, operation(load<Size>(from, whole)...), whole);
        }
        if constexpr (Single > 1)
            singly(operation)(n - whole, to + whole, (from + whole)...);
    };
}

} // namespace nmb
