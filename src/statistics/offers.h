// What other folders of src/ may use of statistics/, besides its public functions.
#pragma once

#include "nimbro/statistics.h"

NIMBRO_BEGIN

/* The portable variants of nmbImageMoments. */
__typeof__(nmbImageMomentsu8) nmbImageMomentsu8C;
__typeof__(nmbImageMomentss32) nmbImageMomentss32C;
__typeof__(nmbImageMomentsf32) nmbImageMomentsf32C;

/* Portable (C) and vector (V) variants of the integral functions for patches and for lines. Those with
 * "Packed" in their name have no srcStride: the image's rows must be packed. */
void nmbIntegratePatchu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint32_t patchX, uint32_t patchY, uint32_t patchW, uint32_t patchH,
                          uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut);
void nmbIntegrateImageLine64u8C(const uint8_t* imageIn, uint16_t* intgrl, uint32_t* intgrlSqrd);
void nmbIntegrateImageLine64u8V(const uint8_t* imageIn, uint16_t* intgrl,
                                uint32_t* intgrlSqrd) __asm__("nmbV15");
void nmbIntegratePackedPatch12x12u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t patchX, uint32_t patchY, uint32_t* intgrlImgOut,
                                     uint32_t* intgrlSqrdImgOut) __asm__("nmbV13");
void nmbIntegratePackedPatch18x18u8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t patchX, uint32_t patchY, uint32_t* intgrlImgOut,
                                     uint32_t* intgrlSqrdImgOut) __asm__("nmbV14");

NIMBRO_END
