// Vectors of any element type in 8 or 16 bytes, and operations that move their lanes.
#pragma once

#include <cstdint>
#include <cstring>
#include <nmmintrin.h>
#include <type_traits>
#include <utility>

// Inlined at every level, because shift counts and lane numbers must be constants where they are used.
#define NMB_INLINE inline __attribute__((always_inline))

// Clang warns that functions with and without AVX return vectors of 32 bytes in different registers. That
// doesn't matter here, as all functions are inlined.
#pragma clang diagnostic push
#pragma clang diagnostic ignored "-Wpsabi"

namespace nmb::neon {

// ---- types

template <class E, int bytes>
struct MakeVector {
    typedef E type __attribute__((vector_size(bytes)));
};
template <class E, int count>
using Vector = typename MakeVector<E, int(sizeof(E)) * count>::type;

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

// A structure of n vectors, such as uint8x16x2_t. It has a namespace of its own, so that unqualified calls
// with such an argument don't find the functions of nmb::neon.
namespace structures {
template <class V, int n>
struct Several {
    V val[n];
};
} // namespace structures
using structures::Several;

using Words = Vector<uint32_t, 4>;

// ---- moving lanes

template <class V>
NMB_INLINE V select(Unsigned<V> mask, V a, V b)
{
    return (V)((mask & (Unsigned<V>)a) | (~mask & (Unsigned<V>)b));
}

template <class V, class Index, int... i>
NMB_INLINE auto shuffle(V a, V b, Index, std::integer_sequence<int, i...>)
{
    return __builtin_shufflevector(a, b, Index{}(i)...);
}

// Lane i of the result is lane index(i) of a followed by b.
template <int n, class V, class Index>
NMB_INLINE Vector<Element<V>, n> shuffle(V a, V b, Index index)
{
    return shuffle(a, b, index, std::make_integer_sequence<int, n>{});
}

template <class V, class Index>
NMB_INLINE V permute(V a, Index index)
{
    return shuffle<count<V>>(a, a, index);
}

template <class V>
NMB_INLINE V splat(Element<V> value)
{
    V first{value};
    return permute(first, [](int) { return 0; });
}

template <class V>
NMB_INLINE Twice<V> combine(V low, V high)
{
    return shuffle<2 * count<V>>(low, high, [](int i) { return i; });
}

template <class V>
NMB_INLINE Half<V> low(V a)
{
    return shuffle<count<V> / 2>(a, a, [](int i) { return i; });
}

template <class V>
NMB_INLINE Half<V> high(V a)
{
    return shuffle<count<V> / 2>(a, a, [](int i) { return i + count<V> / 2; });
}

// The vector that begins at lane "from" of a followed by b. The shuffle needs a constant, so the function
// calls itself with n = 0, 1, 2... until that equals "from".
template <int n = 0, class V>
NMB_INLINE V window(V a, V b, int from)
{
    if constexpr (n < count<V>) {
        if (from != n)
            return window<n + 1>(a, b, from);
        return shuffle<count<V>>(a, b, [](int i) { return i + n; });
    }
    return b;
}

template <class V>
NMB_INLINE V set(V a, Element<V> value, int lane)
{
    a[lane] = value;
    return a;
}

// Splits the vector into groups of "group" bits, and reverses the order of the lanes in each.
template <int group, class V>
NMB_INLINE V reverse(V a)
{
    return permute(a, [](int i) { return i ^ (group / bits<V> - 1); });
}

template <class V>
NMB_INLINE V evens(V a, V b)
{
    return shuffle<count<V>>(a, b, [](int i) { return 2 * i; });
}

template <class V>
NMB_INLINE V odds(V a, V b)
{
    if constexpr (sizeof(V) == 16 && bits<V> < 32) {
        // Shifts the odd lanes down to the even ones and packs these: fewer instructions than clang finds for
        // the shuffle below.
        using Pairs = PairSum<Unsigned<V>>;
        return __builtin_convertvector(combine((Pairs)a, (Pairs)b) >> bits<V>, V);
    } else {
        return shuffle<count<V>>(a, b, [](int i) { return 2 * i + 1; });
    }
}

template <class V>
NMB_INLINE Several<V, 2> zip(V a, V b)
{
    return {shuffle<count<V>>(a, b, [](int i) { return i / 2 + i % 2 * count<V>; }),
            shuffle<count<V>>(a, b, [](int i) { return (i + count<V>) / 2 + i % 2 * count<V>; })};
}

template <class V>
NMB_INLINE Several<V, 2> transpose(V a, V b)
{
    return {shuffle<count<V>>(a, b, [](int i) { return i / 2 * 2 + i % 2 * count<V>; }),
            shuffle<count<V>>(a, b, [](int i) { return i / 2 * 2 + 1 + i % 2 * count<V>; })};
}

// ---- between a vector of either length and an SSE register

template <class V>
NMB_INLINE __m128i sse(V a)
{
    if constexpr (sizeof(V) == 16) {
        return (__m128i)a;
    } else {
        auto bits = (Vector<long long, 1>)a;
        return __builtin_shufflevector(bits, bits, 0, -1);
    }
}

template <class V>
NMB_INLINE V from(__m128i a)
{
    if constexpr (sizeof(V) == 16)
        return (V)a;
    else
        return (V)__builtin_shufflevector(a, a, 0);
}

// Returns table[index] for each lane, or that lane of "outside" where the index lies past the table.
template <class V, int n>
NMB_INLINE V lookUp(const Several<V, n>& table, V index, V outside = V{})
{
    const auto part = [&](int i) { return i < n ? table.val[i] : V{}; };
    const __m128i i = sse(index),
                  past = _mm_set1_epi8(0x70); // selects 0 for indices above 15
    __m128i r = _mm_shuffle_epi8(sse(combine(part(0), part(1))), _mm_adds_epu8(i, past));
    if constexpr (n > 2) {
        const __m128i rest = _mm_sub_epi8(i, _mm_set1_epi8(16));
        r = _mm_or_si128(r, _mm_shuffle_epi8(sse(combine(part(2), part(3))), _mm_adds_epu8(rest, past)));
    }
    return select<V>((Unsigned<V>)((Unsigned<V>)index < 8 * n), from<V>(r), outside);
}

// ---- memory

template <class V>
NMB_INLINE V load(const void* from)
{
    V a;
    memcpy(&a, from, sizeof a);
    return a;
}

template <class V>
NMB_INLINE void store(void* to, V a)
{
    memcpy(to, &a, sizeof a);
}

// Extracts one of three interleaved channels. At each lane, exactly one of the three vectors has it: so the
// channel is first blended into one vector, and then permuted into order.
template <int channel, class V>
NMB_INLINE V channelOfThree(const Several<V, 3>& in)
{
    constexpr int n = count<V>;
    const V two = shuffle<n>(in.val[0], in.val[1], [](int i) { return (n + i) % 3 == channel ? n + i : i; });
    const V all = shuffle<n>(two, in.val[2], [](int i) { return (2 * n + i) % 3 == channel ? n + i : i; });
    return permute(all, [](int i) { return (3 * i + channel) % n; });
}

// Interleaves the channels a, b and c, and returns vector "part" (0 to 2) of the result. The lanes of a, b
// and c are already where the result has them, so blending is enough.
template <int part, class V>
NMB_INLINE V partOfThree(V a, V b, V c)
{
    constexpr int n = count<V>;
    const V two = shuffle<n>(a, b, [](int i) { return (part * n + i) % 3 == 1 ? n + i : i; });
    return shuffle<n>(two, c, [](int i) { return (part * n + i) % 3 == 2 ? n + i : i; });
}

template <class V>
NMB_INLINE Several<V, 3> inOrderOfThree(V a, V b, V c)
{
    return {partOfThree<0>(a, b, c), partOfThree<1>(a, b, c), partOfThree<2>(a, b, c)};
}

// Interleaves three channels of bytes, and returns vector "part" (0 to 2) of the result. For bytes one
// shuffle is cheaper than the blends of partOfThree(). "pairs" has the first two channels, interleaved, of 8
// pixels from pixel 4 * part on; "third" has the third channel of 16 pixels.
template <int part, class V>
NMB_INLINE V withThird(V pairs, V third)
{
    return shuffle<16>(pairs, third, [](int i) {
        const int pixel = (16 * part + i) / 3, channel = (16 * part + i) % 3;
        return channel == 2 ? 16 + pixel : 2 * (pixel - 4 * part) + channel;
    });
}

// To separate four interleaved channels, sortFour() orders the lanes of each vector by channel, which gives
// groups of 32 bits; transposeWords() then collects the groups of each channel.
template <class V>
NMB_INLINE V sortFour(V a)
{
    return permute(a, [](int i) { return i % (count<V> / 4) * 4 + i / (count<V> / 4); });
}

template <class V>
NMB_INLINE Several<V, 2> zipWords(V a, V b)
{
    const auto r = zip((Words)a, (Words)b);
    return {(V)r.val[0], (V)r.val[1]};
}

template <class V>
NMB_INLINE Several<V, 4> transposeWords(V a, V b, V c, V d)
{
    const auto even = zipWords(a, c), odd = zipWords(b, d);
    const auto first = zipWords(even.val[0], odd.val[0]), last = zipWords(even.val[1], odd.val[1]);
    return {first.val[0], first.val[1], last.val[0], last.val[1]};
}

template <int n, class V>
NMB_INLINE Several<V, n> loadInterleaved(const void* from)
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
NMB_INLINE void storeInterleaved(void* to, const Several<V, n>& a)
{
    constexpr int lanes = count<V>;
    if constexpr (lanes == 1) {
        store(to, a);
    } else if constexpr (n == 2) {
        store(to, zip(a.val[0], a.val[1]));
    } else if constexpr (n == 3 && lanes == 16) {
        const auto pairs = zip(a.val[0], a.val[1]);
        store(to, Several<V, 3>{withThird<0>(pairs.val[0], a.val[2]),
                                withThird<1>(window(pairs.val[0], pairs.val[1], 8), a.val[2]),
                                withThird<2>(pairs.val[1], a.val[2])});
    } else if constexpr (n == 3) {
        // The result has element i of a channel at lane 3 * i plus the channel's number, modulo the number of
        // lanes. 11 is the inverse of 3 modulo 2, 4, 8 and 16, the possible numbers of lanes.
        store(to, inOrderOfThree(permute(a.val[0], [](int i) { return i * 11 % lanes; }),
                                 permute(a.val[1], [](int i) { return (i + lanes - 1) * 11 % lanes; }),
                                 permute(a.val[2], [](int i) { return (i + lanes - 2) * 11 % lanes; })));
    } else {
        const auto even = zip(a.val[0], a.val[2]), odd = zip(a.val[1], a.val[3]);
        store(to, zip(even.val[0], odd.val[0]));
        store(static_cast<char*>(to) + 2 * sizeof(V), zip(even.val[1], odd.val[1]));
    }
}

template <class V, int n>
NMB_INLINE Several<V, n> loadLane(const Element<V>* from, Several<V, n> a, int lane)
{
    for (int i = 0; i < n; i++)
        a.val[i][lane] = load<Element<V>>(from + i);
    return a;
}

template <class V, int n>
NMB_INLINE void storeLane(Element<V>* to, const Several<V, n>& a, int lane)
{
    for (int i = 0; i < n; i++)
        store<Element<V>>(to + i, a.val[i][lane]);
}

template <int n, class V>
NMB_INLINE Several<V, n> loadCopies(const Element<V>* from)
{
    Several<V, n> a;
    for (int i = 0; i < n; i++)
        a.val[i] = splat<V>(load<Element<V>>(from + i));
    return a;
}

} // namespace nmb::neon

#pragma clang diagnostic pop
