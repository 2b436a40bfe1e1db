// Compares the NEON intrinsics with scalar models of them. On ARM that checks the models, elsewhere our own
// replacements of the intrinsics.
#include "core/convert.h"
#include "lanes/lanes.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <random>

namespace {

using Big = _BitInt(128); // holds every sum and product of two lanes

// The element type of a vector, and the number of its lanes.
struct Kind {
    int bytes, lanes;
    bool isSigned, isFloat;
};

template <class V>
using Element = std::remove_cvref_t<decltype(std::declval<V&>()[0])>;

// Returns the element type and the number of lanes of a vector type, or of a structure of several vectors
// such as uint8x16x2_t, whose lanes are counted together.
template <class V>
constexpr Kind kindOf()
{
    if constexpr (requires(V v) { v.val; }) {
        Kind kind = kindOf<std::remove_extent_t<decltype(V::val)>>();
        kind.lanes = sizeof(V) / kind.bytes;
        return kind;
    } else {
        using E = Element<V>;
        return {sizeof(E), sizeof(V) / sizeof(E), std::is_signed_v<E>, std::is_same_v<E, float>};
    }
}

template <class V>
struct Memory {
    V val[64 / sizeof(V)];
};

// Holds a vector, a structure of vectors, or memory to load from. Converts to whatever an intrinsic takes.
struct Register {
    alignas(16) unsigned char bytes[64];

    Register() = default;
    template <class V>
    Register(V v)
    {
        memcpy(bytes, &v, sizeof v);
    }
    template <class V>
    operator V() const
    {
        V v;
        memcpy(&v, bytes, sizeof v);
        return v;
    }

    void set(Kind kind, int lane, Big value) { memcpy(bytes + lane * kind.bytes, &value, kind.bytes); }
    void set(Kind kind, int lane, double value)
    {
        const float f = float(value);
        if (kind.isFloat)
            memcpy(bytes + lane * sizeof f, &f, sizeof f);
        else
            set(kind, lane, Big(int64_t(value)));
    }
    void get(Kind kind, int lane, Big& value) const
    {
        uint64_t u = 0;
        memcpy(&u, bytes + lane * kind.bytes, kind.bytes);
        const int unused = 64 - 8 * kind.bytes;
        value = kind.isSigned ? Big(int64_t(u << unused) >> unused) : Big(u);
    }
    // A float, or an integer converted to one.
    void get(Kind kind, int lane, float& value) const
    {
        Big integer;
        get(kind, lane, integer);
        if (kind.isFloat)
            memcpy(&value, bytes + lane * sizeof value, sizeof value);
        else
            value = float(int64_t(integer));
    }
};

Register randomRegister(Kind kind)
{
    static std::minstd_rand random;
    Register r;
    for (int i = 0; i < int(sizeof r.bytes) / kind.bytes; i++) {
        const uint64_t bits = uint64_t(random()) << 40 ^ uint64_t(random()) << 20 ^ random();
        const int choice = random() % 12;
        if (kind.isFloat) {
            // No subnormal numbers, which NEON replaces by zero, nor operands whose results are subnormal.
            const float special[] = {0.f, -0.f, INFINITY, -INFINITY, NAN, 0x1p31f, -0x1p31f, 0x1p32f, -0.75f};
            const float f =
                choice < 9 ? special[choice] : std::ldexp(float(int32_t(bits)), int(bits >> 32 & 63) - 50);
            r.set(kind, i, double(f));
        } else {
            const uint64_t top = uint64_t(1) << (8 * kind.bytes - 1);
            const uint64_t special[] = {top, top - 1, top + 1, ~uint64_t(0)};
            const uint64_t u = choice < 4 ? special[choice] : choice < 8 ? bits % 31 - 15 : bits;
            r.set(kind, i, Big(u));
        }
    }
    return r;
}

struct Operation {
    const char* name;
    Register (*run)(const Register* in);
    Kind result, operands[3];
    int n;
};

struct Clamp {
    Kind kind;

