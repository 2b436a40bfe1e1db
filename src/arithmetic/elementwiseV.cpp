#include "arithmetic/elementwise.h"
#include "lanes/pointwise.h"

#include <algorithm>

using namespace nmb::arithmetic;

namespace {

// byteSum, byteDifference, shortSum and shortDifference are passed to applyUnder() as makeRow: they return a
// row function that saturates or wraps.
constexpr auto byteSum = [](auto saturate) {
    return inVectors<16>(
        [=](uint8x16_t a, uint8x16_t b) { return saturate ? vqaddq_u8(a, b) : vaddq_u8(a, b); });
};
constexpr auto byteDifference = [](auto saturate) {
    return inVectors<16>(
        [=](uint8x16_t a, uint8x16_t b) { return saturate ? vqsubq_u8(a, b) : vsubq_u8(a, b); });
};
constexpr auto shortSum = [](auto saturate) {
    return inVectors<8>(
        [=](int16x8_t a, int16x8_t b) { return saturate ? vqaddq_s16(a, b) : vaddq_s16(a, b); });
};
constexpr auto shortDifference = [](auto saturate) {
    return inVectors<8>(
        [=](int16x8_t a, int16x8_t b) { return saturate ? vqsubq_s16(a, b) : vsubq_s16(a, b); });
};
constexpr std::true_type saturated;

// Returns the operand with which vshl divides by 2^shift. vshl shifts to the left by a positive number, to
// the right by a negative one, and reads only a signed byte: so shifts above 127 are replaced by 127, which
// also moves out all bits.
int leftShift(int32_t shift)
{
    return -std::clamp(shift, -127, 127);
}

// Applies an operation on four lanes to both halves of eight, for products that need 32 bits.
template <class Operation, class... V>
int16x8_t inHalves(Operation operation, V... v)
{
    return vcombine_s16(operation(vget_low_s16(v)...), operation(vget_high_s16(v)...));
}

// a * b / 2^shift, halves rounded upward.
int32x4_t quotients(int16x4_t a, int16x4_t b, int32_t shift)
{
    return vrshlq_s32(vmull_s16(a, b), vdupq_n_s32(leftShift(shift)));
}

} // namespace

nmbResult nmbAddu8V(NMB_SOURCES(uint8_t, uint8_t), nmbOverflowPolicy policy, NMB_RESULT(uint8_t))
{
    return applyUnder(policy, byteSum, NMB_TWO_IMAGES);
}

nmbResult nmbAdds16_v2V(NMB_SOURCES(int16_t, int16_t), nmbOverflowPolicy policy, NMB_RESULT(int16_t))
{
    return applyUnder(policy, shortSum, NMB_TWO_IMAGES);
}

nmbResult nmbAddu16u8u16V(NMB_SOURCES(uint16_t, uint8_t), nmbOverflowPolicy policy, NMB_RESULT(uint16_t))
{
    const auto sum = [](auto saturate) {
        return inVectors<8>([=](uint16x8_t a, uint8x8_t b) {
            return saturate ? vqaddq_u16(a, vmovl_u8(b)) : vaddw_u8(a, b);
        });
    };
    return applyUnder(policy, sum, NMB_TWO_IMAGES);
}

nmbResult nmbSubtractu8V(NMB_SOURCES(uint8_t, uint8_t), nmbOverflowPolicy policy, NMB_RESULT(uint8_t))
{
    return applyUnder(policy, byteDifference, NMB_TWO_IMAGES);
}

nmbResult nmbSubtracts16V(NMB_SOURCES(int16_t, int16_t), nmbOverflowPolicy policy, NMB_RESULT(int16_t))
{
    return applyUnder(policy, shortDifference, NMB_TWO_IMAGES);
}

nmbResult nmbSubtractu8s16V(NMB_SOURCES(uint8_t, uint8_t), NMB_RESULT(int16_t))
{
    return apply(inVectors<8>([](uint8x8_t a, uint8x8_t b) { return vsubl_u8(a, b); }), NMB_TWO_IMAGES);
}

void nmbAddu8u16V(NMB_SOURCES(uint8_t, uint8_t), NMB_RESULT(uint16_t))
{
    apply(inVectors<8>([](uint8x8_t a, uint8x8_t b) { return vaddl_u8(a, b); }), NMB_TWO_IMAGES);
}

void nmbAdds16V(NMB_SOURCES(int16_t, int16_t), NMB_RESULT(int16_t))
{
    apply(shortSum(saturated), NMB_TWO_IMAGES);
}

void nmbAddf32V(NMB_SOURCES(float, float), NMB_RESULT(float))
{
    apply(inVectors<4, 2>(std::plus<>()), NMB_TWO_IMAGES);
}

