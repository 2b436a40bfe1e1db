// The ARMv7 NEON intrinsics for other processors (without the polynomial and half-precision types).
//
// A row defines one operation for a list of element types: its name, a part that follows the "q", the shape
// of its parameters, and its value, in which V is the vector type. Results agree with ARM to the bit, but for
// two things: float arithmetic here keeps subnormal numbers, which NEON takes for zero, and the bits of a NaN
// may differ. What only later ARM processors have is missing, as it is on the device.
#pragma once

#include "lanex/neonLanes.h"

// ---- types

#define NMB_TYPE(element, name, number)                                                                      \
    typedef nmb::lanes::Vector<element, number> name##x##number##_t;                                         \
    typedef nmb::lanes::Several<name##x##number##_t, 2> name##x##number##x2_t;                               \
    typedef nmb::lanes::Several<name##x##number##_t, 3> name##x##number##x3_t;                               \
    typedef nmb::lanes::Several<name##x##number##_t, 4> name##x##number##x4_t;
// The suffix is the tag that ties a type to its functions: NMB_SHORT and NMB_LONG paste it onto D_
// and Q_ to find the vector type, and onto the end of the function's name. With s16, half 4 and
// full 8, this yields int16x4_t and int16x8_t with their x2 to x4 groups, then D_s16 and Q_s16, so
// that a vadd row can define vadd_s16 on the first and vaddq_s16 on the second. The public names
// land in the scope of use while the tags go into nmb::lanes, so it has to be used at global
// scope.
#define NMB_TYPES(element, name, suffix, half, full)                                                         \
    NMB_TYPE(element, name, half)                                                                            \
    NMB_TYPE(element, name, full)                                                                            \
    namespace nmb::lanes {                                                                                   \
    typedef name##x##half##_t D_##suffix;                                                                    \
    typedef name##x##full##_t Q_##suffix;                                                                    \
    }

// The vector typedefs carry a lane count in their names, so none of them supplies this scalar
// name. It is an alias and not a type of its own: a float pointer and a float32_t pointer are the
// same to vld1q_f32 and vst1q_f32, and the f32 row below can pass plain float as its element.
typedef float float32_t;
// Element size times lane count must come to 8 bytes for the half and 16 for the full in each row,
// which leaves 64-bit elements a single lane in the half. The vreinterpret rows rely on this,
// since they work out the lane count from sizeof(V): 16 bytes of int8x16_t divided by 4 give the 4
// lanes of int32x4_t. These rows must also stand before the first NMB_DEFINE. Its functions are
// templates, but their parameter types do not depend on the template parameter, so D_s8 and the
// like are looked up right at the definition.
NMB_TYPES(int8_t, int8, s8, 8, 16)
NMB_TYPES(int16_t, int16, s16, 4, 8)
NMB_TYPES(int32_t, int32, s32, 2, 4)
NMB_TYPES(int64_t, int64, s64, 1, 2)
NMB_TYPES(uint8_t, uint8, u8, 8, 16)
NMB_TYPES(uint16_t, uint16, u16, 4, 8)
NMB_TYPES(uint32_t, uint32, u32, 2, 4)
NMB_TYPES(uint64_t, uint64, u64, 1, 2)
NMB_TYPES(float, float32, f32, 2, 4)

#define NMB_SIGNED(row, ...) row(s8, __VA_ARGS__) row(s16, __VA_ARGS__) row(s32, __VA_ARGS__)
#define NMB_UNSIGNED(row, ...) row(u8, __VA_ARGS__) row(u16, __VA_ARGS__) row(u32, __VA_ARGS__)
#define NMB_MULTIPLIED(row, ...) row(s16, __VA_ARGS__) row(s32, __VA_ARGS__)
#define NMB_INTEGERS(row, ...) NMB_SIGNED(row, __VA_ARGS__) NMB_UNSIGNED(row, __VA_ARGS__)
#define NMB_INTEGERS_64(row, ...) NMB_INTEGERS(row, __VA_ARGS__) row(s64, __VA_ARGS__) row(u64, __VA_ARGS__)
#define NMB_NUMBERS(row, ...) NMB_INTEGERS(row, __VA_ARGS__) row(f32, __VA_ARGS__)
#define NMB_ALL(row, ...) NMB_INTEGERS_64(row, __VA_ARGS__) row(f32, __VA_ARGS__)
#define NMB_BYTES(row, ...) row(s8, __VA_ARGS__) row(u8, __VA_ARGS__)
// The wide types, of which half the bits are taken.
#define NMB_WIDE_SIGNED(row, ...) row(s16, __VA_ARGS__) row(s32, __VA_ARGS__) row(s64, __VA_ARGS__)
#define NMB_WIDE(row, ...)                                                                                   \
    NMB_WIDE_SIGNED(row, __VA_ARGS__) row(u16, __VA_ARGS__) row(u32, __VA_ARGS__) row(u64, __VA_ARGS__)
