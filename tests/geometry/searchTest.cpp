#include "geometry/kdTree.h"
#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <random>
#include <vector>

namespace {

using Search = BothVariants;
IN_BOTH_VARIANTS(Search);

using Patch = std::array<uint8_t, 289>;
using Descriptor = std::array<int8_t, 36>;

template <class Pixel>
Patch patchOf(Pixel pixel)
{
    Patch patch;
    for (int y = 0; y < 17; ++y)
        for (int x = 0; x < 17; ++x)
            patch[size_t(17 * y + x)] = static_cast<uint8_t>(pixel(x, y));
    return patch;
}

TEST_P(Search, DescriptorsOfEdges)
{
    Descriptor descriptor = {7};
    int32_t norm = 7;
    const auto describe = [&](const Patch& patch) {
        return nmbDescriptor17x17u8To36s8(patch.data(), descriptor.data(), &norm);
    };
    EXPECT_EQ(describe(patchOf([](int, int) { return 9; })), -1);
    EXPECT_EQ(describe(patchOf([](int x, int y) { return (x + y) % 2 * 255; })), -1);
    EXPECT_EQ(descriptor[0], 7);
    EXPECT_EQ(norm, 7);

    EXPECT_EQ(describe(patchOf([](int x, int) { return 10 * x; })), 0);
    for (size_t i = 0; i < 36; ++i)
        EXPECT_EQ(descriptor[i], i % 2 ? 0 : 127);
    EXPECT_EQ(norm, 290322);
    EXPECT_EQ(describe(patchOf([](int, int y) { return y < 8 ? 0 : 255; })), 0);
    for (size_t i = 0; i < 36; ++i)
        EXPECT_EQ(descriptor[i], i % 2 && i / 12 == 1 ? 127 : 0);
    EXPECT_EQ(norm, 96774);
}

// Rows and columns swap places, and with them cells and directions.
TEST_P(Search, DescriptorOfATransposedPatch)
{
    std::minstd_rand random;
    const Patch patch = patchOf([&](int, int) { return random() >> 8; });
    const Patch transposed = patchOf([&](int x, int y) { return patch[size_t(17 * x + y)]; });
    Descriptor a, b;
    int32_t norm;
    ASSERT_EQ(nmbDescriptor17x17u8To36s8(patch.data(), a.data(), &norm), 0);
    ASSERT_EQ(nmbDescriptor17x17u8To36s8(transposed.data(), b.data(), &norm), 0);
    for (size_t row = 0; row < 3; ++row)
        for (size_t column = 0; column < 3; ++column)
            for (size_t i = 0; i < 4; ++i)
                EXPECT_EQ(a[12 * row + 4 * column + i], b[12 * column + 4 * row + (i ^ 1)]);
}

TEST_P(Search, MeansOfASample)
{
    std::vector<float> descriptors(36 * 200);
    for (size_t i = 0; i < descriptors.size(); ++i)
        descriptors[i] = float(i / 36);
    std::vector<uint32_t> indices(200);
    std::iota(indices.rbegin(), indices.rend(), 0u);
    float means[36], deviations[36];
    EXPECT_EQ(nmbDescriptorSampledMeanAndVar36f32(descriptors.data(), 10, 199, indices.data(), means,
                                                  deviations, 1),
              0);
    EXPECT_FLOAT_EQ(means[35], 139); // 101 of them, from 189 down
    EXPECT_NEAR(deviations[0], 101 * 100 * 102 / 12, 1);
    nmbDescriptorSampledMeanAndVar36f32(descriptors.data(), 3, 3, indices.data(), means, deviations, 0);
    EXPECT_EQ(means[0], 196);
    EXPECT_EQ(deviations[0], 0);
}

struct Vectors {
    std::vector<int8_t> elements;
    std::vector<float> inverseLengths;

    Vectors(size_t n, double share, unsigned seed = 1)
    {
        std::minstd_rand random(seed);
        for (size_t i = 0; i < n; ++i) {
            int squares = 0;
            for (int d = 0; d < 36; ++d) {
                const bool isSet = random() < share * double(random.max());
                const int value = isSet ? int(random() >> 8) % 127 + 1 : 0;
                elements.push_back(int8_t(value));
                squares += value * value;
            }
            inverseLengths.push_back(squares ? 1 / std::sqrt(float(squares)) : 1);
        }
    }

