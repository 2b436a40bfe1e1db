#include "geometry/threePointPose.h"

#include "geometry/functions.h"
#include "lanes/neon.h"

using namespace nmb::geometry;

void nmbGeom3PointPoseEstimatef32V(const nmbCorrespondences* corrs, float* pose, int32_t* numPoses)
{
    *numPoses = estimatePoses(*corrs, pose, [](float b2, float* squares, int32_t n) {
        if (n < 4)
            return depthsSingly(b2, squares, n);
        const float32x4_t square = vld1q_f32(squares), estimate = vrsqrteq_f32(square);
        const float32x4_t root = estimate * vrsqrtsq_f32(square * estimate, estimate);
        vst1q_f32(squares, std::sqrt(b2) * root);
    });
}
