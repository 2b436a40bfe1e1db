/*
 * Checks the camera geometry: distorting, undistorting and projecting points, refining a pose from
 * point correspondences, and estimating one from three points. Most expected values come from a
 * Scene, which projects known points by a known pose, so that the code under test has to find that
 * pose again. Refinement is tested both as a whole and in its parts: evaluating the error fills
 * the arrays of projections, residuals, inverse depths and errors, from which one step is then
 * computed. These arrays belong to the pose they were evaluated for and must be filled anew before
 * the next step. Poses are 3 x 4 matrices stored row by row.
 */
#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/fakes.h"
#include "tests/geometry/largest.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <vector>

namespace {

using Cameras = BothVariants;
IN_BOTH_VARIANTS(Cameras);

// The order is two focal lengths, the centre, two radial and two tangential coefficients. For the
// point (1, 0) the squared radius is 1, so x becomes 1 + 0.1 + 0.01 + 3 * 0.002 = 1.116 and y
// becomes 0.001, as the first test expects.
constexpr float camera[] = {500, 400, 320, 240, 0.1f, 0.01f, 0.001f, 0.002f};

TEST_P(Cameras, DistortAndUndistort)
{
    const float point[] = {1, 0};
    float device[2], back[2];
    nmbGeomDistortPoint2x1f32(camera, point, device);
    EXPECT_NEAR(device[0], 320 + 1.116 * 500, 1e-3);
    EXPECT_NEAR(device[1], 240 + 0.001 * 400, 1e-4);

    // Undistorting takes the reciprocals of the focal lengths where distorting takes the lengths
    // themselves. The other six values stay the same.
    std::array<float, 8> inverse;
    std::copy_n(camera, 8, inverse.begin());
    inverse[0] = 1 / inverse[0];
    inverse[1] = 1 / inverse[1];
    const float nearCentre[] = {0.1f, -0.2f};
    nmbGeomDistortPoint2x1f32(camera, nearCentre, device);
    nmbGeomUndistortPoint2x1f32(inverse.data(), device, back);
    EXPECT_NEAR(back[0], nearCentre[0], 2e-5);
    EXPECT_NEAR(back[1], nearCentre[1], 2e-5);

    // Distortion is undone by two iterations. This point lies so far from the centre that the second one
    // makes a difference.
    const float strong[] = {1 / 500.f, 1 / 400.f, 320, 240, -0.3f, 0.15f, 0.002f, -0.003f},
                corner[] = {600, 60};
    // Without any correction for distortion the result would be (600 - 320) / 500 = 0.56 and (60 -
    // 240) / 400 = -0.45.
    nmbGeomUndistortPoint2x1f32(strong, corner, back);
    EXPECT_NEAR(back[0], 0.65297, 2e-5);
    EXPECT_NEAR(back[1], -0.52439, 2e-5);
}

// Functions for many points must have the results of those for single points, for any strides and counts.
TEST_P(Cameras, BatchesAreManySinglePoints)
{
    const float pose[] = {1, 0, 0, 0.5f, 0, 1, 0, -0.25f, 0, 0, 1, 2};
    for (const uint32_t gap : {0u, 1u})
        for (uint32_t n = 1; n < 12; ++n) {
            const uint32_t planar = 2 + gap, scene = 3 + gap;
            // The buffers start out equal and hold one float more than needed. Whole buffers are
            // compared later, so a write into the gaps between points or behind the last one shows
            // up.
            std::vector<float> from(n * planar), xyz(n * scene), expected(n * planar + 1, 7),
                result = expected, expectedDevice = expected, device = expected;
            for (size_t i = 0; i < from.size(); ++i)
                from[i] = float(i) / 16 - 0.5f;
            for (size_t i = 0; i < xyz.size(); ++i)
                xyz[i] = float(i * 5 % 7) - 3;
            if (n > 2)
                xyz[1 * scene + 2] = -2; // the pose adds 2: a depth of 0
            nmbGeomDistortPoint2xNf32(camera, from.data(), planar * 4, n, result.data(), planar * 4);
            for (uint32_t i = 0; i < n; ++i)
                nmbGeomDistortPoint2x1f32(camera, &from[i * planar], &expected[i * planar]);
            EXPECT_EQ(result, expected);
            // The focal lengths aren't inverted here, so the results aren't real positions. That
            // doesn't matter, as they are only compared with those of the function for single
            // points, which gets the same camera.
            nmbGeomUndistortPoint2xNf32(camera, from.data(), planar * 4, n, result.data(), planar * 4);
            for (uint32_t i = 0; i < n; ++i)
                nmbGeomUndistortPoint2x1f32(camera, &from[i * planar], &expected[i * planar]);
            EXPECT_EQ(result, expected);

            std::vector<uint32_t> inFront(n), expectedInFront(n);
            // A point with a depth of 0 gets no coordinates and keeps what its buffers held. That
            // compares equal because result and expected agree from the step before, and device
            // and expectedDevice still hold 7.
            nmbGeomProjectPoint3xNf32(pose, camera, xyz.data(), scene * 4, n, result.data(), device.data(),
                                      planar * 4, inFront.data());
            for (uint32_t i = 0; i < n; ++i)
                expectedInFront[i] = uint32_t(nmbGeomProjectPoint3x1f32(
                    pose, camera, &xyz[i * scene], &expected[i * planar], &expectedDevice[i * planar]));
            EXPECT_EQ(result, expected);
            EXPECT_EQ(device, expectedDevice);
            EXPECT_EQ(inFront, expectedInFront);
        }
}

// Neither point is in front, so both calls return 0, but they differ in what they write. At depth
// 0 the outputs stay as they were, while at depth -1 the division is still done and gives 1 / -1 =
// -1. The device coordinates may be left out by passing null.
TEST_P(Cameras, PointsBehindAndBesideTheCamera)
{
    const float pose[] = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0};
    const float behind[] = {1, 2, -1}, beside[] = {1, 2, 0};
    float seen[] = {7, 7}, device[] = {7, 7};
    EXPECT_EQ(nmbGeomProjectPoint3x1f32(pose, camera, beside, seen, device), 0);
    EXPECT_EQ(seen[0], 7);
    EXPECT_EQ(device[1], 7);
    EXPECT_EQ(nmbGeomProjectPoint3x1f32(pose, camera, behind, seen, device), 0);
    EXPECT_NEAR(seen[0], -1, 2e-5);
    EXPECT_EQ(nmbGeomProjectPoint3x1f32(pose, camera, behind, seen, nullptr), 0);
}

