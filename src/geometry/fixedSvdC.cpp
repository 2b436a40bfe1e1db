#include "geometry/fixed32.h"

#include "core/assertion.h"
#include "core/scratch.h"
#include "geometry/functions.h"

#include <algorithm>

using namespace nmb::geometry;

namespace {

Fixed32 dot(const Fixed32* a, const Fixed32* b, size_t n)
{
    Fixed32 sum;
    for (size_t i = 0; i < n; ++i)
        sum = sum + product(a[i], b[i]);
    return sum;
}

void scale(Fixed32* row, Fixed32 factor, size_t n)
{
    for (size_t i = 0; i < n; ++i)
        row[i] = row[i] * factor;
}

// The rotation that makes two rows orthogonal. a and b are their squared lengths, p is their dot product. The
// first row's squared length grows by gain, the second one's shrinks by it.
struct FixedRotation {
    Fixed32 c, s, gain;

    FixedRotation(Fixed32 a, Fixed32 b, Fixed32 p, Fixed32 squareOfP)
    {
        const Aligned both(a, b);
        const Fixed32 d = {saturated(int64_t(both.a) - both.b), both.q}, v = length(d, doubled(magnitude(p)));
        if (d.m >= 0) {
            const Fixed32 sum = v + d;
            c = root(halved(sum * reciprocal(v)));
            s = p * reciprocal(c * v);
            gain = doubled(squareOfP * reciprocal(sum));
        } else {
            const Fixed32 difference = v + -d;
            gain = {difference.m >> 1, difference.q};
            s = root(gain * reciprocal(v));
            c = p * reciprocal(s * v);
        }
    }

private:
    static Fixed32 halved(Fixed32 a) { return {a.m, a.q + 1}; }

    static Fixed32 length(Fixed32 x, Fixed32 y)
    {
        const Aligned both(magnitude(x), y);
        const Fixed32 larger = {std::max(both.a, both.b), both.q},
                      smaller = {std::min(both.a, both.b), both.q};
        if (!larger)
            return {};
        const Fixed32 ratio = smaller * reciprocal(larger);
        return larger * root(fixedOne + ratio * ratio);
    }
};

void rotate_rows_32(Fixed32* x, Fixed32* y, size_t n, Fixed32 c, Fixed32 s)
{
    for (size_t i = 0; i < n; ++i) {
        const Fixed32 a = x[i], b = y[i];
        x[i] = product(a, c) + product(b, s);
        y[i] = product(b, c) + product(-a, s);
    }
}

// Makes the last row a unit vector that is orthogonal to the rows before it. Returns false when it was a
// linear combination of these, which leaves nothing but rounding errors.
bool makeOrthonormal(const Fixed32* rows, Fixed32* last, size_t L)
{
    constexpr Fixed32 hundredth = {0x51EB851F, 37};
    Fixed32 kept = fixedOne;
    for (int pass = 0; pass < 2; ++pass)
        for (const Fixed32* row = rows; row != last; row += L) {
            const Fixed32 factor = -dot(last, row, L);
            Fixed32 sum;
            for (size_t l = 0; l < L; ++l) {
                last[l] = last[l] + factor * row[l];
                sum = sum + magnitude(last[l]);
            }
            if (!sum)
                return false;
            scale(last, reciprocal(sum), L);
            if (pass)
                kept = kept * sum;
        }
    const Fixed32 length = root(dot(last, last, L));
    if (!length || !(kept > hundredth))
        return false;
    scale(last, reciprocal(length), L);
    return true;
}

// The singular value decomposition by one-sided Jacobi rotations, as in svd.h. B has k rows of L numbers,
// which become unit vectors; w gets their lengths. V has k rows of k numbers and gets the product of all
// rotations.
void svd_jacobi_32(Fixed32* B, Fixed32* w, Fixed32* V, size_t L, size_t k)
{
    constexpr Fixed32 tolerance = {0x32AA5DEF, 69}; // 1.2e-6 squared
    for (size_t r = 0; r < k; ++r) {
        w[r] = dot(B + r * L, B + r * L, L);
        std::fill_n(V + r * k, k, Fixed32(0, 30));
        V[r * k + r] = fixedOne;
    }
    const size_t sweeps = std::min<size_t>(L, 30);
    bool rotated = true;
    for (size_t sweep = 0; sweep < sweeps && rotated; ++sweep) {
        rotated = false;
        for (size_t i = 0; i + 1 < k; ++i)
            for (size_t j = i + 1; j < k; ++j) {
                Fixed32 *const x = B + i * L, *const y = B + j * L;
                const Fixed32 p = dot(x, y, L), square = p * p;
                if (!(square > product(w[i] * w[j], tolerance)))
                    continue;
                const FixedRotation turn(w[i], w[j], p, square);
                rotate_rows_32(x, y, L, turn.c, turn.s);
                rotate_rows_32(V + i * k, V + j * k, k, turn.c, turn.s);
                w[i] = sweep % 2 ? w[i] + turn.gain : dot(x, x, L);
                w[j] = sweep % 2 ? w[j] + -turn.gain : dot(y, y, L);
                rotated = true;
            }
    }
    for (size_t r = 0; r < k; ++r)
        w[r] = root(dot(B + r * L, B + r * L, L));

    const auto isLarger = [](Fixed32 a, Fixed32 b) { return a.q != b.q ? a.q < b.q : a.m > b.m; };
    for (size_t i = 0; i + 1 < k; ++i) {
        const size_t largest = static_cast<size_t>(std::min_element(w + i, w + k, isLarger) - w);
        if (largest == i)
            continue;
        std::swap(w[i], w[largest]);
        std::swap_ranges(B + i * L, B + i * L + L, B + largest * L);
        std::swap_ranges(V + i * k, V + i * k + k, V + largest * k);
    }

    for (size_t r = 0; r < k; ++r) {
        Fixed32* const row = B + r * L;
        if (w[r]) {
            scale(row, reciprocal(w[r]), L);
            continue;
        }
        std::fill_n(row, L, Fixed32(0x55555555, __builtin_clrsb(static_cast<int32_t>(L))));
        // A row of length 0 was filled with equal numbers. If that is a linear combination of the rows before
        // it, unit vectors are tried instead, (1, 0, 0 ...), (0, 1, 0 ...) and so on: at least one of them
        // isn't.
        for (size_t axis = 0; !makeOrthonormal(B, row, L) && axis < L; ++axis) {
            std::fill_n(row, L, Fixed32());
            row[axis] = fixedOne;
        }
    }
}

void store(Fixed32 from, int32_t* m, uint16_t* q, size_t at)
{
    m[at] = from.m;
    q[at] = static_cast<uint16_t>(from.q);
}

} // namespace

