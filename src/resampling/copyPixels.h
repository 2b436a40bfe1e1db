// Scales images by copying single pixels, in vectors.
#pragma once

#include "core/scratch.h"
#include "resampling/scaling.h"

namespace nmb::resampling {

// The bytes of memory that copyPixels() needs for rows of n pixels
constexpr uint32_t bytesToCopy(uint32_t n)
{
    return 12 * (n / 8 + 4);
}

// Copies pixel x of row y of the result from column columns[x] of source row rows[y]. columns[x] must not
// decrease with x. "memory" must be aligned to 4 bytes.
void copyPixels(Scaling image, const uint16_t* columns, const uint16_t* rows, void* memory);

// Scales an image by copying single pixels. setColumns(to) sets to[x] to the index of the source column that
// is copied to column x of the result, and setRows(to) does the same for rows; "to" has room for a multiple
// of 8. Returns false, with nothing written, if there is no memory.
template <class SetColumns, class SetRows>
bool copyPixels(const Scaling& image, SetColumns&& setColumns, SetRows&& setRows, unsigned alignment = 16)
{
    const auto copy = [&](uint16_t* columns, uint16_t* rows, void* memory) {
        setColumns(columns);
        setRows(rows);
        copyPixels(image, columns, rows, memory);
        return true;
    };
    constexpr uint32_t small = 160;
    if (image.dstWidth <= small && image.dstHeight <= small) { // scratch memory would take longer
        uint16_t columns[small], rows[small];
        alignas(4) uint8_t memory[bytesToCopy(small)];
        return copy(columns, rows, memory);
    }
    const ScratchParts<uint16_t, uint16_t, uint8_t> memory(
        {Size(image.dstWidth) + 7, Size(image.dstHeight) + 7, bytesToCopy(image.dstWidth)}, alignment);
    return memory && std::apply(copy, memory.parts());
}

} // namespace nmb::resampling
