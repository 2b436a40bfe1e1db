// Solvers by factorisation: what the portable and the vector variant share. Each variant passes a class Rows
// with its own arithmetic:
//
//     subtract(row, other, factor, n)    row - factor * other
//     scale(row, factor, n)              row * factor
//     divide(row, by, n)                 row / by
//     inverseRoots(A, N, roots)          estimates of 1 / sqrt for the diagonal of A
//     choleskyLess(t, a, x, n)           t - a[0] * x[0] - a[1] * x[1] ...
//     ldlLess, luLess                    t - a[0] * x[0] ... too, but may add in another order
#pragma once

#include "geometry/inverseRoot.h"
#include "nimbro/arithmetic.h"
#include "nimbro/geometry.h"

#include <algorithm>
#include <cmath>
#include <cstddef>

namespace nmb::geometry {

// Returns false when the numbers on a matrix's diagonal are too different for single precision. roots are the
// inverse square roots of these numbers.
inline bool isConditioned(const float* roots, size_t n)
{
    float least = INFINITY, largest = 0;
    for (size_t i = 0; i < n; ++i) {
        least = std::min(least, roots[i]);
        largest = std::max(largest, roots[i]);
    }
    return !(largest > 10000.0f * least);
}

// Factors A into U^T U and solves A x = b. U replaces the upper triangle of A, except on the diagonal: there
// A has the squares of U's elements, while diag gets the reciprocals of the elements themselves.
template <class Rows>
int solveCholesky(float* A, const float* b, float* diag, size_t N, float* x)
{
    if (!N)
        return 1;
    for (size_t k = 0; k < N; ++k)
        if (A[k * N + k] <= 0)
            return 0;
    Rows::inverseRoots(A, N, diag);
    if (!isConditioned(diag, N))
        return 0;
    for (size_t k = 0; k < N; ++k) {
        float* const row = A + k * N;
        if (row[k] <= 0)
            return 0;
        diag[k] = inverseRoot(row[k]);
        Rows::scale(row + k + 1, diag[k], N - k - 1);
        for (size_t i = k + 1; i < N; ++i)
            Rows::subtract(A + i * N + i, row + i, row[i], N - i);
    }
    std::copy_n(b, N, x);
    for (size_t i = 0; i < N; ++i) {
        x[i] *= diag[i];
        Rows::subtract(x + i + 1, A + i * N + i + 1, x[i], N - i - 1);
    }
    for (size_t i = N; i-- > 0;)
        x[i] = Rows::choleskyLess(x[i], A + i * N + i + 1, x + i + 1, N - i - 1) * diag[i];
    return 1;
}

// Factors A into L D L^T and solves A x = b. L replaces the lower triangle of A. Its diagonal has only ones,
// so D stands there instead. diag is work space.
template <class Rows>
int solveLDL(float* A, const float* b, float* diag, size_t N, float* x)
{
    const auto dot = [=](size_t row, size_t n) {
        return nmbDotProductf32(A + row * N, diag, static_cast<uint32_t>(n));
    };
    for (size_t j = 0; j < N; ++j) {
        float* const row = A + j * N;
        for (size_t k = 0; k < j; ++k)
            diag[k] = row[k] * A[k * N + k];
        const float d = row[j] - dot(j, j);
        diag[j] = d;
        if (d == 0)
            return 0;
        row[j] = d;
        const float r = 1 / d;
        for (size_t i = j + 1; i < N; ++i)
            A[i * N + j] = r * (A[i * N + j] - dot(i, j));
    }
    for (size_t i = 0; i < N; ++i)
        diag[i] = Rows::ldlLess(b[i], A + i * N, diag, i);
    for (size_t i = 0; i < N; ++i)
        diag[i] /= A[i * N + i];
    for (size_t i = N; i-- > 0;) {
        float t = diag[i];
        for (size_t k = i + 1; k < N; ++k)
            t -= A[k * N + i] * x[k];
        x[i] = t;
    }
    return 1;
}

// Factors A into L U and solves A x = b. Before step i, row i is exchanged with row pivot[i]. L and U replace
// A. The diagonal of U has only ones, so that of L stands there.
template <class Rows>
nmbResult solveLU(float* A, float* b, size_t N, uint8_t* pivot, float* x)
{
    for (size_t k = 0; k < N; ++k) {
        float* const row = A + k * N;
        size_t best = k;
        for (size_t i = k + 1; i < N; ++i)
            if (std::abs(A[i * N + k]) > std::abs(A[best * N + k]))
                best = i;
        pivot[k] = static_cast<uint8_t>(best);
        if (best != k)
            std::swap_ranges(row, row + N, A + best * N);
        if (row[k] == 0)
            return NIMBRO_RESULT_FAIL;
        Rows::divide(row + k + 1, row[k], N - k - 1);
        for (size_t i = k + 1; i < N; ++i)
            Rows::subtract(A + i * N + k + 1, row + k + 1, A[i * N + k], N - k - 1);
    }
    for (size_t i = 0; i < N; ++i) {
        std::swap(b[i], b[pivot[i]]);
        x[i] = Rows::luLess(b[i], A + i * N, x, i) / A[i * N + i];
    }
    for (size_t i = N; i-- > 0;) {
        std::swap(b[i], b[pivot[i]]);
        x[i] = Rows::luLess(x[i], A + i * N + i + 1, x + i + 1, N - i - 1);
    }
    return NIMBRO_RESULT_OK;
}

} // namespace nmb::geometry

#define DEFINE_SOLVERS(variant, Rows)                                                                        \
    int nmbSolveCholeskyf32##variant(float* A, const float* b, float* diag, uint32_t N, float* x)            \
    {                                                                                                        \
        return solveCholesky<Rows>(A, b, diag, N, x);                                                        \
    }                                                                                                        \
    int nmbSolveLDLf32##variant(float* A, const float* b, float* diag, uint32_t N, float* x)                 \
    {                                                                                                        \
        return solveLDL<Rows>(A, b, diag, N, x);                                                             \
    }                                                                                                        \
    nmbResult nmbSolveLUf32##variant(float* A, float* b, uint32_t N, uint8_t* pivot, float* x)               \
    {                                                                                                        \
        return solveLU<Rows>(A, b, N, pivot, x);                                                             \
    }
