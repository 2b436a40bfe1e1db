#include "nimbro.h"
#include "shapes/functions.h"
#include "shapes/houghCircle.h"
#include "shapes/houghLine.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <numeric>
#include <random>

namespace {

using Hough = BothVariants;
IN_BOTH_VARIANTS(Hough);

using TileLine = std::array<int, 3>; // angle, distance, votes

struct Angles {
    float sines[64], cosines[64];

    Angles()
    {
        float angle = 0;
        for (int k = 0; k < 64; ++k, angle += 0.049087387f)
            sines[k] = std::sin(angle), cosines[k] = std::cos(angle);
    }
};

struct Tile {
    uint8_t pixels[32][32] = {};
    uint32_t width = 32;

    std::vector<TileLine> strongest(int32_t threshold = 8)
    {
        const Angles angles;
        std::vector<uint16_t> accumulator(67 * 48);
        houghCPUAccumInArea_(pixels[0], 32, accumulator.data(), 0, 0, int32_t(width), 32, 64, 46,
                             angles.cosines, angles.sines);
        HoughTileLine lines[3];
        uint16_t count;
        localMaxSearchInArea(accumulator.data(), 64, 46, lines, &count, threshold, 3);
        std::vector<TileLine> result;
        for (int i = 0; i < count; ++i)
            result.push_back({lines[i].angle, lines[i].distance, lines[i].votes});
        return result;
    }
};

TEST_P(Hough, TilesKnowTheirStrongestLines)
{
    Tile empty, column, row, diagonal, other, narrow;
    empty.pixels[3][4] = 1;
    EXPECT_EQ(empty.strongest(), std::vector<TileLine>());
    for (int i = 0; i < 32; ++i)
        column.pixels[i][10] = row.pixels[5][i] = diagonal.pixels[i][i] = other.pixels[i][31 - i] = 1;
    EXPECT_EQ(column.strongest(), (std::vector<TileLine>{{0, 10, 32}, {63, 23, 21}, {1, 11, 20}}));
    EXPECT_EQ(column.strongest(32), std::vector<TileLine>());
    EXPECT_EQ(row.strongest(), (std::vector<TileLine>{{32, 5, 32}, {33, 6, 20}, {31, 6, 20}}));
    EXPECT_EQ(diagonal.strongest()[0], (TileLine{48, 23, 32}));
    EXPECT_EQ(other.strongest()[0], (TileLine{16, 22, 32}));
    // For angles from pi / 2 on, distances are measured from the upper right corner, here that of a narrow
    // tile.
    for (int i = 0; i < 32; ++i)
        narrow.pixels[i][3] = 1;
    narrow.width = 5;
    EXPECT_EQ(narrow.strongest()[1], (TileLine{63, 3, 20}));
}

TEST_P(Hough, BothVariantsVoteAlike)
{
    std::minstd_rand random(1);
    const Angles angles;
    for (int32_t width = 1; width <= 32; ++width) {
        std::vector<uint8_t> image(40 * 32);
        for (uint8_t& pixel : image)
            pixel = random() % 3;
        for (const int32_t distances : {46, 2000}) { // 2000 give more cells than 16 bits can number
            std::vector<uint16_t> portable(67 * size_t(distances + 2)), chosen(portable);
            houghCPUAccumInAreaC(image.data(), 40, portable.data(), 8, 1, width, 31, 64, distances,
                                 angles.cosines, angles.sines);
            houghCPUAccumInArea_(image.data(), 40, chosen.data(), 8, 1, width, 31, 64, distances,
                                 angles.cosines, angles.sines);
            EXPECT_EQ(chosen, portable) << width << " columns, " << distances << " distances";
        }
    }
}

struct Picture {
    uint32_t width, height;
    std::vector<uint8_t> pixels = std::vector<uint8_t>(width * height);

