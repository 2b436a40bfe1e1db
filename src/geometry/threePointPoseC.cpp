#include "geometry/threePointPose.h"

#include "geometry/correspondences.h"
#include "geometry/functions.h"
#include "geometry/inverseRoot.h"
#include "nimbro/unprefixed.h"

using namespace nmb::geometry;

namespace {

struct Vector3 {
    float x, y, z;

    friend Vector3 operator+(Vector3 a, Vector3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    friend Vector3 operator-(Vector3 a, Vector3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
    friend Vector3 operator*(float s, Vector3 a) { return {s * a.x, s * a.y, s * a.z}; }
};

float dot(Vector3 a, Vector3 b)
{
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

Vector3 cross(Vector3 a, Vector3 b)
{
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

Vector3 unit(Vector3 a)
{
    return inverseRoot(dot(a, a)) * a;
}

} // namespace

int32_t nmb::geometry::estimatePoses(const nmbCorrespondences& corrs, float* pose, DepthsOf* depthsOf)
{
    Vector3 W[3], ray[3];
    float x[3], y[3];
    for (size_t i = 0; i < 3; ++i) {
        const Match m = match(corrs, i);
        W[i] = {m.from[0], m.from[1], m.from[2]};
        x[i] = m.to[0];
        y[i] = m.to[1];
        ray[i] = unit({x[i], y[i], 1});
    }
    const float area = (x[1] - x[0]) * (y[2] - y[0]) - (y[1] - y[0]) * (x[2] - x[0]);
    if (area * area < 1e-10f)
        return 0;

    // Local coordinates of the scene points: the first one is the origin, and all three lie in the x-y plane.
    const Vector3 ex = unit(W[1] - W[0]), ez = unit(cross(ex, unit(W[2] - W[0]))), ey = unit(cross(ez, ex));
    const auto local = [=](Vector3 point) {
        return Vector3{dot(point - W[0], ex), dot(point - W[0], ey), dot(point - W[0], ez)};
    };
    const Vector3 L1 = local(W[1]), L2 = local(W[2]), side = L1 - L2;
    // The triangle's squared sides, and the cosines of the angles at which the camera sees them. Side a lies
    // between the second and the third point, b between the first and the third, c between the first and the
    // second.
    const float a2 = dot(side, side), b2 = dot(L2, L2), c2 = dot(L1, L1);
    const float cosA = dot(ray[1], ray[2]), cosB = dot(ray[0], ray[2]), cosC = dot(ray[0], ray[1]);

    // v is the third point's distance from the camera, divided by the first one's: a root of A4 v^4 + A3 v^3
    // + A2 v^2 + A1 v + A0. K, a, c and sum are ratios of the squared sides that its coefficients share.
    const float K = (a2 - c2) / b2, a = a2 / b2, c = c2 / b2, sum = (a2 + c2) / b2;
    const float A4 = (K - 1) * (K - 1) - 4 * c * cosA * cosA;
    if (A4 == 0)
        return 0;
    const float A3 = 4 * (K * (1 - K) * cosB - (1 - sum) * cosA * cosC + 2 * c * cosA * cosA * cosB);
    const float A2 = 2 * (K * K * (1 + 2 * cosB * cosB) - 1 + 2 * ((b2 - c2) / b2) * cosA * cosA -
                          4 * sum * cosA * cosB * cosC + 2 * ((b2 - a2) / b2) * cosC * cosC);
    const float A1 = 4 * (2 * a * cosC * cosC * cosB - K * (1 + K) * cosB - (1 - sum) * cosA * cosC);
    const float A0 = (1 + K) * (1 + K) - 4 * a * cosC * cosC;
    const float r = 1 / A4;
    float v[4], u[4], depths[4];
    const int roots = find_quartic_real_roots(A3 * r, A2 * r, A1 * r, A0 * r, v);
    int32_t count = 0;
    for (int i = 0; i < roots; ++i) {
        const float root = v[i];
        const float other =
            (K + ((K - 1) * (root * root) - 2 * K * cosB * root + 1)) / (2 * (cosC - root * cosA));
        if (!(other > 0))
            continue;
        v[count] = root;
        u[count] = other;
        depths[count++] = root * (root - 2 * cosB) + 1;
    }
    depthsOf(b2, depths, count);

    const float determinant = L1.x * L2.y - L2.x * L1.y, inverse = 1 / determinant;
    for (int32_t i = 0; i < count; ++i) {
        const Vector3 P0 = depths[i] * ray[0], P1 = u[i] * depths[i] * ray[1], P2 = v[i] * depths[i] * ray[2];
        const Vector3 rx = (L1.y - L2.y) * inverse * P0 + L2.y * inverse * P1 - L1.y * inverse * P2;
        const Vector3 ry = (L2.x - L1.x) * inverse * P0 - L2.x * inverse * P1 + L1.x * inverse * P2;
        const Vector3 rz = cross(rx, ry), origin = determinant * inverse * P0;
        const Vector3 rows[3] = {rx.x * ex + ry.x * ey + rz.x * ez, rx.y * ex + ry.y * ey + rz.y * ez,
                                 rx.z * ex + ry.z * ey + rz.z * ez};
        const float t[3] = {origin.x - dot(rows[0], W[0]), origin.y - dot(rows[1], W[0]),
                            origin.z - dot(rows[2], W[0])};
        for (int row = 0; row < 3; ++row) {
            float* const to = pose + 12 * i + 4 * row;
            to[0] = rows[row].x;
            to[1] = rows[row].y;
            to[2] = rows[row].z;
            to[3] = t[row];
        }
    }
    return count;
}

void nmbGeom3PointPoseEstimatef32C(const nmbCorrespondences* corrs, float* pose, int32_t* numPoses)
{
    *numPoses = estimatePoses(*corrs, pose, depthsSingly);
}
