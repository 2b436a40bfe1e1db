// What other themes may use of this one, besides its public functions.
#pragma once

#include "nimbro/statistics.h"

NIMBRO_BEGIN

/* The portable variants of the moments. */
__typeof__(nmbImageMomentsu8) nmbImageMomentsu8C;
__typeof__(nmbImageMomentss32) nmbImageMomentss32C;
__typeof__(nmbImageMomentsf32) nmbImageMomentsf32C;

/* Variants of the public functions for patches and lines. Those for packed patches have no stride: the
 * image's rows are packed. */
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
