// Every NEON operation against a scalar model. On ARM this proves the models, elsewhere the replacements.
#include "lanex/neon.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <random>

namespace {

using Big = _BitInt(128); // holds every sum and product of two lanes

// Register holds untyped bytes, so a Kind tells get and set how to cut them into lanes. In kindOf
// the lanes run on through all vectors of a structure.
struct Kind {
    int bytes, lanes;
    bool isSigned, isFloat;
};

// The type of one lane, found by subscripting the vector; for int8x16_t that is signed char
// without reference or qualifiers.
template <class V>
using Element = std::remove_cvref_t<decltype(std::declval<V&>()[0])>;

// Of a vector or a structure of several.
template <class V>
constexpr Kind kindOf()
{
    // A member val marks a structure such as uint8x8x3_t or Memory. Its Kind is that of the vector
    // inside, with the lanes recounted over the whole structure.
    if constexpr (requires(V v) { v.val; }) {
        Kind kind = kindOf<std::remove_extent_t<decltype(V::val)>>();
        // For uint8x8x3_t this makes 24 / 1 = 24 lanes, so one lane number reaches into the second
        // and third vector too.
        kind.lanes = sizeof(V) / kind.bytes;
        return kind;
    } else {
        using E = Element<V>;
        // A float lane counts as signed as well, because std::is_signed_v holds for float. Code
        // that tells floats from integers has to look at isFloat.
        return {sizeof(E), sizeof(V) / sizeof(E), std::is_signed_v<E>, std::is_same_v<E, float>};
    }
}

// The operand kind of a load. It spans the full 64 bytes of a Register, so that the lane numbers
// of vld4q, which reads four vectors of 16 bytes, still fall within the first operand.
template <class V>
struct Memory {
    V val[64 / sizeof(V)];
};

// Any vector, structure of vectors or memory; it converts to the type that an intrinsic takes.
struct Register {
    // Room for the largest structure, four vectors of 16 bytes. The alignment suits the pointers
    // that loads and stores get into this array.
    alignas(16) unsigned char bytes[64];

    // Leaves the bytes unset. The constructor from V likewise fills only the first sizeof v bytes,
    // so nothing may look past the lanes of the result's Kind; same keeps to them.
    Register() = default;
    template <class V>
    Register(V v)
    {
        memcpy(bytes, &v, sizeof v);
    }
    // The target type is deduced from the conversion, so V(in[0]) and W(in[0]) read the same bytes
    // as different vectors.
    template <class V>
    operator V() const
    {
        V v;
        memcpy(&v, bytes, sizeof v);
        return v;
    }

    // Copies the low bytes of the value, which needs little-endian order and cuts the number to
    // the lane. Models may therefore overflow freely: 127 + 1 = 128 is stored in a signed byte as
    // 0x80, which is -128, just as a wrapping addition leaves it.
    void set(Kind kind, int lane, Big value) { memcpy(bytes + lane * kind.bytes, &value, kind.bytes); }
    // Takes a double because a float can't hold 2^31 - 1 exactly. For integer lanes the number
    // passes through int64_t, so the -1 of a true float comparison fills an unsigned lane with
    // ones. NaN must not get here for an integer lane.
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
        // The bytes above the lane have to be zero before the copy, since only kind.bytes of them
        // are overwritten.
        uint64_t u = 0;
        memcpy(&u, bytes + lane * kind.bytes, kind.bytes);
        // Moving the lane to the top of 64 bits and back extends its sign. A signed byte 0xFE goes
        // up by 56 bits and returns as -2, while an unsigned one stays 254.
        const int unused = 64 - 8 * kind.bytes;
        value = kind.isSigned ? Big(int64_t(u << unused) >> unused) : Big(u);
    }
    // Of a float's bits, or of a number.
    void get(Kind kind, int lane, float& value) const
    {
        Big integer;
        get(kind, lane, integer);
        // A float lane is copied bit for bit. An integer lane is converted to the nearest float,
        // which is the value the models of the integer to float conversions start from.
        if (kind.isFloat)
            memcpy(&value, bytes + lane * sizeof value, sizeof value);
        else
            value = float(int64_t(integer));
    }
};

// Fills all 64 bytes, whatever the number of lanes in kind, because table, structure and memory
// operands read beyond a single vector.
Register randomRegister(Kind kind)
{
    // Default seeded and shared by all tests, so a run with the same tests in the same order
    // repeats its values. Adding an operation or leaving out a test changes what the later ones
    // get.
    static std::minstd_rand random;
    Register r;
    for (int i = 0; i < int(sizeof r.bytes) / kind.bytes; i++) {
        // One draw gives 31 bits. Shifted by 0, 20 and 40 the three overlap and together cover all
        // 64.
        const uint64_t bits = uint64_t(random()) << 40 ^ uint64_t(random()) << 20 ^ random();
        // Of twelve choices, floats use nine for special values and three for random ones;
        // integers use four for limits, four for small numbers and four for random bits.
        const int choice = random() % 12;
        if (kind.isFloat) {
            // No subnormal numbers, which NEON takes for zero, nor operands that lead to them.
            const float special[] = {0.f, -0.f, INFINITY, -INFINITY, NAN, 0x1p31f, -0x1p31f, 0x1p32f, -0.75f};
            // The random numbers are integers times a power of two from 2^-50 to 2^13. Nonzero
            // ones have magnitudes from 2^-50 to 2^44, and a product of two is a multiple of
            // 2^-100, far above the subnormal range even after a subtraction cancels most of it.
            const float f =
                choice < 9 ? special[choice] : std::ldexp(float(int32_t(bits)), int(bits >> 32 & 63) - 50);
            r.set(kind, i, double(f));
        } else {
            // The lane's highest bit. For bytes the special values are 0x80, 0x7F, 0x81 and 0xFF,
            // where signed and unsigned results wrap or saturate.
            const uint64_t top = uint64_t(1) << (8 * kind.bytes - 1);
            const uint64_t special[] = {top, top - 1, top + 1, ~uint64_t(0)};
            // The small values run from -15 to 15, wrapped as unsigned and cut to the lane by set.
            // They make equal lanes likely and serve as shift counts on both sides of zero.
            const uint64_t u = choice < 4 ? special[choice] : choice < 8 ? bits % 31 - 15 : bits;
            r.set(kind, i, Big(u));
        }
    }
    return r;
}

