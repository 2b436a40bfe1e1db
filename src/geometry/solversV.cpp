#include "geometry/functions.h"
#include "geometry/solvers.h"
#include "lanes/blocks.h"
#include "lanes/neon.h"

using namespace nmb;

namespace {

struct InFours {
    // Good enough for the test of the diagonal, which is all that they serve.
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
        eachBlock<4>(
            n,
            [=](size_t i) {
                vst1q_f32(row + i, vmlsq_n_f32(vld1q_f32(row + i), vld1q_f32(other + i), factor));
            },
            [=](size_t i) { row[i] -= factor * other[i]; });
    }

    static void scale(float* row, float factor, size_t n)
    {
        eachBlock<4>(
            n, [=](size_t i) { vst1q_f32(row + i, vmulq_n_f32(vld1q_f32(row + i), factor)); },
            [=](size_t i) { row[i] *= factor; });
    }

    static void divide(float* row, float by, size_t n)
    {
        if (n < 4)
            return divideSingly(row, by, 0, n);
        const float32x4_t divisor = vdupq_n_f32(by);
        float32x4_t inverse = vrecpeq_f32(divisor);
        inverse = vmulq_f32(inverse, vrecpsq_f32(divisor, inverse));
        inverse = vmulq_f32(inverse, vrecpsq_f32(divisor, inverse));
        size_t i = 0;
        for (; i + 4 <= n; i += 4)
            vst1q_f32(row + i, vmulq_f32(vld1q_f32(row + i), inverse));
        divideSingly(row, by, i, n);
    }

    static void divideSingly(float* row, float by, size_t from, size_t n)
    {
#pragma clang loop vectorize(disable) unroll(disable)
        for (size_t i = from; i < n; ++i)
            row[i] /= by;
    }

    // Two sums of the products of whole blocks.
    static float32x4_t products(const float* a, const float* x, size_t whole)
    {
        float32x4_t sums = vdupq_n_f32(0);
        for (size_t i = 0; i < whole; i += 4)
            sums = vmlaq_f32(sums, vld1q_f32(a + i), vld1q_f32(x + i));
        return sums;
    }

    static float less(float t, float32x2_t sums, const float* a, const float* x, size_t from, size_t n)
    {
        t = t - vget_lane_f32(sums, 0) - vget_lane_f32(sums, 1);
        return singlyLess(t, a, x, from, n);
    }

    static float singlyLess(float t, const float* a, const float* x, size_t from, size_t n)
    {
#pragma clang loop vectorize(disable) unroll(disable)
        for (size_t i = from; i < n; ++i)
            t -= a[i] * x[i];
        return t;
    }

    static float choleskyLess(float t, const float* a, const float* x, size_t n)
    {
        size_t whole = n / 4 * 4;
        if (!whole)
            return singlyLess(t, a, x, 0, n);
        const float32x4_t sums = products(a, x, whole);
        float32x2_t pairs = vpadd_f32(vget_low_f32(sums), vget_high_f32(sums));
        if (n - whole >= 2) {
            pairs = vmla_f32(pairs, vld1_f32(a + whole), vld1_f32(x + whole));
            whole += 2;
        }
        return less(t, pairs, a, x, whole, n);
    }

    static float ldlLess(float t, const float* a, const float* x, size_t n)
    {
        const size_t whole = n / 4 * 4;
        if (!whole)
            return singlyLess(t, a, x, 0, n);
        const float32x4_t sums = products(a, x, whole);
        return less(t, vpadd_f32(vget_low_f32(sums), vget_high_f32(sums)), a, x, whole, n);
    }

    static float luLess(float t, const float* a, const float* x, size_t n)
    {
        const size_t whole = n / 4 * 4;
        if (!whole)
            return singlyLess(t, a, x, 0, n);
        const float32x4_t sums = products(a, x, whole);
        return less(t, vadd_f32(vget_low_f32(sums), vget_high_f32(sums)), a, x, whole, n);
    }
};

} // namespace

int nmbSolveCholeskyf32V(float* A, const float* b, float* diag, uint32_t N, float* x)
{
    return solveCholesky<InFours>(A, b, diag, N, x);
}

int nmbSolveLDLf32V(float* A, const float* b, float* diag, uint32_t N, float* x)
{
    return solveLDL<InFours>(A, b, diag, N, x);
}

nmbResult nmbSolveLUf32V(float* A, float* b, uint32_t N, uint8_t* pivot, float* x)
{
    return solveLU<InFours>(A, b, N, pivot, x);
}
