/*
 * Compares box filters and the adaptive thresholds built on smoothing with values worked out
 * independently. Byte filters get white images, whose border results follow from the share of the
 * window inside, and the float filter is checked against a plain sum over each window. Further
 * cases pin down rounding, the loss of small numbers in running sums, and that refused calls log
 * an error and write nothing. The thresholds are compared with the library's own smoothing
 * filters, so an error in these would not show here.
 */
#include "filters/functions.h"
#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"
#include "tests/images.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>

namespace {

using Box = BothVariants;
IN_BOTH_VARIANTS(Box);

using BytesFilter = void(const uint8_t*, uint32_t, uint32_t, uint32_t, uint8_t*, uint32_t);

// The portable filters take at most 1024 columns at once, so they filter an image of 1100 columns in two
// parts. The vector variants take 32 rows at once. An image of 35 rows has windows that begin in the first 32
// rows and end below the image.
TEST_P(Box, CountsWhatLiesOutsideAsZero)
{
    // The divisor is the full window even at the border. For 3x3, a corner has 4 of 9 pixels
    // inside, 255 * 4 / 9 = 113, and an edge has 6, which gives 170.
    const struct {
        BytesFilter* filter;
        int size, corner, edge;
    } boxes[] = {{nmbBoxFilter3x3u8, 3, 113, 170},
                 {nmbBoxFilter5x5u8, 5, 92, 153},
                 {nmbBoxFilter11x11u8, 11, 76, 139},
                 {nmbBoxFilter11x11u8V2, 11, 76, 139}};
    for (const auto& [filter, size, corner, edge] : boxes)
        for (const auto& [width, height] : {std::pair(uint32_t(size), 20u), {1100, 20}, {40, 35}}) {
            const Image<uint8_t> white(width, height, 255);
            Image<uint8_t> dst(width, height);
            filter(white.data(), width, height, width, dst.data(), width);
            const uint32_t middle = width / 2;
            EXPECT_EQ(dst.at(0, 0), corner);
            EXPECT_EQ(dst.at(width - 1, height - 1), corner);
            EXPECT_EQ(dst.at(middle, 0), edge);
            EXPECT_EQ(dst.at(middle, 10), 255);
        }
}

TEST_P(Box, OfElevenRoundsByItsFactorOrExactly)
{
    // The sum is 786 = 6.496 * 121. Multiplying by a rounded reciprocal gives 7.
    const Image<uint8_t> src(11, 11, [](int x, int y) { return y == 5 && x < 4 ? (x < 3 ? 255 : 21) : 0; });
    // Only the middle pixel's window covers the whole image and so gets the full sum. 786 is the
    // largest sum that rounds down to 6, since 787 / 121 is already above 6.5.
    Image<uint8_t> dst(11, 11), exact = dst;
    nmbBoxFilter11x11u8(src.data(), 11, 11, 11, dst.data(), 11);
    nmbBoxFilter11x11u8V2(src.data(), 11, 11, 11, exact.data(), 11);
    EXPECT_EQ(dst.at(5, 5), 7);
    EXPECT_EQ(exact.at(5, 5), 6);
}

TEST_P(Box, OfFloatsTakesAnyOddWindow)
{
    const Image<uint8_t> bytes = noise<uint8_t>(23, 9);
    const Image<float> src(23, 9, [&](int x, int y) { return bytes.at(uint32_t(x), uint32_t(y)); });
    for (const uint32_t size : {1u, 3u, 5u, 9u, 23u, 31u, 99u, UINT32_MAX}) {
        // A reach of 99 already covers the image from any pixel, so the limit changes no sum.
        // Without it, UINT32_MAX / 2 would overflow the int additions below.
        const int reach = int(std::min(size / 2, 99u));
        Image<float> dst(23, 9);
        nmbBoxFilterNxNf32(src.data(), 23, 9, 0, size, dst.data(), 0);
        for (int y = 0; y < 9; ++y)
            for (int x = 0; x < 23; ++x) {
                // The whole image adds up to at most 23 * 9 * 255 = 52785, which a float holds
                // exactly, so the expected sum has no rounding error of its own.
                int sum = 0;
                for (int v = std::max(0, y - reach); v < std::min(9, y + reach + 1); ++v)
                    for (int u = std::max(0, x - reach); u < std::min(23, x + reach + 1); ++u)
                        sum += bytes.at(uint32_t(u), uint32_t(v));
                ASSERT_FLOAT_EQ(dst.at(uint32_t(x), uint32_t(y)), float(sum) / (float(size) * float(size)))
                    << x << ", " << y << " in " << size;
            }
    }

    // Running sums lose small numbers when a large one is added.
    const float row[] = {1, 2, 3, 4, 1e10f, 1, 2}, summed[] = {1, 2, 3, 4, 1e10f, 0, 1};
    const Image<float> large(7, 5, [&](int x, int) { return row[x]; });
    Image<float> same(7, 5);
    // With a window of 1, each step adds the new pixel and subtracts the old. Adding 1 to 1e10f
    // changes nothing, and subtracting 1e10f then leaves 0 where the pixel is 1. The next step
    // gives 0 + 2 - 1 = 1. With seven columns, both variants are expected to do this.
    nmbBoxFilterNxNf32(large.data(), 7, 5, 0, 1, same.data(), 0);
    EXPECT_EQ(same, Image<float>(7, 5, [&](int x, int) { return summed[x]; }));
    // In windows of 1 and 3 pixels, the vector variant doesn't keep sums along a row.
    const Image<float> spot(24, 5, [](int x, int) { return x == 5 ? 1e8f : 1; });
    Image<float> means(24, 5);
    for (const uint32_t size : {1u, 3u}) {
        nmbBoxFilterNxNf32(spot.data(), 24, 5, 0, size, means.data(), 0);
        // Column 12 is well past the spot at column 5, yet a running sum that swallowed the ones
        // beside 1e8f stays at 0. Sums made afresh for each pixel give 1.
        EXPECT_EQ(means.at(12, 2), vector ? 1 : 0) << size;
    }

    // The 7s show whether a refused call writes. An even window is refused, and so is a source
    // stride of 0 in the byte filter, which returns nothing and so can be judged only by its log.
    Image<float> dst(23, 9, 7);
    CapturedLog log("E nimbro_lib_log: ");
    nmbBoxFilterNxNf32(src.data(), 23, 9, 0, 4, dst.data(), 0);
    nmbBoxFilter3x3u8(bytes.data(), 23, 9, 0, reinterpret_cast<uint8_t*>(dst.data()), 23);
    EXPECT_EQ(log.take().size(), 2u);
    EXPECT_EQ(dst, Image<float>(23, 9, 7));
}

TEST(FloatBox, VariantsRoundAlikeFromFiveOn)
{
    // Sines fill the low bits of each float, so another order of additions would show in the exact
    // comparison. Sizes 1 and 3 are left out, as the variants add these up differently.
    const Image<float> src(67, 9, [](int x, int y) { return std::sin(float(x * 9 + y * 7)); });
    for (const uint32_t size : {5u, 13u}) {
        Image<float> portable(67, 9), vector(67, 9);
        nmbBoxFilterNxNf32C(src.data(), 67, 9, 67 * 4, size, portable.data(), 67 * 4);
        nmbBoxFilterNxNf32V(src.data(), 67, 9, 67 * 4, size, vector.data(), 67 * 4);
        EXPECT_EQ(portable, vector) << size;
    }
}

// ---- Adaptive thresholds

using Adaptive = BothVariants;
IN_BOTH_VARIANTS(Adaptive);

using Threshold = void(const uint8_t*, uint32_t, uint32_t, uint32_t, uint8_t, uint32_t, int32_t, uint8_t*,
                       uint32_t);

TEST_P(Adaptive, ComparesWithTheSmoothedImage)
{
    // Each threshold is paired with the filter it must agree with. The lambdas hide that the
    // Gaussian filters take other arguments than the box filters, which need both strides.
    const struct {
        Threshold* threshold;
        void (*smooth)(const uint8_t*, uint8_t*, uint32_t, uint32_t);
    } all[] = {
        {nmbAdaptiveThresholdGaussian3x3u8,
         [](const uint8_t* s, uint8_t* d, uint32_t w, uint32_t h) { nmbFilterGaussian3x3u8(s, w, h, d, 1); }},
        {nmbAdaptiveThresholdGaussian5x5u8,
         [](const uint8_t* s, uint8_t* d, uint32_t w, uint32_t h) { nmbFilterGaussian5x5u8(s, w, h, d, 1); }},
        {nmbAdaptiveThresholdGaussian11x11u8, [](const uint8_t* s, uint8_t* d, uint32_t w,
                                                 uint32_t h) { nmbFilterGaussian11x11u8(s, w, h, d, 1); }},
        {nmbAdaptiveThresholdMean3x3u8,
         [](const uint8_t* s, uint8_t* d, uint32_t w, uint32_t h) { nmbBoxFilter3x3u8(s, w, h, w, d, w); }},
        {nmbAdaptiveThresholdMean5x5u8,
         [](const uint8_t* s, uint8_t* d, uint32_t w, uint32_t h) { nmbBoxFilter5x5u8(s, w, h, w, d, w); }},
        {nmbAdaptiveThresholdMean11x11u8, [](const uint8_t* s, uint8_t* d, uint32_t w, uint32_t h) {
             nmbBoxFilter11x11u8(s, w, h, w, d, w);
         }}};
    for (const uint32_t height : {17u, 200u}) { // high images are filtered in bands
        // Sums above 255 keep only their low eight bits, which scatters the values.
        const Image<uint8_t> src(35, height,
                                 [](int x, int y) { return x * y * 977 % 5 == 0 ? 255 : x * 37 + y * 101; });
        for (const auto& [threshold, smooth] : all) {
            Image<uint8_t> smoothed(35, height);
            smooth(src.data(), smoothed.data(), 35, height);
            // The offsets surround the points where the comparison stops depending on the image.
            // With 256, smoothed - 256 is below 0 and every pixel is greater. With 255, a pixel of
            // 0 fails where the smoothed value is 255. With -255, no pixel can be greater, while
            // with -254 a 255 over a smoothed 0 still is.
            for (const int offset : {-300, -256, -255, -254, -20, 0, 1, 20, 255, 256, 300})
                for (const uint32_t type : {0u, 1u}) {
                    // The filter writes 200 or 0, so a 7 left behind reveals a pixel it missed.
                    Image<uint8_t> dst(35, height, 7);
                    threshold(src.data(), 35, height, 0, 200, type, offset, dst.data(), 0);
                    for (size_t i = 0; i < dst.pixels.size(); ++i)
                        ASSERT_EQ(dst.pixels[i],
                                  (src.pixels[i] > smoothed.pixels[i] - offset) == (type == 0) ? 200 : 0)
                            << i << " with " << offset << ", type " << type;
                }
        }
    }
}

TEST_P(Adaptive, SmoothsNarrowImagesToo)
{
    for (const uint32_t width : {2u, 3u, 6u}) {
        // Smoothing must keep 90 up to the border: then no pixel is greater than its mean and type
        // 1 sets them all to 1. Counting the outside as 0 would lower the mean there and clear the
        // pixel.
        const Image<uint8_t> flat(width, 4, 90);
        Image<uint8_t> dst(width, 4, 7);
        nmbAdaptiveThresholdGaussian3x3u8(flat.data(), width, 4, 0, 1, 1, 0, dst.data(), 0);
        EXPECT_EQ(dst, Image<uint8_t>(width, 4, 1)) << width;
    }
}

TEST_P(Adaptive, ClearsForAnUnknownTypeUpToTheLastPixel)
{
    const Image<uint8_t> src(5, 3, 90);
    std::vector<uint8_t> dst(8 * 3, 7), cleared(8 * 3, 0);
    // Clearing covers two full strides, with their padding, and the five pixels of the last row: 2
    // * 8 + 5 = 21 bytes. The last three must stay 7, as a buffer may end with its last pixel.
    std::fill(cleared.end() - 3, cleared.end(), 7);
    nmbAdaptiveThresholdMean3x3u8(src.data(), 5, 3, 0, 255, 2, 0, dst.data(), 8);
    EXPECT_EQ(dst, cleared);
}

} // namespace
