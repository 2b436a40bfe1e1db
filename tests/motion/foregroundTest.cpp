#include "nimbro.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <vector>

namespace {

using Bytes = std::vector<uint8_t>;
using Sums = std::vector<uint32_t>;

class Foreground : public testing::Test {
protected:
    explicit Foreground(uint32_t width = 320, uint32_t height = 160) : width(width), height(height) {}

    struct Frame {
        uint32_t width, height;
        Bytes luma = Bytes(width * height, 100), chroma = Bytes(width * height / 2, 128);
        Sums y = {}, cb = {}, cr = {};

        void integrate()
        {
            y.resize((width + 8) * (height + 1));
            cb.resize((width / 2 + 8) * (height / 2 + 1));
            cr = cb;
            nmbIntegrateImageYCbCr420PseudoPlanaru8(luma.data(), chroma.data(), width, height, 0, 0, y.data(),
                                                    cb.data(), cr.data(), 0, 0, 0);
        }
    };

    Bytes compare(uint32_t columns, uint32_t rows, float threshold)
    {
        background.integrate();
        frame.integrate();
        Bytes mask((columns + 3) * rows, 7);
        nmbFindForegroundIntegrateImageYCbCr420u32(
            background.y.data(), background.cb.data(), background.cr.data(), frame.y.data(), frame.cb.data(),
            frame.cr.data(), width, height, 0, 0, 0, mask.data(), columns, rows, columns + 3, threshold);
        for (uint32_t y = 0; y < rows; ++y)
            for (uint32_t x = 0; x < 3; ++x)
                EXPECT_EQ(mask[(columns + 3) * y + columns + x], 7);
        return mask;
    }

    const uint32_t width, height;
    Frame background{width, height}, frame = background;
};

TEST_F(Foreground, IsWhatTheBackgroundLacks)
{
    constexpr uint32_t columns = 40, rows = 20;
    // Two squares of the frame have a colour that the background has nowhere: the left one differs in luma,
    // the right one only in Cr.
    const auto isIn = [](uint32_t x, uint32_t y, uint32_t left) {
        return x >= left && x < left + 64 && y >= 48 && y < 112;
    };
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x) {
            if (isIn(x, y, 64))
                frame.luma[y * width + x] = 200;
            if (isIn(x, y, 192))
                frame.chroma[y / 2 * width + (x | 1)] = 148;
        }
    const Bytes mask = compare(columns, rows, 10);
    for (uint32_t y = 0; y < rows; ++y)
        for (uint32_t x = 0; x < columns; ++x)
            EXPECT_EQ(mask[y * (columns + 3) + x],
                      isIn(8 * x, 8 * y, 64) || isIn(8 * x, 8 * y, 192) ? 255 : 0)
                << x << ", " << y;
}

struct SmallForeground : Foreground {
    SmallForeground() : Foreground(160, 128) {}
};

TEST_F(SmallForeground, IsSearchedAlongAStaircase)
{
    const auto brightness = [](uint32_t x, uint32_t y) {
        return uint8_t((37 * (x / 8) + 91 * (y / 8)) % 200 + 20);
    };
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x) {
            background.luma[y * width + x] = brightness(x, y);
            frame.luma[y * width + x] = brightness(x, y + 8);
        }
    const Bytes mask = compare(20, 16, 5);
    std::vector<std::pair<uint32_t, uint32_t>> found;
    for (uint32_t i = 0; i < mask.size(); ++i)
        if (mask[i] == 255)
            found.push_back({i % 23, i / 23});
    EXPECT_EQ(found, (std::vector<std::pair<uint32_t, uint32_t>>{{13, 2},
                                                                 {12, 3},
                                                                 {13, 3},
                                                                 {16, 3},
                                                                 {17, 3},
                                                                 {9, 8},
                                                                 {16, 8},
                                                                 {17, 8},
                                                                 {8, 9},
                                                                 {9, 9},
                                                                 {17, 9},
                                                                 {6, 12},
                                                                 {7, 12},
                                                                 {2, 13},
                                                                 {3, 13},
                                                                 {7, 13}}));
}

TEST_F(Foreground, NothingMatchesWithoutTolerance)
{
    const Bytes mask = compare(40, 20, 0);
    EXPECT_EQ(std::count(mask.begin(), mask.end(), 255), 36 * 16); // all but two blocks at each side
}

TEST_F(Foreground, MasksOfAnySizeAreFilledWithinTheirBounds)
{
    // Blocks are rounded down to one pixel. The image has 320 x 160 of them, more than fit in the mask;
    // compare() checks the bytes after its rows.
    compare(190, 90, 0);
    const Bytes larger = compare(width + 1, height, 0);
    EXPECT_EQ(std::count(larger.begin(), larger.end(), 255), 0);
}

} // namespace