using Pose = std::array<float, 12>;

// Scene points seen by a camera without distortion.
struct Scene {
    // points holds three floats per point and seen two, namely x and y divided by depth. No point
    // may have a depth of 0 under the given pose.
    std::vector<float> points, seen;
    std::vector<uint16_t> indices;

    Scene(std::vector<float> scene, const Pose& pose) : points(std::move(scene))
    {
        for (size_t i = 0; i < points.size(); i += 3) {
            // r is the index of the first element of a matrix row, hence 0, 4 and 8 for x, y and
            // depth.
            const auto row = [&](size_t r) {
                return pose[r] * points[i] + pose[r + 1] * points[i + 1] + pose[r + 2] * points[i + 2] +
                       pose[r + 3];
            };
            seen.insert(seen.end(), {row(0) / row(8), row(4) / row(8)});
        }
        indices.resize(points.size() / 3);
        std::iota(indices.begin(), indices.end(), 0);
    }

    // The record only points into this scene, which must therefore outlive it. Changing elements
    // of seen later also changes what the record refers to. The strides count floats here, unlike
    // those of the functions for many points, which count bytes.
    nmbCorrespondences record() const
    {
        return {.from = points.data(),
                .to = seen.data(),
                .fromStride = 3,
                .toStride = 2,
                .numCorrespondences = 0,
                .indices = indices.data(),
                .numIndices = uint32_t(indices.size())};
    }
};

