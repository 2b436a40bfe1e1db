/*
 * Fits a homography to matches by least squares and counts the matches that agree with one. The
 * fit adds up sums over the matches, builds 8 normal equations from them and solves these by
 * Cholesky's method, first in single precision, then in double precision if that fails. The last
 * coefficient is fixed at 1, which leaves 8 unknowns; as each match gives two equations, four
 * matches are the minimum.
 */
#include "geometry/cholesky.h"
#include "geometry/correspondences.h"
#include "geometry/fits.h"
#include "geometry/functions.h"

#include <algorithm>

using namespace nmb::geometry;

void nmbGeomHomographyFitf32C(const nmbCorrespondences* corrs, float* homography)
{
    std::fill_n(homography, 9, 0.0f);
    if (corrs->numIndices < 4)
        return;
    HomographySums<float> sums;
    eachMatch(*corrs, [&](Match m) { sums.add(m.from[0], m.from[1], m.to[0], m.to[1]); });
    HomographyEquations<float> equations(sums, static_cast<float>(corrs->numIndices));
    float work[8];
    // After a failure the second fit goes through the matches again and clears the homography
    // first, so numbers left by the first attempt don't survive.
    if (nmbSolveCholeskyf32(equations.left[0], equations.right, work, 8, homography))
        homography[8] = 1;
    else
        nmbGeomHomographyFitDPf32C(corrs, homography);
}

void nmbGeomHomographyFitDPf32C(const nmbCorrespondences* corrs, float* homography)
{
    if (!hasPoints(corrs) || !homography)
        return;
    std::fill_n(homography, 9, 0.0f);
    if (corrs->numIndices < 4)
        return;
    HomographySums<double> sums;
    double ux = 0, uy = 0, vx = 0, vy = 0;
    eachMatch(*corrs, [&](Match m) {
        const float x = m.from[0], y = m.from[1], u = m.to[0], v = m.to[1];
        sums.add(x, y, u, v, u * x, u * y, v * x, v * y);
        // A product of two floats is exact in double precision. These sums replace four entries of
        // the right side, whereas the sums above get products that were rounded to float.
        ux += double(u) * x;
        uy += double(u) * y;
        vx += double(v) * x;
        vy += double(v) * y;
    });
    HomographyEquations<double> equations(sums, corrs->numIndices);
    equations.right[0] = ux;
    equations.right[1] = uy;
    equations.right[3] = vx;
    equations.right[4] = vy;
    // This is set before factoring, so equations that can't be solved give eight zeros and a 1,
    // unlike the nine zeros for too few matches.
    homography[8] = 1;
    if (!factorCholesky(equations.left))
        return;
    substitute(equations.left, equations.right);
    std::transform(equations.right, equations.right + 8, homography,
                   [](double h) { return static_cast<float>(h); });
}

int nmbGeomHomographyEvaluatef32_v2C(const nmbCorrespondences* corrs, const float* homography,
                                     float threshold, uint16_t* inliers, float* errors, uint32_t* numInliers)
{
    return collectInliers(*corrs, inliers, errors, numInliers, [=](Match m) {
        const float *const h = homography, x = m.from[0], y = m.from[1];
        const float W = h[8] + (h[6] * x + h[7] * y);
        // Both sides of the comparison are multiplied by W * W, which avoids dividing by W. If W
        // is 2, the point maps to (6, 8) / 2 = (3, 4); for a match at (3, 3) the error is 4 and a
        // threshold of 1 gives the limit 4, so it isn't an inlier. The threshold is thus a squared
        // distance, and the error in the verdict is still scaled.
        const float error = squaredLength((h[2] + (h[0] * x + h[1] * y)) - W * m.to[0],
                                          (h[5] + (h[3] * x + h[4] * y)) - W * m.to[1]);
        return Verdict{error, error < W * (W * threshold)};
    });
}

int nmbGeomHomographyEvaluatef32C(const nmbCorrespondences* corrs, const float* homography, float threshold,
                                  uint16_t* inliers, uint32_t* numInliers)
{
    return nmbGeomHomographyEvaluatef32_v2C(corrs, homography, threshold, inliers, nullptr, numInliers);
}
