// The loop of a vector row: whole blocks, then the elements that are left.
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

} // namespace nmb
