// What one theme defines for others beside its public functions.
#pragma once

#include "nimbro/arithmetic.h"
#include "nimbro/edges.h"
#include "nimbro/filters.h"

NIMBRO_BEGIN

/* ---- Arithmetic ---- */

/* Both variants of the patch's dot products. */
__typeof__(nmbDotProduct8x8u8) nmbDotProduct8x8u8C;
__typeof__(nmbDotProduct8x8u8) nmbDotProduct8x8u8V __asm__("nmbV2b");

/* ---- Analysis ---- */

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

/* ---- Filters ---- */

/* Both variants of the convolution and of the threshold, for implementations that stay in their own. */
NIMBRO_API __typeof__(nmbFilterConvSepMxNs16) nmbFilterConvSepMxNs16C;
NIMBRO_API __typeof__(nmbFilterConvSepMxNs16) nmbFilterConvSepMxNs16V __asm__("nmbVz06");
NIMBRO_API __typeof__(nmbFilterThresholdu8_v2) nmbFilterThresholdu8C;
NIMBRO_API __typeof__(nmbFilterThresholdu8_v2) nmbFilterThresholdu8V __asm__("nmbV1g");

/* ---- Edges ---- */

/* The vector variants of planar Sobel gradients. */
__typeof__(nmbImageGradientSobelPlanars8_v2) nmbImageGradientSobelPlanars8V __asm__("nmbV6a");
__typeof__(nmbImageGradientSobelPlanars16_v2) nmbImageGradientSobelPlanars16V __asm__("nmbV6b");
__typeof__(nmbImageGradientSobelPlanarf32_v2) nmbImageGradientSobelPlanarf32V __asm__("nmbV6c");

NIMBRO_END

namespace nmb {

// nmbFilterGaussian3x3u8_v2 for images of any width from 2. It logs under the name of the function given.
void smooth3x3(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
               uint32_t dstStride, int32_t blurBorder, const char* function = "nmbFilterGaussian3x3u8_v2");
// Whether each of its calls shows: in the trace, or to another library. Its callers then make one for each
// row; else they may smooth more at once.
bool isSmoothing3x3Seen();

} // namespace nmb
