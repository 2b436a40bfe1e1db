/*
 * Compares flood fill, region segmentation and growth from seeds with results that are known
 * beforehand. The fills run on random images against a slow reference fill, and on small drawn
 * images whose size and extent can be counted by hand. The segmentation tests go through two
 * helpers, which fill the label table with 99 before the call, so that a label that was never
 * written shows up in the comparison. One test changes the library's global function tables and
 * has to put them back before another test runs.
 */
#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"

#include <algorithm>
#include <random>

namespace {

using Regions = BothVariants;
IN_BOTH_VARIANTS(Regions);

using Bytes = std::vector<uint8_t>;
using Labels = std::vector<uint32_t>;

// An nmbConnectedComponent that can be compared.
struct Component {
    // One comparison of this type covers the size, the mean and the bounding box of a region at
    // once.
    uint32_t count, mean, left, top, width, height;

    // Not explicit, and it names the source fields one by one, so the result doesn't depend on the
    // order of the fields in the library's struct.
    Component(const nmbConnectedComponent& c)
        : Component(c.pixelCount, c.meanValue, c.rectLeft, c.rectTop, c.rectWidth, c.rectHeight)
    {
    }
    Component(uint32_t count, uint32_t mean, uint32_t left, uint32_t top, uint32_t width, uint32_t height)
        : count(count), mean(mean), left(left), top(top), width(width), height(height)
    {
    }
    bool operator==(const Component&) const = default;
};

// A slow flood fill, pixel by pixel: returns 1 for the seed's region, else 0.
Bytes fillSlowly(const Bytes& image, uint32_t width, uint32_t seed, bool corners)
{
    // Serves both as the result and as the record of pixels already visited.
    Bytes filled(image.size());
    std::vector<uint32_t> waiting = {seed};
    // A pixel is marked when it is pushed, not when it is popped, so each one enters the stack at
    // most once and the loop ends.
    filled[seed] = 1;
    while (!waiting.empty()) {
        // Signed, because the neighbours computed from it may have negative coordinates.
        const int at = int(waiting.back());
        waiting.pop_back();
        // Walks the 3 x 3 neighbourhood: i = 0 is (-1, -1), i = 5 is (1, 0), i = 8 is (1, 1). The
        // pixel itself, i = 4, drops out because it is already filled.
        for (int i = 0; i < 9; ++i) {
            // The column is computed apart from the index, because the index alone would run on
            // into the next row: with width 5, the right neighbour of pixel 4 is index 5, a valid
            // pixel, but x = 5 rejects it.
            const int dx = i % 3 - 1, dy = i / 3 - 1, x = at % int(width) + dx,
                      next = at + dy * int(width) + dx;
            // The range checks have to come before image[next] and filled[next] are read.
            if ((!corners && dx && dy) || x < 0 || x >= int(width) || next < 0 || next >= int(image.size()) ||
                image[next] != image[seed] || filled[next])
                continue;
            filled[next] = 1;
            waiting.push_back(uint32_t(next));
        }
    }
    return filled;
}

// Odd rounds fill across corners, even rounds only across edges. Both library fills must agree
// with fillSlowly() pixel by pixel.
TEST_P(Regions, FloodReachesAllThatIsConnected)
{
    // A fixed seed gives the same images in every run, so a failing round can be repeated.
    std::minstd_rand random(1);
    for (int round = 0; round < 1500; ++round) {
        // Sizes run from 1 to 40, which includes images of a single row, column or pixel.
        const uint32_t width = 1 + random() % 40, height = 1 + random() % 40, size = width * height;
        const bool corners = round % 2;
        Bytes image(size);
        // At these densities, regions consist of the most runs of pixels.
        const uint32_t density = corners ? 45 : 62;
        for (uint8_t& pixel : image)
            pixel = random() % 100 < density ? 3 : 4;
        // The seed may fall on a 3 or on a 4, so the region can belong to the rarer value too.
        const uint32_t seed = random() % size, x = seed % width, y = seed / width;
        const Bytes expected = fillSlowly(image, width, seed, corners);

        // 3 and 4 also occur in the image, 200 doesn't, and 0 equals what the simple fill writes
        // outside the region. With 0 the whole mask is zero, and only the component still tells
        // whether the region was found.
        for (const uint8_t value : {0, 3, 4, 200}) {
            // 9 is neither a pixel nor a fill value, so an output pixel that was left out is
            // noticed. The line buffer gets 48 bytes for each pixel of the longer side.
            Bytes mask(size, 9), copy(size, 9), lineBuffer(48 * std::max(width, height));
            nmbConnectedComponent simple, merged;
            const uint8_t connectivity = corners ? 8 : 4;
            nmbFloodfillSimpleu8(image.data(), width, height, 0, mask.data(), 0, x, y, value, &simple,
                                 connectivity, lineBuffer.data());
            ASSERT_EQ(nmbFloodfillMergedu8(image.data(), width, height, 0, copy.data(), 0, x, y, value,
                                           &merged, connectivity),
                      NIMBRO_RESULT_OK);
            for (uint32_t i = 0; i < size; ++i) {
                // The two functions differ outside the region: the simple one writes 0 there, the
                // merged one the source pixel.
                ASSERT_EQ(mask[i], expected[i] ? value : 0);
                ASSERT_EQ(copy[i], expected[i] ? value : image[i]);
            }
            EXPECT_EQ(simple.pixelCount, uint32_t(std::count(expected.begin(), expected.end(), 1)));
            // All pixels of a region are equal, so the mean is the seed's own value and not the
            // fill value.
            EXPECT_EQ(simple.meanValue, image[seed]);
            // Here the bounding boxes are only compared with each other; FloodReportsItsExtent
            // checks them against known numbers.
            EXPECT_EQ(Component(simple), Component(merged));
        }
    }
}

// Squares with smaller squares on their corners, and so on: more runs of pixels wait to be filled than fit
// into the line buffer.
TEST_P(Regions, FloodGoesOnAfterItsListWasFull)
{
    constexpr int size = 64;
    Bytes image(size * size);
    // A lambda can't name itself, so it receives itself as its first argument. Each call draws a
    // level bar through (x, y) with an upright at either end, like an H, and then repeats itself
    // at half the reach on the four tips.
    const auto draw = [&](auto draw, int x, int y, int reach) -> void {
        if (reach < 2)
            return;
        for (int i = -reach; i <= reach; ++i)
            image[y * size + x + i] = image[(y + i) * size + x - reach] = image[(y + i) * size + x + reach] =
                1;
        for (const int cornerX : {x - reach, x + reach})
            for (const int cornerY : {y - reach, y + reach})
                draw(draw, cornerX, cornerY, reach / 2);
    };
    // The reach goes 16, 8, 4, 2 and stops at 1. The figure extends 16 + 8 + 4 + 2 = 30 pixels
    // from the centre, from 1 to 61, and so stays inside the 64 x 64 image.
    draw(draw, 31, 31, 16);
    Bytes filled(image.size()), lineBuffer(48 * size);
    nmbConnectedComponent component;
    nmbFloodfillSimpleu8(image.data(), size, size, 0, filled.data(), 0, 31, 31, 1, &component, 4,
                         lineBuffer.data());
    // An H of reach r has 6r + 1 pixels and shares its centre with the tip it sits on: 97 + 4 * 48
    // + 16 * 24 + 64 * 12 = 1441.
    EXPECT_EQ(component.pixelCount, 1441u);
    // The fill value 1 is also the colour of the figure, so a complete fill reproduces the image.
    EXPECT_EQ(filled, image);
}

// Five of the 5s are joined by edges. The sixth, at the bottom left, touches them only at a
// corner.
TEST_P(Regions, FloodReportsItsExtent)
{
    // clang-format off
    const Bytes image = {0, 5, 0, 5,
                         0, 5, 5, 5,
                         5, 0, 0, 0};
    // clang-format on
    Bytes dst(12), lineBuffer(48 * 4);
    nmbConnectedComponent component;
    // Across edges, the fill from (3, 0) covers columns 1 to 3 of rows 0 and 1.
    nmbFloodfillSimpleu8(image.data(), 4, 3, 0, dst.data(), 0, 3, 0, 1, &component, 4, lineBuffer.data());
    EXPECT_EQ(Component(component), Component(5, 5, 1, 0, 3, 2));
    // With 8 neighbours the fill from (0, 2) crosses the corner to (1, 1) and takes in all six
    // pixels, so the box is the whole image.
    nmbFloodfillSimpleu8(image.data(), 4, 3, 0, dst.data(), 0, 0, 2, 1, &component, 8, lineBuffer.data());
    EXPECT_EQ(Component(component), Component(6, 5, 0, 0, 4, 3));

    // A seed outside the image.
    nmbFloodfillSimpleu8(image.data(), 4, 3, 0, dst.data(), 0, 4, 0, 1, &component, 8, lineBuffer.data());
    EXPECT_EQ(Component(component), Component(0, 0, 0, 0, 0, 0));
    // dst still held the previous fill, so this shows that the call cleared it.
    EXPECT_EQ(dst, Bytes(12));
    EXPECT_EQ(nmbFloodfillMergedu8(image.data(), 4, 3, 0, dst.data(), 0, 0, 3, 1, &component, 8),
              NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(nmbFloodfillMergedu8(image.data(), 4, 3, 0, dst.data(), 0, 0, 2, 1, nullptr, 4),
              NIMBRO_RESULT_FAIL);
    // Pixel 8 is the seed (0, 2). It holds the fill value even though the null component made the
    // call report a failure.
    EXPECT_EQ(dst[8], 1);
}

// Segments an image whose rows have no gaps and returns the labels without the padding of their
// rows. The height follows from the image size, which must be a multiple of width * channels.
Labels segment(const Bytes& image, uint32_t width, uint32_t channels, int32_t threshold,
               uint32_t minRegionSize)
{
    // The stride is in bytes and leaves room for two more labels at the end of each row.
    const uint32_t height = uint32_t(image.size()) / width / channels, stride = 4 * width + 8;
    Labels labels(height * stride / 4, 99);
    // The work buffer takes the size of the label table plus 13 bytes per pixel for three
    // channels, or 11 for one.
    Bytes work(stride * height + (channels == 3 ? 13 : 11) * width * height);
    EXPECT_EQ(nmbImageSegmentationRegionGrow(image.data(), width, height, 0, channels, threshold,
                                             minRegionSize, labels.data(), stride, work.data()),
              NIMBRO_RESULT_OK);
    Labels packed;
    // With width 4 a row has 6 labels: indices 0 to 3 are pixels, 4 and 5 are padding, which the
    // library sets to 0.
    for (uint32_t i = 0; i < labels.size(); ++i)
        if (i % (stride / 4) < width)
            packed.push_back(labels[i]);
        else
            EXPECT_EQ(labels[i], 0u) << "between the rows";
    return packed;
}

TEST(Segmentation, JoinsSimilarPixels)
{
    EXPECT_EQ(segment(Bytes(12, 7), 4, 1, 1, 0), Labels(12, 1));
    Labels all(12);
    for (uint32_t i = 0; i < 12; ++i)
        all[i] = i + 1;
    // A difference has to be below the threshold, so with 0 not even equal pixels join.
    EXPECT_EQ(segment(Bytes(12, 7), 4, 1, 0, 0), all);
    // One channel is compared by its absolute difference: 3 is below 4, but not below 3.
    EXPECT_EQ(segment({10, 13}, 2, 1, 4, 0), (Labels{1, 1}));
    EXPECT_EQ(segment({10, 13}, 2, 1, 3, 0), (Labels{1, 2}));
    // Three channels are compared by their squared distance: 3 * 3 = 9 is below 10, but not below
    // 9.
    EXPECT_EQ(segment({1, 1, 1, 4, 1, 1}, 2, 3, 10, 0), (Labels{1, 1}));
    EXPECT_EQ(segment({1, 1, 1, 4, 1, 1}, 2, 3, 9, 0), (Labels{1, 2}));
    // 50 and 99 aren't similar, but join: flags share their memory, and "region 1 is small" overwrites the
    // second pixel's flag "similar to the pixel below".
    EXPECT_EQ(segment({0, 50, 20, 99}, 2, 1, 1, 2), (Labels{1, 2, 3, 2}));
    EXPECT_EQ(segment({0, 50, 20, 99}, 2, 1, 1, 0), (Labels{1, 2, 3, 4}));
}

TEST(Segmentation, MergesSmallRegionsIntoTheNearest)
{
    // A dark and a bright half, and a spot in the dark one.
    Bytes image(20 * 10);
    for (uint32_t i = 0; i < image.size(); ++i)
        image[i] = i % 20 < 10 ? 20 : 200;
    image[5 * 20 + 5] = 90;
    Labels halves(image.size());
    for (uint32_t i = 0; i < image.size(); ++i)
        halves[i] = i % 20 < 10 ? 1 : 2;
    // The spot is a single pixel, fewer than the minimum of 4, and is absorbed by the dark half
    // around it.
    EXPECT_EQ(segment(image, 20, 1, 5, 4), halves);
    Bytes colours;
    for (const uint8_t pixel : image)
        colours.insert(colours.end(), {pixel, 0, pixel});
    // With a minimum of 0 the spot stays a region. It gets label 3 because both halves already
    // begin in the first row.
    EXPECT_EQ(segment(colours, 20, 3, 5, 0)[5 * 20 + 5], 3u);

    // The channel count here is 2, where segment() is used with 1 or 3, and the call reports a
    // failure.
    EXPECT_EQ(
        nmbImageSegmentationRegionGrow(image.data(), 20, 10, 0, 2, 5, 4, halves.data(), 0, image.data()),
        NIMBRO_RESULT_FAIL);
}

// Regions that need several passes to merge.
TEST(Segmentation, MergesStepByStep)
{
    Bytes grey, colours;
    for (int i = 0; i < 48; ++i) {
        const int x = i % 8, y = i / 8;
        // Grey values are multiples of 8, so at threshold 6 only equal neighbours join directly;
        // larger regions come from merging small ones.
        grey.push_back(uint8_t((4 * x * x + 2 * x * y + 2 * y * y) % 17 * 8));
        for (int c = 0; c < 3; ++c)
            colours.push_back(uint8_t((x * x + y * y + c * x) % 7 * 8));
    }
    // clang-format off
    EXPECT_EQ(segment(grey, 8, 1, 6, 3), (Labels{1,  2,  3,  4, 3, 3, 3, 5,
                                                 2,  2,  3,  4, 3, 3, 3, 5,
                                                 2,  3,  3,  4, 3, 3, 3, 6,
                                                 7,  3,  3,  3, 3, 3, 3, 8,
                                                 9,  3,  3,  3, 3, 3, 3, 3,
                                                 10, 11, 12, 3, 3, 3, 3, 13}));
    // The channels are multiples of 8 too, so squared distances are multiples of 64: up to 6 * 64
    // = 384 joins, 448 doesn't.
    EXPECT_EQ(segment(colours, 8, 3, 400, 3), (Labels{1, 2, 2, 2, 2, 3, 4, 3,
                                                      1, 2, 2, 2, 3, 3, 3, 3,
                                                      2, 2, 2, 2, 2, 2, 2, 2,
                                                      2, 2, 2, 2, 2, 2, 2, 2,
                                                      2, 2, 2, 2, 2, 2, 2, 2,
                                                      5, 6, 2, 2, 2, 2, 2, 2}));
    // clang-format on
}

// The seeds are a flat list of x, y pairs, hence half their number is passed on.
Labels growSeeds(const std::vector<int16_t>& image, uint32_t width, uint32_t channels, uint32_t threshold,
                 const Labels& seeds, uint32_t fixedRange)
{
    const uint32_t height = uint32_t(image.size()) / width / channels;
    Labels labels(width * height, 99);
    EXPECT_EQ(nmbImageSegmentationSeedRegionGrows16(image.data(), width, height, 0, channels, threshold,
                                                    seeds.data(), uint32_t(seeds.size() / 2), fixedRange,
                                                    labels.data(), 0),
              NIMBRO_RESULT_OK);
    return labels;
}

TEST(Segmentation, GrowsFromSeeds)
{
    const std::vector<int16_t> ramp = {0, 10, 20, 30, 40, 50, 60, 70, 80}, flat(25);
    // Without the fixed range a pixel is compared with its neighbour in the region; steps of 10
    // stay below 15 all along the ramp.
    EXPECT_EQ(growSeeds(ramp, 9, 1, 15, {5, 0}, 0), Labels(9, 1));
    // With the fixed range pixels are compared with the seed's value 50, so only 40, 50 and 60
    // belong to it.
    EXPECT_EQ(growSeeds(ramp, 9, 1, 15, {5, 0}, 1), (Labels{0, 0, 0, 0, 1, 1, 1, 0, 0}));
    EXPECT_EQ(growSeeds(ramp, 9, 1, 15, {9, 0, 4000000000, 7}, 1), Labels(9)) << "outside";
    // Threshold 0 joins nothing, yet the 3 x 3 pixels around each seed get labels of their own:
    // four of them lie inside the image at the corner, nine around (3, 3).
    EXPECT_EQ(growSeeds(flat, 5, 1, 0, {0, 0, 3, 3}, 0),
              (Labels{1, 2, 0, 0, 0, 3, 4, 0, 0, 0, 0, 0, 5, 6, 7, 0, 0, 8, 9, 10, 0, 0, 11, 12, 13}));
    // The pixels around the first seed lie in the way of the second one's region, which goes round them.
    std::vector<int16_t> spot(9 * 4);
    spot[9 * 3 + 6] = 50;
    // clang-format off
    EXPECT_EQ(growSeeds(spot, 9, 1, 15, {6, 3, 0, 0}, 1),
              (Labels{6, 6, 6, 6, 6, 6, 6, 6, 6,
                      6, 6, 6, 6, 6, 6, 6, 6, 6,
                      6, 6, 6, 6, 6, 1, 2, 3, 6,
                      6, 6, 6, 6, 6, 4, 2, 5, 6}));
    // clang-format on
    // The squared distance of the two colours is 2^32 + 9266, which wraps to 9266.
    const std::vector<int16_t> far = {-23000, -23000, 0, 23341, 23341, 0};
    EXPECT_EQ(growSeeds(far, 2, 3, 10000, {0, 0}, 0), (Labels{1, 1}));
    // The wrapped distance is what counts against the threshold: 9266 is below 10000, but not
    // below 9266.
    EXPECT_EQ(growSeeds(far, 2, 3, 9266, {0, 0}, 0), (Labels{1, 2}));
}

TEST(Segmentation, RunsOnThePortableVariantWhereTheDspDoesNot)
{
    constexpr uint32_t id = 288;
    nmbFunction* const entries = nmbFuncTable + NIMBRO_IMPLS * id;
    // With its vector entry emptied, the function can't fall back on that variant. The old entry
    // is kept to be put back below.
    const nmbFunction vector = std::exchange(entries[NIMBRO_IMPL_VECTOR], nullptr);
    nmbImplTable[id] = NIMBRO_IMPL_DSP;
    EXPECT_EQ(segment(Bytes(12, 7), 4, 1, 1, 0), Labels(12, 1));
    // The tables are global, so they must be restored on every path. The checks in segment() are
    // EXPECTs, which don't leave the test early.
    nmbImplTable[id] = NIMBRO_IMPL_C;
    entries[NIMBRO_IMPL_VECTOR] = vector;
}

TEST(RegionsLog, NamesTheConditionThatFailed)
{
    CapturedLog log("E nimbro_lib_log: Assertion failed @");
    uint8_t image[64] = {};
    nmbFloodfillSimpleu8(nullptr, 0, 0, 0, nullptr, 0, 0, 0, 0, nullptr, 0, nullptr);
    nmbFloodfillSimpleu8(image, 8, 4, 0, image, 7, 0, 0, 1, nullptr, 0, image); // rows of dst would overlap
    // Both calls log the same text, because it quotes the whole condition and not the part that
    // failed.
    const std::string text =
        "nmbFloodfillSimpleu8: src && dst && srcWidth && srcHeight && (srcStride >= srcWidth) "
        "&& dstStride && lineBuffer\n";
    EXPECT_EQ(log.take(), (std::vector<std::string>{text, text}));
}

} // namespace
