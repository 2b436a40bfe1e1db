#include "features/mser.h"

#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"
#include "tests/images.h"

#include <algorithm>
#include <cerrno>
#include <cmath>
#include <numeric>
#include <random>

namespace {

using Bytes = std::vector<uint8_t>;

// The portable variant runs on one thread, the vector variant on several.
using Mser = BothVariants;
IN_BOTH_VARIANTS(Mser);

struct Settings {
    uint32_t width = 80, height = 70, delta = 1, minSize = 10, maxSize = 5000;
    float maxVariation = 1, minDiversity = 0.1f;
};

class Handle {
public:
    explicit Handle(const Settings& with = {}, bool eight = false)
    {
        made = (eight ? nmbMserNN8Init : nmbMserInit)(with.width, with.height, with.delta, with.minSize,
                                                      with.maxSize, with.maxVariation, with.minDiversity,
                                                      &handle_);
    }
    ~Handle()
    {
        if (handle_)
            nmbMserRelease(handle_);
    }
    Handle(const Handle&) = delete;
    operator nmbMserHandle*() const { return handle_; }

    uint32_t made;

private:
    nmbMserHandle* handle_ = nullptr;
};

struct Region {
    std::vector<uint16_t> points, box;
    uint32_t variation, nodeId, nodeCounter;
    int polarity;
    bool operator==(const Region&) const = default;
};

struct Found {
    uint32_t result;
    alignas(8) uint32_t count; // so that the alignment never keeps a call from the DSP
    std::vector<Region> regions;
    bool operator==(const Found&) const = default;
};

Found find(const Handle& handle, const Bytes& image, uint32_t width, uint32_t height, uint32_t most = 500,
           bool eight = false, uint32_t room = 200000)
{
    std::vector<uint16_t> boxes(4 * most), points(2 * room);
    std::vector<uint32_t> sizes(most), variation(most), ids(most), counters(most);
    std::vector<int8_t> polarity(most);
    Found found = {0, 99, {}};
    found.result = (eight ? nmbMserExtNN8u8 : nmbMserExtu8_v2)(
        handle, image.data(), width, height, 0, most, &found.count, boxes.data(), sizes.data(), room,
        points.data(), variation.data(), polarity.data(), ids.data(), counters.data());
    const uint16_t* point = points.data();
    for (uint32_t i = 0; i < found.count && i < most; ++i) {
        found.regions.push_back({{point, point + 2 * sizes[i]},
                                 {&boxes[4 * i], &boxes[4 * i] + 4},
                                 variation[i],
                                 ids[i],
                                 counters[i],
                                 polarity[i]});
        point += 2 * sizes[i];
    }
    return found;
}

// Smooth hills and valleys with a little noise, in which regions lie within others.
Bytes landscape(uint32_t width, uint32_t height, unsigned seed)
{
    std::minstd_rand random(seed);
    const double a = random() % 100 * 0.01, b = random() % 100 * 0.01;
    Bytes image;
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x)
            image.push_back(uint8_t(128 +
                                    60 * std::sin((0.1 + 0.1 * a) * x + 3 * b) * std::cos(0.21 * y + a) +
                                    40 * std::sin(0.05 * x * b + 0.3 * y) + random() % 4));
    return image;
}

// Squares within squares, each a little darker, with sides of 20, 24, 25, 26 and 40 pixels. That of 26 is
// stable: it has grown least in comparison with the square two grey levels darker.
TEST_P(Mser, FindsTheStableSquare)
{
    constexpr uint32_t width = 80, height = 70;
    Bytes image(width * height, 200);
    const uint32_t sides[] = {40, 26, 25, 24, 20};
    for (uint32_t i = 0; i < 5; ++i)
        for (uint32_t y = 1; y <= sides[i]; ++y)
            std::fill_n(&image[y * width + 1], sides[i], uint8_t(104 - i));
    for (const bool eight : {false, true}) {
        const Found found = find(Handle({}, eight), image, width, height, 500, eight);
        EXPECT_EQ(found.result, 1u);
        ASSERT_EQ(found.count, 1u);
        const Region& region = found.regions[0];
        EXPECT_EQ(region.points.size(), 2 * 676u);
        EXPECT_EQ(region.box, (std::vector<uint16_t>{1, 26, 26, 1}));
        // The variation is that of the next grey level, whose square of 40 x 40 pixels is compared with that
        // of 25 x 25: 10000 * (1600 - 625) / 625 = 15600, less 1 by rounding.
        EXPECT_EQ(region.variation, 15599u);
        EXPECT_EQ(region.polarity, 1);
        EXPECT_EQ(region.nodeId, 6u); // numbers go on after the components of the other polarity
        EXPECT_EQ(region.nodeCounter, 7u);
    }
}