    Big operator()(Big a) const
    {
        const Big end = Big(1) << (8 * kind.bytes - kind.isSigned);
        return std::clamp<Big>(a, kind.isSigned ? -end : Big(0), end - 1);
    }
};

// The arguments with which a model calculates one lane of a result: this lane of the three operands as a, b
// and c, the number of bits in an element of the first one, and the intrinsic's constant argument n.
template <class Number>
struct Lane {
    Number a, b, c;
    int bits, n;
    Clamp clamp;
};

bool same(const Operation& operation, const Register& is, const Register& wanted)
{
    for (int i = 0; i < operation.result.lanes; i++) {
        float x = 0, y = 0;
        is.get(operation.result, i, x);
        wanted.get(operation.result, i, y);
        const int size = operation.result.bytes, at = i * size;
        if (memcmp(is.bytes + at, wanted.bytes + at, size) && (x == x || y == y)) {
            ADD_FAILURE() << operation.name << " by " << operation.n << ", lane " << i << ": " << x
                          << " instead of " << y;
            return false;
        }
    }
    return true;
}

template <class Expected>
void onRandomRegisters(const Operation& operation, Expected expected)
{
    for (int round = 0; round < 100; round++) {
        Register in[3], wanted;
        for (int k = 0; k < 3; k++)
            in[k] = randomRegister(operation.operands[k]);
        for (int i = 0; i < operation.result.lanes; i++)
            expected(in, i, wanted);
        if (!same(operation, operation.run(in), wanted))
            return;
    }
}

template <class Number, class Result>
[[gnu::noinline]] void compare(const Operation& operation, Result (*model)(const Lane<Number>&))
{
    onRandomRegisters(operation, [&](const Register* in, int i, Register& wanted) {
        const Kind* kinds = operation.operands;
        Lane<Number> lane{{}, {}, {}, 8 * kinds->bytes, operation.n, {operation.result}};
        in[0].get(kinds[0], i, lane.a);
        in[1].get(kinds[1], i, lane.b);
        in[2].get(kinds[2], i, lane.c);
        wanted.set(operation.result, i, model(lane));
    });
}

// The arguments of a model for operations that only move lanes: the lane i of the result, the number of lanes
// and of bits in an element of the first operand, and the intrinsic's constant argument n.
struct Place {
    int i, count, bits, n;
};

// For operations that only move lanes. The model returns the number of the lane that moves to lane i; the
// lanes of the second operand count on from those of the first.
[[gnu::noinline]] void compare(const Operation& operation, int (*model)(const Place&))
{
    onRandomRegisters(operation, [&](const Register* in, int i, Register& wanted) {
        const Kind kind = operation.operands[0];
        const int from = model({i, kind.lanes, 8 * kind.bytes, operation.n});
        Big value;
        in[from / kind.lanes].get(kind, from % kind.lanes, value);
        wanted.set(kind, i, value);
    });
}

// Compares an operation with "other", which calculates all lanes of the result without the tested intrinsic.
[[gnu::noinline]] void compare(const Operation& operation, Register (*other)(const Register* in))
{
    for (int round = 0; round < 100; round++) {
        const Register in[] = {randomRegister(operation.operands[0]), randomRegister(operation.operands[1]),
                               randomRegister(operation.operands[2])};
        if (!same(operation, operation.run(in), other(in)))
            return;
    }
}

// Shifts to the left by the signed low byte of "count", or to the right if that is negative.
Big shift(Big a, Big count, bool round)
{
    const int n = int8_t(count);
    if (n > 63)
        return Big((a > 0) - (a < 0)) << 100;
    if (n >= 0)
        return a << n;
    const int right = std::min(-n, 100);
    return (a + (round ? Big(1) << (right - 1) : Big(0))) >> right;
}

template <class V>
V all(int value)
{
    V v;
    for (int i = 0; i < kindOf<V>().lanes; i++)
        v[i] = value;
    return v;
}

// Unlike that of ARMv7, the vector unit of 64-bit ARM keeps subnormal numbers and the bits of a NaN, and
// rounds a step of Newton's method only once.
#ifdef __aarch64__
constexpr bool is64Bit = true;
#else
constexpr bool is64Bit = false;
#endif

// from - a * b as in the steps of Newton's method (vrecps, vrsqrts), where zero times infinity is zero.
float step(float from, float a, float b)
{
    if ((a == 0 && std::isinf(b)) || (std::isinf(a) && b == 0))
        return from;
    return is64Bit ? std::fma(-a, b, from) : from - a * b;
}

Big half(int bits)
{
    return Big(1) << (bits - 1);
}

// Each row stays on its line.
// clang-format off

#define TYPE(suffix, element, signedElement, half, full, wide)                                               \
    typedef element##x##half##_t D_##suffix;                                                                 \
    typedef element##x##full##_t Q_##suffix;                                                                 \
    typedef signedElement##x##half##_t SD_##suffix;                                                          \
    typedef signedElement##x##full##_t SQ_##suffix;                                                          \
    typedef wide W_##suffix;
TYPE(s8, int8, int8, 8, 16, int16x8_t)
TYPE(s16, int16, int16, 4, 8, int32x4_t)
TYPE(s32, int32, int32, 2, 4, int64x2_t)
TYPE(s64, int64, int64, 1, 2, int64x2_t)
TYPE(u8, uint8, int8, 8, 16, uint16x8_t)
TYPE(u16, uint16, int16, 4, 8, uint32x4_t)
TYPE(u32, uint32, int32, 2, 4, uint64x2_t)
TYPE(u64, uint64, int64, 1, 2, uint64x2_t)
TYPE(f32, float32, int32, 2, 4, float32x4_t)

#define BYTES(row, ...) row(s8, __VA_ARGS__) row(u8, __VA_ARGS__)
#define SIGNED(row, ...) row(s8, __VA_ARGS__) row(s16, __VA_ARGS__) row(s32, __VA_ARGS__)
#define UNSIGNED(row, ...) row(u8, __VA_ARGS__) row(u16, __VA_ARGS__) row(u32, __VA_ARGS__)
#define INTEGERS(row, ...) SIGNED(row, __VA_ARGS__) UNSIGNED(row, __VA_ARGS__)
#define SIGNED_64(row, ...) SIGNED(row, __VA_ARGS__) row(s64, __VA_ARGS__)
#define UNSIGNED_64(row, ...) UNSIGNED(row, __VA_ARGS__) row(u64, __VA_ARGS__)
#define INTEGERS_64(row, ...) SIGNED_64(row, __VA_ARGS__) UNSIGNED_64(row, __VA_ARGS__)
#define NUMBERS(row, ...) INTEGERS(row, __VA_ARGS__) row(f32, __VA_ARGS__)
#define ALL(row, ...) INTEGERS_64(row, __VA_ARGS__) row(f32, __VA_ARGS__)
#define DOUBLED(row, ...) row(s16, __VA_ARGS__) row(s32, __VA_ARGS__)
#define SCALED_INTEGERS(row, ...) DOUBLED(row, __VA_ARGS__) row(u16, __VA_ARGS__) row(u32, __VA_ARGS__)
#define SCALED(row, ...) SCALED_INTEGERS(row, __VA_ARGS__) row(f32, __VA_ARGS__)
#define WIDE_SIGNED(row, ...) DOUBLED(row, __VA_ARGS__) row(s64, __VA_ARGS__)
#define WIDE(row, ...) SCALED_INTEGERS(row, __VA_ARGS__) row(s64, __VA_ARGS__) row(u64, __VA_ARGS__)
#define S32(row, ...) row(s32, __VA_ARGS__)
#define U32(row, ...) row(u32, __VA_ARGS__)
#define F32(row, ...) row(f32, __VA_ARGS__)

// Names for an intrinsic's arguments in the rows below: the random registers in[0] to in[2], converted to the
// type that it takes. n is its constant argument.
#define A V(in[0])
#define B V(in[1])
#define C V(in[2])
#define WIDE_A W(in[0])
#define SIGNED_B S(in[1])
#define LANES_C D(in[2])
#define POINTER (const Element<V>*)in[0].bytes

// Compares an operation with "model", which CHECK_AS or SAME defines. The operation is the last argument, an
// expression of the registers in[0] to in[2]. They hold random lanes of the types First, V and V; Result is
// the type of the result, and "count" the constant argument n.
#define COMPARE(text, Result, First, V, count, ...)                                                          \
    {                                                                                                        \
        [[maybe_unused]] constexpr int bits = 8 * kindOf<V>().bytes, n = count;                              \
        const auto run = [](const Register* in) { return __VA_ARGS__; };                                     \
        static constexpr Operation operation{                                                                \
            text,                                                                                            \
            [](const Register* in) -> Register { return decltype(run){}(in); },                              \
            kindOf<Result>(),                                                                                \
            {kindOf<First>(), kindOf<V>(), kindOf<V>()},                                                     \
            count};                                                                                          \
        compare(operation, model);                                                                           \
    }
#define ROW(type, Vector, SignedVector, First, count, intrinsic, arguments)                                  \
    {                                                                                                        \
        using V [[maybe_unused]] = Vector;                                                                   \
        using W [[maybe_unused]] = W_##type;                                                                 \
        using S [[maybe_unused]] = SignedVector;                                                             \
        COMPARE(#intrinsic, decltype(run(nullptr)), First, V, count, intrinsic arguments)                    \
    }

// Operations on vectors of 8 bytes (SHORT), of 16 bytes (LONG, with "q" in the intrinsic's name) or on both.
// Those in _BY have a constant argument, "count".
#define SHORT_BY(type, count, name, tail, arguments)                                                         \
    ROW(type, D_##type, SD_##type, V, count, name##tail##_##type, arguments)
#define LONG_BY(type, count, name, tail, arguments)                                                          \
    ROW(type, Q_##type, SQ_##type, V, count, name##tail##_##type, arguments)
#define BOTH_BY(type, count, name, ...)                                                                      \
    SHORT_BY(type, count, name, __VA_ARGS__) LONG_BY(type, count, name##q, __VA_ARGS__)
#define SHORT(type, ...) SHORT_BY(type, 0, __VA_ARGS__)
#define LONG(type, ...) LONG_BY(type, 0, __VA_ARGS__)
#define BOTH(type, ...) BOTH_BY(type, 0, __VA_ARGS__)
// Operations whose first operand has wider lanes (ONTO), or is memory (LOAD).
#define ONTO(type, name, tail, arguments) ROW(type, D_##type, void, W, 0, name##tail##_##type, arguments)
#define LOAD_BY(type, count, longCount, name, tail, arguments)                                               \
    ROW(type, D_##type, void, Memory<V>, count, name##tail##_##type, arguments)                              \
    ROW(type, Q_##type, void, Memory<V>, longCount, name##q##tail##_##type, arguments)
#define LOAD(type, ...) LOAD_BY(type, 0, 0, __VA_ARGS__)
#define LOAD_LAST(type, ...) LOAD_BY(type, 64 / bits - 1, 128 / bits - 1, __VA_ARGS__)
// Shifts by the smallest possible count, by one between, and by the largest.
#define LEFT(type, ...)                                                                                      \
    BOTH_BY(type, 0, __VA_ARGS__) BOTH_BY(type, 3, __VA_ARGS__) BOTH_BY(type, bits - 1, __VA_ARGS__)
#define LEFT_LONG(type, ...) SHORT_BY(type, 1, __VA_ARGS__) SHORT_BY(type, bits - 1, __VA_ARGS__)
#define RIGHT(type, ...)                                                                                     \
    BOTH_BY(type, 1, __VA_ARGS__) BOTH_BY(type, 3, __VA_ARGS__) BOTH_BY(type, bits, __VA_ARGS__)
#define NARROW(type, ...)                                                                                    \
    LONG_BY(type, 1, __VA_ARGS__) LONG_BY(type, 3, __VA_ARGS__) LONG_BY(type, bits / 2, __VA_ARGS__)
#define LANE(type, name, ...)                                                                                \
    BOTH_BY(type, 0, name, __VA_ARGS__)                                                                      \
    SHORT_BY(type, 64 / bits - 1, name, __VA_ARGS__) LONG_BY(type, 128 / bits - 1, name##q, __VA_ARGS__)

// Checks an intrinsic for each of the types. Its name is put together from name, tail and type: vld1, _lane
// and u8 give vld1_lane_u8. "row" chooses the vectors' sizes: SHORT, LONG, BOTH and so on. The last argument
// is the model: a Result for one lane, calculated from the members of a Lane under the given names.
#define CHECK_AS(Result, Lane, names, types, row, name, tail, arguments, ...)                                \
    {                                                                                                        \
        Result (*const model)(const Lane&) = [](const Lane& lane) -> Result {                                \
            [[maybe_unused]] const auto names = lane;                                                        \
            return __VA_ARGS__;                                                                              \
        };                                                                                                   \
        types(row, name, tail, arguments)                                                                    \
    }
#define LANE_NAMES [ a, b, c, bits, n, clamp ]
#define CHECK(...) CHECK_AS(Big, Lane<Big>, LANE_NAMES, __VA_ARGS__)
#define CHECK_FLOAT(...) CHECK_AS(double, Lane<float>, LANE_NAMES, __VA_ARGS__)
// For operations that only move lanes. The last argument is the number of the lane that moves to lane i; the
// lanes of the second operand count on from those of the first.
#define PLACE_NAMES [ i, count, bits, n ]
#define CHECK_MOVED(...) CHECK_AS(int, Place, PLACE_NAMES, __VA_ARGS__)

TEST(Neon, Arithmetic)
{
    CHECK(INTEGERS_64, BOTH, vadd, , (A, B), a + b)
    CHECK(INTEGERS_64, BOTH, vsub, , (A, B), a - b)
    CHECK(INTEGERS, BOTH, vmul, , (A, B), a * b)
    CHECK(INTEGERS, BOTH, vmla, , (A, B, C), a + b * c)
    CHECK(INTEGERS, BOTH, vmls, , (A, B, C), a - b * c)
    CHECK(SIGNED, BOTH, vneg, , (A), -a)
    CHECK(SIGNED, BOTH, vabs, , (A), a < 0 ? -a : a)
    CHECK(INTEGERS, BOTH, vabd, , (A, B), a < b ? b - a : a - b)
    CHECK(INTEGERS, BOTH, vaba, , (A, B, C), a + (b < c ? c - b : b - c))
    CHECK(INTEGERS, BOTH, vmax, , (A, B), a < b ? b : a)
    CHECK(INTEGERS, BOTH, vmin, , (A, B), a < b ? a : b)
    CHECK(INTEGERS, BOTH, vhadd, , (A, B), (a + b) >> 1)
    CHECK(INTEGERS, BOTH, vrhadd, , (A, B), (a + b + 1) >> 1)
    CHECK(INTEGERS, BOTH, vhsub, , (A, B), (a - b) >> 1)
    CHECK(INTEGERS_64, BOTH, vqadd, , (A, B), clamp(a + b))
    CHECK(INTEGERS_64, BOTH, vqsub, , (A, B), clamp(a - b))
    CHECK(SIGNED, BOTH, vqneg, , (A), clamp(-a))
    CHECK(SIGNED, BOTH, vqabs, , (A), clamp(a < 0 ? -a : a))
    CHECK(DOUBLED, BOTH, vqdmulh, , (A, B), clamp(2 * a * b >> bits))
    CHECK(DOUBLED, BOTH, vqrdmulh, , (A, B), clamp((2 * a * b + half(bits)) >> bits))
}

TEST(Neon, WiderResults)
{
    CHECK(INTEGERS, SHORT, vmovl, , (A), a)
    CHECK(INTEGERS, SHORT, vaddl, , (A, B), a + b)
    CHECK(INTEGERS, SHORT, vsubl, , (A, B), a - b)
    CHECK(INTEGERS, ONTO, vaddw, , (WIDE_A, B), a + b)
    CHECK(INTEGERS, ONTO, vsubw, , (WIDE_A, B), a - b)
    CHECK(INTEGERS, SHORT, vabdl, , (A, B), a < b ? b - a : a - b)
    CHECK(INTEGERS, ONTO, vabal, , (WIDE_A, B, C), a + (b < c ? c - b : b - c))
    CHECK(INTEGERS, SHORT, vmull, , (A, B), a * b)
    CHECK(INTEGERS, ONTO, vmlal, , (WIDE_A, B, C), a + b * c)
    CHECK(INTEGERS, ONTO, vmlsl, , (WIDE_A, B, C), a - b * c)
    CHECK(DOUBLED, SHORT, vqdmull, , (A, B), clamp(2 * a * b))
    CHECK(DOUBLED, ONTO, vqdmlal, , (WIDE_A, B, C), clamp(a + clamp(2 * b * c)))
    CHECK(DOUBLED, ONTO, vqdmlsl, , (WIDE_A, B, C), clamp(a - clamp(2 * b * c)))
    CHECK(INTEGERS, LEFT_LONG, vshll, _n, (A, n), a << n)
}

TEST(Neon, NarrowerResults)
{
    CHECK(WIDE, LONG, vmovn, , (A), a)
    CHECK(WIDE, LONG, vqmovn, , (A), clamp(a))
    CHECK(WIDE_SIGNED, LONG, vqmovun, , (A), clamp(a))
    CHECK(WIDE, LONG, vaddhn, , (A, B), (a + b) >> bits / 2)
    CHECK(WIDE, LONG, vsubhn, , (A, B), (a - b) >> bits / 2)
    CHECK(WIDE, LONG, vraddhn, , (A, B), (a + b + half(bits / 2)) >> bits / 2)
    CHECK(WIDE, LONG, vrsubhn, , (A, B), (a - b + half(bits / 2)) >> bits / 2)
    CHECK(WIDE, NARROW, vshrn, _n, (A, n), a >> n)
    CHECK(WIDE, NARROW, vrshrn, _n, (A, n), (a + half(n)) >> n)
    CHECK(WIDE, NARROW, vqshrn, _n, (A, n), clamp(a >> n))
    CHECK(WIDE, NARROW, vqrshrn, _n, (A, n), clamp((a + half(n)) >> n))
    CHECK(WIDE_SIGNED, NARROW, vqshrun, _n, (A, n), clamp(a >> n))
    CHECK(WIDE_SIGNED, NARROW, vqrshrun, _n, (A, n), clamp((a + half(n)) >> n))
}

TEST(Neon, Shifts)
{
    CHECK(INTEGERS_64, LEFT, vshl, _n, (A, n), a << n)
    CHECK(INTEGERS_64, LEFT, vqshl, _n, (A, n), clamp(a << n))
    CHECK(SIGNED_64, LEFT, vqshlu, _n, (A, n), clamp(a << n))
    CHECK(INTEGERS_64, LEFT, vsli, _n, (A, B, n), b << n | (a & ((Big(1) << n) - 1)))
    CHECK(INTEGERS_64, RIGHT, vshr, _n, (A, n), a >> n)
    CHECK(INTEGERS_64, RIGHT, vrshr, _n, (A, n), (a + half(n)) >> n)
    CHECK(INTEGERS_64, RIGHT, vsra, _n, (A, B, n), a + (b >> n))
    CHECK(INTEGERS_64, RIGHT, vrsra, _n, (A, B, n), a + ((b + half(n)) >> n))
    CHECK(INTEGERS_64, RIGHT, vsri, _n, (A, B, n), (b & ((Big(1) << bits) - 1)) >> n | (a >> (bits - n) << (bits - n)))
    CHECK(INTEGERS_64, BOTH, vshl, , (A, SIGNED_B), shift(a, b, false))
    CHECK(INTEGERS_64, BOTH, vrshl, , (A, SIGNED_B), shift(a, b, true))
    CHECK(INTEGERS_64, BOTH, vqshl, , (A, SIGNED_B), clamp(shift(a, b, false)))
    CHECK(INTEGERS_64, BOTH, vqrshl, , (A, SIGNED_B), clamp(shift(a, b, true)))
    // Here all lanes are shifted by the same count.
    CHECK(INTEGERS_64, LEFT, vqshl, , (A, all<S>(n)), clamp(a << n))
    CHECK(INTEGERS_64, RIGHT, vrshl, , (A, all<S>(-n)), (a + half(n)) >> n)
}

TEST(Neon, BitsAndComparisons)
{
    CHECK(INTEGERS_64, BOTH, vand, , (A, B), a & b)
    CHECK(INTEGERS_64, BOTH, vorr, , (A, B), a | b)
    CHECK(INTEGERS_64, BOTH, veor, , (A, B), a ^ b)
    CHECK(INTEGERS_64, BOTH, vbic, , (A, B), a & ~b)
    CHECK(INTEGERS_64, BOTH, vorn, , (A, B), a | ~b)
    CHECK(INTEGERS, BOTH, vmvn, , (A), ~a)
    CHECK(UNSIGNED_64, BOTH, vbsl, , (A, B, C), (a & b) | (~a & c))
    CHECK(INTEGERS, BOTH, vceq, , (A, B), -Big(a == b))
    CHECK(INTEGERS, BOTH, vcge, , (A, B), -Big(a >= b))
    CHECK(INTEGERS, BOTH, vcgt, , (A, B), -Big(a > b))
    CHECK(INTEGERS, BOTH, vcle, , (A, B), -Big(a <= b))
    CHECK(INTEGERS, BOTH, vclt, , (A, B), -Big(a < b))
    CHECK(INTEGERS, BOTH, vtst, , (A, B), -Big((a & b) != 0))
    CHECK(BYTES, BOTH, vcnt, , (A), __builtin_popcount(uint8_t(a)))
    CHECK(INTEGERS, BOTH, vclz, , (A), __builtin_clzll(uint64_t(a) << (64 - bits) | uint64_t(half(64 - bits))))
    CHECK(SIGNED, BOTH, vcls, , (A), __builtin_clzll(uint64_t(a < 0 ? ~a : a) << 1 | 1) - 64 + bits)
}

TEST(Neon, Floats)
{
    CHECK_FLOAT(F32, BOTH, vadd, , (A, B), a + b)
    CHECK_FLOAT(F32, BOTH, vsub, , (A, B), a - b)
    CHECK_FLOAT(F32, BOTH, vmul, , (A, B), a * b)
    CHECK_FLOAT(F32, BOTH, vmla, , (A, B, C), a + b * c)
    CHECK_FLOAT(F32, BOTH, vmls, , (A, B, C), a - b * c)
    CHECK_FLOAT(F32, BOTH, vneg, , (A), -a)
    CHECK_FLOAT(F32, BOTH, vabs, , (A), std::fabs(a))
    CHECK_FLOAT(F32, BOTH, vabd, , (A, B), std::fabs(a - b))
    CHECK_FLOAT(F32, BOTH, vmax, , (A, B), a != a || b != b ? NAN : a > b || (a == b && !std::signbit(a)) ? a : b)
    CHECK_FLOAT(F32, BOTH, vmin, , (A, B), a != a || b != b ? NAN : a < b || (a == b && std::signbit(a)) ? a : b)
    CHECK_FLOAT(F32, BOTH, vceq, , (A, B), -double(a == b))
    CHECK_FLOAT(F32, BOTH, vcge, , (A, B), -double(a >= b))
    CHECK_FLOAT(F32, BOTH, vcgt, , (A, B), -double(a > b))
    CHECK_FLOAT(F32, BOTH, vcle, , (A, B), -double(a <= b))
    CHECK_FLOAT(F32, BOTH, vclt, , (A, B), -double(a < b))
    CHECK_FLOAT(F32, BOTH, vcage, , (A, B), -double(std::fabs(a) >= std::fabs(b)))
    CHECK_FLOAT(F32, BOTH, vcagt, , (A, B), -double(std::fabs(a) > std::fabs(b)))
    CHECK_FLOAT(F32, BOTH, vcale, , (A, B), -double(std::fabs(a) <= std::fabs(b)))
    CHECK_FLOAT(F32, BOTH, vcalt, , (A, B), -double(std::fabs(a) < std::fabs(b)))
    CHECK_FLOAT(F32, BOTH, vrecps, , (A, B), step(2, a, b))
    CHECK_FLOAT(F32, BOTH, vrsqrts, , (A, B), step(3, a, b) / 2)
}

TEST(Neon, Conversions)
{
    CHECK_FLOAT(S32, BOTH, vcvt, _f32, (A), a)
    CHECK_FLOAT(U32, BOTH, vcvt, _f32, (A), a)
    CHECK_FLOAT(S32, RIGHT, vcvt, _n_f32, (A, n), std::ldexp(a, -n))
    CHECK_FLOAT(U32, RIGHT, vcvt, _n_f32, (A, n), std::ldexp(a, -n))
    CHECK_FLOAT(F32, BOTH, vcvt, _s32, (A), nmb::toInteger<int32_t>(a))
    CHECK_FLOAT(F32, BOTH, vcvt, _u32, (A), nmb::toInteger<uint32_t>(a))
    CHECK_FLOAT(F32, RIGHT, vcvt, _n_s32, (A, n), nmb::toInteger<int32_t>(std::ldexp(a, n)))
    CHECK_FLOAT(F32, RIGHT, vcvt, _n_u32, (A, n), nmb::toInteger<uint32_t>(std::ldexp(a, n)))
}

TEST(Neon, MovedLanes)
{
    CHECK_MOVED(ALL, SHORT, vcombine, , (A, B), i)
    CHECK_MOVED(ALL, LONG, vget, _low, (A), i)
    CHECK_MOVED(ALL, LONG, vget, _high, (A), i + count / 2)
    CHECK_MOVED(ALL, BOTH, vdup, _n, (A[0]), 0)
    CHECK_MOVED(ALL, BOTH, vmov, _n, (A[0]), 0)
    CHECK_MOVED(ALL, LANE, vset, _lane, (A[0], B, n), i == n ? 0 : count + i)
    CHECK_MOVED(ALL, LANE, vext, , (A, B, n), i + n)
    CHECK_MOVED(NUMBERS, BOTH, vrev64, , (A), i ^ (64 / bits - 1))
    CHECK_MOVED(BYTES, BOTH, vrev32, , (A), i ^ 3)
    CHECK_MOVED(BYTES, BOTH, vrev16, , (A), i ^ 1)
    CHECK_MOVED(NUMBERS, BOTH, vzip, , (A, B), i / 2 + i % 2 * count)
    CHECK_MOVED(NUMBERS, BOTH, vuzp, , (A, B), i * 2 % (2 * count) + i / count)
    CHECK_MOVED(NUMBERS, BOTH, vtrn, , (A, B), i % count / 2 * 2 + i / count + i % 2 * count)
}

TEST(Neon, Memory)
{
    CHECK_MOVED(ALL, LOAD, vld1, , (POINTER), i)
    CHECK_MOVED(ALL, LOAD, vld1, _dup, (POINTER), 0)
    CHECK_MOVED(ALL, LOAD_LAST, vld1, _lane, (POINTER, B, n), i == n ? 0 : count + i)

// Stores in[0] into memory that holds in[1], so that the result also shows what isn't written. The constant
// argument n is the number of the last lane in a vector of "size" bits.
#define STORE_OVER(Vector, size, intrinsic, arguments)                                                       \
    {                                                                                                        \
        using V = Vector;                                                                                    \
        COMPARE(#intrinsic, Memory<V>, Memory<V>, V, size / bits - 1, [&] {                                  \
            Register out = in[1];                                                                            \
            Element<V>* const to = (Element<V>*)out.bytes;                                                   \
            intrinsic arguments;                                                                             \
            return out;                                                                                      \
        }())                                                                                                 \
    }
#define STORE(type, name, tail, arguments)                                                                   \
    STORE_OVER(D_##type, 64, name##tail##_##type, arguments)                                                 \
    STORE_OVER(Q_##type, 128, name##q##tail##_##type, arguments)
    CHECK_MOVED(ALL, STORE, vst1, , (to, in[0]), i <= n ? i : count + i)
    CHECK_MOVED(ALL, STORE, vst1, _lane, (to, in[0], n), i == 0 ? n : count + i)

#define SEVERAL(ways)                                                                                        \
    CHECK_MOVED(NUMBERS, LOAD_LAST, vld##ways, , (POINTER), i % (n + 1) * ways + i / (n + 1))                \
    CHECK_MOVED(NUMBERS, LOAD_LAST, vld##ways, _dup, (POINTER), i / (n + 1))                                 \
    CHECK_MOVED(SCALED, LOAD_LAST, vld##ways, _lane, (POINTER, in[1], n),                                    \
                i % (n + 1) == n ? i / (n + 1) : count + i)                                                  \
    CHECK_MOVED(NUMBERS, STORE, vst##ways, , (to, in[0]),                                                    \
                i < ways * (n + 1) ? i % ways * (n + 1) + i / ways : count + i)                              \
    CHECK_MOVED(SCALED, STORE, vst##ways, _lane, (to, in[0], n), i < ways ? i * (n + 1) + n : count + i)
    SEVERAL(2)
    SEVERAL(3)
    SEVERAL(4)
}

// Compares intrinsics with combinations of others that give the same result.
TEST(Neon, CombinedForms)
{
#define SAME(Vector, type, one, other)                                                                       \
    {                                                                                                        \
        using V [[maybe_unused]] = Vector;                                                                   \
        using D [[maybe_unused]] = D_##type;                                                                 \
        using W [[maybe_unused]] = W_##type;                                                                 \
        Register (*const model)(const Register*) = [](const Register* in) -> Register { return other; };     \
        COMPARE(#one, decltype(run(nullptr)), V, V, 0, one)                                                  \
    }
// Intrinsics whose last operand is one value or one lane, compared with those on whole vectors.
#define ONE(type, q, V, name, ...)                                                                           \
    SAME(V, type, name##q##_n_##type(__VA_ARGS__, LANES_C[1]),                                               \
         name##q##_##type(__VA_ARGS__, vdup##q##_n_##type(LANES_C[1])))                                      \
    SAME(V, type, name##q##_lane_##type(__VA_ARGS__, LANES_C, 1),                                            \
         name##q##_##type(__VA_ARGS__, vdup##q##_lane_##type(LANES_C, 1)))
#define ONE_SHORT(type, ...) ONE(type, , D_##type, __VA_ARGS__)
#define ONE_BOTH(type, ...) ONE_SHORT(type, __VA_ARGS__) ONE(type, q, Q_##type, __VA_ARGS__)
    SCALED(ONE_BOTH, vmul, A)
    SCALED(ONE_BOTH, vmla, A, B)
    SCALED(ONE_BOTH, vmls, A, B)
    SCALED_INTEGERS(ONE_SHORT, vmull, A)
    SCALED_INTEGERS(ONE_SHORT, vmlal, WIDE_A, B)
    SCALED_INTEGERS(ONE_SHORT, vmlsl, WIDE_A, B)
    DOUBLED(ONE_BOTH, vqdmulh, A)
    DOUBLED(ONE_BOTH, vqrdmulh, A)
    DOUBLED(ONE_SHORT, vqdmull, A)
    DOUBLED(ONE_SHORT, vqdmlal, WIDE_A, B)
    DOUBLED(ONE_SHORT, vqdmlsl, WIDE_A, B)

#define PAIRS(type, name, operation)                                                                         \
    SAME(D_##type, type, name##_##type(A, B),                                                                \
         operation##_##type(vuzp_##type(A, B).val[0], vuzp_##type(A, B).val[1]))
    NUMBERS(PAIRS, vpadd, vadd)
    NUMBERS(PAIRS, vpmax, vmax)
    NUMBERS(PAIRS, vpmin, vmin)

#define LONG_PAIRS(type, wide)                                                                               \
    SAME(D_##type, type, vpaddl_##type(A),                                                                   \
         vget_low_##wide(vaddl_##type(vuzp_##type(A, A).val[0], vuzp_##type(A, A).val[1])))                  \
    SAME(Q_##type, type, vpaddlq_##type(A),                                                                  \
         vcombine_##wide(vpaddl_##type(vget_low_##type(A)), vpaddl_##type(vget_high_##type(A))))             \
    SAME(Q_##type, type, vpadalq_##type(WIDE_A, B), vaddq_##wide(WIDE_A, vpaddlq_##type(B)))
    LONG_PAIRS(s8, s16)
    LONG_PAIRS(s16, s32)
    LONG_PAIRS(s32, s64)
    LONG_PAIRS(u8, u16)
    LONG_PAIRS(u16, u32)
    LONG_PAIRS(u32, u64)
}

// clang-format on

TEST(Neon, Tables)
{
    const auto check = [](const char* name, Register (*run)(const Register*), int size, bool keep) {
        const Kind kind = kindOf<uint8x8_t>();
        onRandomRegisters({name, run, kind, {kind, kind, kind}, 0},
                          [&](const Register* in, int i, Register& wanted) {
                              const int at = in[1].bytes[i];
                              wanted.bytes[i] = at < size ? in[0].bytes[at] : keep ? in[2].bytes[i] : 0;
                          });
    };
#define TABLE(n)                                                                                             \
    check(                                                                                                   \
        "vtbl" #n, [](const Register* in) -> Register { return vtbl##n##_u8(in[0], in[1]); }, 8 * n, false); \
    check(                                                                                                   \
        "vtbx" #n, [](const Register* in) -> Register { return vtbx##n##_u8(in[2], in[0], in[1]); }, 8 * n,  \
        true);
    TABLE(1)
    TABLE(2)
    TABLE(3)
    TABLE(4)
}

// ARM's formulas for the estimates: from the leading 9 bits of the operand to the leading 9 bits of the
// result.
uint32_t reciprocalEstimate(uint32_t a)
{
    return ((1 << 19) / (2 * a + 1) + 1) / 2;
}

uint32_t rootEstimate(uint32_t a)
{
    a = a < 256 ? 2 * a + 1 : 2 * (a | 1);
    uint32_t b = 512;
    while (a * (b + 1) * (b + 1) < 1 << 28)
        b++;
    return (b + 1) / 2;
}

TEST(Neon, Estimates)
{
    for (uint32_t leading = 0; leading < 512; leading++) {
        const uint32_t u = leading << 23 | 0x5a5a5a;
        EXPECT_EQ(vget_lane_u32(vrecpe_u32(vdup_n_u32(u)), 1),
                  leading < 256 ? ~0u : reciprocalEstimate(leading) << 23);
        EXPECT_EQ(vgetq_lane_u32(vrsqrteq_u32(vdupq_n_u32(u)), 3),
                  leading < 128 ? ~0u : rootEstimate(leading) << 23);
    }

    constexpr uint32_t infinity = 0x7f800000, notNumber = 0x7fc00000;
    const uint32_t first = is64Bit ? 1 << 23 : 0, end = is64Bit ? 253 << 23 : infinity;
    for (uint32_t u = first; u < end; u += 1 << 15) {
        const uint32_t exponent = u >> 23, leading = 256 | (u >> 15 & 255);
        uint32_t reciprocal = infinity, root = infinity;
        if (exponent > 0) {
            reciprocal =
                exponent > 252 ? 0 : (253 - exponent) << 23 | (reciprocalEstimate(leading) & 255) << 15;
            root = (380 - exponent) / 2 << 23 | (rootEstimate(exponent & 1 ? leading / 2 : leading) & 255)
                                                    << 15;
        }
        const float32x4_t both = vreinterpretq_f32_u32(uint32x4_t{u, u | 1 << 31, u | 0x7fff, u});
        const uint32x4_t r = vreinterpretq_u32_f32(vrecpeq_f32(both)),
                         s = vreinterpretq_u32_f32(vrsqrteq_f32(both));
        const uint32_t is[] = {r[0], r[1], r[2], s[0], s[1], s[2]};
        const uint32_t wanted[] = {
            reciprocal, reciprocal | 1u << 31, reciprocal, root, exponent ? notNumber : root | 1u << 31,
            root};
        ASSERT_TRUE(std::equal(is, is + 6, wanted)) << std::hex << u;
    }

    const uint32x4_t special{infinity, infinity | 1u << 31, 0x7f800001, 0xffffffff};
    const uint32x4_t r = vreinterpretq_u32_f32(vrecpeq_f32(vreinterpretq_f32_u32(special)));
    const uint32x4_t s = vreinterpretq_u32_f32(vrsqrteq_f32(vreinterpretq_f32_u32(special)));
    const uint32_t kept = is64Bit ? ~0u : 0; // of the bits that tell one NaN from another
    const uint32_t nan2 = notNumber | (special[2] & kept), nan3 = notNumber | (special[3] & kept);
    EXPECT_TRUE(r[0] == 0 && r[1] == 1u << 31 && r[2] == nan2 && r[3] == nan3);
    EXPECT_TRUE(s[0] == 0 && s[1] == notNumber && s[2] == nan2 && s[3] == nan3);
}

TEST(Lanes, AddUpAndWrap)
{
    const uint32_t top = 1u << 31;
    EXPECT_EQ(nmb::total(uint32x4_t{top, 1, top, 3}), 4u);
    EXPECT_EQ(nmb::total(int32x4_t{INT32_MAX, 1, -5, 2}), INT32_MAX - 2);
    EXPECT_EQ(nmb::total(uint16x8_t{65535, 65535, 1, 2, 3, 4, 5, 6}), 131091u);
    EXPECT_EQ(nmb::total(uint64x2_t{uint64_t(top) << 32, 7}), (uint64_t(top) << 32) + 7);
    EXPECT_EQ(nmb::total(int64x2_t{-8, 3}), -5);
    EXPECT_EQ(nmb::total(float32x4_t{1e8f, 1, -1e8f, 0.5f}), 0.f);
}

} // namespace
