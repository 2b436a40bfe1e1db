#include "nimbro.h"
#include "tests/bothVariants.h"
#include "tests/geometry/largest.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>
#include <vector>

namespace {

using Solvers = BothVariants;
IN_BOTH_VARIANTS(Solvers);

TEST_P(Solvers, SymmetricSystem)
{
    const std::vector<float> A = {4, 12, -16, 12, 37, -43, -16, -43, 98}, b = {-20, -43, 192};
    float diag[3], x[3];
    const auto expectSolution = [&] {
        for (int i = 0; i < 3; ++i)
            EXPECT_NEAR(x[i], i + 1, 2e-4);
    };
    std::vector<float> U = A;
    ASSERT_EQ(nmbSolveCholeskyf32(U.data(), b.data(), diag, 3, x), 1);
    expectSolution();
    // U replaces the upper triangle of A, but the diagonal has the squares of U's elements.
    EXPECT_EQ(U, (std::vector<float>{4, 6, -8, 12, 1, 5, -16, -43, 9}));

    std::vector<float> L = A;
    ASSERT_EQ(nmbSolveLDLf32(L.data(), b.data(), diag, 3, x), 1);
    expectSolution();
    EXPECT_EQ(L, (std::vector<float>{4, 12, -16, 3, 1, -43, -4, 5, 9}));
}

TEST_P(Solvers, CholeskyRefusesWhatItCantSolve)
{
    const float b[5] = {1, 1};
    float diag[5], x[] = {7, 7, 7, 7, 7};
    // Two rows among five: one of them belongs to a vector of four, the other one follows it.
    const auto solve = [&](std::array<float, 4> A) {
        float all[] = {1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, A[0], A[1], 0, 0, 0, A[2], A[3]};
        return nmbSolveCholeskyf32(all, b, diag, 5, x);
    };
    EXPECT_EQ(solve({1e9, 0, 0, 1}), 0);
    EXPECT_EQ(solve({1, 0, 0, 0}), 0);
    EXPECT_EQ(solve({1, 2, 2, 1}), 0);
    EXPECT_EQ(solve({1, 1, 1, 1}), 0);
    EXPECT_EQ(x[0], 7);
    EXPECT_EQ(solve({1e7, 0, 0, 1}), 1);
    EXPECT_EQ(nmbSolveCholeskyf32(x, b, diag, 0, x), 1);
    EXPECT_EQ(nmbSolveCholeskyf32(x, b, nullptr, 1, x), -1);
}

TEST_P(Solvers, LDLNeedsNoPositiveMatrix)
{
    const float b[] = {3, 3};
    float diag[2], x[2], A[] = {1, 99, 2, 1}, zeroPivot[] = {0, 1, 1, 0}; // nothing reads the 99
    ASSERT_EQ(nmbSolveLDLf32(A, b, diag, 2, x), 1);
    EXPECT_EQ(x[0], 1);
    EXPECT_EQ(x[1], 1);
    EXPECT_EQ(A[3], -3);
    EXPECT_EQ(nmbSolveLDLf32(zeroPivot, b, diag, 2, x), 0);
}

TEST_P(Solvers, LUExchangesRows)
{
    // A doubles x and shifts it cyclically: exact, with a row exchange for each pivot but the last.
    constexpr uint32_t N = 9;
    float A[N * N] = {}, b[N], x[N];
    uint8_t pivot[N];
    for (uint32_t i = 0; i < N; ++i) {
        A[i * N + (i + 1) % N] = 2;
        b[i] = float(i);
    }
    ASSERT_EQ(nmbSolveLUf32(A, b, N, pivot, x), NIMBRO_RESULT_OK);
    for (uint32_t i = 0; i < N; ++i) {
        EXPECT_EQ(x[(i + 1) % N], float(i) / 2);
        EXPECT_EQ(b[i], float(i));
    }

    float turn[] = {0, 1, -1, 0}, twoThree[] = {2, 3};
    ASSERT_EQ(nmbSolveLUf32(turn, twoThree, 2, pivot, x), NIMBRO_RESULT_OK);
    EXPECT_EQ(x[0], -3);
    EXPECT_EQ(x[1], 2);

    float singular[] = {1, 2, 2, 4}, sides[] = {5, 6};
    EXPECT_EQ(nmbSolveLUf32(singular, sides, 2, pivot, x), NIMBRO_RESULT_FAIL);
    EXPECT_EQ(pivot[0], 1);
    EXPECT_EQ(sides[0], 5);
}

// pivot holds row numbers of 8 bits, so matrices have at most 256 rows.
TEST(SolverArguments, LUTakesAtMost256Rows)
{
    const auto solve = [](uint32_t N) {
        std::vector<float> A(N * N), b(N), x(N);
        std::vector<uint8_t> pivot(N);
        for (uint32_t i = 0; i < N; ++i)
            A[i * N + i] = 1;
        return nmbSolveLUf32(A.data(), b.data(), N, pivot.data(), x.data());
    };
    EXPECT_EQ(solve(257), NIMBRO_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(solve(256), NIMBRO_RESULT_OK);
    EXPECT_EQ(solve(0), NIMBRO_RESULT_BAD_ARGUMENT);
}

struct Decomposed {
    size_t m, n, k;
    std::vector<float> w, U, Vt;

    Decomposed(const std::vector<float>& A, size_t m, size_t n)
        : m(m), n(n), k(std::min(m, n)), w(k), U(m * k), Vt(k * n)
    {
        std::vector<float> tmpU(m * n), tmpV(k * k);
        nmbSVDf32(A.data(), uint32_t(m), uint32_t(n), w.data(), U.data(), Vt.data(), tmpU.data(),
                  tmpV.data());
    }

    // The largest deviation of U diag(w) Vt from A, and of U^T U and Vt Vt^T from the identity matrix
    double error(const std::vector<float>& A) const
    {
        double worst = 0;
        const auto compare = [&](size_t rows, size_t columns, auto expected, auto term) {
            for (size_t y = 0; y < rows; ++y)
                for (size_t x = 0; x < columns; ++x) {
                    double sum = 0;
                    for (size_t i = 0; i < term(y, x).second; ++i)
                        sum += term(y, x).first(i);
                    worst = larger(worst, std::abs(sum - expected(y, x)));
                }
        };
        const auto unit = [](size_t y, size_t x) { return double(y == x); };
        const auto sum = [](size_t count, auto of) { return std::pair(of, count); };
        compare(
            m, n, [&](size_t y, size_t x) { return double(A[y * n + x]); },
            [&](size_t y, size_t x) {
                return sum(k, [=, this](size_t i) { return double(U[y * k + i]) * w[i] * Vt[i * n + x]; });
            });
        compare(k, k, unit, [&](size_t y, size_t x) {
            return sum(m, [=, this](size_t i) { return double(U[i * k + y]) * U[i * k + x]; });
        });
        compare(k, k, unit, [&](size_t y, size_t x) {
            return sum(n, [=, this](size_t i) { return double(Vt[y * n + i]) * Vt[x * n + i]; });
        });
        return worst;
    }
};

std::vector<float> noise(size_t n, unsigned seed = 1)
{
    std::vector<float> values(n);
    for (float& value : values)
        value = float((seed = seed * 1664525 + 1013904223) >> 8) / 8388608 - 1;
    return values;
}

TEST_P(Solvers, SingularValues)
{
    Decomposed known({3, 0, 4, 5}, 2, 2);
    std::sort(known.w.begin(), known.w.end());
    EXPECT_NEAR(known.w[0], std::sqrt(5), 1e-5);
    EXPECT_NEAR(known.w[1], std::sqrt(45), 1e-5);

    for (const auto& [m, n] : {std::pair(1, 1), {8, 8}, {12, 5}, {6, 17}, {33, 33}, {100, 9}}) {
        const std::vector<float> A = noise(size_t(m * n));
        const Decomposed result(A, size_t(m), size_t(n));
        EXPECT_LT(result.error(A), 3e-5) << m << " x " << n;
        EXPECT_TRUE(vector || std::is_sorted(result.w.rbegin(), result.w.rend()));
    }
}

// Matrices with rows of very different length need many sweeps. If the rows' lengths were only updated in
// each rotation, rounding errors would add up, so they have to be measured anew now and then.
TEST_P(Solvers, RowsOfVeryDifferentLength)
{
    std::vector<float> A = noise(900);
    for (size_t i = 0; i < 900; ++i)
        A[i] = std::ldexp(A[i], -int(i / 30));
    EXPECT_LT(Decomposed(A, 30, 30).error(A), 1e-5);
}

// The vectors that belong to singular values of 0 are arbitrary, but must be orthonormal like the others.
TEST_P(Solvers, SingularMatricesHaveAllVectors)
{
    for (size_t m = 2; m < 12; ++m)
        for (size_t n = 1; n <= m; ++n)
            for (size_t rank = 0; rank < n; ++rank)
                for (const size_t zeros : {size_t(0), n - rank}) { // how many columns of zeros come first
                    std::vector<float> A(m * n);
                    for (size_t y = 0; y < m; ++y)
                        for (size_t x = 0; x < rank; ++x)
                            A[y * n + zeros + x] = x == 0 ? 1 : float(y == x); // the first one is constant
                    EXPECT_LT(Decomposed(A, m, n).error(A), 3e-5)
                        << m << " x " << n << ", rank " << rank << " after " << zeros << " columns of zeros";
                }
}

// Scaling a matrix by a power of two must scale its singular values and change nothing else, even where
// squares of squared lengths would leave the range of single precision.
TEST_P(Solvers, PowersOfTwoOnlyScaleTheValues)
{
    const std::vector<float> A = noise(64);
    const Decomposed plain(A, 8, 8);
    for (const int power : {-110, -60, -40, 20, 33, 60, 120}) {
        std::vector<float> scaled = A;
        for (float& a : scaled)
            a = std::ldexp(a, power);
        Decomposed result(scaled, 8, 8);
        for (float& value : result.w)
            value = std::ldexp(value, -power);
        EXPECT_EQ(result.w, plain.w) << power;
        EXPECT_EQ(result.U, plain.U) << power;
        EXPECT_EQ(result.Vt, plain.Vt) << power;
    }
}

TEST_P(Solvers, LeastSquares)
{
    const float b[] = {1, 2, 3}, rankOne[] = {1, 0, 0, 0, 0, 0}, ones[] = {1, 1, 1, 1, 1, 1},
                twos[] = {2, 2, 2};
    float x[2];
    nmbSolvef32(rankOne, 2, 3, b, x);
    EXPECT_NEAR(x[0], 1, 1e-6);
    EXPECT_NEAR(x[1], 0, 1e-6);
    nmbSolvef32(ones, 2, 3, twos, x); // the shortest of many solutions
    EXPECT_NEAR(x[0], 1, 1e-5);
    EXPECT_NEAR(x[1], 1, 1e-5);
    x[0] = 7;
    nmbSolvef32(ones, 3, 2, twos, x);
    EXPECT_EQ(x[0], 7);
}

} // namespace
