// Makes vector row functions for eachPlace().
#pragma once

#include "core/pointwise.h"
#include "lanes/blocks.h"
#include "lanes/lanes.h"

namespace nmb {

// Makes a row function from an operation on vectors of Size elements. The elements behind the last multiple
// of Single are calculated one by one, outside the vector unit, which would replace subnormal floats by zero.
// Everything is inlined: in narrow images a call for each row or block would cost as much as its arithmetic.
template <size_t Size, size_t Single = 1, class Operation>
constexpr auto inVectors(Operation operation)
{
    return [=](size_t n, auto* to, const auto*... from) __attribute__((always_inline))
    {
        const size_t whole = n - n % Single;
        if (whole >= Size) {
            const auto read = [=](size_t i) __attribute__((always_inline))
            {
                return operation(load<Size>(from + i)...);
            };
            const auto write = [=](size_t i, const auto& result) __attribute__((always_inline))
            {
                store<Size>(to + i, result);
            };
            if (whole % Size == 0 && whole <= 8 * Size)
                moveWholeBlocks<Size>(whole, read, write);
            else
                moveBlocks<Size>(whole, read, write);
        } else if (whole) {
            inEnds<Size>(whole, operation, to, from...);
        }
        if constexpr (Single > 1)
            singly(operation)(n - whole, to + whole, (from + whole)...);
    };
}

} // namespace nmb
