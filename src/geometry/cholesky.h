// Solves small symmetric systems by Cholesky's factorisation; their size is known at compile time. With
// keepsInverse, the diagonal of U has the inverses of its elements: multiplying by them is faster than
// dividing, but rounds once more.
#pragma once

#include <cmath>
#include <cstddef>

namespace nmb::geometry {

template <bool keepsInverse, class Number>
Number dividedBy(Number diagonal, Number value)
{
    return keepsInverse ? value * diagonal : value / diagonal;
}

// Replaces the upper triangle of A by U, where A = U^T U. Returns false when A isn't positive definite.
template <bool keepsInverse = false, size_t N, class Number>
bool factorCholesky(Number (&A)[N][N])
{
    for (size_t i = 0; i < N; ++i)
        for (size_t j = i; j < N; ++j) {
            Number sum = A[i][j];
            for (size_t k = 0; k < i; ++k)
                sum -= A[k][i] * A[k][j];
            if (i != j)
                A[i][j] = dividedBy<keepsInverse>(A[i][i], sum);
            else if (sum > 0)
                A[i][i] = keepsInverse ? 1 / std::sqrt(sum) : std::sqrt(sum);
            else
                return false;
        }
    return true;
}

// Replaces b by the solution x of U^T U x = b.
template <bool keepsInverse = false, size_t N, class Number>
void substitute(const Number (&U)[N][N], Number (&b)[N])
{
    for (size_t i = 0; i < N; ++i) {
        for (size_t k = 0; k < i; ++k)
            b[i] -= U[k][i] * b[k];
        b[i] = dividedBy<keepsInverse>(U[i][i], b[i]);
    }
    for (size_t i = N; i-- > 0;) {
        for (size_t k = i + 1; k < N; ++k)
            b[i] -= U[i][k] * b[k];
        b[i] = dividedBy<keepsInverse>(U[i][i], b[i]);
    }
}

} // namespace nmb::geometry
