#include "examples/jobs/steadyVideo.h"
#include "tests/jobs/pictures.h"

#include <gtest/gtest.h>

namespace {

TEST(Jobs, HoldAVideoStill)
{
    const Grey street = clutter(320, 256);
    const auto film = [&](int time) { // seen by a shaking camera, with a moving object in front
        const float angle = 0.04f * std::sin(float(time)), c = std::cos(angle), s = std::sin(angle);
        const float toStreet[] = {
            c, -s, 32 + 7 * std::sin(2.0f * float(time)), s, c, 32 + 5 * float(time % 4), 0, 0, 1};
        Grey frame(256, 192);
        nmbWarpPerspectiveu8_v2(street.data(), 320, 256, 0, frame.data(), 256, 192, 0, toStreet);
        for (uint32_t y = 4; y < 24; ++y)
            for (uint32_t x = 0; x < 20; ++x)
                frame.at(uint32_t(8 * time) + x, y) = uint8_t((x / 5 + y / 5) % 2 * 255);
        return frame;
    };
    const Grey first = film(0);
    SteadyVideo video(first.data(), 256, 192);
    for (int time = 1; time < 12; ++time) {
        const Grey frame = film(time);
        Grey steady(256, 192);
        ASSERT_TRUE(video.hold(frame.data(), steady.data())) << time;
        // The frames themselves differ by at least 12.
        EXPECT_LT(meanDifference(steady, first, 28), 6) << time;
    }
    EXPECT_FALSE(video.hold(Grey(256, 192, 99).data(), Grey(256, 192).data()));
}

} // namespace
