// Fourier transforms in fixed point, with factors of 16 bits.
//
// The passes are written once, for single numbers and for vectors. Their parameter N is a class with the
// arithmetic: N::Number holds N::lanes numbers of 32 bits. Sums saturate, unless they come from an image of
// bytes, which can't make them too large.
#pragma once

#include "core/rows.h"
#include "core/scratch.h"
#include "transforms/exported.h"
#include "transforms/functions.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace nmb::transforms {

constexpr uint32_t longestFft = 4096; // limited by the tables of factors, whose step is 1 / 4096 of a turn

// A factor is a word of two signed halves: the lower one is the real part, the upper one the imaginary part.
constexpr int16_t realPart(uint32_t factor)
{
    return static_cast<int16_t>(factor);
}
constexpr int16_t imaginaryPart(uint32_t factor)
{
    return static_cast<int16_t>(factor >> 16);
}

template <class Number>
struct Complex {
    Number re, im;
};

template <class N>
using ComplexOf = Complex<typename N::Number>;

template <class N>
ComplexOf<N> add(ComplexOf<N> a, ComplexOf<N> b)
{
    return {N::add(a.re, b.re), N::add(a.im, b.im)};
}

template <class N>
ComplexOf<N> subtract(ComplexOf<N> a, ComplexOf<N> b)
{
    return {N::subtract(a.re, b.re), N::subtract(a.im, b.im)};
}

// The radix-4 butterfly: the Fourier transform of four values, given in bit-reversed order (0, 2, 1, 3). The
// caller multiplies "first", "second" and "third" by their factors. "first" and "third" come out turned by 90
// degrees (times i), and their factors turn them back.
template <class N>
struct Quarters {
    ComplexOf<N> sum, first, second, third;

    Quarters(ComplexOf<N> e0, ComplexOf<N> e1, ComplexOf<N> e2, ComplexOf<N> e3)
    {
        const ComplexOf<N> a = add<N>(e0, e1), b = subtract<N>(e0, e1), c = add<N>(e2, e3),
                           d = subtract<N>(e2, e3);
        const auto turned = N::negate(b.im);
        sum = add<N>(a, c);
        first = {N::add(turned, d.re), N::add(b.re, d.im)};
        second = subtract<N>(a, c);
        third = {N::subtract(turned, d.re), N::subtract(b.re, d.im)};
    }
};

// The radix-4 butterfly of the last pass, in place. That pass doesn't multiply by factors, which could turn
// results back, so none comes out turned by 90 degrees.
template <class N>
void finishQuarters(ComplexOf<N> (&e)[4])
{
    const ComplexOf<N> a = add<N>(e[0], e[1]), b = subtract<N>(e[0], e[1]), c = add<N>(e[2], e[3]),
                       d = subtract<N>(e[2], e[3]);
    const auto turned = N::negate(d.im);
    e[0] = add<N>(a, c);
    e[1] = {N::subtract(b.re, turned), N::subtract(b.im, d.re)};
    e[2] = subtract<N>(a, c);
    e[3] = {N::add(b.re, turned), N::add(b.im, d.re)};
}

// Does all passes but the first, for n complex values that lie pitch words apart. A vector holds either
// "step" neighbouring values of one transform or, with a step of 1, one value of each of several transforms.
template <class N>
void finishFft(int32_t* data, uint32_t n, size_t pitch, size_t step)
{
    const int bits = std::countr_zero(n);
    size_t span = 4;
    for (int pass = 0; pass < (bits - 3) / 2; ++pass, span *= 4)
        for (size_t group = 0; group * span * 4 < n; ++group) {
            const auto factors = N::factors(Wtwiddles + 3 * group);
            int32_t* at = data + group * span * 4 * pitch;
            for (size_t t = 0; t < span; t += step, at += step * pitch) {
                const size_t quarter = span * pitch;
                const Quarters<N> q(N::load(at), N::load(at + quarter), N::load(at + 2 * quarter),
                                    N::load(at + 3 * quarter));
                N::store(at, q.sum);
                N::store(at + quarter, N::multiply(q.first, factors[1]));
                N::store(at + 2 * quarter, N::multiply(q.second, factors[0]));
                N::store(at + 3 * quarter, N::multiply(q.third, factors[2]));
            }
        }
    if (bits >= 4 && bits % 2 == 0) {
        const size_t quarter = n / 4 * pitch;
        for (size_t i = 0; i < n / 4; i += step, data += step * pitch) {
            ComplexOf<N> e[4] = {N::load(data), N::load(data + quarter), N::load(data + 2 * quarter),
                                 N::load(data + 3 * quarter)};
            finishQuarters<N>(e);
            N::store(data, e[0]);
            N::store(data + quarter, e[1]);
            N::store(data + 2 * quarter, e[2]);
            N::store(data + 3 * quarter, e[3]);
        }
    } else if (bits >= 3 && bits % 2) {
        const size_t half = n / 2 * pitch;
        for (size_t i = 0; i < n / 2; i += step, data += step * pitch) {
            const ComplexOf<N> a = N::load(data), b = N::load(data + half);
            N::store(data, add<N>(a, b));
            N::store(data + half, subtract<N>(a, b));
        }
    }
}

