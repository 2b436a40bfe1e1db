/*
 * Checks gradient filters on images whose derivatives can be worked out by hand. The first group
 * writes pairs or planes for the pixels inside the image and is tested on the product x * y, with
 * one factor for each function's scaling; strides, rounding and refused arguments follow. The
 * second group, Sobel derivatives of 3, 5 and 7 pixels, covers whole images and depends on the
 * border type. It is also checked for giving the same results with one output or two, and in all
 * parts of a tall image.
 */
#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"
#include "tests/images.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace {

using Gradients = BothVariants;
IN_BOTH_VARIANTS(Gradients);

// The largest product, 20 * 12 = 240, still fits a byte. Larger sizes could wrap around and spoil
// the differences.
constexpr uint32_t width = 21, height = 13;

template <class T>
using ToPairs = void(const uint8_t*, uint32_t, uint32_t, uint32_t, T*, uint32_t);
template <class T>
using ToPlanes = void(const uint8_t*, uint32_t, uint32_t, uint32_t, T*, T*, uint32_t);

// The neighbours of x * y differ by 2y and 2x. Smoothing only scales these differences.
const Image<uint8_t> product(width, height, [](int x, int y) { return x * y; });

// Checks a function that writes dx and dy alternately and leaves out the image's border. The
// output therefore starts with pixel (1, 1): the pair of pixel (3, 2) is at columns 4 and 5 of row
// 1 and holds scale * 2 and scale * 3.
template <class T>
void expectPairs(ToPairs<T>* gradient, int scale)
{
    Image<T> pairs(2 * (width - 2), height - 2);
    gradient(product.data(), width, height, 0, pairs.data(), 0);
    for (uint32_t y = 1; y + 1 < height; ++y)
        for (uint32_t x = 1; x + 1 < width; ++x) {
            ASSERT_EQ(pairs.at(2 * x - 2, y - 1), T(scale * y)) << x << ", " << y;
            ASSERT_EQ(pairs.at(2 * x - 1, y - 1), T(scale * x)) << x << ", " << y;
        }
}

// Checks a function that writes dx and dy apart, in planes as large as the image. The border of
// one pixel must keep its 99. The stride of the planes counts bytes.
template <class T>
void expectPlanes(ToPlanes<T>* gradient, int scale)
{
    Image<T> dx(width, height, 99), dy = dx;
    gradient(product.data(), width, height, 0, dx.data(), dy.data(), uint32_t(width * sizeof(T)));
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x) {
            const bool isInside = x && y && x + 1 < width && y + 1 < height;
            ASSERT_EQ(dx.at(x, y), T(isInside ? scale * y : 99)) << x << ", " << y;
            ASSERT_EQ(dy.at(x, y), T(isInside ? scale * x : 99)) << x << ", " << y;
        }
}

TEST_P(Gradients, AreThoseOfAProduct)
{
    // The scale is 2 for the plain difference of two neighbours. Sobel's weights add up to 4,
    // which makes 8, or 1 after a division by 8; Scharr's add up to 16, which makes 32.
    expectPairs(nmbImageGradientInterleaveds16_v2, 2);
    expectPairs(nmbImageGradientInterleavedf32_v2, 2);
    expectPairs(nmbImageGradientSobelInterleaveds16_v2, 1);
    expectPairs(nmbImageGradientSobelInterleaveds16_v3, 8);
    expectPairs(nmbImageGradientSobelInterleavedf32_v2, 1);
    expectPairs(nmbImageGradientScharrInterleaveds16, 32);
    expectPlanes(nmbImageGradientPlanars16_v2, 2);
    expectPlanes(nmbImageGradientPlanarf32_v2, 2);
    expectPlanes(nmbImageGradientSobelPlanars8_v2, 1);
    expectPlanes(nmbImageGradientSobelPlanars16_v2, 1);
    expectPlanes(nmbImageGradientSobelPlanars16_v3, 8);
    expectPlanes(nmbImageGradientSobelPlanarf32_v2, 1);

    const Image<float> floats(width, height, [](int x, int y) { return x * y; });
    Image<float> dx(width, height), dy = dx;
    nmbImageGradientSobelPlanarf32f32(floats.data(), width, height, 0, dx.data(), dy.data());
    EXPECT_EQ(dx.at(19, 11), 11);
    EXPECT_EQ(dy.at(19, 11), 19);
}