// Two pictures and three settings whose regions depend on every rule: the limits, the grey levels that are
// compared, and the merging of components.
constexpr Settings sharp = {51, 20, 3, 1, 720, 2, 0.5}, soft = {51, 13, 1, 0, 252, 0.25, 0.25},
                   crowded = {51, 13, 1, 5, 50, 1, 0.1f};

Bytes sharpPicture(bool inverted = false)
{
    return Image<uint8_t>(sharp.width, sharp.height,
                          [=](int x, int y) { return (x * 7 % 19 ^ y * 20 % 33) ^ (inverted ? 255 : 0); })
        .pixels;
}

int signedSize(const Region& region)
{
    return region.polarity * int(region.points.size() / 2);
}

Bytes softPicture()
{
    return Image<uint8_t>(soft.width, soft.height, [](int x, int y) { return x * 12 % 21 + y * 5 % 40; })
        .pixels;
}

TEST_P(Mser, ExactRegions)
{
    struct Exact {
        int signedSize;
        uint32_t variation, nodeId;
        bool operator==(const Exact&) const = default;
    };
    const auto regionsOf = [](const Settings& settings, const Bytes& image) {
        std::vector<Exact> regions;
        for (const Region& region : find(Handle(settings), image, settings.width, settings.height).regions)
            regions.push_back({signedSize(region), region.variation, region.nodeId});
        return regions;
    };
    EXPECT_EQ(regionsOf(sharp, sharpPicture()),
              (std::vector<Exact>{
                  {-10, 17500, 0}, {-9, 22500, 144}, {-9, 22500, 190}, {9, 22500, 329}, {9, 22500, 400}}));
    EXPECT_EQ(regionsOf(soft, softPicture()),
              (std::vector<Exact>{{-96, 69333, 4}, {-154, 1428, 3}, {154, 1428, 62}, {168, 869, 91}}));
}

// The polarity with more regions loses some. When each polarity alone would fill the list, both get half of
// it.
TEST_P(Mser, ListsAreTrimmed)
{
    const struct {
        const Settings& settings;
        Bytes image;
        uint32_t most, result;
        std::vector<int> signedSizes;
    } cases[] = {{sharp, sharpPicture(), 1, 0, {}},
                 {sharp, sharpPicture(), 2, 0, {-10, 9}},
                 {sharp, sharpPicture(), 3, 0, {-10, 9, 9}},
                 {sharp, sharpPicture(true), 3, 0, {-9, -9, 10}},
                 {soft, softPicture(), 3, 0, {-96, 154, 168}},
                 {crowded, softPicture(), 5, 0, {9, 9, 9, 9, 9}},
                 {crowded, softPicture(), 6, 1, {9, 9, 9, 9, 9, 9}}};
    for (const auto& at : cases) {
        const Found found =
            find(Handle(at.settings), at.image, at.settings.width, at.settings.height, at.most);
        std::vector<int> signedSizes;
        for (const Region& region : found.regions)
            signedSizes.push_back(signedSize(region));
        EXPECT_EQ(signedSizes, at.signedSizes) << "room for " << at.most;
        EXPECT_EQ(found.result, at.result) << "room for " << at.most;
    }
}

TEST_P(Mser, DarkRegionsAreBrightOnesOfTheInvertedImage)
{
    for (const uint32_t width : {51u, 64u, 77u, 96u})
        for (const bool eight : {false, true}) {
            const Handle handle({.width = width, .delta = 3, .maxVariation = 2}, eight);
            Bytes image = landscape(width, 70, width);
            const Found found = find(handle, image, width, 70, 500, eight);
            for (uint8_t& pixel : image)
                pixel = uint8_t(~pixel);
            const Found inverted = find(handle, image, width, 70, 500, eight);
            ASSERT_EQ(found.result, 1u);
            ASSERT_GT(found.count, 2u);
            ASSERT_EQ(found.count, inverted.count);
            const auto dark = [](const Region& region) { return region.polarity > 0; };
            const size_t bright = size_t(std::find_if(found.regions.begin(), found.regions.end(), dark) -
                                         found.regions.begin());
            for (size_t i = 0; i < found.count; ++i) {
                const Region &one = found.regions[i],
                             &other = inverted.regions[(i + found.count - bright) % found.count];
                ASSERT_EQ(one.points, other.points) << i;
                ASSERT_EQ(one.variation, other.variation);
                ASSERT_EQ(one.polarity, -other.polarity);
            }
        }
}

