// What neonNames.h builds the intrinsics from: operations on vectors of any element and either length.
//
// They are plain vector code wherever clang finds the right instruction for it, and SSE4 where it doesn't.
#pragma once

#include <cstdint>
#include <cstring>
#include <limits>
#include <nmmintrin.h>
#include <type_traits>
#include <utility>

// Inlined at every level, so that counts and lane numbers are constants where they are used.
#define NMB_LANES inline __attribute__((always_inline))

namespace nmb::lanes {

// ---- types

template <class E, int bytes>
struct MakeVector {
    typedef E type __attribute__((vector_size(bytes)));
};
template <class E, int count>
using Vector = typename MakeVector<E, count* int(sizeof(E))>::type;

template <class V>
using Element = std::remove_cvref_t<decltype(std::declval<V&>()[0])>;
template <class V>
constexpr int count = sizeof(V) / sizeof(Element<V>);
template <class V>
constexpr int bits = 8 * sizeof(Element<V>);
template <class V>
constexpr bool isFloat = std::is_floating_point_v<Element<V>>;
template <class V>
constexpr bool isSigned = std::is_signed_v<Element<V>>;

template <int bits, bool isSigned>
using Integer = std::conditional_t<
    isSigned,
    std::conditional_t<
        bits == 8, int8_t,
        std::conditional_t<bits == 16, int16_t, std::conditional_t<bits == 32, int32_t, int64_t>>>,
    std::conditional_t<
        bits == 8, uint8_t,
        std::conditional_t<bits == 16, uint16_t, std::conditional_t<bits == 32, uint32_t, uint64_t>>>>;

template <class V>
using Signed = Vector<Integer<bits<V>, true>, count<V>>;
template <class V>
using Unsigned = Vector<Integer<bits<V>, false>, count<V>>;
template <class V>
using Wide = Vector<Integer<bits<V> * 2, isSigned<V>>, count<V>>;
template <class V>
using Narrow = Vector<Integer<bits<V> / 2, isSigned<V>>, count<V>>;
template <class V>
using PairSum = Vector<Integer<bits<V> * 2, isSigned<V>>, count<V> / 2>;
template <class V>
using Twice = Vector<Element<V>, count<V> * 2>;
template <class V>
using Half = Vector<Element<V>, count<V> / 2>;

template <class V, int n>
struct Several {
    V val[n];
};

// ---- moving lanes

template <class V>
NMB_LANES V select(Unsigned<V> mask, V a, V b)
{
    return (V)((mask & (Unsigned<V>)a) | (~mask & (Unsigned<V>)b));
}

template <class V, class Index, int... i>
NMB_LANES auto shuffle(V a, V b, Index, std::integer_sequence<int, i...>)
{
    return __builtin_shufflevector(a, b, Index{}(i)...);
}

// Lane i of the result is lane index(i) of a followed by b.
template <int n, class V, class Index>
NMB_LANES Vector<Element<V>, n> shuffle(V a, V b, Index index)
{
    return shuffle(a, b, index, std::make_integer_sequence<int, n>{});
}

template <class V, class Index>
NMB_LANES V permute(V a, Index index)
{
    return shuffle<count<V>>(a, a, index);
}

template <class V>
NMB_LANES V splat(Element<V> value)
{
    V first{value};
    return permute(first, [](int) { return 0; });
}

template <class V>
NMB_LANES Twice<V> combine(V low, V high)
{
    return shuffle<2 * count<V>>(low, high, [](int i) { return i; });
}

template <class V>
NMB_LANES Half<V> low(V a)
{
    return shuffle<count<V> / 2>(a, a, [](int i) { return i; });
}

template <class V>
NMB_LANES Half<V> high(V a)
{
    return shuffle<count<V> / 2>(a, a, [](int i) { return i + count<V> / 2; });
}

// n consecutive lanes of a followed by b, from lane "from" on.
template <int n = 0, class V>
NMB_LANES V window(V a, V b, int from)
{
    if constexpr (n < count<V>) {
        if (from != n)
            return window<n + 1>(a, b, from);
        return shuffle<count<V>>(a, b, [](int i) { return i + n; });
    }
    return b;
}

template <class V>
NMB_LANES V set(V a, Element<V> value, int lane)
{
    a[lane] = value;
    return a;
}

// Reverses groups of so many bits.
template <int group, class V>
NMB_LANES V reverse(V a)
{
    return permute(a, [](int i) { return i ^ (group / bits<V> - 1); });
}

template <class V>
NMB_LANES V evens(V a, V b)
{
    return shuffle<count<V>>(a, b, [](int i) { return 2 * i; });
}

template <class V>
NMB_LANES V odds(V a, V b)
{
    return shuffle<count<V>>(a, b, [](int i) { return 2 * i + 1; });
}

template <class V>
NMB_LANES Several<V, 2> zip(V a, V b)
{
    return {shuffle<count<V>>(a, b, [](int i) { return i / 2 + i % 2 * count<V>; }),
            shuffle<count<V>>(a, b, [](int i) { return (i + count<V>) / 2 + i % 2 * count<V>; })};
}

template <class V>
NMB_LANES Several<V, 2> transpose(V a, V b)
{
    return {shuffle<count<V>>(a, b, [](int i) { return i / 2 * 2 + i % 2 * count<V>; }),
            shuffle<count<V>>(a, b, [](int i) { return i / 2 * 2 + 1 + i % 2 * count<V>; })};
}

// ---- between a vector of either length and an SSE register

template <class V>
NMB_LANES __m128i sse(V a)
{
    if constexpr (sizeof(V) == 16) {
        return (__m128i)a;
    } else {
        auto bits = (Vector<long long, 1>)a;
        return __builtin_shufflevector(bits, bits, 0, -1);
    }
}

template <class V>
NMB_LANES V from(__m128i a)
{
    if constexpr (sizeof(V) == 16)
        return (V)a;
    else
        return (V)__builtin_shufflevector(a, a, 0);
}

// The lanes of a table of bytes that the index names, or else those of "outside".
template <class V, int n>
NMB_LANES V lookUp(const Several<V, n>& table, V index, V outside = V{})
{
    const auto part = [&](int i) { return i < n ? table.val[i] : V{}; };
    const __m128i i = sse(index), past = _mm_set1_epi8(0x70); // beyond 15 this sets the bit that gives 0
    __m128i r = _mm_shuffle_epi8(sse(combine(part(0), part(1))), _mm_adds_epu8(i, past));
    if constexpr (n > 2) {
        const __m128i rest = _mm_sub_epi8(i, _mm_set1_epi8(16));
        r = _mm_or_si128(r, _mm_shuffle_epi8(sse(combine(part(2), part(3))), _mm_adds_epu8(rest, past)));
    }
    return select<V>((Unsigned<V>)((Unsigned<V>)index < 8 * n), from<V>(r), outside);
}

// ---- arithmetic

template <class V>
NMB_LANES Wide<V> widen(V a)
{
    return __builtin_convertvector(a, Wide<V>);
}

template <class V>
NMB_LANES Narrow<V> narrow(V a)
{
    return __builtin_convertvector(a, Narrow<V>);
}

template <class V>
constexpr Element<V> lowest = std::numeric_limits<Element<V>>::lowest();
template <class V>
constexpr Element<V> highest = std::numeric_limits<Element<V>>::max();

// A NaN in either operand is the result, and +0 is greater than -0.
template <class V>
NMB_LANES V max(V a, V b)
{
    if constexpr (isFloat<V>) {
        using U = Unsigned<V>;
        return (V)(((U)(a > b ? a : b) & (U)(b > a ? b : a)) | (U)(a != a) | (U)(b != b));
    } else {
        return __builtin_elementwise_max(a, b);
    }
}

template <class V>
NMB_LANES V min(V a, V b)
{
    if constexpr (isFloat<V>) {
        using U = Unsigned<V>;
        return (V)((U)(a < b ? a : b) | (U)(b < a ? b : a) | (U)(a != a) | (U)(b != b));
    } else {
        return __builtin_elementwise_min(a, b);
    }
}

template <class V>
NMB_LANES V absolute(V a)
{
    if constexpr (isFloat<V>)
        return (V)((Unsigned<V>)a & 0x7fffffff);
    else
        return __builtin_elementwise_abs(a);
}

template <class V>
NMB_LANES V difference(V a, V b)
{
    if constexpr (isFloat<V>)
        return absolute(a - b);
    else
        return max(a, b) - min(a, b);
}

// (a + b) / 2 rounded down, without losing the carry.
template <class V>
NMB_LANES V average(V a, V b)
{
    return (a & b) + ((a ^ b) >> 1);
}

// The same rounded up.
template <class V>
NMB_LANES V averageUp(V a, V b)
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
NMB_LANES V addSaturated(V a, V b)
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
NMB_LANES V subtractSaturated(V a, V b)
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
NMB_LANES To saturate(V a)
{
    if constexpr (isSigned<V>)
        a = max(a, splat<V>(lowest<To>));
    return __builtin_convertvector(min(a, splat<V>(highest<To>)), To);
}

template <class V>
NMB_LANES PairSum<V> addPairs(V a)
{
    using W = PairSum<V>;
    const __m128i ones = bits<V> == 8 ? _mm_set1_epi8(1) : _mm_set1_epi16(1);
    if constexpr (bits<V> == 8)
        return from<W>(isSigned<V> ? _mm_maddubs_epi16(ones, sse(a)) : _mm_maddubs_epi16(sse(a), ones));
    else if constexpr (bits<V> == 16 && isSigned<V>)
        return from<W>(_mm_madd_epi16(sse(a), ones));
    else
        return ((W)a << bits<V> >> bits<V>)+((W)a >> bits<V>);
}

// 2ab, which only the square of the lowest value exceeds.
template <class V>
NMB_LANES Wide<V> doubled(V a, V b)
{
    const Wide<V> product = widen(a) * widen(b);
    return addSaturated(product, product);
}

// The high half of 2ab; "round" is 0 or half a unit of the result.
template <class V>
NMB_LANES V multiplyHigh(V a, V b, bool round)
{
    V result;
    if constexpr (bits<V> == 16) {
        const __m128i x = sse(a), y = sse(b);
        result = from<V>(round ? _mm_mulhrs_epi16(x, y)
                               : _mm_or_si128(_mm_slli_epi16(_mm_mulhi_epi16(x, y), 1),
                                              _mm_srli_epi16(_mm_mullo_epi16(x, y), 15)));
    } else if constexpr (sizeof(V) == 16) {
        return combine(multiplyHigh(low(a), low(b), round), multiplyHigh(high(a), high(b), round));
    } else {
        result = narrow((widen(a) * widen(b) + int64_t(round ? 1 << 30 : 0)) >> 31);
    }
    return result ^ (V)(result == lowest<V>); // only the square of the lowest value overflows
}

template <class V>
NMB_LANES V countOnes(V a)
{
    const __m128i ones = _mm_setr_epi8(0, 1, 1, 2, 1, 2, 2, 3, 1, 2, 2, 3, 2, 3, 3, 4);
    const Unsigned<V> u = (Unsigned<V>)a;
    return from<V>(_mm_shuffle_epi8(ones, sse(u & 15))) + from<V>(_mm_shuffle_epi8(ones, sse(u >> 4)));
}

template <class V>
NMB_LANES V countLeadingZeros(V a)
{
    for (int i = 0; i < count<V>; i++)
        a[i] = __builtin_clzll(uint64_t(Element<Unsigned<V>>(a[i])) << 1 | 1) - (63 - bits<V>);
    return a;
}

// ---- shifts; counts may be as large as the element

template <class V>
NMB_LANES V shiftRight(V a, int n)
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
NMB_LANES V shiftRightRounded(V a, int n)
{
    return averageUp(shiftRight(a, n - 1), V{});
}

template <class V>
NMB_LANES V insertRight(V a, V b, int n)
{
    using U = Unsigned<V>;
    return select<V>(shiftRight(~U{}, n), (V)shiftRight((U)b, n), a);
}

template <class V>
NMB_LANES V insertLeft(V a, V b, int n)
{
    return select<V>(~Unsigned<V>{} << n, b << n, a);
}

// To the left, or right where the count is negative.
template <bool round, bool saturated, class V>
NMB_LANES V shiftAll(V a, int n)
{
    if (n < 0)
        return round ? shiftRightRounded(a, -n) : shiftRight(a, -n);
    const V up = n < bits<V> ? a << n : V{};
    if constexpr (saturated) {
        const V limit = isSigned<V> ? (a >> (bits<V> - 1)) ^ highest<V> : ~V{};
        return select<V>((Unsigned<V>)(shiftRight(up, n) != a), limit, up);
    }
    return up;
}

// Each lane by the signed low byte of its own count. These are mostly all the same, for which there are
// instructions.
template <bool round, bool saturated, class V>
NMB_LANES V shift(V a, Signed<V> counts)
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
using Words = Vector<uint32_t, 4>;

// Towards zero; NaN gives 0, and what lies outside the range its nearest end.
template <class To, class V>
NMB_LANES To toInteger(V a)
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
NMB_LANES Vector<float, count<V>> toFloat(V a)
{
    return __builtin_convertvector(a, Vector<float, count<V>>);
}

// The estimates have exact bits on ARM, defined by integer formulas on the leading 9 bits of the operand. A
// float quotient or root is precise enough to give their whole part.
NMB_LANES Words reciprocalEstimate(Words a)
{
    const Floats quotient = 0x1p19f / toFloat(2 * a + 1);
    return ((Words)_mm_cvttps_epi32(quotient) + 1) >> 1;
}

NMB_LANES Words rootEstimate(Words a)
{
    const Words scaled = select<Words>((Words)(a < 256), 2 * a + 1, 2 * (a | 1));
    const Floats root = _mm_sqrt_ps(0x1p28f / toFloat(scaled));
    return ((Words)_mm_cvttps_epi32(root) + 1) >> 1;
}

constexpr uint32_t infinity = 0x7f800000, notNumber = 0x7fc00000;

template <class V>
NMB_LANES V reciprocal(V a)
{
    const Words u = (Words)sse(a), sign = u & 0x80000000, size = u & 0x7fffffff, exponent = size >> 23;
    if constexpr (!isFloat<V>)
        return from<V>((__m128i)(reciprocalEstimate(u >> 23 | 256) << 23 | (Words)(sign == 0)));
    Words r = (253 - exponent) << 23 | (reciprocalEstimate((size >> 15 & 255) | 256) & 255) << 15;
    r = select<Words>((Words)(exponent == 0), splat<Words>(infinity), r & (Words)(exponent < 253)) | sign;
    return from<V>((__m128i)select<Words>((Words)(size > infinity), splat<Words>(notNumber), r));
}

template <class V>
NMB_LANES V reciprocalRoot(V a)
{
    const Words u = (Words)sse(a), sign = u & 0x80000000, size = u & 0x7fffffff, exponent = size >> 23;
    if constexpr (!isFloat<V>)
        return from<V>((__m128i)(rootEstimate(u >> 23) << 23 | (Words)(u < 0x40000000)));
    const Words leading = (size >> 15 & 255) | 256;
    const Words estimate = rootEstimate(select<Words>((Words)((exponent & 1) == 0), leading, leading >> 1));
    Words r = ((380 - exponent) >> 1) << 23 | (estimate & 255) << 15;
    r = select<Words>((Words)(size == infinity), Words{}, r);
    r = select<Words>((Words)(size > infinity) | (Words)(sign != 0), splat<Words>(notNumber), r);
    return from<V>((__m128i)select<Words>((Words)(exponent == 0), infinity | sign, r));
}

// a * b for the refining steps, in which zero times infinity counts as zero.
template <class V>
NMB_LANES V stepProduct(V a, V b)
{
    const V product = a * b;
    return (V)((Unsigned<V>)product & ~(Unsigned<V>)((product != product) & (a == a) & (b == b)));
}

// ---- memory

template <class V>
NMB_LANES V load(const void* from)
{
    V a;
    memcpy(&a, from, sizeof a);
    return a;
}

template <class V>
NMB_LANES void store(void* to, V a)
{
    memcpy(to, &a, sizeof a);
}

// Interleaved elements. By threes, the lanes of each channel are all different ones in the three vectors, so
// they are first gathered by blending and then put in order.
template <int channel, class V>
NMB_LANES V channelOfThree(const Several<V, 3>& in)
{
    constexpr int n = count<V>;
    const V two = shuffle<n>(in.val[0], in.val[1], [](int i) { return (n + i) % 3 == channel ? n + i : i; });
    const V all = shuffle<n>(two, in.val[2], [](int i) { return (2 * n + i) % 3 == channel ? n + i : i; });
    return permute(all, [](int i) { return (3 * i + channel) % n; });
}

template <int part, class V>
NMB_LANES V partOfThree(V a, V b, V c)
{
    constexpr int n = count<V>;
    const V two = shuffle<n>(a, b, [](int i) { return (part * n + i) % 3 == 1 ? n + i : i; });
    return shuffle<n>(two, c, [](int i) { return (part * n + i) % 3 == 2 ? n + i : i; });
}

template <class V>
NMB_LANES Several<V, 3> inOrderOfThree(V a, V b, V c)
{
    return {partOfThree<0>(a, b, c), partOfThree<1>(a, b, c), partOfThree<2>(a, b, c)};
}

// By fours, each vector is first sorted by channel; what remains is to transpose 32-bit groups.
template <class V>
NMB_LANES V sortFour(V a)
{
    return permute(a, [](int i) { return i % (count<V> / 4) * 4 + i / (count<V> / 4); });
}

template <class V>
NMB_LANES V unsortFour(V a)
{
    return permute(a, [](int i) { return i % 4 * (count<V> / 4) + i / 4; });
}

template <class V>
NMB_LANES Several<V, 2> zipWords(V a, V b)
{
    const auto r = zip((Words)a, (Words)b);
    return {(V)r.val[0], (V)r.val[1]};
}

template <class V>
NMB_LANES Several<V, 4> transposeWords(V a, V b, V c, V d)
{
    const auto even = zipWords(a, c), odd = zipWords(b, d);
    const auto first = zipWords(even.val[0], odd.val[0]), last = zipWords(even.val[1], odd.val[1]);
    return {first.val[0], first.val[1], last.val[0], last.val[1]};
}

template <int n, class V>
NMB_LANES Several<V, n> loadInterleaved(const void* from)
{
    const auto in = load<Several<V, n>>(from);
    if constexpr (count<V> == 1) {
        return in;
    } else if constexpr (n == 2) {
        return {evens(in.val[0], in.val[1]), odds(in.val[0], in.val[1])};
    } else if constexpr (n == 3 && sizeof(V) == 8) {
        const auto first = combine(in.val[0], in.val[1]), last = combine(in.val[2], in.val[2]);
        return {shuffle<count<V>>(first, last, [](int i) { return 3 * i; }),
                shuffle<count<V>>(first, last, [](int i) { return 3 * i + 1; }),
                shuffle<count<V>>(first, last, [](int i) { return 3 * i + 2; })};
    } else if constexpr (n == 3) {
        return {channelOfThree<0>(in), channelOfThree<1>(in), channelOfThree<2>(in)};
    } else if constexpr (sizeof(V) == 8) {
        const auto both = load<Several<Twice<V>, 2>>(from);
        const auto r = zipWords(sortFour(both.val[0]), sortFour(both.val[1]));
        return {low(r.val[0]), high(r.val[0]), low(r.val[1]), high(r.val[1])};
    } else {
        return transposeWords(sortFour(in.val[0]), sortFour(in.val[1]), sortFour(in.val[2]),
                              sortFour(in.val[3]));
    }
}

template <class V, int n>
NMB_LANES void storeInterleaved(void* to, const Several<V, n>& a)
{
    constexpr int lanes = count<V>;
    if constexpr (lanes == 1) {
        store(to, a);
    } else if constexpr (n == 2) {
        store(to, zip(a.val[0], a.val[1]));
    } else if constexpr (n == 3) {
        // 11 is the inverse of 3 for every number of lanes.
        store(to, inOrderOfThree(permute(a.val[0], [](int i) { return i * 11 % lanes; }),
                                 permute(a.val[1], [](int i) { return (i + lanes - 1) * 11 % lanes; }),
                                 permute(a.val[2], [](int i) { return (i + lanes - 2) * 11 % lanes; })));
    } else if constexpr (sizeof(V) == 8) {
        const auto r = transposeWords(sse(a.val[0]), sse(a.val[1]), sse(a.val[2]), sse(a.val[3]));
        store(to, Several<Twice<V>, 2>{unsortFour((Twice<V>)r.val[0]), unsortFour((Twice<V>)r.val[1])});
    } else {
        const auto r = transposeWords(a.val[0], a.val[1], a.val[2], a.val[3]);
        store(to, Several<V, 4>{unsortFour(r.val[0]), unsortFour(r.val[1]), unsortFour(r.val[2]),
                                unsortFour(r.val[3])});
    }
}

template <class V, int n>
NMB_LANES Several<V, n> loadLane(const Element<V>* from, Several<V, n> a, int lane)
{
    for (int i = 0; i < n; i++)
        a.val[i][lane] = from[i];
    return a;
}

template <class V, int n>
NMB_LANES void storeLane(Element<V>* to, const Several<V, n>& a, int lane)
{
    for (int i = 0; i < n; i++)
        to[i] = a.val[i][lane];
}

template <int n, class V>
NMB_LANES Several<V, n> loadCopies(const Element<V>* from)
{
    Several<V, n> a;
    for (int i = 0; i < n; i++)
        a.val[i] = splat<V>(from[i]);
    return a;
}

} // namespace nmb::lanes