TEST_P(Gradients, OfFloatsAddInOrderInALastSingleColumn)
{
    for (const uint32_t odd : {3u, 5u, 9u}) {
        const Image<float> src(odd, 3, [=](int x, int y) {
            // The last column holds 1e8, 0.5 and -1e8, weighted 1, 2, 1. Added from top to bottom,
            // 1e8 + 1 is rounded to 1e8 and the sum is 0. In another order the large values would
            // cancel first and leave 1.
            return x + 1 < int(odd) ? 0.0f : y == 1 ? 0.5f : 1e8f * float(1 - y);
        });
        Image<float> dx(odd, 3, 9), dy = dx;
        nmbImageGradientSobelPlanarf32f32(src.data(), odd, 3, 0, dx.data(), dy.data());
        EXPECT_EQ(dx.at(odd - 2, 1), 0) << odd;
    }
}

TEST_P(Gradients, CountStridesInUnitsOfTheirOwn)
{
    const float floats[] = {0, 0, 8, 99, 0, 0, 8, 99, 0, 0, 8, 99};
    float dx[9] = {}, dy[9] = {};
    nmbImageGradientSobelPlanarf32f32(floats, 3, 3, 4, dx, dy); // the stride counts floats
    // The result has no gaps, so index 4 is the middle pixel: 8 * (1 + 2 + 1) / 8 = 4. Had the 99s
    // been read as pixels, it would differ.
    EXPECT_EQ(dx[4], 4);
    EXPECT_EQ(dy[4], 0);

    const uint8_t bytes[] = {0, 0, 8, 99, 0, 0, 8, 99, 0, 0, 8, 99};
    float wideX[12] = {}, wideY[12] = {};
    nmbImageGradientPlanarf32_v2(bytes, 3, 3, 4, wideX, wideY, 0); // a row of wideX has srcStride floats
    EXPECT_EQ(wideX[5], 8);
}

TEST_P(Gradients, RoundDownAndReachTheirRange)
{
    const uint8_t falling[] = {255, 255, 0, 255, 255, 0, 255, 255, 0}, dot[] = {0, 0, 0, 1, 0, 0, 0, 0, 0};
    int8_t bytes[9] = {}, down[9] = {};
    int16_t whole[2] = {};
    uint8_t strength[9] = {};
    nmbImageGradientSobelPlanars8(falling, 3, 3, 0, bytes, down);
    nmbImageGradientSobelInterleaveds16_v3(falling, 3, 3, 0, whole, 0);
    nmbFilterSobel3x3u8(falling, 3, 3, strength);
    // The sum is -1020, and an eighth of it, -127.5, is rounded down to the lowest int8_t.
    EXPECT_EQ(bytes[4], -128);
    EXPECT_EQ(whole[0], -1020);
    EXPECT_EQ(strength[4], 255);
    nmbImageGradientSobelPlanars8(dot, 3, 3, 0, bytes, down);
    nmbFilterSobel3x3u8(dot, 3, 3, strength);
    // The dot to the left gives -2 / 8 = -0.25, which becomes -1 and not 0. The strength isn't
    // divided, so it is 2.
    EXPECT_EQ(bytes[4], -1);
    EXPECT_EQ(strength[4], 2);
    nmbImageGradientScharrInterleaveds16(falling, 3, 3, 0, whole, 0);
    EXPECT_EQ(whole[0], -4080);
}

