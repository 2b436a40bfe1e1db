#include "nimbro.h"
#include "nimbro/drawing.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"

#include <algorithm>
#include <random>
#include <set>

namespace {

using Contours = BothVariants;
IN_BOTH_VARIANTS(Contours);

using Rows = std::vector<std::string>;
using Points = std::vector<uint32_t>;

// An image that is written and read as rows of text: '.' is 0, any other character its own code.
struct Image {
    uint32_t width, height, stride;
    std::vector<uint8_t> pixels;

    Image(uint32_t width, uint32_t height)
        : width(width), height(height), stride(width + 3), pixels(stride * height)
    {
    }
    Image(const Rows& rows) : Image(uint32_t(rows[0].size()), uint32_t(rows.size()))
    {
        for (uint32_t y = 0; y < height; ++y)
            for (uint32_t x = 0; x < width; ++x)
                at(x, y) = rows[y][x] == '.' ? 0 : uint8_t(rows[y][x]);
    }

    uint8_t& at(uint32_t x, uint32_t y) { return pixels[y * stride + x]; }
    Rows rows(uint32_t channels = 1) const
    {
        Rows rows(height);
        for (uint32_t y = 0; y < height; ++y)
            for (uint32_t x = 0; x < width * channels; ++x) {
                const uint8_t pixel = pixels[y * stride + x];
                rows[y] += pixel ? char(pixel) : '.';
            }
        return rows;
    }
};

enum Retrieval { external, list, components, tree };

struct Found {
    uint32_t count = 77;
    std::vector<uint32_t> numPoints, holeFlag, points;
    std::vector<uint32_t*> starts;
    std::vector<nmbContourLinks> links;

    // Runs a contour finder, which leaves its marks in the image.
    Found(Image& image, Retrieval retrieval, uint32_t maxContours = 5000, uint32_t pointsSize = 100000,
          uint32_t handleStride = 0)
        : numPoints(maxContours), holeFlag(maxContours), points(pointsSize), starts(maxContours),
          links(maxContours)
    {
        nmbContourHandle* const handle = nmbFindContoursAllocate(handleStride ? handleStride : image.stride);
        uint8_t* const src = image.pixels.data();
        if (retrieval == external)
            nmbFindContoursExternalu8(src, image.width, image.height, image.stride, maxContours, &count,
                                      numPoints.data(), starts.data(), points.data(), pointsSize,
                                      links.data(), handle);
        else if (retrieval == list)
            nmbFindContoursListu8(src, image.width, image.height, image.stride, maxContours, &count,
                                  numPoints.data(), starts.data(), points.data(), pointsSize, handle);
        else
            (retrieval == tree ? nmbFindContoursTreeu8 : nmbFindContoursCcompu8)(
                src, image.width, image.height, image.stride, maxContours, &count, holeFlag.data(),
                numPoints.data(), starts.data(), points.data(), pointsSize, links.data(), handle);
        nmbFindContoursDelete(handle);
    }