TEST(MserVariants, Agree)
{
    for (const uint32_t width : {51u, 63u, 64u, 65u, 100u})
        for (const bool eight : {false, true}) {
            const Bytes image = landscape(width, 70, width + 1);
            const Handle handle({.width = width, .delta = 2, .maxVariation = 3}, eight);
            nmbSetOperationMode(nmbModePortable);
            const Found portable = find(handle, image, width, 70, 900, eight);
            nmbSetOperationMode(nmbModeVector);
            EXPECT_EQ(find(handle, image, width, 70, 900, eight), portable) << width;
            nmbSetOperationMode(nmbModePortable);
            EXPECT_GT(portable.count, 2u);
        }
}

// Before the search for regions, both variants write the same mask (the grey value and the direction flags of
// each pixel) and the same tops of the stacks of pixels.
TEST(MserVariants, PrepareTheSame)
{
    std::minstd_rand random(5);
    for (const uint32_t width : {51u, 66u, 81u}) {
        Bytes image(width * 9);
        std::generate(image.begin(), image.end(), [&] { return uint8_t(random() >> 8 & 0x83); });
        const auto compare = [&](auto record, bool eight, nmbMserMask* portable, nmbMserMask* vector,
                                 nmb::features::MserFlood nmbMserHandle::*side) {
            using Record = decltype(record);
            const Handle one({.width = width, .height = 9, .maxSize = 99}, eight),
                other({.width = width, .height = 9, .maxSize = 99}, eight);
            for (nmbMserHandle* handle : {+one, +other}) {
                handle->src = image.data();
                handle->srcStride = width;
            }
            portable(one);
            vector(other);
            const auto recordAt = [&](nmbMserHandle* handle, uint32_t x, uint32_t y) {
                return static_cast<Record*>((handle->*side).mask)[y * handle->nStride + x];
            };
            for (uint32_t y = 0; y < 9; ++y)
                for (uint32_t x = 0; x < width; ++x) {
                    ASSERT_EQ(recordAt(one, x, y).nGrey, recordAt(other, x, y).nGrey);
                    ASSERT_EQ(recordAt(one, x, y).nDirFlags, recordAt(other, x, y).nDirFlags);
                }
            EXPECT_TRUE(std::equal((one->*side).tops, (one->*side).tops + 256, (other->*side).tops));
        };
        compare(nmb::features::MserMaskRecord(), false, MSER_PreProcessPlusC, MSER_PreProcessPlusV,
                &nmbMserHandle::plus);
        compare(nmb::features::MserMaskRecord(), false, MSER_PreProcessMinusC, MSER_PreProcessMinusV,
                &nmbMserHandle::minus);
        compare(nmb::features::MserMaskRecordNN8(), true, MSER_NN8_PreProcessPlusC, MSER_NN8_PreProcessPlusV,
                &nmbMserHandle::plus);
        compare(nmb::features::MserMaskRecordNN8(), true, MSER_NN8_PreProcessMinusC,
                MSER_NN8_PreProcessMinusV, &nmbMserHandle::minus);
    }
}

