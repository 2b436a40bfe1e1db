// Integral images: what the portable and the vector variant share. "Table" stands for the integral image, to
// tell it from the source.
#pragma once

#include "core/rows.h"

#include <algorithm>

namespace nmb::statistics {

constexpr auto square = [](uint32_t value) { return value * value; };

// Writes n sums of a row of the table: sums[x] = above[x] + row + value(0) + ... + value(x). "above" is the
// table's previous row, or null for the first one, and "row" the sum of the values before value(0). Sums
// wrap.
template <class Sum, class Value>
inline void addRow(size_t n, Value value, const Sum* above, Sum* sums, Sum row = 0)
{
    if (above)
        for (size_t x = 0; x < n; ++x)
            sums[x] = above[x] + (row += value(x));
    else
        for (size_t x = 0; x < n; ++x)
            sums[x] = row += value(x);
}

// Fills a table that has no border of zeros above and to the left. values(row) returns the function "value"
// of addRow() for a row of the image.
template <class Sum, class Values>
inline void integrate(Plane<const uint8_t> src, uint32_t width, uint32_t height, Plane<Sum> table,
                      Values values)
{
    const Sum* above = nullptr;
    for (size_t y = 0; y < height; ++y) {
        addRow(width, values(src.row(y)), above, table.row(y));
        above = table.row(y);
    }
}

// Returns the part of a table behind its first row and column, which are set to 0.
inline Plane<uint32_t> insideBorder(Plane<uint32_t> table, uint32_t width, uint32_t height)
{
    std::fill_n(table.row(0), size_t(width) + 1, 0);
    for (size_t y = 1; y <= height; ++y)
        *table.row(y) = 0;
    return {table.row(1) + 1, table.stride};
}

// Size in bytes of a packed row of a bordered table, which has a column more than the image.
constexpr uint32_t packedSums(uint32_t width)
{
    return 4 * width + 4;
}

} // namespace nmb::statistics

// Define the patch functions of a variant, C or V. They pass the patch to the variant's own integratePatch(),
// with the tables for its pixels and for their squares.
#define NMB_INTEGRATE_PATCHES(variant)                                                                       \
    void nmbIntegratePatchu8##variant(const uint8_t* src, uint32_t, uint32_t, uint32_t srcStride,            \
                                      uint32_t patchX, uint32_t patchY, uint32_t patchW, uint32_t patchH,    \
                                      uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut)                    \
    {                                                                                                        \
        integratePatch({src, srcStride}, patchX, patchY, patchW, patchH, {intgrlImgOut, packedSums(patchW)}, \
                       {intgrlSqrdImgOut, packedSums(patchW)});                                              \
    }                                                                                                        \
    nmbResult nmbIntegratePatchu8_v3##variant(                                                               \
        const uint8_t* src, uint32_t, uint32_t, uint32_t srcStride, uint32_t patchX, uint32_t patchY,        \
        uint32_t patchW, uint32_t patchH, uint32_t* intgrlImgOut, uint32_t intgrlStride,                     \
        uint32_t* intgrlSqrdImgOut, uint32_t intgrlSqrdStride)                                               \
    {                                                                                                        \
        integratePatch({src, srcStride}, patchX, patchY, patchW, patchH, {intgrlImgOut, intgrlStride},       \
                       {intgrlSqrdImgOut, intgrlSqrdStride});                                                \
        return NIMBRO_RESULT_OK;                                                                             \
    }                                                                                                        \
    NMB_INTEGRATE_PATCH_OF(12, variant)                                                                      \
    NMB_INTEGRATE_PATCH_OF(18, variant)
#define NMB_INTEGRATE_PATCH_OF(size, variant)                                                                \
    void nmbIntegratePatch##size##x##size##u8##variant(                                                      \
        const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint32_t patchX,      \
        uint32_t patchY, uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut)                                 \
    {                                                                                                        \
        nmbIntegratePatchu8##variant(src, srcWidth, srcHeight, srcStride, patchX, patchY, size, size,        \
                                     intgrlImgOut, intgrlSqrdImgOut);                                        \
    }
