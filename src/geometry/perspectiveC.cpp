/*
 * Computes the perspective transform that takes four points to four others. Both sets are
 * normalised, the 8 equations for the transform between the normalised points are solved, and the
 * result is converted back to the original coordinates. The output is written at the very end; if
 * the points of a set are all equal or the solver gives no result, it stays unchanged.
 */
#include "geometry/functions.h"

#include <algorithm>
#include <cmath>

using namespace nmb::geometry;

float nmbHypotC(float x, float y)
{
    const float larger = std::max(std::abs(x), std::abs(y)), smaller = std::min(std::abs(x), std::abs(y));
    if (larger == 0)
        return 0;
    const float r = smaller / larger;
    return static_cast<float>(larger * std::sqrt(double(r * r + 1)));
}

namespace {

struct Point {
    float x, y;
};

// Four points, moved and scaled so that their centre is (0, 0) and their mean distance from it sqrt(2). This
// makes the equations well conditioned.
struct Normalised {
    Point centre, points[4];
    float scale;

    // scale becomes 0 when all points are equal.
    explicit Normalised(const float* from)
    {
        Point sum = {};
        for (int i = 0; i < 4; ++i)
            sum = {sum.x + from[2 * i], sum.y + from[2 * i + 1]};
        centre = {sum.x * 0.25f, sum.y * 0.25f};
        float spread = 0;
        for (int i = 0; i < 4; ++i) {
            points[i] = {from[2 * i] - centre.x, from[2 * i + 1] - centre.y};
            spread += nmbHypotC(points[i].x, points[i].y);
        }
        // spread is the sum of four distances, so the factor is 4 * sqrt(2). The corners of a
        // square with sides of 2 have a spread of 5.656854, which gives a scale of 1.
        scale = spread == 0 ? 0 : 5.656854f / spread;
        for (Point& point : points)
            point = {scale * point.x, scale * point.y};
    }
};

} // namespace

void nmbGetPerspectiveTransformf32C(const float* src1, const float* src2, float* transformCoefficient)
{
    const Normalised from(src1), to(src2);
    if (from.scale == 0 || to.scale == 0)
        return;
    float A[64], b[8], h[8];
    for (int i = 0; i < 4; ++i) {
        const auto [x, y] = from.points[i];
        const auto [u, v] = to.points[i];
        // The equation u = (h0 x + h1 y + h2) / (h6 x + h7 y + 1), multiplied by its denominator,
        // is linear in h. The first row states it for u, the second for v with h3 to h5.
        const float rows[2][8] = {{x, y, 1, 0, 0, 0, -x * u, -y * u}, {0, 0, 0, x, y, 1, -x * v, -y * v}};
        std::copy_n(rows[0], 8, A + 8 * i);
        std::copy_n(rows[1], 8, A + 8 * (4 + i));
        b[i] = u;
        b[4 + i] = v;
    }
    // nmbSolvef32 doesn't report missing memory, but then leaves h as it is.
    std::fill_n(h, 8, NAN);
    nmbSolvef32(A, 8, 8, b, h);
    if (std::isnan(h[0]))
        return;

    const float k1 = from.scale, k2 = to.scale;
    const float x = k1 * from.centre.x, y = k1 * from.centre.y, u = k2 * to.centre.x, v = k2 * to.centre.y;
    // d is the third coordinate of the original origin. All coefficients are divided by it to make
    // the last one 1, so a 0, which means that the origin maps to infinity, is replaced by a tiny
    // number.
    float d = 1 - k1 * (from.centre.x * h[6] + from.centre.y * h[7]);
    if (d == 0)
        d = 1e-7f;
    // Undoing the target's normalisation adds (u, v) times the third row to the first two rows and
    // divides them by k2. Undoing the source's multiplies the first two columns by k1 and
    // subtracts x and y times them from the third.
    const float h00 = h[0] + u * h[6], h01 = h[1] + u * h[7], h10 = h[3] + v * h[6], h11 = h[4] + v * h[7];
    const float kd = k2 * d;
    const float result[] = {h00 * k1 / kd, h01 * k1 / kd, (h[2] + u - x * h00 - y * h01) / kd,
                            h10 * k1 / kd, h11 * k1 / kd, (h[5] + v - x * h10 - y * h11) / kd,
                            k1 * h[6] / d, k1 * h[7] / d, 1};
    std::copy_n(result, 9, transformCoefficient);
}
