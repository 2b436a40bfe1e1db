// Gauss-Newton steps that refine a camera's pose: what the portable and the vector variant share
#pragma once

#include "core/scratch.h"
#include "geometry/camera.h"
#include "geometry/correspondences.h"

#include <algorithm>
#include <cmath>

// Does nothing and returns 0: poses aren't optimised by the method of Levenberg and Marquardt. The symbol is
// exported because other libraries may link to it.
extern "C" NIMBRO_API int nmbGeomPoseOptimizeLMf32V(void);

namespace nmb::geometry {

// The point (x, y) to which a pose projects the scene point (X, Y, Z), and the residuals from there to the
// place where the point was seen. Number is float, or a vector with a point in each lane.
template <class Number>
struct Projection {
    Number x, y, inverseDepth, residualX, residualY, errorSquared;

    template <class Invert>
    Projection(const float* pose, Number X, Number Y, Number Z, Number seenX, Number seenY, Invert invert)
    {
        inverseDepth = invert(applyRow(pose + 8, X, Y, Z));
        x = applyRow(pose, X, Y, Z) * inverseDepth;
        y = applyRow(pose + 4, X, Y, Z) * inverseDepth;
        residualX = seenX - x;
        residualY = seenY - y;
        errorSquared = residualX * residualX + residualY * residualY;
    }
};

inline Projection<float> project(const float* pose, Match m)
{
    return {pose, m.from[0], m.from[1], m.from[2], m.to[0], m.to[1], [](float depth) { return 1 / depth; }};
}

// The normal equations of a Gauss-Newton step: a small rotation and translation that bring the projected
// points closer to the places where they were seen. Only the upper triangle of left is summed up.
template <class Number>
struct PoseSums {
    Number left[6][6] = {};
    Number right[6] = {};

    // Adds a point: (x, y) is its projection, z its inverse depth.
    void add(Number x, Number y, Number z, Number residualX, Number residualY, Number weight)
    {
        // The derivatives of x and y by three angles and three shifts. x doesn't depend on the second shift,
        // nor y on the first: the terms of these zeros are left out.
        const Number xy = x * y, dx[6] = {-xy, 1 + x * x, -y, z, {}, -(x * z)},
                     dy[6] = {-(1 + y * y), xy, x, {}, z, -(y * z)};
        constexpr int zeroOfX = 4, zeroOfY = 3;
#pragma clang loop unroll(full)
        for (int i = 0; i < 6; ++i) {
            const Number weightedX = weight * dx[i], weightedY = weight * dy[i];
            const auto sum = [&](bool hasX, Number byX, bool hasY, Number byY) {
                return hasX && hasY ? weightedX * byX + weightedY * byY
                       : hasX       ? weightedX * byX
                                    : weightedY * byY;
            };
#pragma clang loop unroll(full)
            for (int j = i; j < 6; ++j) {
                const bool hasX = i != zeroOfX && j != zeroOfX, hasY = i != zeroOfY && j != zeroOfY;
                if (hasX || hasY)
                    left[i][j] += sum(hasX, dx[j], hasY, dy[j]);
            }
            right[i] += sum(i != zeroOfX, residualX, i != zeroOfY, residualY);
        }
    }
};

// The weights of points by their squared errors: Tukey's biweight, scaled by the median error. Squared errors
// beyond limit have a weight of 0.
class ErrorWeights {
public:
    enum State { ready, noScale, noMemory } state = noScale;

    ErrorWeights(const float* errorsSquared, uint32_t n)
    {
        if (!n)
            return;
        const Scratch<float> sorted(n, unalignedScratch);
        state = sorted ? noScale : noMemory;
        if (!sorted)
            return;
        // NaN can't be ordered, so it counts as infinite.
        std::transform(errorsSquared, errorsSquared + n, &sorted[0],
                       [](float e) { return e < INFINITY ? e : INFINITY; });
        std::nth_element(&sorted[0], sorted + n / 2, sorted + n);
        const float count = static_cast<float>(n);
        const float factor = (1 + 5 / ((count + count) - 6)) * 1.4826f;
        const float scale = static_cast<float>(std::sqrt(double(sorted[n / 2])) * double(factor)) * 4.6851f;
        limit = scale * scale;
        inverse = 1 / limit;
        if (limit > 0)
            state = ready;
    }

    // The weight of a point with this squared error; 0 for NaN, too
    float of(float errorSquared) const
    {
        const float part = 1 - inverse * errorSquared, weight = part * part;
        return errorSquared <= limit && weight > 0 ? weight : 0;
    }

