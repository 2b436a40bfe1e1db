#include "colour/functions.h"
#include "nimbro.h"
#include "tests/fakes.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <numeric>

namespace {

using Bytes = std::vector<uint8_t>;

constexpr nmbResult ok = NIMBRO_RESULT_OK, bad = NIMBRO_RESULT_BAD_ARGUMENT;

TEST(Channels, ComeBackFromTheCombination)
{
    constexpr uint32_t width = 19, height = 3, stride = 21;
    Bytes planes[4], image(4 * width * height), plane(width * height);
    for (int k = 0; k < 4; ++k) {
        planes[k].resize(stride * height);
        std::iota(planes[k].begin(), planes[k].end(), 64 * k);
    }
    const auto extracted = [&](nmbImageFormat format, nmbChannelType channel) {
        EXPECT_EQ(nmbChannelExtractu8(image.data(), width, height, 0, nullptr, 0, nullptr, 0, channel, format,
                                      plane.data(), width),
                  ok);
        Bytes rows(stride * height);
        for (uint32_t i = 0; i < plane.size(); ++i)
            rows[i / width * stride + i % width] = plane[i];
        return rows;
    };
    for (Bytes& from : planes)
        for (uint32_t y = 0; y < height; ++y)
            std::fill_n(&from[y * stride + width], stride - width, 0);

    const uint8_t* const p[] = {planes[0].data(), planes[1].data(), planes[2].data(), planes[3].data()};
    EXPECT_EQ(nmbChannelCombine4Planesu8(p[0], width, height, stride, p[1], stride, p[2], stride, p[3],
                                         stride, image.data(), 0),
              ok);
    for (uint32_t k = 0; k < 4; ++k) {
        EXPECT_EQ(extracted(NIMBRO_FORMAT_RGBA, k), planes[k]);
        EXPECT_EQ(extracted(NIMBRO_FORMAT_RGBA, NIMBRO_CHANNEL_R + k), planes[k]);
    }
    EXPECT_EQ(
        nmbChannelCombine3Planesu8(p[0], width, height, stride, p[1], stride, p[2], stride, image.data(), 0),
        ok);
    for (uint32_t k = 0; k < 3; ++k) {
        EXPECT_EQ(extracted(NIMBRO_FORMAT_RGB, k), planes[k]);
        EXPECT_EQ(extracted(NIMBRO_FORMAT_RGB, NIMBRO_CHANNEL_R + k), planes[k]);
    }
    EXPECT_EQ(nmbChannelCombine2Planesu8(p[0], width, height, stride, p[1], stride, image.data(), 0), ok);
    EXPECT_EQ(Bytes(&image[0], &image[4]), (Bytes{planes[0][0], planes[1][0], planes[0][1], planes[1][1]}));
}

// A picture of 4 x 2 pixels in which each sample has its own value: Y counts from 1, U from 100, V from 200.
TEST(Channels, LieWhereEachFormatHasThem)
{
    const Bytes luma = {1, 2, 3, 4, 5, 6, 7, 8};
    const struct {
        nmbImageFormat format;
        Bytes src1, src2, src3, u, v;
    } formats[] = {
        {NIMBRO_FORMAT_NV12, luma, {100, 200, 101, 201}, {}, {100, 101}, {200, 201}},
        {NIMBRO_FORMAT_NV21, luma, {200, 100, 201, 101}, {}, {100, 101}, {200, 201}},
        {NIMBRO_FORMAT_UYVY,
         {100, 1, 200, 2, 101, 3, 201, 4, 102, 5, 202, 6, 103, 7, 203, 8},
         {},
         {},
         {100, 101, 102, 103},
         {200, 201, 202, 203}},
        {NIMBRO_FORMAT_YUYV,
         {1, 100, 2, 200, 3, 101, 4, 201, 5, 102, 6, 202, 7, 103, 8, 203},
         {},
         {},
         {100, 101, 102, 103},
         {200, 201, 202, 203}},
        {NIMBRO_FORMAT_IYUV, luma, {100, 101}, {200, 201}, {100, 101}, {200, 201}},
        {NIMBRO_FORMAT_YUV4, luma, luma, luma, luma, luma},
    };
    for (const auto& from : formats)
        for (uint32_t k = 0; k < 3; ++k)
            for (nmbChannelType channel : {k, NIMBRO_CHANNEL_Y + k}) {
                const Bytes& expected = k == 0 ? luma : k == 1 ? from.u : from.v;
                Bytes plane(expected.size());
                EXPECT_EQ(nmbChannelExtractu8(from.src1.data(), 4, 2, 0, from.src2.data(), 0,
                                              from.src3.data(), 0, channel, from.format, plane.data(), 0),
                          ok);
                EXPECT_EQ(plane, expected) << "format " << from.format << ", channel " << channel;
            }
}

// Callers may give the stride of a plane of chroma pairs without half a row, here 2 instead of 4. Strides
// that are smaller than a row are understood like that: half a row is added to them.
TEST(Channels, FollowTheChromaRowsOfPairs)
{
    const Bytes luma(4 * 4);
    const Bytes packed = {1, 2, 3, 4, 5, 6, 7, 8}, padded = {1, 2, 3, 4, 0, 0, 5, 6, 7, 8};
    const auto chroma = [&](const Bytes& pairs, uint32_t stride) {
        Bytes plane(4);
        EXPECT_EQ(nmbChannelExtractu8(luma.data(), 4, 4, 0, pairs.data(), stride, nullptr, 0,
                                      NIMBRO_CHANNEL_U, NIMBRO_FORMAT_NV12, plane.data(), 0),
                  ok);
        return plane;
    };
    const Bytes expected = {1, 3, 5, 7};
    EXPECT_EQ(chroma(packed, 0), expected);
    EXPECT_EQ(chroma(packed, 2), expected) << "half a packed row";
    EXPECT_EQ(chroma(packed, 4), expected) << "a packed row";
    EXPECT_EQ(chroma(padded, 6), expected);
}

TEST(Channels, TellOfAFailedExtraction)
{
    CapturedLog log("E nimbro_lib_log: ");
    const Bytes image(64);
    Bytes plane(16, 7);
    const auto extract = [&](uint32_t width, nmbChannelType channel, nmbImageFormat format,
                             uint32_t dstStride) {
        return nmbChannelExtractu8(image.data(), width, 2, 0, image.data(), 0, image.data(), 0, channel,
                                   format, plane.data(), dstStride);
    };
    EXPECT_EQ(extract(4, 0, 8, 4), bad);
    EXPECT_EQ(extract(4, 11, NIMBRO_FORMAT_RGB, 4), bad);
    EXPECT_EQ(log.take(), std::vector<std::string>{});

    EXPECT_EQ(extract(4, 0, NIMBRO_FORMAT_RGB, 0), bad);
    EXPECT_EQ(extract(4, NIMBRO_CHANNEL_Y, NIMBRO_FORMAT_RGBA, 4), bad);
    EXPECT_EQ(extract(3, 0, NIMBRO_FORMAT_NV12, 4), bad);
    EXPECT_EQ(extract(3, 0, NIMBRO_FORMAT_UYVY, 4), bad);
    EXPECT_EQ(extract(4, NIMBRO_CHANNEL_R, NIMBRO_FORMAT_YUYV, 4), bad);
    inmbChannelExtractFromYUYVV(image.data(), 3, 2, 0, 0, plane.data(), 4);
    EXPECT_EQ(plane, Bytes(16, 7));
    const std::string yuv =
        "(((srcChannel >= NIMBRO_CHANNEL_0) && (srcChannel <= NIMBRO_CHANNEL_2)) || ((srcChannel >= "
        "NIMBRO_CHANNEL_Y) && (srcChannel <= NIMBRO_CHANNEL_V))) Assertion failed\n";
    const std::vector<std::string> lines = {
        "src/cpu/nimbroChannelC@140: (srcStride >= srcWidth*3) && (dstStride >= srcWidth) && (((srcChannel "
        ">= NIMBRO_CHANNEL_0)&&(srcChannel <= NIMBRO_CHANNEL_2)) || ((srcChannel >= "
        "NIMBRO_CHANNEL_R)&&(srcChannel <= NIMBRO_CHANNEL_B))) Assertion failed\n",
        "src/cpu/nimbroChannelC@174: (srcStride >= srcWidth*4) && (dstStride >= srcWidth) && (srcChannel >= "
        "NIMBRO_CHANNEL_0) && (srcChannel <= NIMBRO_CHANNEL_A) Assertion failed\n",
        "src/cpu/nimbroChannelC@213: src2 && (src2Stride*2 >= srcWidth ) && (src1Stride >= srcWidth ) && "
        "!(srcHeight & 0x1) && !(srcWidth & 0x1) && " +
            yuv,
        "src/cpu/nimbroChannelC@319: ( srcStride >= srcWidth*2) && !(srcWidth & 0x1) && " + yuv,
        "src/cpu/nimbroChannelC@379: (srcStride >= srcWidth*2) && !(srcWidth & 0x1) && " + yuv,
        "src/lanex/nimbroChannelV@499: ( srcStride >= srcWidth*2) && !(srcWidth & 0x1) && " + yuv};
    EXPECT_EQ(log.take(), lines);
    EXPECT_EQ(nmbChannelExtractu8(image.data(), 4, 3, 0, image.data(), 0, image.data(), 0, NIMBRO_CHANNEL_U,
                                  NIMBRO_FORMAT_IYUV, plane.data(), 0),
              bad)
        << "an odd height";
    EXPECT_EQ(log.take().size(), 1u);
}

} // namespace
