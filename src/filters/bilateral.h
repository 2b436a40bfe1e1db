// Bilateral filters with a round window: what the portable and the vector variant share.
#pragma once

#include "core/convert.h"
#include "core/rows.h"
#include "nimbro/unprefixed.h"

#include <algorithm>
#include <cstring>

namespace nmb::filters {

// Approximates 2^exponent within 4 %: the bits of a float, read as an integer, grow almost like its
// logarithm. The result is always positive, so a sum of weights is never 0 and can be divided by.
inline float fastExp(float exponent)
{
    const uint32_t bits = toInteger<uint32_t>((std::max(exponent, -126.0f) + 126.942696f) * 8388608.0f);
    float power;
    memcpy(&power, &bits, sizeof power);
    return power;
}

// Approximates exp(-squared / (2 sigma^2)), where "squared" is a squared distance. A distance of 0 is treated
// apart, since a tiny sigma would make it infinity times 0.
inline float gaussianWeight(float sigma, uint32_t squared)
{
    return fastExp(squared ? -0.5f / (sigma * sigma) * float(squared) * 1.442695f : 0);
}

// Sets to[i] to table[indices[i]].
inline void lookUpFloats(size_t n, const float* table, const uint8_t* indices, float* to)
{
    // Keeps the table's address in a register. Compilers would add an offset to it for each element.
    asm("" : "+r"(table));
    for (; n >= 4; n -= 4, indices += 4, to += 4) {
        uint32_t four;
        memcpy(&four, indices, sizeof four);
        // All are loaded before the first is stored, as an in-order processor would wait for each load.
        const float found[] = {table[four & 255], table[four >> 8 & 255], table[four >> 16 & 255],
                               table[four >> 24]};
        memcpy(to, found, sizeof found);
    }
    for (size_t i = 0; i < n; ++i)
        to[i] = table[indices[i]];
}

// Images are filtered in tiles. This is a copy of one, with as many pixels around it as the largest window
// reaches. Pixels outside the image are 0 and count as black ones. A tile and the weights that the vector
// variant keeps for it take 27 KB, so that they stay in an L1 cache of 32 KB.
struct BilateralTile {
    static constexpr int width = 32, height = 32, reach = 4, pitch = width + 2 * reach;

    uint8_t pixels[(height + 2 * reach) * pitch];
    float values[(height + 2 * reach) * pitch]; // the same pixels as floats

    static constexpr int at(int x, int y) { return (y + reach) * pitch + x + reach; }
};

// The round window: all pixels whose distance from the middle one is at most "reach", row by row.
template <int reach>
struct Disc {
    static constexpr int count = reach == 2 ? 13 : reach == 3 ? 29 : 49;
    int16_t at[count] = {};       // offset of each pixel from the middle one, in BilateralTile::pixels
    uint32_t squared[count] = {}; // squared distance of each pixel from the middle one

