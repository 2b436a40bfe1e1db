// Vectors of neighbouring pixels, for filters that repeat the outermost pixels beyond an image's border.
#pragma once

#include "lanes/columns.h"
#include "lanes/lanes.h"

#include <algorithm>

namespace nmb {

inline uint8x8_t loadBytes(const uint8_t* from, std::integral_constant<size_t, 8>)
{
    return load<8>(from);
}
inline uint8x16_t loadBytes(const uint8_t* from, std::integral_constant<size_t, 16>)
{
    return load<16>(from);
}

// A block of Size neighbouring pixels of a row. neighbour<i>(row) loads the pixels i columns to the right of
// them, or -i to the left. All of these lie inside the row.
template <size_t Size>
struct InnerBlock {
    size_t column;

    template <int i>
    auto neighbour(const uint8_t* row) const
    {
        if constexpr (i == 1)
            fetchNext<Size>(row + column + i);
        return loadBytes(row + column + i, std::integral_constant<size_t, Size>());
    }
};

// The first block of a row. Where neighbour<i>() reaches beyond the row's left end, it repeats the first
// pixel.
template <size_t Size>
struct FirstBlock {
    static constexpr size_t column = 0;

    template <int i>
    auto neighbour(const uint8_t* row) const
    {
        const auto pixels = InnerBlock<Size>{0}.template neighbour<std::max(i, 0)>(row);
        if constexpr (i >= 0)
            return pixels;
        else if constexpr (Size == 8)
            return vext_u8(vdup_n_u8(row[0]), pixels, 8 + i);
        else
            return vextq_u8(vdupq_n_u8(row[0]), pixels, 16 + i);
    }
};

// The last block of a row. Where neighbour<i>() reaches beyond the row's right end, it repeats the last
// pixel.
template <size_t Size>
struct LastBlock {
    size_t column;

    template <int i>
    auto neighbour(const uint8_t* row) const
    {
        const auto pixels = InnerBlock<Size>{column}.template neighbour<std::min(i, 0)>(row);
        const uint8_t* const last = row + column + Size - 1;
        if constexpr (i <= 0)
            return pixels;
        else if constexpr (Size == 8)
            return vext_u8(pixels, vdup_n_u8(*last), i);
        else
            return vextq_u8(pixels, vdupq_n_u8(*last), i);
    }
};

// Calls work(block) for a FirstBlock, for InnerBlocks and for a LastBlock, which together cover the row and
// may overlap. work() may ask for neighbours up to "reach" columns away. The row needs at least Size + reach
// pixels.
template <size_t Size, size_t reach, class Work>
void inBlocksWithNeighbours(size_t width, Work work)
{
    static_assert(2 * reach <= Size + 1, "blocks between the first and the last have neighbours in the row");
    work(FirstBlock<Size>());
    for (size_t x = Size; x + Size < width; x += Size)
        work(InnerBlock<Size>{std::min(x, width - Size - reach)});
    work(LastBlock<Size>{width - Size});
}

} // namespace nmb
