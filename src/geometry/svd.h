// The singular value decomposition by one-sided Jacobi rotations: pairs of rows are rotated until all are
// orthogonal. The portable and the vector variant each pass a class Rows with
//
//     dot(a, b, n)                      the sum of a * b
//     rotate(x, y, n, c, s)             does rotateOne() for each pair of elements
//     rotateAndSquare(x, y, n, c, s)    also returns the squared lengths of the new rows
#pragma once

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstddef>

namespace nmb::geometry {

struct SquaredLengths {
    float x, y;
};

inline void rotateOne(float& x, float& y, float c, float s)
{
    const float old = x;
    x = c * old + s * y;
    y = c * y - s * old;
}

// The rotation that makes two rows orthogonal. a and b are their squared lengths, p is their dot product. The
// first row's squared length grows by gain, the second one's shrinks by it.
struct Rotation {
    float c, s, gain;

    Rotation(float a, float b, float p)
    {
        const float p2 = p + p, q = a - b;
        const float larger = std::max(std::abs(p2), std::abs(q)),
                    smaller = std::min(std::abs(p2), std::abs(q));
        const float r = smaller / larger;
        const float v = static_cast<float>(larger * std::sqrt(double(r * r + 1)));
        if (q < 0) {
            gain = (v - q) * 0.5f;
            s = std::sqrt(gain / v);
            c = p2 / (v * s + v * s);
        } else {
            c = std::sqrt((q + v) / (v + v));
            s = p2 / (v * c + v * c);
            gain = static_cast<float>(double(p2 * p2) * 0.5 / double(q + v));
        }
    }
};

template <class Rows>
class Decomposition {
public:
    // Decomposes the matrix "rows", which has k rows of L numbers. V has room for k rows of k numbers and
    // gets the product of all rotations, w gets the k lengths.
    Decomposition(float* rows, float* V, float* w, size_t k, size_t L)
        : rows_(rows), V_(V), w_(w), k_(k), L_(L)
    {
        std::fill_n(V, k * k, 0.0f);
        for (size_t i = 0; i < k; ++i) {
            V[i * k + i] = 1;
            w[i] = Rows::dot(row(i), row(i), L);
        }
    }

    void run()
    {
        const size_t limit = std::min<size_t>(L_, 30);
        for (size_t sweep = 0; sweep < limit; ++sweep) {
            bool rotated = false;
            for (size_t i = 0; i + 1 < k_; ++i)
                for (size_t j = i + 1; j < k_; ++j)
                    rotated |= makeOrthogonal(i, j, sweep % 2 == 0);
            if (!rotated)
                break;
        }
        for (size_t i = 0; i < k_; ++i)
            w_[i] = std::sqrt(Rows::dot(row(i), row(i), L_));
    }

    void sort()
    {
        for (size_t i = 0; i + 1 < k_; ++i) {
            size_t largest = i;
            for (size_t j = i + 1; j < k_; ++j)
                if (w_[largest] < w_[j])
                    largest = j;
            if (largest == i)
                continue;
            std::swap(w_[i], w_[largest]);
            std::swap_ranges(row(i), row(i) + L_, row(largest));
            std::swap_ranges(V_ + i * k_, V_ + i * k_ + k_, V_ + largest * k_);
        }
    }

    void normalise()
    {
        for (size_t i = 0; i < k_; ++i)
            if (w_[i] != 0)
                scale(row(i), 1 / w_[i]);
        for (size_t i = 0; i < k_; ++i) {
            if (w_[i] != 0)
                continue;
            std::fill_n(row(i), L_, static_cast<float>(1.0 / double(L_)));
            // The row was filled with equal numbers. If that is a linear combination of the others, unit
            // vectors are tried instead, (1, 0, 0 ...), (0, 1, 0 ...) and so on: at least one of them isn't.
            for (size_t axis = 0; !makeOrthonormal(i) && axis < L_; ++axis) {
                std::fill_n(row(i), L_, 0.0f);
                row(i)[axis] = 1;
            }
        }
    }

private:
    float* row(size_t i) { return rows_ + i * L_; }

