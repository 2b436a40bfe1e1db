#include "geometry/functions.h"
#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <vector>

namespace {

using Transforms = BothVariants;
IN_BOTH_VARIANTS(Transforms);

using Matrix = std::vector<float>;

void expectNear(const Matrix& result, const Matrix& expected, float tolerance)
{
    for (size_t i = 0; i < expected.size(); ++i)
        EXPECT_NEAR(result[i], expected[i], tolerance) << "element " << i;
}

struct Point {
    float x, y;
};

Point transfer(const Matrix& h, Point p)
{
    const float w = h[6] * p.x + h[7] * p.y + h[8];
    return {(h[0] * p.x + h[1] * p.y + h[2]) / w, (h[3] * p.x + h[4] * p.y + h[5]) / w};
}

// Points of a grid, paired with the places where a homography takes them. Both arrays have gaps between the
// points.
struct Grid {
    static constexpr uint32_t fromStride = 3, toStride = 4;

    std::vector<float> from, to;
    std::vector<uint16_t> indices;

    Grid(int side, const Matrix& h, Point step = {1, 1})
    {
        for (int y = 0; y < side; ++y)
            for (int x = 0; x < side; ++x) {
                const Point p = {step.x * float(x), step.y * float(y)}, q = transfer(h, p);
                from.insert(from.end(), {p.x, p.y, -1});
                to.insert(to.end(), {q.x, q.y, -1, -1});
            }
        indices.resize(size_t(side * side));
        std::iota(indices.begin(), indices.end(), 0);
    }

