// The searches for a patch of 8 x 8 pixels, shared by the portable and the vector variant.
#pragma once

#include "arithmetic/offers.h"
#include "matching/ncc.h"
#include "nimbro/matching.h"
#include "statistics/offers.h"

namespace nmb::matching {

// The arguments of a public search function, and the search.
struct Search8x8 {
    static constexpr uint32_t side = 8, maxHalf = 5, tableSide = 2 * maxHalf + 1 + side;

    const uint8_t* patch;
    const uint8_t* src;
    uint32_t width, height, centerX, centerY;
    int32_t varianceThreshold;
    MatchOutputs<uint16_t> outputs;

    // The working memory of a search: integral images of its region, and the numerators of CorrelationSearch
    struct Tables {
        uint32_t sums[tableSide * tableSide], squares[tableSide * tableSide];
        float numerators[tableSide * tableSide];
    };

    // inCircle() and inSquare() search the positions in a circle or in a square. Tools is a class of the
    // portable or the vector variant, with
    //
    //     Memory
    //         a smart pointer to Tables, null when there is no memory
    //     integrate(rows, width, x, side, sums, squares)
    //         writes the integral images of the pixels, and of their squares, for the square of "side" pixels
    //         from column x on in "rows", an image of this width
    //     integratePatch(patch, sum, squares)
    //         writes the sum of the patch's pixels, and that of their squares
    //     dotProducts(patch, image, width, height, x, y, n, to)
    //         writes the patch's dot products with n windows; pixel (4, 4) of the first one is at (x, y)
    template <class Tools>
    SearchResult inCircle(uint32_t radius) const
    {
        return run<Tools>(radius, radius > 9, [=](int32_t dy) {
            int32_t x = static_cast<int32_t>(radius);
            while (x * x + dy * dy > static_cast<int32_t>(radius * radius))
                --x;
            return x;
        });
    }

    template <class Tools>
    SearchResult inSquare(uint32_t size) const
    {
        return run<Tools>(size / 2, size > 19, [=](int32_t) { return static_cast<int32_t>(size / 2); });
    }

private:
    template <class Tools, class Extent>
    SearchResult run(uint32_t half, bool isRefused, Extent extent) const
    {
        *outputs.x = *outputs.y = 0;
        *outputs.score = 0;
        if (isRefused)
            return badSize;
        const uint32_t margin = half + side / 2, region = 2 * margin;
        if (centerX < margin || uint64_t(centerX) + margin >= width || centerY < margin ||
            uint64_t(centerY) + margin >= height)
            return leavesImage;
        typename Tools::Memory memory;
        if (!memory)
            return noMemory;
        if (half > maxHalf)
            return exceedsTables;

        // The functions of Tools refuse very tall images: they get only the rows that are searched.
        const uint8_t* const rows = src + size_t(centerY - margin) * width;
        Tables& tables = *memory;
        Tools::integrate(rows, width, centerX - margin, region, tables.sums, tables.squares);
        uint16_t patchSum;
        uint32_t patchSquares, products[tableSide];
        Tools::integratePatch(patch, &patchSum, &patchSquares);
        CorrelationSearch search(Integrals{tables.sums, tables.squares, region + 1, side, side, side},
                                 MeansOf64Pixels(), {patchSum, patchSquares}, static_cast<int32_t>(half),
                                 static_cast<int32_t>(half), tables.numerators);
        const auto writeDots = [=, this](int32_t dx, int32_t dy, uint32_t n, uint32_t* to) {
            Tools::dotProducts(patch, rows, width, region, static_cast<int32_t>(centerX) + dx,
                               static_cast<int32_t>(margin) + dy, n, to);
        };
        return findMatch(search, centerX, centerY, varianceThreshold, outputs,
                         [&] { return search.run(extent, writeDots, products); });
    }
};

// Tools that call the public functions, which run in the variant of the operation mode.
struct PublicTools {
    static void integrate(const uint8_t* rows, uint32_t width, uint32_t x, uint32_t side, uint32_t* sums,
                          uint32_t* squares)
    {
        nmbIntegratePatchu8(rows, width, side, x, 0, side, side, sums, squares);
    }
    static constexpr auto integratePatch = nmbIntegrateImageLine64u8;
    static constexpr auto dotProducts = nmbDotProduct8x8u8;
};

} // namespace nmb::matching

// Defines an implementation of a search: it runs inCircle or inSquare, then calls logResult(result, score).
#define NMB_SEARCH_8X8(function, run, logResult)                                                             \
    int32_t function(const uint8_t* patch, const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,        \
                     uint32_t searchCenterX, uint32_t searchCenterY, uint32_t size,                          \
                     int32_t varianceThreshold, uint16_t* bestX, uint16_t* bestY, int32_t* bestNCC,          \
                     uint32_t findSubPixel, float* subX, float* subY)                                        \
    {                                                                                                        \
        const nmb::matching::Search8x8 search = {                                                            \
            patch,                                                                                           \
            src,                                                                                             \
            srcWidth,                                                                                        \
            srcHeight,                                                                                       \
            searchCenterX,                                                                                   \
            searchCenterY,                                                                                   \
            varianceThreshold,                                                                               \
            {bestX, bestY, bestNCC, findSubPixel ? subX : nullptr, subY}};                                   \
        const nmb::matching::SearchResult result = search.run(size);                                         \
        logResult(result, *bestNCC);                                                                         \
        return result < nmb::matching::noMemory ? result : nmb::matching::notFound;                          \
    }
