#include "nimbro/unprefixed.h"
#include "resampling/offers.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <vector>

namespace {

using Bytes = std::vector<uint8_t>;

TEST(SubPixelWindow, LiesBetweenPixelsAndGoesOnBeyondTheBorder)
{
    Bytes ramp(20 * 10);
    for (int i = 0; i < 200; ++i)
        ramp[i] = uint8_t(10 * (i % 20) + i / 20);
    const auto valueAt = [&](float x, float y) {
        float window[9];
        EXPECT_EQ(getRectSubPix(ramp.data(), 20, 10, 20, window, 3, 3, x, y), 0);
        return window[4];
    };
    for (const float y : {-5.f, -0.5f, 0.f, 3.25f, 8.5f, 9.f, 30.f})
        for (const float x : {-7.f, 0.f, 0.5f, 6.75f, 18.5f, 19.f, 50.f}) {
            const float inX = std::clamp(x, 0.f, 19.f), inY = std::clamp(y, 0.f, 9.f);
            EXPECT_NEAR(valueAt(x, y), 10 * inX + inY, 0.01) << x << ", " << y;
        }
    EXPECT_EQ(valueAt(1e30f, 1e30f), 199);
    EXPECT_EQ(valueAt(-INFINITY, INFINITY), 9);
    valueAt(NAN, -3e9f);
    float untouched = 7;
    EXPECT_EQ(getRectSubPix(ramp.data(), 20, 10, 20, &untouched, 0, 1, 5, 5), -1);
    EXPECT_EQ(untouched, 7);
}

TEST(SubPixelWindow, TheLastColumnIsNotBlended)
{
    const Bytes image = {0, 100, 0, 100};
    float window[2];
    getRectSubPix(image.data(), 2, 2, 2, window, 2, 1, 0.5f, 0);
    EXPECT_FLOAT_EQ(window[0], 0.01f); // 100 times 0.0001, the least weight of a right neighbour
    EXPECT_EQ(window[1], 100);
}

TEST(SubPixelWindow, ItsPartInTheImageIsKnown)
{
    const Bytes image(100);
    int32_t x0, y0, x1, y1;
    const auto adjust = [&](int32_t x, int32_t y) {
        return adjustRect(image.data(), &x0, &y0, &x1, &y1, 10, 10, 10, 4, 4, x, y) - image.data();
    };
    EXPECT_EQ(adjust(3, 5), 53);
    EXPECT_EQ((std::vector{x0, y0, x1, y1}), (std::vector{0, 0, 4, 4}));
    EXPECT_EQ(adjust(8, 7), 78);
    EXPECT_EQ((std::vector{x0, y0, x1, y1}), (std::vector{0, 0, 1, 2}));
    EXPECT_EQ(adjust(-8, -8), -4);
    EXPECT_EQ((std::vector{x0, y0, x1, y1}), (std::vector{4, 8, 4, 4}));
    EXPECT_EQ(adjust(20, 20), 99);
    EXPECT_EQ((std::vector{x0, y0, x1, y1}), (std::vector{0, 0, 0, 0}));
}

} // namespace
