#include "engine/cloning/membrane.h"

#include "engine/editing/picture.h"

#include <cmath>
#include <cstring>

#if defined __SSE__
#    include <xmmintrin.h>
#elif defined __ARM_NEON
#    include <arm_neon.h>
#endif

// -Wpsabi warns that the ABI for returning vectors depends on AVX. Here they are returned within this file
// only.
#pragma clang diagnostic ignored "-Wpsabi"

namespace TARU {
namespace {

// Eight floats fill two registers: an in-order processor computes one half while it waits for the other.
using Lanes = float __attribute__((vector_size(32)));
using Half = float __attribute__((vector_size(16)));

Lanes load(const float* from)
{
    Lanes lanes;
    std::memcpy(&lanes, from, sizeof lanes);
    return lanes;
}

void store(float* to, const Lanes& lanes)
{
    std::memcpy(to, &lanes, sizeof lanes);
}

Lanes absolute(const Lanes& a)
{
    using Bits = int32_t __attribute__((vector_size(32)));
    return Lanes(Bits(a) & 0x7FFFFFFF);
}

template <Half (*function)(Half)>
Lanes inHalves(const Lanes& a)
{
    const Half low = function(__builtin_shufflevector(a, a, 0, 1, 2, 3));
    const Half high = function(__builtin_shufflevector(a, a, 4, 5, 6, 7));
    return __builtin_shufflevector(low, high, 0, 1, 2, 3, 4, 5, 6, 7);
}

// Refines the processor's estimate of 1 / a by one step of Newton's method. A division would take as long as
// all the rest of the loop.
Half reciprocal(Half a)
{
#if defined __SSE__
    const Half estimate = _mm_rcp_ps(a);
    return estimate * (2 - a * estimate);
#elif defined __ARM_NEON
    const float32x4_t estimate = vrecpeq_f32(a);
    return vmulq_f32(estimate, vrecpsq_f32(a, estimate));
#else
    return 1 / a;
#endif
}

Half reciprocalRoot(Half a)
{
#if defined __SSE__
    const Half estimate = _mm_rsqrt_ps(a);
    return estimate * (1.5f - 0.5f * a * estimate * estimate);
#elif defined __ARM_NEON
    const float32x4_t estimate = vrsqrteq_f32(a);
    return vmulq_f32(estimate, vrsqrtsq_f32(vmulq_f32(a, estimate), estimate));
#else
    return 1 / Half{std::sqrt(a[0]), std::sqrt(a[1]), std::sqrt(a[2]), std::sqrt(a[3])};
#endif
}

float sum(const Lanes& a)
{
    return ((a[0] + a[4]) + (a[1] + a[5])) + ((a[2] + a[6]) + (a[3] + a[7]));
}

} // namespace

// Stores the seam in groups of 8 points. Repetitions of the first point fill up the last group. The first
// repetition closes the seam: it adds the weight that the first point has from its angle to the last one. The
// others have no weight, because the angle between equal points is 0.
Membrane::Membrane(const std::vector<Point>& seam)
    : groups_(seam.size() / lanes + 1), dx_(lanes * groups_.size() + 1), inverseDistances_(dx_.size()),
      tangents_(dx_.size())
{
    for (size_t i = 0; i < lanes * groups_.size(); ++i) {
        const size_t here = i < seam.size() ? i : 0, next = i + 1 < seam.size() ? i + 1 : 0;
        Group& group = groups_[i / lanes];
        const size_t lane = i % lanes;
        group.x[lane] = float(seam[here].x);
        group.y[lane] = float(seam[here].y);
        group.toNextX[lane] = float(seam[next].x - seam[here].x);
        group.toNextY[lane] = float(seam[next].y - seam[here].y);
    }
}

void Membrane::setColours(const std::vector<int16_t> (&colours)[3])
{
    for (size_t c = 0; c < 3; ++c)
        for (size_t i = 0; i < lanes * groups_.size(); ++i)
            groups_[i / lanes].colour[c][i % lanes] = colours[c][i < colours[c].size() ? i : 0];
}

void Membrane::setRow(int32_t y)
{
    for (Group& group : groups_) {
        const Lanes dy = float(y) - group.y;
        group.squareY = dy * dy;
        group.productY = dy * (dy - group.toNextY);
        group.crossY = dy * group.toNextX;
    }
}

void Membrane::shift(int32_t x, const uint8_t* from, uint8_t* to)
{
    // Copied to locals, because the compiler must assume that the stores below change members.
    const Group* const group = groups_.data();
    const size_t count = groups_.size();
    float *const toX = dx_.data(), *const inverse = inverseDistances_.data(),
                 *const tangent = tangents_.data();

    for (size_t i = 0; i < count; ++i) {
        const Lanes toPixel = float(x) - group[i].x;
        store(toX + lanes * i, toPixel);
        store(inverse + lanes * i, inHalves<reciprocalRoot>(toPixel * toPixel + group[i].squareY));
    }

    // tan(angle / 2) = (1 - cos) / sin for obtuse angles, sin / (1 + cos) for others: the subtraction never
    // cancels. The lower limit of the sine avoids a division by 0 for opposite directions.
    for (size_t i = 0; i < count; ++i) {
        const Lanes toPixel = load(toX + lanes * i);
        const Lanes scale = load(inverse + lanes * i) * load(inverse + lanes * i + 1);
        const Lanes cosine = (toPixel * load(toX + lanes * i + 1) + group[i].productY) * scale;
        const Lanes limit = Lanes{} + 1e-8f;
        Lanes sine = absolute(group[i].crossY - toPixel * group[i].toNextY) * scale;
        sine = sine > limit ? sine : limit;
        const Lanes rest = 1 + absolute(cosine);
        const auto obtuse = cosine < 0;
        store(tangent + lanes * i + 1, (obtuse ? rest : sine) * inHalves<reciprocal>(obtuse ? sine : rest));
    }

    Lanes weights{}, colours[3] = {};
    for (size_t i = 0; i < count; ++i) {
        const Lanes weight =
            (load(tangent + lanes * i) + load(tangent + lanes * i + 1)) * load(inverse + lanes * i);
        weights += weight;
        for (int c = 0; c < 3; ++c)
            colours[c] += weight * group[i].colour[c];
    }

    const float scale = 1 / sum(weights);
    for (int c = 0; c < 3; ++c)
        to[c] = toColour(float(from[c]) + sum(colours[c]) * scale);
}

} // namespace TARU