TEST_P(Gradients, LogWhatTheyRefuse)
{
    const uint8_t src[9] = {};
    int16_t pairs[4] = {};
    float dx[4] = {};
    CapturedLog log("E nimbro_lib_log: Assertion failed @nmbImageGradient");
    nmbImageGradientInterleaveds16_v2(src, 1, 3, 0, pairs, 0); // accepted: a single column has no gradients
    // For one column, srcWidth - 2 wraps around to a huge unsigned number, so a given stride of 4
    // is too small, whereas the 0 above is accepted.
    nmbImageGradientInterleaveds16_v2(src, 1, 3, 0, pairs, 4);
    // One pair of int16_t takes 4 bytes, so a stride of 3 is refused.
    nmbImageGradientScharrInterleaveds16(src, 3, 3, 0, pairs, 3);
    nmbImageGradientSobelPlanarf32_v2(src, 3, 3, 0, dx, nullptr, 0);
    // The messages quote the conditions literally, so even the missing space before "&&" in the
    // second one matters.
    const std::string image = "src && srcWidth && srcHeight && (srcStride >= srcWidth)";
    EXPECT_EQ(log.take(), (std::vector<std::string>{
                              "Interleaveds16_v2: " + image +
                                  " && gradients && (gradStride >= ((srcWidth-2)*2*sizeof(int16_t)))\n",
                              "ScharrInterleaveds16: " + image +
                                  "&& gradients && (gradStride >= ((srcWidth-2)*2*sizeof(int16_t)))\n",
                              "SobelPlanarf32_v2: " + image +
                                  " && dx && dy && (dxyStride >= (srcWidth*sizeof(float)))\n"}));
}

// ---- Derivatives of whole images

using Derivative = nmbResult(const uint8_t*, uint32_t, uint32_t, uint32_t, int16_t*, int16_t*, uint32_t,
                             nmbBorderType, uint8_t);

TEST_P(Gradients, OfWholeImagesFollowTheBorder)
{
    const Image<uint8_t> slope(width, height, [](int x, int y) { return x + 2 * y; }),
        step(width, height, [](int x, int) { return x < 10 ? 255 : 0; });
    // "reach" is how far the window extends from its middle, "scale" the derivative of a slope of
    // 1 per pixel, and "falling" that of the step from 255 to 0.
    const struct {
        Derivative* derive;
        uint32_t reach;
        int scale, falling, filled;
    } sizes[] = {{nmbFilterSobel3x3u8s16, 1, 8, -1020, 30},
                 {nmbFilterSobel5x5u8s16, 2, 128, -12240, 570},
                 {nmbFilterSobel7x7u8s16, 3, 2048, -32768, 8400}};
    for (const auto& [derive, reach, scale, falling, filled] : sizes) {
        Image<int16_t> dx(width, height, 99), dy = dx, alone = dx;
        ASSERT_EQ(derive(slope.data(), width, height, 0, dx.data(), dy.data(), 0, NIMBRO_BORDER_SKIP, 0), 0);
        for (uint32_t y = 0; y < height; ++y)
            for (uint32_t x = 0; x < width; ++x) {
                // The smallest of the distances to the four borders tells whether the whole window
                // lies in the image.
                const bool isInside = std::min({x, y, width - 1 - x, height - 1 - y}) >= reach;
                ASSERT_EQ(dx.at(x, y), isInside ? scale : 99) << x << ", " << y << " at " << reach;
                ASSERT_EQ(dy.at(x, y), isInside ? 2 * scale : 99) << x << ", " << y << " at " << reach;
            }
        ASSERT_EQ(derive(step.data(), width, height, 0, dx.data(), nullptr, 0, NIMBRO_BORDER_CLAMP, 0), 0);
        // Repeated border rows make row 0 equal to those inside. For 7 x 7 pixels the sum would be
        // -255 * 64 * 10 = -163200, which saturates to -32768.
        EXPECT_EQ(dx.at(10, 0), falling);
        EXPECT_EQ(dx.at(0, 0), 0);
        ASSERT_EQ(derive(slope.data(), width, height, 0, nullptr, dy.data(), 0, NIMBRO_BORDER_CLAMP, 0), 0);
        ASSERT_EQ(derive(slope.data(), width, height, 0, dx.data(), alone.data(), 0, NIMBRO_BORDER_CLAMP, 0),
                  0);
        EXPECT_EQ(dy, alone);
        const Image<uint8_t> flat(width, height, 10);
        ASSERT_EQ(derive(flat.data(), width, height, 0, dx.data(), dy.data(), 0, NIMBRO_BORDER_FILL, 20), 0);
        EXPECT_EQ(dx.at(0, 0), filled) << reach;
        // Here the window just fits into the image, so the fill value has no influence.
        EXPECT_EQ(dx.at(reach, reach), 0);
        EXPECT_EQ(derive(slope.data(), width, height, 0, dx.data(), dy.data(), 0, 3, 0),
                  NIMBRO_RESULT_BAD_ARGUMENT);
        // Either output may be null, as above, but not both.
        EXPECT_EQ(derive(slope.data(), width, height, 0, nullptr, nullptr, 0, 0, 0),
                  NIMBRO_RESULT_BAD_ARGUMENT);
    }
}

