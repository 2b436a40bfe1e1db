// Integral images: what the portable and the vector variant share. "Table" stands for the integral image, to
// tell it from the source.
#pragma once

#include "core/rows.h"

#include <algorithm>

namespace nmb::statistics {

constexpr auto square = [](uint32_t value) { return value * value; };

// Writes n sums of a row of the table: sums[x] = above[x] + value(0) + ... + value(x), where "above" is the
// table's previous row. Sums wrap. Returns the sum of the values.
template <class Sum, class Value>
inline Sum addRow(size_t n, Value value, const Sum* above, Sum* sums)
{
    Sum row = 0;
    for (size_t x = 0; x < n; ++x)
        sums[x] = above[x] + (row += value(x));
    return row;
}

// Returns a function that integrates an image from top to bottom. Each call f(rows, pixels) takes the next
// "rows" rows, a std::integral_constant, and writes as many rows of the table. addRows(rows, n, pixels,
// above, sums) does this like addRow(), but for several rows.
template <class Sum, class AddRows>
inline auto rowByRow(AddRows addRows, uint32_t width, const Sum* above, Plane<Sum> table)
{
    return [=](auto rows, Plane<const uint8_t> pixels) mutable {
        addRows(rows, width, pixels, above, table);
        above = table.row(rows - 1);
        table.data = table.row(rows);
    };
}

// rowByRow() for a table without a border of zeros
template <class Sum, class AddRows>
inline auto withoutBorder(AddRows addRows, uint32_t width, Plane<Sum> table)
{
    std::fill_n(table.data, width, 0); // stands for the row above the first one, which then overwrites it
    return rowByRow<Sum>(addRows, width, table.data, table);
}

// rowByRow() for a table whose first row and column are 0
template <class AddRows>
inline auto withBorder(AddRows addRows, uint32_t width, uint32_t height, Plane<uint32_t> table)
{
    std::fill_n(table.data, size_t(width) + 1, 0);
    for (size_t y = 1; y <= height; ++y)
        *table.row(y) = 0;
    return rowByRow<uint32_t>(addRows, width, table.data + 1, {table.row(1) + 1, table.stride});
}

// Fills tables in one go, so that each row of the image is read from memory only once.
template <class... Table>
inline void integrate(Plane<const uint8_t> src, uint32_t height, Table... tables)
{
    const auto add = [&](auto rows) {
        (tables(rows, src), ...);
        src.data = src.row(rows);
    };
    for (; height >= 2; height -= 2)
        add(std::integral_constant<size_t, 2>());
    if (height)
        add(std::integral_constant<size_t, 1>());
}

// Fills both tables of a patch. Inlined, so that compilers know the size of patches of 12 x 12 and 18 x 18
// pixels (1.3 times as fast).
template <class AddPixels, class AddSquares>
[[gnu::always_inline]] inline void integratePatch(AddPixels addPixels, AddSquares addSquares,
                                                  Plane<const uint8_t> patch, uint32_t width, uint32_t height,
                                                  Plane<uint32_t> sums, Plane<uint32_t> ofSquares)
{
    integrate(patch, height, withBorder(addPixels, width, height, sums),
              withBorder(addSquares, width, height, ofSquares));
}

// Size in bytes of a packed row of a bordered table, which has a column more than the image.
constexpr uint32_t packedSums(uint32_t width)
{
    return 4 * width + 4;
}

} // namespace nmb::statistics

