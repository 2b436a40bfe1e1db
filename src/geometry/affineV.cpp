#include "geometry/cholesky.h"
#include "geometry/correspondencesV.h"
#include "geometry/functions.h"
#include "geometry/transforms.h"
#include "lanes/lanes.h"

#include <algorithm>

using namespace nmb;

void nmbGeomAffineFitf32V(const nmbCorrespondences* corrs, float* affine)
{
    std::fill_n(affine, 9, 0.0f);
    const size_t n = corrs->numIndices, whole = n / 4 * 4;
    if (n < 3)
        return;
    AffineSums<float32x4_t> fours;
    for (size_t i = 0; i < whole; i += 4) {
        const Four2 from = load2(corrs->from, corrs->fromStride, corrs->indices + i);
        const Four2 to = load2(corrs->to, corrs->toStride, corrs->indices + i);
        fours.add(from.x, from.y, to.x, to.y);
    }
    AffineSums<float> s{total(fours.xx), total(fours.xy), total(fours.yy), total(fours.x),
                        total(fours.y),  total(fours.ux), total(fours.uy), total(fours.u),
                        total(fours.vx), total(fours.vy), total(fours.v)};
    for (size_t i = whole; i < n; ++i) {
        const Match m = match(*corrs, corrs->indices[i]);
        s.add(m.from[0], m.from[1], m.to[0], m.to[1]);
    }
    float left[3][3] = {{s.xx, s.xy, s.x}, {0, s.yy, s.y}, {0, 0, static_cast<float>(n)}};
    affine[8] = 1;
    if (!factorCholesky(left))
        return;
    float rows[2][3] = {{s.ux, s.uy, s.u}, {s.vx, s.vy, s.v}};
    for (size_t i = 0; i < 2; ++i) {
        substitute(left, rows[i]);
        std::copy_n(rows[i], 3, affine + 3 * i);
    }
}

int nmbGeomAffineEvaluatef32V(const nmbCorrespondences* corrs, const float* affine, float threshold,
                              uint16_t* inliers, uint32_t* numInliers)
{
    return collectInliersInFours(*corrs, inliers, nullptr, numInliers, [=](const uint16_t* numbers) {
        const Four2 from = load2(corrs->from, corrs->fromStride, numbers);
        const Four2 to = load2(corrs->to, corrs->toStride, numbers);
        const float32x4_t error = affineError(affine, from.x, from.y, to.x, to.y);
        return Verdicts{error, vcltq_f32(error, vdupq_n_f32(threshold))};
    });
}
