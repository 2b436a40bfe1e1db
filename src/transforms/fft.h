// Fourier transforms in fixed point, with factors of 16 bits.
#pragma once

#include "core/convert.h"
#include "core/rows.h"
#include "core/scratch.h"
#include "lanes/prefetch.h"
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

// The arithmetic of a transform: for single numbers, or for N::lanes numbers at once. Sums saturate, unless
// they come from an image of bytes, which can't make them too large.
template <class N>
concept FftNumbers = requires(typename N::Number a, ComplexOf<N> z, const uint32_t* factors, int32_t* values,
                              uint8_t* pixels, float* spectrum, int scale)
{
    a = N::add(a, a);
    a = N::subtract(a, a);
    a = N::negate(a);
    a = N::multiply(a, int16_t());
    z = N::multiply(z, N::factors(factors)[0]); // the first of three
    // These are for complex values one after the other. Between passes, loadParts() and storeParts() may
    // keep them in an order that is faster.
    z = N::load(values);
    z = N::loadParts(values);
    N::store(values, z);
    N::storeParts(values, z);
    z = N::loadPixels(pixels, scale);     // multiplies pairs of pixels by 2^scale
    z = N::loadSpectrum(spectrum, scale); // multiplies by 2^scale and exchanges both parts
    N::storeSpectrum(spectrum, z, scale); // divides by 2^scale
    N::storePixels(pixels, z);            // divides imaginary parts by 2^23 and rounds them
    // Where this returns true, N::Wrapping gives the same results faster.
    N::needsNoSaturation(z);
    typename N::Wrapping;
};

template <FftNumbers N>
ComplexOf<N> add(ComplexOf<N> a, ComplexOf<N> b)
{
    return {N::add(a.re, b.re), N::add(a.im, b.im)};
}

template <FftNumbers N>
ComplexOf<N> subtract(ComplexOf<N> a, ComplexOf<N> b)
{
    return {N::subtract(a.re, b.re), N::subtract(a.im, b.im)};
}

// The radix-4 butterfly: the Fourier transform of four values, given in bit-reversed order (0, 2, 1, 3). The
// caller multiplies "first", "second" and "third" by their factors. "first" and "third" come out turned by 90
// degrees (times i), and their factors turn them back.
template <FftNumbers N>
struct EvenQuarters { // results 0 and 2
    ComplexOf<N> sum, second;

    EvenQuarters(ComplexOf<N> e0, ComplexOf<N> e1, ComplexOf<N> e2, ComplexOf<N> e3)
    {
        const ComplexOf<N> a = add<N>(e0, e1), c = add<N>(e2, e3);
        sum = add<N>(a, c);
        second = subtract<N>(a, c);
    }
};
template <FftNumbers N>
struct OddQuarters { // results 1 and 3
    ComplexOf<N> first, third;

    OddQuarters(ComplexOf<N> e0, ComplexOf<N> e1, ComplexOf<N> e2, ComplexOf<N> e3)
    {
        const ComplexOf<N> b = subtract<N>(e0, e1), d = subtract<N>(e2, e3);
        const auto turned = N::negate(b.im);
        first = {N::add(turned, d.re), N::add(b.re, d.im)};
        third = {N::subtract(turned, d.re), N::subtract(b.re, d.im)};
    }
};
template <FftNumbers N>
struct Quarters : EvenQuarters<N>, OddQuarters<N> {
    Quarters(ComplexOf<N> e0, ComplexOf<N> e1, ComplexOf<N> e2, ComplexOf<N> e3)
        : EvenQuarters<N>(e0, e1, e2, e3), OddQuarters<N>(e0, e1, e2, e3)
    {
    }
};

// The radix-4 butterfly of the last pass, in place. Unlike those of Quarters, its results aren't turned by 90
// degrees: the last pass has no factors to turn them back. Nor does it try N::Wrapping: when the inverse
// transform comes to the columns, one of the four inputs holds the mean of a column, which is mostly too
// large for that.
template <FftNumbers N>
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

// Multiplies by a factor that is known to the compiler, without products by 0 and by -32768 / 32768 = -1.
template <FftNumbers N, uint32_t factor>
ComplexOf<N> multiplyBy(ComplexOf<N> z)
{
    constexpr int16_t c = realPart(factor), s = imaginaryPart(factor);
    const auto times = [](typename N::Number a, int16_t part) {
        return part == -32768 ? N::negate(a) : N::multiply(a, part);
    };
    if constexpr (c == 0)
        return {times(N::negate(z.im), s), times(z.re, s)};
    else if constexpr (s == 0)
        return {times(z.re, c), times(z.im, c)};
    else
        return {N::add(times(z.re, c), times(N::negate(z.im), s)), N::add(times(z.im, c), times(z.re, s))};
}

