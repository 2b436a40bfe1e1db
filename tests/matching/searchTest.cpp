#include "matching/kdTree.h"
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

// An irregular pattern, whose result depends on every weight and on rounding.
TEST_P(Search, DescriptorOfAPattern)
{
    Descriptor descriptor;
    int32_t norm;
    const Patch patch = patchOf([](int x, int y) { return (x * x + 3 * x * y + 2 * y * y * y) % 23; });
    ASSERT_EQ(nmbDescriptor17x17u8To36s8(patch.data(), descriptor.data(), &norm), 0);
    EXPECT_EQ(norm, 297810);
    EXPECT_EQ(descriptor, (Descriptor{-23, -11, 126, 115, 55,  6,   126, 126, -37, 6,  126, 126,
                                      -59, -8,  126, 126, -24, -76, 126, 126, 12,  21, 126, 126,
                                      -10, 14,  126, 126, 36,  31,  126, 126, -11, -2, 112, 125}));
}

// Transposing the patch transposes the descriptor's 3 x 3 cells, and exchanges the sums of gradients in x
// with those in y.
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
    // Only the first 101 descriptors are used, indices[10] to indices[110]. Their elements are 189 to 89.
    EXPECT_FLOAT_EQ(means[35], 139);
    EXPECT_NEAR(deviations[0], 101 * 100 * 102 / 12, 1);
    nmbDescriptorSampledMeanAndVar36f32(descriptors.data(), 3, 3, indices.data(), means, deviations, 0);
    EXPECT_EQ(means[0], 196);
    EXPECT_EQ(deviations[0], 0);
}

// Random vectors of 36 elements, of which a share is above 0 and the others are 0.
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

// The vectors are sparse (few elements above 0), which makes the tree deep.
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
        EXPECT_EQ(KDTrees36s8f32_buildIndex(tree->tree, tree->dataset), 0); // a tree can be rebuilt
    }
    search(n + 1, expected[20].first, 0);
    EXPECT_LE(count, 20u);
    search(5, 9, 0); // at most 5 neighbours
    EXPECT_EQ(count, 5u);
    search(0, 9, 100);
    EXPECT_EQ(count, 0u);
    EXPECT_EQ(nmbKDTreeQuery36s8f32(tree, query.elements.data(), NAN, 1, 9, 1, 0, &count, found.data(),
                                    distances.data()),
              -1);
    EXPECT_EQ(nmbKDTreeDestroy36s8f32(tree), 0);
}

class Tree {
public:
    explicit Tree(const Vectors& vectors) : vectors_(vectors)
    {
        randValue(1); // the tree's splits depend on the random generator's state
        nmbKDTreeCreate36s8f32(vectors.elements.data(), vectors.inverseLengths.data(),
                               int32_t(vectors.inverseLengths.size()), &tree_);
    }
    ~Tree() { nmbKDTreeDestroy36s8f32(tree_); }
    Tree(const Tree&) = delete;

    std::vector<uint32_t> find(const int8_t* query, float inverseLength, int32_t most, int32_t checks)
    {
        std::vector<uint32_t> found(static_cast<size_t>(most));
        std::vector<float> distances(found.size());
        uint32_t count = 0;
        nmbKDTreeQuery36s8f32(tree_, query, inverseLength, most, 9, checks, 0, &count, found.data(),
                              distances.data());
        found.resize(count);
        return found;
    }

    // Queries the first n vectors with random changes up to "disturbance", and returns how many are found.
    int recall(size_t n, int disturbance, int32_t checks)
    {
        std::minstd_rand random(7);
        int recalled = 0;
        for (size_t i = 0; i < n; ++i) {
            std::array<int8_t, 36> query;
            int squares = 0;
            for (size_t d = 0; d < 36; ++d) {
                const int change = int(random() >> 8) % (2 * disturbance + 1) - disturbance;
                query[d] = int8_t(std::clamp(vectors_.elements[36 * i + d] + change, -128, 127));
                squares += query[d] * query[d];
            }
            const auto found = find(query.data(), 1 / std::sqrt(float(squares)), 1, checks);
            recalled += found == std::vector{uint32_t(i)};
        }
        return recalled;
    }

private:
    const Vectors& vectors_;
    nmbKDTree36s8f32* tree_ = nullptr;
};

