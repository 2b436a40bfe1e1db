#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"
#include "tests/images.h"

#include <gtest/gtest.h>

namespace {

using Canny = BothVariants;
IN_BOTH_VARIANTS(Canny);

constexpr uint32_t width = 37, height = 14;

Image<uint8_t> columns(uint32_t width, std::initializer_list<std::pair<int, int>> steps)
{
    return {width, height, [&](int x, int) {
                int value = 0;
                for (const auto& [from, light] : steps)
                    value = x >= from ? light : value;
                return value;
            }};
}

TEST_P(Canny, MarksTheStepsThatReachTheFraction)
{
    // Half the strongest contrast: of 200, 120 and 80 the last is too weak.
    const Image<uint8_t> src = columns(width, {{8, 200}, {17, 80}, {27, 0}});
    Image<uint8_t> dst(width, height, 7);
    nmbFilterCanny3x3u8(src.data(), width, height, dst.data(), 128, 128);
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x)
            ASSERT_EQ(dst.at(x, y), (x == 8 || x == 17) && y >= 2 && y < height - 2 ? 255 : 0)
                << x << ", " << y;
}

TEST_P(Canny, FollowsWeakPixelsAlongALine)
{
    // The edge fades downwards, to a third.
    const Image<uint8_t> src(width, height, [](int x, int y) { return x < 12 ? 0 : 240 - 12 * y; });
    Image<uint8_t> linked(width, height), strong = linked;
    nmbFilterCanny3x3u8_v2(src.data(), width, height, 0, linked.data(), 0, 60, 200);
    nmbFilterCanny3x3u8_v2(src.data(), width, height, 0, strong.data(), 0, 200, 200);
    EXPECT_EQ(linked.at(12, 11), 255);
    EXPECT_EQ(strong.at(12, 2), 255);
    EXPECT_EQ(strong.at(12, 11), 0);
}

TEST_P(Canny, SmoothsNarrowImagesToo)
{
    for (const uint32_t narrow : {3u, 4u, 5u, 6u, 7u}) {
        const Image<uint8_t> src = columns(narrow, {{2, 200}});
        Image<uint8_t> dst(narrow, height, 7);
        CapturedLog log;
        nmbFilterCanny3x3u8_v2(src.data(), narrow, height, 0, dst.data(), 0, 10, 100);
        EXPECT_EQ(log.take(), std::vector<std::string>());
        EXPECT_EQ(dst.at(2, 2), narrow > 4 ? 255 : 0) << narrow;
        EXPECT_EQ(dst.at(1, 2), 0);
    }
}

TEST_P(Canny, GivesTheGradientsItCompares)
{
    const Image<uint8_t> src(width, height, [](int x, int y) { return 2 * x + 3 * y; });
    Image<uint8_t> edges(width, height), alone = edges;
    // The planes end with their last row.
    constexpr uint32_t pitch = width + 3, size = pitch * (height - 1) + width;
    std::vector<int16_t> gx(size + 1, 99), gy = gx;
    nmbFilterCanny3x3u8_v3(src.data(), width, height, 0, edges.data(), 0, gx.data(), gy.data(), 2 * pitch, 9,
                           9);
    for (uint32_t i = 0; i < size; ++i) {
        const uint32_t x = i % pitch, y = i / pitch;
        const bool isInside = x >= 2 && y >= 2 && x < width - 2 && y < height - 2;
        ASSERT_EQ(gx[i], isInside ? 2 : 0) << x << ", " << y;
        ASSERT_EQ(gy[i], isInside ? 3 : 0) << x << ", " << y;
    }
    EXPECT_EQ(gx[size], 99);
    nmbFilterCanny3x3u8_v3(src.data(), width, height, 0, alone.data(), 0, gx.data(), nullptr, 0, 9, 9);
    EXPECT_EQ(alone, edges);
    EXPECT_EQ(gx[2 * pitch + 2], 2);

    CapturedLog log("E nimbro_lib_log: ");
    nmbFilterCanny3x3u8(src.data(), width, height, alone.data(), -1, 9);
    nmbFilterCanny3x3u8_v2(src.data(), width, height, 0, alone.data(), 0, 10, 5);
    nmbFilterCanny3x3u8(src.data(), 2, height, alone.data(), 5, 5);
    EXPECT_EQ(log.take(),
              (std::vector<std::string>{
                  "Error at nmbFilterCanny3x3u8\n", "Error at nmbFilterCanny3x3u8_v2\n",
                  "Assertion failed @nmbFilterCanny3x3u8: src && width && height && dst && (low <= high) "
                  "&& width > 2 && height > 2\n"}));
}

