/*
 * Solves linear equations in the least-squares sense from a finished singular value decomposition,
 * in fixed point. x is first cleared, then gets one contribution per singular value that isn't
 * negligible: the left vector's dot product with b, divided by the singular value, times the right
 * vector. Mantissas and exponents come in separate arrays, which SplitNumbers joins to one Fixed32
 * per element, while SingularVectors hides whether vectors are stored as rows or columns.
 */
#include "geometry/fixed32.h"

using namespace nmb::geometry;

namespace {

// Numbers in the caller's arrays: one has the mantissas, one the exponents.
template <class Mantissa, class Exponent>
struct SplitNumbers {
    Mantissa* m;
    Exponent* q;

    explicit operator bool() const { return m && q; }
    Fixed32 operator[](ptrdiff_t i) const { return {m[i], q[i]}; }
    void set(ptrdiff_t i, Fixed32 value) const
    {
        m[i] = value.m;
        q[i] = value.q;
    }
};
using Source = SplitNumbers<const int32_t, const int16_t>;
using Target = SplitNumbers<int32_t, int16_t>;

// Singular vectors, which are the columns or the rows of a matrix
struct SingularVectors {
    Source values;
    ptrdiff_t stride;
    bool areRows;

    // With a stride of 4, element 1 of vector 2 is number 2 * 4 + 1 = 9 if vectors are rows, and 1
    // * 4 + 2 = 6 if they are columns.
    Fixed32 at(ptrdiff_t element, ptrdiff_t vector) const
    {
        return values[areRows ? vector * stride + element : element * stride + vector];
    }
};

} // namespace

void nmbSVBkSb_32s(int32_t m, int32_t n, const int32_t* w, const int16_t* Qw, int32_t incw, const int32_t* u,
                   const int16_t* Qu, int32_t ldu, int32_t uT, const int32_t* v, const int16_t* Qv,
                   int32_t ldv, int32_t vT, const int32_t* b, const int16_t* Qb, int32_t ldb, int32_t nb,
                   int32_t* x, int16_t* Qx, int32_t ldx, int32_t* buffer, int16_t* Qbuffer)
{
    const Source values = {w, Qw}, sides = {b, Qb};
    const SingularVectors left = {{u, Qu}, ldu, uT != 0}, right = {{v, Qv}, ldv, vT != 0};
    const Target solution = {x, Qx}, parts = {buffer, Qbuffer};
    const int32_t columns = b ? nb : m, count = std::min(m, n);
    // x is cleared before the inputs are read and then serves as the running sum, so it mustn't
    // overlap them.
    for (ptrdiff_t j = 0; j < n; ++j)
        for (ptrdiff_t c = 0; c < columns; ++c)
            solution.set(j * ldx + c, {0, 30});

    Fixed32 sum;
    for (ptrdiff_t i = 0; i < count; ++i)
        sum = sum + values[i * incw];
    // The limit is relative to the sum of the singular values. For 1000, 1 and 0.001 it is about
    // 0.0012, so the third is skipped: its large reciprocal would mostly amplify rounding errors.
    const Fixed32 negligible = sum * Fixed32(1351079936, 50); // times 1.2e-6
    for (ptrdiff_t i = 0; i < count; ++i) {
        const Fixed32 value = values[i * incw];
        if (!value || !(magnitude(value) > negligible))
            continue;
        const Fixed32 inverse = reciprocal(value);
        // Without b, the identity matrix takes its place, and x becomes the pseudo-inverse.
        const auto part = [&](ptrdiff_t c) {
            if (!sides)
                return left.at(c, i) * inverse;
            Fixed32 dot;
            for (ptrdiff_t j = 0; j < m; ++j)
                dot = dot + left.at(j, i) * sides[j * ldb + c];
            return dot * inverse;
        };
        const auto add = [&](ptrdiff_t j, ptrdiff_t c, Fixed32 factor) {
            solution.set(j * ldx + c, solution[j * ldx + c] + factor * right.at(j, i));
        };
        // A single column needs one factor, which is kept in a local variable, so buffer and
        // Qbuffer aren't touched in this case.
        if (columns == 1) {
            const Fixed32 only = part(0);
            for (ptrdiff_t j = 0; j < n; ++j)
                add(j, 0, only);
            continue;
        }
        // The factors don't depend on the row of x, so they are computed once per column. The
        // buffer must hold nb numbers, or m without b.
        for (ptrdiff_t c = 0; c < columns; ++c)
            parts.set(c, part(c));
        for (ptrdiff_t j = 0; j < n; ++j)
            for (ptrdiff_t c = 0; c < columns; ++c)
                add(j, c, parts[c]);
    }
}
