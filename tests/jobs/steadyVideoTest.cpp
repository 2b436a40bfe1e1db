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

// Clutter that is out of focus: details smaller than "blur" pixels are gone.
Grey blurred(uint32_t width, uint32_t height, uint32_t blur)
{
    Grey scene = clutter(width, height), small(width / blur, height / blur);
    nmbScaleu8(scene.data(), width, height, 0, small.data(), small.width, small.height, 0,
               NIMBRO_INTERP_AREA);
    nmbScaleu8(small.data(), small.width, small.height, 0, scene.data(), width, height, 0,
               NIMBRO_INTERP_BILINEAR);
    return scene;
}

// What a camera sees of a scene, with noise that has a standard deviation of 8.
Grey film(const Grey& scene, const float* toScene, std::minstd_rand& random)
{
    Grey frame(320, 240);
    nmbWarpPerspectiveu8_v2(scene.data(), scene.width, scene.height, 0, frame.data(), 320, 240, 0, toScene);
    for (uint32_t i = 0; i < 320 * 240; ++i)
        frame.data()[i] = uint8_t(std::clamp(frame.data()[i] + int(random() >> 8) % 29 - 14, 0, 255));
    return frame;
}

TEST(Jobs, HoldANoisyVideoStill)
{
    nmbSetOperationMode(nmbModeCpuOnly);
    // A portrait in a dim room: something small and sharp before a blurred ground.
    Grey portrait = blurred(400, 320, 25);
    const Grey face = clutter(90, 80);
    for (uint32_t y = 0; y < 80; ++y)
        std::copy_n(&face.at(0, y), 90, &portrait.at(160, 120 + y));
    // A lit stage in a dark hall: it mustn't become white when the frames are lightened.
    Grey stage = clutter(400, 320);
    for (uint32_t y = 0; y < 320; ++y)
        for (uint32_t x = 0; x < 400; ++x)
            stage.at(x, y) = uint8_t(x - 140 < 120 && y - 110 < 100 ? 120 + stage.at(x, y) / 2 : 0);
    for (const Grey& scene : {portrait, stage}) {
        std::minstd_rand random;
        const auto shake = [&](float right, float down) {
            const float toScene[] = {1, 0, 40 + right, 0, 1, 40 + down, 0, 0, 1};
            return film(scene, toScene, random);
        };
        SteadyVideo video(shake(0, 0).data(), 320, 240);
        for (int time = 1; time < 12; ++time) {
            const float right = 12 * std::sin(float(time)), down = 9 * std::sin(2 * float(time));
            Grey steady(320, 240);
            ASSERT_TRUE(video.hold(shake(right, down).data(), steady.data())) << time;
            for (const float x : {20.f, 300.f})
                for (const float y : {20.f, 220.f}) {
                    const auto [u, v] = transform(video.toFrame(), x, y);
                    EXPECT_NEAR(u, x - right, 1.5) << time;
                    EXPECT_NEAR(v, y - down, 1.5) << time;
                }
        }
    }
}

// Only the noise changes. Where neighbouring pixels hardly differ, because it is dark or all is out of focus,
// rounding errors mustn't be taken for a movement. Nor must it matter that a small lit stage in a dark hall
// hardly tells how the view is tilted.
TEST(Jobs, HoldAStillCamerasVideo)
{
    nmbSetOperationMode(nmbModeCpuOnly);
    struct Room {
        uint32_t blur, before, after, noise; // the light is divided by "before" in the first frame
        uint32_t hall = 1;                   // and by "hall" in all frames, but for a stage in the middle
    };
    for (const Room& room :
         {Room{16, 8, 8, 7}, Room{16, 1, 8, 7}, Room{25, 2, 2, 3}, Room{16, 1, 1, 5, 16}}) {
        Grey lit = blurred(640, 480, room.blur);
        for (uint32_t y = 0; y < 480; ++y)
            for (uint32_t x = 0; x < 640; ++x)
                if (x - 240 >= 160 || y - 180 >= 120)
                    lit.at(x, y) = uint8_t(lit.at(x, y) / room.hall);
        std::minstd_rand random;
        const auto shoot = [&](uint32_t darkness) {
            Grey frame = lit;
            for (uint8_t& level : frame.pixels)
                level = uint8_t(std::min(255u, level / darkness + uint32_t(random() >> 8) % room.noise));
            return frame;
        };
        SteadyVideo video(shoot(room.before).data(), 640, 480);
        Grey steady(640, 480);
        for (int time = 1; time < 12; ++time)
            EXPECT_TRUE(video.hold(shoot(room.after).data(), steady.data())) << room.blur << ", " << time;
    }
}

// All is out of focus, so that noise hides the edges. During a black frame the camera turns and moves on.
TEST(Jobs, HoldAVideoStillAfterABlackFrame)
{
    nmbSetOperationMode(nmbModeCpuOnly);
    const Grey street = blurred(640, 480, 12);
    std::minstd_rand random;
    Grey steady(320, 240);
    const float before[] = {1, 0, 120, 0, 1, 120, 0, 0, 1};
    const float c = std::cos(0.1f), s = std::sin(0.1f), after[] = {c, -s, 190, s, c, 120, 0, 0, 1};
    SteadyVideo video(film(street, before, random).data(), 320, 240);
    EXPECT_TRUE(video.hold(film(street, before, random).data(), steady.data()));
    EXPECT_FALSE(video.hold(Grey(320, 240).data(), steady.data()));
    ASSERT_TRUE(video.hold(film(street, after, random).data(), steady.data()));
    EXPECT_NEAR(video.toFrame()[2], -70 * c, 2);
    EXPECT_NEAR(video.toFrame()[5], 70 * s, 2);
}

} // namespace
