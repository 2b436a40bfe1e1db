// The loops of vector rows.
#pragma once

#include <cstddef>
#include <cstdint>

namespace nmb {

// Calls block(i) for every whole block of Size elements and single(i) for each element behind them. These are
// few: a compiler that vectorised their loop would only spoil the other.
template <size_t Size, class Block, class Single>
inline void eachBlock(size_t elements, Block&& block, Single&& single)
{
    size_t i = 0;
#pragma clang loop unroll_count(4)
    for (const size_t whole = elements - elements % Size; i < whole; i += Size)
        block(i);
#pragma clang loop vectorize(disable) unroll(disable)
    for (; i < elements; ++i)
        single(i);
}

// Calls block(i) for blocks of Size elements that together cover the elements from "begin" to "end". The last
// one may overlap the one before it, so nothing that a block reads may be written by another. False, without
// a call, when there are fewer elements than a block has.
template <size_t Size, class Block>
inline bool coverBlocks(size_t begin, size_t end, Block&& block)
{
    if (begin + Size > end)
        return false;
    for (; begin + Size < end; begin += Size)
        block(begin);
    block(end - Size);
    return true;
}

// Calls write(i, read(i)) for blocks of Size elements that together cover n of them, at least Size. All that
// overlaps is read before it is written, so both may work in the same memory.
template <size_t Size, class Read, class Write>
inline void moveBlocks(size_t n, Read&& read, Write&& write)
{
    const size_t end = n - Size;
    const auto last = read(end);
    size_t i = 0;
    // A processor that runs instructions in order waits for each result that is stored at once.
    for (; i + 4 * Size <= end; i += 4 * Size) {
        const auto a = read(i), b = read(i + Size), c = read(i + 2 * Size), d = read(i + 3 * Size);
        write(i, a);
        write(i + Size, b);
        write(i + 2 * Size, c);
        write(i + 3 * Size, d);
    }
    if (i + 2 * Size <= end) {
        const auto a = read(i), b = read(i + Size);
        write(i, a);
        write(i + Size, b);
        i += 2 * Size;
    }
#pragma clang loop unroll(disable)
    for (; i < end; i += Size)
        write(i, read(i));
    write(end, last);
}

} // namespace nmb
