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

DEFINE_SOLVERS(C, PortableRows)