TEST_P(Mser, AllFormsGiveTheSameRegions)
{
    constexpr uint32_t width = 96, height = 80, most = 500, room = 200000;
    const Bytes image = landscape(width, height, 3);
    const Handle handle({.width = width, .height = height, .delta = 2, .maxVariation = 3});
    const Found expected = find(handle, image, width, height);
    ASSERT_GT(expected.count, 5u);

    uint32_t count = 0, countPlus = 0;
    std::vector<uint32_t> sizes(most), variation(most), ids(most), counters(most), points(2 * room);
    std::vector<int32_t> polarity(most);
    nmbMserExtu8(handle, image.data(), width, height, 0, most, &count, sizes.data(), points.data(), room,
                 variation.data(), polarity.data(), ids.data(), counters.data());
    ASSERT_EQ(count, expected.count);
    const uint32_t* point = points.data();
    for (uint32_t i = 0; i < count; ++i) {
        const Region& region = expected.regions[i];
        ASSERT_EQ(2 * sizes[i], region.points.size());
        ASSERT_TRUE(std::equal(region.points.begin(), region.points.end(), point));
        point += 2 * sizes[i];
        ASSERT_EQ(polarity[i], region.polarity);
        ASSERT_EQ(ids[i], region.nodeId);
    }
    nmbMseru8(handle, image.data(), width, height, 0, most, &count, sizes.data(), room, points.data());
    EXPECT_EQ(count, expected.count);

    // nmbMserExtu8_v3, which stores the points of a region and of those within it only once
    const uint32_t size = 4 * width * height;
    std::vector<uint16_t> path(size), boxes(4 * most);
    std::vector<uint32_t> begins(most);
    std::vector<int8_t> signs(most);
    const auto findPaths = [&](uint32_t pathSize) {
        return nmbMserExtu8_v3(handle, image.data(), width, height, 0, most, &count, boxes.data(),
                               begins.data(), sizes.data(), pathSize, path.data(), variation.data(),
                               signs.data(), ids.data(), counters.data());
    };
    EXPECT_EQ(findPaths(size - 1), 0u);
    ASSERT_EQ(findPaths(size), 1u);
    ASSERT_EQ(count, expected.count);
    for (uint32_t i = 0; i < count; ++i) {
        const Region& region = expected.regions[i];
        ASSERT_TRUE(std::equal(region.points.begin(), region.points.end(), &path[begins[i]])) << i;
        ASSERT_TRUE(std::equal(region.box.begin(), region.box.end(), &boxes[4 * i]));
        ASSERT_EQ(counters[i], region.nodeCounter);
    }

    // nmbMserSplitExtu8, with separate arrays for bright and dark regions
    std::vector<uint16_t> minus(2 * room), plus(2 * room), boxesPlus(4 * most);
    std::vector<uint32_t> sizesPlus(most), variationPlus(most), idsPlus(most), countersPlus(most);
    const auto split = [&](uint32_t pointsRoom) {
        return nmbMserSplitExtu8(handle, image.data(), width, height, 0, pointsRoom, minus.data(),
                                 plus.data(), most, &count, sizes.data(), boxes.data(), variation.data(),
                                 ids.data(), counters.data(), &countPlus, sizesPlus.data(), boxesPlus.data(),
                                 variationPlus.data(), idsPlus.data(), countersPlus.data());
    };
    ASSERT_EQ(split(room), 1u);
    ASSERT_EQ(count + countPlus, expected.count);
    const uint16_t* next = plus.data();
    for (uint32_t i = 0; i < countPlus; ++i) {
        const Region& region = expected.regions[count + i];
        ASSERT_TRUE(std::equal(region.points.begin(), region.points.end(), next));
        next += region.points.size();
        ASSERT_EQ(idsPlus[i], region.nodeId);
        ASSERT_EQ(variationPlus[i], region.variation);
    }
    EXPECT_EQ(split(20), 0u);
    EXPECT_EQ(count + countPlus, 0u);
}

// A result of 1 means that no region is missing.
TEST_P(Mser, FullListsAreNoSuccess)
{
    constexpr uint32_t width = 96, height = 80;
    const Bytes image = landscape(width, height, 3);
    const Handle handle({.width = width, .height = height, .delta = 2, .maxVariation = 3});
    EXPECT_EQ(find(handle, image, width, height, 1).result, 0u);
    const Found all = find(handle, image, width, height); // the handle's lists grow
    ASSERT_EQ(all.result, 1u);
    EXPECT_EQ(find(handle, image, width, height, all.count).result, 1u);
    for (uint32_t most = 1; most < all.count; most = 2 * most + 1) {
        const Found some = find(handle, image, width, height, most);
        EXPECT_EQ(some.result, 0u) << most;
        ASSERT_LE(some.count, most);
        for (const Region& region : some.regions)
            EXPECT_TRUE(std::any_of(all.regions.begin(), all.regions.end(), [&](const Region& whole) {
                return whole.points == region.points && whole.box == region.box;
            }));
    }
    uint32_t numPoints = 0;
    for (const Region& region : all.regions)
        numPoints += uint32_t(region.points.size() / 2);
    EXPECT_EQ(find(handle, image, width, height, 500, false, numPoints), all);
    EXPECT_EQ(find(handle, image, width, height, 500, false, numPoints - 1), (Found{0, 0, {}}));
}

