// The ARMv7 NEON intrinsics for other processors (without the polynomial and half-precision types).
//
// Each row defines an operation for several element types:
//
//     NEON_SCALED(NEON_BOTH, vmul, _n, (V a, Element<V> b), a * splat<V>(b))
//
// defines vmul_n_s16, vmulq_n_s16 and so on. Results equal those of ARM to the bit, with two exceptions:
// float arithmetic keeps subnormal numbers, which NEON replaces by zero, and the bits of a NaN may differ.
// Intrinsics of later ARM processors are missing, as they are on the device.
#pragma once

#include "lanes/neonArithmetic.h"

// ---- types

#define NEON_TYPE(element, name, number)                                                                     \
    typedef nmb::neon::Vector<element, number> name##x##number##_t;                                          \
    typedef nmb::neon::Several<name##x##number##_t, 2> name##x##number##x2_t;                                \
    typedef nmb::neon::Several<name##x##number##_t, 3> name##x##number##x3_t;                                \
    typedef nmb::neon::Several<name##x##number##_t, 4> name##x##number##x4_t;
// Declares the public vector types of one element type, in both lengths, plus the aliases by which
// the rows find them. "half" and "full" are numbers of lanes, not bytes: (int16_t, int16, s16, 4,
// 8) gives int16x4_t and int16x8_t with their x2, x3 and x4 structures, then D_s16 and Q_s16.
// NEON_SHORT and NEON_LONG paste the suffix of a row onto D_ or Q_, and NEON_DEFINE resolves the
// result inside a namespace nested in nmb::neon, which is why the aliases live there. Use it at
// global scope only, or the public names and the reopened namespace end up in the wrong place.
#define NEON_TYPES(element, name, suffix, half, full)                                                        \
    NEON_TYPE(element, name, half)                                                                           \
    NEON_TYPE(element, name, full)                                                                           \
    namespace nmb::neon {                                                                                    \
    typedef name##x##half##_t D_##suffix;                                                                    \
    typedef name##x##full##_t Q_##suffix;                                                                    \
    }

// The integer element names come from <cstdint>, but float32_t has to be declared here, since
// NEON_TYPE only makes names with a number of lanes, such as float32x2_t. As a typedef it is the
// same type as float, so a float32_t* can be passed where a row takes Element<V>*, for example to
// vld1q_f32, without a cast.
typedef float float32_t;
// In each row, the size of the element times the two numbers of lanes must give 8 and 16 bytes: 2
// * 4 = 8 and 2 * 8 = 16 for int16_t. The helpers rely on this, as sse() and from() treat whatever
// isn't 16 bytes long as 8 bytes. The suffix must be spelled as in the lists of types below, such
// as NEON_SIGNED, because the rows build D_ and Q_ names from it. With 64-bit elements the short
// vector has a single lane but is still a vector type, distinct from the plain integer, and
// loading or storing it interleaved is a plain copy.
NEON_TYPES(int8_t, int8, s8, 8, 16)
NEON_TYPES(int16_t, int16, s16, 4, 8)
NEON_TYPES(int32_t, int32, s32, 2, 4)
NEON_TYPES(int64_t, int64, s64, 1, 2)
NEON_TYPES(uint8_t, uint8, u8, 8, 16)
NEON_TYPES(uint16_t, uint16, u16, 4, 8)
NEON_TYPES(uint32_t, uint32, u32, 2, 4)
NEON_TYPES(uint64_t, uint64, u64, 1, 2)
NEON_TYPES(float, float32, f32, 2, 4)

