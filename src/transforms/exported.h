// Routines that the library exports by their names, beside its public functions.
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

// Complex factors of the Fourier transforms. Each word has the real part in its lower half and the imaginary
// part in its upper one, in units of 1 / 32768.
NIMBRO_API extern const uint32_t Wtwiddles[3072];
NIMBRO_API extern const uint32_t Wtwiddles2[1025];
NIMBRO_API extern const uint32_t COSSINTABLE[257]; // cosines and sines from 0 to 180 degrees

NIMBRO_API float fix2float(int32_t value, uint32_t fracBits);
NIMBRO_API uint32_t bitrev(int32_t x, int32_t bits);
// Butterflies of two and of four complex numbers, in place. Radix4BTFLYqv3sc32 is that of all passes but the
// last: its results, except the first, are still to be multiplied by factors from Wtwiddles.
NIMBRO_API void Radix2BTFLYsc32(int32_t* p);
NIMBRO_API void Radix4BTFLYsc32(int32_t* p);
NIMBRO_API void Radix4BTFLYqv3sc32(int32_t* p);

NIMBRO_API int32_t min1(int32_t a, int32_t b);
NIMBRO_API int32_t max1(int32_t a, int32_t b);

NIMBRO_END
