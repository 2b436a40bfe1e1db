/*
 * Computes pose errors and Gauss-Newton steps one point at a time. The evaluation projects the
 * points and fills four arrays; the update turns these into weights, sums up six equations, solves
 * them and converts the solution into a pose. Refining alternates the two through refinePose,
 * which owns the arrays.
 */
#include "geometry/pose.h"

#include "core/assertion.h"
#include "geometry/functions.h"

using namespace nmb::geometry;

namespace {

constexpr char source[] = "src/cpu/nimbroGeomC";

} // namespace

float nmbGeomPoseEvaluateErrorf32C(const nmbCorrespondences* corrs, const float* pose, float* projected,
                                   float* residuals, float* invDepths, float* errorsSquared)
{
    const size_t n = corrs->numIndices;
    if (!n)
        return 0;
    float sum = 0;
    for (size_t i = 0; i < n; ++i) {
        const Projection<float> point = project(pose, match(*corrs, corrs->indices[i]));
        projected[i] = point.x;
        // Coordinates lie in two halves, all x before all y: with n = 3, point 1 has its x at 1
        // and its y at 4.
        projected[n + i] = point.y;
        residuals[i] = point.residualX;
        residuals[n + i] = point.residualY;
        invDepths[i] = point.inverseDepth;
        errorsSquared[i] = point.errorSquared;
        sum += point.errorSquared;
    }
    return std::sqrt(sum / static_cast<float>(n));
}

int nmbGeomPoseEvaluatef32C(const nmbCorrespondences* corrs, const float* pose, float threshold,
                            uint16_t* inliers, uint32_t* numInliers)
{
    return collectInliers(*corrs, inliers, nullptr, numInliers, [=](Match m) {
        const float error = project(pose, m).errorSquared;
        // The threshold is compared with the squared error: 9 admits points closer than 3. A NaN
        // error is no inlier.
        return Verdict{error, error < threshold};
    });
}

int nmbGeomPoseUpdatef32C(const float* projected, const float* residuals, const float* invDepths,
                          const float* errorsSquared, uint32_t numPoints, float* deltaPose)
{
    const ErrorWeights weights(errorsSquared, numPoints);
    if (weights.state == ErrorWeights::noMemory)
        logAssertion(source, 155, "nErrorsSquared");
    // A median error of 0 gives no scale, so a pose that fits more than half of the points exactly
    // gets no step.
    if (weights.state != ErrorWeights::ready)
        return 1;
    PoseSums<float> sums;
    for (size_t i = 0, n = numPoints; i < n; ++i)
        if (const float weight = weights.of(errorsSquared[i]); weight > 0)
            sums.add(projected[i], projected[n + i], invDepths[i], residuals[i], residuals[n + i], weight);
    float work[6], step[6];
    // The solver returns 1 for success, the reverse of this function. It reads only the upper
    // triangle, the part that add() fills, and overwrites it.
    if (!nmbSolveCholeskyf32C(sums.left[0], sums.right, work, 6, step))
        return 1;
    poseOf(step, deltaPose);
    return 0;
}

int nmbGeomPoseOptimizeGNf32C(const float* projected, const float* residuals, const float* invDepths,
                              const float* errorsSquared, uint32_t numPoints, float* pose)
{
    return optimizePose(nmbGeomPoseUpdatef32C, projected, residuals, invDepths, errorsSquared, numPoints,
                        pose);
}

float nmbGeomPoseRefineGNf32C(const nmbCorrespondences* corrs, int32_t minIterations, int32_t maxIterations,
                              uint32_t, const float* initialPose, float* refinedPose)
{
    // Ends early once minIterations are done and the error shrinks by 5% or less: from 2 to 1.95
    // is 2.5%. The best pose is returned, not the last.
    return refinePose(nmbGeomPoseEvaluateErrorf32C, nmbGeomPoseUpdatef32C, corrs, minIterations,
                      maxIterations, initialPose, refinedPose,
                      [] { logAssertion(source, 1607, "corrInfoProjected"); });
}
