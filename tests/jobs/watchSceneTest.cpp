#include "examples/jobs/watchScene.h"
#include "tests/jobs/pictures.h"

#include <gtest/gtest.h>

namespace {

TEST(Jobs, WatchAScene)
{
    // A red lorry drives to and fro in front of a wall. It fills a third of the frame while the scene is
    // learnt, and more than half of it afterwards. The camera adds noise. From frame 8 on it is darker, and
    // from frame 15 on so bright that it clips, each time with another white balance.
    constexpr uint32_t width = 96, height = 64;
    const Grey wall = clutter(width, height);
    const auto isLorry = [](int time, uint32_t x) {
        return x - uint32_t(std::abs(time * 11 % 160 - 80)) < (time < 15 ? 32u : 50u);
    };
    const auto film = [&](int time) {
        std::minstd_rand random(uint32_t(time + 1));
        std::vector<uint8_t> frame;
        for (uint32_t y = 0; y < height; ++y)
            for (uint32_t x = 0; x < width; ++x)
                for (int c = 0; c < 3; ++c) {
                    const int level = isLorry(time, x) ? (c ? 30 : 220) : wall.at(x, y);
                    const int percent = time < 8 ? 100 : time < 15 ? 70 + 5 * c : 130 - 10 * c;
                    const int noise = int(random() >> 8) % 9 - 4;
                    frame.push_back(uint8_t(std::clamp((level + 14) * percent / 100 - 14 + noise, 0, 255)));
                }
        return frame;
    };
    std::vector<std::vector<uint8_t>> films;
    std::vector<const uint8_t*> frames;
    for (int time = 0; time < 15; ++time)
        films.push_back(film(time));
    for (const std::vector<uint8_t>& frame : films)
        frames.push_back(frame.data());

    WatchScene scene(frames, width, height);
    for (uint32_t i = 0; i < 3 * width * height; ++i)
        ASSERT_NEAR(scene.empty()[i], wall.data()[i / 3], 12) << i;
    for (int time = 3; time < 30; time += 5) {
        Grey mask(width, height, 99);
        scene.moving(film(time).data(), mask.data());
        int wrong = 0;
        for (uint32_t y = 0; y < height; ++y)
            for (uint32_t x = 0; x < width; ++x)
                wrong += mask.at(x, y) != (isLorry(time, x) ? 255 : 0);
        EXPECT_LE(wrong, 8) << time;
    }

    // Without any frame to learn, the scene is black.
    Grey mask(width, height);
    WatchScene({}, width, height).moving(frames[0], mask.data());
    EXPECT_EQ(mask.at(90, 30), 255);
}

} // namespace
