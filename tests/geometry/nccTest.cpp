#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"

#include <random>
#include <vector>

namespace {

using Correlation = BothVariants;
IN_BOTH_VARIANTS(Correlation);

struct Image {
    uint32_t width, height;
    std::vector<uint8_t> pixels;

    Image(uint32_t width, uint32_t height, int low = 0, int high = 255)
        : width(width), height(height), pixels(size_t(width) * height)
    {
        std::minstd_rand random(7);
        for (uint8_t& pixel : pixels)
            pixel = uint8_t(low + int(random() >> 8) % (high - low + 1));
    }

    uint8_t& at(uint32_t x, uint32_t y) { return pixels[size_t(y) * width + x]; }

    // Twice as strong, so that the patch's first pixel lies at (x, y).
    void plant(const Image& patch, uint32_t x, uint32_t y)
    {
        for (uint32_t i = 0; i < patch.pixels.size(); ++i)
            at(x + i % patch.width, y + i / patch.width) = uint8_t(2 * patch.pixels[i] + 10);
    }
};

struct Result {
    int32_t code;
    uint16_t x = 7, y = 7;
    int32_t score = 7;
    float subX = 7, subY = 7;
};

Result inCircle(const Image& patch, const Image& image, uint32_t x, uint32_t y, uint32_t radius,
                int32_t threshold = 0)
{
    Result r;
    r.code = nmbNCCPatchOnCircle8x8u8_v2(patch.pixels.data(), image.pixels.data(), image.width, image.height,
                                         x, y, radius, threshold, &r.x, &r.y, &r.score, 1, &r.subX, &r.subY);
    return r;
}

Result inSquare(const Image& patch, const Image& image, uint32_t x, uint32_t y, uint32_t size,
                int32_t threshold = 0)
{
    Result r;
    r.code = nmbNCCPatchOnSquare8x8u8_v2(patch.pixels.data(), image.pixels.data(), image.width, image.height,
                                         x, y, size, threshold, &r.x, &r.y, &r.score, 1, &r.subX, &r.subY);
    return r;
}

// In an image so tall that its own tables aren't made.
TEST_P(Correlation, FindsAPatchInItsOtherBrightness)
{
    const Image patch(8, 8, 0, 120);
    Image image(60, 3000);
    image.plant(patch, 30, 2900);
    for (const auto search : {inCircle, inSquare}) {
        const Result r = search(patch, image, 33, 2902, 5, 0);
        EXPECT_EQ(r.code, 0);
        EXPECT_EQ(r.x, 34);
        EXPECT_EQ(r.y, 2904);
        EXPECT_EQ(r.score, 128);
        EXPECT_LT(std::abs(r.subX), 0.5f);
    }
    uint16_t x, y;
    int32_t score;
    EXPECT_EQ(nmbNCCPatchOnSquare8x8u8(patch.pixels.data(), image.pixels.data(), 60, 3000, 33, 2902, 11, &x,
                                       &y, &score, 0, nullptr, nullptr),
              0);
    EXPECT_EQ(y, 2904);

    // Two patches larger than 257 pixels, in one call.
    const Image large(20, 30, 0, 120);
    image.plant(large, 12, 1000);
    image.plant(large, 25, 2500);
    std::vector<uint8_t> patches = large.pixels;
    patches.insert(patches.end(), large.pixels.begin(), large.pixels.end());
    const uint32_t centerX[] = {24, 33}, centerY[] = {1010, 2517};
    uint32_t bestX[2], bestY[2];
    int32_t scores[2];
    float subX[2], subY[2];
    ASSERT_EQ(nmbNCCPatchesOnRectu8(patches.data(), 20, 30, image.pixels.data(), 60, 3000, 0, centerX,
                                    centerY, 9, 13, 0, bestX, bestY, scores, 1, subX, subY, 2),
              NIMBRO_RESULT_OK);
    EXPECT_EQ(bestX[0], 22u);
    EXPECT_EQ(bestY[0], 1015u);
    EXPECT_EQ(bestX[1], 35u);
    EXPECT_EQ(bestY[1], 2515u);
    EXPECT_EQ(scores[0], 128);
    EXPECT_EQ(scores[1], 128);
}

// The peak between two pixels lies on the side of the brighter neighbour.
TEST_P(Correlation, OffsetsPointToThePeak)
{
    const auto blob = [](Image& image, double cx, double cy) {
        for (uint32_t y = 0; y < image.height; ++y)
            for (uint32_t x = 0; x < image.width; ++x)
                image.at(x, y) =
                    uint8_t(20 + 200 * std::exp(-((x - cx) * (x - cx) + (y - cy) * (y - cy)) / 8));
    };
    Image patch(8, 8), image(40, 40);
    blob(patch, 4, 4);
    blob(image, 20.25, 19.75);
    for (const auto search : {inCircle, inSquare}) {
        const Result r = search(patch, image, 20, 20, 5, 0);
        EXPECT_EQ(r.x, 20);
        EXPECT_EQ(r.y, 20);
        EXPECT_NEAR(r.subX, 0.25, 0.1);
        EXPECT_NEAR(r.subY, -0.25, 0.1);
    }
}

TEST_P(Correlation, SaysWhyNothingIsFound)
{
    const Image patch(8, 8), image(40, 40), flat(40, 40, 90, 90), flatPatch(8, 8, 5, 5);
    EXPECT_EQ(inCircle(patch, image, 20, 20, 0).code, -1);
    EXPECT_EQ(inCircle(patch, image, 20, 20, 10).code, 1);
    EXPECT_EQ(inSquare(patch, image, 20, 20, 20).code, 1);
    EXPECT_EQ(inCircle(patch, image, UINT32_MAX, 20, 2).code, 2);
    EXPECT_EQ(inSquare(patch, image, 20, UINT32_MAX, 5).code, 2);
    EXPECT_EQ(inCircle(patch, image, 34, 6, 2).code, 2);
    EXPECT_EQ(inCircle(patch, image, 33, 6, 2).code, 0);
    EXPECT_EQ(inCircle(patch, image, 20, 20, 6).code, 3); // larger than the tables
    EXPECT_EQ(inSquare(patch, image, 20, 20, 12).code, 3);
    EXPECT_EQ(inCircle(patch, flat, 20, 20, 3).code, 3);
    EXPECT_EQ(inCircle(flatPatch, image, 20, 20, 3).code, 3);
    const Result r = inCircle(flatPatch, image, 20, 20, 3, 1);
    EXPECT_EQ(r.code, 4);
    EXPECT_EQ(r.score, -127);
    EXPECT_EQ(r.x, 0);
    EXPECT_EQ(inSquare(patch, Image(40, 40, 90, 91), 20, 20, 3, 1000).code, 5);
}

// A reciprocal of 81 pixels gives flat windows a numerator, but no variance.
TEST_P(Correlation, FlatAreasMatchNothing)
{
    CapturedLog log;
    Image patch(9, 9, 0, 120), image(60, 40, 11, 11);
    const uint32_t center = 20;
    uint32_t x, y;
    int32_t score;
    const auto search = [&](const Image& what) {
        return nmbNCCPatchesOnRectu8(what.pixels.data(), 9, 9, image.pixels.data(), 60, 40, 0, &center,
                                     &center, 15, 15, 0, &x, &y, &score, 0, nullptr, nullptr, 1);
    };
    EXPECT_EQ(search(patch), NIMBRO_RESULT_FAIL);
    image.plant(patch, 18, 13);
    EXPECT_EQ(search(patch), NIMBRO_RESULT_OK);
    EXPECT_EQ(x, 22u);
    EXPECT_EQ(y, 17u);
    EXPECT_EQ(score, 128);
    EXPECT_EQ(search(Image(9, 9, 50, 50)), NIMBRO_RESULT_FAIL);
}

} // namespace
