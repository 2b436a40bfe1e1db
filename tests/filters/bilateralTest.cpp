/*
 * Holds the bilateral filters with windows of 5, 7 and 9 pixels, and the recursive one, to results
 * known beforehand. The filters table pairs each fixed filter with the one that takes the caller's
 * deviations, and several tests walk it so that both obey the same rules. Other tests compare the
 * weight tables with the Gauss formula and the vector variant with the portable one, pixel by
 * pixel. The recursive filter is checked along single lines, in two dimensions and in place.
 */
#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"
#include "tests/images.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>

namespace {

using Bilateral = BothVariants;
IN_BOTH_VARIANTS(Bilateral);

constexpr nmbResult ok = NIMBRO_RESULT_OK, bad = NIMBRO_RESULT_BAD_ARGUMENT;

using Filter = void(const uint8_t*, uint32_t, uint32_t, uint32_t, uint8_t*, uint32_t);
using FreeFilter = nmbResult(const uint8_t*, uint32_t, uint32_t, uint32_t, uint8_t*, uint32_t, float, float);

// Pixels outside count as 0 but keep their weight. For 5x5 at a corner, the weights inside add up
// to 2.852 and those outside to 2.587. The latter shrink by exp(-0.5), as 0 differs from 50 by one
// colour deviation, to 1.569. That gives 50 * 2.852 / 4.421 = 32.
const struct {
    Filter* filter;
    FreeFilter* free;
    uint32_t size;
    float sigmaSpace;
    int corner, edge; // results at the border of an image whose pixels are all 50
} filters[] = {{nmbBilateralFilter5x5u8, nmbBilateralFilter5x5u8_v2, 5, 1.0f, 32, 41},
               {nmbBilateralFilter7x7u8, nmbBilateralFilter7x7u8_v2, 7, 1.5f, 27, 38},
               {nmbBilateralFilter9x9u8, nmbBilateralFilter9x9u8_v2, 9, 2.0f, 25, 36}};

TEST_P(Bilateral, SmoothsFlatAreasAndKeepsEdges)
{
    // The filters work in tiles of 64 x 16 pixels: this size needs several, and parts of tiles.
    constexpr uint32_t width = 90, height = 37;
    const Image<uint8_t> flat(width, height, 50);
    // Pixels are 0 or 255. Such a difference weighs about exp(-13) with a colour deviation of 50,
    // too little to change a pixel after rounding, so the image must come back as it was.
    const Image<uint8_t> extremes(width, height,
                                  [](int x, int y) { return (x * 7 + y * y * 3) % 11 < 4 ? 255 : 0; });
    for (const auto& [filter, free, size, sigmaSpace, corner, edge] : filters) {
        Image<uint8_t> dst(width, height), same = dst;
        filter(flat.data(), width, height, 0, dst.data(), 0);
        EXPECT_EQ(dst.at(0, 0), corner);
        EXPECT_EQ(dst.at(width / 2, height - 1), edge);
        // This pixel lies in the second tile both ways, one row below the seam at row 16. Its
        // window reaches into the tile above and would darken it if that tile counted as outside.
        EXPECT_EQ(dst.at(70, 17), 50);
        // With a colour deviation of 50 and a space deviation of half the reach, the free filter
        // must equal the fixed one.
        EXPECT_EQ(free(flat.data(), width, height, 0, same.data(), 0, 50, sigmaSpace), ok);
        EXPECT_EQ(same, dst);
        filter(extremes.data(), width, height, 0, dst.data(), 0);
        EXPECT_EQ(dst, extremes);

        // In an image as large as the window, only the middle pixel has its whole window inside.
        Image<uint8_t> small(size, size, 50), result(size, size);
        filter(small.data(), size, size, 0, result.data(), 0);
        EXPECT_EQ(result.at(size / 2, size / 2), 50);
        EXPECT_EQ(result.at(0, 0), corner);
    }
}

TEST(BilateralWeights, AreThoseOfGauss)
{
    const auto expectWeight = [](float weight, double squared, double sigma) {
        EXPECT_NEAR(weight, std::exp(-squared / (2 * sigma * sigma)), 6e-7) << squared << " with " << sigma;
    };
    for (int i = 0; i < 256; ++i)
        expectWeight(colorWeight[i], i * i, 50);
    // The space tables hold just the pixels within a circle, row by row, so i advances only for
    // those. A reach of 2 gives 13 weights, not 25, starting with exp(-2) for the pixel two rows
    // above the centre.
    for (const auto& [weights, reach] : {std::pair(spaceWeight55, 2), {spaceWeight77, 3}, {spaceWeight99, 4}})
        for (int y = -reach, i = 0; y <= reach; ++y)
            for (int x = -reach; x <= reach; ++x)
                if (x * x + y * y <= reach * reach)
                    expectWeight(weights[i++], x * x + y * y, reach / 2.0);
}

// The vector variant divides by an estimated reciprocal, which can make a pixel smaller by 1. It may do so
// only in whole groups of eight pixels whose windows lie inside the image.
TEST(BilateralVectors, DivideExactlyWhereNoEightFits)
{
    for (const auto& one : filters) {
        // This width leaves 15 columns whose windows fit: one group of eight and seven left over.
        // With a reach of 2, columns 2 to 9 may be estimated, while 10 to 16 must be exact.
        const uint32_t reach = one.size / 2, width = 2 * reach + 15, height = 1500;
        const Image<uint8_t> src = noise<uint8_t>(width, height);
        Image<uint8_t> exact(width, height), dst = exact;
        nmbSetOperationMode(nmbModePortable);
        one.filter(src.data(), width, height, 0, exact.data(), 0);
        nmbSetOperationMode(nmbModeVector);
        one.filter(src.data(), width, height, 0, dst.data(), 0);
        // The mode outlasts the call, so it is set back before the assertions, which leave the
        // test when they fail.
        nmbSetOperationMode(nmbModePortable);
        for (uint32_t y = 0; y < height; ++y)
            for (uint32_t x = 0; x < width; ++x) {
                const bool isEstimated = x >= reach && x < reach + 8 && y >= reach && y < height - reach;
                const int lower = exact.at(x, y) - dst.at(x, y);
                ASSERT_TRUE(lower == 0 || (isEstimated && lower == 1))
                    << lower << " at " << x << ", " << y << " of " << one.size;
            }
    }
}

TEST_P(Bilateral, TakesTheCallersDeviations)
{
    const auto row = [](uint8_t light, float sigmaColor, float sigmaSpace) {
        const Image<uint8_t> flat(8, 8, light);
        Image<uint8_t> dst(8, 8);
        EXPECT_EQ(nmbBilateralFilter5x5u8_v2(flat.data(), 8, 8, 0, dst.data(), 0, sigmaColor, sigmaSpace),
                  ok);
        return std::vector<int>(dst.pixels.begin(), dst.pixels.begin() + 8);
    };
    EXPECT_EQ(row(100, 200, 1), (std::vector<int>{54, 72, 74, 74, 74, 74, 72, 54}));
    // Outside pixels now differ by two colour deviations and keep only exp(-2) of their weight, so
    // the border darkens less.
    EXPECT_EQ(row(100, 50, 2), (std::vector<int>{87, 93, 94, 94, 94, 94, 93, 87}));
    // Deviations this large make all 13 weights practically 1. The corner has 6 pixels inside, 100
    // * 6 / 13 = 46, and its neighbour has 8, which gives 62.
    EXPECT_EQ(row(100, 1e6f, 1e6f), (std::vector<int>{46, 62, 69, 69, 69, 69, 62, 46}));

    const Image<uint8_t> src = noise<uint8_t>(31, 12);
    for (const auto& one : filters) {
        Image<uint8_t> dst(31, 12);
        // Only equal pixels keep any weight, so nothing changes. The square of 1e-30f is 0 as a
        // float, and a plain 0 / 0 for equal pixels would be NaN.
        for (const float tiny : {0.01f, 1e-30f}) {
            ASSERT_EQ(one.free(src.data(), 31, 12, 0, dst.data(), 0, tiny, 1), ok);
            EXPECT_EQ(dst, src) << "sigma " << tiny;
        }
        for (const float sigma : {0.0f, -1.0f, NAN}) {
            EXPECT_EQ(one.free(src.data(), 31, 12, 0, dst.data(), 0, sigma, 1), bad);
            EXPECT_EQ(one.free(src.data(), 31, 12, 0, dst.data(), 0, 1, sigma), bad);
        }
        // Refused as the target stride of 30 is below the width of 31; the next call is refused as
        // the image is narrower than the window.
        EXPECT_EQ(one.free(src.data(), 31, 12, 0, dst.data(), 30, 50, 1), bad);
        EXPECT_EQ(one.free(src.data(), one.size - 1, 12, 31, dst.data(), 31, 50, 1), bad);
    }
}

TEST_P(Bilateral, RecursiveFollowsRowsAndColumnsAlike)
{
    const struct {
        std::vector<uint8_t> line, smoothed;
        float sigmaColor, sigmaSpace;
    } lines[] = {{{0, 0, 255, 255}, {0, 0, 255, 255}, 0.1f, 1},
                 {{0, 0, 255, 255}, {24, 34, 221, 231}, 1, 1},
                 {{10, 20, 30, 40, 50, 60, 70, 80}, {19, 25, 33, 41, 49, 57, 65, 71}, 0.5f, 0.5f},
                 {{0, 0, 0, 0, 255, 0, 0, 0, 0}, {4, 6, 8, 11, 230, 11, 8, 6, 4}, 0.5f, 0.5f},
                 {{0, 50, 100, 150, 200, 250}, {0, 50, 100, 150, 200, 250}, 0.5f, 1e-4f},
                 {{7}, {7}, 1e-42f, 1e-42f}};
    for (const auto& [line, smoothed, sigmaColor, sigmaSpace] : lines) {
        const uint32_t n = uint32_t(line.size());
        // With a width of 1 and packed rows, a column has the same bytes as the row, so both
        // directions must give the same numbers.
        std::vector<uint8_t> row = line, column = line; // filtered in place
        EXPECT_EQ(nmbBilateralFilterRecursiveu8(row.data(), n, 1, 0, row.data(), 0, sigmaColor, sigmaSpace),
                  ok);
        EXPECT_EQ(row, smoothed);
        EXPECT_EQ(
            nmbBilateralFilterRecursiveu8(column.data(), 1, n, 0, column.data(), 0, sigmaColor, sigmaSpace),
            ok);
        EXPECT_EQ(column, smoothed);
    }

    // These pixels read the same backwards, and so must the result: neither direction of filtering
    // may be favoured.
    const std::vector<uint8_t> crossed = {0, 255, 0, 0, 0, 0, 255, 0, 0, 255, 0, 0, 0, 0, 255, 0};
    std::vector<uint8_t> both(16);
    EXPECT_EQ(nmbBilateralFilterRecursiveu8(crossed.data(), 4, 4, 0, both.data(), 0, 0.5f, 0.5f), ok);
    EXPECT_EQ(both, (std::vector<uint8_t>{7, 232, 14, 4, 5, 22, 225, 6, 6, 225, 22, 5, 4, 14, 232, 7}));

    // The result may replace the source, also if their strides differ.
    Image<uint8_t> src = noise<uint8_t>(33, 14), dst(33, 14);
    // The result in dst must come first, as the next call overwrites src.
    EXPECT_EQ(nmbBilateralFilterRecursiveu8(src.data(), 33, 14, 0, dst.data(), 0, 0.2f, 0.1f), ok);
    EXPECT_EQ(nmbBilateralFilterRecursiveu8(src.data(), 33, 14, 0, src.data(), 0, 0.2f, 0.1f), ok);
    EXPECT_EQ(src, dst);
    Image<uint8_t> wide(40, 14), packed(33, 14);
    const Image<uint8_t> again = noise<uint8_t>(33, 14);
    for (uint32_t y = 0; y < 14; ++y)
        std::copy_n(&again.at(0, y), 33, &wide.at(0, y));
    // Target row y starts at 33 * y and source row y at 40 * y, so working downwards, no row is
    // overwritten before it is read. The comparison with dst needs noise() to repeat the same
    // pixels.
    EXPECT_EQ(nmbBilateralFilterRecursiveu8(wide.data(), 33, 14, 40, wide.data(), 33, 0.2f, 0.1f), ok);
    std::copy_n(wide.data(), packed.pixels.size(), packed.data());
    EXPECT_EQ(packed, dst);
    EXPECT_EQ(nmbBilateralFilterRecursiveu8(src.data(), 33, 14, 0, dst.data(), 0, 0, 1), bad);
    EXPECT_EQ(nmbBilateralFilterRecursiveu8(src.data(), 33, 14, 0, dst.data(), 0, 1, NAN), bad);
}

} // namespace
