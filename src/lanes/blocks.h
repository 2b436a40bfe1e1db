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

} // namespace nmb