#define NEON_SIGNED(row, ...) row(s8, __VA_ARGS__) row(s16, __VA_ARGS__) row(s32, __VA_ARGS__)
#define NEON_UNSIGNED(row, ...) row(u8, __VA_ARGS__) row(u16, __VA_ARGS__) row(u32, __VA_ARGS__)
#define NEON_MULTIPLIED(row, ...) row(s16, __VA_ARGS__) row(s32, __VA_ARGS__)
#define NEON_INTEGERS(row, ...) NEON_SIGNED(row, __VA_ARGS__) NEON_UNSIGNED(row, __VA_ARGS__)
#define NEON_INTEGERS_64(row, ...) NEON_INTEGERS(row, __VA_ARGS__) row(s64, __VA_ARGS__) row(u64, __VA_ARGS__)
#define NEON_NUMBERS(row, ...) NEON_INTEGERS(row, __VA_ARGS__) row(f32, __VA_ARGS__)
#define NEON_ALL(row, ...) NEON_INTEGERS_64(row, __VA_ARGS__) row(f32, __VA_ARGS__)
#define NEON_BYTES(row, ...) row(s8, __VA_ARGS__) row(u8, __VA_ARGS__)
// Types that can be narrowed.
#define NEON_WIDE_SIGNED(row, ...) row(s16, __VA_ARGS__) row(s32, __VA_ARGS__) row(s64, __VA_ARGS__)
#define NEON_WIDE(row, ...)                                                                                  \
    NEON_WIDE_SIGNED(row, __VA_ARGS__) row(u16, __VA_ARGS__) row(u32, __VA_ARGS__) row(u64, __VA_ARGS__)
// Types whose vectors can be multiplied by a single number or lane.
#define NEON_SCALED_INTEGERS(row, ...)                                                                       \
    NEON_MULTIPLIED(row, __VA_ARGS__) row(u16, __VA_ARGS__) row(u32, __VA_ARGS__)
#define NEON_SCALED(row, ...) NEON_SCALED_INTEGERS(row, __VA_ARGS__) row(f32, __VA_ARGS__)

// ---- kinds of rows; in their parameters and values V is the vector type, D the one of 8 bytes with the same
// elements

#define NEON_DEFINE(name, parameters, type, half, ...)                                                       \
    namespace nmb::neon::name##_                                                                             \
    {                                                                                                        \
        typedef type V;                                                                                      \
        typedef half D;                                                                                      \
        template <int = 0>                                                                                   \
        NMB_INLINE auto name parameters                                                                      \
        {                                                                                                    \
            return __VA_ARGS__;                                                                              \
        }                                                                                                    \
    }                                                                                                        \
    using nmb::neon::name##_::name;