// Makes a grid of 27 points with coordinates -1, 0 and 1, in which x changes fastest. For example,
// i = 5 gives (1, 0, -1), and i = 13 gives the origin.
std::vector<float> cube()
{
    std::vector<float> points;
    for (int i = 0; i < 27; ++i)
        for (const int c : {i % 3, i / 3 % 3, i / 9})
            points.push_back(float(c - 1));
    return points;
}

void expectNear(const float* pose, const Pose& expected, double tolerance)
{
    for (size_t i = 0; i < 12; ++i)
        EXPECT_NEAR(pose[i], expected[i], tolerance) << "element " << i;
}

constexpr Pose facing = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 5};
// Compared with facing, this is turned by 0.1 radians around the viewing axis and shifted by 0.2,
// -0.1 and 0.3.
const Pose start = {
    std::cos(0.1f), -std::sin(0.1f), 0, 0.2f, std::sin(0.1f), std::cos(0.1f), 0, -0.1f, 0, 0, 1, 5.3f};

TEST_P(Cameras, RefinementFindsThePose)
{
    const Scene scene(cube(), facing);
    nmbCorrespondences record = scene.record();
    Pose pose = {};
    EXPECT_LT(nmbGeomPoseRefineGNf32(&record, 5, 20, 0, start.data(), pose.data()), 1e-6);
    expectNear(pose.data(), facing, 1e-5);
    // With a maximum of 0 iterations the initial pose comes back unchanged, together with its
    // error.
    const float error = nmbGeomPoseRefineGNf32(&record, 5, 0, 0, start.data(), pose.data());
    EXPECT_GT(error, 0.01);
    EXPECT_EQ(pose, start);
    // Five correspondences are too few for the refinement, which reports that by -1.
    record.numIndices = 5;
    EXPECT_EQ(nmbGeomPoseRefineGNf32(&record, 5, 20, 0, start.data(), pose.data()), -1);
}

TEST_P(Cameras, StepsIgnoreOutliers)
{
    Scene scene(cube(), facing);
    // Spoils x of point 0 and y of point 4. Unless both were left out of the steps, the pose
    // couldn't come within 1e-4 of the true one.
    scene.seen[0] += 0.5f;
    scene.seen[2 * 4 + 1] -= 0.4f;
    const nmbCorrespondences record = scene.record();
    constexpr uint32_t n = 27;
    float projected[2 * n], residuals[2 * n], invDepths[n], errors[n];
    Pose pose = start;
    for (int i = 0; i < 5; ++i) {
        // Each step changes pose in place, which makes the four arrays outdated, so they are
        // evaluated again every time.
        nmbGeomPoseEvaluateErrorf32(&record, pose.data(), projected, residuals, invDepths, errors);
        ASSERT_EQ(nmbGeomPoseOptimizeGNf32(projected, residuals, invDepths, errors, n, pose.data()), 0);
    }
    expectNear(pose.data(), facing, 1e-4);

    uint16_t inliers[n];
    uint32_t count;
    EXPECT_EQ(nmbGeomPoseEvaluatef32(&record, pose.data(), 1e-6f, inliers, &count), -1);
    EXPECT_EQ(count, n - 2);
    // inliers lists the numbers of the accepted points. Point 0 is an outlier, so the list begins
    // with 1.
    EXPECT_EQ(inliers[0], 1);

    // A point without a projection, because its depth is 0, has no weight.
    std::copy_n(start.begin(), 12, pose.begin());
    nmbGeomPoseEvaluateErrorf32(&record, pose.data(), projected, residuals, invDepths, errors);
    // A weight of 0 wouldn't be enough if it were multiplied with these values, as 0 * NAN is NAN
    // and would spread to the whole pose. The point has to be kept out of the sums.
    projected[1] = residuals[1] = errors[1] = NAN;
    invDepths[1] = INFINITY;
    ASSERT_EQ(nmbGeomPoseOptimizeGNf32(projected, residuals, invDepths, errors, n, pose.data()), 0);
    EXPECT_NEAR(pose[11], 5, 0.1);
}