// The factors of a pass's first two groups in Wtwiddles: those for the results "first", "second" and "third"
constexpr uint32_t firstFactors[] = {0x80000000, 0x00007fff, 0x80000000},
                   secondFactors[] = {0xa57ea57e, 0x80000000, 0x5a82a57e};

// Elements that lie "step" bytes apart
template <class T>
struct Series {
    using Byte = std::conditional_t<std::is_const_v<T>, const uint8_t, uint8_t>;

    T* first;
    size_t step;

    T* operator[](size_t i) const { return reinterpret_cast<T*>(reinterpret_cast<Byte*>(first) + i * step); }

    // Every n-th element from "start" on
    Series every(size_t n, size_t start) const
    {
        T* begin = (*this)[start];
        size_t longer = n * step;
        // Keeps the compiler from calculating the distances of all elements before a loop: they would fill
        // all registers.
        asm("" : "+r"(begin), "+r"(longer));
        return {begin, longer};
    }
};

// Does the last two passes in one, if the last has radix 2: the one before it then has two groups. load(i)
// returns the eight inputs, and store(i, values) takes the results.
template <FftNumbers N, class Load, class Store>
void finishEighths(Load load, Store store)
{
    const auto finish = [=](size_t i, ComplexOf<N> a, ComplexOf<N> b) {
        store(i, add<N>(a, b));
        store(i + 4, subtract<N>(a, b));
    };
    {
        EvenQuarters<N> a(load(0), load(1), load(2), load(3));
        EvenQuarters<N> b(load(4), load(5), load(6), load(7));
        finish(0, a.sum, b.sum);
        finish(2, multiplyBy<N, firstFactors[1]>(a.second), multiplyBy<N, secondFactors[1]>(b.second));
    }
    {
        OddQuarters<N> a(load(0), load(1), load(2), load(3));
        OddQuarters<N> b(load(4), load(5), load(6), load(7));
        finish(1, multiplyBy<N, firstFactors[0]>(a.first), multiplyBy<N, secondFactors[0]>(b.first));
        finish(3, multiplyBy<N, firstFactors[2]>(a.third), multiplyBy<N, secondFactors[2]>(b.third));
    }
}

// Does a radix-4 butterfly, multiplies its results by the factors of its group, three words of Wtwiddles, and
// stores them in "to".
template <FftNumbers N, class Factors>
void turnQuarters(ComplexOf<N> e0, ComplexOf<N> e1, ComplexOf<N> e2, ComplexOf<N> e3, const Factors& factors,
                  Series<int32_t> to)
{
    if (N::needsNoSaturation(e0, e1, e2, e3))
        return turnQuarters<typename N::Wrapping>(e0, e1, e2, e3, factors, to);
    const Quarters<N> q(e0, e1, e2, e3);
    N::storeParts(to[0], q.sum);
    N::storeParts(to[1], N::multiply(q.first, factors[1]));
    N::storeParts(to[2], N::multiply(q.second, factors[0]));
    N::storeParts(to[3], N::multiply(q.third, factors[2]));
}