    void draw(int32_t x0, int32_t y0, int32_t x1, int32_t y1)
    {
        const uint8_t white = 255;
        nmbPolyLine(x0, y0, x1, y1, 1, &white, pixels.data(), width, height, width);
    }
    std::vector<nmbLineSegment> lines(float threshold = 0, uint32_t most = 50) const
    {
        std::vector<nmbLineSegment> lines(50);
        uint32_t count = 99;
        nmbHoughLineu8(pixels.data(), width, height, 0, threshold, most, &count, lines.data());
        lines.resize(count);
        return lines;
    }
};

TEST_P(Hough, LinesRunAcrossTiles)
{
    struct Case {
        uint32_t width, height;
        std::array<int32_t, 4> drawn;
        nmbLineSegment found;
    };
    for (const Case& c :
         {Case{128, 64, {0, 40, 127, 40}, {0, 40, 128, 40}}, Case{128, 96, {70, 0, 70, 95}, {70, 0, 70, 96}},
          Case{128, 128, {0, 0, 127, 127}, {0, 0, 128, 128}},
          Case{128, 128, {127, 0, 0, 127}, {0, 127, 127, 0}}, Case{40, 64, {36, 0, 36, 63}, {36, 0, 36, 64}},
          Case{128, 96, {0, 0, 127, 60}, {0, 0, 128, 60}}, Case{128, 96, {0, 0, 80, 95}, {0, 0, 80, 96}},
          Case{128, 96, {0, 0, 127, 24}, {0, 0, 128, 24}},
          Case{200, 150, {10, 140, 190, 140}, {0, 140, 192, 140}}}) {
        Picture picture = {c.width, c.height};
        picture.draw(c.drawn[0], c.drawn[1], c.drawn[2], c.drawn[3]);
        const std::vector<nmbLineSegment> lines = picture.lines();
        ASSERT_EQ(lines.size(), 1u) << c.width << " x " << c.height;
        EXPECT_NEAR(lines[0].x1, c.found.x1, 1);
        EXPECT_NEAR(lines[0].y1, c.found.y1, 1);
        EXPECT_NEAR(lines[0].x2, c.found.x2, 1);
        EXPECT_NEAR(lines[0].y2, c.found.y2, 1);
    }
}

TEST_P(Hough, PartsBelongToOneLine)
{
    Picture picture = {128, 96};
    // Lines are joined from parts, one for each tile. This would never end if a part could be added twice.
    picture.draw(0, 24, 127, 36);
    EXPECT_GT(picture.lines().size(), 0u);
}

TEST_P(Hough, ASquareHasFourSides)
{
    Picture picture = {128, 128};
    for (const auto& [a, b, c, d] :
         {std::array{20, 20, 100, 20}, {100, 20, 100, 100}, {100, 100, 20, 100}, {20, 100, 20, 20}})
        picture.draw(a, b, c, d);
    const std::vector<nmbLineSegment> lines = picture.lines();
    ASSERT_EQ(lines.size(), 4u);
    bool top = false;
    for (const nmbLineSegment& line : lines)
        top |= line.x1 == 0 && line.x2 == 96 && std::abs(line.y1 - 20) < 1 && std::abs(line.y2 - 20) < 1;
    EXPECT_TRUE(top);
    EXPECT_EQ(picture.lines(0, 1).size(), 1u);
    EXPECT_EQ(picture.lines(0, 0).size(), 0u);
    EXPECT_EQ(picture.lines(9).size(), 0u);
    EXPECT_EQ(picture.lines(NAN).size(), 4u);
    EXPECT_EQ((Picture{40, 0, {0}}).lines().size(), 0u);
    EXPECT_EQ((Picture{32768, 1}).lines().size(), 0u) << "too wide";
}

TEST_P(Hough, EndsOnNoise)
{
    std::minstd_rand random(1);
    for (int round = 0; round < 200; ++round) {
        Picture picture = {uint32_t(1 + random() % 300), uint32_t(1 + random() % 300)};
        const uint32_t density = 1 + random() % 60;
        for (uint8_t& pixel : picture.pixels)
            pixel = random() % 100 < density;
        for (const nmbLineSegment& line : picture.lines(float(random() % 5) - 2)) {
            EXPECT_TRUE(line.x1 >= 0 && line.x1 <= picture.width && line.y1 >= 0 &&
                        line.y1 <= picture.height);
            EXPECT_TRUE(line.x2 >= 0 && line.x2 <= picture.width && line.y2 >= 0 &&
                        line.y2 <= picture.height);
        }
    }
}

TEST(HoughGeometry, LinesCrossTheirTilesBorder)
{
    struct Case {
        bool right;
        float theta, rho;
        uint16_t size[2];
        float p1[2], p2[2];
        uint32_t types[2];
    };
    const float quarter = float(M_PI_4);
    for (const Case& c : {Case{false, 0, 10, {32, 32}, {0, 10}, {32, 10}, {1, 5}},
                          Case{false, quarter, 14.142136f, {32, 32}, {0, 20}, {20, 0}, {1, 7}},
                          Case{true, 3 * quarter, 20, {32, 10}, {0, 3.7157f}, {10, 13.7157f}, {1, 5}},
                          Case{true, 1.5707964f, 5, {20, 32}, {5, 0}, {5, 20}, {7, 3}},
                          Case{false, quarter, 80, {32, 32}, {-1, -1}, {-1, -1}, {0, 0}}}) {
        float p1[2], p2[2];
        (c.right ? getLineCoordsInTileFromUpperRight : getLineCoordsInTileFromUpperLeft)(c.theta, c.rho,
                                                                                         c.size, p1, p2);
        for (int i = 0; i < 2; ++i) {
            EXPECT_NEAR(p1[i], c.p1[i], 1e-4);
            EXPECT_NEAR(p2[i], c.p2[i], 1e-4);
        }
        uint32_t types[2] = {9, 9};
        classifyEdgeType(p1, types, c.size);
        classifyEdgeType(p2, types + 1, c.size);
        EXPECT_EQ(types[0], c.types[0]);
        EXPECT_EQ(types[1], c.types[1]);
    }
    const float point[2] = {5, 3}, across[4] = {0, 0, 0, 10}, nothing[4] = {1, 1, 1, 1};
    EXPECT_EQ(calcDistOfPointFromLine(point, across), 3);
    EXPECT_EQ(calcDistOfPointFromLine(point, nothing), -1);
}

// Each line through a tile gets two points, which lie on the line and on the tile's border. Distances are
// measured from the upper left corner, for angles from pi / 2 on from the upper right one.
TEST(HoughGeometry, LinesOfAllAnglesEndAtTheBorder)
{
    for (const auto& size : {std::array<uint16_t, 2>{32, 10}, {10, 32}})
        for (int i = 1; i < 64; ++i)
            for (float rho = 0; rho < 34; ++rho) {
                const bool right = i >= 32;
                const float theta = float(i * M_PI / 64), w = size[0], h = size[1];
                const auto distance = [=](float x, float y) {
                    return (right ? x - w : x) * std::cos(theta) + y * std::sin(theta) - rho;
                };
                const auto [least, most] =
                    std::minmax({distance(0, 0), distance(w, 0), distance(0, h), distance(w, h)});
                if (least > 0 || most < 0)
                    continue; // the line passes the tile
                float ends[2][2];
                (right ? getLineCoordsInTileFromUpperRight
                       : getLineCoordsInTileFromUpperLeft)(theta, rho, size.data(), ends[0], ends[1]);
                for (const auto& [y, x] : ends) {
                    EXPECT_NEAR(distance(x, y), 0, 1e-3) << "angle " << i << ", distance " << rho;
                    EXPECT_NEAR(std::min({x, y, w - x, h - y}), 0, 1e-3)
                        << "angle " << i << ", distance " << rho;
                }
            }
}

TEST(HoughGeometry, FitsAreCutAtTheRectangle)
{
    const float origin[2] = {0, 0}, size[2] = {10, 20};
    float a[2], b[2];
    const float ys[] = {4, 4, 4}, xs[] = {2, 5, 8};
    // The angle says that the line is vertical, but the points lie on a horizontal one.
    getLineCoordsByLinearRegression(ys, xs, origin, size, 0, 3, a, b);
    EXPECT_EQ((std::array{a[0], a[1], b[0], b[1]}), (std::array{4.f, 0.f, 4.f, 20.f}));
    getLineCoordsByLinearRegression(xs, ys, origin, size, 1.5f, 3, a, b);
    EXPECT_EQ((std::array{a[0], a[1], b[0], b[1]}), (std::array{0.f, 4.f, 10.f, 4.f}));
    const float rising[] = {0, 1, 2}, along[] = {0, 1, 2}; // a diagonal, cut at the lower side
    getLineCoordsByLinearRegression(rising, along, origin, size, 1.5f, 3, a, b);
    EXPECT_EQ((std::array{a[0], a[1], b[0], b[1]}), (std::array{0.f, 0.f, 10.f, 10.f}));
    float slope, intercept;
    linearRegression(xs, ys, 3, &slope, &intercept);
    EXPECT_EQ(slope, FLT_MAX);
    EXPECT_EQ(intercept, FLT_MAX);
}

// ---- circles

TEST(HoughSort, PutsTheLargestFirst)
{
    std::minstd_rand random(1);
    for (const uint32_t n : {0, 1, 2, 7, 8, 40, 41, 100, 5000})
        for (const uint32_t values : {1, 3, 1000000}) {
            std::vector<int32_t> keys(n), indices(n);
            for (int32_t& key : keys)
                key = int32_t(random() % values) - 1;
            std::iota(indices.begin(), indices.end(), 0);
            _houghSortDescent32s(indices.data(), n, keys.data());
            EXPECT_TRUE(std::is_sorted(indices.begin(), indices.end(),
                                       [&](int32_t a, int32_t b) { return keys[a] > keys[b]; }));
            std::sort(indices.begin(), indices.end());
            for (uint32_t i = 0; i < n; ++i)
                ASSERT_EQ(indices[i], int32_t(i));
        }
}

TEST(HoughVotes, EndAtTheImagesBorder)
{
    const auto votes = [](nmbCircleVotes* cast, int32_t stepX, int32_t stepY, int32_t least, int32_t most) {
        std::vector<uint32_t> accumulator(12 * 12);
        cast(stepX, stepY, 5 * 1024, 5 * 1024, least, most, 12, accumulator.data(), 10, 10);
        for (int i = 0; i < 144; ++i)
            EXPECT_TRUE(!accumulator[i] || (i % 12 < 10 && i < 120));
        return std::accumulate(accumulator.begin(), accumulator.end(), 0);
    };
    EXPECT_EQ(votes(calc_accumDataC, 1024, 0, 1, 3), 6);
    EXPECT_EQ(votes(calc_accumDataC, 1024, 0, 1, 100), 4 + 5);
    EXPECT_EQ(votes(calc_accumDataC, -724, 724, 0, 2000000000), 8 + 8);
    EXPECT_EQ(votes(calc_accumDataC, 1024, 0, 3, 2), 0);
    EXPECT_EQ(votes(calc_accumDataC, 1024, 0, 2000000000, 2000000001), 0);
    EXPECT_EQ(votes(calc_accumDataV, 1024, 0, 1, 3), 6);
    EXPECT_EQ(votes(calc_accumDataV, 1024, 0, 1, 100), 4 + 4) << "in groups of four";
}

TEST(HoughCircles, FindADiscWithASoftEdge)
{
    for (const uint32_t width : {96u, 104u, 107u}) {
        const uint32_t height = 96;
        std::vector<uint8_t> image(width * height);
        for (uint32_t i = 0; i < image.size(); ++i)
            image[i] = uint8_t(
                200 * std::clamp(20.5 - std::hypot(int(i % width) - 48, int(i / width) - 48), 0., 1.));
        std::vector<uint32_t> data(4 * image.size());
        const auto find = [&](uint32_t most, uint32_t cannyThreshold, nmbCircle* circles) {
            uint32_t count = 99;
            nmbHoughCircleu8(image.data(), width, height, 0, circles, &count, most, 20, cannyThreshold, 30, 5,
                             0, data.data());
            return count;
        };
        nmbCircle circles[9];
        ASSERT_EQ(find(9, 200, circles), 1u) << width;
        EXPECT_NEAR(circles[0].x, 48, 1);
        EXPECT_NEAR(circles[0].y, 48, 1);
        EXPECT_NEAR(circles[0].radius, 20, 1);
        EXPECT_EQ(find(0, 200, circles), 0u);
        CapturedLog log("E nimbro_lib_log: ");
        EXPECT_EQ(find(9, 256, circles), 0u);
        EXPECT_EQ(log.take(), std::vector<std::string>{"Error at nmbFilterCanny3x3u8_v2\n"});
    }
}

struct Circle {
    int x, y, radius;
    auto operator<=>(const Circle&) const = default;
};

// Four discs on black, with noise between the rows.
struct Discs {
    uint32_t width, height, stride;
    std::vector<uint8_t> image = std::vector<uint8_t>(stride * height);

