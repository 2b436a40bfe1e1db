#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"

#include <algorithm>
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

    Image cut(uint32_t x, uint32_t y) const
    {
        Image part(8, 8);
        for (uint32_t i = 0; i < 64; ++i)
            part.pixels[i] = pixels[size_t(y + i / 8) * width + x + i % 8];
        return part;
    }

    // Copies a patch to (x, y) with twice the contrast and another brightness.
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

// The image is taller than the 2047 rows for which the public functions make integral images.
TEST_P(Correlation, FindsAPatchWithOtherBrightnessAndContrast)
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

    // Two patches in one call, the second one turned by 180 degrees.
    const Image first(20, 30, 0, 120);
    Image second = first;
    std::reverse(second.pixels.begin(), second.pixels.end());
    image.plant(first, 12, 1000);
    image.plant(second, 25, 2500);
    std::vector<uint8_t> patches = first.pixels;
    patches.insert(patches.end(), second.pixels.begin(), second.pixels.end());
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

// A patch is found at every position in the searched area, and at none outside it.
TEST_P(Correlation, SearchesTheWholeArea)
{
    const Image patch(8, 8, 0, 120);
    for (int dy = -6; dy <= 6; ++dy)
        for (int dx = -6; dx <= 6; ++dx) {
            Image image(40, 40, 90, 96);
            image.plant(patch, uint32_t(16 + dx), uint32_t(16 + dy));
            const auto isFound = [&](const Result& r) {
                return r.code == 0 && r.x == 20 + dx && r.y == 20 + dy && r.score == 128;
            };
            EXPECT_EQ(isFound(inCircle(patch, image, 20, 20, 5)), dx * dx + dy * dy <= 25)
                << dx << ", " << dy;
            EXPECT_EQ(isFound(inSquare(patch, image, 20, 20, 11)), std::max(std::abs(dx), std::abs(dy)) <= 5)
                << dx << ", " << dy;
        }
    Image image(40, 40);
    image.plant(patch, 12, 16);
    image.plant(patch, 20, 16);
    EXPECT_EQ(inCircle(patch, image, 20, 20, 5).x, 16) << "the first of equal ones";
    EXPECT_EQ(inSquare(patch, image, 20, 20, 11).x, 16);
}

// A bright spot with its centre at (cx, cy).
Image blob(uint32_t width, uint32_t height, double cx, double cy)
{
    Image image(width, height);
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x)
            image.at(x, y) = uint8_t(20 + 200 * std::exp(-((x - cx) * (x - cx) + (y - cy) * (y - cy)) / 8));
    return image;
}

TEST_P(Correlation, OffsetsPointToThePeak)
{
    const Image patch = blob(8, 8, 4, 4), image = blob(40, 40, 20.25, 19.75);
    for (const auto search : {inCircle, inSquare}) {
        const Result r = search(patch, image, 20, 20, 5, 0);
        EXPECT_EQ(r.x, 20);
        EXPECT_EQ(r.y, 20);
        EXPECT_NEAR(r.subX, 0.25, 0.1);
        EXPECT_NEAR(r.subY, -0.25, 0.1);
    }
    for (int dx = -5; dx <= 5; ++dx) {
        const Result r = inSquare(patch, blob(40, 40, 20.25 + dx, 20), 20, 20, 11);
        EXPECT_EQ(r.x, 20 + dx);
        EXPECT_EQ(r.subX != 0, dx >= -4 && dx <= 3) << "the last position but one has no offset";
    }
}

struct RectResult {
    nmbResult code;
    uint32_t x = 7, y = 7;
    int32_t score = 7;
    float subX = 7, subY = 7;
};

// Searches only the first "width" columns of the image.
RectResult inRect(const Image& patch, const Image& image, uint32_t width, uint32_t x, uint32_t y,
                  int32_t threshold = 0)
{
    RectResult r;
    r.code = nmbNCCPatchesOnRectu8(patch.pixels.data(), patch.width, patch.height, image.pixels.data(), width,
                                   image.height, image.width, &x, &y, 9, 7, threshold, &r.x, &r.y, &r.score,
                                   1, &r.subX, &r.subY, 1);
    return r;
}

