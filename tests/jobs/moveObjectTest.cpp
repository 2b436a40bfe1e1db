#include "examples/jobs/moveObject.h"
#include "tests/jobs/pictures.h"

#include <gtest/gtest.h>

namespace {

TEST(Jobs, MoveAnObject)
{
    // A red ball in front of a sky, with a stroke on its centre and one around it.
    constexpr uint32_t width = 160, height = 96;
    const auto fromBall = [](uint32_t x, uint32_t y) { return std::hypot(float(x) - 40, float(y) - 48); };
    const auto sky = [](uint32_t y) { return int(120 + y); };
    std::vector<uint8_t> picture;
    Grey strokes(width, height);
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x) {
            const bool ball = fromBall(x, y) < 15;
            for (int level : {ball ? 30 : 230, ball ? 40 : sky(y), ball ? 200 : 90, 255})
                picture.push_back(uint8_t(level));
            strokes.at(x, y) = fromBall(x, y) < 6 ? 2 : std::abs(fromBall(x, y) - 26) < 2 ? 1 : 0;
        }

    for (const uint8_t missing : {1, 2}) {
        Grey others = strokes;
        std::replace(others.data(), others.data() + width * height, missing, uint8_t(0));
        EXPECT_FALSE(moveObject(picture.data(), others.data(), width, height, 70, -10));
    }

    ASSERT_TRUE(moveObject(picture.data(), strokes.data(), width, height, 70, -10));
    const auto at = [&](uint32_t x, uint32_t y) { return &picture[4 * (y * width + x)]; };
    for (const auto& [x, y] : {std::pair{40, 48}, {30, 40}, {50, 56}, {150, 80}}) {
        EXPECT_NEAR(at(x, y)[0], 230, 12) << x;
        EXPECT_NEAR(at(x, y)[1], sky(y), 12) << x;
        EXPECT_NEAR(at(x, y)[2], 90, 12) << x;
    }
    EXPECT_GT(at(110, 38)[2], at(110, 38)[0] + 100);
}

} // namespace