    float limit = 0, inverse = 0;
};

// Turns a step into a pose, by the exponential map. The step has a rotation vector (axis times angle) and the
// velocity of a translation that goes on during the rotation.
inline void poseOf(const float (&step)[6], float* pose)
{
    const float *const w = step, *const u = step + 3;
    const float angle = std::sqrt((w[0] * w[0] + w[1] * w[1]) + w[2] * w[2]);
    float qw = 1, factor = 1;
    if (angle > 0) {
        const float half = angle * 0.5f;
        factor = static_cast<float>(std::sin(double(half)) / double(angle));
        qw = std::cos(half);
    }
    const float qx = factor * w[0], qy = factor * w[1], qz = factor * w[2];
    float t[3] = {u[0], u[1], u[2]};
    if (angle != 0) {
        const float r = 1 / angle;
        const double rr = r * r;
        const float a = static_cast<float>((1 - std::cos(double(angle))) * rr);
        const float b = static_cast<float>(rr * (1 - double(r) * std::sin(double(angle))));
        const auto cross = [=](const float* v, float* to) {
            to[0] = w[1] * v[2] - w[2] * v[1];
            to[1] = w[2] * v[0] - w[0] * v[2];
            to[2] = w[0] * v[1] - w[1] * v[0];
        };
        float once[3], twice[3];
        cross(u, once);
        cross(once, twice);
        for (int i = 0; i < 3; ++i)
            t[i] = (u[i] + a * once[i]) + b * twice[i];
    }
    const float result[] = {
        1 - 2 * (qy * qy + qz * qz), 2 * (qx * qy - qw * qz),     2 * (qx * qz + qw * qy),     t[0],
        2 * (qx * qy + qw * qz),     1 - 2 * (qx * qx + qz * qz), 2 * (qy * qz - qw * qx),     t[1],
        2 * (qx * qz - qw * qy),     2 * (qy * qz + qw * qx),     1 - 2 * (qx * qx + qy * qy), t[2]};
    std::copy_n(result, 12, pose);
}

// Replaces pose by delta * pose.
inline void applyIncrement(const float* delta, float* pose)
{
    float old[12];
    std::copy_n(pose, 12, old);
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 4; ++j) {
            const float* const d = delta + 4 * i;
            const float moved = (d[0] * old[j] + d[1] * old[4 + j]) + d[2] * old[8 + j];
            pose[4 * i + j] = j == 3 ? moved + d[3] : moved;
        }
}

using UpdatePose = decltype(nmbGeomPoseUpdatef32);
using EvaluatePose = decltype(nmbGeomPoseEvaluateErrorf32);

inline int optimizePose(UpdatePose update, const float* projected, const float* residuals,
                        const float* invDepths, const float* errorsSquared, uint32_t numPoints, float* pose)
{
    float delta[12];
    const int result = update(projected, residuals, invDepths, errorsSquared, numPoints, delta);
    if (result == 0)
        applyIncrement(delta, pose);
    return result;
}

// Does what nmbGeomPoseRefineGNf32 says. Calls reportNoMemory() when there is no memory.
template <class Report>
float refinePose(EvaluatePose evaluate, UpdatePose update, const nmbCorrespondences* corrs,
                 int32_t minIterations, int32_t maxIterations, const float* initialPose, float* refinedPose,
                 Report&& reportNoMemory)
{
    const size_t n = corrs->numIndices;
    if (n < 6)
        return -1;
    const Scratch<float> memory(Size(corrs->numIndices) * 6, unalignedScratch);
    if (!memory) {
        reportNoMemory();
        return -1;
    }
    float *const projected = memory, *const invDepths = memory + 2 * n, *const residuals = memory + 3 * n,
                 *const errorsSquared = memory + 5 * n;
    const auto errorOf = [&](const float* pose) {
        return evaluate(corrs, pose, projected, residuals, invDepths, errorsSquared);
    };
    float pose[12], best[12];
    std::copy_n(initialPose, 12, pose);
    std::copy_n(initialPose, 12, best);
    float bestError = errorOf(pose), previous = bestError;
    for (int32_t i = 1; i <= maxIterations; ++i) {
        if (optimizePose(update, projected, residuals, invDepths, errorsSquared, corrs->numIndices, pose) !=
            0)
            break;
        const float error = errorOf(pose);
        if (error < bestError) {
            bestError = error;
            std::copy_n(pose, 12, best);
        }
        if (i >= minIterations && 1 - error / previous <= 0.05f)
            break;
        previous = error;
    }
    std::copy_n(best, 12, refinedPose);
    return bestError;
}

} // namespace nmb::geometry
