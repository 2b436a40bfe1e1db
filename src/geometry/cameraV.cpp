/*
 * Calculates the camera functions with NEON, four points at a time. For many points, eachGroup()
 * cuts the range into groups, load2() or load3() spreads a group over vectors with one coordinate
 * each, the templates in camera.h calculate, and store2() writes back only the points that exist.
 * Undistortion and projection take their inverses from inverseOf(), for single points as for
 * groups, so a change to one overload must be made in the other as well.
 */
#include "geometry/camera.h"

#include "core/rows.h"
#include "geometry/functions.h"
#include "lanes/inverseV.h"
#include "lanes/neon.h"

#include <algorithm>

using namespace nmb::geometry;

namespace {

using Fours = Point2<float32x4_t>;

float32x4_t inverseOf(float32x4_t a)
{
    return estimatedInverse<1>(a);
}

// Fills both lanes with a and reads one of them, so that a single point goes through the same
// estimate as a lane of four.
float inverseOf(float a)
{
    return vget_lane_f32(estimatedInverse<1>(vdup_n_f32(a)), 0);
}

// One inverse serves both coordinates, in place of two divisions in each step of the iteration.
// Number selects the overload of inverseOf().
template <class Number>
Point2<Number> undistort(const Camera& camera, Point2<Number> points)
{
    return camera.undistort(points, [](Number a, Number b, Number by) {
        const Number inverse = inverseOf(by);
        return Point2<Number>{a * inverse, b * inverse};
    });
}

// Up to four points for the lanes of a vector. The last group may have fewer: its last point then fills the
// other lanes, so that all points are calculated alike.
struct Group {
    size_t first, size;

    // The size must be 1 to 4, as size - 1 would wrap around for 0. With first = 8 and size = 2,
    // the lanes 0 to 3 get the points 8, 9, 9, 9.
    size_t place(size_t lane) const { return first + std::min(lane, size - 1); }
};

Fours load2(Plane<const float> points, Group group)
{
    // A stride of 8 bytes means that pairs of floats follow each other without gaps. Only then,
    // and with four real points, may 32 bytes be read at once.
    if (group.size == 4 && points.stride == 8) {
        const float32x4x2_t packed = vld2q_f32(points.row(group.first));
        return {packed.val[0], packed.val[1]};
    }
    // Reads just the 8 bytes of each point, so nothing past the last one is touched. Unzipping x0
    // y0 x1 y1 and x2 y2 x3 y3 then gives x0 x1 x2 x3 and y0 y1 y2 y3.
    const auto point = [=](size_t lane) { return vld1_f32(points.row(group.place(lane))); };
    const float32x4x2_t four = vuzpq_f32(vcombine_f32(point(0), point(1)), vcombine_f32(point(2), point(3)));
    return {four.val[0], four.val[1]};
}

void store2(Plane<float> points, Group group, Fours four)
{
    if (group.size == 4 && points.stride == 8) {
        const float32x4x2_t packed = {{four.x, four.y}};
        return vst2q_f32(points.row(group.first), packed);
    }
    const float32x4x2_t pairs = vzipq_f32(four.x, four.y);
    const float32x2_t single[] = {vget_low_f32(pairs.val[0]), vget_high_f32(pairs.val[0]),
                                  vget_low_f32(pairs.val[1]), vget_high_f32(pairs.val[1])};
    // The lanes from group.size on hold repeats of the last point and are dropped; storing them
    // would write past the caller's points.
    for (size_t i = 0; i < group.size; ++i)
        vst1_f32(points.row(group.first + i), single[i]);
}

void store1(float* to, Point2<float> point)
{
    to[0] = point.x;
    to[1] = point.y;
}

template <class Visit>
void eachGroup(size_t n, Visit visit)
{
    // For n = 10 the groups are {0, 4}, {4, 4} and {8, 2}. For n = 0 there is no call, so a group
    // is never empty.
    size_t i = 0;
    for (; i + 4 <= n; i += 4)
        visit(Group{i, 4});
    if (i < n)
        visit(Group{i, n - i});
}

struct SceneFours {
    float32x4_t x, y, z;
};

SceneFours load3(Plane<const float> points, Group group)
{
    if (group.size == 4 && points.stride == 12) {
        const float32x4x3_t packed = vld3q_f32(points.row(group.first));
        return {packed.val[0], packed.val[1], packed.val[2]};
    }
    // Goes through arrays because a point has only three floats: loading a vector of four from it
    // could read past the end of the last point.
    float x[4], y[4], z[4];
    for (size_t lane = 0; lane < 4; ++lane) {
        const float* const point = points.row(group.place(lane));
        x[lane] = point[0];
        y[lane] = point[1];
        z[lane] = point[2];
    }
    return {vld1q_f32(x), vld1q_f32(y), vld1q_f32(z)};
}

} // namespace

