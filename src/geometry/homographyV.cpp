/*
 * Fits and evaluates homographies with NEON. The fit differs from the portable one in how it adds
 * up the matches; the equations are solved by portable code, with the same change to double
 * precision on failure. The evaluation takes four matches at a time and any that are left singly,
 * both through Transfer, so that a match is judged by the same formula in either case.
 */
#include "geometry/correspondencesV.h"
#include "geometry/fits.h"
#include "geometry/functions.h"

#include <algorithm>

using namespace nmb::geometry;

namespace {

// The squared error of a transformed point and its limit, both multiplied by W * W, which saves a division. W
// is the third homogeneous coordinate.
template <class Number>
struct Transfer {
    Number error, limit;

    // Number is a float or a vector of four; the operators work on both. The terms are added in
    // another order than in the portable variant, so rounding can differ, and a match very close
    // to the limit may get another verdict there.
    Transfer(const float* h, float threshold, Number x, Number y, Number u, Number v)
    {
        const Number W = (h[8] + h[6] * x) + h[7] * y;
        error = squaredLength(((h[2] + h[0] * x) + h[1] * y) - u * W, ((h[5] + h[3] * x) + h[4] * y) - v * W);
        // If W is 0, the limit is 0 too, and as a squared error isn't below 0, the match is no
        // inlier.
        limit = threshold * (W * W);
    }
};

} // namespace

void nmbGeomHomographyFitf32V(const nmbCorrespondences* corrs, float* homography)
{
    std::fill_n(homography, 9, 0.0f);
    if (corrs->numIndices < 4)
        return;
    HomographyEquations<float> equations(sumUp<HomographySums>(*corrs),
                                         static_cast<float>(corrs->numIndices));
    float work[8];
    if (nmbSolveCholeskyf32C(equations.left[0], equations.right, work, 8, homography))
        homography[8] = 1;
    else
        nmbGeomHomographyFitDPf32C(corrs, homography);
}

int nmbGeomHomographyEvaluatef32_v2V(const nmbCorrespondences* corrs, const float* homography,
                                     float threshold, uint16_t* inliers, float* errors, uint32_t* numInliers)
{
    return collectInliersInFours(
        *corrs, inliers, errors, numInliers,
        [=](const uint16_t* numbers) {
            // numbers points to the indices of four matches, whose coordinates are gathered into
            // one vector for x and one for y.
            const Four2 from = load2(corrs->from, corrs->fromStride, numbers);
            const Four2 to = load2(corrs->to, corrs->toStride, numbers);
            const Transfer<float32x4_t> t(homography, threshold, from.x, from.y, to.x, to.y);
            return Verdicts{t.error, vcltq_f32(t.error, t.limit)};
        },
        [=](Match m) {
            const Transfer<float> t(homography, threshold, m.from[0], m.from[1], m.to[0], m.to[1]);
            return Verdict{t.error, t.error < t.limit};
        });
}

int nmbGeomHomographyEvaluatef32V(const nmbCorrespondences* corrs, const float* homography, float threshold,
                                  uint16_t* inliers, uint32_t* numInliers)
{
    return nmbGeomHomographyEvaluatef32_v2V(corrs, homography, threshold, inliers, nullptr, numInliers);
}