// The start lies so far from the result that a wrong derivative or weight would show.
TEST_P(Cameras, OneStep)
{
    std::vector<float> points = cube();
    // Drops the last corner, (1, 1, 1), so that the points no longer lie symmetrically around the
    // origin.
    points.resize(3 * 26);
    const Scene scene(points, {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 3});
    const float c = std::cos(0.4f), s = std::sin(0.4f);
    const Pose from = {c, -s, 0, 0.5f, s, c, 0, -0.3f, 0, 0, 1, 3.6f};
    const nmbCorrespondences record = scene.record();
    float projected[52], residuals[52], invDepths[26], errors[26], step[12];
    nmbGeomPoseEvaluateErrorf32(&record, from.data(), projected, residuals, invDepths, errors);
    // This function returns the step as a matrix of its own, whereas nmbGeomPoseOptimizeGNf32
    // applies it to a pose.
    ASSERT_EQ(nmbGeomPoseUpdatef32(projected, residuals, invDepths, errors, 26, step), 0);
    expectNear(step,
               {0.88440f, 0.46637f, 0.01845f, -0.33917f, -0.46622f, 0.88459f, -0.01203f, 0.71104f, -0.02193f,
                0.00204f, 0.99976f, -0.44273f},
               1e-4);

    // Without residuals there is nothing to correct, so the step must be exactly the identity. The
    // errors are set to 1 because with errors of 0 as well no step is computed, as
    // NoStepWithoutAScale shows.
    std::fill_n(residuals, 52, 0.0f);
    std::fill_n(errors, 26, 1.0f);
    ASSERT_EQ(nmbGeomPoseUpdatef32(projected, residuals, invDepths, errors, 26, step), 0);
    expectNear(step, {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0}, 0);
}

TEST_P(Cameras, RefinementReturnsTheBestPose)
{
    const Pose truth = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 3};
    Scene scene(cube(), truth);
    nmbCorrespondences record = scene.record();
    const auto refine = [&](int32_t least, int32_t most, const Pose& from, Pose& to) {
        return nmbGeomPoseRefineGNf32(&record, least, most, 0, from.data(), to.data());
    };
    Pose aside = truth, once, result;
    aside[3] = 0.1f;
    // Turned by 1.9 radians, about 109 degrees, around the vertical axis. All points still lie in
    // front of the camera, at depths above 1.7.
    const Pose turned = {std::cos(1.9f),  0, std::sin(1.9f), 0.3f, 0, 1, 0, 0,
                         -std::sin(1.9f), 0, std::cos(1.9f), 3};
    // The first step makes the error larger. With a minimum of 1 iteration the refinement ends there and
    // returns the error of the initial pose; with 30 it goes on and finds the true one.
    EXPECT_NEAR(refine(1, 30, turned, result), 0.18, 0.01);
    EXPECT_LT(refine(30, 30, turned, result), 1e-6);

    float projected[54], residuals[54], invDepths[27], errors[27];
    nmbGeomPoseEvaluateErrorf32(&record, aside.data(), projected, residuals, invDepths, errors);
    once = aside;
    nmbGeomPoseOptimizeGNf32(projected, residuals, invDepths, errors, 27, once.data());
    // The maximum wins over a larger minimum: 9 and 1 give exactly one iteration. Its result must
    // equal the single step made by hand, bit for bit.
    refine(9, 1, aside, result);
    EXPECT_EQ(result, once);

    // Three outliers have no weight in the steps but count in the error, so that no step makes it smaller.
    for (const size_t i : {4, 13, 22})
        scene.seen[2 * i] += 3;
    // These outliers lie on the viewing axis and are now seen at x = 3. Shifting the pose by 0.6
    // brings it closer to them: the squared distances of all points sum up to about 24.5 here but
    // to 3 * 9 = 27 at the true pose. Every step towards the truth thus looks worse, and the
    // initial pose is returned.
    aside[3] = 0.6f;
    const float before =
        nmbGeomPoseEvaluateErrorf32(&record, aside.data(), projected, residuals, invDepths, errors);
    EXPECT_EQ(refine(5, 20, aside, result), before);
    EXPECT_EQ(result, aside);
}

