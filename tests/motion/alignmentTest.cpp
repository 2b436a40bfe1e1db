/*
 * Checks nmbJacobianSE2f32 against sums worked out by hand, for a large vertical ramp and for a
 * small slanted image with an uneven border. In each test a lambda overwrites the same products,
 * errors, error and pixel count, so expectations concern the latest call. Levels count as
 * fractions of 255, hence the divisors 65025 and 255.
 */
#include "nimbro.h"
#include "tests/bothVariants.h"

#include <algorithm>

namespace {

using Bytes = std::vector<uint8_t>;
using Shorts = std::vector<int16_t>;

using Alignment = BothVariants;
IN_BOTH_VARIANTS(Alignment);

TEST_P(Alignment, SumsProductsOfAnySize)
{
    const uint32_t width = 160, height = 120;
    Bytes ramp(width * height);
    std::vector<uint16_t> border(2 * height);
    for (uint32_t i = 0; i < ramp.size(); ++i)
        ramp[i] = static_cast<uint8_t>(i / width * 2);
    for (uint32_t y = 0; y < height; ++y)
        border[2 * y + 1] = width;
    // Levels differ by 4 between the rows above and below a pixel, and dy adds 4, so the vertical
    // gradient is 8 and its square the 64 below.
    const Shorts dx(ramp.size()), dy(ramp.size(), 4);
    float products[9], errors[3], error = -1;
    uint32_t pixels = 0;
    const auto sum = [&](const Bytes& target, uint32_t rows) {
        nmbJacobianSE2f32(ramp.data(), border.data(), target.data(), dx.data(), dy.data(), width, rows, 0,
                          products, errors, &error, &pixels);
    };
    sum(ramp, height);
    EXPECT_EQ(pixels, (width - 2) * (height - 2));
    // The rotation term is 8 * (x - 80). Its squares sum to 64 * 328719 in a row, and 118 rows
    // over 65025 give 38177.4.
    EXPECT_NEAR(products[8], 38177.4, 0.1);
    EXPECT_FLOAT_EQ(products[4], 158 * 118 * 64 / 65025.f);
    EXPECT_EQ(products[0], 0);
    EXPECT_EQ(errors[2], 0);
    EXPECT_EQ(error, 0);

    Bytes darker = ramp;
    for (uint8_t& level : darker)
        level = static_cast<uint8_t>(std::max(level - 2, 0));
    sum(darker, height);
    EXPECT_FLOAT_EQ(errors[1], 158 * 118 * 16 / 65025.f);
    EXPECT_FLOAT_EQ(error, 158 * 118 * 2 / 255.f);

    sum(ramp, 119);
    EXPECT_EQ(pixels, (width - 2) * (height - 2));
    // With two rows no pixel has neighbours both above and below, yet the outputs must still be
    // set to zero.
    sum(ramp, 2);
    EXPECT_EQ(pixels, 0);
    EXPECT_EQ(products[8], 0);
}

TEST_P(Alignment, UsesOnlyPixelsWithinTheBorder)
{
    constexpr uint32_t size = 8;
    for (const uint32_t stride : {size, size + 3}) {
        // The gaps between rows have other levels, which must not be used.
        Bytes warped(size * stride, 222), target(warped.size(), 111);
        for (uint32_t y = 0; y < size; ++y)
            for (uint32_t x = 0; x < size; ++x) {
                warped[y * stride + x] = uint8_t(x * 10 + y * 7);
                target[y * stride + x] = 50;
            }
        std::vector<uint16_t> border;
        for (uint32_t y = 0; y < size; ++y)
            border.insert(border.end(), {uint16_t(y == 1 ? 3 : 0), uint16_t(y == 1 ? 5 : size)});
        const Shorts dx(warped.size(), 3), dy(warped.size(), 5);

        float products[9], errors[3], error = 0;
        uint32_t pixels = 0;
        const auto sum = [&] {
            nmbJacobianSE2f32(warped.data(), border.data(), target.data(), dx.data(), dy.data(), size, size,
                              stride, products, errors, &error, &pixels);
        };
        sum();
        // Pixels count if they and their four neighbours lie within the border: 2 in row 2, and 6 in each of
        // the rows 3 to 6. All have the gradients 23 and 19.
        EXPECT_EQ(pixels, 26u);
        // Only the upper triangle is filled. The third term, 19 * (x - 4) - 23 * (y - 4), sums to
        // -431 over the 26 pixels, and -431 * 23 is -9913.
        const int expected[] = {13754, 11362, -9913, 0, 9386, -8189, 0, 0, 54569},
                  expectedErrors[] = {9062, 7486, 176};
        for (size_t i = 0; i < 9; ++i)
            EXPECT_FLOAT_EQ(products[i], float(expected[i]) / 65025) << i;
        for (size_t i = 0; i < 3; ++i)
            EXPECT_FLOAT_EQ(errors[i], float(expectedErrors[i]) / 65025) << i;
        EXPECT_FLOAT_EQ(error, 500 / 255.f);

        for (size_t y = 0; y < size; ++y)
            border[2 * y + 1] = 100; // far past the rows' ends
        sum();
        // Ends are cut to the row's width: x runs from 4 to 7 in row 1, 3 to 7 in row 2 and 1 to 7
        // in rows 3 to 6.
        EXPECT_EQ(pixels, 4u + 5 + 4 * 7);
    }
}

} // namespace
