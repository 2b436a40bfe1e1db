#include "examples/jobs/findPicture.h"
#include "tests/jobs/pictures.h"

#include <cmath>
#include <gtest/gtest.h>

namespace {

TEST(Jobs, FindAPicture)
{
    nmbSetOperationMode(nmbModeCpuOnly);
    const Grey poster = clutter(400, 320), wall = clutter(402, 330);
    struct View {
        float angle, scale, poster, wall; // how much light falls on them
    };
    // The wall with the poster on it: turned, reduced and partly hidden.
    const auto film = [&](const View& view, float* toPoster) {
        const float c = std::cos(view.angle) / view.scale, s = std::sin(view.angle) / view.scale;
        const float place[] = {c, s, 200 - 200 * c - 160 * s, -s, c, 160 + 200 * s - 160 * c, 0, 0, 1};
        std::copy_n(place, 9, toPoster);
        Grey frame = wall, seen(wall.width, wall.height);
        for (uint8_t& level : frame.pixels)
            level = uint8_t(view.wall * float(level));
        nmbWarpPerspectiveu8_v2(poster.data(), 400, 320, 0, seen.data(), 402, 330, 0, toPoster);
        for (uint32_t y = 0; y < 330; ++y)
            for (uint32_t x = 0; x < 180 || (x < 402 && y > 140); ++x)
                if (seen.at(x, y))
                    frame.at(x, y) = uint8_t(view.poster * float(30 + seen.at(x, y)));
        return frame;
    };
    FindPicture finder(poster.data(), 400, 320, 402, 330);
    float toFrame[9], toPoster[9];
    EXPECT_FALSE(finder.find(wall.data(), toFrame));
    for (const View& view :
         {View{0.7f, 0.6f, 0.7f, 1}, View{0.75f, 0.62f, 0.7f, 1}, View{3.9f, 0.9f, 0.7f, 1},
          View{0.2f, 0.6f, 0.8f, 0.05f}, View{2, 0.8f, 0.05f, 0.05f}}) {
        ASSERT_TRUE(finder.find(film(view, toPoster).data(), toFrame)) << view.angle;
        float there[9]; // and back: each of the poster's corners comes to itself
        nmbMatrixMultiplyf32(toPoster, 3, 3, 0, toFrame, 3, 0, there, 0);
        for (const auto& [x, y] : {std::pair{0.f, 0.f}, {399.f, 0.f}, {399.f, 319.f}, {0.f, 319.f}}) {
            const auto [u, v] = transform(there, x, y);
            EXPECT_NEAR(u, x, 2) << view.angle;
            EXPECT_NEAR(v, y, 2) << view.angle;
        }
    }
    EXPECT_FALSE(finder.find(wall.data(), toFrame));
}

} // namespace
