// Arithmetic on vectors of any element type in 8 or 16 bytes, from which neonNames.h builds the NEON
// intrinsics for desktops. Where clang doesn't find the best instructions for plain vector code, these
// functions use SSE4.
#pragma once

#include "lanes/neonVectors.h"

#include <limits>

namespace nmb::neon {

// ---- arithmetic

template <class V>
NMB_INLINE Wide<V> widen(V a)
{
    return __builtin_convertvector(a, Wide<V>);
}

template <class V>
NMB_INLINE Narrow<V> narrow(V a)
{
    return __builtin_convertvector(a, Narrow<V>);
}

template <class V>
constexpr Element<V> lowest = std::numeric_limits<Element<V>>::lowest();
template <class V>
constexpr Element<V> highest = std::numeric_limits<Element<V>>::max();

// As on ARM, the result is NaN if either operand is, and +0 is greater than -0.
template <class V>
NMB_INLINE V max(V a, V b)
{
    if constexpr (isFloat<V>) {
        using U = Unsigned<V>;
        return (V)(((U)(a > b ? a : b) & (U)(b > a ? b : a)) | (U)(a != a) | (U)(b != b));
    } else {
        return __builtin_elementwise_max(a, b);
    }
}

template <class V>
NMB_INLINE V min(V a, V b)
{
    if constexpr (isFloat<V>) {
        using U = Unsigned<V>;
        return (V)((U)(a < b ? a : b) | (U)(b < a ? b : a) | (U)(a != a) | (U)(b != b));
    } else {
        return __builtin_elementwise_min(a, b);
    }
}

template <class V>
NMB_INLINE V absolute(V a)
{
    if constexpr (isFloat<V>)
        return (V)((Unsigned<V>)a & 0x7fffffff);
    else
        return __builtin_elementwise_abs(a);
}

template <class V>
NMB_INLINE V difference(V a, V b)
{
    if constexpr (isFloat<V>)
        return absolute(a - b);
    else
        return max(a, b) - min(a, b);
}

// (a + b) / 2 rounded down; the sum can't overflow.
template <class V>
NMB_INLINE V average(V a, V b)
{
    return (a & b) + ((a ^ b) >> 1);
}

// (a + b) / 2 rounded up.
template <class V>
NMB_INLINE V averageUp(V a, V b)
{
    if constexpr (bits<V> == 8 && isSigned<V>) {
        const Unsigned<V> flip = splat<Unsigned<V>>(0x80);
        return (V)(averageUp((Unsigned<V>)a ^ flip, (Unsigned<V>)b ^ flip) ^ flip);
    } else if constexpr (bits<V> == 8) {
        return from<V>(_mm_avg_epu8(sse(a), sse(b)));
    } else if constexpr (bits<V> == 16 && !isSigned<V>) {
        return from<V>(_mm_avg_epu16(sse(a), sse(b)));
    } else {
        return (a | b) - ((a ^ b) >> 1);
    }
}

template <class V>
NMB_INLINE V addSaturated(V a, V b)
{
    if constexpr (bits<V> == 8)
        return from<V>(isSigned<V> ? _mm_adds_epi8(sse(a), sse(b)) : _mm_adds_epu8(sse(a), sse(b)));
    else if constexpr (bits<V> == 16)
        return from<V>(isSigned<V> ? _mm_adds_epi16(sse(a), sse(b)) : _mm_adds_epu16(sse(a), sse(b)));
    else if constexpr (!isSigned<V>)
        return a + min(b, ~a);
    const V sum = a + b;
    return select<V>((Unsigned<V>)(((a ^ sum) & (b ^ sum)) < 0), (a >> (bits<V> - 1)) ^ highest<V>, sum);
}

template <class V>
NMB_INLINE V subtractSaturated(V a, V b)
{
    if constexpr (bits<V> == 8)
        return from<V>(isSigned<V> ? _mm_subs_epi8(sse(a), sse(b)) : _mm_subs_epu8(sse(a), sse(b)));
    else if constexpr (bits<V> == 16)
        return from<V>(isSigned<V> ? _mm_subs_epi16(sse(a), sse(b)) : _mm_subs_epu16(sse(a), sse(b)));
    else if constexpr (!isSigned<V>)
        return a - min(a, b);
    const V rest = a - b;
    return select<V>((Unsigned<V>)(((a ^ b) & (a ^ rest)) < 0), (a >> (bits<V> - 1)) ^ highest<V>, rest);
}

// Narrows to To's elements, clamping to their range.
template <class To, class V>
NMB_INLINE To saturate(V a)
{
    if constexpr (isSigned<V>)
        a = max(a, splat<V>(lowest<To>));
    return __builtin_convertvector(min(a, splat<V>(highest<To>)), To);
}

template <class V>
NMB_INLINE PairSum<V> addPairs(V a)
{
    using W = PairSum<V>;
    constexpr int size = bits<V>;
    const __m128i ones = size == 8 ? _mm_set1_epi8(1) : _mm_set1_epi16(1);
    if constexpr (size == 8)
        return from<W>(isSigned<V> ? _mm_maddubs_epi16(ones, sse(a)) : _mm_maddubs_epi16(sse(a), ones));
    else if constexpr (size == 16 && isSigned<V>)
        return from<W>(_mm_madd_epi16(sse(a), ones));
    else if constexpr (isSigned<V>)
        // The last branch would need a signed right shift of 64-bit elements, which SSE doesn't have.
        // Instead, adding 2^31 to each element makes them all unsigned; 2^32 is then subtracted from each sum
        // of two.
        return (W)addPairs((Unsigned<V>)a ^ 0x80000000) - (1ll << 32);
    else
        return (W(a) << size >> size) + (W(a) >> size);
}

// 2ab in elements of twice the size, saturated: only the square of the lowest value overflows.
template <class V>
NMB_INLINE Wide<V> doubled(V a, V b)
{
    const Wide<V> product = widen(a) * widen(b);
    return addSaturated(product, product);
}

// The high half of the bits of 2ab, saturated.
template <class V>
NMB_INLINE V multiplyHigh(V a, V b, bool round)
{
    V result;
    if constexpr (bits<V> == 16) {
        const __m128i x = sse(a), y = sse(b);
        result = from<V>(round ? _mm_mulhrs_epi16(x, y)
                               : _mm_or_si128(_mm_slli_epi16(_mm_mulhi_epi16(x, y), 1),
                                              _mm_srli_epi16(_mm_mullo_epi16(x, y), 15)));
    } else if constexpr (sizeof(V) == 16) {
        const __m128i x = sse(a), y = sse(b), half = _mm_set1_epi64x(round ? 1 << 30 : 0);
        const __m128i evens = _mm_add_epi64(_mm_mul_epi32(x, y), half),
                      odds = _mm_add_epi64(_mm_mul_epi32(_mm_srli_epi64(x, 32), _mm_srli_epi64(y, 32)), half);
        result = from<V>(_mm_blend_epi16(_mm_srli_epi64(evens, 31), _mm_slli_epi64(odds, 1), 0xcc));
    } else {
        result = narrow((widen(a) * widen(b) + int64_t(round ? 1 << 30 : 0)) >> 31);
    }
    return result ^ (V)(result == lowest<V>); // only the square of the lowest value overflows
}

template <class V>
NMB_INLINE V countOnes(V a)
{
    const __m128i ones = _mm_setr_epi8(0, 1, 1, 2, 1, 2, 2, 3, 1, 2, 2, 3, 2, 3, 3, 4);
    const Unsigned<V> u = (Unsigned<V>)a;
    return from<V>(_mm_shuffle_epi8(ones, sse(u & 15))) + from<V>(_mm_shuffle_epi8(ones, sse(u >> 4)));
}

template <class V>
NMB_INLINE V countLeadingZeros(V a)
{
    for (int i = 0; i < count<V>; i++)
        a[i] = __builtin_clzll(uint64_t(Element<Unsigned<V>>(a[i])) << 1 | 1) - (63 - bits<V>);
    return a;
}

// ---- shifts; unlike in C++, counts may be as large as the number of bits

template <class V>
NMB_INLINE V shiftRight(V a, int n)
{
    const __m128i by = _mm_cvtsi32_si128(n);
    if constexpr (bits<V> == 16)
        return from<V>(isSigned<V> ? _mm_sra_epi16(sse(a), by) : _mm_srl_epi16(sse(a), by));
    else if constexpr (bits<V> == 32)
        return from<V>(isSigned<V> ? _mm_sra_epi32(sse(a), by) : _mm_srl_epi32(sse(a), by));
    else if (n < bits<V>)
        return a >> n;
    return isSigned<V> ? a >> (bits<V> - 1) : V{};
}

template <class V>
NMB_INLINE V shiftRightRounded(V a, int n)
{
    return averageUp(shiftRight(a, n - 1), V{});
}

template <class V>
NMB_INLINE V insertRight(V a, V b, int n)
{
    using U = Unsigned<V>;
    return select<V>(shiftRight(~U{}, n), (V)shiftRight((U)b, n), a);
}

template <class V>
NMB_INLINE V insertLeft(V a, V b, int n)
{
    return select<V>(~Unsigned<V>{} << n, b << n, a);
}

template <class V>
NMB_INLINE V shiftLeft(V a, int n)
{
    const __m128i by = _mm_cvtsi32_si128(n);
    if constexpr (bits<V> == 16)
        return from<V>(_mm_sll_epi16(sse(a), by));
    else if constexpr (bits<V> == 32)
        return from<V>(_mm_sll_epi32(sse(a), by));
    else
        return n < bits<V> ? a << n : V{};
}

// Shifts all lanes to the left by n, or to the right by -n. Without rounding, a shift by 0 is done as a right
// shift: where the compiler knows that n is at most 0, it then leaves out the code for left shifts.
// shiftRightRounded() can't shift by 0.
template <bool round, bool saturated, class V>
NMB_INLINE V shiftAll(V a, int n)
{
    if (n < (round ? 0 : 1))
        return round ? shiftRightRounded(a, -n) : shiftRight(a, -n);
    const V up = shiftLeft(a, n);
    if constexpr (saturated) {
        const V limit = isSigned<V> ? (a >> (bits<V> - 1)) ^ highest<V> : ~V{};
        return select<V>((Unsigned<V>)(shiftRight(up, n) != a), limit, up);
    }
    return up;
}

// Shifts each lane by the signed low byte of its own count. SSE only has instructions for equal counts.
template <bool round, bool saturated, class V>
NMB_INLINE V shift(V a, Signed<V> counts)
{
    constexpr int all = (1 << sizeof(V)) - 1;
    if ((_mm_movemask_epi8(sse(counts == splat<Signed<V>>(counts[0]))) & all) == all)
        return shiftAll<round, saturated>(a, int8_t(counts[0]));
    for (int i = 0; i < count<V>; i++)
        a[i] = shiftAll<round, saturated>(splat<V>(a[i]), int8_t(counts[i]))[0];
    return a;
}

// ---- floating point

using Floats = Vector<float, 4>;

// Rounds towards zero and saturates; NaN gives 0.
template <class To, class V>
NMB_INLINE To toInteger(V a)
{
    const Floats x = (Floats)sse(a);
    if constexpr (isSigned<To>) {
        const Words r = (Words)_mm_cvttps_epi32(x) ^ (Words)(x >= 0x1p31f);
        return from<To>((__m128i)(r & (Words)(x == x)));
    } else {
        const Floats positive = x > 0 ? x : Floats{};
        const Words large = (Words)(positive >= 0x1p31f);
        const Floats rest = positive - (Floats)(large & (Words)splat<Floats>(0x1p31f));
        const Words r = (Words)_mm_cvttps_epi32(rest) ^ (large << 31);
        return from<To>((__m128i)(r | (Words)(positive >= 0x1p32f)));
    }
}

template <class V>
NMB_INLINE Vector<float, count<V>> toFloat(V a)
{
    return __builtin_convertvector(a, Vector<float, count<V>>);
}

// ARM defines to the bit what vrecpe and vrsqrte return as estimates of 1 / x and 1 / sqrt(x). The fraction
// of x is cut to 8 bits for vrecpe and to 7 for vrsqrte, half a unit of the last bit is added, and the result
// is rounded to 8 bits.
NMB_INLINE Words roundEstimate(Floats value)
{
    return ((Words)value + 0x4000) & 0xffff8000;
}

// Here and in rootEstimate(), "normal" has the bits of positive floats that are neither subnormal nor
// infinite.
NMB_INLINE Words reciprocalEstimate(Words normal)
{
    return roundEstimate(1 / (Floats)((normal & 0xffff8000) | 0x4000));
}

NMB_INLINE Words rootEstimate(Words normal)
{
    return roundEstimate(1 / _mm_sqrt_ps((Floats)((normal & 0xffff0000) | 0x8000)));
}

constexpr int32_t leastNormal = 0x00800000, infinity = 0x7f800000, notNumber = 0x7fc00000;

template <class V>
NMB_INLINE V reciprocal(V a)
{
    using I = Signed<Words>;
    const I u = (I)sse(a), size = u & 0x7fffffff,
            last = splat<I>(0x7e7fffff); // the result for larger numbers would be subnormal
    I r = (I)reciprocalEstimate((Words)min(max(size, splat<I>(leastNormal)), last));
    r = (size < leastNormal ? splat<I>(infinity) : r & ~(size > last)) | (u ^ size);
    return from<V>((__m128i)(size > infinity ? splat<I>(notNumber) : r));
}

template <class V>
NMB_INLINE V reciprocalRoot(V a)
{
    using I = Signed<Words>;
    const I u = (I)sse(a), size = u & 0x7fffffff;
    I r = (I)rootEstimate((Words)max(size, splat<I>(leastNormal))) & ~(size == infinity);
    r = ((size > infinity) | (u < 0)) ? splat<I>(notNumber) : r;
    return from<V>((__m128i)(size < leastNormal ? infinity | (u ^ size) : r));
}

// Applies "estimate", reciprocalEstimate or rootEstimate, to fixed-point numbers a / 2^32, of which it uses
// the leading 9 bits. For a below "least" the result doesn't fit: all its bits are set.
template <class V, class Estimate>
NMB_INLINE V estimateFraction(V a, uint32_t least, Estimate estimate)
{
    const Words u = (Words)sse(a), r = estimate((Words)(toFloat(u >> 23) * 0x1p-9f));
    return from<V>((__m128i)(r << 8 | 0x80000000 | (Words)(u < least)));
}

// a * b for the steps of Newton's method (vrecps, vrsqrts), in which zero times infinity is zero.
template <class V>
NMB_INLINE V stepProduct(V a, V b)
{
    const V product = a * b;
    return (V)((Unsigned<V>)product & ~(Unsigned<V>)((product != product) & (a == a) & (b == b)));
}

} // namespace nmb::neon
