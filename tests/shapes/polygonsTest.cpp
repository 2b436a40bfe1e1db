#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"

#include <algorithm>
#include <cmath>
#include <random>

namespace {

using Polygons = BothVariants;
IN_BOTH_VARIANTS(Polygons);

std::vector<uint32_t> hullOf(const std::vector<uint32_t>& polygon)
{
    const uint32_t n = uint32_t(polygon.size());
    std::vector<uint32_t> hull(n + 2), work(2 * n + 1);
    uint32_t count = 0;
    nmbFindConvexHull(polygon.data(), n, hull.data(), &count, work.data());
    hull.resize(count);
    return hull;
}

using Rows = std::vector<std::string>;

// An image in packed rows that is drawn with letters and read as text; '.' is empty.
struct Canvas {
    uint32_t width, height;
    std::string pixels = std::string(width * height, '.');

    uint8_t* data() { return reinterpret_cast<uint8_t*>(pixels.data()); }
    Rows rows() const
    {
        Rows rows;
        for (uint32_t y = 0; y < height; ++y)
            rows.push_back(pixels.substr(y * width, width));
        return rows;
    }
};

constexpr uint8_t ink = 'x';

TEST(PolyLine, IsClippedToTheImage)
{
    struct Case {
        int32_t x0, y0, x1, y1;
        Rows rows;
    };
    const std::string none = "......";
    for (const Case& c : std::vector<Case>{{0, 0, 4, 2, {"xx....", "..xx..", "....x."}},
                                           {4, 2, 0, 0, {"xx....", "..xx..", "....x."}},
                                           {3, 1, 3, 1, {none, "...x..", none}},
                                           {-5, 1, 15, 1, {none, "xxxxxx", none}},
                                           {1, -9, 1, 1, {".x....", ".x....", none}},
                                           {-3, -3, 9, 9, {"x.....", ".x....", "..x..."}},
                                           {-2, 0, 2, 2, {none, "xx....", "..x..."}},
                                           {3, 0, 7, 2, {"...xx.", ".....x", none}},
                                           {INT32_MIN, 0, INT32_MAX, 2, {none, none, none}},
                                           {-1, 0, -1, 2, {none, none, none}}}) {
        Canvas canvas = {6, 3};
        nmbPolyLine(c.x0, c.y0, c.x1, c.y1, 1, &ink, canvas.data(), 6, 3, 6);
        EXPECT_EQ(canvas.rows(), c.rows) << c.x0 << ", " << c.y0;
    }
    Canvas canvas = {14, 4};
    nmbPolyLine(-5, -1, 20, 4, 1, &ink, canvas.data(), 14, 4, 14);
    EXPECT_EQ(canvas.rows(), (Rows{"xxx...........", "...xxxx.......", ".......xxxx...", "...........xxx"}));

    Canvas threeChannels = {9, 2};
    const uint8_t color[] = {'r', 'g', 'b'};
    nmbPolyLine(0, 0, 2, 1, 3, color, threeChannels.data(), 3, 2, 0);
    EXPECT_EQ(threeChannels.rows(), (Rows{"rgbrgb...", "......rgb"})) << "packed rows by default";
}

TEST_P(Polygons, ConvexOnesAreFilledWhereTheyAreVisible)
{
    struct Case {
        std::vector<int32_t> corners;
        Rows rows;
    };
    const std::string none = "......";
    for (const Case& c :
         std::vector<Case>{{{1, 0, 4, 0, 4, 2, 1, 2}, {".xxxx.", ".xxxx.", ".xxxx."}},
                           {{2, -2, 6, 2, -2, 2}, {"xxxxx.", "xxxxxx", "xxxxxx"}},
                           {{2, -2000000000, 3, 2000000000, 2, 2000000000}, {"..x...", "..x...", "..x..."}},
                           {{7, 0, 9, 0, 9, 9}, {none, none, none}},
                           {{1, 1, 4, 1, 2, 1}, {none, ".xxxx.", none}},
                           {{5, 1}, {none, ".....x", none}},
                           {{}, {none, none, none}}}) {
        Canvas canvas = {6, 3};
        const int32_t any[1] = {};
        nmbFillConvexPolyu8(uint32_t(c.corners.size() / 2), c.corners.empty() ? any : c.corners.data(), 1,
                            &ink, canvas.data(), 6, 3, 0);
        EXPECT_EQ(canvas.rows(), c.rows);
    }
    // The corner on the right side lies above the image, whichever way round the corners are given.
    const int32_t tall[][6] = {{9, -3, 5, 8, 3, -4}, {3, -4, 5, 8, 9, -3}};
    for (const int32_t* const corners : tall) {
        Canvas canvas = {8, 6};
        nmbFillConvexPolyu8(3, corners, 1, &ink, canvas.data(), 8, 6, 0);
        EXPECT_EQ(canvas.rows(),
                  (Rows{"...xxxxx", "...xxxxx", "....xxxx", "....xxxx", "....xxx.", ".....xx."}));
    }
}

TEST_P(Polygons, ConvexOnesHoldTheirInnerPixels)
{
    std::minstd_rand random(1);
    constexpr uint32_t size = 40;
    for (int round = 0; round < 300; ++round) {
        std::vector<uint32_t> points(2 * (3 + random() % 9));
        for (uint32_t& value : points)
            value = random() % size;
        const std::vector<uint32_t> hull = hullOf(points);
        const uint32_t count = uint32_t(hull.size());
        if (!count)
            continue;
        uint8_t image[size][size][3] = {};
        const uint8_t color[3] = {1, 2, 3};
        nmbFillConvexPolyu8(count / 2 - 1, reinterpret_cast<const int32_t*>(hull.data()), 3, color,
                            image[0][0], size, size, 0);
        for (uint32_t y = 0; y < size; ++y)
            for (uint32_t x = 0; x < size; ++x) {
                int16_t flag;
                float distance;
                nmbPointPolygonTest(count, hull.data(), x, y, &distance, &flag);
                const uint8_t* pixel = image[y][x];
                if (distance >= 0)
                    ASSERT_TRUE(pixel[0] == 1 && pixel[1] == 2 && pixel[2] == 3) << x << ", " << y;
                if (distance < -0.51)
                    ASSERT_EQ(pixel[0], 0) << x << ", " << y;
            }
    }
}

TEST_P(Polygons, BoundsCompareWithoutSign)
{
    struct Case {
        std::vector<uint32_t> points, bounds;
    };
    std::vector<uint32_t> many;
    for (uint32_t i = 0; i < 1003; ++i)
        many.insert(many.end(), {500 - i % 400, 7 + i});
    for (const Case& c : std::vector<Case>{{{5, 7}, {5, 7, 0, 0}},
                                           {{4, 9, 1, 2}, {1, 2, 3, 7}},
                                           {{3000000000, 1, 5, 1}, {5, 1, 2999999995, 0}},
                                           {many, {101, 7, 399, 1002}}}) {
        uint32_t b[4] = {};
        nmbBoundingRectangle(c.points.data(), uint32_t(c.points.size() / 2), b, b + 1, b + 2, b + 3);
        EXPECT_EQ(std::vector<uint32_t>(b, b + 4), c.bounds);
    }
    uint32_t b[4] = {9, 9, 9, 9};
    nmbBoundingRectangle(many.data(), 0, b, b + 1, b + 2, b + 3);
    EXPECT_EQ(std::vector<uint32_t>(b, b + 4), std::vector<uint32_t>(4));
}

TEST(PointPolygonTest, KnowsSideAndDistance)
{
    struct Case {
        uint32_t side, x, y;
        int16_t flag;
        double distance;
    };
    for (const Case& c :
         {Case{10, 5, 5, 1, 5}, Case{10, 0, 5, 0, 0}, Case{10, 15, 5, -1, -5}, Case{10, 10, 10, 0, 0},
          Case{10, 13, 14, -1, -5}, Case{10, 5, 0, 0, 0}, Case{1900, 1858, 435, 1, 42},
          Case{60000, 59000, 30000, 1, 1000}, Case{2000000000, 7, 1000000000, 1, 7},
          Case{2000000000, 2000000003, 2000000004, -1, -5}}) {
        const uint32_t square[] = {0, 0, 0, c.side, c.side, c.side, c.side, 0};
        int16_t flag = 7;
        float distance = 7;
        nmbPointPolygonTest(8, square, c.x, c.y, &distance, &flag);
        EXPECT_EQ(flag, c.flag) << c.x << ", " << c.y;
        EXPECT_FLOAT_EQ(distance, float(c.distance)) << c.x << ", " << c.y;
        nmbPointPolygonTest(8, square, c.x, c.y, nullptr, &flag);
        EXPECT_EQ(flag, c.flag) << c.x << ", " << c.y;
    }
    int16_t flag;
    float distance;
    const uint32_t triangle[] = {1, 1, 1, 9, 9, 5};
    nmbPointPolygonTest(6, triangle, 1, 9, &distance, &flag);
    EXPECT_EQ(flag, 0) << "its lowest corner";
    // Polygons with a single corner, and with none.
    const uint32_t point[] = {3, 4};
    nmbPointPolygonTest(2, point, 0, 0, &distance, &flag);
    EXPECT_EQ(flag, -1);
    EXPECT_EQ(distance, -5);
    nmbPointPolygonTest(0, point, 3, 4, &distance, &flag);
    EXPECT_EQ(flag, -1);
    EXPECT_FLOAT_EQ(distance, -3.0370005e9f);
}

// Edges that can't matter are skipped in groups. Here each edge matters to some of the points.
TEST(PointPolygonTest, IsTheSameForLongAndShortEdges)
{
    constexpr uint32_t parts = 20; // into which each edge is divided
    for (const uint32_t unit : {1, 10000, 20000000}) {
        std::vector<uint32_t> corners = {10, 30, 50, 10, 70, 50, 30, 50}, divided;
        for (size_t i = 0; i < 8; i += 2)
            for (uint32_t part = 0; part < parts; ++part)
                for (const size_t axis : {0, 1}) {
                    const uint32_t from = corners[i + axis], to = corners[(i + 2) % 8 + axis];
                    divided.push_back((from * (parts - part) + to * part) / parts * unit);
                }
        for (uint32_t& value : corners)
            value *= unit;
        for (uint32_t y = unit / 3; y < 60 * unit; y += unit)
            for (uint32_t x = unit / 4; x < 80 * unit; x += unit) {
                int16_t flags[3];
                float distances[2];
                nmbPointPolygonTest(8, corners.data(), x, y, distances, flags);
                nmbPointPolygonTest(8 * parts, divided.data(), x, y, distances + 1, flags + 1);
                nmbPointPolygonTest(8 * parts, divided.data(), x, y, nullptr, flags + 2);
                ASSERT_EQ(flags[1], flags[0]) << x << ", " << y;
                ASSERT_EQ(flags[2], flags[0]) << x << ", " << y;
                ASSERT_FLOAT_EQ(distances[1], distances[0]) << x << ", " << y;
            }
    }
}

TEST(ConvexHull, LeavesOutInnerCorners)
{
    using Points = std::vector<uint32_t>;
    const Points square = {0, 10, 10, 10, 10, 0, 0, 0, 0, 10};
    EXPECT_EQ(hullOf({0, 0, 10, 0, 10, 10, 0, 10}), square);
    EXPECT_EQ(hullOf({0, 0, 2, 0, 5, 0, 7, 0, 10, 0, 10, 10, 0, 10}), square);
    EXPECT_EQ(hullOf({0, 0, 10, 0, 10, 10, 0, 10, 5, 5}), square);
    EXPECT_EQ(hullOf({0, 0, 5, 5, 10, 10}), Points());
    EXPECT_EQ(hullOf({0, 0, 0, 10, 10, 10}), (Points{10, 10, 0, 0, 0, 10, 10, 10}));
}

// For polygons that touch or cross themselves the hull is undefined, but nothing may be written outside the
// buffers, which the sanitisers check.
TEST(ConvexHull, StaysInItsBuffers)
{
    EXPECT_LE(hullOf({0, 0, 1, 1, 3, 0, 1, 1, 3, 3}).size(), 12u);
    std::minstd_rand random(1);
    for (int round = 0; round < 20000; ++round) {
        std::vector<uint32_t> polygon(2 * (3 + random() % 12));
        for (uint32_t& value : polygon)
            value = random() % 5;
        EXPECT_LE(hullOf(polygon).size(), polygon.size() + 2);
    }
}

TEST(PolygonsLog, NamesTheConditionThatFailed)
{
    CapturedLog log("E nimbro_lib_log: Assertion failed @");
    nmbBoundingRectangle(nullptr, 0, nullptr, nullptr, nullptr, nullptr);
    nmbFillConvexPolyu8(0, nullptr, 0, nullptr, nullptr, 0, 0, 0);
    nmbPointPolygonTest(0, nullptr, 0, 0, nullptr, nullptr);
    nmbFindConvexHull(nullptr, 0, nullptr, nullptr, nullptr);
    const std::vector<std::string> texts = {
        "nmbBoundingRectangle: xy && rectTopLeftX && rectTopLeftY && rectWidth && rectHeight\n",
        "nmbFillConvexPolyu8: polygon && color && dst && dstWidth && dstHeight && dstStride >= dstWidth * "
        "nChannel\n",
        "nmbPointPolygonTest: polygonContour && resultFlag\n",
        "nmbFindConvexHull: polygonContour && convexHull && nPtsHull && tmpBuff\n"};
    EXPECT_EQ(log.take(), texts);
}

} // namespace
