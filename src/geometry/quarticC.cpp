#include "nimbro/unprefixed.h"

#include <cmath>

namespace {

constexpr float third = 0.33333334f;

// A real root of t^3 + P t + Q, or NaN where none is found
float cubicRoot(float P, float Q)
{
    if (P == 0 || Q == 0)
        return NAN;
    const float p = P * third;
    float discriminant = Q * Q + 4 * (p * p * p);
    if (discriminant < 0 && double(discriminant) >= -9.99999e-7)
        discriminant = 0;
    if (discriminant >= 0) {
        const float root = std::sqrt(discriminant);
        const float base = -0.5f * (Q < 0 ? Q - root : Q + root);
        const float w = static_cast<float>(base > 0 ? std::pow(double(base), double(third))
                                                    : -std::pow(double(-base), double(third)));
        return w == 0 ? NAN : w - p / w;
    }
    const float height = static_cast<float>(std::sqrt(double(-discriminant)) * 0.5);
    const float angle = static_cast<float>(std::atan2(double(height), double(-0.5f * Q)) * double(third));
    return 2 * static_cast<float>(std::sqrt(-p) * std::cos(double(angle)));
}

} // namespace

int find_quartic_real_roots(float k3, float k2, float k1, float k0, float* roots)
{
    // With x = y - quarter, x^4 + k3 x^3 + k2 x^2 + k1 x + k0 = 0 becomes y^4 + p y^2 + q y + r = 0. The
    // formulas below need r only as r4 = 4 r.
    const float quarter = k3 * 0.25f, half = k3 * 0.5f;
    const float p = k2 - 0.375f * (k3 * k3);
    const float q = half * (half * half - k2) + k1;
    const float r4 = (quarter * (k2 - 3 * (quarter * quarter)) - k1) * k3 + 4 * k0;
    if (q * q < 1e-18f) {
        const float discriminant = p * p - r4;
        if (!(discriminant >= 0))
            return 0;
        const float root = std::sqrt(discriminant), upper = root - p, lower = -p - root;
        if (!(upper >= 0))
            return 0;
        roots[0] = -quarter - std::sqrt(upper * 0.5f);
        roots[1] = -quarter + std::sqrt(upper * 0.5f);
        if (!(lower >= 0))
            return 2;
        roots[2] = -quarter - std::sqrt(lower * 0.5f);
        roots[3] = -quarter + std::sqrt(lower * 0.5f);
        return 4;
    }
    const float p3 = p * third;
    const float t = cubicRoot((p * p3 + r4) * -0.25f, p3 * ((r4 - p3 * p3) * 0.25f) - 0.125f * (q * q));
    const float m = t - p3;
    if (m == 0)
        return 0;
    // The polynomial in y is the product of two quadratic ones, (y^2 - S y + ...) (y^2 + S y + ...).
    const float S = std::sqrt(m + m), g = 2 * q / S, h = 2 * p + 2 * m;
    int count = 0;
    if (h + g <= 0) {
        const float D = std::sqrt(-h - g);
        roots[count++] = -quarter + (S - D) * 0.5f;
        roots[count++] = -quarter + (S + D) * 0.5f;
    }
    if (h - g <= 0) {
        const float D = std::sqrt(g - h);
        roots[count++] = -quarter - (S + D) * 0.5f;
        roots[count++] = -quarter - (S - D) * 0.5f;
    }
    return count;
}