// A search that may compare only a few vectors finds the nearest one only if it takes the nearest branches
// first.
TEST_P(Search, TreeFindsNeighboursSoon)
{
    const Vectors vectors(1000, 1);
    Tree tree(vectors);
    EXPECT_EQ(tree.recall(1000, 0, 1), 1000);
    EXPECT_EQ(tree.recall(100, 20, 200), 100);
    EXPECT_LT(tree.recall(100, 20, 1), 100) << "compared more than one vector";

    Vectors uneven(5000, 1);
    for (size_t i = 0; i < uneven.elements.size(); ++i)
        uneven.elements[i] = int8_t(uneven.elements[i] / int(i % 36 / 4 + 1));
    for (size_t i = 0; i < 5000; ++i)
        uneven.inverseLengths[i] =
            1 / std::sqrt(float(std::inner_product(&uneven.elements[36 * i], &uneven.elements[36 * i] + 36,
                                                   &uneven.elements[36 * i], 0)));
    EXPECT_GE(Tree(uneven).recall(300, 8, 30), 290);
}

// Vectors that one query has compared are marked; the next query must not skip them.
TEST_P(Search, TreeForgetsItsQueries)
{
    const Vectors vectors(200, 1);
    Tree tree(vectors);
    for (size_t i = 0; i < 100; ++i)
        tree.find(&vectors.elements[36 * i], vectors.inverseLengths[i], 1, 1);
    EXPECT_EQ(tree.find(vectors.elements.data(), vectors.inverseLengths[0], 201, 0).size(), 200u);
}

