// Rounding, random numbers, medians and dot products.
#pragma once

#include "core/convert.h"

#include <cstdint>

// Rounds to the nearest integer, halves away from zero.
template <class Integer>
Integer myrRound(float value)
{
    return nmb::toInteger<Integer>(double(value) + (value < 0 ? -0.5 : 0.5));
}

// One random generator for the whole process. A positive argument seeds it and returns 0; otherwise returns a
// number from 1 to 2^31 - 2.
int32_t myrRandom(int32_t seed);
void myrShuffle(uint32_t* values, uint32_t count);

// The median; for an even count, the lower of the two middle values. Reorders the values. The count is at
// least 1.
float myrSelectMedianFloat(float* values, uint32_t count);
uint32_t myrSelectMedianU32(uint32_t* values, uint32_t count);

// Dot products. The 32-bit results wrap on overflow.
int32_t myrDot8x16(const int8_t* a, const int16_t* b, uint32_t count);
int32_t myrDot16x16(const int16_t* a, const int16_t* b, uint32_t count);
int64_t myrDot16x16To64(const int16_t* a, const int16_t* b, uint32_t count);
