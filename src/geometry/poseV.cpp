/*
 * Does the pose computations with four points per step on NEON vectors. Evaluating and updating
 * handle whole blocks of four first and the remaining points, three at most, with the scalar code
 * of pose.h, so both paths must keep the same formulas, comparisons and array layout. The update
 * adds the lanes of its vector sums into scalar ones before it solves the equations. Optimizing
 * and refining pass these functions to the shared templates.
 */
#include "geometry/pose.h"

#include "geometry/cholesky.h"
#include "geometry/correspondencesV.h"
#include "geometry/functions.h"
#include "lanes/inverseV.h"
#include "lanes/lanes.h"

using namespace nmb::geometry;

namespace {

// Reads four indices, so numbers must have that many left. The inverse depth is estimated instead
// of divided, so its last digits may differ from those of points handled singly.
Projection<float32x4_t> projectFour(const float* pose, const nmbCorrespondences& corrs,
                                    const uint16_t* numbers)
{
    const Four3 from = load3(corrs.from, corrs.fromStride, numbers);
    const Four2 to = load2(corrs.to, corrs.toStride, numbers);
    return {pose, from.x, from.y, from.z, to.x, to.y, estimatedInverse<2, float32x4_t>};
}

} // namespace

float nmbGeomPoseEvaluateErrorf32V(const nmbCorrespondences* corrs, const float* pose, float* projected,
                                   float* residuals, float* invDepths, float* errorsSquared)
{
    const size_t n = corrs->numIndices;
    if (!n)
        return 0;
    // Both loops write through this function, which keeps their layout the same: store puts down
    // either four numbers or one.
    const auto put = [=](size_t i, const auto& points, auto store) {
        store(projected + i, points.x);
        store(projected + n + i, points.y);
        store(residuals + i, points.residualX);
        store(residuals + n + i, points.residualY);
        store(invDepths + i, points.inverseDepth);
        store(errorsSquared + i, points.errorSquared);
    };
    size_t i = 0;
    for (; i + 4 <= n; i += 4)
        put(i, projectFour(pose, *corrs, corrs->indices + i),
            [](float* to, float32x4_t four) { vst1q_f32(to, four); });
    // With n = 10 the blocks cover points 0 to 7, and 8 and 9 follow singly. A third block would
    // read past the indices, and its x values would run into the y values that start at n.
    for (; i < n; ++i)
        put(i, project(pose, match(*corrs, corrs->indices[i])), [](float* to, float one) { *to = one; });
    float sum = 0;
    for (size_t k = 0; k < n; ++k)
        sum += errorsSquared[k];
    return std::sqrt(sum / static_cast<float>(n));
}

int nmbGeomPoseEvaluatef32V(const nmbCorrespondences* corrs, const float* pose, float threshold,
                            uint16_t* inliers, uint32_t* numInliers)
{
    return collectInliersInFours(
        *corrs, inliers, nullptr, numInliers,
        [=](const uint16_t* numbers) {
            const float32x4_t error = projectFour(pose, *corrs, numbers).errorSquared;
            // The comparison sets all bits of a lane whose squared error is below the threshold;
            // for NaN it sets none.
            return Verdicts{error, vcltq_f32(error, vdupq_n_f32(threshold))};
        },
        [=](Match m) {
            const float error = project(pose, m).errorSquared;
            return Verdict{error, error < threshold};
        });
}

int nmbGeomPoseUpdatef32V(const float* projected, const float* residuals, const float* invDepths,
                          const float* errorsSquared, uint32_t numPoints, float* deltaPose)
{
    // Missing memory isn't logged here, unlike in the portable variant; it gives 1 just as a
    // missing scale does.
    const ErrorWeights weights(errorsSquared, numPoints);
    if (weights.state != ErrorWeights::ready)
        return 1;
    const size_t n = numPoints, whole = n / 4 * 4;
    PoseSums<float32x4_t> fours;
    const float32x4_t limit = vdupq_n_f32(weights.limit), zero = vdupq_n_f32(0);
    for (size_t i = 0; i < whole; i += 4) {
        const float32x4_t error = vld1q_f32(errorsSquared + i), part = 1 - weights.inverse * error;
        const float32x4_t weight = part * part;
        // The same two conditions as in ErrorWeights::of. NaN fails both, so its lane in counts is
        // 0.
        const uint32x4_t counts = vandq_u32(vcleq_f32(error, limit), vcgtq_f32(weight, zero));
        // 0 * NaN is NaN, so for points with a weight of 0 all other numbers become 0, too.
        const auto counted = [=](float32x4_t value) {
            return vreinterpretq_f32_u32(vandq_u32(vreinterpretq_u32_f32(value), counts));
        };
        const auto load = [=](const float* from) { return counted(vld1q_f32(from + i)); };
        fours.add(load(projected), load(projected + n), load(invDepths), load(residuals), load(residuals + n),
                  counted(weight));
    }
    PoseSums<float> sums;
    for (int i = 0; i < 6; ++i) {
        for (int j = i; j < 6; ++j)
            sums.left[i][j] = total(fours.left[i][j]);
        sums.right[i] = total(fours.right[i]);
    }
    // The remaining points are added to the totals, so this must follow the assignments above,
    // which would overwrite them.
    for (size_t i = whole; i < n; ++i)
        if (const float weight = weights.of(errorsSquared[i]); weight > 0)
            sums.add(projected[i], projected[n + i], invDepths[i], residuals[i], residuals[n + i], weight);
    if (!factorCholesky(sums.left))
        return 1;
    // The solution replaces sums.right: three numbers for the rotation, then three for the
    // translation, the order poseOf expects.
    substitute(sums.left, sums.right);
    poseOf(sums.right, deltaPose);
    return 0;
}

int nmbGeomPoseOptimizeGNf32V(const float* projected, const float* residuals, const float* invDepths,
                              const float* errorsSquared, uint32_t numPoints, float* pose)
{
    return optimizePose(nmbGeomPoseUpdatef32V, projected, residuals, invDepths, errorsSquared, numPoints,
                        pose);
}

float nmbGeomPoseRefineGNf32V(const nmbCorrespondences* corrs, int32_t minIterations, int32_t maxIterations,
                              uint32_t, const float* initialPose, float* refinedPose)
{
    return refinePose(nmbGeomPoseEvaluateErrorf32V, nmbGeomPoseUpdatef32V, corrs, minIterations,
                      maxIterations, initialPose, refinedPose, [] {});
}

int nmbGeomPoseOptimizeLMf32V(void)
{
    return 0;
}