TEST_P(Cameras, ErrorsAreMeansAndInliersLieBelowTheThreshold)
{
    const Pose identity = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0};
    std::vector<float> points;
    for (int i = 0; i < 5; ++i)
        points.insert(points.end(), {0, 0, 1});
    Scene scene(points, identity);
    // All five points project to (0, 0) but are seen at (0.5, 0). The error is 0.5 as well, as for
    // each single point, and not the sum of 2.5.
    for (size_t i = 0; i < 10; i += 2)
        scene.seen[i] = 0.5f;
    const nmbCorrespondences record = scene.record();
    float projected[10], residuals[10], invDepths[5], errors[5];
    EXPECT_FLOAT_EQ(
        nmbGeomPoseEvaluateErrorf32(&record, identity.data(), projected, residuals, invDepths, errors), 0.5f);
    uint16_t inliers[5];
    // Starting from 9 shows that the count is really written when there are no inliers.
    uint32_t count = 9;
    EXPECT_EQ(nmbGeomPoseEvaluatef32(&record, identity.data(), 0.25f, inliers, &count), -1);
    EXPECT_EQ(count, 0u);
}

// A result of 1 means that no step could be computed, be it for zero errors or for no points at
// all, and -1 that an argument is missing. The pose stays untouched in all three cases.
TEST_P(Cameras, NoStepWithoutAScale)
{
    const float projected[] = {0, 1, 0, 0, 0, 1}, zeros[6] = {};
    Pose pose = start;
    EXPECT_EQ(nmbGeomPoseOptimizeGNf32(projected, zeros, zeros, zeros, 3, pose.data()), 1);
    EXPECT_EQ(nmbGeomPoseOptimizeGNf32(projected, zeros, zeros, zeros, 0, pose.data()), 1);
    EXPECT_EQ(nmbGeomPoseOptimizeGNf32(projected, zeros, zeros, nullptr, 3, pose.data()), -1);
    EXPECT_EQ(pose, start);
}

TEST_P(Cameras, PoseFromThreePoints)
{
    const Pose pose = {1, 0, 0, 0.2f, 0, 1, 0, 0.1f, 0, 0, 1, 2};
    const Scene scene({0, 0, 0, 1, 0, 0, 0, 1, 0.5f}, pose);
    nmbCorrespondences record = scene.record();
    // Room for four poses of 12 floats, the most that three points can yield.
    float poses[48];
    int32_t count = -1;
    nmbGeom3PointPoseEstimatef32(&record, poses, &count);
    ASSERT_GT(count, 0);
    double closest = 1;
    for (int32_t k = 0; k < count; ++k) {
        // A solution is judged by its worst element. Three points may fit several poses, so it is
        // enough that one of them is the true pose.
        double worst = 0;
        for (size_t i = 0; i < 12; ++i)
            worst = larger(worst, std::abs(double(poses[12 * size_t(k) + i]) - pose[i]));
        closest = std::min(closest, worst);
    }
    EXPECT_LT(closest, 1e-3);

    const float* const first = record.from;
    const Scene steep({-1, -1, -1, 0, -1, -1, 0, 1, 0}, {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 2});
    record.from = steep.points.data();
    record.to = steep.seen.data();
    // The estimate uses the first three correspondences in their order and ignores the indices. If
    // it followed these, it would get the same point three times. The pointer itself must still
    // not be null.
    const uint16_t unread[] = {2, 2, 2};
    record.indices = unread;
    nmbGeom3PointPoseEstimatef32(&record, poses, &count);
    EXPECT_EQ(count, 3) << "a fourth one has the second point behind the camera";

    const Scene ambiguous({0.17f, -1, -0.94f, -0.75f, -0.65f, 0.05f, -0.96f, 0.87f, 0.6f},
                          {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 3});
    record.from = ambiguous.points.data();
    record.to = ambiguous.seen.data();
    nmbGeom3PointPoseEstimatef32(&record, poses, &count);
    ASSERT_EQ(count, 4);
    for (size_t k = 0; k < 4; ++k) {
        Pose found;
        std::copy_n(poses + 12 * k, 12, found.begin());
        EXPECT_NEAR(std::hypot(found[0], found[1], found[2]), 1, 1e-3) << "pose " << k;
        // Every solution must project the three points to where they were seen, even if it isn't
        // the pose that the scene was made with.
        const Scene again(ambiguous.points, found);
        for (size_t i = 0; i < 6; ++i)
            EXPECT_NEAR(again.seen[i], ambiguous.seen[i], 1e-3) << "pose " << k;
    }
    record.from = first;

    // Image points on one straight line, here (0, 0), (1, 1) and (2, 2), yield no pose.
    const float line[] = {0, 0, 1, 1, 2, 2};
    record.to = line;
    nmbGeom3PointPoseEstimatef32(&record, poses, &count);
    EXPECT_EQ(count, 0);
}

