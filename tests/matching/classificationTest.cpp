#include "nimbro.h"
#include "tests/bothVariants.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <random>
#include <vector>

namespace {

using Classification = BothVariants;
IN_BOTH_VARIANTS(Classification);

struct Clusters {
    std::vector<float> newCenters, distances;
    std::vector<uint32_t> members, bindings;

    Clusters(size_t dim, size_t count, size_t points)
        : newCenters(dim * count, 7), distances(count, 7), members(count, 7), bindings(points, 7)
    {
    }
    bool operator==(const Clusters&) const = default;
};

TEST_P(Classification, PointsJoinTheNearestCentre)
{
    // Points in two dimensions, and the same with seven equal elements between x and y.
    for (const int32_t dim : {2, 9}) {
        const size_t d = size_t(dim);
        const float positions[][2] = {{0, 0}, {2, 0}, {10, 1}, {5, 0}, {99, 99}};
        const float centres[][2] = {{1, 0}, {9, 0}, {50, 50}};
        std::vector<float> points, centers;
        std::vector<uint8_t> bytes;
        for (const auto& position : positions)
            for (size_t i = 0; i < d; ++i) {
                points.push_back(i == 0 ? position[0] : i == d - 1 ? position[1] : 3);
                bytes.push_back(uint8_t(points.back()));
            }
        for (const auto& centre : centres)
            for (size_t i = 0; i < d; ++i)
                centers.push_back(i == 0 ? centre[0] : i == d - 1 ? centre[1] : 3);
        // Point 3, which is listed twice, is as far from centre 0 as from centre 1: it goes to the first one.
        const uint32_t indices[] = {0, 1, 2, 3, 3};
        const uint32_t stride = 4 * uint32_t(dim);
        const auto check = [&](const Clusters& result, uint32_t twice) {
            EXPECT_EQ(result.members, (std::vector<uint32_t>{2 + twice, 1, 0}));
            EXPECT_EQ(result.bindings[3], 0u);
            EXPECT_FLOAT_EQ(result.distances[0], float(2 + 4 * twice));
            EXPECT_FLOAT_EQ(result.distances[1], std::sqrt(2.0f));
            EXPECT_FLOAT_EQ(result.newCenters[0], float(2 + 5 * twice) / float(2 + twice));
            EXPECT_FLOAT_EQ(result.newCenters[d], 10);
            EXPECT_EQ(result.newCenters[2 * d], 0);
        };
        Clusters result(d, 3, 5);
        ASSERT_EQ(nmbClusterEuclideanf32(points.data(), 5, dim, stride, indices, 5, 3, centers.data(), stride,
                                         result.newCenters.data(), result.members.data(),
                                         result.bindings.data(), result.distances.data()),
                  0);
        check(result, 2);
        ASSERT_EQ(nmbClusterEuclideanu8(bytes.data(), 5, dim, uint32_t(dim), 4, 3, centers.data(), stride,
                                        result.newCenters.data(), result.members.data(),
                                        result.bindings.data(), result.distances.data()),
                  0);
        check(result, 1);
        EXPECT_EQ(nmbClusterEuclideanu8(bytes.data(), 5, dim, uint32_t(dim), 0, 3, centers.data(), stride,
                                        result.newCenters.data(), result.members.data(),
                                        result.bindings.data(), result.distances.data()),
                  -1);
    }
}

// Points and centres have one dimension. The elements -1 are gaps between them, which the strides skip.
TEST_P(Classification, BindingsFollowTheList)
{
    const float points[] = {1, -1, 2, -1, 3, -1, 4, -1}, centers[] = {1, -1, 4, -1};
    const uint32_t indices[] = {3, 0};
    Clusters result(2, 2, 3);
    ASSERT_EQ(nmbClusterEuclideanf32(points, 4, 1, 8, indices, 2, 2, centers, 8, result.newCenters.data(),
                                     result.members.data(), result.bindings.data(), result.distances.data()),
              0);
    EXPECT_EQ(result.bindings, (std::vector<uint32_t>{1, 0, 7}));
    EXPECT_EQ(result.members, (std::vector<uint32_t>{1, 1}));
    EXPECT_EQ(result.newCenters, (std::vector<float>{1, 7, 4, 7}));
    EXPECT_EQ(result.distances, (std::vector<float>{0, 0}));

    // No comparison with NaN is true: a first distance of NaN stays the nearest, a later one never is.
    for (const uint32_t unknown : {0u, 1u}) {
        float some[] = {4, -1, 4, -1};
        some[2 * unknown] = NAN;
        ASSERT_EQ(nmbClusterEuclideanf32(points, 4, 1, 8, indices, 2, 2, some, 8, result.newCenters.data(),
                                         result.members.data(), result.bindings.data(),
                                         result.distances.data()),
                  0);
        EXPECT_EQ(result.members, (std::vector<uint32_t>{2, 0}));
    }

    const uint8_t byte = 1;
    EXPECT_EQ(nmbClusterEuclideanu8(&byte, 1, 1, 1, 1, 0, centers, 8, result.newCenters.data(),
                                    result.members.data(), result.bindings.data(), result.distances.data()),
              -1);
    EXPECT_EQ(result.members[0], 2u);
}

TEST_P(Classification, SumsThatCannotBeScaledToLengthOne)
{
    const auto cluster = [](const std::vector<float>& points, const float(&center)[2]) {
        const uint32_t indices[] = {0, 1};
        Clusters result(2, 1, 2);
        EXPECT_EQ(nmbClusterEuclideanNormedf32(points.data(), 2, 2, 8, indices, int32_t(points.size() / 2), 1,
                                               center, 8, result.newCenters.data(), result.members.data(),
                                               result.bindings.data(), result.distances.data()),
                  0);
        return result;
    };
    EXPECT_EQ(cluster({1, 0, -1, 0}, {0, 1}).newCenters, (std::vector<float>{0, 0})) << "a sum of 0";
    EXPECT_EQ(cluster({1e30f, 0}, {0, 1}).newCenters, (std::vector<float>{1e30f, 0})) << "overflows";
    EXPECT_EQ(cluster({1.0001f, 0}, {1, 0}).distances[0], 0);
}

TEST_P(Classification, VectorsOfLengthOne)
{
    constexpr size_t n = 50, k = 35, dim = 36;
    std::minstd_rand random(3);
    std::vector<float> vectors;
    for (size_t i = 0; i < n + k; ++i) {
        float squares = 0;
        for (size_t d = 0; d < dim; ++d) {
            vectors.push_back(float(random() >> 8) / float(random.max() >> 9) - 1);
            squares += vectors.back() * vectors.back();
        }
        for (size_t d = 0; d < dim; ++d)
            vectors[i * dim + d] /= std::sqrt(squares);
    }
    std::vector<uint32_t> indices;
    for (uint32_t i = 0; i < n; ++i)
        indices.push_back(i * 7 % n);
    const float* const centers = &vectors[n * dim];
    Clusters plain(dim, k, n), normed = plain, normed36 = plain;
    nmbClusterEuclideanf32(vectors.data(), n, dim, 4 * dim, indices.data(), n, k, centers, 4 * dim,
                           plain.newCenters.data(), plain.members.data(), plain.bindings.data(),
                           plain.distances.data());
    nmbClusterEuclideanNormedf32(vectors.data(), n, dim, 4 * dim, indices.data(), n, k, centers, 4 * dim,
                                 normed.newCenters.data(), normed.members.data(), normed.bindings.data(),
                                 normed.distances.data());
    nmbClusterEuclideanNormed36f32(vectors.data(), n, 4 * dim, indices.data(), n, k, centers, 4 * dim,
                                   normed36.newCenters.data(), normed36.members.data(),
                                   normed36.bindings.data(), normed36.distances.data());
    EXPECT_EQ(normed, normed36);
    EXPECT_EQ(plain.bindings, normed.bindings);
    for (size_t i = 0; i < n; ++i) {
        const float* const point = &vectors[indices[i] * dim];
        const auto dot = [=](size_t c) {
            return std::inner_product(point, point + dim, centers + c * dim, 0.0);
        };
        for (size_t c = 0; c < k; ++c)
            EXPECT_LE(dot(c), dot(plain.bindings[i]) + 1e-6);
    }
    for (size_t c = 0; c < k; ++c) {
        EXPECT_NEAR(plain.distances[c], normed.distances[c], 1e-4);
        float squares = 0;
        for (size_t d = 0; d < dim; ++d)
            squares += normed.newCenters[c * dim + d] * normed.newCenters[c * dim + d];
        EXPECT_NEAR(squares, normed.members[c] ? 1 : 0, 1e-5);
    }
}

// Compares decisions with a calculation in double precision. The tolerances are those of the approximate
// exponential.
TEST_P(Classification, SupportVectorKernels)
{
    constexpr uint32_t length = 7, supports = 6, count = 3;
    constexpr float gamma = 0.25f, coef0 = 0.5f, rho = 0.125f;
    constexpr uint32_t supportGap = 1, vectorGap = 3;
    constexpr size_t supportStep = length + supportGap, vectorStep = length + vectorGap;
    std::vector<float> support(supports * supportStep), vectors(count * vectorStep), alpha(supports);
    for (size_t i = 0; i < support.size(); ++i)
        support[i] = float(i * 5 % 11) / 8 - 0.5f;
    for (size_t i = 0; i < vectors.size(); ++i)
        vectors[i] = float(i * 3 % 7) / 8 - 0.25f;
    for (size_t i = 0; i < supports; ++i)
        alpha[i] = i % 2 ? -1.0f : 0.75f;
    const auto check = [&](uint32_t kernel, int32_t degree, double tolerance, auto of) {
        float decisions[count];
        ASSERT_EQ(nmbSVMPredict2Classf32(kernel, degree, gamma, coef0, support.data(), length, supports,
                                         4 * supportStep, alpha.data(), rho, vectors.data(), count,
                                         4 * vectorStep, decisions),
                  NIMBRO_RESULT_OK);
        for (size_t v = 0; v < count; ++v) {
            double sum = -rho;
            for (size_t s = 0; s < supports; ++s) {
                double dot = 0, squares = 0;
                for (size_t i = 0; i < length; ++i) {
                    const double x = vectors[v * vectorStep + i], y = support[s * supportStep + i];
                    dot += x * y;
                    squares += (x - y) * (x - y);
                }
                sum += alpha[s] * of(dot, squares);
            }
            EXPECT_NEAR(decisions[v], sum, tolerance) << "kernel " << kernel;
        }
    };
    check(NIMBRO_SVM_LINEAR, 0, 1e-5, [](double dot, double) { return dot; });
    check(NIMBRO_SVM_POLYNOMIAL, 5, 1e-5,
          [](double dot, double) { return std::pow(gamma * dot + coef0, 5); });
    check(NIMBRO_SVM_POLYNOMIAL, -2, 1e-5, [](double, double) { return 1; });
    check(NIMBRO_SVM_RADIAL, 0, 0.1, [](double, double squares) { return std::exp(-gamma * squares); });
    check(NIMBRO_SVM_SIGMOID, 0, 0.1, [](double dot, double) { return std::tanh(gamma * dot + coef0); });
}

TEST_P(Classification, KernelsOfLargeValues)
{
    const float supports[] = {1, 1, 1, 1}, alpha[] = {1, 0, 0, 0}, same = 1;
    float decision;
    const auto decide = [&](uint32_t kernel, float gamma, float vector) {
        EXPECT_EQ(nmbSVMPredict2Classf32(kernel, 1, gamma, 0, supports, 1, 4, 0, alpha, 0, &vector, 1, 0,
                                         &decision),
                  NIMBRO_RESULT_OK);
        return decision;
    };
    EXPECT_EQ(decide(NIMBRO_SVM_RADIAL, 1, same), 0.9713478088378906f);
    EXPECT_NEAR(decide(NIMBRO_SVM_RADIAL, 1, 1000), 0, 1e-30);
    for (const float far : {-30.0f, -44.0f, -60.0f, -1e30f})
        EXPECT_NEAR(decide(NIMBRO_SVM_SIGMOID, 1, far), -1, 1e-6) << far;
    EXPECT_NEAR(decide(NIMBRO_SVM_SIGMOID, 1, 60), 1, 1e-6);
}

TEST(SupportVectorArguments, AreChecked)
{
    const float one = 1;
    float decision = 7;
    const auto predict = [&](uint32_t kernel, int32_t degree, float gamma, uint32_t stride,
                             uint32_t vectors) {
        return nmbSVMPredict2Classf32(kernel, degree, gamma, 0, &one, 1, 1u << 20, stride, &one, 0, &one,
                                      vectors, 0, &decision);
    };
    EXPECT_EQ(predict(NIMBRO_SVM_POLYNOMIAL, 0, 1, 0, 1), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(predict(NIMBRO_SVM_RADIAL, 1, 0, 0, 1), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(predict(NIMBRO_SVM_LINEAR, 1, 0, 3, 1), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(predict(4, 1, 0, 0, 1), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(predict(NIMBRO_SVM_LINEAR, 1, 0, 0, 1u << 10), NIMBRO_RESULT_NO_MEMORY); // needs 2^32 bytes
    EXPECT_EQ(decision, 7);
}

std::vector<uint8_t> patterns(const std::vector<uint8_t>& image, uint32_t width, uint32_t radius,
                              uint32_t neighbors)
{
    const uint32_t height = uint32_t(image.size()) / width;
    std::vector<uint8_t> codes((width - 2 * radius) * (height - 2 * radius), 7);
    EXPECT_EQ(nmbGLBPu8(image.data(), width, height, 0, radius, neighbors, codes.data(), 0),
              NIMBRO_RESULT_OK);
    return codes;
}

TEST_P(Classification, BinaryPatternsOfRamps)
{
    constexpr uint32_t side = 25;
    std::vector<uint8_t> horizontal, vertical;
    for (uint32_t y = 0; y < side; ++y)
        for (uint32_t x = 0; x < side; ++x) {
            horizontal.push_back(uint8_t(10 * x));
            vertical.push_back(uint8_t(10 * y));
        }
    const auto all = [](uint32_t radius, uint8_t code) {
        return std::vector<uint8_t>((side - 2 * radius) * (side - 2 * radius), code);
    };
    for (uint32_t radius = 1; radius < 4; ++radius) {
        EXPECT_EQ(patterns(horizontal, side, radius, 8), all(radius, 241));
        EXPECT_EQ(patterns(vertical, side, radius, 8), all(radius, 199));
    }
    // On a ramp, all bits are set except those of points on the darker side.
    for (uint32_t points = 1; points <= 8; ++points) {
        uint8_t right = 0, below = 0;
        for (uint32_t k = 0; k < points; ++k) {
            const double angle = 2 * 3.14159265358979 * k / points;
            right |= uint8_t((-std::sin(angle) > -1e-9) << k);
            below |= uint8_t((std::cos(angle) > -1e-9) << k);
        }
        EXPECT_EQ(patterns(horizontal, side, 3, points), all(3, right)) << points;
        EXPECT_EQ(patterns(vertical, side, 3, points), all(3, below)) << points;
    }
    EXPECT_EQ(patterns(vertical, side, 0, 5), all(0, 31));
    EXPECT_EQ(patterns(std::vector<uint8_t>(side * side, 200), side, 3, 7), all(3, 127));
}

TEST_P(Classification, BinaryPatternsNeedRoom)
{
    const std::vector<uint8_t> image(100);
    std::vector<uint8_t> codes(4, 7);
    const auto find = [&](uint32_t radius, uint32_t stride) {
        return nmbGLBPu8(image.data(), 10, 10, 0, radius, 8, codes.data(), stride);
    };
    EXPECT_EQ(find(6, 0), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(find(0x80000001, 10), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(find(5, 0), NIMBRO_RESULT_OK);
    EXPECT_EQ(codes, std::vector<uint8_t>(4, 7));
    EXPECT_EQ(nmbGLBPu8(image.data(), 10, 10, 0, 4, 9, codes.data(), 0), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(find(4, 0), NIMBRO_RESULT_OK);
    EXPECT_EQ(codes, std::vector<uint8_t>(4, 255));
    codes.assign(10, 7);
    EXPECT_EQ(find(4, 5), NIMBRO_RESULT_OK);
    EXPECT_EQ(codes, (std::vector<uint8_t>{255, 255, 0, 0, 0, 255, 255, 0, 0, 0}));
}

} // namespace
