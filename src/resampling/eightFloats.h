// Eight neighbouring pixels as floats
#pragma once

#include "lanes/numbers.h"

namespace nmb::resampling {

struct EightFloats {
    float32x4_t low, high;

    EightFloats(float32x4_t low, float32x4_t high) : low(low), high(high) {}
    explicit EightFloats(uint16x8_t numbers)
        : low(toFloat(vget_low_u16(numbers))), high(toFloat(vget_high_u16(numbers)))
    {
    }
    explicit EightFloats(uint8x8_t bytes) : EightFloats(vmovl_u8(bytes)) {}
    explicit EightFloats(const float* from) : EightFloats(vld1q_f32(from), vld1q_f32(from + 4)) {}

    friend EightFloats operator*(EightFloats a, EightFloats b)
    {
        return {vmulq_f32(a.low, b.low), vmulq_f32(a.high, b.high)};
    }
    friend EightFloats operator*(EightFloats a, float b)
    {
        return {vmulq_n_f32(a.low, b), vmulq_n_f32(a.high, b)};
    }
    friend EightFloats operator+(EightFloats a, EightFloats b)
    {
        return {vaddq_f32(a.low, b.low), vaddq_f32(a.high, b.high)};
    }

    void store(float* to) const
    {
        vst1q_f32(to, low);
        vst1q_f32(to + 4, high);
    }

    // Saturates. Numbers can be negative: rounding errors can give the last column of a wide image a negative
    // weight.
    uint8x8_t rounded() const
    {
        const auto half = [](float32x4_t numbers) {
            return vqmovun_s32(toWords(vaddq_f32(numbers, vdupq_n_f32(0.5f))));
        };
        return vqmovn_u16(vcombine_u16(half(low), half(high)));
    }
};

} // namespace nmb::resampling
