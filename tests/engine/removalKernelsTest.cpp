#include "engine/removal/ircContext.h"
#include "tests/images.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>

using namespace TARU;

TEST(RemovalKernels, DrawThePublishedNumbers)
{
    Generator generator;
    for (const uint32_t expected : {3701687786u, 458299110u, 2500872618u})
        EXPECT_EQ(generator(), expected);
}

TEST(RemovalKernels, ChooseLevelsByTheHolesDepth)
{
    EXPECT_EQ(levelsFor(13.9f, 1000, 800), 1);
    EXPECT_EQ(levelsFor(14, 1000, 800), 2);
    EXPECT_EQ(levelsFor(40, 1000, 800), 3);
    EXPECT_EQ(levelsFor(40, 100, 100), 2);

    const auto effort = [](int32_t levels) {
        std::string text;
        for (int32_t level = levels - 1; level >= 0; --level) {
            const Effort e = effortFor(level, levels);
            text += std::to_string(e.iterations) + "x" + std::to_string(e.passes) + " ";
        }
        return text;
    };
    EXPECT_EQ(effort(1), "20x4 ");
    EXPECT_EQ(effort(2), "20x4 5x4 ");
    EXPECT_EQ(effort(3), "20x4 10x4 2x4 ");
    EXPECT_EQ(effort(6), "30x4 10x4 4x4 1x4 1x2 1x2 ");
}

TEST(RemovalKernels, MeasureDistancesExactly)
{
    const int width = 20, height = 30;
    for (const int least : {1, 40, 250, 256}) { // pixels below "least" are marked; 256: all
        const Image<uint8_t> values = noise<uint8_t>(width, height);
        const Image<uint8_t> marks(width, height, [&](int x, int y) { return values.at(x, y) < least; });
        const std::vector<float> found = squaredDistances(marks.data(), width, {0, width - 1, 0, height - 1});
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                float nearest = 1e20f;
                for (int v = 0; v < height; ++v)
                    for (int u = 0; u < width; ++u)
                        if (!marks.at(u, v))
                            nearest = std::min(nearest, float((x - u) * (x - u) + (y - v) * (y - v)));
                ASSERT_EQ(found[y * width + x], nearest);
            }
    }
}

// A small level with a hole in its middle.
struct SmallLevel : Level {
    static constexpr int32_t size = 40;
    std::vector<float> weightMap = std::vector<float>(size * size, 1), distanceMap = weightMap;
    std::vector<uint8_t> movedMap = std::vector<uint8_t>(size * size), awakeMap = movedMap;

    // colourAt(x, y) returns the value of all channels.
    template <class Colour>
    explicit SmallLevel(Colour colourAt) : Level{.width = size, .height = size, .imageSize = size}
    {
        pixels = allocateBlock<Pixel>(size * size + 1);
        state = allocateBlock<uint8_t>(size * size);
        match = std::make_unique<Match[]>(size * size);
        weights = weightMap.data();
        distance = distanceMap.data();
        moved = movedMap.data();
        awake = awakeMap.data();
        target = {14, 25, 14, 25};
        for (int32_t y = 0; y < size; ++y)
            for (int32_t x = 0; x < size; ++x) {
                const uint8_t colour = uint8_t(colourAt(x, y));
                pixels[at(x, y)] = {{colour, colour, colour}, 1};
                state[at(x, y)] = x / 4 == 4 && y / 4 == 4 ? hole : known;
            }
        ircFindSources(*this);
    }
};

// Level::awake is 0 for pixels whose stored distance to their match is outdated, as colours have changed.
// This distance must be computed again before other matches are compared with it.
TEST(RemovalKernels, CompareMatchesByTheColoursOfNow)
{
    const Image<uint8_t> values = noise<uint8_t>(SmallLevel::size, SmallLevel::size);
    SmallLevel level([&](int32_t x, int32_t y) { return values.at(x, y); });
    Generator generator;
    ASSERT_TRUE(ircInitNnf(level, generator));
    std::fill(level.awakeMap.begin(), level.awakeMap.end(), 0);
    std::fill(level.movedMap.begin(), level.movedMap.end(), 1);
    ircUpdateNnf(level, generator, level.target.y0, level.target.y1, 1, nullptr);
    for (int32_t y = level.target.y0; y <= level.target.y1; ++y)
        for (int32_t x = level.target.x0; x <= level.target.x1; ++x)
            if (const size_t at = level.at(x, y); !level.pixels[at].isSource)
                ASSERT_EQ(level.distance[at], ircPatchDistance(level, x, y, level.match[at]))
                    << x << ", " << y;
}

