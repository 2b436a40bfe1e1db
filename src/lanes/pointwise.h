// Element-wise operations on images, in vectors. eachPlace() of core/pointwise.h calls a row function, row(n,
// to, from...), which calculates n elements from n of each source. Here such functions are made from
// operations on vectors.
#pragma once

#include "core/pointwise.h"
#include "lanes/blocks.h"
#include "lanes/columns.h"

namespace nmb {

// -Wpsabi warns that code with and without AVX passes vectors of 32 bytes differently. All of the library is
// built for the same processor.
#pragma clang diagnostic push
#pragma clang diagnostic ignored "-Wpsabi"

// Applies an operation on vectors of Size elements to a row of at least as many. Several blocks are
// calculated before the first of them is stored, because an in-order processor would wait for a result that
// it has only just calculated. The last block may overlap the one before it: both are read first, so that the
// result may overwrite a source. Rows of one or two blocks come first: in narrow images the comparisons for
// longer rows would take as long as the arithmetic. The first "Prefetched" sources are prefetched; the
// others are in the cache.
template <size_t Size, size_t Prefetched = 8, class Operation, class D, class... S>
__attribute__((always_inline)) inline void moveVectors(size_t n, Operation operation, D* to, const S*... from)
{
    const auto read = [&](size_t i) __attribute__((always_inline))
    {
        return operation(load<Size>(from + i)...);
    };
    const auto write = [&](size_t i, const auto& result) __attribute__((always_inline))
    {
        store<Size>(to + i, result);
    };
    const auto advance = [&](size_t elements) __attribute__((always_inline))
    {
        n -= elements;
        movePointer(to, elements);
        (movePointer(from, elements), ...);
    };
    const auto lastTwo = [&]() __attribute__((always_inline))
    {
        const size_t last = n - Size;
        const auto a = read(0), b = read(last);
        write(0, a);
        write(last, b);
    };
    if (n <= 2 * Size)
        return n == Size ? write(0, read(0)) : lastTwo();
    const auto prefetch = [&]() __attribute__((always_inline))
    {
        size_t i = 0;
        ((i++ < Prefetched ? prefetchAhead<4 * Size * sizeof(S)>(from) : void()), ...);
    };
    if (n > 5 * Size) {
        do {
            prefetch();
            const auto a = read(0), b = read(Size), c = read(2 * Size), d = read(3 * Size);
            write(0, a);
            write(Size, b);
            write(2 * Size, c);
            write(3 * Size, d);
            advance(4 * Size);
        } while (n > 5 * Size);
        prefetch(); // the rest of this row and the start of the next
    }
    if (n > 3 * Size) {
        const auto a = read(0), b = read(Size);
        write(0, a);
        write(Size, b);
        advance(2 * Size);
    }
    if (n > 2 * Size) {
        write(0, read(0));
        advance(Size);
    }
    lastTwo();
}

// Sets to[i] = operation(from[i]...) for a row of fewer than Size elements. The operation takes and returns
// vectors of Size elements.
template <size_t Size, class Operation, class D, class... S>
[[gnu::always_inline]] inline void inEnds(size_t n, Operation operation, D* to, const S*... from)
{
    inColumnEnds<Size>(n, [=](auto columns) { columns.store(to, operation(columns.load(from)...)); });
}

#pragma clang diagnostic pop

// Makes a row function from an operation on vectors of Size elements. The elements after the last multiple
// of Single are calculated one by one: there subnormal floats are kept, while the vector unit replaces them
// by zero, and results depend on it. Everything is inlined: in narrow images a call for each row or block
// would cost as much as its arithmetic.
template <size_t Size, size_t Single = 1, size_t Prefetched = 8, class Operation>
constexpr auto inVectors(Operation operation)
{
    return [=](size_t n, auto* to, const auto*... from) __attribute__((always_inline))
    {
        const size_t whole = n - n % Single;
        if (whole >= Size) {
            moveVectors<Size, Prefetched>(whole, operation, to, from...);
        } else if (whole) {
            inEnds<Size>(whole, operation, to, from...);
        }
        if constexpr (Single > 1)
            singly(operation)(n - whole, to + whole, (from + whole)...);
    };
}

// Makes a row function from an operation on eight elements that returns bytes. Applied to both halves of 16,
// it takes half as many loads and stores.
template <class Operation>
constexpr auto inSixteens(Operation eight)
{
    return inVectors<16>([=](auto... v) {
        return vcombine_u8(eight(__builtin_shufflevector(v, v, 0, 1, 2, 3, 4, 5, 6, 7)...),
                           eight(__builtin_shufflevector(v, v, 8, 9, 10, 11, 12, 13, 14, 15)...));
    });
}

} // namespace nmb