// Does all passes but the first, whose results are in "blocks" blocks of N::lanes complex values, and calls
// write(to[i], values) for each block of the result. "span" is the distance of a butterfly's inputs, in
// blocks.
template <FftNumbers N, class To, class Write>
void finishFft(Series<int32_t> data, size_t blocks, size_t span, Series<To> to, Write write)
{
    for (; span * 8 < blocks; span *= 4)
        for (size_t group = 0; group * span * 4 < blocks; ++group) {
            const auto factors = N::factors(Wtwiddles + 3 * group);
            for (size_t t = 0; t < span; ++t) {
                const Series<int32_t> e = data.every(span, group * span * 4 + t);
                turnQuarters<N>(N::loadParts(e[0]), N::loadParts(e[1]), N::loadParts(e[2]),
                                N::loadParts(e[3]), factors, e);
            }
        }
    for (size_t t = 0; t < span; ++t) {
        const Series<int32_t> from = data.every(span, t);
        const Series<To> results = to.every(span, t);
        const auto load = [=](size_t i) { return N::loadParts(from[i]); };
        const auto store = [=](size_t i, ComplexOf<N> values) { write(results[i], values); };
        if (span * 8 == blocks) {
            finishEighths<N>(load, store);
        } else {
            ComplexOf<N> e[] = {load(0), load(1), load(2), load(3)};
            finishQuarters<N>(e);
            store(0, e[0]), store(1, e[1]), store(2, e[2]), store(3, e[3]);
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

// Does N::lanes transforms of n values at once. read(from[i]) returns value i of each, and write(to[i],
// values) takes the results. "buffer" has room for the values of all these transforms.
template <FftNumbers N, class From, class Read, class To, class Write>
void fft(uint32_t n, Series<From> from, Read read, int32_t* buffer, Series<To> to, Write write)
{
    const auto load = [=](size_t i) { return read(from[i]); };
    const auto store = [=](size_t i, ComplexOf<N> values) { write(to[i], values); };
    if (n == 1)
        store(0, load(0));
    if (n == 2) {
        const ComplexOf<N> a = load(0), b = load(1);
        store(0, add<N>(a, b));
        store(1, subtract<N>(a, b));
    }
    if (n == 4) {
        const Quarters<N> q(load(0), load(2), load(1), load(3));
        store(0, q.sum);
        store(1, multiplyBy<N, firstFactors[0]>(q.first));
        store(2, multiplyBy<N, firstFactors[1]>(q.second));
        store(3, multiplyBy<N, firstFactors[2]>(q.third));
    }
    if (n == 8) {
        const ComplexOf<N> e[] = {load(0), load(4), load(2), load(6), load(1), load(5), load(3), load(7)};
        finishEighths<N>([&](size_t i) { return e[i]; }, store);
    }
    if (n <= 8)
        return;

    const Series<int32_t> data = {buffer, 2 * N::lanes * sizeof(int32_t)};
    const size_t quarter = n / 4;
    for (size_t group = 0, start = 0; group < quarter; ++group, start = nextReversed(start, quarter)) {
        const auto factors = N::factors(Wtwiddles + 3 * group);
        const Series<From> e = from.every(quarter, start);
        turnQuarters<N>(read(e[0]), read(e[2]), read(e[1]), read(e[3]), factors,
                        {data[4 * group], data.step});
    }
    finishFft<N>(data, n, 4, to, write);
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
    using Wrapping = Single;
    static bool needsNoSaturation(auto...) { return false; }

    static int64_t product(Number a, int16_t factor) { return (int64_t(a) * factor + (1 << 14)) >> 15; }

    static Number multiply(Number a, int16_t factor) { return saturate(product(a, factor)); }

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
    static Complex<Number> loadParts(const int32_t* from) { return load(from); }
    static void storeParts(int32_t* to, Complex<Number> value) { store(to, value); }

    static Complex<Number> loadPixels(const uint8_t* from, int scale)
    {
        return {from[0] << scale, from[1] << scale};
    }
    static Complex<Number> loadSpectrum(const float* from, int scale)
    {
        const auto fixed = [=](float value) { return saturate(int64_t(toInteger<int32_t>(value)) << scale); };
        return {fixed(from[1]), fixed(from[0])};
    }
    static void storeSpectrum(float* to, Complex<Number> value, int scale)
    {
        to[0] = float(value.re >> scale);
        to[1] = float(value.im >> scale);
    }
    static void storePixels(uint8_t* to, Complex<Number> value)
    {
        *to = static_cast<uint8_t>(std::clamp<int64_t>((int64_t(value.im) + (1 << 22)) >> 23, 0, 255));
    }
};

// Transforms a row of n complex values one by one. read(Single(), from) returns a value.
template <class From, class Read>
void fftSingle(uint32_t n, const From* from, Read read, int32_t* buffer, int32_t* to)
{
    fft<Single>(
        n, Series<const From>{from, 2 * sizeof(From)}, [=](const From* from) { return read(Single(), from); },
        buffer, Series<int32_t>{to, 2 * sizeof(int32_t)}, Single::store);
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

// ---- Images

// Reads from memory: an example of the parameter "read" below.
constexpr auto readValues = [](auto n, const int32_t* from) { return n.load(from); };

// What the portable and the vector variant each provide: transforms of the rows of an image
template <class V>
concept FftVariant = requires(const V rows, const int32_t* from, int32_t* buffer, int32_t* row, uint32_t n)
{
    V(n, buffer); // prepares transforms of n complex values; the buffer has room for 2 * n numbers
    // Transforms a row. For the classes N that it uses, read(N(), from) returns N::lanes values.
    rows.fft(from, readValues, buffer, row);
    // Calculates the transform of n pixels from that of n / 2 complex values, each made of two of them.
    V::split(row, n);
    requires FftNumbers<typename V::Columns>; // the class for columns
};

inline int log2(uint32_t n)
{
    return std::countr_zero(n);
}

// Transforms the columns of an image of complex values, N::lanes at a time, and calls write(to, values) for
// the results. The result for a column takes up "size" elements of a row of dst.
template <FftNumbers N, size_t size, class To, class Write>
void transformColumns(const int32_t* work, uint32_t width, uint32_t height, int32_t* buffer, Plane<To> dst,
                      Write write)
{
    const auto load = [](const int32_t* from) {
        prefetchLine<2 * sizeof(int32_t) * N::lanes>(from); // of the next columns
        return N::load(from);
    };
    for (size_t x = 0; x < width; x += N::lanes)
        fft<N>(height, Series<const int32_t>{work + 2 * x, 2 * sizeof(int32_t) * width}, load, buffer,
               Series<To>{dst.data + size * x, dst.stride}, write);
}

// Memory for an image of complex values, for the transform of a row or column, and for a variant's factors.
using FftMemory = ScratchParts<int32_t, int32_t, int32_t>;

template <FftVariant Variant>
FftMemory fftMemory(uint32_t width, uint32_t height)
{
    const size_t line = std::max<size_t>(width, Variant::Columns::lanes * height);
    return FftMemory({Size(width) * height * 2, 2 * line, 2 * width});
}

template <FftVariant Variant>
nmbResult transformPixels(const uint8_t* src, uint32_t width, uint32_t height, uint32_t srcStride, float* dst,
                          uint32_t dstStride)
{
    using N = typename Variant::Columns;
    const FftMemory memory = fftMemory<Variant>(width, height);
    if (!memory)
        return NIMBRO_RESULT_NO_MEMORY;
    const auto [work, buffer, factors] = memory.parts();

    // Pixels are multiplied by 2^scale, so that the sum of all of them fits in 31 bits. For more than 2^23
    // pixels the scale is negative, and would lose bits of the pixels. Then each row is multiplied by
    // 2^rowScale instead, the most that lets the sum of a row fit. Dividing the row's transform by the height
    // leaves it at 2^scale.
    const int scale = std::min(23 - log2(width) - log2(height), 15);
    const int rowScale = scale < 0 ? 23 - log2(width) : scale;
    const Variant rows(width / 2, factors);
    for (size_t y = 0; y < height; ++y) {
        const uint8_t* const pixels = src + y * srcStride;
        int32_t* const row = work + 2 * y * width;
        if (width == 1) {
            Single::store(row, {pixels[0] << rowScale, 0});
            continue;
        }
        rows.fft(
            pixels,
            [=](auto n, const uint8_t* from) {
                prefetchLine<0>(from + srcStride); // a row is read in four places, too many to follow
                return n.loadPixels(from, rowScale);
            },
            buffer, row);
        rows.split(row, width);
        if (scale < 0)
            for (size_t i = 0; i < 2 * size_t(width); ++i)
                row[i] = (row[i] + (1 << (log2(height) - 1))) >> log2(height);
    }
    const Plane to(dst, dstStride);
    transformColumns<N, 2>(work, width, height, buffer, to, [=](float* to, ComplexOf<N> values) {
        N::storeSpectrum(to, values, std::max(scale, 0));
    });
    if (scale < 0)
        for (size_t y = 0; y < height; ++y)
            for (size_t i = 0; i < 2 * size_t(width); ++i)
                to.row(y)[i] *= float(1 << -scale);
    return NIMBRO_RESULT_OK;
}

// The inverse transform is the forward one with real and imaginary parts exchanged, in its input and output.
template <FftVariant Variant>
nmbResult transformSpectrum(const float* src, uint32_t srcWidth, uint32_t height, uint32_t srcStride,
                            uint8_t* dst, uint32_t dstStride)
{
    using N = typename Variant::Columns;
    const uint32_t width = srcWidth / 2;
    if (!width)
        return NIMBRO_RESULT_OK;
    const FftMemory memory = fftMemory<Variant>(width, height);
    if (!memory)
        return NIMBRO_RESULT_NO_MEMORY;
    const auto [work, buffer, factors] = memory.parts();

    const int scale = 23 - log2(width) - log2(height);
    const Variant rows(width, factors);
    for (size_t y = 0; y < height; ++y) {
        const Plane spectrum(src, srcStride);
        const float* from = spectrum.row(y);
        int32_t* const row = work + 2 * y * width;
        if (scale < 0) { // only for more than 2^23 pixels
            float* const halves = reinterpret_cast<float*>(row);
            for (size_t i = 0; i < 2 * size_t(width); ++i)
                halves[i] = from[i] / float(1 << -scale);
            from = halves;
        }
        rows.fft(
            from,
            [=](auto n, const float* from) {
                prefetchLine<0>(spectrum.below(from)); // as for pixels
                return n.loadSpectrum(from, std::max(scale, 0));
            },
            buffer, row);
    }
    const Plane to(dst, dstStride);
    transformColumns<N, 1>(work, width, height, buffer, to, N::storePixels);
    return NIMBRO_RESULT_OK;
}

} // namespace nmb::transforms
