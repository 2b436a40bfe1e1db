#include "features/fast.h"
#include "nimbro.h"
#include "tables/tables.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"

#include <algorithm>
#include <random>

namespace {

using Bytes = std::vector<uint8_t>;
using Numbers = std::vector<uint32_t>;

using Fast = BothVariants;
IN_BOTH_VARIANTS(Fast);

constexpr uint32_t width = 61, height = 40;

Bytes noise(uint32_t seed)
{
    std::minstd_rand random(seed);
    Bytes image(width * height);
    std::generate(image.begin(), image.end(), [&] { return uint8_t(random() >> 8); });
    return image;
}

struct Corner {
    uint32_t x, y, score;
    bool operator==(const Corner&) const = default;
};

void PrintTo(const Corner& corner, std::ostream* out)
{
    *out << corner.x << "," << corner.y << " scores " << corner.score;
}

std::vector<Corner> find(const Bytes& image, int run, uint32_t barrier, bool highest = false,
                         uint32_t capacity = width * height)
{
    Numbers xy(2 * capacity), scores(capacity), work(3 * capacity + height);
    uint32_t count = 99;
    (run == 9 ? nmbCornerFast9Scoreu8_v2 : nmbCornerFast10Scoreu8)(image.data(), width, height, 0, barrier, 3,
                                                                   xy.data(), scores.data(), capacity, &count,
                                                                   highest, work.data());
    std::vector<Corner> corners;
    for (uint32_t i = 0; i < count; ++i)
        corners.push_back({xy[2 * i], xy[2 * i + 1], scores[i]});
    return corners;
}

TEST_P(Fast, ScoresAreTheLargestBarriers)
{
    const Bytes image = noise(1);
    for (const int run : {9, 10}) {
        const std::vector<Corner> all = find(image, run, 0);
        ASSERT_GT(all.size(), 50u);
        for (const uint32_t barrier : {1u, 20u, 60u, 254u, 255u, ~0u}) {
            std::vector<Corner> expected;
            std::copy_if(all.begin(), all.end(), std::back_inserter(expected),
                         [=](const Corner& corner) { return corner.score >= barrier; });
            EXPECT_EQ(find(image, run, barrier), expected) << run << " over " << barrier;
        }
    }
}

// Runs that begin at each of the 16 neighbours, brighter or darker than the centre by 50.
TEST_P(Fast, CornersAreRunsOfNeighbours)
{
    constexpr int columns[] = {0, 1, 2, 3, 3, 3, 2, 1, 0, -1, -2, -3, -3, -3, -2, -1};
    for (const int step : {50, -50})
        for (int first = 0; first < 16; ++first)
            for (const int length : {8, 9, 10}) {
                Bytes image(width * height, 100);
                for (int i = first; i < first + length; ++i)
                    image[(20 + columns[(i + 4) % 16]) * width + 30 + columns[i % 16]] += uint8_t(step);
                for (const int run : {9, 10}) {
                    const auto corners = find(image, run, 0);
                    const bool found = std::count(corners.begin(), corners.end(), Corner{30, 20, 49}) == 1;
                    EXPECT_EQ(found, length >= run) << first << ", " << length << " of " << run;
                }
            }
}

// Small images, in which only one, two or eight columns, and one or two rows, can have corners.
TEST_P(Fast, SmallImages)
{
    for (const auto& [columns, rows] : {std::pair(7u, 7u), {8u, 8u}, {14u, 8u}}) {
        const uint32_t x = columns - 4, y = rows - 4;
        Bytes image(columns * rows, 255);
        image[y * columns + x] = 0;
        for (const uint32_t barrier : {0u, 254u, 255u})
            for (const auto detect : {nmbCornerFast9u8, nmbCornerFast10u8}) {
                Numbers xy(2 * columns * rows);
                uint32_t count = 99;
                detect(image.data(), columns, rows, 0, barrier, 0, xy.data(), columns * rows, &count);
                xy.resize(2 * count);
                EXPECT_EQ(xy, barrier < 255 ? Numbers({x, y}) : Numbers()) << columns << ", " << barrier;
            }
    }
}

TEST_P(Fast, OnlyTheHighestOfNeighboursRemain)
{
    struct {
        uint8_t pixel, right, below;
        std::vector<Corner> expected;
    } const cases[] = {{255, 0, 0, {{30, 20, 254}}},
                       {255, 200, 0, {{30, 20, 254}}},
                       {200, 255, 0, {{31, 20, 254}}},
                       {200, 0, 255, {{30, 21, 254}}},
                       {255, 255, 0, {}},
                       {255, 0, 255, {}}};
    for (const auto& at : cases) {
        Bytes image(width * height);
        image[20 * width + 30] = at.pixel;
        image[20 * width + 31] = at.right;
        image[21 * width + 30] = at.below;
        EXPECT_EQ(find(image, 9, 50, true), at.expected);
    }
    const Bytes image = noise(2);
    const std::vector<Corner> all = find(image, 9, 10);
    std::vector<Corner> expected;
    for (const Corner& corner : all)
        if (std::none_of(all.begin(), all.end(), [&](const Corner& other) {
                return other != corner && other.x + 1 - corner.x <= 2 && other.y + 1 - corner.y <= 2 &&
                       other.score >= corner.score;
            }))
            expected.push_back(corner);
    EXPECT_LT(expected.size(), all.size());
    EXPECT_EQ(find(image, 9, 10, true), expected);
}

// Another library's detector may list corners in any order. Non-maximum suppression needs an ordered list,
// and returns any other one unchanged.
TEST(FastScores, UnorderedListsAreCopied)
{
    const uint32_t xy[] = {5, 9, 5, 4, 6, 9}, scores[] = {1, 2, 3};
    uint32_t rows[10], left[6], leftScores[3], count;
    nms_processing(xy, scores, rows, 3, left, leftScores, &count);
    EXPECT_EQ(count, 3u);
}

TEST_P(Fast, ListsEndAtTheirCapacity)
{
    const Bytes image = noise(3);
    std::vector<Corner> expected = find(image, 9, 5);
    expected.resize(7);
    EXPECT_EQ(find(image, 9, 5, false, 7), expected);
    uint32_t count = 9;
    nmbCornerFast9u8(image.data(), width, height, 0, 5, 3, &count, 0, &count);
    EXPECT_EQ(count, 0u);
}

TEST_P(Fast, BordersBeyondTheImageLeaveNothing)
{
    const Bytes image = noise(4);
    for (const uint32_t border : {20u, 31u, 0x80000000u, ~0u}) {
        uint32_t xy[2], count = 9;
        nmbCornerFast10u8(image.data(), width, height, 0, 0, border, xy, 1, &count);
        EXPECT_EQ(count, 0u) << border;
    }
}

// In a mask larger than the image several bits cover a pixel: only the upper left one counts.
TEST_P(Fast, MasksExcludeCorners)
{
    constexpr uint32_t side = 64;
    Bytes image = noise(5);
    image.resize(side * side, 77);
    Numbers all(2 * side * side), found(2 * side * side);
    uint32_t count;
    nmbCornerFast9u8(image.data(), side, side, 0, 9, 0, all.data(), side * side, &count);
    all.resize(2 * count);
    std::minstd_rand random(6);
    for (const uint32_t maskSide : {8u, 16u, 32u, 64u, 128u, 256u, 512u}) {
        Bytes mask(maskSide * maskSide / 8);
        std::generate(mask.begin(), mask.end(), [&] { return uint8_t(random() >> 8); });
        Numbers expected;
        for (size_t i = 0; i < all.size(); i += 2) {
            const uint32_t x = all[i] * maskSide / side, y = all[i + 1] * maskSide / side;
            if (!(mask[(y * maskSide + x) / 8] & 0x80 >> x % 8))
                expected.insert(expected.end(), {all[i], all[i + 1]});
        }
        nmbCornerFast9InMasku8(image.data(), side, side, 0, 9, 0, found.data(), side * side, &count,
                               mask.data(), maskSide, maskSide);
        EXPECT_EQ(Numbers(found.begin(), found.begin() + 2 * count), expected) << maskSide;
        nmbCornerFast9InMasku8(image.data(), side, side, 0, 9, 0, found.data(), side * side, &count,
                               mask.data(), maskSide, maskSide / 2);
        EXPECT_EQ(count, 0u) << "a mask of another shape";
    }
    // The vector variant also takes a byte for each pixel. This mask excludes all but the first corner.
    Bytes wide(side * side, 0x80);
    wide[all[1] * side + all[0]] = 0x7F;
    nmbCornerFast9InMasku8(image.data(), side, side, 0, 9, 0, found.data(), side * side, &count, wide.data(),
                           8 * side, side);
    EXPECT_EQ(Numbers(found.begin(), found.begin() + 2 * count),
              vector ? Numbers(all.begin(), all.begin() + 2) : Numbers());
}

TEST(FastScores, ImagesTooWideToSearchHaveNoCorners)
{
    const Bytes image(2049 * 7);
    uint32_t xy[2], score, count = 77;
    nmbCornerFast9Scoreu8_v2(image.data(), 2049, 7, 0, 1, 3, xy, &score, 1, &count, 0, nullptr);
    EXPECT_EQ(count, 0u);
}

// Both variants of the score kernels agree. They are defined only for corners: other pixels are left out.
TEST(FastScores, KernelsAgree)
{
    const Bytes image = noise(7);
    const nmb::features::Ring ring(width);
    for (uint32_t y = 3; y < height - 3; ++y)
        for (uint32_t x = 3; x < width - 3; ++x) {
            const uint8_t* const pixel = &image[y * width + x];
            if (nmb::features::isCorner<9>(pixel, ring, 0))
                ASSERT_EQ(fast9_corner_scoreC(pixel, ring.offsets, 0),
                          fast9_corner_scoreV(pixel, ring.offsets, 0));
            if (nmb::features::isCorner<10>(pixel, ring, 0))
                ASSERT_EQ(fast10_corner_scoreC(pixel, ring.offsets, 0),
                          fast10_corner_scoreV(pixel, ring.offsets, 0));
        }
}

} // namespace