    constexpr Disc()
    {
        int k = 0;
        for (int y = -reach; y <= reach; ++y)
            for (int x = -reach; x <= reach; ++x)
                if (x * x + y * y <= reach * reach) {
                    at[k] = int16_t(y * BilateralTile::pitch + x);
                    squared[k++] = uint32_t(x * x + y * y);
                }
    }
};
template <int reach>
inline constexpr Disc<reach> disc;

// The columns of a tile, from "begin" to before "end", for which the vector variant divides by an estimated
// reciprocal: whole groups of eight pixels with their windows inside the image. The estimate can make a pixel
// smaller by 1, and results depend on where it is used: in all other columns the division is exact.
struct EstimatedColumns {
    int begin, end;
};

// Filters an image. spatial[k] is the weight of pixel k of Disc<reach>, colour[d] that of a pixel which is d
// grey levels (0 to 255) brighter or darker than the middle one.
//
// For each tile it makes a Filter(n, pixels, values, spatial, colour), whose next(to, estimated) must write
// the n pixels of one row after the other:
//
//     pixels, values   the tile's first pixel, as a byte and as a float; its window lies around it
//     spatial          as above
//     colour           as above, but with weights for d from -255 to 255: points into the middle of a table
//     to               the row's first pixel in the result
//     estimated        the columns that need no exact division
template <int reach, class Filter>
void filterBilateral(const uint8_t* source, uint32_t width, uint32_t height, uint32_t srcStride,
                     uint8_t* result, uint32_t dstStride, const float* spatial, const float* colour)
{
    const Plane src(source, srcStride);
    const Plane dst(result, dstStride);
    float differences[511];
    for (int i = 0; i < 256; ++i)
        differences[255 - i] = differences[255 + i] = colour[i];

    using Tile = BilateralTile;
    Tile tile;
    const int64_t estimatedEnd = reach + (int64_t(width) - 2 * reach) / 8 * 8;
    for (int64_t top = 0; top < height; top += Tile::height)
        for (int64_t left = 0; left < width; left += Tile::width) {
            const int columns = int(std::min<int64_t>(Tile::width, width - left)),
                      rows = int(std::min<int64_t>(Tile::height, height - top));
            const int64_t begin = std::max<int64_t>(left - reach, 0),
                          end = std::min<int64_t>(left + columns + reach, width);
            memset(tile.pixels, 0, sizeof tile.pixels);
            for (int y = -reach; y < rows + reach; ++y)
                if (top + y >= 0 && top + y < height)
                    memcpy(tile.pixels + Tile::at(int(begin - left), y), src.row(size_t(top + y)) + begin,
                           size_t(end - begin));
#pragma clang loop vectorize_width(16)
            for (size_t i = 0; i < sizeof tile.pixels; ++i)
                tile.values[i] = tile.pixels[i];
            const auto columnAt = [=](int64_t x) { return int(std::clamp<int64_t>(x - left, 0, columns)); };
            const EstimatedColumns estimated = {columnAt(reach), columnAt(estimatedEnd)};
            Filter filter{columns, tile.pixels + Tile::at(0, 0), tile.values + Tile::at(0, 0), spatial,
                          differences + 255};
            for (int y = 0; y < rows; ++y) {
                const bool isInside = top + y >= reach && top + y + reach < height;
                filter.next(dst.row(size_t(top + y)) + left, isInside ? estimated : EstimatedColumns());
            }
        }
}

// Filters an image with Gaussian weights, whose standard deviations are sigmaColor in grey levels and
// sigmaSpace in pixels.
template <int reach, class Filter>
void filterBilateral(const uint8_t* source, uint32_t width, uint32_t height, uint32_t srcStride,
                     uint8_t* result, uint32_t dstStride, float sigmaColor, float sigmaSpace)
{
    float spatial[Disc<reach>::count], colour[256];
    for (int k = 0; k < Disc<reach>::count; ++k)
        spatial[k] = gaussianWeight(sigmaSpace, disc<reach>.squared[k]);
    for (uint32_t i = 0; i < 256; ++i)
        colour[i] = gaussianWeight(sigmaColor, i * i);
    filterBilateral<reach, Filter>(source, width, height, srcStride, result, dstStride, spatial, colour);
}

} // namespace nmb::filters

// NMB_BILATERAL defines a filter with fixed standard deviations. Its weights come from two tables: "spatial"
// for the pixels of the window, colorWeight for differences in grey level.
//
// NMB_BILATERAL_OF_SIGMAS defines a filter with the caller's standard deviations. For a sigmaColor of 50 and
// a sigmaSpace of fixedSigmaSpace it calls "fixed", the filter that has tables for them.
//
// Both macros need a class RowFilter<reach> in the file that uses them: the Filter of filterBilateral().
#define NMB_BILATERAL(function, reach, spatial)                                                              \
    void function(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,             \
                  uint8_t* dst, uint32_t dstStride)                                                          \
    {                                                                                                        \
        filterBilateral<reach, RowFilter<reach>>(src, srcWidth, srcHeight, srcStride, dst, dstStride,        \
                                                 spatial, colorWeight);                                      \
    }
#define NMB_BILATERAL_OF_SIGMAS(function, reach, fixed, fixedSigmaSpace)                                     \
    nmbResult function(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,        \
                       uint8_t* dst, uint32_t dstStride, float sigmaColor, float sigmaSpace)                 \
    {                                                                                                        \
        if (sigmaColor == 50 && sigmaSpace == fixedSigmaSpace)                                               \
            fixed(src, srcWidth, srcHeight, srcStride, dst, dstStride);                                      \
        else                                                                                                 \
            filterBilateral<reach, RowFilter<reach>>(src, srcWidth, srcHeight, srcStride, dst, dstStride,    \
                                                     sigmaColor, sigmaSpace);                                \
        return NIMBRO_RESULT_OK;                                                                             \
    }