TEST_P(Mser, RefusesHandlesOfOtherKinds)
{
    const Bytes image(80 * 70);
    const Handle four, eight({}, true);
    EXPECT_EQ(find(eight, image, 80, 70, 9).result, 0u);
    EXPECT_EQ(find(four, image, 80, 70, 9, true).result, 0u);
    uint32_t foreign[100] = {}, count = 99, sizes[9];
    uint16_t boxes[36], points[9];
    nmbMserHandle* const other = reinterpret_cast<nmbMserHandle*>(foreign);
    EXPECT_EQ(nmbMseru8_v2(other, image.data(), 80, 70, 0, 9, &count, boxes, sizes, 4, points), 0u);
    EXPECT_EQ(count, 99u);
    nmbMserRelease(other);
    EXPECT_EQ(find(four, image, 79, 70, 9).result, 0u) << "another size";
}

TEST(MserHandles, AreMadeForSoundSettings)
{
    const float notANumber = std::nanf("");
    const Settings good[] = {{.width = 51, .height = 6, .maxSize = 100},
                             {.width = 65536 + 51, .height = 6, .maxSize = 100},
                             {.minDiversity = -1}};
    const Settings bad[] = {{.width = 50},
                            {.height = 5},
                            {.width = 8161},
                            {.delta = 0},
                            {.delta = 256},
                            {.maxSize = 1},
                            {.maxSize = 11},
                            {.minSize = 78 * 68},
                            {.maxVariation = 0},
                            {.maxVariation = notANumber},
                            {.minDiversity = 256},
                            {.minDiversity = notANumber},
                            {.width = 0, .height = 0}};
    for (const Settings& settings : good)
        EXPECT_EQ(Handle(settings).made, 1u);
    for (const Settings& settings : bad)
        EXPECT_EQ(Handle(settings).made, 0u);
    EXPECT_EQ(nmbMserInit(80, 70, 1, 10, 500, 1, 1, nullptr), 0u);
}

// A handle may outlive the pool of temporary buffers.
TEST(MserHandles, KeepNoTemporaryBuffer)
{
    const Handle handle;
    nmbMemInit();
    EXPECT_EQ(find(handle, landscape(80, 70, 1), 80, 70).result, 1u);
    nmbMemDeInit();
}

// Another library may implement the detector but not the handles: it must not get ours.
TEST(MserHandles, StayWithThisLibrary)
{
    constexpr uint32_t id = 314;
    nmbSetOperationMode(nmbModePortable);
    const Handle handle;
    const Bytes image = landscape(80, 70, 1);
    const Found expected = find(handle, image, 80, 70);
    nmbFunction& remote = nmbFuncTable[NIMBRO_IMPLS * id + NIMBRO_IMPL_DSP];
    const nmbFunction before = remote;
    remote = [] { ADD_FAILURE() << "a handle that isn't its own"; };
    nmbImplTable[id] = NIMBRO_IMPL_DSP;
    EXPECT_EQ(find(handle, image, 80, 70), expected);
    remote = before;
    nmbImplTable[id] = NIMBRO_IMPL_C;
}

// Where no more threads can be started, the work is done without them.
TEST(MserThreads, MayBeMissing)
{
    constexpr uint32_t width = 200, height = 150;
    const Bytes image = landscape(width, height, 3);
    const Handle handle({.width = width, .height = height, .delta = 2, .maxSize = 20000, .maxVariation = 3});
    const Found expected = find(handle, image, width, height, 5000, false, 2000000);
    EXPECT_EQ(expected.result, 1u);

    nmbSetOperationMode(nmbModeVector);
    static int left;
    const auto start = nmb::features::startThread;
    static auto system = start;
    nmb::features::startThread = [](pthread_t* thread, void* (*run)(void*), void* argument) {
        return left-- > 0 ? system(thread, run, argument) : EAGAIN;
    };
    for (const int threads : {0, 1, 3, 8}) {
        left = threads;
        EXPECT_EQ(find(handle, image, width, height, 5000, false, 2000000), expected) << threads;
    }
    nmb::features::startThread = start;
    nmbSetOperationMode(nmbModePortable);
}

} // namespace
