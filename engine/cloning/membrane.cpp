#include "engine/cloning/membrane.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#if defined __SSE__
#    include <xmmintrin.h>
#elif defined __ARM_NEON
#    include <arm_neon.h>
#endif

namespace TARU {
namespace {

using Lanes = float __attribute__((vector_size(16)));

Lanes load(const float* from)
{
    Lanes lanes;
    std::memcpy(&lanes, from, sizeof lanes);
    return lanes;
}

Lanes all(float value)
{
    return Lanes{} + value;
}

Lanes absolute(Lanes a)
{
    using Bits = int32_t __attribute__((vector_size(16)));
    return Lanes(Bits(a) & 0x7FFFFFFF);
}

// The processor's estimates, refined once: a division would take as long as all the rest.
Lanes reciprocal(Lanes a)
{
#if defined __SSE__
    const Lanes estimate = _mm_rcp_ps(a);
    return estimate * (2 - a * estimate);
#elif defined __ARM_NEON
    const float32x4_t estimate = vrecpeq_f32(a);
    return vmulq_f32(estimate, vrecpsq_f32(a, estimate));
#else
    return 1 / a;
#endif
}

Lanes reciprocalRoot(Lanes a)
{
#if defined __SSE__
    const Lanes estimate = _mm_rsqrt_ps(a);
    return estimate * (1.5f - 0.5f * a * estimate * estimate);
#elif defined __ARM_NEON
    const float32x4_t estimate = vrsqrteq_f32(a);
    return vmulq_f32(estimate, vrsqrtsq_f32(vmulq_f32(a, estimate), estimate));
#else
    return 1 / Lanes{std::sqrt(a[0]), std::sqrt(a[1]), std::sqrt(a[2]), std::sqrt(a[3])};
#endif
}

float sum(Lanes a)
{
    return (a[0] + a[1]) + (a[2] + a[3]);
}

} // namespace

// The chain is closed with its first point, which also fills the last group: from a point to itself the pixel
// sees no angle, so these add nothing.
Membrane::Membrane(const std::vector<Point>& seam)
    : groups(seam.size() / 4 + 1), wayX(4 * groups.size() + 1), nearness(wayX.size())
{
    for (size_t i = 0; i < 4 * groups.size(); ++i) {
        const size_t here = i < seam.size() ? i : 0, next = i + 1 < seam.size() ? i + 1 : 0;
        Group& group = groups[i / 4];
        const size_t lane = i % 4;
        group.x[lane] = float(seam[here].x);
        group.y[lane] = float(seam[here].y);
        group.toNextX[lane] = float(seam[next].x - seam[here].x);
        group.toNextY[lane] = float(seam[next].y - seam[here].y);
    }
}

void Membrane::setColours(const std::vector<int16_t> (&colours)[3])
{
    for (size_t c = 0; c < 3; ++c)
        for (size_t i = 0; i < 4 * groups.size(); ++i)
            groups[i / 4].colour[c][i % 4] = colours[c][i < colours[c].size() ? i : 0];
}

void Membrane::setRow(int32_t y)
{
    for (Group& group : groups) {
        const Lanes wayY = float(y) - group.y;
        group.squareY = wayY * wayY;
        group.productY = wayY * (wayY - group.toNextY);
        group.crossY = wayY * group.toNextX;
    }
}

void Membrane::shift(int32_t x, const uint8_t* from, uint8_t* to)
{
    for (size_t i = 0; i < groups.size(); ++i) {
        const Lanes way = float(x) - groups[i].x;
        const Lanes near = reciprocalRoot(way * way + groups[i].squareY);
        std::memcpy(&wayX[4 * i], &way, sizeof way);
        std::memcpy(&nearness[4 * i], &near, sizeof near);
    }

    Lanes before{}, weights{}, colours[3] = {};
    for (size_t i = 0; i < groups.size(); ++i) {
        const Group& group = groups[i];
        const Lanes way = load(&wayX[4 * i]), near = load(&nearness[4 * i]);
        const Lanes scale = near * load(&nearness[4 * i + 1]);
        // The tangent of half the angle between the directions to a point and to the next, from its cosine
        // and sine; of two equal forms the one that doesn't cancel. The sine's limit stands for opposite
        // directions.
        const Lanes cosine = (way * load(&wayX[4 * i + 1]) + group.productY) * scale;
        Lanes sine = absolute(group.crossY - way * group.toNextY) * scale;
        sine = sine > 1e-8f ? sine : all(1e-8f);
        const Lanes rest = 1 + absolute(cosine);
        const auto obtuse = cosine < 0;
        const Lanes tangent = (obtuse ? rest : sine) * reciprocal(obtuse ? sine : rest);

        const Lanes weight = (__builtin_shufflevector(before, tangent, 3, 4, 5, 6) + tangent) * near;
        before = tangent;
        weights += weight;
        for (int c = 0; c < 3; ++c)
            colours[c] += weight * group.colour[c];
    }

    // Rounds down, but not a whole number that came out a little too small.
    constexpr float tolerance = 1.f / 64;
    const float scale = 1 / sum(weights);
    for (int c = 0; c < 3; ++c)
        to[c] = uint8_t(std::clamp(float(from[c]) + sum(colours[c]) * scale + tolerance, 0.f, 255.f));
}

} // namespace TARU
