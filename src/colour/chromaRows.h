// Loops over YCbCr images of any size: which luma rows share a chroma row, and which chroma an odd last
// column has.
//
//     eachChromaRow(Sampling::s420, height, [&](ChromaRow row) {
//         for (uint32_t i = 0; i < row.lumaRows; ++i)
//             convert(luma.row(row.luma + i), chroma.row(row.index), ...);
//     });
//
// Chroma sample k of a 4:2:2 or 4:2:0 row belongs to the columns 2k and 2k + 1, so an odd last column has a
// sample of its own. Planar rows hold it, and so do rows of interleaved pairs with a stride above the width.
// With a stride of the width the next row begins where the pair's second byte would be: the row is cut. That
// byte is never written, and readers use lastPair().
#pragma once

#include <cstddef>
#include <cstdint>

namespace nmb::colour {

enum class Sampling { s444, s422, s420 };

// How many columns share a chroma sample.
constexpr uint32_t sharedColumns(Sampling sampling)
{
    return sampling == Sampling::s444 ? 1 : 2;
}

// How many luma rows share a chroma row.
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

// Whether packed rows can be converted as one long row, in which each chroma sample still belongs to its own
// columns.
constexpr bool rowsCanJoin(Sampling sampling, uint32_t width)
{
    return sampling == Sampling::s444 || (sampling == Sampling::s422 && width % 2 == 0);
}

struct ChromaRow {
    size_t index;      // in the chroma planes
    size_t luma;       // the first luma row that has this chroma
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

// Whether the rows of a 4:2:2 or 4:2:0 plane of pairs are cut: an odd width needs width + 1 bytes, and the
// stride leaves no room for the last one.
constexpr bool pairsAreCut(uint32_t width, uint32_t stride)
{
    return width % 2 && stride <= width;
}

// The last pair of a cut row. Its second byte is that of the pair before it, or 128 (no colour) if it is the
// only one.
inline ChromaPair lastPair(const uint8_t* row, uint32_t width)
{
    return {row[width - 1], width > 1 ? row[width - 2] : uint8_t(128)};
}

} // namespace nmb::colour
