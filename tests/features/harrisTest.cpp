#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/images.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>
#include <vector>

namespace {

using Bytes = std::vector<uint8_t>;
using Numbers = std::vector<uint32_t>;

using Harris = BothVariants;
IN_BOTH_VARIANTS(Harris);

constexpr uint32_t size = 40;

Bytes square()
{
    Bytes image(size * size);
    for (uint32_t y = 12; y <= 27; ++y)
        std::fill_n(&image[y * size + 12], 16, 200);
    return image;
}

Bytes noise(uint32_t seed)
{
    std::minstd_rand random(seed);
    Bytes image(size * size);
    std::generate(image.begin(), image.end(), [&] { return uint8_t(random() >> 8); });
    return image;
}

Numbers harris(const Bytes& image, int32_t threshold, uint32_t border = 0, uint32_t capacity = 500)
{
    Numbers xy(2 * capacity + 1);
    uint32_t count = 99;
    nmbCornerHarrisu8(image.data(), size, size, 0, border, xy.data(), capacity, &count, threshold);
    xy.resize(2 * count);
    return xy;
}

Numbers goodFeatures(const Bytes& image, float threshold, float distance = 0, uint32_t border = 0)
{
    Numbers xy(1000);
    uint32_t count = 99;
    EXPECT_EQ(nmbGoodFeatureToTracku8(image.data(), size, size, 0, distance, border, threshold, xy.data(),
                                      500, &count),
              NIMBRO_RESULT_OK);
    xy.resize(2 * count);
    return xy;
}

TEST_P(Harris, FindsTheCornersOfASquare)
{
    const Numbers corners = {12, 12, 27, 12, 12, 27, 27, 27}, inside = {};
    EXPECT_EQ(harris(square(), 1000), corners);
    EXPECT_EQ(harris(square(), 1000, 12), corners);
    EXPECT_EQ(harris(square(), 1000, 13), inside);
    EXPECT_EQ(harris(square(), 1000, 0, 3), Numbers(corners.begin(), corners.begin() + 6));
    EXPECT_EQ(harris(square(), 1000, 0, 0), Numbers());
    EXPECT_EQ(harris(square(), 1000, ~0u), Numbers());
    EXPECT_EQ(goodFeatures(square(), 1), corners);
    EXPECT_EQ(harris(Bytes(size * size, 9), -1), Numbers()) << "a flat image";

    uint32_t x, y, score;
    for (const auto& [fromX, fromY] : {std::pair(14u, 11u), {10u, 13u}}) {
        EXPECT_EQ(nmbLocalHarrisMaxu8(square().data(), size, size, 0, fromX, fromY, &x, &y, &score), 1u);
        EXPECT_EQ(x, 12u);
        EXPECT_EQ(y, 12u);
    }
}

// The score calculated directly from its definition. "reversed" exchanges the neighbours in the gradients,
// which changes how they are rounded.
int32_t scoreAt(const Bytes& image, int x, int y, bool reversed)
{
    const int weights[] = {1, 4, 6, 4, 1};
    int xx = 0, yy = 0, xy = 0;
    for (int j = -2; j <= 2; ++j)
        for (int i = -2; i <= 2; ++i) {
            const uint8_t* const pixel = &image[(y + j) * size + x + i];
            int right = pixel[1] - pixel[-1], down = pixel[size] - pixel[-int(size)];
            right = (reversed ? -right : right) >> 1;
            down = (reversed ? -down : down) >> 1;
            const int weight = weights[i + 2] * weights[j + 2];
            xx += weight * right * right, yy += weight * down * down, xy += weight * right * down;
        }
    xx >>= 8, yy >>= 8, xy >>= 8;
    return xx * yy - xy * xy - ((xx + yy) * (xx + yy) >> 4);
}

TEST_P(Harris, CornersAreTheHighestScoresAround)
{
    const Bytes image = noise(1);
    Numbers expected;
    for (int y = 5; y < int(size) - 5; ++y)
        for (int x = 5; x < int(size) - 5; ++x) {
            const int32_t score = scoreAt(image, x, y, false);
            bool highest = score > -50000;
            for (int i = 0; i < 25; ++i)
                highest &= i == 12 || score > scoreAt(image, x + i % 5 - 2, y + i / 5 - 2, false);
            if (highest)
                expected.insert(expected.end(), {uint32_t(x), uint32_t(y)});
        }
    ASSERT_GT(expected.size(), 10u);
    EXPECT_EQ(harris(image, -50000), expected);

    int32_t best = -1;
    for (int i = 0; i < 25; ++i)
        best = std::max(best, scoreAt(image, 18 + i % 5, 20 + i / 5, true));
    uint32_t x, y, score = 0;
    ASSERT_EQ(nmbLocalHarrisMaxu8(image.data(), size, size, 0, 20, 22, &x, &y, &score), 1u);
    EXPECT_EQ(int32_t(score), best);
    EXPECT_EQ(scoreAt(image, int(x), int(y), true), best);
}

TEST_P(Harris, MasksExcludeCorners)
{
    const Bytes image = noise(2);
    const Numbers all = harris(image, 1000);
    for (const uint32_t side : {5u, 10u, 20u, 40u, 80u, 160u, 320u}) {
        Bytes mask((side + 7) / 8 * side);
        std::minstd_rand random(side);
        std::generate(mask.begin(), mask.end(), [&] { return uint8_t(random() >> 8); });
        Numbers expected, xy(1000);
        for (size_t i = 0; i < all.size(); i += 2) {
            const uint32_t x = all[i] * side / size, y = all[i + 1] * side / size;
            if (!(mask[y * ((side + 7) / 8) + x / 8] & 0x80 >> x % 8))
                expected.insert(expected.end(), {all[i], all[i + 1]});
        }
        uint32_t count = 0;
        nmbCornerHarrisInMasku8(image.data(), size, size, 0, 0, xy.data(), 500, &count, 1000, mask.data(),
                                side, side);
        xy.resize(2 * count);
        EXPECT_EQ(xy, expected) << side;
    }
}

TEST_P(Harris, GoodFeaturesKeepTheirDistance)
{
    const Bytes image = noise(3);
    const Numbers all = goodFeatures(image, 100);
    for (const float distance : {1.f, 3.f, 4.f, 7.5f, 20.f}) {
        Numbers expected;
        for (size_t i = 0; i < all.size(); i += 2) {
            bool apart = true;
            for (size_t k = 0; k < expected.size(); k += 2) {
                const float x = float(all[i]) - float(expected[k]);
                const float y = float(all[i + 1]) - float(expected[k + 1]);
                apart &= x * x + y * y >= distance * distance;
            }
            if (apart)
                expected.insert(expected.end(), {all[i], all[i + 1]});
        }
        EXPECT_EQ(goodFeatures(image, 100, distance), expected) << distance;
    }
}

// To save time, scores below the threshold become minus infinity: in the portable variant one by one, in the
// vector variant only where all 16 of a block are below. This must not change the other corners.
TEST_P(Harris, AHigherThresholdOnlyRemovesCorners)
{
    const Bytes image = noise(4);
    const Numbers all = goodFeatures(image, 0);
    size_t before = all.size();
    for (const float threshold : {2300.f, 2600.f, 2900.f}) {
        const Numbers some = goodFeatures(image, threshold);
        EXPECT_LT(some.size(), before);
        before = some.size();
        for (size_t i = 0, k = 0; i < some.size(); i += 2, k += 2) {
            while (k < all.size() && (all[k] != some[i] || all[k + 1] != some[i + 1]))
                k += 2;
            ASSERT_LT(k, all.size());
        }
    }
}

TEST_P(Harris, GoodFeaturesTakeThresholdsBeyondAllScores)
{
    constexpr float infinite = std::numeric_limits<float>::infinity();
    const Bytes image = noise(4);
    const Numbers all = goodFeatures(image, 0), none = {};
    ASSERT_FALSE(all.empty());
    for (const float threshold : {-2.f, -1e9f, -infinite})
        EXPECT_EQ(goodFeatures(image, threshold), all) << threshold;
    for (const float threshold : {16384.f, 1e9f, infinite, std::numeric_limits<float>::quiet_NaN()})
        EXPECT_EQ(goodFeatures(image, threshold), none) << threshold;
}

std::vector<float> adaptive(const Bytes& image, int32_t threshold, uint32_t capacity = size * size)
{
    std::vector<float> xy(2 * capacity + 1);
    uint32_t count = 99;
    nmbCornerHarrisAdaptiveu8(image.data(), size, size, 0, 7, xy.data(), capacity, &count, threshold);
    xy.resize(2 * count);
    return xy;
}

TEST_P(Harris, AdaptiveCornersLieBetweenThePixels)
{
    const float low = 12.40625f, high = 26.59375f;
    const std::vector<float> corners = {low, low, low, high, high, low, high, high};
    EXPECT_EQ(adaptive(square(), 100), corners);
    EXPECT_EQ(adaptive(square(), 100, 3), std::vector(corners.begin(), corners.begin() + 6));
    EXPECT_EQ(adaptive(square(), 100, 0), std::vector<float>());
    Bytes shade = square();
    for (uint8_t& pixel : shade)
        pixel /= 8;
    EXPECT_EQ(adaptive(shade, 100).size(), 8u);
}

// Positions are rounded to 1/128 pixel. The corners of a square lie exactly on such a step, which wouldn't
// show the rounding; those of this image lie between two steps.
TEST_P(Harris, AdaptiveCornersAreRounded)
{
    const Image<uint8_t> image(20, 20, [](int x, int y) { return (x * 8 ^ y * 14) % 78; });
    float xy[8];
    uint32_t count = 0;
    nmbCornerHarrisAdaptiveu8(image.data(), 20, 20, 0, 0, xy, 4, &count, 2000);
    EXPECT_EQ(std::vector(xy, xy + 2 * count),
              (std::vector<float>{5.984375f, 9.5390625f, 17.0078125f, 17.2109375f}));
}

TEST_P(Harris, AFlatImageHasOnlyCornersBelowZero)
{
    EXPECT_EQ(adaptive(Bytes(size * size), 0).size(), 0u);
    const std::vector<float> all = adaptive(Bytes(size * size), -1);
    ASSERT_EQ(all.size(), 2 * (size - 4) * (size - 4));
    for (uint32_t i = 0; i < all.size(); i += 2) {
        ASSERT_EQ(all[i], 2 + i / 2 / (size - 4));
        ASSERT_EQ(all[i + 1], 2 + i / 2 % (size - 4));
    }
}

// The vector variant skips blocks whose gradients are too small for scores above the threshold.
TEST(HarrisVariants, FindTheSameCornersWhereContrastChanges)
{
    constexpr uint32_t width = 131, height = 97, capacity = width * height;
    std::minstd_rand random(5);
    const Image<uint8_t> image(width, height, [&](int x, int y) {
        const int contrast = 1 << 2 * ((x / 23 * 3 + y / 17) % 4); // 1 to 64
        return int(random() >> 8) % 4 * contrast;
    });
    const auto corners = [&](nmbOperationMode mode, int32_t threshold) {
        nmbSetOperationMode(mode);
        Numbers xy(4 * capacity);
        uint32_t count[2];
        nmbCornerHarrisu8(image.data(), width, height, 0, 0, xy.data(), capacity, &count[0], threshold);
        nmbGoodFeatureToTracku8(image.data(), width, height, 0, 3, 0, std::sqrt(float(threshold)),
                                &xy[2 * count[0]], capacity, &count[1]);
        EXPECT_GT(std::min(count[0], count[1]), 50u);
        xy.resize(2 * (count[0] + count[1]));
        return xy;
    };
    for (const int32_t threshold : {1, 100, 10'000, 1'000'000})
        EXPECT_EQ(corners(nmbModeVector, threshold), corners(nmbModePortable, threshold)) << threshold;
    nmbSetOperationMode(nmbModePortable);
}

TEST_P(Harris, PositionsNearTheEdgesHaveNoMaximum)
{
    const Bytes image(size * size, 50);
    uint32_t x, y, score = 7;
    for (const uint32_t at : {4u, size - 5, ~0u, ~0u - 5, 0x80000000u})
        for (const auto& [posX, posY] : {std::pair(at, 20u), {20u, at}})
            EXPECT_EQ(nmbLocalHarrisMaxu8(image.data(), size, size, 0, posX, posY, &x, &y, &score), 0u);
    EXPECT_EQ(score, 7u);
    EXPECT_EQ(nmbLocalHarrisMaxu8(image.data(), size, size, 0, size - 6, 5, &x, &y, &score), 1u);
    EXPECT_EQ(x, size - 8);
    EXPECT_EQ(y, 3u);
    EXPECT_EQ(score, 0u);
}

} // namespace
