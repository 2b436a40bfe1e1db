// Conversions between integers and floating point, in vectors. They go through signed integers, because
// desktop processors have no instructions for unsigned ones.
#pragma once

#include "lanes/neon.h"

namespace nmb {

// The largest float below 1/2. Adding it before truncating rounds halves up. With 1/2 itself, 0.49999997
// would become 1.
constexpr float belowHalf = 0x1.fffffep-2f;

inline float32x4_t toFloat(uint16x4_t numbers)
{
    return vcvtq_f32_s32(vreinterpretq_s32_u32(vmovl_u16(numbers)));
}

// Rounds towards zero. The numbers must fit 32 signed bits: vcvtq_s32_f32, which saturates, is slower on
// desktops.
inline int32x4_t toWords(float32x4_t numbers)
{
    return __builtin_convertvector(numbers, int32x4_t);
}

// Rounds towards zero and keeps the low 16 bits.
inline uint16x4_t truncated(float32x4_t numbers)
{
    return vmovn_u32(vreinterpretq_u32_s32(toWords(numbers)));
}

} // namespace nmb