    nmbCorrespondences record() const
    {
        return {.from = from.data(),
                .to = to.data(),
                .fromStride = fromStride,
                .toStride = toStride,
                .numCorrespondences = 0, // nothing reads it
                .indices = indices.data(),
                .numIndices = uint32_t(indices.size())};
    }
};

const Matrix projective = {2, 0, 1, 0, 2, 1, 0.5, 0, 1}, affinity = {2, 1, 4, -1, 2, 6, 0, 0, 1},
             camera = {1.1f, 0.2f, 10, -0.1f, 0.9f, 20, 2e-4f, -1e-4f, 1};

void expectSameTransfer(const Matrix& found, const Matrix& h, const Grid& points)
{
    for (size_t i = 0; i < points.from.size(); i += Grid::fromStride) {
        const Point p = {points.from[i], points.from[i + 1]}, a = transfer(found, p), b = transfer(h, p);
        EXPECT_NEAR(a.x, b.x, 0.01) << p.x << ", " << p.y;
        EXPECT_NEAR(a.y, b.y, 0.01) << p.x << ", " << p.y;
    }
}

TEST_P(Transforms, FitsFindTheTransform)
{
    for (const int side : {2, 3, 7}) {
        const Grid plain(side, affinity), perspective(side, projective);
        const nmbCorrespondences a = plain.record(), p = perspective.record();
        Matrix result(9);
        nmbGeomAffineFitf32(&a, result.data());
        expectNear(result, affinity, 1e-4f);
        nmbGeomHomographyFitf32(&p, result.data());
        expectNear(result, projective, 2e-3f);
        nmbGeomHomographyFitDPf32C(&p, result.data());
        expectNear(result, projective, 1e-5f);
    }
}

// With pixel coordinates, the sums of squares are too large for single precision.
TEST_P(Transforms, FitsInTheCoordinatesOfAPicture)
{
    Grid points(5, camera, {160, 120});
    const nmbCorrespondences record = points.record();
    Matrix result(9), byDefault(9);
    nmbGeomHomographyFitf32(&record, result.data());
    expectSameTransfer(result, camera, points);
    for (size_t i = 0; i < 25; i += 4)
        points.to[i * Grid::toStride] += 90;
    ASSERT_EQ(nmbGeomHomographyRobustFitf32(&record, result.data(), 3), NIMBRO_RESULT_OK);
    ASSERT_EQ(nmbGeomHomographyRobustFitf32(&record, byDefault.data(), -1), NIMBRO_RESULT_OK);
    expectSameTransfer(result, camera, points);
    EXPECT_EQ(byDefault, result);
}

TEST_P(Transforms, ThreePointsMakeAnAffinity)
{
    Grid points(2, affinity);
    points.indices = {0, 1, 2};
    const nmbCorrespondences record = points.record();
    Matrix result(9);
    nmbGeomAffineFitf32(&record, result.data());
    expectNear(result, affinity, 1e-5f);
}

// The points lie on a line, their counterparts on a parabola: no homography fits four of them, and fewer
// inliers don't count.
TEST_P(Transforms, RobustFitNeedsFourThatAgree)
{
    Grid points(1, affinity);
    points.from.clear(), points.to.clear(), points.indices.clear();
    for (int i = 0; i < 6; ++i) {
        points.from.insert(points.from.end(), {float(i), 0, -1});
        points.to.insert(points.to.end(), {i < 2 ? 0 : float(10 * i), i < 2 ? 0 : float(i * i), -1, -1});
        points.indices.push_back(uint16_t(i));
    }
    const nmbCorrespondences record = points.record();
    Matrix result(9, 7);
    EXPECT_EQ(nmbGeomHomographyRobustFitf32(&record, result.data(), 0.01f), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(result, Matrix(9, 7));
}

TEST_P(Transforms, DegenerateFits)
{
    Grid points(2, affinity, {0, 0}); // all at one place
    const Matrix zeros(9), unknown = {0, 0, 0, 0, 0, 0, 0, 0, 1};
    Matrix result(9, 7);
    nmbCorrespondences record = points.record();
    nmbGeomAffineFitf32(&record, result.data());
    EXPECT_EQ(result, unknown);
    result.assign(9, 7);
    nmbGeomHomographyFitf32(&record, result.data());
    EXPECT_EQ(result, unknown);
    for (size_t i = 0; i < 4; ++i) { // two places don't define an affinity
        points.from[i * Grid::fromStride] = i % 2 ? 1 : -1;
        points.from[i * Grid::fromStride + 1] = 1;
    }
    result.assign(9, 7);
    nmbGeomAffineFitf32(&record, result.data());
    EXPECT_EQ(result, unknown);
    record.numIndices = 3;
    nmbGeomHomographyFitf32(&record, result.data());
    EXPECT_EQ(result, zeros);
    record.numIndices = 2;
    result.assign(9, 7);
    nmbGeomAffineFitf32(&record, result.data());
    EXPECT_EQ(result, zeros);
}

TEST_P(Transforms, EvaluationsListTheInliers)
{
    const Matrix identity = {1, 0, 0, 0, 1, 0, 0, 0, 1}, twofold = {2, 0, 0, 0, 2, 0, 0, 0, 2};
    Grid points(12, identity);
    std::vector<uint16_t> outliers = {7, 8, 77, 143}, expected;
    for (const uint16_t i : outliers)
        points.to[size_t(i) * Grid::toStride] += 0.5f;
    std::reverse(points.indices.begin(), points.indices.end());
    for (const uint16_t i : points.indices)
        if (std::find(outliers.begin(), outliers.end(), i) == outliers.end())
            expected.push_back(i);
    const nmbCorrespondences record = points.record();

    const auto check = [&](auto evaluate) {
        std::vector<uint16_t> inliers(points.indices.size());
        uint32_t count = 9;
        EXPECT_EQ(evaluate(0.25f, inliers.data(), &count), -1);
        EXPECT_EQ(std::vector(inliers.begin(), inliers.begin() + count), expected);
        EXPECT_EQ(evaluate(0.3f, inliers.data(), &count), 0);
        EXPECT_EQ(inliers, points.indices);
        EXPECT_EQ(evaluate(0.0f, inliers.data(), &count), -1);
        EXPECT_EQ(count, 0u);
    };
    check([&](float threshold, uint16_t* inliers, uint32_t* count) {
        return nmbGeomAffineEvaluatef32(&record, identity.data(), threshold, inliers, count);
    });
    check([&](float threshold, uint16_t* inliers, uint32_t* count) {
        return nmbGeomHomographyEvaluatef32(&record, twofold.data(), threshold, inliers, count);
    });
    std::vector<float> errors(points.indices.size());
    check([&](float threshold, uint16_t* inliers, uint32_t* count) {
        return nmbGeomHomographyEvaluatef32_v2(&record, twofold.data(), threshold, inliers, errors.data(),
                                               count);
    });
    // Errors are squared distances times W * W, where W is the transformed point's third homogeneous
    // coordinate: 0.5 * 0.5 * 2 * 2.
    EXPECT_EQ(errors[0], 1);
    EXPECT_EQ(errors[1], 0);

    uint16_t inlier;
    uint32_t count = 9;
    EXPECT_EQ(nmbGeomHomographyEvaluatef32(&record, twofold.data(), NAN, &inlier, &count), -1);
    EXPECT_EQ(count, 9u);
}

TEST_P(Transforms, RecordsWithANullMemberAreRefused)
{
    const Grid points(3, affinity);
    nmbCorrespondences records[3];
    std::fill(std::begin(records), std::end(records), points.record());
    records[0].from = nullptr;
    records[1].to = nullptr;
    records[2].indices = nullptr;
    const Matrix untouched(9, 7);
    for (const nmbCorrespondences& record : records) {
        Matrix result = untouched;
        nmbGeomAffineFitf32(&record, result.data());
        nmbGeomHomographyFitf32(&record, result.data());
        nmbGeomHomographyFitDPf32C(&record, result.data());
        EXPECT_EQ(result, untouched);

        uint16_t inliers[9];
        uint32_t count = 10;
        EXPECT_EQ(nmbGeomAffineEvaluatef32(&record, affinity.data(), 1, inliers, &count), -1);
        EXPECT_EQ(nmbGeomHomographyEvaluatef32(&record, affinity.data(), 1, inliers, &count), -1);
        EXPECT_EQ(count, 10u);
    }
}

TEST_P(Transforms, RobustFitLeavesOutliersOut)
{
    Grid points(6, projective);
    for (size_t i = 0; i < 36; i += 3)
        points.to[i * Grid::toStride] += 50;
    Matrix result(9), again(9);
    nmbCorrespondences record = points.record();
    ASSERT_EQ(nmbGeomHomographyRobustFitf32(&record, result.data(), 0.01f), NIMBRO_RESULT_OK);
    expectNear(result, projective, 2e-3f);
    ASSERT_EQ(nmbGeomHomographyRobustFitf32(&record, again.data(), 0.01f), NIMBRO_RESULT_OK);
    EXPECT_EQ(again, result);

    // indices may leave correspondences out, and have any order.
    points.indices.erase(points.indices.begin(), points.indices.begin() + 10);
    std::reverse(points.indices.begin(), points.indices.end());
    record = points.record();
    ASSERT_EQ(nmbGeomHomographyRobustFitf32(&record, result.data(), 0.01f), NIMBRO_RESULT_OK);
    expectNear(result, projective, 2e-3f);

    EXPECT_EQ(nmbGeomHomographyRobustFitf32(&record, result.data(), NAN), NIMBRO_RESULT_BAD_ARGUMENT);
    expectNear(result, projective, 2e-3f);
    record.numIndices = 3;
    EXPECT_EQ(nmbGeomHomographyRobustFitf32(&record, result.data(), 1), NIMBRO_RESULT_BAD_ARGUMENT);
}

// Calls of randValue() from another thread must not change the result. Here they come from a function that
// takes the place of nmbGeomHomographyEvaluatef32, which the robust fit calls.
TEST(RobustFit, DrawsItsOwnNumbers)
{
    nmbSetOperationMode(nmbModePortable);
    Grid points(5, camera, {160, 120});
    for (size_t i = 0; i < 25; ++i)
        points.to[i * Grid::toStride] += i % 3 ? float(i % 5) / 4 : 90;
    const nmbCorrespondences record = points.record();
    Matrix alone(9), disturbed(9);
    ASSERT_EQ(nmbGeomHomographyRobustFitf32(&record, alone.data(), 1), NIMBRO_RESULT_OK);
    const int next = randValue(0);

    constexpr uint32_t id = nmb::idOf<nmbGeomHomographyEvaluatef32C>;
    nmbFunction& entry = nmbFuncTable[NIMBRO_IMPLS * id + NIMBRO_IMPL_C];
    using Evaluate = decltype(&nmbGeomHomographyEvaluatef32);
    static Evaluate evaluate;
    evaluate = reinterpret_cast<Evaluate>(entry);
    const Evaluate disturb = [](const nmbCorrespondences* corrs, const float* homography, float threshold,
                                uint16_t* inliers, uint32_t* numInliers) {
        randValue(5);
        return evaluate(corrs, homography, threshold, inliers, numInliers);
    };
    entry = reinterpret_cast<nmbFunction>(disturb);
    EXPECT_EQ(nmbGeomHomographyRobustFitf32(&record, disturbed.data(), 1), NIMBRO_RESULT_OK);
    entry = reinterpret_cast<nmbFunction>(evaluate);
    EXPECT_EQ(disturbed, alone);
    EXPECT_EQ(randValue(0), next);
}

// With four correspondences the robust fit only calls nmbGeomHomographyFitf32, which can't report bad
// arguments.
TEST_P(Transforms, RobustFitRefusesWhatNoFitTakes)
{
    const Grid points(6, projective);
    for (const uint32_t count : {4u, 36u}) {
        nmbCorrespondences records[5];
        std::fill(std::begin(records), std::end(records), points.record());
        records[0].from = nullptr;
        records[1].to = nullptr;
        records[2].indices = nullptr;
        records[3].fromStride = 1;
        records[4].toStride = 0;
        for (nmbCorrespondences& record : records) {
            record.numIndices = count;
            Matrix result(9, 7);
            EXPECT_EQ(nmbGeomHomographyRobustFitf32(&record, result.data(), 1), NIMBRO_RESULT_BAD_ARGUMENT);
            EXPECT_EQ(result, Matrix(9, 7));
        }
    }
}

TEST(TransformHelpers, TrialsAndLengths)
{
    EXPECT_EQ(updateNumIters(0.99f, 0.5f, 4, 1000), 71);
    EXPECT_EQ(updateNumIters(0.99f, 1.0f, 4, 1000), 0);
    EXPECT_EQ(updateNumIters(0.99f, 0.01f, 4, 1000), 1000);
    EXPECT_EQ(updateNumIters(0.99f, 0, 4, 1000), 1000);
    EXPECT_EQ(nmbHypotC(0, 0), 0);
    EXPECT_EQ(nmbHypotC(3, 4), 5);
    EXPECT_FLOAT_EQ(nmbHypotC(-1e30f, 1e30f), 1.4142135e30f);
}

TEST_P(Transforms, PerspectiveOfFourPoints)
{
    const Grid points(2, camera, {640, 200});
    float from[8], to[8];
    for (size_t i = 0; i < 4; ++i)
        for (size_t c = 0; c < 2; ++c) {
            from[2 * i + c] = points.from[i * Grid::fromStride + c];
            to[2 * i + c] = points.to[i * Grid::toStride + c];
        }
    Matrix result(9, 7);
    const Matrix untouched = result;
    const float same[8] = {1, 2, 1, 2, 1, 2, 1, 2};
    nmbGetPerspectiveTransformf32(same, to, result.data());
    nmbGetPerspectiveTransformf32(from, same, result.data());
    EXPECT_EQ(result, untouched);
    {
        const auto getScratch = nmbGetScratchBufferAligned_;
        nmbGetScratchBufferAligned_ = [](unsigned, unsigned) -> void* { return nullptr; };
        nmbGetPerspectiveTransformf32(from, to, result.data());
        nmbGetScratchBufferAligned_ = getScratch;
        EXPECT_EQ(result, untouched);
    }
    nmbGetPerspectiveTransformf32(from, to, result.data());
    expectSameTransfer(result, camera, points);

    // (x, y) to (8 / x, 8 y / x): the origin goes to infinity. As the last element is always 1, the others
    // become very large.
    const float corners[] = {-2, 2, -4, -2, -2, -4, -4, -4}, images[] = {-4, -8, -2, 4, -4, 16, -2, 8};
    nmbGetPerspectiveTransformf32(corners, images, result.data());
    for (size_t i = 0; i < 8; i += 2) {
        const auto image = transfer(result, {corners[i], corners[i + 1]});
        EXPECT_NEAR(image.x, images[i], 0.01f);
        EXPECT_NEAR(image.y, images[i + 1], 0.01f);
    }
}

TEST(AffineInverse, OfARegularAndASingularTransform)
{
    const float regular[] = {2, 1, 4, -1, 3, 6}, singular[] = {1, 2, 3, 2, 4, 5};
    Matrix inverse(9);
    EXPECT_EQ(nmbInvertAffineTransformf32(regular, inverse.data()), NIMBRO_RESULT_OK);
    expectNear(inverse, {3 / 7.f, -1 / 7.f, -6 / 7.f, 1 / 7.f, 2 / 7.f, -16 / 7.f, 0, 0, 1}, 1e-6f);
    EXPECT_EQ(nmbInvertAffineTransformf32(singular, inverse.data()), NIMBRO_RESULT_OK);
    EXPECT_EQ(inverse, (Matrix{0, 0, 0, 0, 0, 0, 0, 0, 1}));
}

TEST(TransformChecks, LogTheirCondition)
{
    CapturedLog log("E nimbro_lib_log: Assertion failed @nmb");
    nmbGeomAffineFitf32(nullptr, nullptr);
    nmbGeomHomographyFitf32(nullptr, nullptr);
    nmbGetPerspectiveTransformf32(nullptr, nullptr, nullptr);
    nmbSolvef32(nullptr, 1, 1, nullptr, nullptr);
    float number = 1;
    nmbSolvef32(&number, -1, -1, &number, &number);
    nmbSVDf32(nullptr, 1, 1, nullptr, nullptr, nullptr, nullptr, nullptr);
    EXPECT_EQ(
        log.take(),
        (std::vector<std::string>{
            "GeomAffineFitf32: corrs && affine\n",
            "GeomHomographyFitf32: corrs && homography && corrs->from && corrs->to && corrs->indices "
            "&& corrs->fromStride > 1 && corrs->toStride > 1\n",
            "GetPerspectiveTransformf32: src1 && src2 && transformCoefficient\n",
            "Solvef32: A && b && x && numRows && numCols && numRows >= numCols\n",
            "Solvef32: A && b && x && numRows && numCols && numRows >= numCols\n",
            "SVDf32: (A != NULL) && (m > 0) && (n > 0) && (w != NULL) && (U != NULL) && (Vt != NULL) && "
            "(tmpU != NULL) && (tmpV != NULL)\n"}));
}

} // namespace
