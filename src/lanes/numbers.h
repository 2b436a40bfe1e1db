// Between integers and floating point, in vectors. All conversions are signed: processors other than ARM have
// no others.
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

// Towards zero, from numbers that fit: hosts would look for the others one by one.
inline int32x4_t toWords(float32x4_t numbers)
{
    return __builtin_convertvector(numbers, int32x4_t);
}

inline uint16x4_t truncated(float32x4_t numbers)
{
    return vmovn_u32(vreinterpretq_u32_s32(toWords(numbers)));
}

} // namespace nmb
