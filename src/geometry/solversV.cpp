#include "geometry/functions.h"
#include "geometry/solvers.h"
#include "lanes/blocks.h"
#include "lanes/inverseV.h"
#include "lanes/neon.h"

using namespace nmb::geometry;

namespace {

struct VectorRows {
    // The estimates are right to 8 bits, which is enough for isConditioned().
    static void inverseRoots(const float* A, size_t N, float* roots)
    {
        const auto diagonal = [=](size_t k) { return A[k * N + k]; };
        eachBlock<4>(
            N,
            [=](size_t k) {
                const float four[] = {diagonal(k), diagonal(k + 1), diagonal(k + 2), diagonal(k + 3)};
                vst1q_f32(roots + k, vrsqrteq_f32(vld1q_f32(four)));
            },
            [=](size_t k) { roots[k] = inverseRoot(diagonal(k)); });
    }

    static void subtract(float* row, const float* other, float factor, size_t n)
    {
        const auto four = [&](size_t i) {
            return vmlsq_n_f32(vld1q_f32(row + i), vld1q_f32(other + i), factor);
        };
        for (; n >= 8; n -= 8, row += 8, other += 8) {
            const float32x4_t first = four(0), second = four(4);
            vst1q_f32(row, first);
            vst1q_f32(row + 4, second);
        }
        for (; n >= 4; n -= 4, row += 4, other += 4)
            vst1q_f32(row, four(0));
        for (size_t i = 0; i < n; ++i)
            row[i] -= factor * other[i];
    }

    static void scale(float* row, float factor, size_t n)
    {
        for (; n >= 4; n -= 4, row += 4)
            vst1q_f32(row, vmulq_n_f32(vld1q_f32(row), factor));
        for (size_t i = 0; i < n; ++i)
            row[i] *= factor;
    }

    static void divide(float* row, float by, size_t n)
    {
        if (n >= 4) {
            const float32x4_t inverse = estimatedInverse<2>(vdupq_n_f32(by));
            for (; n >= 4; n -= 4, row += 4)
                vst1q_f32(row, vmulq_f32(vld1q_f32(row), inverse));
        }
        for (size_t i = 0; i < n; ++i)
            row[i] /= by;
    }

    // Adds neighbouring lanes, for choleskyLess and ldlLess.
    static float32x2_t neighbours(float32x4_t sums)
    {
        return vpadd_f32(vget_low_f32(sums), vget_high_f32(sums));
    }
    // Adds the lower and the upper half, for luLess.
    static float32x2_t halves(float32x4_t sums) { return vadd_f32(vget_low_f32(sums), vget_high_f32(sums)); }

    // Returns t - a[0] * x[0] - a[1] * x[1] ... Products are added up in four lanes, which pairsOf() then
    // reduces to two. With addsTwo, the next two products are added to these two lanes, if as many remain.
    // Then both lanes are subtracted from t, and after them the last products, one by one.
    template <float32x2_t (*pairsOf)(float32x4_t), bool addsTwo = false>
    static float less(float t, const float* a, const float* x, size_t n)
    {
        if (n >= 4) {
            float32x4_t sums = vdupq_n_f32(0);
            for (; n >= 4; n -= 4, a += 4, x += 4)
                sums = vmlaq_f32(sums, vld1q_f32(a), vld1q_f32(x));
            float32x2_t pairs = pairsOf(sums);
            if (addsTwo && n >= 2) {
                pairs = vmla_f32(pairs, vld1_f32(a), vld1_f32(x));
                n -= 2, a += 2, x += 2;
            }
            t = t - vget_lane_f32(pairs, 0) - vget_lane_f32(pairs, 1);
        }
        for (size_t i = 0; i < n; ++i)
            t -= a[i] * x[i];
        return t;
    }
    static constexpr auto choleskyLess = less<neighbours, true>, ldlLess = less<neighbours>,
                          luLess = less<halves>;
};

} // namespace

DEFINE_SOLVERS(V, VectorRows)