TEST_P(Gradients, OfWholeImagesAreTheSameTogetherAndAlone)
{
    // Wide and steep edges, whose derivatives exceed 16 bits for windows of 7 x 7 pixels.
    const Image<uint8_t> edges(50, 30, [](int x, int y) { return (x + 2 * y) / 9 % 2 * 255; });
    for (Derivative* const derive : {nmbFilterSobel3x3u8s16, nmbFilterSobel5x5u8s16, nmbFilterSobel7x7u8s16})
        for (const nmbBorderType border : {NIMBRO_BORDER_SKIP, NIMBRO_BORDER_CLAMP}) {
            // All four start with zeros, so the borders that NIMBRO_BORDER_SKIP leaves unwritten
            // compare as equal.
            Image<int16_t> dx(50, 30), dy = dx, aloneX = dx, aloneY = dx;
            derive(edges.data(), 50, 30, 0, dx.data(), dy.data(), 0, border, 0);
            derive(edges.data(), 50, 30, 0, aloneX.data(), nullptr, 0, border, 0);
            derive(edges.data(), 50, 30, 0, nullptr, aloneY.data(), 0, border, 0);
            EXPECT_EQ(dx, aloneX);
            EXPECT_EQ(dy, aloneY);
        }
}

// Tall images are filtered in several tiles.
TEST_P(Gradients, RepeatWhereATallImageDoes)
{
    constexpr uint32_t columns = 40, rows = 1600, period = 10;
    // Values above 255 wrap around when stored, but in the same way in each period, so rows still
    // repeat every 10.
    const Image<uint8_t> image(columns, rows, [](int x, int y) { return x * x + 31 * (y % int(period)); });
    for (Derivative* const derive :
         {nmbFilterSobel3x3u8s16, nmbFilterSobel5x5u8s16, nmbFilterSobel7x7u8s16}) {
        Image<int16_t> dx(columns, rows), dy = dx;
        derive(image.data(), columns, rows, 0, dx.data(), dy.data(), 0, NIMBRO_BORDER_CLAMP, 0);
        // Both compared rows are at least 10 away from the top and bottom, beyond the 3 pixels
        // that the largest window reaches. The clamped border thus can't cause a difference, but a
        // wrong row where two tiles meet would.
        for (uint32_t y = 2 * period; y + period < rows; ++y)
            for (uint32_t x = 0; x < columns; ++x) {
                ASSERT_EQ(dx.at(x, y), dx.at(x, y - period)) << x << ", " << y;
                ASSERT_EQ(dy.at(x, y), dy.at(x, y - period)) << x << ", " << y;
            }
    }
}

} // namespace