    Points contour(uint32_t i) const { return {starts[i], starts[i] + 2 * numPoints[i]}; }
    std::vector<int> linksOf(uint32_t i) const
    {
        return {links[i].next, links[i].previous, links[i].firstChild, links[i].parent};
    }
};

const Rows square = {".....", ".xxx.", ".xxx.", ".xxx.", "....."};
const Rows rings = {"..........", ".xxxxxxx..", ".x.....x..", ".x.xxx.x..", ".x.x.x.x..", ".x.xxx.x..",
                    ".x.....x..", ".xxxxxxx..", "..........", "...xx.....", "...xx.....", ".........."};

TEST_P(Contours, AreFollowedCounterClockwise)
{
    for (const Retrieval retrieval : {external, list, components, tree}) {
        Image image(square);
        const Found found(image, retrieval);
        ASSERT_EQ(found.count, 1u);
        EXPECT_EQ(found.contour(0), (Points{1, 1, 1, 2, 1, 3, 2, 3, 3, 3, 3, 2, 3, 1, 2, 1}));
    }
    Image single({"x..x", ".x..", "...."});
    const Found point(single, list);
    EXPECT_EQ(point.count, 1u) << "the frame is cleared";
    EXPECT_EQ(point.contour(0), (Points{1, 1}));
    EXPECT_EQ(single.at(1, 1), 254);
    Image diagonal({"....", ".x..", "..x.", "...."});
    EXPECT_EQ(Found(diagonal, tree).contour(0), (Points{1, 1, 2, 2}));
    Image low({"xxx", "xxx"});
    EXPECT_EQ(Found(low, tree).count, 0u);
}

TEST_P(Contours, AreLinkedInAHierarchy)
{
    using Links = std::vector<int>;
    Image outside(rings), all(rings), two(rings), deep(rings);
    const Found outer(outside, external);
    ASSERT_EQ(outer.count, 2u);
    EXPECT_EQ(outer.linksOf(0), (Links{1, -1, -1, -1}));
    EXPECT_EQ(outer.linksOf(1), (Links{-1, 0, -1, -1}));

    const Found listed(all, list);
    ASSERT_EQ(listed.count, 5u);
    EXPECT_EQ(Points(listed.numPoints.begin(), listed.numPoints.begin() + 5), (Points{24, 20, 8, 4, 4}));
    EXPECT_EQ(listed.starts[1][0] + 10 * listed.starts[1][1], 21u);

    const Found pairs(two, components);
    ASSERT_EQ(pairs.count, 5u);
    EXPECT_EQ(Points(pairs.holeFlag.begin(), pairs.holeFlag.begin() + 5), (Points{0, 1, 0, 1, 0}));
    EXPECT_EQ(pairs.linksOf(0), (Links{2, -1, 1, -1}));
    EXPECT_EQ(pairs.linksOf(1), (Links{-1, -1, -1, 0}));
    EXPECT_EQ(pairs.linksOf(2), (Links{4, 0, 3, -1}));
    EXPECT_EQ(pairs.linksOf(4), (Links{-1, 2, -1, -1}));

    const Found nested(deep, tree);
    ASSERT_EQ(nested.count, 5u);
    EXPECT_EQ(nested.linksOf(0), (Links{4, -1, 1, -1}));
    EXPECT_EQ(nested.linksOf(1), (Links{-1, -1, 2, 0}));
    EXPECT_EQ(nested.linksOf(2), (Links{-1, -1, 3, 1}));
    EXPECT_EQ(nested.linksOf(3), (Links{-1, -1, -1, 2}));
    EXPECT_EQ(nested.linksOf(4), (Links{-1, 0, -1, -1}));
}

TEST_P(Contours, AreFoundSideBySide)
{
    Image image({"................", ".xxxxx.xx.x.xxx.", ".x...x.xx...x.x.", ".x.x.x......xxx.",
                 ".x...x.xxx......", ".xxxxx.x.x..x...", "................"});
    const Found found(image, external);
    ASSERT_EQ(found.count, 6u);
    const Points corners[] = {{1, 1, 16}, {7, 1, 4}, {10, 1, 1}, {12, 1, 8}, {7, 4, 6}, {12, 5, 1}};
    for (int i = 0; i < 6; ++i) {
        EXPECT_EQ((Points{found.starts[i][0], found.starts[i][1], found.numPoints[i]}), corners[i]);
        EXPECT_EQ(found.linksOf(i), (std::vector{i < 5 ? i + 1 : -1, i - 1, -1, -1}));
    }
}

// A pixel can hold the numbers of 126 contours; here are 288: squares of 3 x 3 pixels with a hole.
TEST_P(Contours, KeepTheirLinksInCrowdedImages)
{
    for (const Retrieval retrieval : {components, tree}) {
        Image image(50, 50);
        for (uint32_t i = 0; i < 144 * 9; ++i)
            if (i % 9 != 4)
                image.at(1 + i / 9 % 12 * 4 + i % 3, 1 + i / 108 * 4 + i / 3 % 3) = 1;
        const Found found(image, retrieval);
        ASSERT_EQ(found.count, 288u);
        uint32_t top = 0;
        for (int c = 0; c >= 0; c = found.links[c].next, ++top) {
            const int hole = found.links[c].firstChild;
            ASSERT_GE(hole, 0);
            EXPECT_EQ(found.linksOf(hole), (std::vector<int>{-1, -1, -1, c}));
            EXPECT_EQ(found.starts[hole][0], found.starts[c][0]);
            EXPECT_EQ(found.starts[hole][1], found.starts[c][1] + 1);
        }
        EXPECT_EQ(top, 144u);
    }
}

// The number of regions less that of holes is the image's Euler number, which also follows from counting the
// patterns of 2 x 2 pixels.
TEST_P(Contours, AreAsManyAsTheImageHasRegionsAndHoles)
{
    std::minstd_rand random(1);
    for (int round = 0; round < 400; ++round) {
        Image image(3 + random() % 40, 3 + random() % 40);
        const uint32_t density = 1 + random() % 9;
        for (uint8_t& pixel : image.pixels)
            pixel = random() % 10 < density;
        Image other = image;
        const Found found(image, tree);
        int euler = 0;
        for (uint32_t y = 0; y + 1 < image.height; ++y)
            for (uint32_t x = 0; x + 1 < image.width; ++x) {
                const bool a = image.at(x, y), b = image.at(x + 1, y), c = image.at(x, y + 1),
                           d = image.at(x + 1, y + 1);
                const int set = a + b + c + d;
                euler += set == 1 ? 1 : set == 3 ? -1 : set == 2 && a == d ? -2 : 0;
            }
        int difference = 0;
        for (uint32_t i = 0; i < found.count; ++i)
            difference += found.holeFlag[i] ? -1 : 1;
        ASSERT_EQ(difference * 4, euler);
        const Found listed(other, list);
        ASSERT_EQ(listed.count, found.count);
        ASSERT_EQ(listed.points, found.points);
        // Siblings are linked both ways, and a first sibling is its parent's first child.
        for (uint32_t i = 0; i < found.count; ++i) {
            const nmbContourLinks& links = found.links[i];
            if (links.previous >= 0)
                ASSERT_EQ(found.links[links.previous].next, int(i));
            else
                ASSERT_EQ(links.parent < 0 ? 0 : found.links[links.parent].firstChild, int(i));
        }
    }
}

TEST_P(Contours, EndWithTheFirstFullArray)
{
    Image image(rings);
    EXPECT_EQ(Found(image, list, 2).count, 2u);
    // The first three contours have 24, 20 and 8 points of two values each, so they end after 48, 88 and 104
    // values. The array must be larger by at least one.
    for (const uint32_t pointsSize : {1u, 2u, 4u, 49u, 88u, 89u, 90u, 106u}) {
        Image again(rings);
        const Found found(again, tree, 127, pointsSize);
        EXPECT_EQ(found.count, pointsSize < 49    ? 0u
                               : pointsSize < 89  ? 1u
                               : pointsSize < 105 ? 2u
                                                  : 3u)
            << pointsSize;
        EXPECT_EQ(found.links[0].previous, -1);
    }
    CapturedLog log("E nimbro_lib_log: src/cpu/nimbroContourC@");
    EXPECT_EQ(Found(image, tree, 126).count, 0u);
    EXPECT_EQ(Found(image, components, 126).count, 0u);
    EXPECT_EQ(log.take(), (Rows{"722: maxNumContours > 126 Assertion failed\n",
                                "539: maxNumContours > 126 Assertion failed\n"}));
}

TEST_P(Contours, DoNotDependOnTheHandlesStride)
{
    Image image(rings);
    EXPECT_EQ(Found(image, tree, 200, 1000, 100000).count, 5u);
}

// ---- drawing

std::vector<INMB_Edges> edgesOf(const Points& points)
{
    std::vector<INMB_Edges> edges(points.size() / 2 + 1);
    edges.resize(inmbRetrieveEdges(uint32_t(points.size() / 2), points.data(), edges.data()));
    return edges;
}

TEST(Drawing, LinesLeaveOutTheirEnd)
{
    struct Case {
        INMB_Points from, to;
        Rows rows;
    };
    for (const Case& c : std::vector<Case>{{{0, 0}, {3, 1}, {"xxx..", "....."}},
                                           {{0, 0}, {2, 2}, {"x....", ".x..."}},
                                           {{4, 1}, {1, 1}, {".....", "..xxx"}},
                                           {{2, 0}, {2, 0}, {"..x..", "....."}}}) {
        Image image(5, 2);
        inmbDrawLine(image.pixels.data(), 5, 2, image.stride, c.from, c.to, 0, 'x');
        EXPECT_EQ(image.rows(), c.rows);
    }
    // inmbDrawLineFix rounds the line's rows, 0, -1/3 and -2/3, down to 0, -1 and -1.
    Image image({"....", "...."});
    inmbDrawLineFix(&image.at(0, 1), 4, 2, image.stride, {0, 0}, {3, -1}, 0, 'x');
    EXPECT_EQ(image.rows(), (Rows{".xx.", "x..."}));
}

TEST(Drawing, PolygonsAreFilledBetweenTheirSides)
{
    const Points block = {1, 1, 1, 2, 1, 3, 2, 3, 3, 3, 3, 2, 3, 1, 2, 1};
    const Points diamond = {4, 2, 3, 3, 2, 4, 3, 5, 4, 6, 5, 5, 6, 4, 5, 3};
    struct Case {
        Points points;
        size_t edges;
        Rows rows;
    };
    for (const Case& c : std::vector<Case>{
             {block, 5, {".....", ".xxx.", ".xx..", ".xx..", "....."}},
             {diamond, 5, {".......", ".......", "....x..", "...xx..", "..xxxx.", "...xx..", "......."}},
             {{1, 1, 5, 1}, 1, {"......"}},
             {{}, 0, {"..."}}}) {
        std::vector<INMB_Edges> edges = edgesOf(c.points);
        EXPECT_EQ(edges.size(), c.edges);
        Image image(uint32_t(c.rows[0].size()), uint32_t(c.rows.size()));
        inmbFillEgdeBuffer(image.pixels.data(), image.width, image.height, image.stride, edges.data(),
                           uint32_t(edges.size()), 0, 'x');
        EXPECT_EQ(image.rows(), c.rows);
    }

    INMB_Edges_Fix edges[8];
    const uint32_t count = inmbRetrieveEdgesFix(8, block.data(), edges);
    Image image(5, 5);
    inmbFillEgdeBufferFix(image.pixels.data(), 5, 5, image.stride, edges, count, 0, 'x');
    EXPECT_EQ(image.rows(), (Rows{".....", ".xxx.", ".xx..", ".xx..", "....."}));
}

TEST(Drawing, SortsEdges)
{
    std::vector<INMB_Edges> edges;
    // On sorted edges a naive quicksort would recurse 20000 levels deep.
    for (int32_t i = 0; i < 20000; ++i)
        edges.push_back({i, -i, 0, 0, 0});
    inmbQuicksortEdges(edges.data(), 0, 19999, edgeCompareY);
    inmbQuicksortEdges(edges.data(), 0, 19999, edgeCompareY);
    EXPECT_EQ(edges[0].x0, 19999);
    EXPECT_EQ(inmbQuicksortPartitionEdges(edges.data(), 0, 19999, 5, edgeCompareX), 19994);
}

void draw(Image& image, const Found& found, const uint32_t* holeFlag, bool outline, uint32_t contours = 1)
{
    nmbDrawContouru8(image.pixels.data(), image.width, image.height, image.stride, contours, holeFlag,
                     found.numPoints.data(), found.starts.data(), uint32_t(found.points.size()),
                     found.points.data(), found.links.data(), 0, outline, 'x', 'o');
}

TEST_P(Contours, AreDrawnAsLinesOrFilled)
{
    Image block(square);
    const Found one(block, tree);
    Image image(5, 5);
    draw(image, one, nullptr, true, 0);
    Found unlinked = one;
    unlinked.links = std::vector<nmbContourLinks>(); // nmbFindContoursListu8 gives none
    draw(image, unlinked, nullptr, true);
    EXPECT_EQ(image.rows(), Rows(5, "....."));
    draw(image, one, nullptr, true);
    EXPECT_EQ(image.rows(), (Rows{".....", ".xxx.", ".x.x.", ".xxx.", "....."}));

    Image ring({".......", ".xxxxx.", ".x...x.", ".x...x.", ".x...x.", ".xxxxx.", "......."});
    const Found two(ring, tree);
    Image filled(7, 7), holes(7, 7), lines(7, 7);
    draw(filled, two, nullptr, false);
    draw(holes, two, two.holeFlag.data(), false);
    draw(lines, two, two.holeFlag.data(), true);
    EXPECT_EQ(filled.at(3, 3), 0);
    EXPECT_EQ(holes.at(3, 3), 'o');
    EXPECT_EQ(lines.at(3, 3), 'o');
    for (const auto& [x, y] : {std::pair(1, 1), {1, 3}, {1, 5}, {5, 3}})
        EXPECT_EQ(lines.at(x, y), 'x') << x << ", " << y;
}

TEST_P(Contours, AreDrawnInThreeColours)
{
    Image block(square);
    const Found found(block, tree);
    std::vector<uint8_t> packed(32 * 5), planes(3 * 8 * 5);
    nmbDrawContourInterleavedu8(packed.data(), 5, 5, 32, 1, nullptr, found.numPoints.data(),
                                found.starts.data(), 100, found.points.data(), found.links.data(), 0, 0, 1, 2,
                                3, 0, 0, 0);
    nmbDrawContourPlanaru8(planes.data(), 5, 5, 8, 1, nullptr, found.numPoints.data(), found.starts.data(),
                           100, found.points.data(), found.links.data(), 0, 0, 1, 2, 3, 0, 0, 0);
    const Rows expected = {".....", ".xxx.", ".xx..", ".xx..", "....."};
    for (uint32_t y = 0; y < 5; ++y)
        for (uint32_t x = 0; x < 5; ++x)
            for (uint32_t i = 0; i < 3; ++i) {
                const uint32_t value = expected[y][x] == 'x' ? i + 1 : 0;
                EXPECT_EQ(packed[32 * y + 3 * x + i], value);
                EXPECT_EQ(planes[(5 * i + y) * 8 + x], value);
            }
}

// Contours that no finder returns for this image: too large, or with links that form a loop.
TEST_P(Contours, ThatMakeNoSenseAreNotDrawn)
{
    Image big(rings);
    Found found(big, tree);
    Image image(6, 6);
    draw(image, found, found.holeFlag.data(), true);
    EXPECT_EQ(image.rows(), (Rows{"......", "......", "......", "...xxx", "...xox", "...xxx"}))
        << "only contours inside the image";
    Image three(square);
    const Found foundThree(three, tree);
    for (Image tooSmall : {Image(3, 4), Image(4, 3)}) { // the contour has points in column 3 and in row 3
        draw(tooSmall, foundThree, nullptr, true);
        EXPECT_EQ(tooSmall.rows(), Image(tooSmall.width, tooSmall.height).rows());
    }

    // An outermost contour isn't drawn if it and the contours inside it have more points than the buffer's
    // size. The large square has 56 with those inside it, the small one 4.
    for (const uint32_t pointsSize : {55u, 56u}) {
        Found all(big = Image(rings), tree);
        all.points.resize(pointsSize);
        Image drawn(10, 12);
        draw(drawn, all, nullptr, true);
        EXPECT_EQ(drawn.at(1, 1), pointsSize == 56 ? 'x' : 0);
        EXPECT_EQ(drawn.at(3, 9), 'x');
    }

    Image whole(10, 12);
    found.links[4].next = 0;
    draw(whole, found, nullptr, false);
    found.links[3].firstChild = 1;
    draw(whole, found, nullptr, false);
    EXPECT_EQ(whole.at(0, 0), 0);

    // A contour without a start is skipped with all contours inside it.
    found = Found(big = Image(rings), tree);
    found.starts[0] = nullptr;
    Image rest(10, 12);
    draw(rest, found, nullptr, true);
    EXPECT_EQ(rest.rows()[1], "..........");
    EXPECT_EQ(rest.rows()[9], "...xx.....");
}

TEST_P(Contours, MakeAMaskOfLargeRegions)
{
    struct Case {
        Rows image;
        uint32_t smallest;
        Rows mask;
    };
    for (const Case& c : std::vector<Case>{
             {{".........", ".........", "....x....", "...xxx...", "..xxxxx..", "...xxx...", "....x....",
               ".........", "........."},
              0,
              {".........", ".........", "....#....", "...##....", "..####...", "...##....", ".........",
               ".........", "........."}},
             {{"..........", ".xx.xxxxx.", ".xx.x...x.", "....x.x.x.", "....xxxxx.", ".........."},
              5,
              {"..........", "....#####.", "....####..", "....####..", "....####..", ".........."}},
             {{".....", ".xxx.", ".xxx.", ".xxx.", "....."},
              8,
              {".....", ".###.", ".##..", ".##..", "....."}},
             {{".....", ".xxx.", ".xxx.", ".xxx.", "....."}, 9, Rows(5, ".....")},
             {{"...", ".x.", "..."}, 2, {"...", "...", "..."}}}) {
        Image image(c.image);
        image.pixels.back() = 9;
        nmbSegmentFGMasku8(image.pixels.data(), image.width, image.height, image.stride, 0, c.smallest);
        EXPECT_EQ(image.pixels.back(), 0);
        for (uint8_t& pixel : image.pixels)
            pixel = pixel == 255 ? '#' : pixel;
        EXPECT_EQ(image.rows(), c.mask);
    }
    // Of 225 squares of 3 x 3 pixels, the first 126 remain. Filling leaves out the last pixel of their second
    // and third rows, so each has 7.
    Image squares(64, 64);
    for (uint32_t i = 0; i < 60 * 60; ++i)
        squares.at(2 + i % 60, 2 + i / 60) = i % 4 < 3 && i / 60 % 4 < 3;
    nmbSegmentFGMasku8(squares.pixels.data(), 64, 64, squares.stride, 0, 0);
    EXPECT_EQ(std::count(squares.pixels.begin(), squares.pixels.end(), 255), 126 * 7);
}

} // namespace