TEST_P(Correlation, SearchesRectangles)
{
    const Image patch(10, 6, 0, 120), low(10, 6, 90, 92);
    Image image(77, 50);
    image.plant(patch, 22, 31);
    const RectResult r = inRect(patch, image, 60, 28, 33);
    EXPECT_EQ(r.code, NIMBRO_RESULT_OK);
    EXPECT_EQ(r.x, 27u);
    EXPECT_EQ(r.y, 34u);
    EXPECT_EQ(r.score, 128);

    const RectResult weakPatch = inRect(low, image, 60, 28, 33, 1000),
                     weakImage = inRect(patch, Image(77, 50, 90, 92), 60, 28, 33, 1000);
    EXPECT_EQ(weakPatch.code, NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(weakPatch.score, -127);
    EXPECT_EQ(weakImage.code, NIMBRO_RESULT_FAIL);
    EXPECT_EQ(weakImage.score, -127);

    const RectResult between = inRect(blob(10, 6, 5, 3), blob(60, 50, 20.25, 19.75), 60, 20, 20);
    EXPECT_NEAR(between.subX, 0.25, 0.1);
    EXPECT_NEAR(between.subY, -0.25, 0.1);
    const RectResult nearTheEnd = inRect(blob(10, 6, 5, 3), blob(60, 50, 22.25, 21.75), 60, 20, 20);
    EXPECT_NEAR(nearTheEnd.subX, 0.25, 0.1);
    EXPECT_EQ(nearTheEnd.subY, 0) << "the last row but one has no offset";

    // A patch of black and white pixels for which the sum of squares and the variance don't fit in 32 bits.
    // It lies in the last column of the search.
    Image huge(400, 400), around(420, 410);
    for (uint32_t y = 0; y < 400; ++y)
        for (uint32_t x = 0; x < 400; ++x)
            around.at(x + 8, y + 6) = huge.at(x, y) = huge.at(x, y) < 128 ? 0 : 255;
    const RectResult ofHuge = inRect(huge, around, 420, 204, 204);
    EXPECT_EQ(ofHuge.code, NIMBRO_RESULT_OK);
    EXPECT_EQ(ofHuge.x, 208u);
    EXPECT_EQ(ofHuge.y, 206u);
    EXPECT_EQ(ofHuge.score, 128);

    const Image small(8, 6);
    const struct {
        uint32_t x, y;
        nmbResult code;
    } centers[] = {{8, 6, NIMBRO_RESULT_OK},           {51, 43, NIMBRO_RESULT_OK},
                   {7, 6, NIMBRO_RESULT_BAD_ARGUMENT}, {52, 43, NIMBRO_RESULT_BAD_ARGUMENT},
                   {8, 5, NIMBRO_RESULT_BAD_ARGUMENT}, {51, 44, NIMBRO_RESULT_BAD_ARGUMENT}};
    for (const auto& at : centers)
        EXPECT_EQ(inRect(small, image, 60, at.x, at.y).code, at.code) << at.x << ", " << at.y;
}

TEST_P(Correlation, SaysWhyNothingIsFound)
{
    const Image patch(8, 8), image(40, 40), flat(40, 40, 90, 90), flatPatch(8, 8, 5, 5);
    EXPECT_EQ(inCircle(patch, image, 20, 20, 0).code, -1);
    EXPECT_EQ(inCircle(patch, image, 20, 20, 10).code, 1);
    EXPECT_EQ(inSquare(patch, image, 20, 20, 20).code, 1);
    EXPECT_EQ(inCircle(patch, image, UINT32_MAX, 20, 2).code, 2);
    EXPECT_EQ(inSquare(patch, image, 20, UINT32_MAX, 5).code, 2);
    const struct {
        uint32_t x, y;
        int32_t code;
    } centers[] = {{6, 6, 0}, {33, 33, 0}, {5, 6, 2}, {6, 5, 2}, {34, 33, 2}, {33, 34, 2}};
    for (const auto& at : centers)
        EXPECT_EQ(inCircle(patch, image, at.x, at.y, 2).code, at.code) << at.x << ", " << at.y;
    // The tables for integral images have room for a radius of 5.
    EXPECT_EQ(inCircle(patch, image, 20, 20, 6).code, 3);
    EXPECT_EQ(inSquare(patch, image, 20, 20, 12).code, 3);
    EXPECT_EQ(inCircle(patch, flat, 20, 20, 3).code, 3);
    EXPECT_EQ(inCircle(flatPatch, image, 20, 20, 3).code, 3);
    const Result r = inCircle(flatPatch, image, 20, 20, 3, 1);
    EXPECT_EQ(r.code, 4);
    EXPECT_EQ(r.score, -127);
    EXPECT_EQ(r.x, 0);
    EXPECT_EQ(inSquare(patch, Image(40, 40, 90, 91), 20, 20, 3, 1000).code, 5);
    Image own(40, 40, 90, 90);
    own.plant(patch, 16, 16);
    uint32_t sum = 0, squares = 0;
    for (uint32_t i = 0; i < 64; ++i) {
        const uint32_t pixel = own.at(16 + i % 8, 16 + i / 8);
        sum += pixel;
        squares += pixel * pixel;
    }
    const int32_t variance = int32_t(squares - sum * sum / 64);
    EXPECT_EQ(inSquare(own.cut(16, 16), own, 20, 20, 1, variance).code, 5);
    EXPECT_EQ(inSquare(own.cut(16, 16), own, 20, 20, 1, variance - 1).code, 0);
}

// 1/81 isn't exact: rounding gives flat windows of 81 pixels a numerator other than 0, but no variance.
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