    float distance(size_t i, const Vectors& query) const
    {
        float result;
        const int8_t* const vector = query.elements.data();
        nmbSumOfSquaredDiffs36xNs8(&elements[36 * i], inverseLengths[i], &vector, query.inverseLengths.data(),
                                   1, &result);
        return result;
    }
};

// Sparse vectors make deep trees.
TEST_P(Search, TreeFindsAllNeighbours)
{
    constexpr uint32_t n = 1000;
    const Vectors vectors(n, 0.05), query(1, 0.3, 5);
    nmbKDTree36s8f32* tree;
    ASSERT_EQ(nmbKDTreeCreate36s8f32(vectors.elements.data(), vectors.inverseLengths.data(), n, &tree), 0);
    std::vector<std::pair<float, uint32_t>> expected;
    for (uint32_t i = 0; i < n; ++i)
        expected.emplace_back(vectors.distance(i, query), i);
    std::sort(expected.begin(), expected.end());

    std::vector<uint32_t> found(n + 1);
    std::vector<float> distances(n + 1);
    uint32_t count = 0;
    const auto search = [&](int32_t most, float maxDistance, int32_t checks) {
        ASSERT_EQ(nmbKDTreeQuery36s8f32(tree, query.elements.data(), query.inverseLengths[0], most,
                                        maxDistance, checks, 0, &count, found.data(), distances.data()),
                  0);
    };
    for (int i = 0; i < 2; ++i) {
        search(n + 1, 9, 0);
        ASSERT_EQ(count, n);
        for (uint32_t k = 0; k < n; ++k)
            ASSERT_EQ(std::pair(distances[k], found[k]), expected[k]);
        EXPECT_EQ(KDTrees36s8f32_buildIndex(tree->tree, tree->dataset), 0); // in the same memory
    }
    search(n + 1, expected[20].first, 0);
    EXPECT_LE(count, 20u);
    search(5, 9, 0); // as soon as there are 5
    EXPECT_EQ(count, 5u);
    search(0, 9, 100);
    EXPECT_EQ(count, 0u);
    EXPECT_EQ(nmbKDTreeQuery36s8f32(tree, query.elements.data(), NAN, 1, 9, 1, 0, &count, found.data(),
                                    distances.data()),
              -1);
    EXPECT_EQ(nmbKDTreeDestroy36s8f32(tree), 0);
}

TEST_P(Search, TreeOfOneOrNoVectorOrEqualOnes)
{
    const Vectors vectors(1, 1);
    std::vector<int8_t> equal;
    for (int i = 0; i < 300; ++i)
        equal.insert(equal.end(), vectors.elements.begin(), vectors.elements.end());
    const std::vector<float> lengths(300, vectors.inverseLengths[0]);
    for (const int32_t n : {0, 1, 300}) {
        nmbKDTree36s8f32* tree;
        uint32_t count = 7, found[300];
        float distances[300];
        ASSERT_EQ(nmbKDTreeCreate36s8f32(equal.data(), lengths.data(), n, &tree), 0);
        ASSERT_EQ(
            nmbKDTreeQuery36s8f32(tree, equal.data(), lengths[0], 300, 1, 1000, 0, &count, found, distances),
            0);
        EXPECT_EQ(count, uint32_t(n));
        for (uint32_t i = 0; i < count; ++i)
            EXPECT_EQ(found[i], i);
        nmbKDTreeDestroy36s8f32(tree);
    }
}

TEST_P(Search, KMeansTreeFollowsTheBestCentre)
{
    // Two nodes with 10 and 5 centres; centre c looks along dimension c.
    std::vector<int8_t> centers(2 * 10 * 36);
    std::vector<uint32_t> scales(20, 1u << 31), children(20);
    const uint8_t numChildren[] = {10, 5};
    for (size_t i = 0; i < 20; ++i) {
        centers[36 * i + i % 10] = 100;
        children[i] = uint32_t(i) | 1u << 31;
    }
    children[9] = 1;
    int8_t key[36] = {};
    const auto search = [&] {
        return nmbKMeansTreeSearch36x10s8(centers.data(), scales.data(), children.data(), numChildren, 2,
                                          key);
    };
    EXPECT_EQ(search(), 0u);
    key[6] = 1;
    EXPECT_EQ(search(), 6u);
    key[9] = 2;
    EXPECT_EQ(search(), 10u); // none of the second node looks along 6 or 9, and the first one wins
    key[4] = 1;
    EXPECT_EQ(search(), 14u);
    scales[6] = UINT32_MAX;
    scales[9] = 1;
    EXPECT_EQ(search(), 6u);
}

struct Database {
    std::vector<int8_t> descriptors;
    std::vector<uint32_t> inverseLengths, originals;
    std::vector<uint16_t> targets;

    explicit Database(const Vectors& vectors)
        : descriptors(vectors.elements), originals(vectors.inverseLengths.size())
    {
        for (const float length : vectors.inverseLengths)
            inverseLengths.push_back(uint32_t(std::min(double(length) * 274877906944.0, 4294967295.0)));
        std::iota(originals.begin(), originals.end(), 0u);
        targets.resize(originals.size());
    }

