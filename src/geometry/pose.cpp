/*
 * Puts the public pose functions in front of their variants: each builds a Choice from its
 * portable function, lets it accept the arguments and then calls through it. Refused arguments
 * give -1, except in the function for three points, which returns nothing. The steps build on each
 * other: evaluating the error fills the arrays that updating and optimizing read, and refining
 * repeats both.
 */
#include "geometry/correspondences.h"
#include "geometry/functions.h"

using namespace nmb::geometry;

float nmbGeomPoseEvaluateErrorf32(const nmbCorrespondences* corrs, const float* pose, float* projected,
                                  float* residuals, float* invDepths, float* errorsSquared)
{
    Choice<nmbGeomPoseEvaluateErrorf32C> choice;
    // A root mean square is never negative, so -1 can't be confused with an error.
    if (!choice.accepts(hasPoints(corrs) && pose && projected && residuals && invDepths && errorsSquared))
        return -1;
    return choice.call(corrs, pose, projected, residuals, invDepths, errorsSquared);
}

int nmbGeomPoseEvaluatef32(const nmbCorrespondences* corrs, const float* pose, float threshold,
                           uint16_t* inliers, uint32_t* numInliers)
{
    Choice<nmbGeomPoseEvaluatef32C> choice;
    if (!choice.accepts(hasPoints(corrs) && pose && inliers && numInliers))
        return -1;
    return choice.call(corrs, pose, threshold, inliers, numInliers);
}

int nmbGeomPoseUpdatef32(const float* projected, const float* residuals, const float* invDepths,
                         const float* errorsSquared, uint32_t numPoints, float* deltaPose)
{
    Choice<nmbGeomPoseUpdatef32C> choice;
    // numPoints isn't checked: with 0 points both variants return 1 and leave deltaPose as it was.
    if (!choice.accepts(projected && residuals && invDepths && errorsSquared && deltaPose))
        return -1;
    return choice.call(projected, residuals, invDepths, errorsSquared, numPoints, deltaPose);
}

int nmbGeomPoseOptimizeGNf32(const float* projected, const float* residuals, const float* invDepths,
                             const float* errorsSquared, uint32_t numPoints, float* pose)
{
    Choice<nmbGeomPoseOptimizeGNf32C> choice;
    // pose is input and output: the step is multiplied onto it from the left, and only if it could
    // be computed.
    if (!choice.accepts(projected && residuals && invDepths && errorsSquared && pose))
        return -1;
    return choice.call(projected, residuals, invDepths, errorsSquared, numPoints, pose);
}

float nmbGeomPoseRefineGNf32(const nmbCorrespondences* corrs, int32_t minIterations, int32_t maxIterations,
                             uint32_t reserved, const float* initialPose, float* refinedPose)
{
    Choice<nmbGeomPoseRefineGNf32C> choice;
    // refinePose also returns -1 for fewer than six correspondences or without memory, and leaves
    // refinedPose unwritten then.
    if (!choice.accepts(hasPoints(corrs) && initialPose && refinedPose))
        return -1;
    return choice.call(corrs, minIterations, maxIterations, reserved, initialPose, refinedPose);
}

void nmbGeom3PointPoseEstimatef32(const nmbCorrespondences* corrs, float* pose, int32_t* numPoses)
{
    Choice<nmbGeom3PointPoseEstimatef32C> choice;
    NMB_CHECK(choice, corrs && corrs->from && corrs->to && corrs->indices && pose && numPoses);
    choice.call(corrs, pose, numPoses);
}