#define NEON_SHORT(type, name, tail, parameters, ...)                                                        \
    NEON_DEFINE(name##tail##_##type, parameters, D_##type, D_##type, __VA_ARGS__)
#define NEON_LONG(type, name, tail, parameters, ...)                                                         \
    NEON_DEFINE(name##tail##_##type, parameters, Q_##type, D_##type, __VA_ARGS__)
#define NEON_BOTH(type, name, tail, parameters, ...)                                                         \
    NEON_SHORT(type, name, tail, parameters, __VA_ARGS__)                                                    \
    NEON_LONG(type, name##q, tail, parameters, __VA_ARGS__)

// Each row stays on its line.
// clang-format off

// ---- arithmetic

NEON_ALL(NEON_BOTH, vadd, , (V a, V b), a + b)
NEON_ALL(NEON_BOTH, vsub, , (V a, V b), a - b)
NEON_NUMBERS(NEON_BOTH, vmul, , (V a, V b), a * b)
NEON_NUMBERS(NEON_BOTH, vmla, , (V a, V b, V c), a + b * c)
NEON_NUMBERS(NEON_BOTH, vmls, , (V a, V b, V c), a - b * c)
NEON_SCALED(NEON_BOTH, vmul, _n, (V a, Element<V> b), a * splat<V>(b))
NEON_SCALED(NEON_BOTH, vmla, _n, (V a, V b, Element<V> c), a + b * splat<V>(c))
NEON_SCALED(NEON_BOTH, vmls, _n, (V a, V b, Element<V> c), a - b * splat<V>(c))
NEON_SCALED(NEON_BOTH, vmul, _lane, (V a, D b, int n), a * splat<V>(b[n]))
NEON_SCALED(NEON_BOTH, vmla, _lane, (V a, V b, D c, int n), a + b * splat<V>(c[n]))
NEON_SCALED(NEON_BOTH, vmls, _lane, (V a, V b, D c, int n), a - b * splat<V>(c[n]))

NEON_SIGNED(NEON_BOTH, vneg, , (V a), -a)
NEON_BOTH(f32, vneg, , (V a), -a)
NEON_SIGNED(NEON_BOTH, vabs, , (V a), absolute(a))
NEON_BOTH(f32, vabs, , (V a), absolute(a))
NEON_NUMBERS(NEON_BOTH, vabd, , (V a, V b), difference(a, b))
NEON_INTEGERS(NEON_BOTH, vaba, , (V a, V b, V c), a + difference(b, c))
NEON_NUMBERS(NEON_BOTH, vmax, , (V a, V b), max(a, b))
NEON_NUMBERS(NEON_BOTH, vmin, , (V a, V b), min(a, b))
NEON_INTEGERS(NEON_BOTH, vhadd, , (V a, V b), average(a, b))
NEON_INTEGERS(NEON_BOTH, vrhadd, , (V a, V b), averageUp(a, b))
NEON_INTEGERS(NEON_BOTH, vhsub, , (V a, V b), (a >> 1) - (b >> 1) - (~a & b & 1))

NEON_INTEGERS_64(NEON_BOTH, vqadd, , (V a, V b), addSaturated(a, b))
NEON_INTEGERS_64(NEON_BOTH, vqsub, , (V a, V b), subtractSaturated(a, b))
NEON_SIGNED(NEON_BOTH, vqneg, , (V a), subtractSaturated(V{}, a))
NEON_SIGNED(NEON_BOTH, vqabs, , (V a), max(a, subtractSaturated(V{}, a)))
NEON_MULTIPLIED(NEON_BOTH, vqdmulh, , (V a, V b), multiplyHigh(a, b, false))
NEON_MULTIPLIED(NEON_BOTH, vqdmulh, _n, (V a, Element<V> b), multiplyHigh(a, splat<V>(b), false))
NEON_MULTIPLIED(NEON_BOTH, vqdmulh, _lane, (V a, D b, int n), multiplyHigh(a, splat<V>(b[n]), false))
NEON_MULTIPLIED(NEON_BOTH, vqrdmulh, , (V a, V b), multiplyHigh(a, b, true))
NEON_MULTIPLIED(NEON_BOTH, vqrdmulh, _n, (V a, Element<V> b), multiplyHigh(a, splat<V>(b), true))
NEON_MULTIPLIED(NEON_BOTH, vqrdmulh, _lane, (V a, D b, int n), multiplyHigh(a, splat<V>(b[n]), true))

NEON_BOTH(f32, vrecpe, , (V a), reciprocal(a))
NEON_BOTH(u32, vrecpe, , (V a), estimateFraction(a, 0x80000000, reciprocalEstimate))
NEON_BOTH(f32, vrecps, , (V a, V b), 2 - stepProduct(a, b))
NEON_BOTH(f32, vrsqrte, , (V a), reciprocalRoot(a))
NEON_BOTH(u32, vrsqrte, , (V a), estimateFraction(a, 0x40000000, rootEstimate))
NEON_BOTH(f32, vrsqrts, , (V a, V b), (3 - stepProduct(a, b)) / 2)

// ---- neighbouring lanes

NEON_NUMBERS(NEON_SHORT, vpadd, , (V a, V b), evens(a, b) + odds(a, b))
NEON_NUMBERS(NEON_SHORT, vpmax, , (V a, V b), max(evens(a, b), odds(a, b)))
NEON_NUMBERS(NEON_SHORT, vpmin, , (V a, V b), min(evens(a, b), odds(a, b)))
NEON_INTEGERS(NEON_BOTH, vpaddl, , (V a), addPairs(a))
NEON_INTEGERS(NEON_BOTH, vpadal, , (PairSum<V> a, V b), a + addPairs(b))

// ---- wider results

NEON_INTEGERS(NEON_SHORT, vmovl, , (V a), widen(a))
NEON_INTEGERS(NEON_SHORT, vshll, _n, (V a, int n), widen(a) << n)
NEON_INTEGERS(NEON_SHORT, vaddl, , (V a, V b), widen(a) + widen(b))
NEON_INTEGERS(NEON_SHORT, vsubl, , (V a, V b), widen(a) - widen(b))
NEON_INTEGERS(NEON_SHORT, vaddw, , (Wide<V> a, V b), a + widen(b))
NEON_INTEGERS(NEON_SHORT, vsubw, , (Wide<V> a, V b), a - widen(b))
NEON_INTEGERS(NEON_SHORT, vabdl, , (V a, V b), (Wide<V>)widen((Unsigned<V>)difference(a, b)))
NEON_INTEGERS(NEON_SHORT, vabal, , (Wide<V> a, V b, V c), a + (Wide<V>)widen((Unsigned<V>)difference(b, c)))
NEON_INTEGERS(NEON_SHORT, vmull, , (V a, V b), widen(a) * widen(b))
NEON_INTEGERS(NEON_SHORT, vmlal, , (Wide<V> a, V b, V c), a + widen(b) * widen(c))
NEON_INTEGERS(NEON_SHORT, vmlsl, , (Wide<V> a, V b, V c), a - widen(b) * widen(c))
NEON_SCALED_INTEGERS(NEON_SHORT, vmull, _n, (V a, Element<V> b), widen(a) * widen(splat<V>(b)))
NEON_SCALED_INTEGERS(NEON_SHORT, vmlal, _n, (Wide<V> a, V b, Element<V> c), a + widen(b) * widen(splat<V>(c)))
NEON_SCALED_INTEGERS(NEON_SHORT, vmlsl, _n, (Wide<V> a, V b, Element<V> c), a - widen(b) * widen(splat<V>(c)))
NEON_SCALED_INTEGERS(NEON_SHORT, vmull, _lane, (V a, V b, int n), widen(a) * widen(splat<V>(b[n])))
NEON_SCALED_INTEGERS(NEON_SHORT, vmlal, _lane, (Wide<V> a, V b, V c, int n),
                     a + widen(b) * widen(splat<V>(c[n])))
NEON_SCALED_INTEGERS(NEON_SHORT, vmlsl, _lane, (Wide<V> a, V b, V c, int n),
                     a - widen(b) * widen(splat<V>(c[n])))
NEON_MULTIPLIED(NEON_SHORT, vqdmull, , (V a, V b), doubled(a, b))
NEON_MULTIPLIED(NEON_SHORT, vqdmlal, , (Wide<V> a, V b, V c), addSaturated(a, doubled(b, c)))
NEON_MULTIPLIED(NEON_SHORT, vqdmlsl, , (Wide<V> a, V b, V c), subtractSaturated(a, doubled(b, c)))
NEON_MULTIPLIED(NEON_SHORT, vqdmull, _n, (V a, Element<V> b), doubled(a, splat<V>(b)))
NEON_MULTIPLIED(NEON_SHORT, vqdmlal, _n, (Wide<V> a, V b, Element<V> c),
                addSaturated(a, doubled(b, splat<V>(c))))
NEON_MULTIPLIED(NEON_SHORT, vqdmlsl, _n, (Wide<V> a, V b, Element<V> c),
                subtractSaturated(a, doubled(b, splat<V>(c))))
NEON_MULTIPLIED(NEON_SHORT, vqdmull, _lane, (V a, V b, int n), doubled(a, splat<V>(b[n])))
NEON_MULTIPLIED(NEON_SHORT, vqdmlal, _lane, (Wide<V> a, V b, V c, int n),
                addSaturated(a, doubled(b, splat<V>(c[n]))))
NEON_MULTIPLIED(NEON_SHORT, vqdmlsl, _lane, (Wide<V> a, V b, V c, int n),
                subtractSaturated(a, doubled(b, splat<V>(c[n]))))

// ---- narrower results (where rounding overflows, the lost carry lies above the bits that are kept)

NEON_WIDE(NEON_LONG, vmovn, , (V a), narrow(a))
NEON_WIDE(NEON_LONG, vshrn, _n, (V a, int n), narrow(a >> n))
NEON_WIDE(NEON_LONG, vrshrn, _n, (V a, int n), narrow((a + splat<V>(1ll << (n - 1))) >> n))
NEON_WIDE(NEON_LONG, vaddhn, , (V a, V b), narrow((a + b) >> bits<V> / 2))
NEON_WIDE(NEON_LONG, vsubhn, , (V a, V b), narrow((a - b) >> bits<V> / 2))
NEON_WIDE(NEON_LONG, vraddhn, , (V a, V b),
          narrow((a + b + splat<V>(1ll << (bits<V> / 2 - 1))) >> bits<V> / 2))
NEON_WIDE(NEON_LONG, vrsubhn, , (V a, V b),
          narrow((a - b + splat<V>(1ll << (bits<V> / 2 - 1))) >> bits<V> / 2))
NEON_WIDE(NEON_LONG, vqmovn, , (V a), saturate<Narrow<V>>(a))
NEON_WIDE(NEON_LONG, vqshrn, _n, (V a, int n), saturate<Narrow<V>>(a >> n))
NEON_WIDE(NEON_LONG, vqrshrn, _n, (V a, int n), saturate<Narrow<V>>(shiftRightRounded(a, n)))
NEON_WIDE_SIGNED(NEON_LONG, vqmovun, , (V a), saturate<Unsigned<Narrow<V>>>(a))
NEON_WIDE_SIGNED(NEON_LONG, vqshrun, _n, (V a, int n), saturate<Unsigned<Narrow<V>>>(a >> n))
NEON_WIDE_SIGNED(NEON_LONG, vqrshrun, _n, (V a, int n),
                 saturate<Unsigned<Narrow<V>>>(shiftRightRounded(a, n)))

// ---- shifts

NEON_INTEGERS_64(NEON_BOTH, vshl, _n, (V a, int n), a << n)
NEON_INTEGERS_64(NEON_BOTH, vshr, _n, (V a, int n), shiftRight(a, n))
NEON_INTEGERS_64(NEON_BOTH, vrshr, _n, (V a, int n), shiftRightRounded(a, n))
NEON_INTEGERS_64(NEON_BOTH, vsra, _n, (V a, V b, int n), a + shiftRight(b, n))
NEON_INTEGERS_64(NEON_BOTH, vrsra, _n, (V a, V b, int n), a + shiftRightRounded(b, n))
NEON_INTEGERS_64(NEON_BOTH, vsri, _n, (V a, V b, int n), insertRight(a, b, n))
NEON_INTEGERS_64(NEON_BOTH, vsli, _n, (V a, V b, int n), insertLeft(a, b, n))
NEON_INTEGERS_64(NEON_BOTH, vshl, , (V a, Signed<V> b), shift<false, false>(a, b))
NEON_INTEGERS_64(NEON_BOTH, vrshl, , (V a, Signed<V> b), shift<true, false>(a, b))
NEON_INTEGERS_64(NEON_BOTH, vqshl, , (V a, Signed<V> b), shift<false, true>(a, b))
NEON_INTEGERS_64(NEON_BOTH, vqrshl, , (V a, Signed<V> b), shift<true, true>(a, b))
NEON_INTEGERS_64(NEON_BOTH, vqshl, _n, (V a, int n), shiftAll<false, true>(a, n))
NEON_SIGNED(NEON_BOTH, vqshlu, _n, (V a, int n), shiftAll<false, true>((Unsigned<V>)max(a, V{}), n))
NEON_BOTH(s64, vqshlu, _n, (V a, int n), shiftAll<false, true>((Unsigned<V>)max(a, V{}), n))

// ---- bits

NEON_INTEGERS_64(NEON_BOTH, vand, , (V a, V b), a & b)
NEON_INTEGERS_64(NEON_BOTH, vorr, , (V a, V b), a | b)
NEON_INTEGERS_64(NEON_BOTH, veor, , (V a, V b), a ^ b)
NEON_INTEGERS_64(NEON_BOTH, vbic, , (V a, V b), a & ~b)
NEON_INTEGERS_64(NEON_BOTH, vorn, , (V a, V b), a | ~b)
NEON_INTEGERS(NEON_BOTH, vmvn, , (V a), ~a)
NEON_ALL(NEON_BOTH, vbsl, , (Unsigned<V> a, V b, V c), select<V>(a, b, c))
NEON_BOTH(u8, vcnt, , (V a), countOnes(a))
NEON_BOTH(s8, vcnt, , (V a), countOnes(a))
NEON_INTEGERS(NEON_BOTH, vclz, , (V a), countLeadingZeros(a))
NEON_INTEGERS(NEON_BOTH, vcls, , (V a), countLeadingZeros((Signed<V>)a ^ ((Signed<V>)a >> (bits<V> - 1))) - 1)

// ---- comparisons

NEON_NUMBERS(NEON_BOTH, vceq, , (V a, V b), (Unsigned<V>)(a == b))
NEON_NUMBERS(NEON_BOTH, vcge, , (V a, V b), (Unsigned<V>)(a >= b))
NEON_NUMBERS(NEON_BOTH, vcgt, , (V a, V b), (Unsigned<V>)(a > b))
NEON_NUMBERS(NEON_BOTH, vcle, , (V a, V b), (Unsigned<V>)(a <= b))
NEON_NUMBERS(NEON_BOTH, vclt, , (V a, V b), (Unsigned<V>)(a < b))
NEON_INTEGERS(NEON_BOTH, vtst, , (V a, V b), (Unsigned<V>)((a & b) != 0))
NEON_BOTH(f32, vcage, , (V a, V b), (Unsigned<V>)(absolute(a) >= absolute(b)))
NEON_BOTH(f32, vcagt, , (V a, V b), (Unsigned<V>)(absolute(a) > absolute(b)))
NEON_BOTH(f32, vcale, , (V a, V b), (Unsigned<V>)(absolute(a) <= absolute(b)))
NEON_BOTH(f32, vcalt, , (V a, V b), (Unsigned<V>)(absolute(a) < absolute(b)))

// ---- conversions

NEON_BOTH(s32, vcvt, _f32, (V a), toFloat(a))
NEON_BOTH(u32, vcvt, _f32, (V a), toFloat(a))
NEON_BOTH(f32, vcvt, _s32, (V a), toInteger<Signed<V>>(a))
NEON_BOTH(f32, vcvt, _u32, (V a), toInteger<Unsigned<V>>(a))
NEON_BOTH(s32, vcvt, _n_f32, (V a, int n), toFloat(a) * splat<Vector<float, count<V>>>(1.f / (1ull << n)))
NEON_BOTH(u32, vcvt, _n_f32, (V a, int n), toFloat(a) * splat<Vector<float, count<V>>>(1.f / (1ull << n)))
NEON_BOTH(f32, vcvt, _n_s32, (V a, int n), toInteger<Signed<V>>(a * splat<V>(1ull << n)))
NEON_BOTH(f32, vcvt, _n_u32, (V a, int n), toInteger<Unsigned<V>>(a * splat<V>(1ull << n)))

#define NEON_REINTERPRET(type, ...)                                                                          \
    NEON_BOTH(type, vreinterpret, _s8, (V a), (Vector<int8_t, sizeof(V)>)a)                                  \
    NEON_BOTH(type, vreinterpret, _s16, (V a), (Vector<int16_t, sizeof(V) / 2>)a)                            \
    NEON_BOTH(type, vreinterpret, _s32, (V a), (Vector<int32_t, sizeof(V) / 4>)a)                            \
    NEON_BOTH(type, vreinterpret, _s64, (V a), (Vector<int64_t, sizeof(V) / 8>)a)                            \
    NEON_BOTH(type, vreinterpret, _u8, (V a), (Vector<uint8_t, sizeof(V)>)a)                                 \
    NEON_BOTH(type, vreinterpret, _u16, (V a), (Vector<uint16_t, sizeof(V) / 2>)a)                           \
    NEON_BOTH(type, vreinterpret, _u32, (V a), (Vector<uint32_t, sizeof(V) / 4>)a)                           \
    NEON_BOTH(type, vreinterpret, _u64, (V a), (Vector<uint64_t, sizeof(V) / 8>)a)                           \
    NEON_BOTH(type, vreinterpret, _f32, (V a), (Vector<float, sizeof(V) / 4>)a)
NEON_ALL(NEON_REINTERPRET, )

// ---- moving lanes

NEON_ALL(NEON_SHORT, vcreate, , (uint64_t a), (V)(Vector<uint64_t, 1>{a}))
NEON_ALL(NEON_BOTH, vdup, _n, (Element<V> a), splat<V>(a))
NEON_ALL(NEON_BOTH, vmov, _n, (Element<V> a), splat<V>(a))
NEON_ALL(NEON_BOTH, vdup, _lane, (D a, int n), splat<V>(a[n]))
NEON_ALL(NEON_BOTH, vget, _lane, (V a, int n), a[n])
NEON_ALL(NEON_BOTH, vset, _lane, (Element<V> a, V b, int n), set(b, a, n))
NEON_ALL(NEON_LONG, vget, _low, (V a), low(a))
NEON_ALL(NEON_LONG, vget, _high, (V a), high(a))
NEON_ALL(NEON_SHORT, vcombine, , (V a, V b), combine(a, b))
NEON_ALL(NEON_BOTH, vext, , (V a, V b, int n), window(a, b, n))
NEON_NUMBERS(NEON_BOTH, vrev64, , (V a), reverse<64>(a))
NEON_BYTES(NEON_BOTH, vrev32, , (V a), reverse<32>(a))
NEON_BOTH(s16, vrev32, , (V a), reverse<32>(a))
NEON_BOTH(u16, vrev32, , (V a), reverse<32>(a))
NEON_BYTES(NEON_BOTH, vrev16, , (V a), reverse<16>(a))
NEON_NUMBERS(NEON_BOTH, vzip, , (V a, V b), zip(a, b))
NEON_NUMBERS(NEON_BOTH, vuzp, , (V a, V b), Several<V, 2>{evens(a, b), odds(a, b)})
NEON_NUMBERS(NEON_BOTH, vtrn, , (V a, V b), transpose(a, b))
NEON_BYTES(NEON_SHORT, vtbl1, , (V a, V b), lookUp(Several<V, 1>{a}, b))
NEON_BYTES(NEON_SHORT, vtbl2, , (Several<V, 2> a, V b), lookUp(a, b))
NEON_BYTES(NEON_SHORT, vtbl3, , (Several<V, 3> a, V b), lookUp(a, b))
NEON_BYTES(NEON_SHORT, vtbl4, , (Several<V, 4> a, V b), lookUp(a, b))
NEON_BYTES(NEON_SHORT, vtbx1, , (V a, V b, V c), lookUp(Several<V, 1>{b}, c, a))
NEON_BYTES(NEON_SHORT, vtbx2, , (V a, Several<V, 2> b, V c), lookUp(b, c, a))
NEON_BYTES(NEON_SHORT, vtbx3, , (V a, Several<V, 3> b, V c), lookUp(b, c, a))
NEON_BYTES(NEON_SHORT, vtbx4, , (V a, Several<V, 4> b, V c), lookUp(b, c, a))

// ---- memory

NEON_ALL(NEON_BOTH, vld1, , (const Element<V>* p), load<V>(p))
NEON_ALL(NEON_BOTH, vld1, _dup, (const Element<V>* p), splat<V>(load<Element<V>>(p)))
NEON_ALL(NEON_BOTH, vld1, _lane, (const Element<V>* p, V a, int n), set(a, load<Element<V>>(p), n))
NEON_ALL(NEON_BOTH, vst1, , (Element<V>* p, V a), store(p, a))
NEON_ALL(NEON_BOTH, vst1, _lane, (Element<V>* p, V a, int n), store<Element<V>>(p, a[n]))

#define NEON_STRUCTURES(...)                                                                                 \
    NEON_NUMBERS(NEON_BOTH, __VA_ARGS__) NEON_SHORT(s64, __VA_ARGS__) NEON_SHORT(u64, __VA_ARGS__)
#define NEON_STRUCTURE_LANES(...) NEON_BYTES(NEON_SHORT, __VA_ARGS__) NEON_SCALED(NEON_BOTH, __VA_ARGS__)
#define NEON_IN_ORDER(type, x, ways)                                                                         \
    NEON_DEFINE(vld1_##type##x, (const Element<V>* p), D_##type, D_##type, load<Several<V, ways>>(p))        \
    NEON_DEFINE(vld1q_##type##x, (const Element<V>* p), Q_##type, D_##type, load<Several<V, ways>>(p))       \
    NEON_DEFINE(vst1_##type##x, (Element<V>* p, Several<V, ways> a), D_##type, D_##type, store(p, a))       \
    NEON_DEFINE(vst1q_##type##x, (Element<V>* p, Several<V, ways> a), Q_##type, D_##type, store(p, a))
#define NEON_SEVERAL(ways)                                                                                   \
    NEON_STRUCTURES(vld##ways, , (const Element<V>* p), loadInterleaved<ways, V>(p))                         \
    NEON_STRUCTURES(vst##ways, , (Element<V>* p, Several<V, ways> a), storeInterleaved(p, a))               \
    NEON_STRUCTURES(vld##ways, _dup, (const Element<V>* p), loadCopies<ways, V>(p))                          \
    NEON_STRUCTURE_LANES(vld##ways, _lane, (const Element<V>* p, Several<V, ways> a, int n),                 \
                         loadLane(p, a, n))                                                                  \
    NEON_STRUCTURE_LANES(vst##ways, _lane, (Element<V>* p, Several<V, ways> a, int n), storeLane(p, a, n))  \
    NEON_ALL(NEON_IN_ORDER, _x##ways, ways)

NEON_SEVERAL(2)
NEON_SEVERAL(3)
NEON_SEVERAL(4)
