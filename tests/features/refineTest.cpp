/*
 * Checks that corner refinement moves a whole-pixel start to the place between pixels where edges
 * cross, or gives the start back as floats where it can't. The first three tests draw a 60 x 60
 * image with picture(), pass it through refine(), which expects an OK result, and compare the
 * returned point. The table of exact positions and the refused arguments call the library
 * directly. The last test feeds the gradient filters a few numbers that can be checked by hand.
 */
#include "features/refine.h"

#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/images.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <vector>

namespace {

using Refinement = BothVariants;
IN_BOTH_VARIANTS(Refinement);

constexpr uint32_t size = 60;

std::vector<uint8_t> picture(uint8_t (*pixel)(uint32_t x, uint32_t y))
{
    std::vector<uint8_t> image;
    for (uint32_t i = 0; i < size * size; ++i)
        image.push_back(pixel(i % size, i / size));
    return image;
}

// Colours change between columns 29 and 30 and between rows 29 and 30, so the crossing lies at
// (29.5, 29.5).
uint8_t crossing(uint32_t x, uint32_t y)
{
    return (x < 30) == (y < 30) ? 200 : 50;
}

struct Start {
    uint32_t x, y;
};

struct Point {
    float x, y;
};

Point refine(const std::vector<uint8_t>& image, Start from, uint32_t iterations = 20, uint32_t halfWidth = 3,
             uint32_t halfHeight = 3)
{
    Point point; // input and result share its memory
    static_assert(sizeof point == sizeof from);
    // The function reads two uint32_t from here, so the bits must arrive unchanged: converting 31
    // to 31.0f would hand it another integer.
    memcpy(&point, &from, sizeof point);
    EXPECT_EQ(nmbCornerRefineSubPixu8(image.data(), size, size, 0, halfWidth, halfHeight, iterations, 0.01f,
                                      reinterpret_cast<const uint32_t*>(&point), 1, &point.x),
              NIMBRO_RESULT_OK);
    return point;
}

TEST_P(Refinement, FindsACrossingBetweenThePixels)
{
    const auto image = picture(crossing);
    for (const uint32_t half : {2u, 3u, 4u, 5u, 7u}) {
        const Point point = refine(image, {31, 29}, 20, half, half + 1);
        EXPECT_NEAR(point.x, 29.5, 0.001) << half;
        EXPECT_NEAR(point.y, 29.5, 0.001) << half;
    }
}

TEST_P(Refinement, LeavesPointsOnStraightEdgesAndFlatPlaces)
{
    // Brightness changes along y alone, so nothing fixes a position along the edge between rows 33
    // and 34. Such points must come back exactly, as must {5, 5}, whose neighbours are all equal.
    const auto edge = picture([](uint32_t, uint32_t y) { return uint8_t(y < 34 ? 159 : 161); });
    for (const Start from : {Start{30, 30}, {30, 34}, {5, 5}, {31, 33}}) {
        const Point point = refine(edge, from);
        EXPECT_EQ(point.x, from.x);
        EXPECT_EQ(point.y, from.y);
    }
}

TEST_P(Refinement, LeavesPointsThatWouldLeaveTheWindowOrLieOutside)
{
    const auto image = picture(crossing);
    // Around {34, 30} the window spans columns 33 to 35, far from the crossing at 29.5. The other
    // starts lie outside the 60 columns or rows; 0x80000000 would be negative as an int.
    for (const Start from : {Start{34, 30}, {~0u, ~0u}, {70, 3}, {0x80000000u, 30}}) {
        const Point point = refine(image, from, 1, 1, 1);
        EXPECT_EQ(point.x, float(from.x));
        EXPECT_EQ(point.y, float(from.y));
    }
}

// A ridge between two slopes: the results depend on every weight and on the number of iterations.
TEST_P(Refinement, ExactPositions)
{
    const Image<uint8_t> image(20, 20, [](int x, int y) { return std::max(x, 2 * y); });
    // In the first case x moves by 3.5958 and y by 0.6710, within the half sizes 4 and 1, so the
    // result is kept.
    const struct {
        uint32_t halfWidth, halfHeight, iterations;
        float minShift;
        uint32_t from[2];
        Point to;
    } cases[] = {{4, 1, 4, 0.01f, {13, 9}, {16.5958f, 9.6710f}},
                 {5, 2, 5, 0.01f, {16, 8}, {16, 8}},             // moves too far in y: stays at "from"
                 {4, 3, 3, 0.2f, {15, 12}, {15, 12}},            // moves too far in x: stays at "from"
                 {3, 4, 2, 2.6f, {10, 4}, {10.1304f, 6.3661f}},  // ends as the shift is below minShift
                 {5, 4, 6, 1.3f, {16, 9}, {13.2447f, 12.0384f}}, // goes on, as the shift is above minShift
                 {4, 1, 3, 1.2f, {15, 13}, {15, 13}}};           // nearly a straight edge
    for (const auto& at : cases) {
        Point to;
        ASSERT_EQ(nmbCornerRefineSubPixu8(image.data(), 20, 20, 0, at.halfWidth, at.halfHeight, at.iterations,
                                          at.minShift, at.from, 1, &to.x),
                  NIMBRO_RESULT_OK);
        EXPECT_NEAR(to.x, at.to.x, 0.001) << at.from[0] << ", " << at.from[1];
        EXPECT_NEAR(to.y, at.to.y, 0.001) << at.from[0] << ", " << at.from[1];
    }
}

TEST_P(Refinement, RefusesWindowsLargerThanTheImage)
{
    const std::vector<uint8_t> image(size * size);
    const uint32_t from[] = {30, 30};
    float to[2];
    // A half height of 57 means 115 rows, more than 60. The two largest values wrap to 0 when 1 or
    // 4 is added, so a careless sum would let them pass.
    for (const uint32_t half : {0u, size - 3, ~0u, ~0u - 3})
        EXPECT_EQ(nmbCornerRefineSubPixu8(image.data(), size, size, 0, 3, half, 1, 1, from, 1, to),
                  NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(nmbCornerRefineSubPixu8(image.data(), size, size, 0, 3, 3, 1, NAN, from, 1, to),
              NIMBRO_RESULT_BAD_ARGUMENT);
}

TEST(GradientFilters, SubtractNeighboursOfInnerPixels)
{
    // Four columns and three rows have two inner pixels. For the first, right is 40 - 10 = 30 and
    // down is 200 - 2 = 198. The 7 behind the results must survive.
    const float image[] = {1, 2, 4, 8, 10, 20, 40, 80, 100, 200, 400, 800};
    float right[] = {0, 0, 7}, down[] = {0, 0, 7};
    gxFilterV(image, 16, right, 8, 4, 3);
    gyFilterV(image, 16, down, 8, 4, 3);
    EXPECT_EQ(std::vector(right, right + 3), (std::vector<float>{30, 60, 7}));
    EXPECT_EQ(std::vector(down, down + 3), (std::vector<float>{198, 396, 7}));
}

} // namespace
