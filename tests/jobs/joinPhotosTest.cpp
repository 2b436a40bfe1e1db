#include "examples/jobs/joinPhotos.h"
#include "tests/jobs/pictures.h"

#include <array>
#include <gtest/gtest.h>

namespace {

TEST(Jobs, JoinPhotographs)
{
    nmbSetOperationMode(nmbModeCpuOnly);
    Grey street = clutter(800, 340);
    // The street from a camera that turns. Its white balance changes from photograph to photograph.
    const auto film = [&](float angle, std::array<float, 3> light) {
        constexpr uint32_t width = 300, height = 260;
        constexpr float f = 400, x = width / 2, y = height / 2;
        const float c = std::cos(angle), s = std::sin(angle), z = c * f + s * x;
        const float toStreet[] = {
            f * c - 400 * s, 0, f * (s * f - c * x) + 400 * z, -170 * s, f, 170 * z - f * y, -s, 0, z};
        Grey seen(width, height);
        nmbWarpPerspectiveu8_v2(street.data(), 800, 340, 0, seen.data(), width, height, 0, toStreet);
        Photo photo{width, height, {}};
        for (const uint8_t level : seen.pixels)
            for (const float share : light)
                photo.rgb.push_back(uint8_t(20 + share * level));
        return photo;
    };
    const std::array firstLight = {0.9f, 0.7f, 0.6f};
    Photo middle = film(0, {0.8f, 0.8f, 0.8f});
    // A white car stands where the first photograph shows only the street.
    for (std::size_t y = 90; y < 170; ++y)
        std::fill_n(&middle.rgb[3 * (300 * y + 2)], 3 * 60, uint8_t(240));
    Photo joined;
    ASSERT_TRUE(joinPhotos(film(-0.4f, firstLight), middle, joined));
    ASSERT_TRUE(joinPhotos(joined, film(0.4f, {0.5f, 0.6f, 0.7f}), joined));

    // Seen from the front again, the street shows no gap and has the light of the first photograph.
    for (uint32_t c = 0; c < 3; ++c) {
        Grey channel(joined.width, joined.height), straight(800, 340), expected = street;
        for (std::size_t i = 0; i < channel.pixels.size(); ++i)
            channel.pixels[i] = joined.rgb[3 * i + c];
        for (uint8_t& level : expected.pixels)
            level = uint8_t(20 + firstLight[c] * level);
        const Corners there(channel.data(), channel.width, channel.height, 1000);
        float toJoined[9];
        ASSERT_GT(fitMatches(matchCorners({street.data(), 800, 340, 1000}, there), 2, toJoined), 30);
        nmbWarpPerspectiveu8_v2(channel.data(), channel.width, channel.height, 0, straight.data(), 800, 340,
                                0, toJoined);
        EXPECT_LT(meanDifference(straight, expected, 60), 6) << c;
    }

    const std::array dusk = {0.06f, 0.06f, 0.06f};
    EXPECT_TRUE(joinPhotos(film(-0.4f, dusk), film(0, dusk), joined));

    // The camera was also moved a little: the pavement, which is near, shifts by 8 pixels.
    const Photo before = film(-0.3f, {0.8f, 0.8f, 0.8f});
    for (uint32_t y = 200; y < 340; ++y)
        std::rotate(&street.at(0, y), &street.at(8, y), &street.at(0, y) + 800);
    EXPECT_TRUE(joinPhotos(before, film(0, {0.8f, 0.8f, 0.8f}), joined));

    Photo other = middle;
    std::reverse(other.rgb.begin(), other.rgb.end());
    EXPECT_FALSE(joinPhotos(middle, other, joined));
    EXPECT_FALSE(joinPhotos(middle, {}, joined));

    // A small poster on a bare wall doesn't show well enough how the camera has turned.
    for (uint32_t y = 0; y < 340; ++y)
        for (uint32_t x = 0; x < 800; ++x)
            if (x < 270 || x >= 310 || y < 50 || y >= 90)
                street.at(x, y) = 128;
    EXPECT_FALSE(joinPhotos(film(-0.4f, {0.8f, 0.8f, 0.8f}), film(0, {0.8f, 0.8f, 0.8f}), joined));
}

} // namespace
