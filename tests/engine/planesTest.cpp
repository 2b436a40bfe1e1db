#include "engine/base/planes.h"

#include <gtest/gtest.h>

using namespace TARU;

TEST(Planes, GetTheCommonStride)
{
    const struct {
        ColorFormat format;
        uint32_t stride, given;
        uint32_t expected[3];
    } cases[] = {
        {TARU_COLOR_LUMA, 640, 0, {640, 0, 0}},
        {TARU_COLOR_LUMA_CHROMA, 640, 0, {640, 640, 0}},
        {TARU_COLOR_LUMA_CHROMA_ALT, 640, 0, {640, 640, 0}},
        {TARU_COLOR_FOUR_CHANNELS, 2560, 2600, {2600, 9, 9}},
        {TARU_COLOR_LUMA_CHROMA, 0, 0, {0, 9, 9}},
        {ColorFormat(7), 100, 0, {0, 0, 0}},
    };
    for (const auto& c : cases) {
        _ImageDimension dimension = {640, 480, c.stride, {c.given, 9, 9}, {5, 6}};
        completePlanes(dimension, c.format);
        for (int i = 0; i < 3; ++i)
            EXPECT_EQ(dimension.planeStride[i], c.expected[i]) << "format " << c.format << " plane " << i;
        EXPECT_EQ(dimension.planeOffset[0], 5u);
    }
}

TEST(Planes, RowsArePackedUnlessTheClientSaysMore)
{
    _Image image = {nullptr, {.width = 10, .height = 1}, TARU_COLOR_FOUR_CHANNELS, 4};
    EXPECT_EQ(rowStride(image), 40u);
    image.dimension.stride = 48;
    EXPECT_EQ(rowStride(image), 48u);
    image.dimension.planeStride[0] = 64;
    EXPECT_EQ(rowStride(image), 64u);
}

TEST(Planes, ChromaFollowsLuma)
{
    uint8_t pixels[640 * 3] = {};
    _Image image = {pixels, {600, 2, 640, {640, 640, 0}, {16, 0}}, TARU_COLOR_LUMA_CHROMA, 1};
    EXPECT_EQ(chromaPlane(image), pixels + 2 * 640 + 16);
    image.dimension = {600, 2, 0, {}, {}};
    EXPECT_EQ(chromaPlane(image), pixels + 2 * 600) << "packed rows";
}
