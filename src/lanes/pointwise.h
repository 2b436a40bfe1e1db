// Row functions for eachPlace() in vectors.
#pragma once

#include "core/pointwise.h"
#include "lanes/blocks.h"
#include "lanes/lanes.h"

namespace nmb {

// Makes a row function from an operation on vectors of Size elements. Those behind the last multiple of
// Single are done one by one: float elements there keep subnormal numbers, which NEON takes for zero.
template <size_t Size, size_t Single = 1, class Operation>
constexpr auto inVectors(Operation operation)
{
    return [=](size_t n, auto* to, const auto*... from) {
        const size_t whole = n - n % Single;
        if (whole >= Size) {
            moveBlocks<Size>(
                whole, [=](size_t i) { return operation(load<Size>(from + i)...); },
                [=](size_t i, const auto& result) { store<Size>(to + i, result); });
        } else if (whole) {
            inEnds<Size>(whole, operation, to, from...);
        }
        if constexpr (Single > 1)
            singly(operation)(n - whole, to + whole, (from + whole)...);
    };
}

} // namespace nmb
