#include "geometry/correspondencesV.h"
#include "geometry/functions.h"
#include "geometry/transforms.h"
#include "lanes/lanes.h"

#include <algorithm>

using namespace nmb;

void nmbGeomHomographyFitf32V(const nmbCorrespondences* corrs, float* homography)
{
    std::fill_n(homography, 9, 0.0f);
    const size_t n = corrs->numIndices, whole = n / 4 * 4;
    if (n < 4)
        return;
    HomographySums<float32x4_t> fours;
    for (size_t i = 0; i < whole; i += 4) {
        const Four2 from = load2(corrs->from, corrs->fromStride, corrs->indices + i);
        const Four2 to = load2(corrs->to, corrs->toStride, corrs->indices + i);
        fours.add(from.x, from.y, to.x, to.y);
    }
    HomographySums<float> sums{total(fours.xx),  total(fours.xy),  total(fours.yy),  total(fours.x),
                               total(fours.y),   total(fours.ux),  total(fours.uy),  total(fours.u),
                               total(fours.uxx), total(fours.uxy), total(fours.uyy), total(fours.vx),
                               total(fours.vy),  total(fours.v),   total(fours.vxx), total(fours.vxy),
                               total(fours.vyy), total(fours.qx),  total(fours.qy),  total(fours.qxx),
                               total(fours.qxy), total(fours.qyy)};
    for (size_t i = whole; i < n; ++i) {
        const Match m = match(*corrs, corrs->indices[i]);
        sums.add(m.from[0], m.from[1], m.to[0], m.to[1]);
    }
    HomographyEquations<float> equations(sums, static_cast<float>(n));
    float work[8];
    if (nmbSolveCholeskyf32C(equations.left[0], equations.right, work, 8, homography))
        homography[8] = 1;
    else
        nmbGeomHomographyFitDPf32C(corrs, homography);
}

int nmbGeomHomographyEvaluatef32_v2V(const nmbCorrespondences* corrs, const float* homography,
                                     float threshold, uint16_t* inliers, float* errors, uint32_t* numInliers)
{
    return collectInliersInFours(*corrs, inliers, errors, numInliers, [=](const uint16_t* numbers) {
        const Four2 from = load2(corrs->from, corrs->fromStride, numbers);
        const Four2 to = load2(corrs->to, corrs->toStride, numbers);
        const HomographyError<float32x4_t> e(homography, threshold, from.x, from.y, to.x, to.y);
        return Verdicts{e.error, vcltq_f32(e.error, e.limit)};
    });
}

int nmbGeomHomographyEvaluatef32V(const nmbCorrespondences* corrs, const float* homography, float threshold,
                                  uint16_t* inliers, uint32_t* numInliers)
{
    return nmbGeomHomographyEvaluatef32_v2V(corrs, homography, threshold, inliers, nullptr, numInliers);
}