// One intrinsic with its types erased: run is a plain function pointer, so the compare functions
// need no template parameter for the vectors. There are three operand kinds even if the intrinsic
// takes fewer; the spare registers are filled too.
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
        // The first value above the range: 1 << 7 = 128 for signed bytes, giving -128 to 127, and
        // 1 << 8 = 256 for unsigned ones, giving 0 to 255. For unsigned 64-bit lanes it is 2^64,
        // which only Big can hold.
        const Big end = Big(1) << (8 * kind.bytes - kind.isSigned);
        return std::clamp<Big>(a, kind.isSigned ? -end : Big(0), end - 1);
    }
};

// What a model makes its lane of; "bits" is the size of the first operand's lanes.
template <class Number>
struct Lane {
    // LANE_NAMES binds the members by position, so their order here and there must agree. The
    // three numbers are the same lane of the three operands, and n is the constant count, or 0.
    Number a, b, c;
    int bits, n;
    Clamp clamp;
};

// Compares only the lanes of the result and reports the first that differs. The floats x and y
// serve the message and the test for NaN; the verdict on numbers rests on the bytes.
bool same(const Operation& operation, const Register& is, const Register& wanted)
{
    for (int i = 0; i < operation.result.lanes; i++) {
        float x = 0, y = 0;
        is.get(operation.result, i, x);
        wanted.get(operation.result, i, y);
        const int size = operation.result.bytes, at = i * size;
        // Two NaNs pass whatever their bits, because then neither x == x nor y == y holds. Zeros
        // of different sign have different bytes and fail.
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
    // The first mismatch ends the rounds, so a broken intrinsic reports one lane and not a
    // hundred.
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
    // Shared by integer and float models: Number selects the overload of get for the operands, and
    // the model's Result selects that of set.
    onRandomRegisters(operation, [&](const Register* in, int i, Register& wanted) {
        const Kind* kinds = operation.operands;
        // The size comes from the first operand but the limits from the result. For vqmovn_s16
        // bits is 16, while clamp keeps to -128 to 127.
        Lane<Number> lane{{}, {}, {}, 8 * kinds->bytes, operation.n, {operation.result}};
        // Each operand is read by its own kind, so a widening sum can take a 16-bit lane from the
        // first register and lane i of 8 bits from the second.
        in[0].get(kinds[0], i, lane.a);
        in[1].get(kinds[1], i, lane.b);
        in[2].get(kinds[2], i, lane.c);
        wanted.set(operation.result, i, model(lane));
    });
}

// What a model that only moves lanes is told: the lane of the result, and how many lanes there are.
struct Place {
    // PLACE_NAMES binds these by position too. count is the number of lanes in the first operand
    // and result that of the whole result, which may be a structure.
    int i, count, result, bits, n;
};

// Lane i of the result is the one of all operands' that the model names.
[[gnu::noinline]] void compare(const Operation& operation, int (*model)(const Place&))
{
    onRandomRegisters(operation, [&](const Register* in, int i, Register& wanted) {
        const Kind kind = operation.operands[0];
        // The model's answer counts through the registers one after another. With vext_s32 by 1,
        // lane 1 gives 1 + 1 = 2; with two lanes per operand that is lane 0 of the second
        // register.
        const int from = model({i, kind.lanes, operation.result.lanes, 8 * kind.bytes, operation.n});
        Big value;
        // Read as an integer even for floats, so the bits of NaN and negative zero arrive
        // unchanged. Every operand is read with the kind of the first, hence their lanes must have
        // the same size.
        in[from / kind.lanes].get(kind, from % kind.lanes, value);
        wanted.set(kind, i, value);
    });
}

// Another way to the same result.
[[gnu::noinline]] void compare(const Operation& operation, Register (*other)(const Register* in))
{
    for (int round = 0; round < 100; round++) {
        // Both ways get the same registers. Since other is itself made of intrinsics, this shows
        // only that the two agree; their scalar models are checked elsewhere.
        const Register in[] = {randomRegister(operation.operands[0]), randomRegister(operation.operands[1]),
                               randomRegister(operation.operands[2])};
        if (!same(operation, operation.run(in), other(in)))
            return;
    }
}

// By the signed low byte of the count, to the left or, rounded if so asked, to the right.
Big shift(Big a, Big count, bool round)
{
    // The rest of the count's lane is ignored. A 16-bit count of 0x00FF is -1, a shift to the
    // right by one, also when it was read as unsigned 255.
    const int n = int8_t(count);
    // An unsigned 64-bit lane shifted by 63 still fits in Big, but by 64 it would not. The sign
    // times 2^100 does the same job: its low 64 bits are zero, and clamp takes it to the proper
    // limit.
    if (n > 63)
        return Big((a > 0) - (a < 0)) << 100;
    if (n >= 0)
        return a << n;
    // Counts reach -128, and shifting a 128-bit number by 128 is undefined. Beyond 100 the result
    // no longer changes for lanes of up to 64 bits, so the cap is harmless.
    const int right = std::min(-n, 100);
    // Rounding adds half of the last place before the shift, so ties go up: -5 by one place gives
    // (-5 + 1) >> 1 = -2, without rounding -3.
    return (a + (round ? Big(1) << (right - 1) : Big(0))) >> right;
}

double toInteger(float a, double low, double high)
{
    // NaN has to be caught first, as clamp would hand it on and set can't turn it into an integer.
    // The limits are doubles: 2^31 becomes 2147483647, which as a float would round back to 2^31.
    return a != a ? 0 : std::trunc(std::clamp<double>(a, low, high));
}

float stepProduct(float a, float b)
{
    // Plain multiplication would give NaN here. With 0 the steps yield 2 for vrecps and 1.5 for
    // vrsqrts, whichever operand is the infinite one.
    return (a == 0 && std::isinf(b)) || (std::isinf(a) && b == 0) ? 0 : a * b;
}

Big half(int bits)
{
    // The rounding term for a right shift by bits: half(3) = 4 is half of 8. It needs bits of at
    // least 1, so the constant right shifts start there.
    return Big(1) << (bits - 1);
}

// Gives the macros uniform names per suffix: D_ for the 64-bit vector, Q_ for the 128-bit one, SD_
// and SQ_ for signed vectors of the same shape, and W_ for a full vector with lanes twice as wide.
#define TYPE(suffix, element, signedElement, half, full, wide)                                               \
    typedef element##x##half##_t D_##suffix;                                                                 \
    typedef element##x##full##_t Q_##suffix;                                                                 \
    typedef signedElement##x##half##_t SD_##suffix;                                                          \
    typedef signedElement##x##full##_t SQ_##suffix;                                                          \
    typedef wide W_##suffix;
// The 64-bit integers and f32 have no wider partner here; their W_ repeats the Q_ type, so that
// macros naming it still compile.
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
#define UNSIGNED_64(row, ...)                                                                                \
    row(u8, __VA_ARGS__) row(u16, __VA_ARGS__) row(u32, __VA_ARGS__) row(u64, __VA_ARGS__)
#define S32(row, ...) row(s32, __VA_ARGS__)
#define U32(row, ...) row(u32, __VA_ARGS__)
#define F32(row, ...) row(f32, __VA_ARGS__)
#define SCALED_INTEGERS(row, ...) MULTIPLIED(row, __VA_ARGS__) row(u16, __VA_ARGS__) row(u32, __VA_ARGS__)
#define SCALED(row, ...) SCALED_INTEGERS(row, __VA_ARGS__) row(f32, __VA_ARGS__)

// Operands: vectors, a wide one first, a signed one last, a constant n, or a pointer.
#define CALL_V(V, W, S) V(in[0])
#define CALL_VV(V, W, S) V(in[0]), V(in[1])
#define CALL_VVV(V, W, S) V(in[0]), V(in[1]), V(in[2])
#define CALL_WV(V, W, S) W(in[0]), V(in[1])
#define CALL_WVV(V, W, S) W(in[0]), V(in[1]), V(in[2])
#define CALL_VS(V, W, S) V(in[0]), S(in[1])
#define CALL_VN(V, W, S) V(in[0]), n
#define CALL_VVN(V, W, S) V(in[0]), V(in[1]), n
#define CALL_P(V, W, S) (const Element<V>*)in[0].bytes
#define CALL_E(V, W, S) V(in[0])[0]
#define CALL_EVN(V, W, S) V(in[0])[0], V(in[1]), n
#define CALL_PVN(V, W, S) CALL_P(V, W, S), V(in[1]), n
#define FIRST_V(V, W) V
#define FIRST_VV(V, W) V
#define FIRST_VVV(V, W) V
#define FIRST_WV(V, W) W
#define FIRST_WVV(V, W) W
#define FIRST_VS(V, W) V
#define FIRST_VN(V, W) V
#define FIRST_VVN(V, W) V
#define FIRST_P(V, W) Memory<V>
#define FIRST_E(V, W) V
#define FIRST_EVN(V, W) V
#define FIRST_PVN(V, W) Memory<V>
#define INVOKE(intrinsic, ...) intrinsic(__VA_ARGS__)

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
#define ROW(intrinsic, shape, V, W, S, count)                                                                \
    COMPARE(#intrinsic, decltype(run(nullptr)), FIRST_##shape(V, W), V, count,                               \
            INVOKE(intrinsic, CALL_##shape(V, W, S)))
#define SHORT_BY(type, count, name, tail, shape)                                                             \
    ROW(name##tail##_##type, shape, D_##type, W_##type, SD_##type, count)
#define LONG_BY(type, count, name, tail, shape)                                                              \
    ROW(name##tail##_##type, shape, Q_##type, W_##type, SQ_##type, count)
#define BOTH_BY(type, count, name, tail, shape)                                                              \
    SHORT_BY(type, count, name, tail, shape)                                                                 \
    LONG_BY(type, count, name##q, tail, shape)
#define SHORT(type, ...) SHORT_BY(type, 0, __VA_ARGS__)
#define LONG(type, ...) LONG_BY(type, 0, __VA_ARGS__)
#define BOTH(type, ...) BOTH_BY(type, 0, __VA_ARGS__)
// By constant counts: the smallest, one between and the largest.
#define LEFT(type, ...)                                                                                      \
    BOTH_BY(type, 0, __VA_ARGS__) BOTH_BY(type, 3, __VA_ARGS__) BOTH_BY(type, bits - 1, __VA_ARGS__)
#define LEFT_LONG(type, ...) SHORT_BY(type, 1, __VA_ARGS__) SHORT_BY(type, bits - 1, __VA_ARGS__)
#define RIGHT(type, ...)                                                                                     \
    BOTH_BY(type, 1, __VA_ARGS__) BOTH_BY(type, 3, __VA_ARGS__) BOTH_BY(type, bits, __VA_ARGS__)
#define NARROW(type, ...)                                                                                    \
    LONG_BY(type, 1, __VA_ARGS__) LONG_BY(type, 3, __VA_ARGS__) LONG_BY(type, bits / 2, __VA_ARGS__)

// For each of the types, name, tail and type form the intrinsic's name; the last argument is its value.
#define CHECK_AS(Result, Lane, names, types, row, name, tail, shape, ...)                                    \
    {                                                                                                        \
        Result (*const model)(const Lane&) = [](const Lane& lane) -> Result {                                \
            [[maybe_unused]] const auto names = lane;                                                        \
            return __VA_ARGS__;                                                                              \
        };                                                                                                   \
        types(row, name, tail, shape)                                                                        \
    }
#define LANE_NAMES [ a, b, c, bits, n, clamp ]
#define CHECK(...) CHECK_AS(Big, Lane<Big>, LANE_NAMES, __VA_ARGS__)
#define CHECK_FLOAT(...) CHECK_AS(double, Lane<float>, LANE_NAMES, __VA_ARGS__)
// The value is the lane that comes to lane i, counted through all operands.
#define PLACE_NAMES [ i, count, result, bits, n ]
#define CHECK_MOVED(...) CHECK_AS(int, Place, PLACE_NAMES, __VA_ARGS__)

TEST(Neon, Arithmetic){
    // The first CHECK covers vadd_s8, vaddq_s8 and so on to vaddq_u64. Its last argument becomes
    // the body of one model, which all these rows share; the shape VV passes two vectors. Models
    // reckon in Big, so no carry is lost before a shift: the halved sum of 255 and 255 is 510 >> 1
    // = 255. Clamping comes last: vqdmulh of -32768 with itself gives 2^31 >> 16 = 32768, then
    // 32767.
    CHECK(INTEGERS_64, BOTH, vadd, , VV, a + b) CHECK(INTEGERS_64, BOTH, vsub, , VV, a - b)
        CHECK(INTEGERS, BOTH, vmul, , VV, a* b) CHECK(INTEGERS, BOTH, vmla, , VVV, a + b * c)
            CHECK(INTEGERS, BOTH, vmls, , VVV, a - b * c) CHECK(SIGNED, BOTH, vneg, , V, -a)
                CHECK(SIGNED, BOTH, vabs, , V, a < 0 ? -a : a)
                    CHECK(INTEGERS, BOTH, vabd, , VV, a < b ? b - a : a - b)
                        CHECK(INTEGERS, BOTH, vaba, , VVV, a + (b < c ? c - b : b - c))
                            CHECK(INTEGERS, BOTH, vmax, , VV, a < b ? b : a) CHECK(INTEGERS, BOTH, vmin, , VV,
                                                                                   a < b ? a : b)
                                CHECK(INTEGERS, BOTH, vhadd, , VV, (a + b) >> 1) CHECK(INTEGERS, BOTH, vrhadd,
                                                                                       , VV, (a + b + 1) >> 1)
                                    CHECK(INTEGERS, BOTH, vhsub, , VV, (a - b) >> 1)
                                        CHECK(INTEGERS_64, BOTH, vqadd, , VV, clamp(a + b))
                                            CHECK(INTEGERS_64, BOTH, vqsub, , VV, clamp(a - b))
                                                CHECK(SIGNED, BOTH, vqneg, , V, clamp(-a))
                                                    CHECK(SIGNED, BOTH, vqabs, , V, clamp(a < 0 ? -a : a))
                                                        CHECK(MULTIPLIED, BOTH, vqdmulh, , VV,
                                                              clamp(2 * a * b >> bits))
                                                            CHECK(MULTIPLIED, BOTH, vqrdmulh, , VV,
                                                                  clamp((2 * a * b + half(bits)) >> bits))}

// SHORT rows alone, as the operands are 64-bit vectors, or a wide one first in the shapes WV and
// WVV.
TEST(Neon, WiderResults){
    // The product in vqdmlal and vqdmlsl saturates before it is added, and the inner clamp
    // matters: with a = -1 and b = c = -32768 the doubled product 2^31 becomes 2^31 - 1 and the
    // sum 2^31 - 2. A single clamp at the end would give 2^31 - 1.
    CHECK(INTEGERS, SHORT, vmovl, , V, a) CHECK(INTEGERS, SHORT, vaddl, , VV, a + b)
        CHECK(INTEGERS, SHORT, vsubl, , VV, a - b) CHECK(INTEGERS, SHORT, vaddw, , WV, a + b)
            CHECK(INTEGERS, SHORT, vsubw, , WV, a - b) CHECK(INTEGERS, SHORT, vabdl, , VV,
                                                             a < b ? b - a : a - b)
                CHECK(INTEGERS, SHORT, vabal, , WVV, a + (b < c ? c - b : b - c))
                    CHECK(INTEGERS, SHORT, vmull, , VV, a* b) CHECK(INTEGERS, SHORT, vmlal, , WVV, a + b * c)
                        CHECK(INTEGERS, SHORT, vmlsl, , WVV, a - b * c)
                            CHECK(MULTIPLIED, SHORT, vqdmull, , VV, clamp(2 * a * b))
                                CHECK(MULTIPLIED, SHORT, vqdmlal, , WVV, clamp(a + clamp(2 * b * c)))
                                    CHECK(MULTIPLIED, SHORT, vqdmlsl, , WVV, clamp(a - clamp(2 * b * c)))
                                        CHECK(INTEGERS, LEFT_LONG, vshll, _n, VN, a << n)}

// LONG rows alone: the type in the intrinsic's name is that of the wide operand, so bits is the
// wide size and bits / 2 the size of the result.
TEST(Neon, NarrowerResults){
    // vmovn needs no cut in its model, since set keeps the low half. The same clamp(a) serves
    // vqmovn and vqmovun because its limits follow the result type: for vqmovun_s16, -5 becomes 0
    // and 300 becomes 255. The high half forms round with half(bits / 2), which is 128 for 16-bit
    // lanes.
    CHECK(WIDE, LONG, vmovn, , V, a) CHECK(WIDE, LONG, vqmovn, , V, clamp(a))
        CHECK(WIDE_SIGNED, LONG, vqmovun, , V, clamp(a)) CHECK(WIDE, LONG, vaddhn, , VV, (a + b) >> bits / 2)
            CHECK(WIDE, LONG, vsubhn, , VV, (a - b) >> bits / 2) CHECK(WIDE, LONG, vraddhn, , VV,
                                                                       (a + b + half(bits / 2)) >> bits / 2)
                CHECK(WIDE, LONG, vrsubhn, , VV, (a - b + half(bits / 2)) >> bits / 2)
                    CHECK(WIDE, NARROW, vshrn, _n, VN, a >> n)
                        CHECK(WIDE, NARROW, vrshrn, _n, VN, (a + half(n)) >> n) CHECK(WIDE, NARROW, vqshrn,
                                                                                      _n, VN, clamp(a >> n))
                            CHECK(WIDE, NARROW, vqrshrn, _n, VN, clamp((a + half(n)) >> n))
                                CHECK(WIDE_SIGNED, NARROW, vqshrun, _n, VN, clamp(a >> n))
                                    CHECK(WIDE_SIGNED, NARROW, vqrshrun, _n, VN, clamp((a + half(n)) >> n))}

TEST(Neon, Shifts){
    // COMPARE defines bits before n, so counts like bits - 1 resolve for each type. vsli keeps the
    // low n bits of a, vsri the high n. In vsri, b must first lose its extended sign, or a
    // negative b would put ones over the bits kept from a; at n = bits nothing of b remains. For
    // the shifts by register the counts are passed as signed vectors, while the model may see them
    // unsigned; shift sorts that out by the low byte.
    CHECK(INTEGERS_64, LEFT, vshl, _n, VN, a << n) CHECK(INTEGERS_64, LEFT, vqshl, _n, VN, clamp(a << n))
        CHECK(SIGNED_64, LEFT, vqshlu, _n, VN, clamp(a << n))
            CHECK(INTEGERS_64, LEFT, vsli, _n, VVN, b << n | (a & ((Big(1) << n) - 1)))
                CHECK(INTEGERS_64, RIGHT, vshr, _n, VN, a >> n) CHECK(INTEGERS_64, RIGHT, vrshr, _n, VN,
                                                                      (a + half(n)) >> n)
                    CHECK(INTEGERS_64, RIGHT, vsra, _n, VVN, a + (b >> n))
                        CHECK(INTEGERS_64, RIGHT, vrsra, _n, VVN, a + ((b + half(n)) >> n))
                            CHECK(INTEGERS_64, RIGHT, vsri, _n, VVN,
                                  (b & ((Big(1) << bits) - 1)) >> n | (a >> (bits - n) << (bits - n)))
                                CHECK(INTEGERS_64, BOTH, vshl, , VS, shift(a, b, false))
                                    CHECK(INTEGERS_64, BOTH, vrshl, , VS, shift(a, b, true))
                                        CHECK(INTEGERS_64, BOTH, vqshl, , VS, clamp(shift(a, b, false)))
                                            CHECK(INTEGERS_64, BOTH, vqrshl, , VS, clamp(shift(a, b, true)))}

TEST(Neon, BitsAndComparisons){
    // A true comparison is -1, all ones in the lane. vbsl runs on unsigned types, whose mask has
    // the type of the data. For vclz the lane moves to the top of 64 bits with a marker bit right
    // below, so a zero byte counts 8 and the builtin never sees 0. For vcls negative numbers are
    // inverted and a marker is added: a byte of 1 becomes 3, with 62 leading zeros, and 62 - 64 +
    // 8 = 6.
    CHECK(INTEGERS_64, BOTH, vand, , VV, a& b) CHECK(INTEGERS_64, BOTH, vorr, , VV, a | b)
        CHECK(INTEGERS_64, BOTH, veor, , VV, a ^ b) CHECK(INTEGERS_64, BOTH, vbic, , VV,
                                                          a & ~b) CHECK(INTEGERS_64, BOTH, vorn, , VV, a | ~b)
            CHECK(INTEGERS, BOTH, vmvn, , V, ~a) CHECK(UNSIGNED_64, BOTH, vbsl, , VVV,
                                                       (a & b) | (~a & c)) CHECK(INTEGERS, BOTH, vceq, , VV,
                                                                                 -Big(a == b))
                CHECK(INTEGERS, BOTH, vcge, , VV, -Big(a >= b)) CHECK(INTEGERS, BOTH, vcgt, , VV, -Big(a > b))
                    CHECK(INTEGERS, BOTH, vcle, , VV,
                          -Big(a <= b)) CHECK(INTEGERS, BOTH, vclt, , VV, -Big(a < b))
                        CHECK(INTEGERS, BOTH, vtst, , VV, -Big((a & b) != 0))
                            CHECK(BYTES, BOTH, vcnt, , V, __builtin_popcount(uint8_t(a)))
                                CHECK(INTEGERS, BOTH, vclz, , V,
                                      __builtin_clzll(uint64_t(a) << (64 - bits) | uint64_t(half(64 - bits))))
                                    CHECK(SIGNED, BOTH, vcls, , V,
                                          __builtin_clzll(uint64_t(a < 0 ? ~a : a) << 1 | 1) - 64 + bits)}

TEST(Neon, Floats){
    // The comparisons return -1.0, which set stores as all ones in the unsigned result. For vmax
    // and vmin one NaN operand is enough to make the result NaN, and equal zeros are settled by
    // sign: the maximum of -0 and 0 is 0, the minimum -0. A swapped zero would show, because same
    // compares the bytes.
    CHECK_FLOAT(F32, BOTH, vadd, , VV, a + b) CHECK_FLOAT(F32, BOTH, vmul, , VV, a* b)
        CHECK_FLOAT(F32, BOTH, vmla, , VVV, a + b * c) CHECK_FLOAT(F32, BOTH, vmls, , VVV, a - b * c)
            CHECK_FLOAT(F32, BOTH, vneg, , V, -a) CHECK_FLOAT(F32, BOTH, vabs, , V, std::fabs(a))
                CHECK_FLOAT(F32, BOTH, vabd, , VV,
                            std::fabs(a - b)) CHECK_FLOAT(F32, BOTH, vmax, , VV,
                                                          a != a || b != b                        ? NAN
                                                          : a > b || (a == b && !std::signbit(a)) ? a
                                                                                                  : b)
                    CHECK_FLOAT(F32, BOTH, vmin, , VV,
                                a != a || b != b ? NAN
                                : a < b || (a == b && std::signbit(a))
                                    ? a
                                    : b) CHECK_FLOAT(F32, BOTH, vceq, , VV, -double(a == b))
                        CHECK_FLOAT(F32, BOTH, vcge, , VV, -double(a >= b)) CHECK_FLOAT(F32, BOTH, vcgt, , VV,
                                                                                        -double(a > b))
                            CHECK_FLOAT(F32, BOTH, vcle, , VV,
                                        -double(a <= b)) CHECK_FLOAT(F32, BOTH, vclt, , VV, -double(a < b))
                                CHECK_FLOAT(F32, BOTH, vcage, , VV, -double(std::fabs(a) >= std::fabs(b)))
                                    CHECK_FLOAT(F32, BOTH, vcagt, , VV, -double(std::fabs(a) > std::fabs(b)))
                                        CHECK_FLOAT(F32, BOTH, vcale, , VV,
                                                    -double(std::fabs(a) <= std::fabs(b)))
                                            CHECK_FLOAT(F32, BOTH, vcalt, , VV,
                                                        -double(std::fabs(a) < std::fabs(b)))}

TEST(Neon, MovedLanes){
    // Structures count as one run of lanes, so the second vector starts at i = count. With count =
    // 8, lane 9 of vuzp is 18 % 16 + 1 = 3, the second odd lane of a. With count = 4, lane 5 of
    // vtrn is 0 + 1 + 4 = 5, lane 1 of b. vset takes lane n from the first register, which
    // supplies the scalar, and the others from the second, hence count + i.
    CHECK_MOVED(ALL, SHORT, vcombine, , VV, i) CHECK_MOVED(ALL, LONG, vget, _low, V, i)
        CHECK_MOVED(ALL, LONG, vget, _high, V, i + count / 2) CHECK_MOVED(NUMBERS, BOTH, vrev64, , V,
                                                                          i ^ (64 / bits - 1))
            CHECK_MOVED(BYTES, BOTH, vrev32, , V, i ^ 3) CHECK_MOVED(BYTES, BOTH, vrev16, , V, i ^ 1)
                CHECK_MOVED(NUMBERS, BOTH, vzip, , VV, i / 2 + i % 2 * count)
                    CHECK_MOVED(NUMBERS, BOTH, vuzp, , VV, i * 2 % (2 * count) + i / count)
                        CHECK_MOVED(NUMBERS, BOTH, vtrn, , VV, i % count / 2 * 2 + i / count + i % 2 * count)
#define EXTRACT(type, ...)                                                                                   \
    BOTH_BY(type, 0, __VA_ARGS__) SHORT_BY(type, 64 / bits - 1, __VA_ARGS__) LONG_EXTRACT(type, __VA_ARGS__)
#define LONG_EXTRACT(type, name, ...)                                                                        \
    LONG_BY(type, 1, name##q, __VA_ARGS__) LONG_BY(type, 128 / bits - 1, name##q, __VA_ARGS__)
                            CHECK_MOVED(ALL, EXTRACT, vext, , VVN, i + n)
                                CHECK_MOVED(ALL, BOTH, vdup, _n, E, 0) CHECK_MOVED(ALL, BOTH, vmov, _n, E, 0)
                                    CHECK_MOVED(ALL, EXTRACT, vset, _lane, EVN, i == n ? 0 : count + i)}

TEST(Neon, Tables)
{
    // Builds its Operation by hand, because the table in the first register may be up to 32 bytes
    // while index and result are 8. run must capture nothing to convert to a function pointer.
    const auto check = [](const char* name, Register (*run)(const Register*), int size, bool keep) {
        const Kind kind = kindOf<uint8x8_t>();
        onRandomRegisters({name, run, kind, {kind, kind, kind}, 0},
                          [&](const Register* in, int i, Register& wanted) {
                              // The index is a whole unsigned byte. The small random values give 0
                              // to 15 and 241 to 255, so lanes inside and outside the table both
                              // occur.
                              const int at = in[1].bytes[i];
                              // With two table vectors size is 16: index 15 reads the last byte,
                              // 16 is outside. There vtbl yields zero and vtbx keeps the byte of
                              // the third register.
                              wanted.bytes[i] = at < size ? in[0].bytes[at] : keep ? in[2].bytes[i] : 0;
                          });
    };
// The number n is pasted into the intrinsic's name and also sets the table's size. vtbx takes the
// register to keep as its first argument, though it is the third of the inputs.
#define TABLE(n, Table)                                                                                      \
    check(                                                                                                   \
        "vtbl" #n, [](const Register* in) -> Register { return vtbl##n##_u8(Table(in[0]), in[1]); }, 8 * n,  \
        false);                                                                                              \
    check(                                                                                                   \
        "vtbx" #n, [](const Register* in) -> Register { return vtbx##n##_u8(in[2], Table(in[0]), in[1]); },  \
        8 * n, true);
    TABLE(1, uint8x8_t)
    TABLE(2, uint8x8x2_t)
    TABLE(3, uint8x8x3_t)
    TABLE(4, uint8x8x4_t)
}

// A load reads the bytes of the first register through a pointer. A store writes to a fresh
// Register, and the result kind is the structure that the matching load returns, so only the
// written lanes are compared. Loads part the lanes: for vld2_s32 lane 2 of 4 is 2 % 2 * 2 + 2 / 2
// = 1. Stores weave them: for vst2_s32 lane 1 is 1 % 2 * 2 + 1 / 2 = 2.
TEST(Neon, Memory){CHECK_MOVED(ALL, BOTH, vld1, , P, i) CHECK_MOVED(ALL, BOTH, vld1, _dup, P, 0)
                       CHECK_MOVED(ALL, EXTRACT, vld1, _lane, PVN, i == n ? 0 : count + i)
#define STORE_ONE(store, Structure, V)                                                                       \
    COMPARE(#store, Structure, Structure, V, 0, [&] {                                                        \
        Register out;                                                                                        \
        store((Element<V>*)out.bytes, Structure(in[0]));                                                     \
        return out;                                                                                          \
    }())
#define STORE(type, ways, ...)                                                                               \
    STORE_ONE(vst##ways##_##type, decltype(vld##ways##_##type(nullptr)), D_##type)                           \
    STORE_ONE(vst##ways##q_##type, decltype(vld##ways##q_##type(nullptr)), Q_##type)
                           CHECK_MOVED(ALL, STORE, 1, , , i)
#define WAYS(ways)                                                                                           \
    CHECK_MOVED(NUMBERS, BOTH, vld##ways, , P, i % (result / ways) * ways + i / (result / ways))             \
    CHECK_MOVED(NUMBERS, BOTH, vld##ways, _dup, P, i / (result / ways))                                      \
    CHECK_MOVED(NUMBERS, STORE, ways, , , i % ways * (result / ways) + i / ways)
                               WAYS(2) WAYS(3) WAYS(4)}

// Forms that only combine others.
TEST(Neon, CombinedForms){
// Its model takes registers, which selects the compare that runs two forms on the same input. The
// aliases V, D and W give the operand macros below their types for each row.
#define SAME(Vector, type, one, other)                                                                       \
    {                                                                                                        \
        using V [[maybe_unused]] = Vector;                                                                   \
        using D [[maybe_unused]] = D_##type;                                                                 \
        using W [[maybe_unused]] = W_##type;                                                                 \
        Register (*const model)(const Register*) = [](const Register* in) -> Register { return other; };     \
        COMPARE(#one, decltype(run(nullptr)), V, V, 0, one)                                                  \
    }
// These are expressions, expanded inside the lambdas of SAME where in and the aliases exist. A and
// WIDER both read the first register, so one operation uses either but not both.
#define A V(in[0])
#define B V(in[1])
// The vector that supplies the single value is the 64-bit one, also for the q forms.
#define C D(in[2])
#define WIDER W(in[0])
// An operation whose last operand is one value or one lane; q is empty or q.
#define ONE(type, q, V, name, ...)                                                                           \
    SAME(V, type, name##q##_n_##type(__VA_ARGS__, C[1]),                                                     \
         name##q##_##type(__VA_ARGS__, vdup##q##_n_##type(C[1])))                                            \
    SAME(V, type, name##q##_lane_##type(__VA_ARGS__, C, 1),                                                  \
         name##q##_##type(__VA_ARGS__, vdup##q##_lane_##type(C, 1)))
// Lane 1 is used, which each type passed here has, since the 64-bit vectors of 16-bit and 32-bit
// lanes hold at least two. With lane 0 an ignored lane number would go unnoticed.
#define ONE_SHORT(type, ...) ONE(type, , D_##type, __VA_ARGS__)
#define ONE_BOTH(type, ...) ONE_SHORT(type, __VA_ARGS__) ONE(type, q, Q_##type, __VA_ARGS__)
    // The right-hand sides use operations that other tests check against scalar models. Pairs are
    // formed with vuzp, which puts the even lanes in val[0] and the odd ones in val[1], so vpadd
    // adds neighbours. vpaddl gives vuzp the same vector twice, which repeats the sums, so the low
    // half suffices; its q form joins the sums of both halves.
    SCALED(ONE_BOTH, vmul, A) SCALED(ONE_BOTH, vmla, A, B) SCALED(ONE_BOTH, vmls, A, B)
        SCALED_INTEGERS(ONE_SHORT, vmull, A) SCALED_INTEGERS(ONE_SHORT, vmlal, WIDER, B)
            SCALED_INTEGERS(ONE_SHORT, vmlsl, WIDER, B) MULTIPLIED(ONE_BOTH, vqdmulh, A)
                MULTIPLIED(ONE_BOTH, vqrdmulh, A) MULTIPLIED(ONE_SHORT, vqdmull, A)
                    MULTIPLIED(ONE_SHORT, vqdmlal, WIDER, B) MULTIPLIED(ONE_SHORT, vqdmlsl, WIDER, B)

#define PAIRS(type, name, operation)                                                                         \
    SAME(D_##type, type, name##_##type(A, B),                                                                \
         operation##_##type(vuzp_##type(A, B).val[0], vuzp_##type(A, B).val[1]))
                        NUMBERS(PAIRS, vpadd, vadd) NUMBERS(PAIRS, vpmax, vmax) NUMBERS(PAIRS, vpmin, vmin)
#define LONG_PAIRS(type, wide)                                                                               \
    SAME(D_##type, type, vpaddl_##type(A),                                                                   \
         vget_low_##wide(vaddl_##type(vuzp_##type(A, A).val[0], vuzp_##type(A, A).val[1])))                  \
    SAME(Q_##type, type, vpaddlq_##type(A),                                                                  \
         vcombine_##wide(vpaddl_##type(vget_low_##type(A)), vpaddl_##type(vget_high_##type(A))))             \
    SAME(Q_##type, type, vpadalq_##type(WIDER, B), vaddq_##wide(WIDER, vpaddlq_##type(B)))
                            LONG_PAIRS(s8, s16) LONG_PAIRS(s16, s32) LONG_PAIRS(s32, s64) LONG_PAIRS(u8, u16)
                                LONG_PAIRS(u16, u32) LONG_PAIRS(u32, u64)}

// The type list names the operand and the tail the result, as in vcvt_f32_s32. With a count n the
// integer has n fraction bits: 5 by 1 becomes 2.5, and back, -0.75 by 1 is -1.5 and truncates to
// -1, or to 0 if unsigned. Scaling by a power of two is exact here, so the conversion to float is
// the only rounding.
TEST(Neon, Conversions){CHECK_FLOAT(S32, BOTH, vcvt, _f32, V, a) CHECK_FLOAT(U32, BOTH, vcvt, _f32, V, a)
                            CHECK_FLOAT(S32, RIGHT, vcvt, _n_f32, VN, std::ldexp(a, -n))
                                CHECK_FLOAT(U32, RIGHT, vcvt, _n_f32, VN, std::ldexp(a, -n))
                                    CHECK_FLOAT(F32, BOTH, vcvt, _s32, V, toInteger(a, -0x1p31, 0x1p31 - 1))
                                        CHECK_FLOAT(F32, BOTH, vcvt, _u32, V, toInteger(a, 0, 0x1p32 - 1))
                                            CHECK_FLOAT(F32, RIGHT, vcvt, _n_s32, VN,
                                                        toInteger(std::ldexp(a, n), -0x1p31, 0x1p31 - 1))
                                                CHECK_FLOAT(F32, RIGHT, vcvt, _n_u32, VN,
                                                            toInteger(std::ldexp(a, n), 0, 0x1p32 - 1))}

// The estimates' leading 9 bits for those of the operand, by the architecture's formulas.
uint32_t reciprocalEstimate(uint32_t a)
{
    // Expects a from 256 to 511 and uses the middle of its interval, a + 1/2. The result is from
    // 256 to 511 again: 256 gives (1022 + 1) / 2 = 511, and 511 gives (512 + 1) / 2 = 256. Its top
    // bit is thus set, which lets the float case mask it off.
    return ((1 << 19) / (2 * a + 1) + 1) / 2;
}

uint32_t rootEstimate(uint32_t a)
{
    // Expects 128 to 511. In the upper range the lowest bit doesn't count: 256 and 257 both become
    // 514.
    a = a < 256 ? 2 * a + 1 : 2 * (a | 1);
    uint32_t b = 512;
    // Searches for the largest b with a * b * b below 2^28. For an operand of 128, a is 257 and b
    // stops at 1022, giving 511; for 511, a is 1022 and b stays 512, giving 256.
    while (a * (b + 1) * (b + 1) < 1 << 28)
        b++;
    return (b + 1) / 2;
}

TEST(Neon, Estimates)
{
    for (uint32_t leading = 0; leading < 512; leading++) {
        // The nonzero bits below the leading nine must make no difference to the estimate.
        const uint32_t u = leading << 23 | 0x5a5a5a;
        // Without the highest bit the operand is below the estimate's range and the result is all
        // ones.
        EXPECT_EQ(vget_lane_u32(vrecpe_u32(vdup_n_u32(u)), 1),
                  leading < 256 ? ~0u : reciprocalEstimate(leading) << 23);
        // The root accepts a range twice as deep, so only operands with both top bits clear give
        // all ones.
        EXPECT_EQ(vgetq_lane_u32(vrsqrteq_u32(vdupq_n_u32(u)), 3),
                  leading < 128 ? ~0u : rootEstimate(leading) << 23);
    }

    constexpr uint32_t infinity = 0x7f800000, notNumber = 0x7fc00000;
    // Walks the positive finite floats by exponent and the upper 8 fraction bits, 255 * 256
    // patterns in all.
    for (uint32_t u = 0; u < infinity; u += 1 << 15) {
        // The implicit leading one of the fraction becomes the highest of the nine bits.
        const uint32_t exponent = u >> 23, leading = 256 | (u >> 15 & 255);
        // These stay for exponent 0: zero and subnormal operands both count as zero, whose
        // estimates are infinite.
        uint32_t reciprocal = infinity, root = infinity;
        if (exponent > 0) {
            // Above exponent 252 the result would be subnormal and becomes zero. For 1.0, exponent
            // 127 and leading 256 give 126 and 511 & 255 = 255, which is 0x3f7f8000 or about
            // 0.998.
            reciprocal =
                exponent > 252 ? 0 : (253 - exponent) << 23 | (reciprocalEstimate(leading) & 255) << 15;
            // Halving the exponent needs an even one, so odd exponents move the fraction down into
            // 128 to 255. For 2.0, exponent 128 gives 126 and leading 256 gives 361 & 255 = 105,
            // about 0.705.
            root = (380 - exponent) / 2 << 23 | (rootEstimate(exponent & 1 ? leading / 2 : leading) & 255)
                                                    << 15;
        }
        // Beside u stand its negative and u with the lower 15 bits set, which must not alter the
        // estimate. The fourth lane only fills the vector and isn't compared.
        const float32x4_t both = vreinterpretq_f32_u32(uint32x4_t{u, u | 1 << 31, u | 0x7fff, u});
        const uint32x4_t r = vreinterpretq_u32_f32(vrecpeq_f32(both)),
                         s = vreinterpretq_u32_f32(vrsqrteq_f32(both));
        const uint32_t is[] = {r[0], r[1], r[2], s[0], s[1], s[2]};
        // The reciprocal keeps the sign. The root of a negative number is the default NaN, but
        // negative zero, with the subnormals that count as such, gives negative infinity.
        const uint32_t wanted[] = {
            reciprocal, reciprocal | 1u << 31, reciprocal, root, exponent ? notNumber : root | 1u << 31,
            root};
        // Compares bits, so here a NaN must match exactly, unlike in same. A failure prints the
        // operand's pattern and ends the test.
        ASSERT_TRUE(std::equal(is, is + 6, wanted)) << std::hex << u;
    }

    // Both infinities and two NaNs with other bits than the default one, which the loop above
    // leaves out.
    const uint32x4_t special{infinity, infinity | 1u << 31, 0x7f800001, 0xffffffff};
    const uint32x4_t r = vreinterpretq_u32_f32(vrecpeq_f32(vreinterpretq_f32_u32(special)));
    const uint32x4_t s = vreinterpretq_u32_f32(vrsqrteq_f32(vreinterpretq_f32_u32(special)));
    // Infinity gives a zero of the same sign, and each NaN comes back as the default pattern.
    EXPECT_TRUE(r[0] == 0 && r[1] == 1u << 31 && r[2] == notNumber && r[3] == notNumber);
    // Only positive infinity has a root estimate of zero; the negative one gives NaN.
    EXPECT_TRUE(s[0] == 0 && s[1] == notNumber && s[2] == notNumber && s[3] == notNumber);
}

// Zero times infinity counts as zero in the refining steps.
TEST(Neon, Steps)
{
    // Multiplying an estimate by its step refines it: for the reciprocal of 2, an estimate of 0.4
    // gives the step 2 - 0.8 = 1.2 and then 0.48.
    CHECK_FLOAT(F32, BOTH, vrecps, , VV, 2 - stepProduct(a, b))
    CHECK_FLOAT(F32, BOTH, vrsqrts, , VV, (3 - stepProduct(a, b)) / 2)
}

} // namespace