// What can be multiplied by one lane.
#define NMB_SCALED_INTEGERS(row, ...)                                                                        \
    NMB_MULTIPLIED(row, __VA_ARGS__) row(u16, __VA_ARGS__) row(u32, __VA_ARGS__)
#define NMB_SCALED(row, ...) NMB_SCALED_INTEGERS(row, __VA_ARGS__) row(f32, __VA_ARGS__)

// ---- shapes of parameters: V vector, E element, D short vector, W wide vector, I number, S signed vector

// P pointer to read from, O to write to, 2 3 4 as many vectors.
#define NMB_V(V, D) V a
#define NMB_VV(V, D) V a, V b
#define NMB_VVV(V, D) V a, V b, V c
#define NMB_UVV(V, D) Unsigned<V> a, V b, V c
#define NMB_VI(V, D) V a, int n
#define NMB_VVI(V, D) V a, V b, int n
#define NMB_VS(V, D) V a, Signed<V> b
#define NMB_E(V, D) Element<V> a
#define NMB_EVI(V, D) Element<V> a, V b, int n
#define NMB_VE(V, D) V a, Element<V> b
#define NMB_VVE(V, D) V a, V b, Element<V> c
#define NMB_DI(V, D) D a, int n
#define NMB_VDI(V, D) V a, D b, int n
#define NMB_VVDI(V, D) V a, V b, D c, int n
#define NMB_WV(V, D) Wide<V> a, V b
#define NMB_WVV(V, D) Wide<V> a, V b, V c
#define NMB_WVE(V, D) Wide<V> a, V b, Element<V> c
#define NMB_WVVI(V, D) Wide<V> a, V b, V c, int n
#define NMB_PV(V, D) PairSum<V> a, V b
#define NMB_U(V, D) uint64_t a
#define NMB_P(V, D) const Element<V>* p
#define NMB_PVI(V, D) const Element<V>*p, V a, int n
#define NMB_P2I(V, D) const Element<V>*p, Several<V, 2> a, int n
#define NMB_P3I(V, D) const Element<V>*p, Several<V, 3> a, int n
#define NMB_P4I(V, D) const Element<V>*p, Several<V, 4> a, int n
#define NMB_OV(V, D) Element<V>*p, V a
#define NMB_O2(V, D) Element<V>*p, Several<V, 2> a
#define NMB_O3(V, D) Element<V>*p, Several<V, 3> a
#define NMB_O4(V, D) Element<V>*p, Several<V, 4> a
#define NMB_OVI(V, D) Element<V>*p, V a, int n
#define NMB_O2I(V, D) Element<V>*p, Several<V, 2> a, int n
#define NMB_O3I(V, D) Element<V>*p, Several<V, 3> a, int n
#define NMB_O4I(V, D) Element<V>*p, Several<V, 4> a, int n
#define NMB_2V(V, D) Several<V, 2> a, V b
#define NMB_3V(V, D) Several<V, 3> a, V b
#define NMB_4V(V, D) Several<V, 4> a, V b
#define NMB_V2V(V, D) V a, Several<V, 2> b, V c
#define NMB_V3V(V, D) V a, Several<V, 3> b, V c
#define NMB_V4V(V, D) V a, Several<V, 4> b, V c

