#include "examples/jobs/videoFrame.h"

#include <gtest/gtest.h>

namespace {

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