// Counts in bit-reversed order: takes the reversed bits of i and returns those of i + 1. Both are below end,
// a power of two.
inline size_t nextReversed(size_t reversed, size_t end)
{
    size_t bit = end / 2;
    for (; reversed & bit; bit /= 2)
        reversed ^= bit;
    return reversed | bit;
}

// Transforms N::lanes columns at once. In src, the n values of a column lie srcPitch words apart; in dst, the
// results of all columns for one row lie side by side.
template <class N>
void fftColumns(const int32_t* src, size_t srcPitch, uint32_t n, int32_t* dst)
{
    constexpr size_t pitch = 2 * N::lanes;
    const auto at = [=](size_t i) { return N::load(src + i * srcPitch); };
    if (n == 1)
        N::store(dst, at(0));
    if (n == 2) {
        const ComplexOf<N> a = at(0), b = at(1);
        N::store(dst, add<N>(a, b));
        N::store(dst + pitch, subtract<N>(a, b));
    }
    if (n < 4)
        return;

    const size_t quarter = n / 4;
    int32_t* to = dst;
    for (size_t group = 0, from = 0; group < quarter; ++group, from = nextReversed(from, quarter)) {
        const auto factors = N::factors(Wtwiddles + 3 * group);
        const Quarters<N> q(at(from), at(from + 2 * quarter), at(from + quarter), at(from + 3 * quarter));
        N::store(to, q.sum);
        N::store(to + pitch, N::multiply(q.first, factors[1]));
        N::store(to + 2 * pitch, N::multiply(q.second, factors[0]));
        N::store(to + 3 * pitch, N::multiply(q.third, factors[2]));
        to += 4 * pitch;
    }
    finishFft<N>(dst, n, pitch, 1);
}

// The arithmetic for single numbers
struct Single {
    using Number = int32_t;
    static constexpr size_t lanes = 1;

    static Number saturate(int64_t value)
    {
        return static_cast<Number>(std::clamp<int64_t>(value, INT32_MIN, INT32_MAX));
    }
    static Number add(Number a, Number b) { return saturate(int64_t(a) + b); }
    static Number subtract(Number a, Number b) { return saturate(int64_t(a) - b); }
    static Number negate(Number a) { return saturate(-int64_t(a)); }
    static int64_t product(Number a, int16_t factor) { return (int64_t(a) * factor + (1 << 14)) >> 15; }

    static const uint32_t* factors(const uint32_t* words) { return words; }
    static Complex<Number> multiply(Complex<Number> z, uint32_t factor)
    {
        const int16_t c = realPart(factor), s = imaginaryPart(factor);
        return {saturate(product(z.re, c) + product(negate(z.im), s)),
                saturate(product(z.im, c) + product(z.re, s))};
    }

    static Complex<Number> load(const int32_t* from) { return {from[0], from[1]}; }
    static void store(int32_t* to, Complex<Number> value)
    {
        to[0] = value.re;
        to[1] = value.im;
    }
};

inline void fft32x16(const int32_t* src, uint32_t n, int32_t* dst)
{
    fftColumns<Single>(src, 2, n, dst);
}

// ---- Rows of n pixels. They are transformed as n / 2 complex values, each made of two pixels. From the
// result in buffer, the functions below calculate the transform of the n pixels, in place.

inline int32_t wrappingSum(int32_t a, int32_t b)
{
    return static_cast<int32_t>(uint32_t(a) + uint32_t(b));
}
inline int32_t wrappingNegative(int32_t a)
{
    return static_cast<int32_t>(0 - uint32_t(a));
}

// Calculates values k and n / 2 - k of the transform of n pixels, for k from 1 to n / 4.
inline void splitPair(int32_t* buffer, uint32_t n, size_t k)
{
    // Half a sum of 33 bits, rounded to even
    const auto half = [](int64_t sum) { return static_cast<int32_t>((sum + (sum >> 1 & 1)) >> 1); };
    const Complex<int32_t> a = Single::load(buffer + 2 * k), b = Single::load(buffer + n - 2 * k);
    const int64_t conjugate = wrappingNegative(b.im);
    const Complex<int32_t> even = {half(int64_t(a.re) + b.re), half(a.im + conjugate)},
                           odd = {half(int64_t(a.re) - b.re), half(a.im - conjugate)};
    const Complex<int32_t> turned = Single::multiply(odd, Wtwiddles2[k * longestFft / n]);
    Single::store(buffer + 2 * k, subtract<Single>(even, turned));
    if (k < n / 4) {
        const Complex<int32_t> other = add<Single>(even, turned);
        Single::store(buffer + n - 2 * k, {other.re, wrappingNegative(other.im)});
    }
}