#define NMB_DEFINE(name, shape, type, half, ...)                                                             \
    namespace nmb::lanes {                                                                                   \
    template <int = 0>                                                                                       \
    NMB_LANES auto name(NMB_##shape(type, half))                                                             \
    {                                                                                                        \
        using V [[maybe_unused]] = type;                                                                     \
        return __VA_ARGS__;                                                                                  \
    }                                                                                                        \
    }                                                                                                        \
    using nmb::lanes::name;
#define NMB_SHORT(type, name, tail, shape, ...)                                                              \
    NMB_DEFINE(name##tail##_##type, shape, D_##type, D_##type, __VA_ARGS__)
#define NMB_LONG(type, name, tail, shape, ...)                                                               \
    NMB_DEFINE(name##tail##_##type, shape, Q_##type, D_##type, __VA_ARGS__)
#define NMB_BOTH(type, name, tail, shape, ...)                                                               \
    NMB_SHORT(type, name, tail, shape, __VA_ARGS__)                                                          \
    NMB_LONG(type, name##q, tail, shape, __VA_ARGS__)

// ---- arithmetic

NMB_ALL(NMB_BOTH, vadd, , VV, a + b)
NMB_ALL(NMB_BOTH, vsub, , VV, a - b)
NMB_NUMBERS(NMB_BOTH, vmul, , VV, a* b)
NMB_NUMBERS(NMB_BOTH, vmla, , VVV, a + b * c)
NMB_NUMBERS(NMB_BOTH, vmls, , VVV, a - b * c)
NMB_SCALED(NMB_BOTH, vmul, _n, VE, a* splat<V>(b))
NMB_SCALED(NMB_BOTH, vmla, _n, VVE, a + b * splat<V>(c))
NMB_SCALED(NMB_BOTH, vmls, _n, VVE, a - b * splat<V>(c))
NMB_SCALED(NMB_BOTH, vmul, _lane, VDI, a* splat<V>(b[n]))
NMB_SCALED(NMB_BOTH, vmla, _lane, VVDI, a + b * splat<V>(c[n]))
NMB_SCALED(NMB_BOTH, vmls, _lane, VVDI, a - b * splat<V>(c[n]))

NMB_SIGNED(NMB_BOTH, vneg, , V, -a)
NMB_BOTH(f32, vneg, , V, -a)
NMB_SIGNED(NMB_BOTH, vabs, , V, absolute(a))
NMB_BOTH(f32, vabs, , V, absolute(a))
NMB_NUMBERS(NMB_BOTH, vabd, , VV, difference(a, b))
NMB_INTEGERS(NMB_BOTH, vaba, , VVV, a + difference(b, c))
NMB_NUMBERS(NMB_BOTH, vmax, , VV, max(a, b))
NMB_NUMBERS(NMB_BOTH, vmin, , VV, min(a, b))
NMB_INTEGERS(NMB_BOTH, vhadd, , VV, average(a, b))
NMB_INTEGERS(NMB_BOTH, vrhadd, , VV, averageUp(a, b))
NMB_INTEGERS(NMB_BOTH, vhsub, , VV, (a >> 1) - (b >> 1) - (~a & b & 1))

NMB_INTEGERS_64(NMB_BOTH, vqadd, , VV, addSaturated(a, b))
NMB_INTEGERS_64(NMB_BOTH, vqsub, , VV, subtractSaturated(a, b))
NMB_SIGNED(NMB_BOTH, vqneg, , V, subtractSaturated(V{}, a))
NMB_SIGNED(NMB_BOTH, vqabs, , V, max(a, subtractSaturated(V{}, a)))
NMB_MULTIPLIED(NMB_BOTH, vqdmulh, , VV, multiplyHigh(a, b, false))
NMB_MULTIPLIED(NMB_BOTH, vqdmulh, _n, VE, multiplyHigh(a, splat<V>(b), false))
NMB_MULTIPLIED(NMB_BOTH, vqdmulh, _lane, VDI, multiplyHigh(a, splat<V>(b[n]), false))
NMB_MULTIPLIED(NMB_BOTH, vqrdmulh, , VV, multiplyHigh(a, b, true))
NMB_MULTIPLIED(NMB_BOTH, vqrdmulh, _n, VE, multiplyHigh(a, splat<V>(b), true))
NMB_MULTIPLIED(NMB_BOTH, vqrdmulh, _lane, VDI, multiplyHigh(a, splat<V>(b[n]), true))

NMB_BOTH(f32, vrecpe, , V, reciprocal(a))
NMB_BOTH(u32, vrecpe, , V, reciprocal(a))
NMB_BOTH(f32, vrecps, , VV, 2 - stepProduct(a, b))
NMB_BOTH(f32, vrsqrte, , V, reciprocalRoot(a))
NMB_BOTH(u32, vrsqrte, , V, reciprocalRoot(a))
NMB_BOTH(f32, vrsqrts, , VV, (3 - stepProduct(a, b)) / 2)

// ---- neighbouring lanes

NMB_NUMBERS(NMB_SHORT, vpadd, , VV, evens(a, b) + odds(a, b))
NMB_NUMBERS(NMB_SHORT, vpmax, , VV, max(evens(a, b), odds(a, b)))
NMB_NUMBERS(NMB_SHORT, vpmin, , VV, min(evens(a, b), odds(a, b)))
NMB_INTEGERS(NMB_BOTH, vpaddl, , V, addPairs(a))
NMB_INTEGERS(NMB_BOTH, vpadal, , PV, a + addPairs(b))

// ---- wider results

NMB_INTEGERS(NMB_SHORT, vmovl, , V, widen(a))
NMB_INTEGERS(NMB_SHORT, vshll, _n, VI, widen(a) << n)
NMB_INTEGERS(NMB_SHORT, vaddl, , VV, widen(a) + widen(b))
NMB_INTEGERS(NMB_SHORT, vsubl, , VV, widen(a) - widen(b))
NMB_INTEGERS(NMB_SHORT, vaddw, , WV, a + widen(b))
NMB_INTEGERS(NMB_SHORT, vsubw, , WV, a - widen(b))
NMB_INTEGERS(NMB_SHORT, vabdl, , VV, (Wide<V>)widen((Unsigned<V>)difference(a, b)))
NMB_INTEGERS(NMB_SHORT, vabal, , WVV, a + (Wide<V>)widen((Unsigned<V>)difference(b, c)))
NMB_INTEGERS(NMB_SHORT, vmull, , VV, widen(a) * widen(b))
NMB_INTEGERS(NMB_SHORT, vmlal, , WVV, a + widen(b) * widen(c))
NMB_INTEGERS(NMB_SHORT, vmlsl, , WVV, a - widen(b) * widen(c))
NMB_SCALED_INTEGERS(NMB_SHORT, vmull, _n, VE, widen(a) * widen(splat<V>(b)))
NMB_SCALED_INTEGERS(NMB_SHORT, vmlal, _n, WVE, a + widen(b) * widen(splat<V>(c)))
NMB_SCALED_INTEGERS(NMB_SHORT, vmlsl, _n, WVE, a - widen(b) * widen(splat<V>(c)))
NMB_SCALED_INTEGERS(NMB_SHORT, vmull, _lane, VVI, widen(a) * widen(splat<V>(b[n])))
NMB_SCALED_INTEGERS(NMB_SHORT, vmlal, _lane, WVVI, a + widen(b) * widen(splat<V>(c[n])))
NMB_SCALED_INTEGERS(NMB_SHORT, vmlsl, _lane, WVVI, a - widen(b) * widen(splat<V>(c[n])))
NMB_MULTIPLIED(NMB_SHORT, vqdmull, , VV, doubled(a, b))
NMB_MULTIPLIED(NMB_SHORT, vqdmlal, , WVV, addSaturated(a, doubled(b, c)))
NMB_MULTIPLIED(NMB_SHORT, vqdmlsl, , WVV, subtractSaturated(a, doubled(b, c)))
NMB_MULTIPLIED(NMB_SHORT, vqdmull, _n, VE, doubled(a, splat<V>(b)))
NMB_MULTIPLIED(NMB_SHORT, vqdmlal, _n, WVE, addSaturated(a, doubled(b, splat<V>(c))))
NMB_MULTIPLIED(NMB_SHORT, vqdmlsl, _n, WVE, subtractSaturated(a, doubled(b, splat<V>(c))))
NMB_MULTIPLIED(NMB_SHORT, vqdmull, _lane, VVI, doubled(a, splat<V>(b[n])))
NMB_MULTIPLIED(NMB_SHORT, vqdmlal, _lane, WVVI, addSaturated(a, doubled(b, splat<V>(c[n]))))
NMB_MULTIPLIED(NMB_SHORT, vqdmlsl, _lane, WVVI, subtractSaturated(a, doubled(b, splat<V>(c[n]))))

// ---- narrower results; a carry lost to rounding lies above the bits that are kept

NMB_WIDE(NMB_LONG, vmovn, , V, narrow(a))
NMB_WIDE(NMB_LONG, vshrn, _n, VI, narrow(a >> n))
NMB_WIDE(NMB_LONG, vrshrn, _n, VI, narrow((a + splat<V>(1ll << (n - 1))) >> n))
NMB_WIDE(NMB_LONG, vaddhn, , VV, narrow((a + b) >> bits<V> / 2))
NMB_WIDE(NMB_LONG, vsubhn, , VV, narrow((a - b) >> bits<V> / 2))
NMB_WIDE(NMB_LONG, vraddhn, , VV, narrow((a + b + splat<V>(1ll << (bits<V> / 2 - 1))) >> bits<V> / 2))
NMB_WIDE(NMB_LONG, vrsubhn, , VV, narrow((a - b + splat<V>(1ll << (bits<V> / 2 - 1))) >> bits<V> / 2))
NMB_WIDE(NMB_LONG, vqmovn, , V, saturate<Narrow<V>>(a))
NMB_WIDE(NMB_LONG, vqshrn, _n, VI, saturate<Narrow<V>>(a >> n))
NMB_WIDE(NMB_LONG, vqrshrn, _n, VI, saturate<Narrow<V>>(shiftRightRounded(a, n)))
NMB_WIDE_SIGNED(NMB_LONG, vqmovun, , V, saturate<Unsigned<Narrow<V>>>(a))
NMB_WIDE_SIGNED(NMB_LONG, vqshrun, _n, VI, saturate<Unsigned<Narrow<V>>>(a >> n))
NMB_WIDE_SIGNED(NMB_LONG, vqrshrun, _n, VI, saturate<Unsigned<Narrow<V>>>(shiftRightRounded(a, n)))

// ---- shifts

NMB_INTEGERS_64(NMB_BOTH, vshl, _n, VI, a << n)
NMB_INTEGERS_64(NMB_BOTH, vshr, _n, VI, shiftRight(a, n))
NMB_INTEGERS_64(NMB_BOTH, vrshr, _n, VI, shiftRightRounded(a, n))
NMB_INTEGERS_64(NMB_BOTH, vsra, _n, VVI, a + shiftRight(b, n))
NMB_INTEGERS_64(NMB_BOTH, vrsra, _n, VVI, a + shiftRightRounded(b, n))
NMB_INTEGERS_64(NMB_BOTH, vsri, _n, VVI, insertRight(a, b, n))
NMB_INTEGERS_64(NMB_BOTH, vsli, _n, VVI, insertLeft(a, b, n))
NMB_INTEGERS_64(NMB_BOTH, vshl, , VS, shift<false, false>(a, b))
NMB_INTEGERS_64(NMB_BOTH, vrshl, , VS, shift<true, false>(a, b))
NMB_INTEGERS_64(NMB_BOTH, vqshl, , VS, shift<false, true>(a, b))
NMB_INTEGERS_64(NMB_BOTH, vqrshl, , VS, shift<true, true>(a, b))
NMB_INTEGERS_64(NMB_BOTH, vqshl, _n, VI, shiftAll<false, true>(a, n))
NMB_SIGNED(NMB_BOTH, vqshlu, _n, VI, shiftAll<false, true>((Unsigned<V>)max(a, V{}), n))
NMB_BOTH(s64, vqshlu, _n, VI, shiftAll<false, true>((Unsigned<V>)max(a, V{}), n))

// ---- bits

NMB_INTEGERS_64(NMB_BOTH, vand, , VV, a& b)
NMB_INTEGERS_64(NMB_BOTH, vorr, , VV, a | b)
NMB_INTEGERS_64(NMB_BOTH, veor, , VV, a ^ b)
NMB_INTEGERS_64(NMB_BOTH, vbic, , VV, a & ~b)
NMB_INTEGERS_64(NMB_BOTH, vorn, , VV, a | ~b)
NMB_INTEGERS(NMB_BOTH, vmvn, , V, ~a)
NMB_ALL(NMB_BOTH, vbsl, , UVV, select<V>(a, b, c))
NMB_BOTH(u8, vcnt, , V, countOnes(a))
NMB_BOTH(s8, vcnt, , V, countOnes(a))
NMB_INTEGERS(NMB_BOTH, vclz, , V, countLeadingZeros(a))
NMB_INTEGERS(NMB_BOTH, vcls, , V, countLeadingZeros((Signed<V>)a ^ ((Signed<V>)a >> (bits<V> - 1))) - 1)

// ---- comparisons

NMB_NUMBERS(NMB_BOTH, vceq, , VV, (Unsigned<V>)(a == b))
NMB_NUMBERS(NMB_BOTH, vcge, , VV, (Unsigned<V>)(a >= b))
NMB_NUMBERS(NMB_BOTH, vcgt, , VV, (Unsigned<V>)(a > b))
NMB_NUMBERS(NMB_BOTH, vcle, , VV, (Unsigned<V>)(a <= b))
NMB_NUMBERS(NMB_BOTH, vclt, , VV, (Unsigned<V>)(a < b))
NMB_INTEGERS(NMB_BOTH, vtst, , VV, (Unsigned<V>)((a & b) != 0))
NMB_BOTH(f32, vcage, , VV, (Unsigned<V>)(absolute(a) >= absolute(b)))
NMB_BOTH(f32, vcagt, , VV, (Unsigned<V>)(absolute(a) > absolute(b)))
NMB_BOTH(f32, vcale, , VV, (Unsigned<V>)(absolute(a) <= absolute(b)))
NMB_BOTH(f32, vcalt, , VV, (Unsigned<V>)(absolute(a) < absolute(b)))

// ---- conversions

NMB_BOTH(s32, vcvt, _f32, V, toFloat(a))
NMB_BOTH(u32, vcvt, _f32, V, toFloat(a))
NMB_BOTH(f32, vcvt, _s32, V, toInteger<Signed<V>>(a))
NMB_BOTH(f32, vcvt, _u32, V, toInteger<Unsigned<V>>(a))
NMB_BOTH(s32, vcvt, _n_f32, VI, toFloat(a) * splat<Vector<float, count<V>>>(1.f / (1ull << n)))
NMB_BOTH(u32, vcvt, _n_f32, VI, toFloat(a) * splat<Vector<float, count<V>>>(1.f / (1ull << n)))
NMB_BOTH(f32, vcvt, _n_s32, VI, toInteger<Signed<V>>(a* splat<V>(1ull << n)))
NMB_BOTH(f32, vcvt, _n_u32, VI, toInteger<Unsigned<V>>(a* splat<V>(1ull << n)))

#define NMB_REINTERPRET(type, ...)                                                                           \
    NMB_BOTH(type, vreinterpret, _s8, V, (Vector<int8_t, sizeof(V)>)a)                                       \
    NMB_BOTH(type, vreinterpret, _s16, V, (Vector<int16_t, sizeof(V) / 2>)a)                                 \
    NMB_BOTH(type, vreinterpret, _s32, V, (Vector<int32_t, sizeof(V) / 4>)a)                                 \
    NMB_BOTH(type, vreinterpret, _s64, V, (Vector<int64_t, sizeof(V) / 8>)a)                                 \
    NMB_BOTH(type, vreinterpret, _u8, V, (Vector<uint8_t, sizeof(V)>)a)                                      \
    NMB_BOTH(type, vreinterpret, _u16, V, (Vector<uint16_t, sizeof(V) / 2>)a)                                \
    NMB_BOTH(type, vreinterpret, _u32, V, (Vector<uint32_t, sizeof(V) / 4>)a)                                \
    NMB_BOTH(type, vreinterpret, _u64, V, (Vector<uint64_t, sizeof(V) / 8>)a)                                \
    NMB_BOTH(type, vreinterpret, _f32, V, (Vector<float, sizeof(V) / 4>)a)
NMB_ALL(NMB_REINTERPRET, )

// ---- moving lanes

NMB_ALL(NMB_SHORT, vcreate, , U, (V)(Vector<uint64_t, 1>{a}))
NMB_ALL(NMB_BOTH, vdup, _n, E, splat<V>(a))
NMB_ALL(NMB_BOTH, vmov, _n, E, splat<V>(a))
NMB_ALL(NMB_BOTH, vdup, _lane, DI, splat<V>(a[n]))
NMB_ALL(NMB_BOTH, vget, _lane, VI, a[n])
NMB_ALL(NMB_BOTH, vset, _lane, EVI, set(b, a, n))
NMB_ALL(NMB_LONG, vget, _low, V, low(a))
NMB_ALL(NMB_LONG, vget, _high, V, high(a))
NMB_ALL(NMB_SHORT, vcombine, , VV, combine(a, b))
NMB_ALL(NMB_BOTH, vext, , VVI, window(a, b, n))
NMB_NUMBERS(NMB_BOTH, vrev64, , V, reverse<64>(a))
NMB_BYTES(NMB_BOTH, vrev32, , V, reverse<32>(a))
NMB_BOTH(s16, vrev32, , V, reverse<32>(a))
NMB_BOTH(u16, vrev32, , V, reverse<32>(a))
NMB_BYTES(NMB_BOTH, vrev16, , V, reverse<16>(a))
NMB_NUMBERS(NMB_BOTH, vzip, , VV, zip(a, b))
NMB_NUMBERS(NMB_BOTH, vuzp, , VV, Several<V, 2>{evens(a, b), odds(a, b)})
NMB_NUMBERS(NMB_BOTH, vtrn, , VV, transpose(a, b))
NMB_BYTES(NMB_SHORT, vtbl1, , VV, lookUp(Several<V, 1>{a}, b))
NMB_BYTES(NMB_SHORT, vtbl2, , 2V, lookUp(a, b))
NMB_BYTES(NMB_SHORT, vtbl3, , 3V, lookUp(a, b))
NMB_BYTES(NMB_SHORT, vtbl4, , 4V, lookUp(a, b))
NMB_BYTES(NMB_SHORT, vtbx1, , VVV, lookUp(Several<V, 1>{b}, c, a))
NMB_BYTES(NMB_SHORT, vtbx2, , V2V, lookUp(b, c, a))
NMB_BYTES(NMB_SHORT, vtbx3, , V3V, lookUp(b, c, a))
NMB_BYTES(NMB_SHORT, vtbx4, , V4V, lookUp(b, c, a))

// ---- memory

NMB_ALL(NMB_BOTH, vld1, , P, load<V>(p))
NMB_ALL(NMB_BOTH, vld1, _dup, P, splat<V>(*p))
NMB_ALL(NMB_BOTH, vld1, _lane, PVI, set(a, *p, n))
NMB_ALL(NMB_BOTH, vst1, , OV, store(p, a))
NMB_ALL(NMB_BOTH, vst1, _lane, OVI, (void)(*p = a[n]))

#define NMB_INTERLEAVED(type, define, ways)                                                                  \
    define(type, vld##ways, , P, loadInterleaved<ways, V>(p))                                                \
        define(type, vst##ways, , O##ways, storeInterleaved(p, a))
#define NMB_INTERLEAVED_LANE(type, define, ways)                                                             \
    define(type, vld##ways, _lane, P##ways##I, loadLane(p, a, n))                                            \
        define(type, vst##ways, _lane, O##ways##I, storeLane(p, a, n))
#define NMB_INTERLEAVED_COPIES(type, define, ways) define(type, vld##ways, _dup, P, loadCopies<ways, V>(p))
#define NMB_INTERLEAVED_ALL(ways)                                                                            \
    NMB_NUMBERS(NMB_INTERLEAVED, NMB_BOTH, ways)                                                             \
    NMB_INTERLEAVED(s64, NMB_SHORT, ways)                                                                    \
    NMB_INTERLEAVED(u64, NMB_SHORT, ways)                                                                    \
    NMB_BYTES(NMB_INTERLEAVED_LANE, NMB_SHORT, ways)                                                         \
    NMB_SCALED(NMB_INTERLEAVED_LANE, NMB_BOTH, ways)                                                         \
    NMB_NUMBERS(NMB_INTERLEAVED_COPIES, NMB_BOTH, ways)                                                      \
    NMB_INTERLEAVED_COPIES(s64, NMB_SHORT, ways)                                                             \
    NMB_INTERLEAVED_COPIES(u64, NMB_SHORT, ways)                                                             \
    NMB_ALL(NMB_SEVERAL, ways)
#define NMB_SEVERAL(type, ways)                                                                              \
    NMB_DEFINE(vld1_##type##_x##ways, P, D_##type, D_##type, load<Several<V, ways>>(p))                      \
    NMB_DEFINE(vld1q_##type##_x##ways, P, Q_##type, D_##type, load<Several<V, ways>>(p))                     \
    NMB_DEFINE(vst1_##type##_x##ways, O##ways, D_##type, D_##type, store(p, a))                              \
    NMB_DEFINE(vst1q_##type##_x##ways, O##ways, Q_##type, D_##type, store(p, a))

NMB_INTERLEAVED_ALL(2)
NMB_INTERLEAVED_ALL(3)
NMB_INTERLEAVED_ALL(4)