// Define the functions of a variant, C or V. It has four functions "addRows" for rowByRow(): addPixels,
// addSquares, and for interleaved chroma addFirsts and addSeconds.
#define NMB_INTEGRATE(variant)                                                                               \
    void nmbIntegrateImageu8_v2##variant(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,          \
                                         uint32_t srcStride, uint32_t* dst, uint32_t dstStride)              \
    {                                                                                                        \
        integrate({src, srcStride}, srcHeight,                                                               \
                  withBorder(addPixels, srcWidth, srcHeight, {dst, dstStride}));                             \
    }                                                                                                        \
    void nmbIntegrateImageu8u64##variant(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,          \
                                         uint32_t srcStride, uint32_t* dstIntgrl, uint64_t* dstIntgrlSqrd,   \
                                         uint32_t dstIntgrlStride, uint32_t dstIntgrlSqrdStride)             \
    {                                                                                                        \
        integrate({src, srcStride}, srcHeight,                                                               \
                  withoutBorder(addPixels, srcWidth, Plane{dstIntgrl, dstIntgrlStride}),                     \
                  withoutBorder(addSquares, srcWidth, Plane{dstIntgrlSqrd, dstIntgrlSqrdStride}));           \
    }                                                                                                        \
    void nmbIntegrateImageYCbCr420PseudoPlanaru8##variant(                                                   \
        const uint8_t* srcY, const uint8_t* srcC, uint32_t srcWidth, uint32_t srcHeight,                     \
        uint32_t srcYStride, uint32_t srcCStride, uint32_t* integralY, uint32_t* integralCb,                 \
        uint32_t* integralCr, uint32_t integralYStride, uint32_t integralCbStride,                           \
        uint32_t integralCrStride)                                                                           \
    {                                                                                                        \
        nmbIntegrateImageu8_v2##variant(srcY, srcWidth, srcHeight, srcYStride, integralY, integralYStride);  \
        const uint32_t width = srcWidth / 2, height = srcHeight / 2;                                         \
        integrate({srcC, srcCStride}, height,                                                                \
                  withBorder(addFirsts, width, height, {integralCb, integralCbStride}),                      \
                  withBorder(addSeconds, width, height, {integralCr, integralCrStride}));                    \
    }                                                                                                        \
    nmbResult nmbIntegratePatchu8_v3##variant(                                                               \
        const uint8_t* src, uint32_t, uint32_t, uint32_t srcStride, uint32_t patchX, uint32_t patchY,        \
        uint32_t patchW, uint32_t patchH, uint32_t* intgrlImgOut, uint32_t intgrlStride,                     \
        uint32_t* intgrlSqrdImgOut, uint32_t intgrlSqrdStride)                                               \
    {                                                                                                        \
        integratePatch(addPixels, addSquares, {Plane{src, srcStride}.row(patchY) + patchX, srcStride},       \
                       patchW, patchH, {intgrlImgOut, intgrlStride}, {intgrlSqrdImgOut, intgrlSqrdStride});  \
        return NIMBRO_RESULT_OK;                                                                             \
    }                                                                                                        \
    void nmbIntegratePatchu8##variant(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,             \
                                      uint32_t srcStride, uint32_t patchX, uint32_t patchY, uint32_t patchW, \
                                      uint32_t patchH, uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut)   \
    {                                                                                                        \
        nmbIntegratePatchu8_v3##variant(src, srcWidth, srcHeight, srcStride, patchX, patchY, patchW, patchH, \
                                        intgrlImgOut, packedSums(patchW), intgrlSqrdImgOut,                  \
                                        packedSums(patchW));                                                 \
    }                                                                                                        \
    NMB_INTEGRATE_PATCH_OF(12, variant)                                                                      \
    NMB_INTEGRATE_PATCH_OF(18, variant)
#define NMB_INTEGRATE_PATCH_OF(size, variant)                                                                \
    void nmbIntegratePatch##size##x##size##u8##variant(const uint8_t* src, uint32_t, uint32_t,               \
                                                       uint32_t srcStride, uint32_t patchX, uint32_t patchY, \
                                                       uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut)   \
    {                                                                                                        \
        integratePatch(addPixels, addSquares, {Plane{src, srcStride}.row(patchY) + patchX, srcStride}, size, \
                       size, {intgrlImgOut, packedSums(size)}, {intgrlSqrdImgOut, packedSums(size)});        \
    }