// Calculates values 0 and n / 2 of the transform of n pixels.
inline void splitEnds(int32_t* buffer, uint32_t n)
{
    const Complex<int32_t> first = Single::load(buffer);
    Single::store(buffer, {wrappingSum(first.re, first.im), 0});
    Single::store(buffer + n, {wrappingSum(first.re, wrappingNegative(first.im)), 0});
}

// Calculates value n - k of the transform of n pixels: the conjugate of value k.
inline void mirrorValue(int32_t* buffer, uint32_t n, size_t k)
{
    buffer[2 * (n - k)] = buffer[2 * k];
    buffer[2 * (n - k) + 1] = wrappingNegative(buffer[2 * k + 1]);
}

// ---- Images. A variant is a class with
//
//     fft(src, n, dst)                              transforms a row of n complex values
//     split(buffer, n)                              calculates the transform of n pixels from that of n / 2
//                                                   complex values, each made of two of them
//     Columns                                       the class N for fftColumns(), see above
//     toFloats(from, n, scale, to)                  divides n rows of fftColumns()'s results by 2^scale
//     fromFloats(from, n, scale, to)                multiplies n complex values by 2^scale and exchanges
//                                                   their real and imaginary parts
//     toPixels(from, n, to)                         divides the imaginary parts of n rows of fftColumns()'s
//                                                   results by 2^23, and rounds them to pixels

inline int log2(uint32_t n)
{
    return std::countr_zero(n);
}

// Transforms the columns of an image of complex values, Columns::lanes at a time. Calls output(x, results)
// after each call of fftColumns(): x is the first of the transformed columns.
template <class Variant, class Output>
void transformColumns(const int32_t* work, uint32_t width, uint32_t height, int32_t* buffer, Output output)
{
    using Columns = typename Variant::Columns;
    for (uint32_t x = 0; x < width; x += Columns::lanes) {
        fftColumns<Columns>(work + 2 * size_t(x), 2 * size_t(width), height, buffer);
        output(x, buffer);
    }
}

template <class Variant>
nmbResult transformPixels(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride, float* dst,
                          uint32_t dstStride)
{
    const ScratchParts<int32_t, int32_t> memory(
        {std::max<size_t>(width, Variant::Columns::lanes * height * 2), Size(width) * height * 2});
    if (!memory)
        return NIMBRO_RESULT_NO_MEMORY;
    const auto [line, work] = memory.parts();

    // Pixels are multiplied by 2^scale, so that the sum of all of them fits in 31 bits. For more than 2^23
    // pixels the scale is negative, and would lose bits of the pixels. Then each row is multiplied by
    // 2^rowScale instead, the most that lets the sum of a row fit. Dividing the row's transform by the height
    // leaves it at 2^scale.
    const int scale = std::min(23 - log2(width) - log2(height), 15);
    const int rowScale = scale < 0 ? 23 - log2(width) : scale;
    for (size_t y = 0; y < height; ++y) {
        const uint8_t* const pixels = src + y * srcStride;
        int32_t* const row = work + 2 * y * width;
        if (width == 1) {
            Single::store(row, {pixels[0] << rowScale, 0});
            continue;
        }
        // By itself, clang chooses blocks that are slower on the in-order Cortex-A7 and A9.
#pragma clang loop vectorize_width(8) interleave_count(1)
        for (size_t x = 0; x < width; ++x)
            line[x] = pixels[x] << rowScale;
        Variant::fft(line, width / 2, row);
        Variant::split(row, width);
        if (scale < 0)
            for (size_t i = 0; i < 2 * size_t(width); ++i)
                row[i] = (row[i] + (1 << (log2(height) - 1))) >> log2(height);
    }
    transformColumns<Variant>(work, width, height, line, [=](size_t x, const int32_t* results) {
        Variant::toFloats(results, height, scale, Plane(dst + 2 * x, dstStride));
    });
    return NIMBRO_RESULT_OK;
}

// The inverse transform is the forward one with real and imaginary parts exchanged, in its input and output.
template <class Variant>
nmbResult transformSpectrum(const float* src, uint32_t srcWidth, uint32_t height, uint32_t srcStride,
                            uint8_t* dst, uint32_t dstStride)
{
    const uint32_t width = srcWidth / 2;
    if (!width)
        return NIMBRO_RESULT_OK;
    const ScratchParts<int32_t, int32_t> memory(
        {std::max<size_t>(2 * width, Variant::Columns::lanes * height * 2), Size(width) * height * 2});
    if (!memory)
        return NIMBRO_RESULT_NO_MEMORY;
    const auto [line, work] = memory.parts();

    const int scale = 23 - log2(width) - log2(height);
    const Plane from(src, srcStride);
    for (size_t y = 0; y < height; ++y) {
        Variant::fromFloats(from.row(y), width, scale, line);
        Variant::fft(line, width, work + 2 * y * width);
    }
    transformColumns<Variant>(work, width, height, line, [=](size_t x, const int32_t* results) {
        Variant::toPixels(results, height, Plane(dst + x, dstStride));
    });
    return NIMBRO_RESULT_OK;
}

} // namespace nmb::transforms
