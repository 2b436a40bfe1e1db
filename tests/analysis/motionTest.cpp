/*
 * Checks how motion between two images is found: for single points by optical flow over image
 * pyramids, for blocks of 16 x 16 pixels by search, and over time by motion histories. The images
 * are made by shifting a known pattern, so the expected displacement is known exactly. The point
 * tests go through one helper that builds the pyramids, runs two interfaces and demands identical
 * results. The windows between pixels and their clipping at the border are tested directly through
 * internal functions.
 */
#include "core/neighbours.h"
#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"

#include <algorithm>
#include <cmath>
#include <random>

namespace {

using Bytes = std::vector<uint8_t>;

// Arrays of points are handed to the library as plain floats through the address of the first x,
// so this must remain exactly two floats in the order x, y.
struct Point {
    float x, y;
};

constexpr int32_t width = 160, height = 120;

// A soft pattern, moved.
Bytes waves(float dx = 0, float dy = 0)
{
    // The content at x appears at x + dx. Values stay between 28 and 228, so nothing is clipped.
    // The waves repeat after about 18 and 21 pixels, so the shifts of up to 4.5 used here stay
    // well below half a period and are unambiguous.
    Bytes image(width * height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            image[y * width + x] =
                uint8_t(std::lround(128 + 50 * std::sin(0.35 * (x - dx)) + 50 * std::cos(0.3 * (y - dy))));
    return image;
}

using PointFlow = BothVariants;
IN_BOTH_VARIANTS(PointFlow);

// One entry per point. In the tests below a status of 1 means found and negative values tell why
// not.
struct Flow {
    std::vector<Point> found;
    std::vector<int32_t> status;
};

// The list of points must not be empty, as the address of its first element is taken. Both images
// get three pyramid levels, whatever number of levels the search is told to use.
Flow follow(const Bytes& from, const Bytes& to, const std::vector<Point>& points, int32_t levels = 1,
            int32_t window = 9, int32_t iterations = 20)
{
    nmbPyramidLevel_v2 first[3] = {}, second[3] = {};
    nmbPyramidAllocate_v2(first, width, height, width, 1, 3, 0);
    nmbPyramidAllocate_v2(second, width, height, width, 1, 3, 0);
    nmbPyramidCreateu8_v2(from.data(), width, height, width, 3, first);
    nmbPyramidCreateu8_v2(to.data(), width, height, width, 3, second);
    // The initial values -7 and 7 are no results, so a test can tell when the function returned
    // without writing.
    Flow flow{std::vector<Point>(points.size(), {-7, -7}), std::vector<int32_t>(points.size(), 7)};
    nmbTrackLKOpticalFlowu8_v2(from.data(), to.data(), width, height, width, first, second, &points[0].x,
                               &flow.found[0].x, flow.status.data(), int32_t(points.size()), window, window,
                               iterations, levels);

    // The other interface finds the same.
    nmbPyramidLevel packed[2][3];
    // These descriptions only borrow the pixels of the levels above. The pyramids therefore must
    // not be deleted before the second call has finished.
    for (int i = 0; i < 3; ++i) {
        packed[0][i] = {first[i].data, first[i].width, first[i].height};
        packed[1][i] = {second[i].data, second[i].width, second[i].height};
    }
    Flow same{std::vector<Point>(points.size(), {-7, -7}), std::vector<int32_t>(points.size(), 7)};
    nmbTrackLKOpticalFlowu8(from.data(), to.data(), width, height, packed[0], packed[1], nullptr, nullptr,
                            &points[0].x, &same.found[0].x, same.status.data(), int32_t(points.size()),
                            window, window, iterations, levels, 0, 0, 0, 0);
    EXPECT_EQ(same.status, flow.status);
    // Compared byte by byte, so the two interfaces must agree to the last bit, and a coordinate
    // that is not a number would also count as equal.
    EXPECT_EQ(memcmp(same.found.data(), flow.found.data(), points.size() * sizeof(Point)), 0);

    nmbPyramidDelete_v2(first, 3, 1);
    nmbPyramidDelete_v2(second, 3, 1);
    return flow;
}

std::vector<Point> grid()
{
    // The margin of 20 pixels keeps the windows of 9 pixels inside the image even after the shift.
    // The uneven steps put many points between pixels.
    std::vector<Point> points;
    for (float y = 20; y < height - 20; y += 9.25f)
        for (float x = 20; x < width - 20; x += 7.5f)
            points.push_back({x, y});
    return points;
}

TEST_P(PointFlow, FindsWhereThePatternWent)
{
    const std::vector<Point> points = grid();
    // A small shift is found on a single level, while the one of 4.5 and 3.5 pixels is searched on
    // three. Both must be exact to 0.06 pixels.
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
    // A window of 9 reaches 4 pixels from its centre. A point at -4 is still accepted, but -4.5
    // and width + 4 are outside and give -4, as do huge coordinates and NaN.
    EXPECT_EQ(follow(waves(), waves(), points).status, (std::vector<int32_t>{1, 1, -4, -4, -4, -4, -4, 1}));
    const Bytes grey(width * height, 99);
    // An even grey has no gradient to follow, which has a status of its own, -2.
    EXPECT_EQ(follow(grey, grey, {{50, 50}}).status[0], -2);
}

TEST_P(PointFlow, WithoutWorkPointsStay)
{
    // First no levels, then no iterations. In both cases the point is reported as found at its
    // starting place, although the pattern moved by 3 pixels.
    for (const Flow& flow :
         {follow(waves(), waves(3), {{50.25f, 40}}, 0), follow(waves(), waves(3), {{50.25f, 40}}, 3, 9, 0)}) {
        EXPECT_EQ(flow.status[0], 1);
        EXPECT_EQ(flow.found[0].x, 50.25f);
        EXPECT_EQ(flow.found[0].y, 40);
    }
    // With a window of 3 the function gives up before it writes anything, so the 7 from follow()
    // is still there.
    EXPECT_EQ(follow(waves(), waves(), {{50, 40}}, 1, 3).status[0], 7) << "too small a window";
}

TEST(PointFlowMemory, NoneMeansThatNothingWasFound)
{
    const auto get = nmbGetScratchBufferAligned_;
    // Makes each request for scratch memory fail. The pointer is global, so it is put back right
    // after the call, before any later test needs it.
    nmbGetScratchBufferAligned_ = [](unsigned, unsigned) -> void* { return nullptr; };
    const Flow flow = follow(waves(), waves(), {{50, 40}, {60, 40}});
    nmbGetScratchBufferAligned_ = get;
    EXPECT_EQ(flow.status, (std::vector<int32_t>{-4, -4}));
    // Points that were not found still get a position, the one they started from.
    EXPECT_EQ(flow.found[1].x, 60);
}

TEST(SubPixelWindow, LiesBetweenPixelsAndGoesOnBeyondTheBorder)
{
    // The value is 10 * x + y, at most 199. Blending between neighbours reproduces such a ramp
    // exactly: at (6.75, 3.25) it gives 67.5 + 3.25 = 70.75.
    Bytes ramp(20 * 10);
    for (int i = 0; i < 200; ++i)
        ramp[i] = uint8_t(10 * (i % 20) + i / 20);
    const auto valueAt = [&](float x, float y) {
        float window[9];
        EXPECT_EQ(getRectSubPix(ramp.data(), 20, 10, 20, window, 3, 3, x, y), 0);
        // The middle one of 3 x 3 values lies at the requested position itself.
        return window[4];
    };
    for (const float y : {-5.f, -0.5f, 0.f, 3.25f, 8.5f, 9.f, 30.f})
        for (const float x : {-7.f, 0.f, 0.5f, 6.75f, 18.5f, 19.f, 50.f}) {
            // Beyond the border the nearest edge pixel is repeated, so the expected value is that
            // of the clamped position.
            const float inX = std::clamp(x, 0.f, 19.f), inY = std::clamp(y, 0.f, 9.f);
            EXPECT_NEAR(valueAt(x, y), 10 * inX + inY, 0.01) << x << ", " << y;
        }
    EXPECT_EQ(valueAt(1e30f, 1e30f), 199);
    EXPECT_EQ(valueAt(-INFINITY, INFINITY), 9);
    // NaN and a number beyond the range of int32_t only have to be survived with a result of 0.
    // The value itself is not checked.
    valueAt(NAN, -3e9f);
    float untouched = 7;
    EXPECT_EQ(getRectSubPix(ramp.data(), 20, 10, 20, &untouched, 0, 1, 5, 5), -1);
    EXPECT_EQ(untouched, 7);
}

TEST(SubPixelWindow, TheLastColumnIsNotBlended)
{
    const Bytes image = {0, 100, 0, 100};
    float window[2];
    // The window of two pixels around 0.5 starts exactly at column 0. Its first value is
    // nevertheless 100 * 0.0001 = 0.01, while the second is the last column itself.
    getRectSubPix(image.data(), 2, 2, 2, window, 2, 1, 0.5f, 0);
    EXPECT_FLOAT_EQ(window[0], 0.01f); // the least weight that a right neighbour has
    EXPECT_EQ(window[1], 100);
}

TEST(SubPixelWindow, ItsPartInTheImageIsKnown)
{
    const Bytes image(100);
    int32_t x0, y0, x1, y1;
    // Returns the offset of the adjusted pointer and leaves the corners in the four variables, so
    // each call must come before the comparison of its corners.
    const auto adjust = [&](int32_t x, int32_t y) {
        return adjustRect(image.data(), &x0, &y0, &x1, &y1, 10, 10, 10, 4, 4, x, y) - image.data();
    };
    EXPECT_EQ(adjust(3, 5), 53);
    EXPECT_EQ((std::vector{x0, y0, x1, y1}), (std::vector{0, 0, 4, 4}));
    EXPECT_EQ(adjust(8, 7), 78);
    // From (8, 7) two columns and three rows of the window are in the image. The end is one less
    // in each direction, 10 - 8 - 1 and 10 - 7 - 1, because the last column and row have no
    // further neighbour to blend with.
    EXPECT_EQ((std::vector{x0, y0, x1, y1}), (std::vector{0, 0, 1, 2}));
    EXPECT_EQ(adjust(-8, -8), -4);
    // The left part is limited to the window's width of 4, which gives the offset -8 + 4 = -4. The
    // upper part is not limited and stays 8.
    EXPECT_EQ((std::vector{x0, y0, x1, y1}), (std::vector{4, 8, 4, 4}));
    EXPECT_EQ(adjust(20, 20), 99);
    EXPECT_EQ((std::vector{x0, y0, x1, y1}), (std::vector{0, 0, 0, 0}));
}

using BlockFlow = BothVariants;
IN_BOTH_VARIANTS(BlockFlow);

struct Blocks {
    uint32_t count = 99;
    std::vector<uint32_t> x, y, toX, toY;
};

Blocks findBlocks(const Bytes& from, const Bytes& to, uint32_t step)
{
    Blocks blocks;
    // Room for 300 blocks. A grid of 16 pixels starting at (5, 5) has at most 9 * 7 = 63 whole
    // blocks in this image.
    blocks.x = blocks.y = blocks.toX = blocks.toY = std::vector<uint32_t>(width * height / 64);
    EXPECT_EQ(nmbTrackBMOpticalFlow16x16u8(from.data(), to.data(), width, height, width, 5, 5, width, height,
                                           16, 6, 6, step, 0, &blocks.count, blocks.x.data(), blocks.y.data(),
                                           blocks.toX.data(), blocks.toY.data()),
              0);
    return blocks;
}

TEST_P(BlockFlow, FindsWhereBlocksWent)
{
    std::minstd_rand random(1);
    Bytes from(width * height), to(width * height), brighter(width * height);
    std::generate(from.begin(), from.end(), [&] { return uint8_t(random() % 200); });
    for (int i = 0; i < width * height; ++i) {
        // Each pixel is taken from 3 to the left and 2 below, so the content moves 3 to the right
        // and 2 up. At the edges the nearest pixel is repeated.
        const int x = std::clamp(i % width - 3, 0, width - 1), y = std::clamp(i / width + 2, 0, height - 1);
        to[i] = from[y * width + x];
        brighter[i] = from[i] + 50;
    }
    const Blocks blocks = findBlocks(from, to, 1);
    EXPECT_GT(blocks.count, 40u);
    for (uint32_t i = 0; i < blocks.count; ++i) {
        EXPECT_EQ(blocks.toX[i], blocks.x[i] + 3);
        EXPECT_EQ(blocks.toY[i], blocks.y[i] - 2);
    }
    // The same picture, only 50 brighter, must not be taken for motion. Values below 200 leave
    // room for that without wrapping.
    EXPECT_EQ(findBlocks(from, brighter, 1).count, 0u);
}

// The coarse search ends in a corner of the image, from where the fine one goes on.
TEST_P(BlockFlow, RefinesAtTheBorder)
{
    // The pattern moves from (3, 3) to (1, 1), by -2. Steps of 3 from the start reach 0 but not 1,
    // so only the fine search can find the right place. The brightest pixel is 40 + 180 + 30 =
    // 250.
    Bytes from(width * height, 10), to(width * height, 10);
    for (int y = 0; y < 16; ++y)
        for (int x = 0; x < 16; ++x)
            from[(y + 3) * width + x + 3] = to[(y + 1) * width + x + 1] = uint8_t(40 + 12 * x + 2 * y);
    uint32_t count = 0, toX = 0, toY = 0;
    Blocks blocks;
    blocks.x = blocks.y = blocks.toX = blocks.toY = std::vector<uint32_t>(width * height);
    nmbTrackBMOpticalFlow16x16u8(from.data(), to.data(), width, height, width, 3, 3, 19, 19, 3, 3, 3, 3, 0,
                                 &count, blocks.x.data(), blocks.y.data(), blocks.toX.data(),
                                 blocks.toY.data());
    // Looks for the one block of interest. If it is not reported, both coordinates stay 0 and the
    // checks fail.
    for (uint32_t i = 0; i < count; ++i)
        if (blocks.x[i] == 3 && blocks.y[i] == 3) {
            toX = blocks.toX[i];
            toY = blocks.toY[i];
        }
    EXPECT_EQ(toX, 1u);
    EXPECT_EQ(toY, 1u);
}

TEST_P(BlockFlow, RejectsWhatCannotBeSearched)
{
    const Bytes image = waves();
    uint32_t count = 7;
    // All five outputs share one variable, so any write by a rejected call would change the 7.
    const auto run = [&](uint32_t right, uint32_t grid, uint32_t step, uint32_t stride = width) {
        return nmbTrackBMOpticalFlow16x16u8(image.data(), image.data(), width, height, stride, 0, 0, right,
                                            16, grid, 4, 4, step, 0, &count, &count, &count, &count, &count);
    };
    // A right edge of 15 leaves no room for a block of 16 pixels. The next calls have a grid, a
    // step and a stride of 0.
    EXPECT_EQ(run(15, 8, 1), 2);
    EXPECT_EQ(run(16, 0, 1), 2);
    EXPECT_EQ(run(16, 8, 0), 2);
    EXPECT_EQ(run(16, 8, 1, 0), 2);
    EXPECT_EQ(count, 7u);
    EXPECT_EQ(run(16, 8, 1), 0);
    // An image compared with itself is a valid call, but no moving block is reported.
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
            // The time is 100 and times are kept for 30. Moving pixels get the current time.
            // Elsewhere 70 = 100 - 30 is just recent enough, 69 is cleared to 0, and a time in the
            // future is left alone.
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