nmbResult nmbAddScalars16V(NMB_SOURCE(int16_t), int16_t scalar, NMB_RESULT(int16_t))
{
    return apply(inVectors<8>([=](int16x8_t a) { return vqaddq_s16(a, vdupq_n_s16(scalar)); }),
                 NMB_ONE_IMAGE);
}

nmbResult nmbAddScalarf32V(NMB_SOURCE(float), float scalar, NMB_RESULT(float))
{
    return apply(inVectors<4, 8>([=](auto a) { return a + scalar; }), NMB_ONE_IMAGE);
}

nmbResult nmbElementMultiplyu8V(NMB_SOURCES(uint8_t, uint8_t), int32_t shift, nmbOverflowPolicy policy,
                                NMB_RESULT(uint8_t))
{
    const int16x8_t left = vdupq_n_s16(leftShift(shift));
    const auto product = [=](auto saturate) {
        const auto eight = [=](uint8x8_t a, uint8x8_t b) {
            const uint16x8_t p = vmull_u8(a, b);
            return saturate ? vqmovn_u16(vqrshlq_u16(p, left)) : vmovn_u16(vrshlq_u16(p, left));
        };
#ifdef __ARM_NEON
        return inSixteens(eight);
#else
        return inVectors<8>(eight); // desktops shift by several instructions, which need more registers
#endif
    };
    return applyUnder(policy, product, NMB_TWO_IMAGES);
}

nmbResult nmbElementMultiplyu8s16V(NMB_SOURCES(uint8_t, uint8_t), int32_t shift, nmbOverflowPolicy policy,
                                   NMB_RESULT(int16_t))
{
    const int16x8_t left = vdupq_n_s16(leftShift(shift));
    const auto product = [=](auto saturate) {
        return inVectors<8>([=](uint8x8_t a, uint8x8_t b) {
            const uint16x8_t p = vmull_u8(a, b);
            return saturate ? vminq_u16(vqrshlq_u16(p, left), vdupq_n_u16(INT16_MAX)) : vrshlq_u16(p, left);
        });
    };
    return applyUnder(shift > 0 ? 0 : policy, product, NMB_TWO_IMAGES);
}

nmbResult nmbElementMultiplys16V(NMB_SOURCES(int16_t, int16_t), int32_t shift, nmbOverflowPolicy policy,
                                 NMB_RESULT(int16_t))
{
    if (shift > 0) {
        const auto quotient = [=](auto saturate) {
            const auto half = [=](int16x4_t a, int16x4_t b) {
                const int32x4_t q = quotients(a, b, shift);
                return saturate ? vqmovn_s32(q) : vmovn_s32(q);
            };
            return inVectors<8>([=](int16x8_t a, int16x8_t b) { return inHalves(half, a, b); });
        };
        return applyUnder(policy, quotient, NMB_TWO_IMAGES);
    }
    const int left = leftShift(shift);
    const auto product = [=](auto saturate) {
        const auto half = [=](int16x4_t a, int16x4_t b) {
            return vqmovn_s32(vshlq_s32(vmull_s16(a, b), vdupq_n_s32(left)));
        };
        return inVectors<8>([=](int16x8_t a, int16x8_t b) {
            return saturate ? inHalves(half, a, b) : vshlq_s16(vmulq_s16(a, b), vdupq_n_s16(left));
        });
    };
    return applyUnder(policy, product, NMB_TWO_IMAGES);
}

nmbResult nmbMultiplyScalars16V(NMB_SOURCE(int16_t), int16_t scalar, int32_t shift, NMB_RESULT(int16_t))
{
    // If scalar / 2^shift lies between -1 and 1, it is a fraction in Q15: vqrdmulhq multiplies by it, rounds
    // and shifts in one instruction.
    const int32_t fraction = shift > 0 && shift < 16 ? scalar * (1 << (15 - shift)) : INT32_MAX;
    if (fraction == int16_t(fraction)) {
        const auto product = [=](int16x8_t a) { return vqrdmulhq_n_s16(a, int16_t(fraction)); };
        return apply(inVectors<8>(product), NMB_ONE_IMAGE);
    }
    if (shift < 0) {
        // A product that saturates before the shift to the left would also do so after it.
        const auto half = [=](int16x4_t a) { return vqmovn_s32(vmull_n_s16(a, scalar)); };
        const auto product = [=](int16x8_t a) {
            return vqshlq_s16(inHalves(half, a), vdupq_n_s16(leftShift(shift)));
        };
        return apply(inVectors<8>(product), NMB_ONE_IMAGE);
    }
    const auto half = [=](int16x4_t a) { return vqmovn_s32(quotients(a, vdup_n_s16(scalar), shift)); };
    return apply(inVectors<8>([=](int16x8_t a) { return inHalves(half, a); }), NMB_ONE_IMAGE);
}