    Discs(uint32_t width, uint32_t height, uint32_t stride) : width(width), height(height), stride(stride)
    {
        std::minstd_rand random(1);
        std::generate(image.begin(), image.end(), [&] { return uint8_t(random() >> 8); });
        for (int y = 0; y < int(height); ++y)
            for (int x = 0; x < int(width); ++x) {
                double coverage = 0;
                for (const Circle& disc : {Circle{30, 30, 14}, {80, 40, 20}, {50, 76, 9}, {104, 80, 11}})
                    coverage += std::clamp(disc.radius + 0.5 - std::hypot(x - disc.x, y - disc.y), 0., 1.);
                image[y * stride + x] = uint8_t(200 * coverage);
            }
    }

    std::vector<Circle> find(uint32_t most, uint32_t distance, uint32_t votes, uint32_t least,
                             uint32_t largest) const
    {
        std::vector<nmbCircle> circles(most);
        std::vector<uint32_t> data(4 * width * height);
        uint32_t count = 99;
        nmbHoughCircleu8(image.data(), width, height, stride, circles.data(), &count, most, distance, 200,
                         votes, least, largest, data.data());
        std::vector<Circle> found;
        for (uint32_t i = 0; i < count; ++i)
            found.push_back({circles[i].x, circles[i].y, circles[i].radius});
        return found;
    }
};

TEST(HoughCircles, FindDiscsOfTheSizesAskedFor)
{
    const Discs discs(120, 96, 128);
    struct Case {
        uint32_t votes, distance, most, least, largest;
        std::vector<Circle> found;
    };
    for (const Case& c : std::vector<Case>{
             {10, 10, 20, 5, 0, {{80, 40, 20}, {30, 30, 14}, {104, 80, 11}, {49, 75, 8}, {55, 15, 15}}},
             {20, 10, 20, 5, 12, {{104, 80, 11}}},
             {20, 10, 20, 13, 13, {{30, 30, 14}}},
             {20, 10, 20, 14, 14, {}},
             {15,
              1,
              9,
              5,
              0,
              {{80, 40, 20},
               {30, 30, 14},
               {104, 80, 11},
               {49, 75, 8},
               {78, 38, 18},
               {81, 38, 21},
               {76, 36, 16},
               {82, 42, 18},
               {102, 78, 9}}}}) {
        EXPECT_TRUE(discs.find(c.most, c.distance, c.votes, c.least, c.largest) == c.found)
            << c.votes << " votes, " << c.least << " to " << c.largest;
    }
}

// Votes are cast in bands of rows, which have fewer rows in wide images.
TEST(HoughCircles, DoNotDependOnBands)
{
    const std::vector<Circle> found = Discs(160, 96, 160).find(20, 1, 10, 5, 30);
    EXPECT_GT(found.size(), 9u);
    EXPECT_TRUE(Discs(8200, 96, 8200).find(20, 1, 10, 5, 30) == found);
}

} // namespace
