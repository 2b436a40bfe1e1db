/*
 * Does the fit and the evaluation of affine transforms with vectors. The fit sums up the matches,
 * factors one 3 x 3 matrix and solves it for both output rows. The evaluation has one function for
 * four matches at a time and one for a single match.
 */
#include "geometry/cholesky.h"
#include "geometry/correspondencesV.h"
#include "geometry/fits.h"
#include "geometry/functions.h"

#include <algorithm>

using namespace nmb::geometry;

void nmbGeomAffineFitf32V(const nmbCorrespondences* corrs, float* affine)
{
    std::fill_n(affine, 9, 0.0f);
    if (corrs->numIndices < 3)
        return;
    const AffineSums<float> s = sumUp<AffineSums>(*corrs);
    // Only the upper triangle is filled, because the matrix is symmetric.
    float left[3][3] = {{s.xx, s.xy, s.x}, {0, s.yy, s.y}, {0, 0, static_cast<float>(corrs->numIndices)}};
    affine[8] = 1;
    // When the factoring fails, the result is zeros with a 1 at the end.
    if (!factorCholesky<true>(left))
        return;
    // Both right sides use the same factors, which saves the 6 x 6 system of the portable variant.
    float rows[2][3] = {{s.ux, s.uy, s.u}, {s.vx, s.vy, s.v}};
    for (size_t i = 0; i < 2; ++i) {
        substitute<true>(left, rows[i]);
        std::copy_n(rows[i], 3, affine + 3 * i);
    }
}

int nmbGeomAffineEvaluatef32V(const nmbCorrespondences* corrs, const float* affine, float threshold,
                              uint16_t* inliers, uint32_t* numInliers)
{
    return collectInliersInFours(
        *corrs, inliers, nullptr, numInliers,
        [=](const uint16_t* numbers) {
            const Four2 from = load2(corrs->from, corrs->fromStride, numbers);
            const Four2 to = load2(corrs->to, corrs->toStride, numbers);
            // The products are added to the offset one by one, while the portable variant adds
            // them to each other first, so the rounding may differ near the threshold.
            const float32x4_t error =
                squaredLength(((affine[2] + affine[0] * from.x) + affine[1] * from.y) - to.x,
                              ((affine[5] + affine[4] * from.y) + affine[3] * from.x) - to.y);
            return Verdicts{error, vcltq_f32(error, vdupq_n_f32(threshold))};
        },
        [=](Match m) {
            const float x = m.from[0], y = m.from[1];
            const float error = squaredLength(((affine[2] + affine[0] * x) + affine[1] * y) - m.to[0],
                                              ((affine[5] + affine[3] * x) + affine[4] * y) - m.to[1]);
            return Verdict{error, error < threshold};
        });
}
