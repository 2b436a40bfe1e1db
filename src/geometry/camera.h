// The camera model. Number is float for one point, or a vector with a point in each lane.
#pragma once

#include <cstring>

namespace nmb::geometry {

template <class Number>
struct Point2 {
    Number x, y;
};

// The members stand in the order of cameraCalibration in the public functions.
struct Camera {
    float fx, fy, cx, cy, k1, k2, p1, p2;

    explicit Camera(const float* calibration) { memcpy(this, calibration, sizeof *this); }

    template <class Number>
    Number radial(Number r2) const
    {
        return (k1 * r2 + 1) + k2 * (r2 * r2);
    }

    // Converts a point on the camera's plane z = 1 to a pixel.
    template <class Number>
    Point2<Number> distort(Point2<Number> point) const
    {
        const auto [x, y] = point;
        const Number r2 = x * x + y * y, factor = radial(r2), xy = 2 * x * y;
        return {cx + fx * ((p2 * (2 * x * x + r2) + p1 * xy) + x * factor),
                cy + fy * ((p1 * (r2 + 2 * y * y) + p2 * xy) + y * factor)};
    }

    // Converts a pixel to a point on the camera's plane z = 1: the inverse of distort(), by two steps of a
    // fixed-point iteration. The members fx and fy must hold the reciprocals of the focal lengths here, as
    // the public functions get them. divide(a, b, by) returns a / by and b / by.
    template <class Number, class Divide>
    Point2<Number> undistort(Point2<Number> device, Divide divide) const
    {
        const Point2<Number> distorted = {fx * (device.x - cx), fy * (device.y - cy)};
        Point2<Number> point = distorted;
        for (int i = 0; i < 2; ++i) {
            const auto [x, y] = point;
            const Number r2 = x * x + y * y, xy = x * y;
            point = divide(distorted.x - (2 * p1 * xy + p2 * (2 * x * x + r2)),
                           distorted.y - (2 * p2 * xy + p1 * (r2 + 2 * y * y)), radial(r2));
        }
        return point;
    }
};

// Returns one coordinate of the scene point (x, y, z) as the camera sees it. "row" is the row for this
// coordinate in the pose [R | t].
template <class Number>
Number applyRow(const float* row, Number x, Number y, Number z)
{
    return (row[0] * x + row[1] * y + row[2] * z) + row[3];
}

} // namespace nmb::geometry
