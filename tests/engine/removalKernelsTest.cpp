#include "engine/removal/ircContext.h"
#include "tests/images.h"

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
    for (const int least : {1, 40, 250, 256}) { // the last one leaves nothing known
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
