#include "nimbro.h"
#include "tests/fakes.h"
#include "tests/geometry/largest.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <vector>

namespace {

// Fixed-point numbers in the form of the functions' arguments: an array of mantissas and one of exponents
struct Fixed {
    std::vector<int32_t> m;
    std::vector<uint16_t> q;

    explicit Fixed(size_t n) : m(n, 7), q(n, 7) {}
    // All numbers get this exponent, except 0, whose exponent is 0.
    Fixed(const std::vector<double>& values, int exponent)
    {
        for (const double value : values) {
            m.push_back(int32_t(std::lround(std::ldexp(value, exponent))));
            q.push_back(value == 0 ? 0 : uint16_t(exponent));
        }
    }

    double operator[](size_t i) const { return std::ldexp(double(m[i]), -int16_t(q[i])); }
    int16_t* exponents() { return reinterpret_cast<int16_t*>(q.data()); }
};

struct Decomposed {
    size_t m, n, k;
    Fixed w, U, Vt;

    Decomposed(const Fixed& A, size_t m, size_t n) : m(m), n(n), k(std::min(m, n)), w(n), U(m * n), Vt(n * n)
    {
        nmbSVDs32C(A.m.data(), A.q.data(), uint32_t(m), uint32_t(n), w.m.data(), w.q.data(), U.m.data(),
                   U.q.data(), Vt.m.data(), Vt.q.data());
    }