// ---- On Sobel derivatives

nmbResult detect(const Image<uint8_t>& src, int32_t kernelSize, int32_t low, int32_t high, uint32_t norm,
                 Image<uint8_t>& dst)
{
    Image<int16_t> gx(src.width, src.height), gy = gx;
    return nmbFilterCannyu8(src.data(), src.width, src.height, 0, kernelSize, low, high, norm, dst.data(), 0,
                            gx.data(), gy.data(), 0);
}

TEST_P(Canny, OfDerivativesMarksAStepInAllRows)
{
    const Image<uint8_t> src = columns(width, {{12, 200}});
    for (const uint32_t norm : {0u, 1u}) {
        Image<uint8_t> dst(width, height, 7);
        ASSERT_EQ(detect(src, 3, 100, 100, norm, dst), NIMBRO_RESULT_OK);
        EXPECT_EQ(dst, Image<uint8_t>(width, height, [](int x, int) { return x == 11 ? 255 : 0; }));
        ASSERT_EQ(detect(src, 3, 100000, 100000, norm, dst), NIMBRO_RESULT_OK);
        EXPECT_EQ(dst, Image<uint8_t>(width, height));
    }
    Image<uint8_t> dst(width, height, 7);
    EXPECT_EQ(detect(src, 4, 1, 1, 0, dst), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(detect(src, 3, 2, 1, 0, dst), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(detect(src, 3, 1, 1, 2, dst), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(dst, Image<uint8_t>(width, height, 7));
}

TEST_P(Canny, OfDerivativesSeesNegativesAlike)
{
    const auto expectSame = [](const Image<uint8_t>& src, int32_t kernelSize, uint32_t norm) {
        const Image<uint8_t> negative(src.width, src.height,
                                      [&](int x, int y) { return 255 - src.at(uint32_t(x), uint32_t(y)); });
        Image<uint8_t> dst(src.width, src.height), other = dst;
        detect(src, kernelSize, 200, 700, norm, dst);
        detect(negative, kernelSize, 200, 700, norm, other);
        EXPECT_EQ(dst, other) << kernelSize << ", norm " << norm;
        EXPECT_NE(dst, Image<uint8_t>(src.width, src.height));
    };
    for (const uint32_t norm : {0u, 1u})
        for (const int32_t kernelSize : {3, 5})
            expectSame(noise<uint8_t>(width, height), kernelSize, norm);
    // The squares of these derivatives have 32 bits.
    expectSame({width, height, [](int x, int y) { return x + y < 24 ? 80 : 0; }}, 7, 1);
}

TEST_P(Canny, OfDerivativesGrowsEdgesThroughWeakNeighbours)
{
    // A weak edge goes on where a strong one ends, and another stands alone.
    const Image<uint8_t> src(width, height, [](int x, int y) {
        return x < 10 ? 0 : x < 18 ? (y < 7 ? 200 : 60) : x < 27 ? 0 : 30;
    });
    Image<uint8_t> dst(width, height);
    ASSERT_EQ(detect(src, 3, 100, 700, 0, dst), NIMBRO_RESULT_OK);
    EXPECT_EQ(dst.at(9, 2), 255);
    EXPECT_EQ(dst.at(9, 13), 255);
    EXPECT_EQ(dst.at(26, 1), 0);
}

} // namespace
