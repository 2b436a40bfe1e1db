/*
 * Checks the arguments of the homography functions and passes them on to the variant that Choice
 * selects. The variants dereference most pointers without a test, so each check has to come before
 * its call. Refused arguments give -1 from the evaluations and a status from the robust fit, but
 * the plain fit has no return value to report them with.
 */
#include "geometry/correspondences.h"
#include "geometry/functions.h"

using namespace nmb::geometry;

void nmbGeomHomographyFitf32(const nmbCorrespondences* corrs, float* homography)
{
    // Fewer than four matches pass this check: the variants answer them with a homography of nine
    // zeros. Strides must be at least 2, as a point has two coordinates.
    Choice<nmbGeomHomographyFitf32C> choice;
    NMB_CHECK(choice, corrs && homography && corrs->from && corrs->to && corrs->indices &&
              corrs->fromStride > 1 && corrs->toStride > 1);
    choice.call(corrs, homography);
}

int nmbGeomHomographyEvaluatef32(const nmbCorrespondences* corrs, const float* homography, float threshold,
                                 uint16_t* inliers, uint32_t* numInliers)
{
    Choice<nmbGeomHomographyEvaluatef32C> choice;
    if (!choice.accepts(hasPoints(corrs) && homography && inliers && numInliers && threshold >= 0))
        return -1;
    return choice.call(corrs, homography, threshold, inliers, numInliers);
}

int nmbGeomHomographyEvaluatef32_v2(const nmbCorrespondences* corrs, const float* homography, float threshold,
                                    uint16_t* inliers, float* errors, uint32_t* numInliers)
{
    // errors is required here, although the variants accept null for it, which is how they
    // implement the evaluation without errors. The comparison with 0 also refuses a threshold that
    // is NaN.
    Choice<nmbGeomHomographyEvaluatef32_v2C> choice;
    if (!choice.accepts(hasPoints(corrs) && homography && inliers && errors && numInliers && threshold >= 0))
        return -1;
    return choice.call(corrs, homography, threshold, inliers, errors, numInliers);
}

nmbResult nmbGeomHomographyRobustFitf32(const nmbCorrespondences* corrs, float* homography, float threshold)
{
    Choice<nmbGeomHomographyRobustFitf32C> choice;
    // nmbGeomHomographyFitf32, which does the work, refuses these arguments as well, but can't report it.
    if (!choice.accepts(hasPoints(corrs) && corrs->fromStride > 1 && corrs->toStride > 1 &&
                        corrs->numIndices >= 4 && homography))
        return NIMBRO_RESULT_BAD_ARGUMENT;
    return choice.callStatus(corrs, homography, threshold);
}
