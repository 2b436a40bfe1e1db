// Every NEON operation against a scalar model. On ARM this proves the models, elsewhere the replacements.
#include "lanex/neon.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <random>

namespace {

using Big = _BitInt(128); // holds every sum and product of two lanes

struct Kind {
    int bytes, lanes;
    bool isSigned, isFloat;
};

template<class V>
constexpr Kind kindOf()
{
    using Element = std::remove_cvref_t<decltype(std::declval<V&>()[0])>;
    return {sizeof(Element), sizeof(V) / sizeof(Element), std::is_signed_v<Element>, std::is_same_v<Element, float>};
}

// Any vector; it converts to the type that an intrinsic takes.
struct Register {
    unsigned char bytes[16] = {};

    Register() = default;
    template<class V>
    Register(V v)
    {
        memcpy(bytes, &v, sizeof v);
    }
    template<class V>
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
    // Of a float's bits, or of a number.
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
    for (int i = 0; i < kind.lanes; i++) {
        const uint64_t bits = uint64_t(random()) << 40 ^ uint64_t(random()) << 20 ^ random();
        const int choice = random() % 12;
        if (kind.isFloat) {
            // No subnormal numbers, which NEON takes for zero, nor operands that lead to them.
            const float special[] = {0.f, -0.f, INFINITY, -INFINITY, NAN, 0x1p31f, -0x1p31f, 0x1p32f, -0.75f};
            const float f = choice < 9 ? special[choice] : std::ldexp(float(int32_t(bits)), int(bits >> 32 & 63) - 50);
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

// What a model makes its lane of; "bits" is the size of the first operand's lanes.
template<class Number>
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
            ADD_FAILURE() << operation.name << " by " << operation.n << ", lane " << i << ": " << x << " instead of "
                          << y;
            return false;
        }
    }
    return true;
}

template<class Expected>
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

template<class Number, class Result>
void compare(const Operation& operation, Result (*model)(const Lane<Number>&))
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

// For operations that only move lanes: which lane of all the operands' comes to lane i.
void compareMoved(const Operation& operation, int (*model)(int i, int count, int n))
{
    onRandomRegisters(operation, [&](const Register* in, int i, Register& wanted) {
        const Kind kind = operation.operands[0];
        const int from = model(i, kind.lanes, operation.n);
        Big value;
        in[from / kind.lanes].get(kind, from % kind.lanes, value);
        wanted.set(kind, i, value);
    });
}

// By the signed low byte of the count, to the left or, rounded if so asked, to the right.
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

Big half(int bits)
{
    return Big(1) << (bits - 1);
}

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

#define SIGNED(row, ...) row(s8, __VA_ARGS__) row(s16, __VA_ARGS__) row(s32, __VA_ARGS__)
#define INTEGERS(row, ...)                                                                                   \
    SIGNED(row, __VA_ARGS__) row(u8, __VA_ARGS__) row(u16, __VA_ARGS__) row(u32, __VA_ARGS__)
#define SIGNED_64(row, ...) SIGNED(row, __VA_ARGS__) row(s64, __VA_ARGS__)
#define INTEGERS_64(row, ...) INTEGERS(row, __VA_ARGS__) row(s64, __VA_ARGS__) row(u64, __VA_ARGS__)
#define NUMBERS(row, ...) INTEGERS(row, __VA_ARGS__) row(f32, __VA_ARGS__)
#define ALL(row, ...) INTEGERS_64(row, __VA_ARGS__) row(f32, __VA_ARGS__)
#define MULTIPLIED(row, ...) row(s16, __VA_ARGS__) row(s32, __VA_ARGS__)
#define WIDE_SIGNED(row, ...) row(s16, __VA_ARGS__) row(s32, __VA_ARGS__) row(s64, __VA_ARGS__)
#define WIDE(row, ...)                                                                                       \
    WIDE_SIGNED(row, __VA_ARGS__) row(u16, __VA_ARGS__) row(u32, __VA_ARGS__) row(u64, __VA_ARGS__)
#define BYTES(row, ...) row(s8, __VA_ARGS__) row(u8, __VA_ARGS__)
#define FLOATS(row, ...) row(f32, __VA_ARGS__)

// Operands: vectors, a wide one first, a signed one last, or a constant n.
#define CALL_V(V, W, S) V(in[0])
#define CALL_VV(V, W, S) V(in[0]), V(in[1])
#define CALL_VVV(V, W, S) V(in[0]), V(in[1]), V(in[2])
#define CALL_WV(V, W, S) W(in[0]), V(in[1])
#define CALL_WVV(V, W, S) W(in[0]), V(in[1]), V(in[2])
#define CALL_VS(V, W, S) V(in[0]), S(in[1])
#define CALL_VN(V, W, S) V(in[0]), n
#define CALL_VVN(V, W, S) V(in[0]), V(in[1]), n
#define FIRST_V(V, W) V
#define FIRST_VV(V, W) V
#define FIRST_VVV(V, W) V
#define FIRST_WV(V, W) W
#define FIRST_WVV(V, W) W
#define FIRST_VS(V, W) V
#define FIRST_VN(V, W) V
#define FIRST_VVN(V, W) V

#define INVOKE(intrinsic, ...) intrinsic(__VA_ARGS__)
#define ROW(intrinsic, shape, V, W, S, count)                                                                \
    {                                                                                                        \
        [[maybe_unused]] constexpr int bits = 8 * kindOf<V>().bytes, n = count;                              \
        const auto run = [](const Register* in) { return INVOKE(intrinsic, CALL_##shape(V, W, S)); };        \
        using Result = decltype(run(nullptr));                                                               \
        compare({#intrinsic,                                                                                 \
                 [](const Register* in) -> Register { return decltype(run){}(in); },                         \
                 kindOf<Result>(),                                                                           \
                 {kindOf<FIRST_##shape(V, W)>(), kindOf<V>(), kindOf<V>()},                                  \
                 count},                                                                                     \
                model);                                                                                      \
    }
#define SHORT(type, name, tail, shape) ROW(name##tail##_##type, shape, D_##type, W_##type, SD_##type, 0)
#define LONG(type, name, tail, shape) ROW(name##tail##_##type, shape, Q_##type, W_##type, SQ_##type, 0)
#define BOTH(type, name, tail, shape)                                                                        \
    SHORT(type, name, tail, shape)                                                                           \
    LONG(type, name##q, tail, shape)
// By constant counts: the smallest, one between and the largest.
#define COUNT(type, count, name, tail, shape)                                                                \
    ROW(name##tail##_##type, shape, D_##type, W_##type, SD_##type, count)                                    \
    ROW(name##q##tail##_##type, shape, Q_##type, W_##type, SQ_##type, count)
#define LEFT(type, ...) COUNT(type, 0, __VA_ARGS__) COUNT(type, 3, __VA_ARGS__) COUNT(type, bits - 1, __VA_ARGS__)
#define RIGHT(type, ...) COUNT(type, 1, __VA_ARGS__) COUNT(type, 3, __VA_ARGS__) COUNT(type, bits, __VA_ARGS__)
#define NARROW(type, name, tail, shape)                                                                      \
    ROW(name##tail##_##type, shape, Q_##type, W_##type, SQ_##type, 1)                                        \
    ROW(name##tail##_##type, shape, Q_##type, W_##type, SQ_##type, 3)                                        \
    ROW(name##tail##_##type, shape, Q_##type, W_##type, SQ_##type, bits / 2)

#define MODEL(Number, Result, ...)                                                                           \
    Result (*const model)(const Lane<Number>&) = [](const Lane<Number>& lane) -> Result {                    \
        const auto [a, b, c, bits, n, clamp] = lane;                                                         \
        return __VA_ARGS__;                                                                                  \
    };
// For each of the types, name, tail and type form the intrinsic's name; the last argument is its value.
#define CHECK(types, row, name, tail, shape, ...)                                                            \
    {                                                                                                        \
        MODEL(Big, Big, __VA_ARGS__)                                                                         \
        types(row, name, tail, shape)                                                                        \
    }
#define CHECK_FLOAT(types, row, name, tail, shape, ...)                                                      \
    {                                                                                                        \
        MODEL(float, double, __VA_ARGS__)                                                                    \
        types(row, name, tail, shape)                                                                        \
    }

TEST(Neon, Arithmetic)
{
    CHECK(INTEGERS_64, BOTH, vadd, , VV, a + b)
    CHECK(INTEGERS_64, BOTH, vsub, , VV, a - b)
    CHECK(INTEGERS, BOTH, vmul, , VV, a* b)
    CHECK(INTEGERS, BOTH, vmla, , VVV, a + b * c)
    CHECK(INTEGERS, BOTH, vmls, , VVV, a - b * c)
    CHECK(SIGNED, BOTH, vneg, , V, -a)
    CHECK(SIGNED, BOTH, vabs, , V, a < 0 ? -a : a)
    CHECK(INTEGERS, BOTH, vabd, , VV, a < b ? b - a : a - b)
    CHECK(INTEGERS, BOTH, vaba, , VVV, a + (b < c ? c - b : b - c))
    CHECK(INTEGERS, BOTH, vmax, , VV, a < b ? b : a)
    CHECK(INTEGERS, BOTH, vmin, , VV, a < b ? a : b)
    CHECK(INTEGERS, BOTH, vhadd, , VV, (a + b) >> 1)
    CHECK(INTEGERS, BOTH, vrhadd, , VV, (a + b + 1) >> 1)
    CHECK(INTEGERS, BOTH, vhsub, , VV, (a - b) >> 1)
    CHECK(INTEGERS_64, BOTH, vqadd, , VV, clamp(a + b))
    CHECK(INTEGERS_64, BOTH, vqsub, , VV, clamp(a - b))
    CHECK(SIGNED, BOTH, vqneg, , V, clamp(-a))
    CHECK(SIGNED, BOTH, vqabs, , V, clamp(a < 0 ? -a : a))
    CHECK(MULTIPLIED, BOTH, vqdmulh, , VV, clamp(2 * a * b >> bits))
    CHECK(MULTIPLIED, BOTH, vqrdmulh, , VV, clamp((2 * a * b + half(bits)) >> bits))
}

TEST(Neon, WiderResults)
{
    CHECK(INTEGERS, SHORT, vmovl, , V, a)
    CHECK(INTEGERS, SHORT, vaddl, , VV, a + b)
    CHECK(INTEGERS, SHORT, vsubl, , VV, a - b)
    CHECK(INTEGERS, SHORT, vaddw, , WV, a + b)
    CHECK(INTEGERS, SHORT, vsubw, , WV, a - b)
    CHECK(INTEGERS, SHORT, vabdl, , VV, a < b ? b - a : a - b)
    CHECK(INTEGERS, SHORT, vabal, , WVV, a + (b < c ? c - b : b - c))
    CHECK(INTEGERS, SHORT, vmull, , VV, a* b)
    CHECK(INTEGERS, SHORT, vmlal, , WVV, a + b * c)
    CHECK(INTEGERS, SHORT, vmlsl, , WVV, a - b * c)
    CHECK(MULTIPLIED, SHORT, vqdmull, , VV, clamp(2 * a * b))
    CHECK(MULTIPLIED, SHORT, vqdmlal, , WVV, clamp(a + clamp(2 * b * c)))
    CHECK(MULTIPLIED, SHORT, vqdmlsl, , WVV, clamp(a - clamp(2 * b * c)))
#define LEFT_LONG(type, name, tail, shape)                                                                   \
    ROW(name##tail##_##type, shape, D_##type, W_##type, SD_##type, 1)                                        \
    ROW(name##tail##_##type, shape, D_##type, W_##type, SD_##type, bits - 1)
    CHECK(INTEGERS, LEFT_LONG, vshll, _n, VN, a << n)
}

TEST(Neon, NarrowerResults)
{
    CHECK(WIDE, LONG, vmovn, , V, a)
    CHECK(WIDE, LONG, vqmovn, , V, clamp(a))
    CHECK(WIDE_SIGNED, LONG, vqmovun, , V, clamp(a))
    CHECK(WIDE, LONG, vaddhn, , VV, (a + b) >> bits / 2)
    CHECK(WIDE, LONG, vsubhn, , VV, (a - b) >> bits / 2)
    CHECK(WIDE, LONG, vraddhn, , VV, (a + b + half(bits / 2)) >> bits / 2)
    CHECK(WIDE, LONG, vrsubhn, , VV, (a - b + half(bits / 2)) >> bits / 2)
    CHECK(WIDE, NARROW, vshrn, _n, VN, a >> n)
    CHECK(WIDE, NARROW, vrshrn, _n, VN, (a + half(n)) >> n)
    CHECK(WIDE, NARROW, vqshrn, _n, VN, clamp(a >> n))
    CHECK(WIDE, NARROW, vqrshrn, _n, VN, clamp((a + half(n)) >> n))
    CHECK(WIDE_SIGNED, NARROW, vqshrun, _n, VN, clamp(a >> n))
    CHECK(WIDE_SIGNED, NARROW, vqrshrun, _n, VN, clamp((a + half(n)) >> n))
}

TEST(Neon, Shifts)
{
    CHECK(INTEGERS_64, LEFT, vshl, _n, VN, a << n)
    CHECK(INTEGERS_64, LEFT, vqshl, _n, VN, clamp(a << n))
    CHECK(SIGNED_64, LEFT, vqshlu, _n, VN, clamp(a << n))
    CHECK(INTEGERS_64, LEFT, vsli, _n, VVN, b << n | (a & ((Big(1) << n) - 1)))
    CHECK(INTEGERS_64, RIGHT, vshr, _n, VN, a >> n)
    CHECK(INTEGERS_64, RIGHT, vrshr, _n, VN, (a + half(n)) >> n)
    CHECK(INTEGERS_64, RIGHT, vsra, _n, VVN, a + (b >> n))
    CHECK(INTEGERS_64, RIGHT, vrsra, _n, VVN, a + ((b + half(n)) >> n))
    CHECK(INTEGERS_64, RIGHT, vsri, _n, VVN, (b & ((Big(1) << bits) - 1)) >> n | (a >> (bits - n) << (bits - n)))
    CHECK(INTEGERS_64, BOTH, vshl, , VS, shift(a, b, false))
    CHECK(INTEGERS_64, BOTH, vrshl, , VS, shift(a, b, true))
    CHECK(INTEGERS_64, BOTH, vqshl, , VS, clamp(shift(a, b, false)))
    CHECK(INTEGERS_64, BOTH, vqrshl, , VS, clamp(shift(a, b, true)))
}

TEST(Neon, BitsAndComparisons)
{
    CHECK(INTEGERS_64, BOTH, vand, , VV, a& b)
    CHECK(INTEGERS_64, BOTH, vorr, , VV, a | b)
    CHECK(INTEGERS_64, BOTH, veor, , VV, a ^ b)
    CHECK(INTEGERS_64, BOTH, vbic, , VV, a & ~b)
    CHECK(INTEGERS_64, BOTH, vorn, , VV, a | ~b)
    CHECK(INTEGERS, BOTH, vmvn, , V, ~a)
    CHECK(INTEGERS, BOTH, vceq, , VV, -Big(a == b))
    CHECK(INTEGERS, BOTH, vcge, , VV, -Big(a >= b))
    CHECK(INTEGERS, BOTH, vcgt, , VV, -Big(a > b))
    CHECK(INTEGERS, BOTH, vcle, , VV, -Big(a <= b))
    CHECK(INTEGERS, BOTH, vclt, , VV, -Big(a < b))
    CHECK(INTEGERS, BOTH, vtst, , VV, -Big((a & b) != 0))
    CHECK(BYTES, BOTH, vcnt, , V, __builtin_popcount(uint8_t(a)))
    CHECK(INTEGERS, BOTH, vclz, , V, __builtin_clzll(uint64_t(a) << (64 - bits) | uint64_t(half(64 - bits))))
}

TEST(Neon, Floats)
{
    CHECK_FLOAT(FLOATS, BOTH, vadd, , VV, a + b)
    CHECK_FLOAT(FLOATS, BOTH, vmul, , VV, a* b)
    CHECK_FLOAT(FLOATS, BOTH, vmla, , VVV, a + b * c)
    CHECK_FLOAT(FLOATS, BOTH, vmls, , VVV, a - b * c)
    CHECK_FLOAT(FLOATS, BOTH, vneg, , V, -a)
    CHECK_FLOAT(FLOATS, BOTH, vabs, , V, std::fabs(a))
    CHECK_FLOAT(FLOATS, BOTH, vabd, , VV, std::fabs(a - b))
    CHECK_FLOAT(FLOATS, BOTH, vmax, , VV, a != a || b != b ? NAN : a > b || (a == b && !std::signbit(a)) ? a : b)
    CHECK_FLOAT(FLOATS, BOTH, vmin, , VV, a != a || b != b ? NAN : a < b || (a == b && std::signbit(a)) ? a : b)
    CHECK_FLOAT(FLOATS, BOTH, vceq, , VV, -double(a == b))
    CHECK_FLOAT(FLOATS, BOTH, vcge, , VV, -double(a >= b))
    CHECK_FLOAT(FLOATS, BOTH, vcgt, , VV, -double(a > b))
    CHECK_FLOAT(FLOATS, BOTH, vcle, , VV, -double(a <= b))
    CHECK_FLOAT(FLOATS, BOTH, vclt, , VV, -double(a < b))
    CHECK_FLOAT(FLOATS, BOTH, vcage, , VV, -double(std::fabs(a) >= std::fabs(b)))
    CHECK_FLOAT(FLOATS, BOTH, vcagt, , VV, -double(std::fabs(a) > std::fabs(b)))
    CHECK_FLOAT(FLOATS, BOTH, vcale, , VV, -double(std::fabs(a) <= std::fabs(b)))
    CHECK_FLOAT(FLOATS, BOTH, vcalt, , VV, -double(std::fabs(a) < std::fabs(b)))
}

// The last argument is the lane that comes to lane i, counted through all operands.
#define CHECK_MOVED(types, row, name, tail, shape, ...)                                                      \
    {                                                                                                        \
        const auto model = [](int i, [[maybe_unused]] int count, [[maybe_unused]] int n) { return __VA_ARGS__; }; \
        types(row, name, tail, shape)                                                                        \
    }

TEST(Neon, MovedLanes)
{
    CHECK_MOVED(ALL, SHORT, vcombine, , VV, i)
    CHECK_MOVED(ALL, LONG, vget, _low, V, i)
    CHECK_MOVED(ALL, LONG, vget, _high, V, i + count / 2)
    CHECK_MOVED(NUMBERS, BOTH, vrev64, , V, i ^ (64 / bits - 1))
}

} // namespace
