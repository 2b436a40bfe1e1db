// What this theme defines for others beside its public functions.
#pragma once

#include "nimbro/export.h"

#include <stdint.h>

NIMBRO_BEGIN

/* Packed winWidth x winHeight values around a point between the pixels; beyond its border the image goes on
 * as there. Returns -1 for an empty window. */
int32_t getRectSubPix(const uint8_t* src, int32_t srcWidth, int32_t srcHeight, int32_t srcStride, float* dst,
                      int32_t winWidth, int32_t winHeight, float centerX, float centerY);

/* Integrals of patches in both variants, with the width as the stride where there is none; the public
 * functions' other rules apply. */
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