// Functions for a single point calculate without vectors, which is faster, but in the same steps: the results
// are those of the functions for many points.

void nmbGeomDistortPoint2x1f32V(const float* cameraCalibration, const float* xyCamera, float* xyDevice)
{
    // Distortion has no division, so inverseOf() plays no part and the plain function can do the
    // work.
    nmbGeomDistortPoint2x1f32C(cameraCalibration, xyCamera, xyDevice);
}

void nmbGeomUndistortPoint2x1f32V(const float* cameraCalibration, const float* xyDevice, float* xyCamera)
{
    store1(xyCamera, undistort(Camera(cameraCalibration), Point2<float>{xyDevice[0], xyDevice[1]}));
}

int nmbGeomProjectPoint3x1f32V(const float* pose, const float* cameraCalibration, const float* xyz,
                               float* xyCamera, float* xyDevice)
{
    const float x = xyz[0], y = xyz[1], z = xyz[2], depth = applyRow(pose + 8, x, y, z);
    if (depth == 0)
        return 0;
    // Uses the estimate and not 1 / depth as in cameraC.cpp, to agree with the function for many
    // points.
    const float inverse = inverseOf(depth);
    const Point2<float> seen = {applyRow(pose, x, y, z) * inverse, applyRow(pose + 4, x, y, z) * inverse};
    store1(xyCamera, seen);
    store1(xyDevice, Camera(cameraCalibration).distort(seen));
    return depth > 0;
}

void nmbGeomDistortPoint2xNf32V(const float* cameraCalibration, const float* xyCamera, uint32_t srcStride,
                                uint32_t numPoints, float* xyDevice, uint32_t dstStride)
{
    const Camera camera(cameraCalibration);
    // A group is loaded completely before it is stored, so points can be distorted in place if
    // both strides are equal.
    eachGroup(numPoints, [=](Group group) {
        store2({xyDevice, dstStride}, group, camera.distort(load2({xyCamera, srcStride}, group)));
    });
}

void nmbGeomUndistortPoint2xNf32V(const float* cameraCalibration, const float* xyDevice, uint32_t srcStride,
                                  uint32_t numPoints, float* xyCamera, uint32_t dstStride)
{
    const Camera camera(cameraCalibration);
    eachGroup(numPoints, [=](Group group) {
        store2({xyCamera, dstStride}, group, undistort(camera, load2({xyDevice, srcStride}, group)));
    });
}

void nmbGeomProjectPoint3xNf32V(const float* pose, const float* cameraCalibration, const float* xyz,
                                uint32_t srcStride, uint32_t numPoints, float* xyCamera, float* xyDevice,
                                uint32_t dstStride, uint32_t* inFront)
{
    const Camera camera(cameraCalibration);
    const Plane cameraPoints{xyCamera, dstStride}, devicePoints{xyDevice, dstStride};
    eachGroup(numPoints, [=](Group group) {
        const auto [x, y, z] = load3({xyz, srcStride}, group);
        const float32x4_t depth = applyRow(pose + 8, x, y, z), zero = vdupq_n_f32(0);
        // Lanes with a depth of 0 are calculated like the others; whatever comes out is replaced
        // when storing.
        const float32x4_t inverse = inverseOf(depth);
        const Fours seen = {applyRow(pose, x, y, z) * inverse, applyRow(pose + 4, x, y, z) * inverse};
        const Fours device = camera.distort(seen);
        // A comparison sets all 32 bits of a lane or none, and the shift leaves 1 or 0. Depths of
        // 0 and below give 0.
        const uint32x4_t areInFront = vshrq_n_u32(vcgtq_f32(depth, zero), 31);
        const uint32x4_t isPlane = vceqq_f32(depth, zero);
        // Points with a depth of 0 have no projection: what the caller had in their places stays.
        const auto store = [=](Plane<float> points, Fours four) {
            // The target is read even if no depth is 0, so it must be readable. For a short group,
            // load2() repeats the last point here too and stays within the target.
            const Fours before = load2({points.data, points.stride}, group);
            store2(points, group,
                   {vbslq_f32(isPlane, before.x, four.x), vbslq_f32(isPlane, before.y, four.y)});
        };
        store(cameraPoints, seen);
        store(devicePoints, device);
        // The flags take a detour through an array, as a short group may write only group.size of
        // them. inFront has no stride: its elements are adjacent.
        uint32_t flags[4];
        vst1q_u32(flags, areInFront);
        std::copy_n(flags, group.size, inFront + group.first);
    });
}
