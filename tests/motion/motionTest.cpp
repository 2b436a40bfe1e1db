#include "motion/functions.h"
#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"
#include "tests/images.h"

#include <algorithm>
#include <cmath>
#include <random>

namespace {

using Bytes = std::vector<uint8_t>;
using Picture = Image<uint8_t>;

struct Point {
    float x, y;
};

constexpr int32_t width = 160, height = 120;

// A smooth pattern, moved by (dx, dy)
Picture waves(float dx = 0, float dy = 0)
{
    return {width, height, [=](int x, int y) {
                return std::lround(128 + 50 * std::sin(0.35 * (x - dx)) + 50 * std::cos(0.3 * (y - dy)));
            }};
}

Bytes withGaps(const Picture& image, uint32_t stride)
{
    Bytes wide(stride * image.height, 222);
    for (uint32_t y = 0; y < image.height; ++y)
        std::copy_n(&image.pixels[y * image.width], image.width, &wide[y * stride]);
    return wide;
}

using PointFlow = BothVariants;
IN_BOTH_VARIANTS(PointFlow);

struct Flow {
    std::vector<Point> found;
    std::vector<int32_t> status;
};

struct Window {
    int32_t width = 9, height = 9;
};

Flow follow(const Picture& from, const Picture& to, const std::vector<Point>& points, int32_t levels = 1,
            Window window = {}, int32_t iterations = 20)
{
    const int32_t w = int32_t(from.width), h = int32_t(from.height), stride = w + 8;
    Flow flow{std::vector<Point>(points.size(), {-7, -7}), std::vector<int32_t>(points.size(), 7)};
    const Bytes wideFrom = withGaps(from, stride), wideTo = withGaps(to, stride);
    nmbPyramidLevel_v2 first[3] = {}, second[3] = {};
    nmbPyramidAllocate_v2(first, w, h, stride, 1, 3, 0);
    nmbPyramidAllocate_v2(second, w, h, stride, 1, 3, 0);
    nmbPyramidCreateu8_v2(wideFrom.data(), w, h, stride, 3, first);
    nmbPyramidCreateu8_v2(wideTo.data(), w, h, stride, 3, second);
    nmbTrackLKOpticalFlowu8_v2(wideFrom.data(), wideTo.data(), w, h, stride, first, second, &points[0].x,
                               &flow.found[0].x, flow.status.data(), int32_t(points.size()), window.width,
                               window.height, iterations, levels);
    nmbPyramidDelete_v2(first, 3, 1);
    nmbPyramidDelete_v2(second, 3, 1);

    // The function for packed pyramids must have the same results.
    Flow same{std::vector<Point>(points.size(), {-7, -7}), std::vector<int32_t>(points.size(), 7)};
    nmbPyramidLevel packed[2][3] = {};
    nmbPyramidAllocate(packed[0], w, h, 1, 3, 0);
    nmbPyramidAllocate(packed[1], w, h, 1, 3, 0);
    nmbPyramidCreateu8(from.data(), w, h, 3, packed[0]);
    nmbPyramidCreateu8(to.data(), w, h, 3, packed[1]);
    nmbTrackLKOpticalFlowu8(from.data(), to.data(), w, h, packed[0], packed[1], nullptr, nullptr,
                            &points[0].x, &same.found[0].x, same.status.data(), int32_t(points.size()),
                            window.width, window.height, iterations, levels, 0, 0, 0, 0);
    nmbPyramidDelete(packed[0], 3, 1);
    nmbPyramidDelete(packed[1], 3, 1);
    EXPECT_EQ(same.status, flow.status);
    EXPECT_EQ(memcmp(same.found.data(), flow.found.data(), points.size() * sizeof(Point)), 0);
    return flow;
}

std::vector<Point> grid()
{
    std::vector<Point> points;
    for (float y = 20; y < height - 20; y += 9.25f)
        for (float x = 20; x < width - 20; x += 7.5f)
            points.push_back({x, y});
    return points;
}

TEST_P(PointFlow, FindsWhereThePatternWent)
{
    const std::vector<Point> points = grid();
    for (const auto& [dx, dy, levels] : {std::tuple{1.3f, -0.7f, 1}, {4.5f, 3.5f, 3}}) {
        const Flow flow = follow(waves(), waves(dx, dy), points, levels);
        for (size_t i = 0; i < points.size(); ++i) {
            ASSERT_EQ(flow.status[i], 1);
            EXPECT_NEAR(flow.found[i].x - points[i].x, dx, 0.06) << points[i].x << ", " << points[i].y;
            EXPECT_NEAR(flow.found[i].y - points[i].y, dy, 0.06) << points[i].x << ", " << points[i].y;
        }
    }
}

TEST_P(PointFlow, TellsWhatCannotBeFollowed)
{
    const float far = 1e30f, nan = NAN;
    const std::vector<Point> points = {{50, 50},  {-4, 50},  {-4.5f, 50},  {width + 4, 50},
                                       {50, far}, {nan, 50}, {-far, -far}, {1.5f, 1.5f}};
    EXPECT_EQ(follow(waves(), waves(), points).status, (std::vector<int32_t>{1, 1, -4, -4, -4, -4, -4, 1}));
    const Picture grey(width, height, 99);
    EXPECT_EQ(follow(grey, grey, {{50, 50}}).status[0], -2);
    const Picture fine(width, height, [](int x, int y) { // the next pyramid level is uniformly grey
        return 128 + (x % 2 ? 1 : -1) * (y / 2 % 2 * 60) + (y % 2 ? 1 : -1) * (x / 2 % 2 * 60);
    });
    EXPECT_EQ(follow(fine, fine, {{50.5f, 50.5f}}, 1).status[0], 1);
    EXPECT_EQ(follow(fine, fine, {{50.5f, 50.5f}}, 2).status[0], -2);
}

// Only the part of a window that lies in the image is compared. It changes as the point moves.
TEST_P(PointFlow, GoesOnAtTheBorder)
{
    const auto slanted = [](float dx, float dy) {
        return Picture(96, 64, [=](float x, float y) {
            x -= dx, y -= dy;
            return std::lround(128 + 50 * std::sin(0.35 * x + 0.2 * y) + 50 * std::cos(0.3 * y - 0.1 * x));
        });
    };
    struct Case {
        Point moved;
        Window window;
        std::vector<Point> points, steps;
    };
    for (const Case& c :
         {Case{{0, 3}, {}, {{30, 58}, {30, 62}, {30, 64}}, {{0.001f, 3}, {0.074f, 3.002f}, {0.054f, 3.063f}}},
          Case{{-3, -2}, {}, {{2, 30}, {94, 62}}, {{-3.107f, -2.071f}, {-3, -1.999f}}},
          Case{{0, 1}, {}, {{30, 2}}, {{0.020f, 0.997f}}}, Case{{1, 0}, {}, {{2, 30}}, {{1.033f, 0.070f}}},
          Case{{1.5f, -1}, {15, 5}, {{30, 20}, {60, 40}}, {{1.489f, -0.993f}, {1.483f, -0.970f}}}}) {
        const Flow flow = follow(slanted(0, 0), slanted(c.moved.x, c.moved.y), c.points, 1, c.window);
        for (size_t i = 0; i < c.points.size(); ++i) {
            EXPECT_EQ(flow.status[i], 1);
            EXPECT_NEAR(flow.found[i].x - c.points[i].x, c.steps[i].x, 0.002) << c.points[i].y;
            EXPECT_NEAR(flow.found[i].y - c.points[i].y, c.steps[i].y, 0.002) << c.points[i].y;
        }
    }
    EXPECT_EQ(follow(slanted(0, 0), slanted(0, 3), {{30, 66}}).status[0], -4);
}

TEST_P(PointFlow, WithoutWorkPointsStay)
{
    for (const Flow& flow : {follow(waves(), waves(3), {{50.25f, 40}}, 0),
                             follow(waves(), waves(3), {{50.25f, 40}}, 3, {}, 0)}) {
        EXPECT_EQ(flow.status[0], 1);
        EXPECT_EQ(flow.found[0].x, 50.25f);
        EXPECT_EQ(flow.found[0].y, 40);
    }
    EXPECT_EQ(follow(waves(), waves(), {{50, 40}}, 1, {3, 3}).status[0], 7) << "too small a window";
}

TEST(PointFlowMemory, NoneMeansThatNothingWasFound)
{
    const auto get = nmbGetScratchBufferAligned_;
    nmbGetScratchBufferAligned_ = [](unsigned, unsigned) -> void* { return nullptr; };
    const Flow flow = follow(waves(), waves(), {{50, 40}, {60, 40}});
    nmbGetScratchBufferAligned_ = get;
    EXPECT_EQ(flow.status, (std::vector<int32_t>{-4, -4}));
    EXPECT_EQ(flow.found[1].x, 60);
}

TEST_P(PointFlow, GradientsNeedANeighbourOnEachSide)
{
    float window[9] = {}, dx = 7, dy = 7, rows[6];
    for (const auto& [columns, height] : {std::pair{1, 3}, {2, 4}, {3, 2}}) {
        calcIxIy_32f_(window, &dx, &dy, rows, columns, height);
        EXPECT_EQ(dx, 7);
        EXPECT_EQ(dy, 7);
    }
}

using BlockFlow = BothVariants;
IN_BOTH_VARIANTS(BlockFlow);

struct Region {
    uint32_t left, top, right, bottom;
};

struct Search {
    uint32_t grid, width, height, step = 1;
};

// x and y of a block, and of the place where it was found
using Move = std::array<uint32_t, 4>;

std::vector<Move> findBlocks(const Picture& from, const Picture& to, const Region& region, Search search)
{
    uint32_t count = 99;
    std::vector<uint32_t> x(from.pixels.size()), y = x, toX = x, toY = x;
    EXPECT_EQ(nmbTrackBMOpticalFlow16x16u8(from.data(), to.data(), from.width, from.height, from.width,
                                           region.left, region.top, region.right, region.bottom, search.grid,
                                           search.width, search.height, search.step, 0, &count, x.data(),
                                           y.data(), toX.data(), toY.data()),
              0);
    std::vector<Move> moves;
    for (uint32_t i = 0; i < count; ++i)
        moves.push_back({x[i], y[i], toX[i], toY[i]});
    return moves;
}

TEST_P(BlockFlow, FindsWhereBlocksWent)
{
    const auto texture = [](int dx, int dy, int brighter) {
        return Picture(96, 64, [=](int x, int y) {
            x += 200 - dx, y += 200 - dy;
            return brighter + (7 * x * x + 13 * y * y + 5 * x * y + 11 * (x ^ y)) % 97;
        });
    };
    const Picture from = texture(0, 0, 40), to = texture(4, -2, 40);
    std::vector<Move> expected;
    for (uint32_t y = 12; y <= 48; y += 12)
        for (uint32_t x = 12; x <= 60; x += 12)
            expected.push_back({x, y, x + 4, y - 2});
    EXPECT_EQ(findBlocks(from, to, {20, 20, 60, 45}, {12, 6, 4}), expected);
    EXPECT_EQ(findBlocks(from, texture(4, -2, 90), {20, 20, 60, 45}, {12, 6, 4}).size(), 0u) << "brighter";
    EXPECT_EQ(findBlocks(from, to, {0, 0, 96, 64}, {16, 3, 4}).size(), 0u) << "out of reach";
}

// Blocks are left out that are dark, have little contrast, or don't fit much better at their new place.
TEST_P(BlockFlow, ReportsOnlyClearMoves)
{
    const auto chessboard = [](int left, int grey, int contrast) {
        return Picture(96, 64, [=](int x, int y) {
            const bool isIn = x >= left && x < left + 16 && y >= 24 && y < 40;
            return grey + (isIn && ((x - left) / 4 + (y - 24) / 4) % 2 ? contrast : 0);
        });
    };
    const std::vector<Move> all = {
        {32, 24, 36, 24}, {40, 24, 44, 24}, {48, 24, 52, 22}, {32, 32, 36, 32}, {40, 32, 44, 32}};
    struct Case {
        int grey, contrast;
        size_t found;
    };
    for (const Case& c : {Case{20, 40, 5}, {20, 14, 2}, {19, 7, 0}, {10, 20, 1}})
        EXPECT_EQ(findBlocks(chessboard(32, c.grey, c.contrast), chessboard(36, c.grey, c.contrast),
                             {32, 24, 48, 40}, {8, 8, 2}),
                  std::vector<Move>(all.begin(), all.begin() + c.found))
            << c.grey << " and " << c.contrast;

    // The difference at the new place must be less than half of the sum of the block's pixels.
    const Picture dark(96, 64, 24);
    for (const int grey : {35, 36}) {
        const Picture square(
            96, 64, [=](int x, int y) { return x >= 36 && x < 52 && y >= 24 && y < 40 ? grey : 64; });
        const std::vector<Move> moves = findBlocks(dark, square, {32, 24, 48, 40}, {32, 8, 8});
        EXPECT_EQ(moves.size(), grey == 35 ? 1u : 0u);
    }
}

// The search in steps of 3 pixels ends in a corner of the image, and the refinement has to stay in the image.
TEST_P(BlockFlow, RefinesAtTheBorder)
{
    const auto blockAt = [](int at) {
        return Picture(width, height, [=](int x, int y) {
            const bool isIn = x >= at && x < at + 16 && y >= at && y < at + 16;
            return isIn ? 40 + 12 * (x - at) + 2 * (y - at) : 10;
        });
    };
    const std::vector<Move> moves = findBlocks(blockAt(3), blockAt(1), {3, 3, 19, 19}, {3, 3, 3, 3});
    EXPECT_EQ(std::count(moves.begin(), moves.end(), Move{3, 3, 1, 1}), 1);
}

TEST_P(BlockFlow, RejectsWhatCannotBeSearched)
{
    const Picture image = waves();
    uint32_t count = 7;
    const auto run = [&](uint32_t right, uint32_t grid, uint32_t step, uint32_t stride = width) {
        return nmbTrackBMOpticalFlow16x16u8(image.data(), image.data(), width, height, stride, 0, 0, right,
                                            16, grid, 4, 4, step, 0, &count, &count, &count, &count, &count);
    };
    EXPECT_EQ(run(15, 8, 1), 2);
    EXPECT_EQ(run(16, 0, 1), 2);
    EXPECT_EQ(run(16, 8, 0), 2);
    EXPECT_EQ(run(16, 8, 1, 0), 2);
    EXPECT_EQ(count, 7u);
    EXPECT_EQ(run(16, 8, 1), 0);
    EXPECT_EQ(count, 0u);
    EXPECT_EQ(nmbTrackBMOpticalFlow16x16u8(nullptr, nullptr, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, &count,
                                           &count, &count, &count, &count),
              -1);
}

using MotionHistory = BothVariants;
IN_BOTH_VARIANTS(MotionHistory);

TEST_P(MotionHistory, KeepsTheLastTimes)
{
    for (const uint32_t n : {1u, 3u, 8u, 13u}) {
        const Bytes still(n), moving(n, 1);
        const auto after = [&](const Bytes& silhouette, int32_t history) {
            std::vector<int32_t> image(n, history);
            nmbUpdateMotionHistoryu8s32(silhouette.data(), n, 1, 0, image.data(), 0, 100, 30);
            EXPECT_EQ(image, std::vector<int32_t>(n, image[0]));
            return image[0];
        };
        EXPECT_EQ(after(moving, 5), 100);
        EXPECT_EQ(after(still, 70), 70);
        EXPECT_EQ(after(still, 69), 0);
        EXPECT_EQ(after(still, 200), 200);
    }
}

} // namespace
