// Routines that the library offers under their own names beside its functions.
#pragma once

#include "nimbro/transforms.h"

NIMBRO_BEGIN

// The cosine transforms of one block, in both variants. Strides are in bytes.
NIMBRO_API void jpege_engine_sw_fdct_u8(const uint8_t* src, int16_t* dst, uint32_t srcStride,
                                        uint32_t dstStride);
NIMBRO_API void jpege_engine_sw_fdct_u8V(const uint8_t* src, int16_t* dst, uint32_t srcStride,
                                         uint32_t dstStride);
NIMBRO_API void jpegd_engine_sw_idct_8x8_s16(const int16_t* src, uint8_t* dst, uint32_t srcStride,
                                             uint32_t dstStride);
NIMBRO_API void jpegd_engine_sw_idct_8x8_s16V(const int16_t* src, uint8_t* dst, uint32_t srcStride,
                                              uint32_t dstStride);

// Factors of the Fourier transforms: words of a real part, low, and an imaginary one, in units of 1 / 32768
NIMBRO_API extern const uint32_t Wtwiddles[3072];
NIMBRO_API extern const uint32_t Wtwiddles2[1025];
NIMBRO_API extern const uint32_t COSSINTABLE[257]; // half a turn

NIMBRO_API float fix2float(int32_t value, uint32_t fracBits);
NIMBRO_API uint32_t bitrev(int32_t x, int32_t bits);
// Steps of the transforms on two and four complex numbers. The third leaves out the factors that follow it.
NIMBRO_API void Radix2BTFLYsc32(int32_t* p);
NIMBRO_API void Radix4BTFLYsc32(int32_t* p);
NIMBRO_API void Radix4BTFLYqv3sc32(int32_t* p);

// The smaller and the larger number
NIMBRO_API int32_t min1(int32_t a, int32_t b);
NIMBRO_API int32_t max1(int32_t a, int32_t b);

NIMBRO_END