void nmbElementMultiplyu8u16V(NMB_SOURCES(uint8_t, uint8_t), NMB_RESULT(uint16_t))
{
    apply(inVectors<8>([](uint8x8_t a, uint8x8_t b) { return vmull_u8(a, b); }), NMB_TWO_IMAGES);
}

void nmbElementMultiplyf32V(NMB_SOURCES(float, float), NMB_RESULT(float))
{
    apply(inVectors<4, 2>(std::multiplies<>()), NMB_TWO_IMAGES);
}

nmbResult nmbMultiplyScalarf32V(NMB_SOURCE(float), float scalar, NMB_RESULT(float))
{
    return apply(inVectors<4, 8>([=](auto a) { return a * scalar; }), NMB_ONE_IMAGE);
}

// The sum of two images with weights in units of 1/256. The weights may add up to 256 at most, so that a
// weighted sum of two bytes fits 16 unsigned bits.
template <class... Images>
static nmbResult blend(uint8_t first, uint8_t second, Images... images)
{
    if (first == 128 && second == 128)
        return apply(inVectors<16>([](uint8x16_t a, uint8x16_t b) { return vrhaddq_u8(a, b); }), images...);
    const uint8x8_t a8 = vdup_n_u8(first), b8 = vdup_n_u8(second);
    const auto blended = [=](uint8x8_t a, uint8x8_t b) {
        return vrshrn_n_u16(vmlal_u8(vmull_u8(a, a8), b, b8), 8);
    };
    return apply(inSixteens(blended), images...);
}

nmbResult nmbAddWeightedu8V(NMB_SOURCES(uint8_t, uint8_t), float alpha, float beta, NMB_RESULT(uint8_t))
{
    const int16_t first = fixedWeight(alpha), second = fixedWeight(beta);
    if (first == uint8_t(first) && second == uint8_t(second) && first + second <= 256)
        return blend(uint8_t(first), uint8_t(second), NMB_TWO_IMAGES);
    const auto half = [=](int16x4_t a, int16x4_t b) {
        const int32x4_t sum = vmlal_n_s16(vmull_n_s16(a, first), b, second);
        return vqshrn_n_s32(vaddq_s32(sum, vdupq_n_s32(128)), 8);
    };
    const auto weighted = [=](uint8x8_t a, uint8x8_t b) {
        const auto wide = [](uint8x8_t v) { return vreinterpretq_s16_u16(vmovl_u8(v)); };
        return vqmovun_s16(inHalves(half, wide(a), wide(b)));
    };
    return apply(inSixteens(weighted), NMB_TWO_IMAGES);
}

nmbResult nmbAddSquaredu8u16V(NMB_SOURCES(uint8_t, uint16_t), int32_t shift, NMB_RESULT(uint16_t))
{
    const int16x8_t left = vdupq_n_s16(leftShift(shift));
    const auto squared = [=](uint8x8_t a, uint16x8_t b) {
        return vqaddq_u16(vqrshlq_u16(vmull_u8(a, a), left), b);
    };
    return apply(inVectors<8>(squared), NMB_TWO_IMAGES);
}

void nmbImageDiffu8V(NMB_DIFFERENCE(uint8_t, uint8_t))
{
    apply(byteDifference(saturated), NMB_TWO_ALIKE);
}

void nmbImageDiffs16V(NMB_DIFFERENCE(int16_t, int16_t))
{
    apply(shortDifference(saturated), NMB_TWO_ALIKE);
}

void nmbImageDifff32V(NMB_DIFFERENCE(float, float))
{
    apply(inVectors<4, 2>(std::minus<>()), NMB_TWO_ALIKE);
}

void nmbImageDiffu8f32V(NMB_DIFFERENCE(uint8_t, float))
{
    const auto difference = [](uint8x8_t a, uint8x8_t b) {
        const int16x8_t d = vreinterpretq_s16_u16(vsubl_u8(a, b));
        return float32x4x2_t{
            {vcvtq_f32_s32(vmovl_s16(vget_low_s16(d))), vcvtq_f32_s32(vmovl_s16(vget_high_s16(d)))}};
    };
    apply(inVectors<8>(difference), NMB_TWO_ALIKE);
}

void nmbImageDiffu8s8V(NMB_DIFFERENCE(uint8_t, int8_t))
{
    const auto difference = [](uint8x16_t a, uint8x16_t b) {
        return vsubq_u8(vshrq_n_u8(a, 1), vshrq_n_u8(b, 1));
    };
    apply(inVectors<16>(difference), NMB_TWO_ALIKE);
}
