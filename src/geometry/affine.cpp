/*
 * Checks the arguments for fitting, evaluating and inverting affine transforms, then passes them
 * unchanged to the chosen implementation. A rejected call returns before that implementation runs,
 * so it writes no results. The fit logs the condition, the evaluation returns -1, and the
 * inversion returns a status.
 */
#include "geometry/correspondences.h"
#include "geometry/functions.h"

using namespace nmb::geometry;

void nmbGeomAffineFitf32(const nmbCorrespondences* corrs, float* affine)
{
    Choice<nmbGeomAffineFitf32C> choice;
    if (!choice.accepts(hasPoints(corrs) && affine))
        return choice.logRejected("corrs && affine");
    choice.call(corrs, affine);
}

int nmbGeomAffineEvaluatef32(const nmbCorrespondences* corrs, const float* affine, float threshold,
                             uint16_t* inliers, uint32_t* numInliers)
{
    Choice<nmbGeomAffineEvaluatef32C> choice;
    if (!choice.accepts(hasPoints(corrs) && affine && inliers && numInliers))
        return -1;
    return choice.call(corrs, affine, threshold, inliers, numInliers);
}

nmbResult nmbInvertAffineTransformf32(const float* affine, float* inverse)
{
    Choice<nmbInvertAffineTransformf32C> choice;
    if (!choice.accepts(affine && inverse))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(affine, inverse);
}
