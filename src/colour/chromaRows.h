// How YCbCr images of any size are walked: which luma rows share a chroma row, and what an odd last column
// takes.
//
//     eachChromaRow(Sampling::s420, height, [&](ChromaRow row) {
//         for (uint32_t i = 0; i < row.lumaRows; ++i)
//             convert(luma.row(row.luma + i), chroma.row(row.index), ...);
//     });
//
// Chroma sample k of a 4:2:2 or 4:2:0 row belongs to the columns 2k and 2k + 1, so an odd last column has a
// sample of its own. Planar rows hold it, and so do rows of interleaved pairs with a stride above the width.
// With a smaller one the next row begins where its second byte would be: the row is cut, that byte is never
// written, and reading takes lastPair.
#pragma once

#include <cstddef>
#include <cstdint>

namespace nmb::colour {

enum class Sampling { s444, s422, s420 };

// How many columns and rows share a sample.
constexpr uint32_t sharedColumns(Sampling sampling)
{
    return sampling == Sampling::s444 ? 1 : 2;
}
constexpr uint32_t sharedRows(Sampling sampling)
{
    return sampling == Sampling::s420 ? 2 : 1;
}

constexpr uint32_t chromaColumns(Sampling sampling, uint32_t width)
{
    return sampling == Sampling::s444 ? width : width / 2 + width % 2;
}
constexpr uint32_t chromaRows(Sampling sampling, uint32_t height)
{
    return sampling == Sampling::s420 ? height / 2 + height % 2 : height;
}

// Whether rows without gaps are one long row, in which every sample has its columns still.
constexpr bool rowsCanJoin(Sampling sampling, uint32_t width)
{
    return sampling == Sampling::s444 || (sampling == Sampling::s422 && width % 2 == 0);
}

struct ChromaRow {
    size_t index;      // in the chroma planes
    size_t luma;       // the first luma row that it serves
    uint32_t lumaRows; // 2 in 4:2:0, but 1 in the last row of an odd height; else 1
};

// Calls rows(ChromaRow) for every chroma row from top to bottom.
template <class Rows>
inline void eachChromaRow(Sampling sampling, uint32_t height, Rows&& rows)
{
    const uint32_t count = chromaRows(sampling, height), shared = sharedRows(sampling);
    for (size_t i = 0; i < count; ++i)
        rows(ChromaRow{i, i * shared, i + 1 == count && height % shared ? 1 : shared});
}

struct ChromaPair {
    uint8_t cb, cr;
};

// Whether rows of pairs in 4:2:2 or 4:2:0 lack their last byte.
constexpr bool pairsAreCut(uint32_t width, uint32_t stride)
{
    return width % 2 && stride <= width;
}

// The last pair of a cut row: its second byte is that of the pair before it, or no colour.
inline ChromaPair lastPair(const uint8_t* row, uint32_t width)
{
    return {row[width - 1], width > 1 ? row[width - 2] : uint8_t(128)};
}

} // namespace nmb::colour
