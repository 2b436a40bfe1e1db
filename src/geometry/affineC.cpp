/*
 * Fits an affine transform to matches by least squares, finds the matches that agree with one, and
 * inverts one. A transform is nine floats in rows, and the last row is taken as 0, 0, 1 without
 * being read.
 */
#include "geometry/correspondences.h"
#include "geometry/fits.h"
#include "geometry/functions.h"

#include <algorithm>

using namespace nmb::geometry;

void nmbGeomAffineFitf32C(const nmbCorrespondences* corrs, float* affine)
{
    // With fewer than three matches, too few for six unknowns, the result stays all zeros,
    // affine[8] included.
    std::fill_n(affine, 9, 0.0f);
    if (corrs->numIndices < 3)
        return;
    AffineSums<float> s;
    eachMatch(*corrs, [&](Match m) { s.add(m.from[0], m.from[1], m.to[0], m.to[1]); });
    const float n = static_cast<float>(corrs->numIndices);
    // The two output rows share no unknowns, so the same 3 x 3 block appears twice.
    float left[6][6] = {{s.xx, s.xy, s.x},          {s.xy, s.yy, s.y},          {s.x, s.y, n},
                        {0, 0, 0, s.xx, s.xy, s.x}, {0, 0, 0, s.xy, s.yy, s.y}, {0, 0, 0, s.x, s.y, n}};
    const float right[6] = {s.ux, s.uy, s.u, s.vx, s.vy, s.v};
    float work[6];
    nmbSolveCholeskyf32C(left[0], right, work, 6, affine);
    affine[8] = 1;
}

int nmbGeomAffineEvaluatef32C(const nmbCorrespondences* corrs, const float* affine, float threshold,
                              uint16_t* inliers, uint32_t* numInliers)
{
    return collectInliers(*corrs, inliers, nullptr, numInliers, [=](Match m) {
        const float x = m.from[0], y = m.from[1];
        const float error = squaredLength((affine[2] + (affine[0] * x + affine[1] * y)) - m.to[0],
                                          (affine[5] + (affine[3] * x + affine[4] * y)) - m.to[1]);
        // The error is a squared distance, so a threshold of 9 admits less than 3 units.
        return Verdict{error, error < threshold};
    });
}

nmbResult nmbInvertAffineTransformf32C(const float* affine, float* inverse)
{
    const float a = affine[0], b = affine[1], c = affine[2];
    const float d = affine[3], e = affine[4], f = affine[5];
    const float determinant = a * e - b * d;
    // A zero determinant gives zeros before the last 1, and still NIMBRO_RESULT_OK.
    const float r = determinant == 0 ? 0 : 1 / determinant;
    const float result[] = {
        r * e, -(r * b), f * (r * b) - (r * e) * c, -(r * d), r * a, (r * d) * c - (r * a) * f, 0, 0, 1};
    // Copied only after all inputs are read, so inverse may be affine itself.
    std::copy_n(result, 9, inverse);
    return NIMBRO_RESULT_OK;
}