TEST(Quartic, RealRoots)
{
    // The arguments are the coefficients below the leading 1, from the cubic one down to the
    // constant. Only the first count elements of found are read.
    const auto roots = [](float k3, float k2, float k1, float k0) {
        float found[4];
        const int count = find_quartic_real_roots(k3, k2, k1, k0, found);
        return std::vector<float>(found, found + count);
    };
    // x^4 - 5x^2 + 4 is (x^2 - 4)(x^2 - 1). The roots come in pairs rather than sorted, and a
    // double root is listed twice, as the next line shows for (x^2 - 1)^2.
    EXPECT_EQ(roots(0, -5, 0, 4), (std::vector<float>{-2, 2, -1, 1}));
    EXPECT_EQ(roots(0, -2, 0, 1), (std::vector<float>{-1, 1, -1, 1}));
    EXPECT_EQ(roots(0, 0, 0, 1), std::vector<float>());
    EXPECT_EQ(roots(-2, 0, 0, 0), std::vector<float>());
    const std::pair<std::vector<float>, std::array<float, 4>> cases[] = {
        // Roots that are symmetric around their mean make the equation biquadratic.
        {roots(-10, 35, -50, 24), {1, 4, 2, 3}},
        {roots(-11, 41, -61, 30), {3, 5, 1, 2}},
        {roots(-14.75f, 80.3125f, -191.015625f, 166.9921875f), {3.75f, 3.75f, 2.5f, 4.75f}}};
    for (const auto& [found, expected] : cases) {
        ASSERT_EQ(found.size(), 4u);
        for (size_t i = 0; i < 4; ++i)
            EXPECT_NEAR(found[i], expected[i], 2e-3);
    }
}

TEST(CameraChecks, LogTheirCondition)
{
    // The captured messages are expected without this prefix, so their texts begin in the middle
    // of the function name. Each call with null arguments must log its condition once and return
    // without reading through them.
    CapturedLog log("E nimbro_lib_log: Assertion failed @nmbGeom");
    nmbGeomDistortPoint2x1f32(nullptr, nullptr, nullptr);
    nmbGeomDistortPoint2xNf32(nullptr, nullptr, 0, 0, nullptr, 0);
    nmbGeomUndistortPoint2x1f32(nullptr, nullptr, nullptr);
    nmbGeomUndistortPoint2xNf32(nullptr, nullptr, 0, 0, nullptr, 0);
    nmbGeomProjectPoint3xNf32(nullptr, nullptr, nullptr, 0, 0, nullptr, nullptr, 0, nullptr);
    nmbGeom3PointPoseEstimatef32(nullptr, nullptr, nullptr);
    EXPECT_EQ(log.take(),
              (std::vector<std::string>{
                  "DistortPoint2x1f32: cameraCalibration && xyDevice && xyCamera\n",
                  "DistortPoint2xNf32: cameraCalibration && xyDevice && xyCamera\n",
                  "UndistortPoint2x1f32: cameraCalibration && xyDevice && xyCamera\n",
                  "UndistortPoint2xNf32: cameraCalibration && xyDevice && xyCamera\n",
                  "ProjectPoint3xNf32: pose && cameraCalibration && xyz && xyDevice && xyCamera && inFront\n",
                  "3PointPoseEstimatef32: corrs && corrs->from && corrs->to && corrs->indices && pose && "
                  "numPoses\n"}));
}

} // namespace
