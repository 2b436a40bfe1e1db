#include "examples/jobs/steadyVideo.h"
#include "tests/jobs/pictures.h"

#include <gtest/gtest.h>

namespace {

TEST(Jobs, HoldAVideoStill)
{
    nmbSetOperationMode(nmbModeCpuOnly);
    constexpr uint32_t width = 254, height = 190; // not the multiples that pyramids need
    Grey street = clutter(320, 256);
    for (uint32_t y = 40; y < 80; ++y) // fine texture at the top has more corners than a list takes
        for (uint32_t x = 40; x < 280; ++x)
            street.at(x, y) = uint8_t((x / 4 + y / 4) % 2 * 60 + (x * 7 + y * 13) % 50);
    for (int i = 0; i < 3; ++i) { // below it all is out of focus, and mustn't drift
        const Grey sharp = street;
        nmbFilterGaussian11x11u8_v2(&sharp.at(0, 88), 320, 168, 0, &street.at(0, 88), 0, 0);
    }
    const auto film = [&](int time) { // seen by a shaking camera, with a moving object in front
        const float angle = 0.04f * std::sin(float(time)), c = std::cos(angle), s = std::sin(angle);
        const float toStreet[] = {
            c, -s, 32 + 7 * std::sin(2.0f * float(time)), s, c, 32 + 5 * float(time % 4), 0, 0, 1};
        Grey frame(width, height);
        nmbWarpPerspectiveu8_v2(street.data(), 320, 256, 0, frame.data(), width, height, 0, toStreet);
        for (uint32_t y = 104; y < 124; ++y)
            for (uint32_t x = 0; x < 20; ++x)
                frame.at(uint32_t(8 * time) + x, y) = uint8_t((x / 5 + y / 5) % 2 * 255);
        return frame;
    };
    const Grey first = film(0);
    SteadyVideo video(first.data(), width, height);
    for (int time = 1; time < 12; ++time) {
        const Grey frame = film(time);
        Grey steady(width, height);
        if (time % 4 == 3) { // a black frame is refused, and the next one held again
            EXPECT_FALSE(video.hold(Grey(width, height).data(), steady.data())) << time;
            EXPECT_EQ(steady, Grey(width, height)) << time;
        }
        ASSERT_TRUE(video.hold(frame.data(), steady.data())) << time;
        // The frames themselves differ by at least 15.
        EXPECT_LT(meanDifference(steady, first, 28), 6) << time;
    }
}

} // namespace
