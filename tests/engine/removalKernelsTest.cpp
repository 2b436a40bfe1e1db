#include "engine/removal/ircContext.h"
#include "tests/images.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>

using namespace TARU;

TEST(RemovalKernels, DrawThePublishedNumbers)
{
    Generator generator;
    for (const uint32_t expected : {3701687786u, 458299110u, 2500872618u})
        EXPECT_EQ(generator(), expected);
}

TEST(RemovalKernels, ChooseLevelsByTheHolesDepth)
{
    EXPECT_EQ(levelsFor(13.9f, 1000, 800), 1);
    EXPECT_EQ(levelsFor(14, 1000, 800), 2);
    EXPECT_EQ(levelsFor(40, 1000, 800), 3);
    EXPECT_EQ(levelsFor(40, 100, 100), 2);

    const auto effort = [](int32_t levels) {
        std::string text;
        for (int32_t level = levels - 1; level >= 0; --level) {
            const Effort e = effortFor(level, levels);
            text += std::to_string(e.iterations) + "x" + std::to_string(e.passes) + " ";
        }
        return text;
    };
    EXPECT_EQ(effort(1), "20x4 ");
    EXPECT_EQ(effort(2), "20x4 5x4 ");
    EXPECT_EQ(effort(3), "20x4 10x4 2x4 ");
    EXPECT_EQ(effort(6), "30x4 10x4 4x4 1x4 1x2 1x2 ");
}

TEST(RemovalKernels, MeasureDistancesExactly)
{
    const int width = 20, height = 30;
    for (const int least : {1, 40, 250, 256}) { // pixels below "least" are marked; 256: all
        const Image<uint8_t> values = noise<uint8_t>(width, height);
        const Image<uint8_t> marks(width, height, [&](int x, int y) { return values.at(x, y) < least; });
        const std::vector<float> found = squaredDistances(marks.data(), width, {0, width - 1, 0, height - 1});
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                float nearest = 1e20f;
                for (int v = 0; v < height; ++v)
                    for (int u = 0; u < width; ++u)
                        if (!marks.at(u, v))
                            nearest = std::min(nearest, float((x - u) * (x - u) + (y - v) * (y - v)));
                ASSERT_EQ(found[y * width + x], nearest);
            }
    }
}

// Level::awake is 0 for pixels whose stored distance to their match is outdated, as colours have changed.
// This distance must be computed again before other matches are compared with it.
TEST(RemovalKernels, CompareMatchesByTheColoursOfNow)
{
    constexpr int32_t size = 40;
    const Image<uint8_t> values = noise<uint8_t>(size, size);
    Level level{.width = size, .height = size, .imageSize = size};
    level.pixels = allocateBlock<Pixel>(size * size + 1);
    level.state = allocateBlock<uint8_t>(size * size);
    level.match = std::make_unique<Match[]>(size * size);
    std::vector<float> weights(size * size, 1), distance(size * size, 1);
    std::vector<uint8_t> moved(size * size), awake(size * size);
    level.weights = weights.data();
    level.distance = distance.data();
    level.moved = moved.data();
    level.awake = awake.data();
    level.target = {14, 25, 14, 25};
    for (int32_t y = 0; y < size; ++y)
        for (int32_t x = 0; x < size; ++x) {
            level.pixels[level.at(x, y)] = {{values.at(x, y), 0, 0}, 1};
            level.state[level.at(x, y)] = x / 4 == 4 && y / 4 == 4 ? hole : known;
        }
    ircFindSources(level);
    Generator generator;
    ASSERT_TRUE(ircInitNnf(level, generator));
    std::fill(awake.begin(), awake.end(), 0);
    std::fill(moved.begin(), moved.end(), 1);
    ircUpdateNnf(level, generator, level.target.y0, level.target.y1, 1, nullptr);
    for (int32_t y = level.target.y0; y <= level.target.y1; ++y)
        for (int32_t x = level.target.x0; x <= level.target.x1; ++x)
            if (const size_t at = level.at(x, y); !level.pixels[at].isSource)
                ASSERT_EQ(distance[at], ircPatchDistance(level, x, y, level.match[at])) << x << ", " << y;
}
