// Runs the example jobs on small synthetic pictures.
#include "examples/jobs/moveObject.h"
#include "examples/jobs/scanPage.h"
#include "examples/jobs/shrinkPhoto.h"
#include "examples/jobs/steadyVideo.h"
#include "examples/jobs/videoFrame.h"
#include "tests/images.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

using Grey = Image<uint8_t>;

// Overlapping rectangles of random size and brightness.
Grey clutter(uint32_t width, uint32_t height)
{
    Grey image(width, height, 128);
    std::minstd_rand random(7);
    const auto upTo = [&](uint32_t end) { return uint32_t(random() >> 8) % end; };
    for (int i = 0; i < 200; ++i) {
        const uint32_t left = upTo(width - 8), top = upTo(height - 8), level = upTo(256);
        const uint32_t right = std::min(width, left + 8 + upTo(60)),
                       below = std::min(height, top + 8 + upTo(60));
        for (uint32_t y = top; y < below; ++y)
            std::fill(&image.at(left, y), &image.at(right - 1, y) + 1, uint8_t(level));
    }
    return image;
}

// The mean difference of two images, without a margin in which one of them may be black.
double meanDifference(const Grey& a, const Grey& b, uint32_t margin)
{
    double sum = 0;
    for (uint32_t y = margin; y < a.height - margin; ++y)
        for (uint32_t x = margin; x < a.width - margin; ++x)
            sum += std::abs(a.at(x, y) - b.at(x, y));
    return sum / (a.width - 2 * margin) / (a.height - 2 * margin);
}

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

TEST(Jobs, ScanAPage)
{
    // A page with bars for letters, photographed from the side and in uneven light.
    const Grey page(240, 320, [](int x, int y) {
        const bool word =
            x > 30 && x < 210 && y > 40 && y < 280 && y / 8 % 2 && (x / 4 * 7 + y / 16 * 5) % 11 > 3;
        return word ? 0 : 255;
    });
    const float onTable[] = {120, 60, 400, 90, 430, 440, 80, 400},
                onPage[] = {0, 0, 239, 0, 239, 319, 0, 319};
    float toPage[9];
    nmbGetPerspectiveTransformf32(onTable, onPage, toPage);
    Grey photo(512, 480);
    nmbWarpPerspectiveu8_v2(page.data(), 240, 320, 0, photo.data(), 512, 480, 0, toPage);
    for (uint32_t y = 0; y < photo.height; ++y)
        for (uint32_t x = 0; x < photo.width; ++x)
            photo.at(x, y) = uint8_t((30 + photo.at(x, y) * 3 / 4) * (1000 - x) / 1000);

    Grey scan(240, 320);
    ASSERT_TRUE(scanPage(photo.data(), 512, 480, scan.data(), 240, 320));
    EXPECT_LT(meanDifference(scan, page, 4), 255 * 0.05);
    EXPECT_FALSE(scanPage(Grey(512, 480, 99).data(), 512, 480, scan.data(), 240, 320));
}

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

TEST(Jobs, ShrinkAPhoto)
{
    // Two colours side by side. Where they meet, the filter mixes them: 3/16 of the other one are in the last
    // and in the first of the halved columns.
    const int left[] = {200, 100, 40}, right[] = {24, 36, 232};
    std::vector<uint8_t> photo, half(3 * 16 * 10);
    for (int i = 0; i < 32 * 20; ++i)
        for (int c = 0; c < 3; ++c)
            photo.push_back(uint8_t(i % 32 < 16 ? left[c] : right[c]));
    shrinkPhoto(photo.data(), 32, 20, half.data());
    for (int i = 0; i < 16 * 10; ++i)
        for (int c = 0; c < 3; ++c) {
            const int x = i % 16, ofRight = x < 7 ? 0 : x == 7 ? 3 : x == 8 ? 13 : 16;
            EXPECT_NEAR(half[size_t(3 * i + c)], (left[c] * (16 - ofRight) + right[c] * ofRight) / 16., 1)
                << x;
        }
}

TEST(Jobs, ConvertVideoThereAndBack)
{
    // Colours and their levels in BT.601. Each fills a square of 2 x 2 pixels, which share their chroma.
    const struct {
        int rgb[3], luma, cb, cr;
    } colours[] = {{{255, 255, 255}, 235, 128, 128}, {{0, 0, 0}, 16, 128, 128},
                   {{255, 0, 0}, 81, 90, 240},       {{0, 255, 0}, 145, 54, 34},
                   {{0, 0, 255}, 41, 240, 110},      {{255, 255, 0}, 210, 16, 146}};
    constexpr size_t width = 6, height = 4, pixels = width * height;
    std::vector<uint8_t> planes(pixels * 3 / 2), pairs(planes.size());
    for (size_t i = 0; i < pixels; ++i)
        planes[i] = pairs[i] = uint8_t(colours[i / 12 * 3 + i % 6 / 2].luma);
    for (size_t i = 0; i < 6; ++i) {
        planes[pixels + i] = pairs[pixels + 2 * i] = uint8_t(colours[i].cb);
        planes[pixels + 6 + i] = pairs[pixels + 2 * i + 1] = uint8_t(colours[i].cr);
    }
    for (const auto& [format, frame] : {std::pair(VideoFormat::i420, planes), {VideoFormat::nv12, pairs}}) {
        std::vector<uint8_t> rgb(3 * pixels), back(frame.size());
        videoToRgb(frame.data(), format, width, height, rgb.data());
        for (size_t i = 0; i < rgb.size(); ++i)
            EXPECT_NEAR(rgb[i], colours[i / 36 * 3 + i / 3 % 6 / 2].rgb[i % 3], 2) << i;
        rgbToVideo(rgb.data(), width, height, back.data(), format);
        for (size_t i = 0; i < back.size(); ++i)
            EXPECT_NEAR(back[i], frame[i], 1) << i;
    }
}

} // namespace