// The search as it is described, which compares each place with the best match by the exact distance.
std::vector<Match> searchPlainly(const Level& level, Generator random)
{
    const Area &target = level.target, &area = level.search;
    std::vector<Match> matches(level.match.get(), level.match.get() + level.width * level.height);
    for (int32_t y = target.y0; y <= target.y1; ++y)
        for (int32_t x = target.x0; x <= target.x1; ++x) {
            if (level.pixels[level.at(x, y)].isSource)
                continue;
            Match& best = matches[level.at(x, y)];
            float least = ircPatchDistance(level, x, y, best);
            if (least == 0)
                continue;
            const auto offer = [&](int32_t column, int32_t row) {
                if (!area.contains(column, row) || !level.pixels[level.at(column, row)].isSource)
                    return false;
                const Match place = {int16_t(column), int16_t(row)};
                if (const float distance = ircPatchDistance(level, x, y, place); distance < least)
                    best = place, least = distance;
                return true;
            };
            if (x != target.x0)
                offer(matches[level.at(x - 1, y)].x + 1, matches[level.at(x - 1, y)].y);
            if (y != target.y0)
                offer(matches[level.at(x, y - 1)].x, matches[level.at(x, y - 1)].y + 1);
            for (int32_t radius = level.imageSize; radius > 0; radius /= 2) {
                const auto draw = [&](int32_t centre, int32_t from, int32_t to) {
                    from = std::max(from, centre - radius), to = std::min(to, centre + radius);
                    return std::min(from + int32_t(float(random()) * 0x1p-32f * float(to - from + 1)), to);
                };
                const Match centre = best;
                for (int attempt = 0; attempt < 10; ++attempt) {
                    const int32_t column = draw(centre.x, area.x0, area.x1);
                    if (offer(column, draw(centre.y, area.y0, area.y1)))
                        break;
                }
            }
        }
    return matches;
}

TEST(RemovalKernels, FindTheMatchesOfAPlainSearch)
{
    const Image<uint8_t> values = noise<uint8_t>(SmallLevel::size, SmallLevel::size);
    const struct {
        int colours, brightest;
        float falling; // the weights of a column, in those of the one before
    } cases[] = {{2, 255, 1}, {8, 7, 0.67f}, {256, 255, 1}, {256, 255, 0.67f}, {256, 255, 0.05f}};
    for (const auto& given : cases) {
        SmallLevel level([&](int32_t x, int32_t y) {
            return values.at(x, y) % given.colours * given.brightest / (given.colours - 1);
        });
        for (int32_t i = 0; i < level.width * level.height; ++i) {
            level.weights[i] = std::pow(given.falling, float(i % level.width));
            level.pixels[i].isSource &= i % 7 < 2; // so that ten attempts may fail
        }
        Generator generator;
        ASSERT_TRUE(ircInitNnf(level, generator));
        std::fill(level.awakeMap.begin(), level.awakeMap.end(), 1);
        std::fill(level.movedMap.begin(), level.movedMap.end(), 0);
        ircRefreshDistances(level, level.target.y0, level.target.y1);
        const std::vector<Match> expected = searchPlainly(level, generator);
        ircUpdateNnf(level, generator, level.target.y0, level.target.y1, 0, nullptr);
        for (int32_t y = level.target.y0; y <= level.target.y1; ++y)
            for (int32_t x = level.target.x0; x <= level.target.x1; ++x) {
                const Match found = level.match[level.at(x, y)], plain = expected[level.at(x, y)];
                ASSERT_TRUE(found.x == plain.x && found.y == plain.y)
                    << given.colours << ", " << given.falling << ": " << x << ", " << y;
            }
    }
}

// Every match lies one pixel above, for most pixels in the hole. Strips vote in parallel, so a vote must
// neither change the colours that others read nor depend on theirs.
TEST(RemovalKernels, VoteOnTheColoursThatWereThereBefore)
{
    const Image<uint8_t> values = noise<uint8_t>(SmallLevel::size, SmallLevel::size);
    SmallLevel level([&](int32_t x, int32_t y) { return values.at(x, y); });
    const Area& target = level.target;
    for (int32_t y = target.y0; y <= target.y1; ++y)
        for (int32_t x = target.x0; x <= target.x1; ++x)
            level.match[level.at(x, y)] = {int16_t(x), int16_t(y - 1)};
    std::vector<Pixel> result(size_t(target.columns()) * target.rows());
    ircSmoothVote(level, target.y0, target.y1, result.data());
    auto pixel = result.begin();
    for (int32_t y = target.y0; y <= target.y1; ++y)
        for (int32_t x = target.x0; x <= target.x1; ++x, ++pixel) {
            const size_t at = level.at(x, y);
            ASSERT_EQ(pixel->colour[0], values.at(x, y - (level.state[at] == hole))) << x << ", " << y;
            ASSERT_EQ(level.pixels[at].colour[0], values.at(x, y)) << x << ", " << y;
        }
}