// A distance of NaN in the list of neighbours must not keep a nearer neighbour from the beginning of the
// list.
TEST_P(Search, NeighboursAreComparedOneByOne)
{
    constexpr int8_t positions[][2] = {{80, 60}, {1, 1}, {60, 80}, {100, 0}};
    const float lengths[] = {0.01f, NAN, 0.01f, 0.01f};
    int8_t vectors[4 * 36] = {};
    for (size_t i = 0; i < 4; ++i)
        std::copy_n(positions[i], 2, vectors + 36 * i);
    nmbKDTree36s8f32* made;
    ASSERT_EQ(nmbKDTreeCreate36s8f32(vectors, lengths, 4, &made), 0);
    KDTrees36s8f32Tree* const tree = made->tree;

    KDTrees36s8f32Neighbor found[9];
    KDTrees36s8f32ResultSet result = {found, 9, -1};
    const KDTrees36s8f32Entry query = {vectors + 3 * 36, 0.01f};
    int32_t checks = 0;
    for (uint32_t vector = 0; vector < 4; ++vector)
        for (int32_t node = 0; node < int32_t(tree->pool->count); ++node)
            if (tree->pool->block[node].left < 0 && tree->pool->block[node].feature == vector)
                KDTrees36s8f32_searchLevel(tree, &result, &query, node, 0, &checks, 9);
    ASSERT_EQ(result.last, 3);
    for (size_t i = 0; i < 4; ++i)
        EXPECT_EQ(found[i].index, (std::array{3u, 0u, 1u, 2u}[i]));
    nmbKDTreeDestroy36s8f32(made);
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
    // Two nodes with 10 and 5 centres. Centre c of a node is a vector along dimension c.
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
    for (uint32_t best = 1; best < 9; ++best) {
        std::fill_n(key, 36, int8_t(0));
        key[best] = 1;
        EXPECT_EQ(search(), best);
    }
    key[9] = 2;
    EXPECT_EQ(search(), 10u); // in the second node all products are 0, so the first centre is taken
    key[4] = 1;
    EXPECT_EQ(search(), 14u);
    scales[8] = UINT32_MAX;
    scales[9] = 1;
    EXPECT_EQ(search(), 8u);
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
    constexpr uint32_t n = 50000;
    const Vectors vectors(n, 0.5);
    // Each entry of the database belongs to a target: all to the same one; to one of seven; to one of 65536,
    // more than there are entries; or to the targets 0 to 999 in turns.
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

// Entries of the same target come out in the order that a plain quicksort gives them, even in its worst case,
// in which the pivot (the middle entry) always has the lowest target. Only if such a range is far longer, as
// in "large", does a heapsort take over.
TEST(LinearSearch, PrepareSortsPlainly)
{
    const auto unfortunate = [](size_t n, size_t entriesOfTarget) {
        std::vector<uint16_t> targets(n);
        for (size_t first = n; first-- > 0;) {
            targets[first] = uint16_t(first / entriesOfTarget);
            std::swap(targets[first], targets[n - 1]);
            std::swap(targets[(first + n - 1) / 2], targets[n - 1]);
        }
        return targets;
    };
    Database database(Vectors(4000, 0.5));
    database.targets = unfortunate(4000, 2);

    std::vector<std::pair<uint16_t, uint32_t>> expected;
    for (uint32_t i = 0; i < 4000; ++i)
        expected.emplace_back(database.targets[i], i);
    for (size_t first = 0, last = 3999; first < last; ++first) {
        std::swap(expected[(first + last) / 2], expected[last]);
        const bool isLeast = std::none_of(&expected[first], &expected[last], [&](const auto& entry) {
            return entry.first < expected[last].first;
        });
        ASSERT_TRUE(isLeast);
        std::swap(expected[first], expected[last]);
    }
    ASSERT_EQ(database.prepare({0, 4000}), 0);
    for (size_t i = 0; i < 4000; ++i)
        ASSERT_EQ(database.originals[i], expected[i].second) << i;

    Database large(Vectors(20000, 0.5));
    large.targets = unfortunate(20000, 1);
    ASSERT_EQ(large.prepare({0, 20000}), 0);
    EXPECT_TRUE(std::is_sorted(large.targets.begin(), large.targets.end()));
}

TEST(LinearSearch, PrepareMovesWholeEntries)
{
    int8_t descriptors[3 * 36] = {};
    uint32_t inverseLengths[] = {100, 64, 80}, originals[] = {0, 1, 2};
    uint16_t targets[] = {9, 3, 5};
    for (int i = 0; i < 3; ++i)
        descriptors[36 * i + 35] = int8_t(i);
    const uint32_t range[] = {0, 3};
    EXPECT_EQ(nmbLinearSearchPrepare8x36s8(range, 1, descriptors, inverseLengths, targets, originals, 3), 0);
    EXPECT_EQ(std::vector(originals, originals + 3), (std::vector<uint32_t>{1, 2, 0}));
    EXPECT_EQ(std::vector(inverseLengths, inverseLengths + 3), (std::vector<uint32_t>{64, 80, 100}));
    EXPECT_EQ(descriptors[35], 1);
}

// All descriptors have the length 100 and only two elements other than 0.
TEST_P(Search, LinearSearchLeavesOut)
{
    constexpr int8_t positions[][2] = {{100, 0}, {0, 100}, {-100, 0}, {100, 0}, {80, 60}};
    constexpr uint32_t hundredth = 2748779070; // 1/100 in Q38
    std::vector<int8_t> entries(5 * 36);
    for (size_t i = 0; i < 5; ++i)
        std::copy_n(positions[i], 2, &entries[36 * i]);
    const std::vector<uint32_t> lengths(5, hundredth);
    const uint16_t targets[] = {0, 1, 2, 3, 4}, ignored = 0;
    const uint32_t range[] = {0, 5}, rangeOf = 0;
    uint32_t found[8], from[8], distances[8], count;
    const auto search = [&](uint32_t numIgnored, uint32_t maxDistance) {
        nmbLinearSearch8x36s8(range, 1, entries.data(), lengths.data(), targets, 5, entries.data(),
                              lengths.data(), &rangeOf, 1, &ignored, numIgnored, maxDistance, found, from,
                              distances, 8, &count);
        return std::vector(found, found + count);
    };
    using List = std::vector<uint32_t>;
    EXPECT_EQ(search(0, UINT32_MAX), (List{0, 3, 4}));
    const uint32_t farthest = distances[2];
    EXPECT_EQ(search(1, UINT32_MAX), (List{3, 4}));
    EXPECT_EQ(search(0, farthest), (List{0, 3, 4}));
    EXPECT_EQ(search(0, farthest - 1), (List{0, 3}));
    EXPECT_EQ(search(0, 0), (List{0, 3})) << "rounding doesn't make a distance negative";

    // A trace shows a call for each entry that isn't ignored.
    CapturedLog log("D nimbro_lib_log: nmb");
    libLogPrint = 1;
    EXPECT_EQ(search(1, UINT32_MAX), (List{3, 4}));
    libLogPrint = 0;
    std::vector<std::string> lines(5, "DotProduct36x1s8_C");
    lines[0] = "LinearSearch8x36s8_C";
    EXPECT_EQ(log.take(), lines);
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
