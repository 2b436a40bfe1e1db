/*
 * Chooses where lens distortion, its inverse and the projection of 3D points run, for one point or
 * for many. The rules for the accelerators come first and only steer the choice; the check of the
 * pointers then decides whether the call runs at all. Strides and point counts go to the
 * implementation as they are given.
 */
#include "geometry/functions.h"

using namespace nmb::geometry;

void nmbGeomDistortPoint2x1f32(const float* cameraCalibration, const float* xyCamera, float* xyDevice)
{
    Choice<nmbGeomDistortPoint2x1f32C> choice;
    // multiples() holds for null too, so the pointers are tested by themselves. Otherwise a call
    // with null could be traced as one for the GPU before NMB_CHECK rejects it.
    choice.gpuNeeds(cameraCalibration && xyDevice && xyCamera && multiples(16, cameraCalibration));
    choice.dspNeeds(multiples(8, cameraCalibration));
    NMB_CHECK(choice, cameraCalibration && xyDevice && xyCamera);
    choice.call(cameraCalibration, xyCamera, xyDevice);
}

void nmbGeomUndistortPoint2x1f32(const float* cameraCalibration, const float* xyDevice, float* xyCamera)
{
    Choice<nmbGeomUndistortPoint2x1f32C> choice;
    // Here the points must be aligned as well: an address ending in 8 leaves 8 & 15 = 8 and fails
    // the rule.
    choice.gpuNeeds(cameraCalibration && xyDevice && xyCamera &&
                    multiples(16, cameraCalibration, xyDevice, xyCamera));
    choice.dspNeeds(multiples(8, cameraCalibration));
    NMB_CHECK(choice, cameraCalibration && xyDevice && xyCamera);
    choice.call(cameraCalibration, xyDevice, xyCamera);
}

void nmbGeomDistortPoint2xNf32(const float* cameraCalibration, const float* xyCamera, uint32_t srcStride,
                               uint32_t numPoints, float* xyDevice, uint32_t dstStride)
{
    Choice<nmbGeomDistortPoint2xNf32C> choice;
    choice.gpuNeeds(cameraCalibration && xyDevice && xyCamera &&
                    multiples(16, cameraCalibration, xyDevice, xyCamera) &&
                    multiples(8, srcStride, dstStride));
    // Short lists stay off the DSP: with its rules switched on, 999 points fail even when
    // everything is aligned.
    choice.dspNeeds(multiples(8, cameraCalibration, xyDevice, xyCamera, srcStride, dstStride) &&
                    numPoints >= 1000);
    NMB_CHECK(choice, cameraCalibration && xyDevice && xyCamera);
    choice.call(cameraCalibration, xyCamera, srcStride, numPoints, xyDevice, dstStride);
}

void nmbGeomUndistortPoint2xNf32(const float* cameraCalibration, const float* xyDevice, uint32_t srcStride,
                                 uint32_t numPoints, float* xyCamera, uint32_t dstStride)
{
    Choice<nmbGeomUndistortPoint2xNf32C> choice;
    // Strides need only multiples of 8, the size of a packed pair of floats, while the addresses
    // need 16.
    choice.gpuNeeds(cameraCalibration && xyDevice && xyCamera &&
                    multiples(16, cameraCalibration, xyDevice, xyCamera) &&
                    multiples(8, srcStride, dstStride));
    choice.dspNeeds(multiples(8, cameraCalibration, xyDevice, xyCamera, srcStride, dstStride) &&
                    numPoints >= 1000);
    NMB_CHECK(choice, cameraCalibration && xyDevice && xyCamera);
    choice.call(cameraCalibration, xyDevice, srcStride, numPoints, xyCamera, dstStride);
}

int nmbGeomProjectPoint3x1f32(const float* pose, const float* cameraCalibration, const float* xyz,
                              float* xyCamera, float* xyDevice)
{
    // Found once, for both the GPU's rule and the final check, so that the two can't differ.
    const bool arePointers = pose && cameraCalibration && xyz && xyCamera && xyDevice;
    Choice<nmbGeomProjectPoint3x1f32C> choice;
    choice.gpuNeeds(arePointers && multiples(16, cameraCalibration, xyCamera, xyDevice));
    choice.dspNeeds(multiples(8, cameraCalibration));
    if (!choice.accepts(arePointers))
        return 0;
    return choice.call(pose, cameraCalibration, xyz, xyCamera, xyDevice);
}

void nmbGeomProjectPoint3xNf32(const float* pose, const float* cameraCalibration, const float* xyz,
                               uint32_t srcStride, uint32_t numPoints, float* xyCamera, float* xyDevice,
                               uint32_t dstStride, uint32_t* inFront)
{
    Choice<nmbGeomProjectPoint3xNf32C> choice;
    // srcStride is left out of the rule: packed points of three floats lie 12 bytes apart, and 12
    // & 7 = 4 would fail it.
    choice.gpuNeeds(pose && cameraCalibration && xyz && xyDevice && xyCamera && inFront &&
                    multiples(16, pose, cameraCalibration, xyz, xyCamera, xyDevice) &&
                    multiples(8, dstStride));
    // Neither xyz nor srcStride has to be aligned here, and 100 points are enough, against 1000
    // for the lists of 2D points.
    choice.dspNeeds(multiples(8, pose, cameraCalibration, xyCamera, xyDevice, dstStride) && numPoints >= 100);
    NMB_CHECK(choice, pose && cameraCalibration && xyz && xyDevice && xyCamera && inFront);
    choice.call(pose, cameraCalibration, xyz, srcStride, numPoints, xyCamera, xyDevice, dstStride, inFront);
}
