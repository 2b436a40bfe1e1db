#include "nimbro.h"

#include <gtest/gtest.h>
#include <vector>

namespace {

using Shorts = std::vector<int16_t>;

TEST(EdgePixels, LieOnTheGridAndAreListedOnce)
{
    constexpr uint32_t stride = 48, none = 7777;
    Shorts gradient(stride * stride * 2);
    std::vector<uint32_t> sizes(stride * stride);
    for (size_t y = 0; y < stride; ++y) {
        sizes[y * stride + 20] = 100;
        gradient[(y * stride + 20) * 2] = 50;
    }
    const auto found = [&](uint32_t x, uint32_t y, uint32_t size, uint32_t spacing, uint32_t most) {
        uint32_t n = none;
        std::vector<uint32_t> places(2 * 256);
        nmbImageDetectEdgePixelsu8(gradient.data(), sizes.data(), stride, x, y, size, size, spacing, 100,
                                   most, &n, places.data());
        places.resize(2 * size_t(n));
        return places;
    };
    using Places = std::vector<uint32_t>;
    EXPECT_EQ(found(2, 2, 40, 8, 256), (Places{20, 2, 20, 10, 20, 18, 20, 26, 20, 34}));
    // A region that begins at (0, 0) is searched as if it began at (2, 2), in its full size.
    EXPECT_EQ(found(0, 0, 19, 8, 256), (Places{20, 2, 20, 10, 20, 18}));
    EXPECT_EQ(found(2, 2, 40, 8, 2), (Places{20, 2, 20, 10}));
    EXPECT_EQ(found(2, 2, 40, 0, 256), Places());
    EXPECT_EQ(found(2, 2, 40, 8, 0), Places());
    // The edge is column 20. A region of columns 4 to 15 doesn't reach it. In one of columns 12 to 22, every
    // 8th row and column is searched, among them column 20 itself: pixels that were found in a row must not
    // be listed again.
    EXPECT_EQ(found(4, 2, 12, 8, 256), Places());
    EXPECT_EQ(found(12, 2, 11, 8, 256), (Places{20, 2, 20, 10, 20, 3, 20, 12}));
    EXPECT_EQ(found(12, 2, 11, 8, 3), (Places{20, 2, 20, 10, 20, 3}));
}

TEST(EdgePixels, OfLevelEdgesStandOutFromTheRowsAroundThem)
{
    constexpr uint32_t stride = 16;
    Shorts gradient(stride * stride * 2);
    std::vector<uint32_t> sizes(stride * stride);
    const auto drawRow = [&](size_t y) {
        for (size_t x = 0; x < stride; ++x) {
            sizes[y * stride + x] = 100;
            gradient[(y * stride + x) * 2 + 1] = 50;
        }
    };
    const auto found = [&](uint32_t width) {
        uint32_t n = 7777;
        std::vector<uint32_t> places(2 * 256);
        nmbImageDetectEdgePixelsu8(gradient.data(), sizes.data(), stride, 2, 4, width, 8, 4, 100, 256, &n,
                                   places.data());
        places.resize(2 * size_t(n));
        return places;
    };
    using Places = std::vector<uint32_t>;
    drawRow(8);
    EXPECT_EQ(found(12), (Places{2, 8, 7, 8, 12, 8, 6, 8, 10, 8}));
    drawRow(9); // as strong as row 8: neither is a maximum across the edge
    EXPECT_EQ(found(12), Places());
}

} // namespace