void nmbSVDs32C(const int32_t* A, const uint16_t* Qa, uint32_t m, uint32_t n, int32_t* w, uint16_t* Qw,
                int32_t* U, uint16_t* Qu, int32_t* Vt, uint16_t* Qvt)
{
    if (!(A && Qa && m && n && w && Qw && U && Qu && Vt && Qvt))
        return logAssertion(
            "src/cpu/nimbroSVDC", 1045,
            "(A!=__null) && (Qa!=__null) && (m > 0) && (n > 0) && (w!=__null) && (Qw!=__null) && "
            "(U!=__null) && (Qu!=__null) && (Vt!=__null) && (Qvt!=__null)");
    const size_t k = std::min(m, n), L = std::max(m, n);
    const Scratch<Fixed32> memory(Size(m) * n + Size(k) * k + k, unalignedScratch);
    if (!memory)
        return;
    Fixed32 *const B = memory, *const V = B + k * L, *const values = V + k * k;
    const bool isTall = m >= n;
    for (size_t r = 0; r < k; ++r)
        for (size_t l = 0; l < L; ++l) {
            const size_t at = isTall ? l * n + r : r * n + l;
            B[r * L + l] = normalised({A[at], static_cast<int16_t>(Qa[at])});
        }
    svd_jacobi_32(B, values, V, L, k);

    std::fill_n(w, n, 0);
    std::fill_n(Qw, n, uint16_t(0));
    std::fill_n(U, size_t(m) * n, 0);
    std::fill_n(Qu, size_t(m) * n, uint16_t(0));
    std::fill_n(Vt, size_t(n) * n, 0);
    std::fill_n(Qvt, size_t(n) * n, uint16_t(0));
    const Fixed32 *const left = isTall ? B : V, *const right = isTall ? V : B;
    for (size_t i = 0; i < k; ++i) {
        store(values[i], w, Qw, i);
        for (size_t r = 0; r < m; ++r)
            store(left[i * m + r], U, Qu, r * k + i);
        for (size_t c = 0; c < n; ++c)
            store(right[i * n + c], Vt, Qvt, i * n + c);
    }
}