    double error(const Fixed& A) const
    {
        double worst = 0;
        for (size_t y = 0; y < m; ++y)
            for (size_t x = 0; x < n; ++x) {
                double sum = 0;
                for (size_t i = 0; i < k; ++i)
                    sum += U[y * k + i] * w[i] * Vt[i * n + x];
                worst = larger(worst, std::abs(sum - A[y * n + x]));
            }
        const auto orthonormal = [&](size_t length, auto at) {
            for (size_t a = 0; a < k; ++a)
                for (size_t b = 0; b <= a; ++b) {
                    double dot = 0;
                    for (size_t i = 0; i < length; ++i)
                        dot += at(a, i) * at(b, i);
                    worst = larger(worst, std::abs(dot - (a == b)));
                }
        };
        orthonormal(m, [&](size_t v, size_t i) { return U[i * k + v]; });
        orthonormal(n, [&](size_t v, size_t i) { return Vt[v * n + i]; });
        return worst;
    }
};

TEST(FixedPoint, Arithmetic)
{
    uint16_t q;
    EXPECT_EQ(multh_32(INT32_MIN, INT32_MIN), 1 << 30);
    EXPECT_EQ(multh_32(-1, 1), -1);
    EXPECT_EQ(L_add_diffQ(0x40000000, 30, 0x40000000, 31, &q), 0x60000000); // 1 + 0.5
    EXPECT_EQ(q, 30);
    EXPECT_EQ(L_add_diffQ(0x60000000, 30, 0x60000000, 30, &q), 0x60000000); // 1.5 + 1.5 = 3
    EXPECT_EQ(q, 29);
    EXPECT_EQ(L_add_diffQ(5, 3, -5, 3, &q), 0);
    EXPECT_EQ(q, 127);
    EXPECT_EQ(L_add_diffQ(0x40000000, 62, 0, 0, &q), 0); // 2^-32 is lost at the zero's exponent, 0
}

TEST(FixedPoint, RootsAndReciprocals)
{
    std::minstd_rand random;
    for (int i = 0; i < 1000; ++i) {
        Fixed A(1);
        A.m[0] = int32_t(random());
        const Decomposed result(A, 1, 1);
        ASSERT_NEAR(result.w[0] / A[0], 1, 2e-7) << A.m[0];
        ASSERT_NEAR(result.U[0], 1, 2e-7) << A.m[0];
    }
}

TEST(FixedPoint, SingularValues)
{
    for (const int exponent : {27, 15, 40}) { // 15: mantissas of few bits; 40: small values
        const double scale = std::ldexp(1.0, 27 - exponent > 0 ? 0 : 27 - exponent);
        const Fixed A({3 * scale, 0, 4 * scale, 5 * scale}, exponent);
        const Decomposed result(A, 2, 2);
        EXPECT_NEAR(result.w[0] / scale, std::sqrt(45), 1e-4) << exponent;
        EXPECT_NEAR(result.w[1] / scale, std::sqrt(5), 1e-4) << exponent;
    }
    std::vector<double> values;
    for (int i = 0; i < 96; ++i)
        values.push_back(i * 37 % 101 / 50.0 - 1);
    for (const auto& [m, n] : {std::pair(8, 8), {12, 8}, {8, 12}, {1, 5}, {5, 1}}) {
        const Fixed A({values.begin(), values.begin() + m * n}, 28);
        const Decomposed result(A, size_t(m), size_t(n));
        EXPECT_LT(result.error(A), 1e-4) << m << " x " << n;
        for (size_t i = 1; i < result.k; ++i)
            EXPECT_GE(result.w[i - 1], result.w[i]);
        if (m < n)
            EXPECT_EQ(result.w[size_t(m)], 0);
    }
}

// When the same number is added to all exponents, the singular values must be scaled and nothing else may
// change.
TEST(FixedPoint, ScaleIsFree)
{
    const std::vector<double> values = {0.5, -0.25, 0.125, 1, 0, 0.75, -1, 0.375, 0.0625};
    Fixed A(values, 30), scaled(values, 30);
    for (uint16_t& q : scaled.q)
        q = uint16_t(q + 20);
    const Decomposed a(A, 3, 3), b(scaled, 3, 3);
    EXPECT_EQ(a.w.m, b.w.m);
    for (size_t i = 0; i < 3; ++i)
        EXPECT_EQ(a.w.q[i] + 20, b.w.q[i]);
}

TEST(FixedPoint, SingularMatricesHaveAllVectors)
{
    for (size_t n = 1; n < 8; ++n)
        for (size_t rank = 0; rank < n; ++rank) {
            std::vector<double> values(n * n);
            for (size_t y = 0; y < n; ++y)
                for (size_t x = 0; x < rank; ++x)
                    values[y * n + x] = x == 0 ? 1 : double(y == x);
            const Fixed A(values, 28);
            EXPECT_LT(Decomposed(A, n, n).error(A), 1e-4) << n << ", rank " << rank;
        }
}

TEST(FixedPoint, SolvesFromADecomposition)
{
    const std::vector<double> A = {4, 1, 0, 1, 3, -1, 0, -1, 2, 1, 1, 1};
    Fixed matrix(A, 26);
    Decomposed d(matrix, 4, 3);
    const auto solve = [&](const Fixed* b, int32_t columns) {
        Fixed x(3 * 4), buffer(4);
        nmbSVBkSb_32s(4, 3, d.w.m.data(), d.w.exponents(), 1, d.U.m.data(), d.U.exponents(), 3, 0,
                      d.Vt.m.data(), d.Vt.exponents(), 3, 1, b ? b->m.data() : nullptr,
                      b ? reinterpret_cast<const int16_t*>(b->q.data()) : nullptr, columns, columns,
                      x.m.data(), x.exponents(), b ? columns : 4, buffer.m.data(), buffer.exponents());
        return x;
    };
    const Fixed b({4 + 2, 1 + 6 - 3, -2 + 6, 1 + 2 + 3}, 26); // b = A x for x = (1, 2, 3)
    const Fixed x = solve(&b, 1);
    for (size_t i = 0; i < 3; ++i)
        EXPECT_NEAR(x[i], double(i + 1), 1e-4);
    const Fixed two({6, 12, 4, 8, 4, 8, 6, 12}, 26), both = solve(&two, 2);
    for (size_t i = 0; i < 6; ++i)
        EXPECT_NEAR(both[i], double((i / 2 + 1) * (i % 2 + 1)), 2e-4);

    const Fixed inverse = solve(nullptr, 0);
    for (size_t y = 0; y < 3; ++y)
        for (size_t z = 0; z < 3; ++z) {
            double sum = 0;
            for (size_t i = 0; i < 4; ++i)
                sum += inverse[y * 4 + i] * A[i * 3 + z];
            EXPECT_NEAR(sum, y == z, 1e-4);
        }
}

// Left singular vectors may be columns or rows, and there may be gaps between singular values.
TEST(FixedPoint, SolvesFromAnyLayout)
{
    const double c = std::cos(0.5), s = std::sin(0.5);
    const Fixed U({c, -s, s, c}, 30), V({1, 0, 0, 1}, 30);
    const auto solve = [&](const Fixed& w, int32_t step, const Fixed& left, int32_t areRows, const Fixed& b) {
        const auto q = [](const Fixed& of) { return reinterpret_cast<const int16_t*>(of.q.data()); };
        Fixed x(2);
        nmbSVBkSb_32s(2, 2, w.m.data(), q(w), step, left.m.data(), q(left), 2, areRows, V.m.data(), q(V), 2,
                      0, b.m.data(), q(b), 1, 1, x.m.data(), x.exponents(), 1, nullptr, nullptr);
        return x;
    };
    const Fixed apart({4, 7, 2}, 28), b({1, 0}, 30);
    for (const int32_t areRows : {0, 1}) {
        const Fixed x = solve(apart, 2, U, areRows, b);
        EXPECT_NEAR(x[0], c / 4, 1e-6);
        EXPECT_NEAR(x[1], areRows ? s / 2 : -s / 2, 1e-6);
    }
    Fixed values({1, 1}, 30);
    values.q[1] = 60;
    const Fixed x = solve(values, 1, V, 0, Fixed({1, 1}, 30));
    EXPECT_NEAR(x[0], 1, 1e-6);
    EXPECT_EQ(x[1], 0) << "a negligible value has no inverse";
}

// Small products aren't lost beside large ones: 2^-32 + 1/4 - 1/4 gives 2^-32.
TEST(FixedPoint, SolvesWithSmallTerms)
{
    Fixed U({0.5, 0.5, -0.5}, 30), x(1);
    U.q[0] = 60;
    const Fixed one({1}, 30), b({0.5, 0.5, 0.5}, 30);
    const auto q = [](const Fixed& of) { return reinterpret_cast<const int16_t*>(of.q.data()); };
    nmbSVBkSb_32s(3, 1, one.m.data(), q(one), 1, U.m.data(), q(U), 1, 0, one.m.data(), q(one), 1, 0,
                  b.m.data(), q(b), 1, 1, x.m.data(), x.exponents(), 1, nullptr, nullptr);
    EXPECT_NEAR(std::ldexp(x[0], 32), 1, 1e-6);
}

TEST(FixedPoint, LogsMissingArguments)
{
    CapturedLog log;
    nmbSVDs32C(nullptr, nullptr, 1, 1, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
    EXPECT_EQ(
        log.take(),
        (std::vector<std::string>{
            "E nimbro_lib_log: src/cpu/nimbroSVDC@1045: (A!=__null) && (Qa!=__null) && (m > 0) && (n > 0) && "
            "(w!=__null) && (Qw!=__null) && (U!=__null) && (Qu!=__null) && (Vt!=__null) && (Qvt!=__null) "
            "Assertion failed\n"}));
}

} // namespace
