#include "geometry/functions.h"
#include "geometry/solvers.h"

using namespace nmb::geometry;

namespace {

struct PortableRows {
    static void inverseRoots(const float* A, size_t N, float* roots)
    {
        for (size_t k = 0; k < N; ++k)
            roots[k] = inverseRoot(A[k * N + k]);
    }

    static void subtract(float* __restrict row, const float* __restrict other, float factor, size_t n)
    {
        for (size_t i = 0; i < n; ++i)
            row[i] -= factor * other[i];
    }

    static void scale(float* row, float factor, size_t n)
    {
        for (size_t i = 0; i < n; ++i)
            row[i] *= factor;
    }

    static void divide(float* row, float by, size_t n)
    {
        for (size_t i = 0; i < n; ++i)
            row[i] /= by;
    }

    static float less(float t, const float* a, const float* x, size_t n)
    {
        for (size_t i = 0; i < n; ++i)
            t -= a[i] * x[i];
        return t;
    }
    static constexpr auto choleskyLess = less, ldlLess = less, luLess = less;
};

} // namespace

int nmbSolveCholeskyf32C(float* A, const float* b, float* diag, uint32_t N, float* x)
{
    return solveCholesky<PortableRows>(A, b, diag, N, x);
}

int nmbSolveLDLf32C(float* A, const float* b, float* diag, uint32_t N, float* x)
{
    return solveLDL<PortableRows>(A, b, diag, N, x);
}

nmbResult nmbSolveLUf32C(float* A, float* b, uint32_t N, uint8_t* pivot, float* x)
{
    return solveLU<PortableRows>(A, b, N, pivot, x);
}