    void scale(float* row, float factor)
    {
        for (size_t l = 0; l < L_; ++l)
            row[l] *= factor;
    }

    bool makeOrthogonal(size_t i, size_t j, bool squareAgain)
    {
        constexpr double tolerance = 1.1999999287581886e-6;
        const float a = w_[i], b = w_[j];
        const float p = Rows::dot(row(i), row(j), L_);
        if (std::abs(double(p)) <= std::sqrt(double(a * b)) * tolerance)
            return false;
        const Rotation turn(a, b, p);
        if (squareAgain) {
            const SquaredLengths squares = Rows::rotateAndSquare(row(i), row(j), L_, turn.c, turn.s);
            w_[i] = squares.x;
            w_[j] = squares.y;
        } else {
            Rows::rotate(row(i), row(j), L_, turn.c, turn.s);
            w_[i] = a + turn.gain;
            w_[j] = b - turn.gain;
        }
        Rows::rotate(V_ + i * k_, V_ + j * k_, k_, turn.c, turn.s);
        return true;
    }

    // Makes row i a unit vector that is orthogonal to the others, except to rows after it that are still to
    // be filled. Returns false when it was a linear combination of the others, which leaves nothing but
    // rounding errors.
    bool makeOrthonormal(size_t i)
    {
        float *const r = row(i), kept = 1;
        for (int pass = 0; pass < 2; ++pass)
            for (size_t j = 0; j < k_; ++j) {
                if (j >= i && w_[j] == 0)
                    continue;
                const float* const other = row(j);
                float d = 0, sum = 0;
                for (size_t l = 0; l < L_; ++l)
                    d += r[l] * other[l];
                for (size_t l = 0; l < L_; ++l) {
                    r[l] -= d * other[l];
                    sum += std::abs(r[l]);
                }
                scale(r, sum == 0 ? 0 : 1 / sum);
                if (pass)
                    kept *= sum;
            }
        const float length = std::sqrt(Rows::dot(r, r, L_));
        if (length == 0 || kept < 0.01f)
            return false;
        scale(r, 1 / length);
        return true;
    }

    float *rows_, *V_, *w_;
    size_t k_, L_;
};

inline void transpose(const float* from, size_t width, size_t height, float* to)
{
    for (size_t y = 0; y < height; ++y)
        for (size_t x = 0; x < width; ++x)
            to[x * height + y] = from[y * width + x];
}

// The exponent of the power of two by which a matrix must be scaled before it is decomposed. It is 0 unless
// the squares of squared row lengths would leave the range of float, because the matrix is very large or very
// small. Then it is the highest for which they don't overflow, for the sake of small elements.
inline int scalingExponent(const float* A, size_t n)
{
    constexpr int lowest = -36;
    const int highest = 31 - (std::bit_width(n) + 1) / 2;
    float largest = 0;
    for (size_t i = 0; i < n; ++i)
        largest = std::max(largest, std::abs(A[i]));
    if (largest == 0 || std::isinf(largest))
        return 0;
    const int exponent = std::ilogb(largest) + 1;
    return exponent < lowest || exponent > highest ? highest - exponent : 0;
}

inline void scaleByPower(float* values, size_t n, int power)
{
    for (size_t i = 0; power && i < n; ++i)
        values[i] = std::ldexp(values[i], power);
}

template <class Rows>
inline void decompose(const float* A, size_t m, size_t n, float* w, float* U, float* Vt, float* tmpU,
                      float* tmpV, bool sorted)
{
    const bool isTall = m >= n;
    if (isTall)
        transpose(A, n, m, tmpU);
    else
        std::copy_n(A, m * n, tmpU);
    const size_t k = std::min(m, n), L = std::max(m, n);
    const int power = scalingExponent(A, m * n);
    scaleByPower(tmpU, m * n, power);
    Decomposition<Rows> decomposition(tmpU, tmpV, w, k, L);
    decomposition.run();
    if (sorted)
        decomposition.sort();
    decomposition.normalise();
    scaleByPower(w, k, -power);
    transpose(isTall ? tmpU : tmpV, m, k, U);
    std::copy_n(isTall ? tmpV : tmpU, k * n, Vt);
}

} // namespace nmb::geometry
