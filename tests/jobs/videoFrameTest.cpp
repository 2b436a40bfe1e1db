#include "examples/jobs/videoFrame.h"

#include <gtest/gtest.h>

namespace {

// A frame with gaps between its rows. Nothing may change the gaps, and no plane is longer than it must be.
struct Frame {
    static constexpr uint8_t gap = 77;
    Frame(int width, int height, bool isNv12) : width(width), height(height)
    {
        const int across = (width + 1) / 2, down = (height + 1) / 2;
        const int widths[] = {width, isNv12 ? 2 * across : across, isNv12 ? 0 : across};
        for (int p = 0; p < 3 && widths[p]; ++p) {
            strides[p] = widths[p] + 3 + p;
            planes[p].assign(size_t(strides[p] * ((p ? down : height) - 1) + widths[p]), gap);
            starts[p] = planes[p].data();
        }
    }
    VideoFrame view() const { return {width, height, starts, strides}; }
    uint8_t& at(int channel, int x, int y)
    {
        if (!channel)
            return planes[0][size_t(y * strides[0] + x)];
        return starts[2] ? planes[channel][size_t(y / 2 * strides[channel] + x / 2)]
                         : planes[1][size_t(y / 2 * strides[1] + x / 2 * 2 + channel - 1)];
    }

    int width, height, strides[3] = {};
    std::vector<uint8_t> planes[3];
    uint8_t* starts[3] = {};
};

TEST(Jobs, ConvertVideoThereAndBack)
{
    // Colours and their levels in BT.601. Each fills a square of 2 x 2 pixels, which share their chroma; in a
    // frame of odd size, the last ones are cut.
    const struct {
        int rgb[3], yCbCr[3];
    } colours[] = {{{255, 255, 255}, {235, 128, 128}}, {{0, 0, 0}, {16, 128, 128}},
                   {{255, 0, 0}, {81, 90, 240}},       {{0, 255, 0}, {145, 54, 34}},
                   {{0, 0, 255}, {41, 240, 110}},      {{255, 255, 0}, {210, 16, 146}}};
    for (const bool isNv12 : {false, true})
        for (const auto& [width, height] : {std::pair{6, 20}, {5, 19}, {5, 17}, {6, 1}}) {
            Frame frame(width, height, isNv12), back(width, height, isNv12);
            const auto colour = [&](int x, int y) { return colours[(x / 2 + y / 2 * 3) % 6]; };
            for (int y = 0; y < height; ++y)
                for (int x = 0; x < width; ++x)
                    for (int c = 0; c < 3; ++c)
                        frame.at(c, x, y) = uint8_t(colour(x, y).yCbCr[c]);
            std::vector<uint8_t> rgb(size_t(3 * width * height));
            videoToRgb(frame.view(), rgb.data());
            for (int i = 0; i < int(rgb.size()); ++i)
                EXPECT_NEAR(rgb[size_t(i)], colour(i / 3 % width, i / 3 / width).rgb[i % 3], 2) << i;
            rgbToVideo(rgb.data(), back.view());
            for (int p = 0; p < 3; ++p)
                for (size_t i = 0; i < frame.planes[p].size(); ++i)
                    EXPECT_NEAR(back.planes[p][i], frame.planes[p][i], 1) << p << ' ' << i;
        }
}

TEST(Jobs, DrawThinLinesIntoVideo)
{
    // The sides of a red box that is one pixel wide lie in odd and in even columns and rows. All must be red.
    const int left = 3, top = 3, right = 10, bottom = 12,
              corners[] = {left, top, right, top, right, bottom, left, bottom, left, top};
    const auto drawBox = [&](auto draw) {
        for (const int* from = corners; from < corners + 8; from += 2)
            draw(from[0], from[1], from[2], from[3]);
    };
    for (const bool isNv12 : {false, true}) {
        constexpr int size = 15;
        Frame frame(size, size, isNv12);
        std::vector<uint8_t> rgb(3 * size * size, 128);
        const auto expectRed = [&](int least) {
            videoToRgb(frame.view(), rgb.data());
            for (const auto& [x, y] : {std::pair{left, 7}, {right, 7}, {7, top}, {7, bottom}}) {
                const uint8_t* const pixel = &rgb[size_t(3 * (y * size + x))];
                EXPECT_GT(pixel[0], pixel[1] + least) << isNv12 << ' ' << x << ' ' << y;
            }
        };
        drawBox([&](int x0, int y0, int x1, int y1) {
            const uint8_t red[] = {255, 0, 0};
            nmbPolyLine(x0, y0, x1, y1, 3, red, rgb.data(), size, size, 0);
        });
        rgbToVideo(rgb.data(), frame.view());
        expectRed(80);

        std::fill(rgb.begin(), rgb.end(), uint8_t(128));
        rgbToVideo(rgb.data(), frame.view());
        drawBox([&](int x0, int y0, int x1, int y1) {
            drawLine(frame.view(), x0, y0, x1, y1, {81, 90, 240});
        });
        expectRed(200);
        drawLine(frame.view(), -9, 14, 99, 14, {145, 54, 34}); // clipped
        EXPECT_EQ(frame.at(0, 14, 14), 145);
        EXPECT_EQ(frame.at(2, 14, 14), 34);
    }
}

} // namespace