    int32_t prepare(std::vector<uint32_t> ranges)
    {
        return nmbLinearSearchPrepare8x36s8(ranges.data(), uint32_t(ranges.size() / 2), descriptors.data(),
                                            inverseLengths.data(), targets.data(), originals.data(),
                                            uint32_t(targets.size()));
    }
};

TEST(LinearSearch, PrepareSortsRangesByTarget)
{
    constexpr uint32_t n = 200000;
    const Vectors vectors(n, 0.5);
    // One target for all, a few, as many as there are, and an order that is the worst for a plain quicksort.
    for (const auto& [factor, targets] : {std::pair(1u, 1u), {40503u, 7u}, {40503u, 65536u}, {1u, 1000u}}) {
        Database database(vectors);
        for (uint32_t i = 0; i < n; ++i)
            database.targets[i] = uint16_t(i * factor % targets);
        const std::vector<uint16_t> before = database.targets;
        ASSERT_EQ(database.prepare({10, n - 20, 3, 0}), 0);
        EXPECT_TRUE(std::is_sorted(database.targets.begin() + 10, database.targets.end() - 10));
        std::vector<bool> isMet(n);
        for (uint32_t i = 0; i < n; ++i) {
            const uint32_t original = database.originals[i];
            ASSERT_FALSE(isMet[original]);
            isMet[original] = true;
            ASSERT_EQ(database.targets[i], before[original]);
            ASSERT_TRUE(std::equal(&database.descriptors[36 * i], &database.descriptors[36 * i] + 36,
                                   &vectors.elements[36 * original]));
        }
        EXPECT_EQ(database.originals[9], 9u);
    }
    Database database(vectors);
    EXPECT_EQ(database.prepare({1, UINT32_MAX}), -1);
    EXPECT_EQ(database.prepare({n + 1, 0}), -1);
    EXPECT_EQ(database.prepare({0, n}), 0);
}

TEST_P(Search, LinearSearchListsTheNearest8)
{
    constexpr uint32_t n = 60;
    const Vectors vectors(n, 0.6), queries(2, 0.6, 9);
    Database database(vectors);
    const Database sources(queries);
    for (uint32_t i = 0; i < n; ++i)
        database.targets[i] = uint16_t(i / 10);
    const uint32_t ranges[] = {0, 0, 10, 50}, rangeOf[] = {1, 1};
    const uint16_t ignored[] = {9, 2};
    std::vector<uint32_t> entries(20), from(20), distances(20);
    uint32_t count = 0;
    const auto search = [&](uint32_t most) {
        nmbLinearSearch8x36s8(ranges, 2, database.descriptors.data(), database.inverseLengths.data(),
                              database.targets.data(), n, sources.descriptors.data(),
                              sources.inverseLengths.data(), rangeOf, 2, ignored, 2, UINT32_MAX,
                              entries.data(), from.data(), distances.data(), most, &count);
    };
    search(20);
    ASSERT_EQ(count, 16u);
    for (uint32_t s = 0; s < 2; ++s) {
        std::vector<std::pair<double, uint32_t>> expected;
        for (uint32_t i = 10; i < n; ++i) {
            double dot = 0;
            for (size_t d = 0; d < 36; ++d)
                dot += vectors.elements[36 * i + d] * queries.elements[36 * s + d];
            if (i / 10 != 2)
                expected.emplace_back(2 - 2 * dot * vectors.inverseLengths[i] * queries.inverseLengths[s], i);
        }
        std::sort(expected.begin(), expected.end());
        for (uint32_t i = 0; i < 8; ++i) {
            EXPECT_EQ(entries[8 * s + i], expected[i].second);
            EXPECT_EQ(from[8 * s + i], s);
            EXPECT_NEAR(distances[8 * s + i] / 2147483648.0, expected[i].first, 1e-5);
        }
    }
    search(11);
    EXPECT_EQ(count, 11u);
    search(0);
    EXPECT_EQ(count, 0u);
}

TEST(SearchChecks, LogTheirCondition)
{
    CapturedLog log("E nimbro_lib_log: Assertion failed @nmb");
    nmbLinearSearch8x36s8(0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0);
    EXPECT_EQ(log.take(),
              (std::vector<std::string>{
                  "LinearSearch8x36s8: dbLUT && descDB && descDBInvLenQ38 && descDBTargetId && srcDesc && "
                  "srcDescInvLenQ38 && srcDescIdx && (numTargetsToIgnore==0 || targetsToIgnore) && "
                  "correspondenceDBIdx && correspondencSrcDescIdx && correspondenceDistanceQ31 && "
                  "numCorrespondences\n"}));
}

} // namespace
