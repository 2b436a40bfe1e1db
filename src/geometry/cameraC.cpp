/*
 * Calculates the camera functions with plain floats: from the camera's plane to pixels, back
 * again, or from the scene through a pose to both. The public functions make a Camera from the
 * eight calibration floats and pass points to two local helpers, while projection divides by the
 * depth, stores the point on the plane and then distorts it. Functions for many points walk
 * through rows, with separate strides for source and target.
 */
#include "geometry/camera.h"

#include "core/rows.h"
#include "geometry/functions.h"

using namespace nmb::geometry;

namespace {

// The result is complete before the first write, so "from" and "to" may be the same point.
void distort(const Camera& camera, const float* from, float* to)
{
    const Point2<float> point = camera.distort(Point2<float>{from[0], from[1]});
    to[0] = point.x;
    to[1] = point.y;
}

void undistort(const Camera& camera, const float* from, float* to)
{
    const Point2<float> point =
        camera.undistort(Point2<float>{from[0], from[1]}, [](float a, float b, float by) {
            // These are true divisions, where cameraV.cpp multiplies by an estimated inverse: low
            // bits of the results may differ.
            return Point2<float>{a / by, b / by};
        });
    to[0] = point.x;
    to[1] = point.y;
}

} // namespace

void nmbGeomDistortPoint2x1f32C(const float* cameraCalibration, const float* xyCamera, float* xyDevice)
{
    distort(Camera(cameraCalibration), xyCamera, xyDevice);
}

void nmbGeomDistortPoint2xNf32C(const float* cameraCalibration, const float* xyCamera, uint32_t srcStride,
                                uint32_t numPoints, float* xyDevice, uint32_t dstStride)
{
    const Camera camera(cameraCalibration);
    for (size_t i = 0; i < numPoints; ++i)
        distort(camera, Plane{xyCamera, srcStride}.row(i), Plane{xyDevice, dstStride}.row(i));
}

void nmbGeomUndistortPoint2x1f32C(const float* cameraCalibration, const float* xyDevice, float* xyCamera)
{
    undistort(Camera(cameraCalibration), xyDevice, xyCamera);
}

void nmbGeomUndistortPoint2xNf32C(const float* cameraCalibration, const float* xyDevice, uint32_t srcStride,
                                  uint32_t numPoints, float* xyCamera, uint32_t dstStride)
{
    const Camera camera(cameraCalibration);
    for (size_t i = 0; i < numPoints; ++i)
        undistort(camera, Plane{xyDevice, srcStride}.row(i), Plane{xyCamera, dstStride}.row(i));
}

int nmbGeomProjectPoint3x1f32C(const float* pose, const float* cameraCalibration, const float* xyz,
                               float* xyCamera, float* xyDevice)
{
    // The pose has 12 floats, row by row, so the row for the depth begins at 8. With a depth of 0
    // nothing is written.
    const float depth = applyRow(pose + 8, xyz[0], xyz[1], xyz[2]);
    if (depth == 0)
        return 0;
    const float inverse = 1 / depth;
    const float x = applyRow(pose, xyz[0], xyz[1], xyz[2]) * inverse;
    const float y = applyRow(pose + 4, xyz[0], xyz[1], xyz[2]) * inverse;
    xyCamera[0] = x;
    xyCamera[1] = y;
    nmbGeomDistortPoint2x1f32(cameraCalibration, xyCamera, xyDevice);
    // A point behind the camera is projected and stored too, but gives 0: with depth -2, the seen
    // x and y of 4 and 2 become -2 and -1.
    return depth > 0;
}

void nmbGeomProjectPoint3xNf32C(const float* pose, const float* cameraCalibration, const float* xyz,
                                uint32_t srcStride, uint32_t numPoints, float* xyCamera, float* xyDevice,
                                uint32_t dstStride, uint32_t* inFront)
{
    for (size_t i = 0; i < numPoints; ++i)
        inFront[i] = static_cast<uint32_t>(
            nmbGeomProjectPoint3x1f32C(pose, cameraCalibration, Plane{xyz, srcStride}.row(i),
                                       Plane{xyCamera, dstStride}.row(i), Plane{xyDevice, dstStride}.row(i)));
}
