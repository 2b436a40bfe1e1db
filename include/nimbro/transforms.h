/* Cosine, wavelet and Fourier transforms. */
#ifndef NIMBRO_TRANSFORMS_H
#define NIMBRO_TRANSFORMS_H

#include "nimbro/core.h"

NIMBRO_BEGIN

/* Strides are in bytes; 0 means packed rows unless a function says otherwise. Functions without a result log
 * what they reject and write nothing. */

/* The cosine transform of JPEG, in blocks of 8 x 8 where they lie in the image: vertical frequencies go down,
 * horizontal ones to the right. Rows of coefficients hold whole blocks: dstStride must have room for the
 * width rounded up to a multiple of 8, or nothing is written. An image of other sizes goes on with its last
 * pixels; of the lowest blocks only srcHeight rows are written. */
NIMBRO_API void nmbDCTu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                         int16_t* dst, uint32_t dstStride);
/* Back to the image. Nothing is written unless the sizes are multiples of 8. */
NIMBRO_API void nmbIDCTs16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride);

/* One level of a wavelet transform: Haar's for bytes, or the 5/3 filters of LeGall for larger numbers. Of
 * srcWidth columns the first half, rounded up, becomes those of low frequencies, the others those of high
 * ones, and so with the rows: the upper left quarter is the image at half its size and twice its brightness.
 */
NIMBRO_API void nmbDWTHaaru8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             int16_t* dst, uint32_t dstStride);
NIMBRO_API void nmbDWT53Tabs16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               int16_t* dst, uint32_t dstStride);
/* The same with rows and columns exchanged: dst has srcWidth rows of srcHeight columns. The 5/3 form needs
 * two rows. nmbDWTHarrTransposeu8 is another name. */
NIMBRO_API void nmbDWTHaarTransposeu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, int16_t* dst, uint32_t dstStride);
NIMBRO_API void nmbDWTHarrTransposeu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, int16_t* dst, uint32_t dstStride);
NIMBRO_API void nmbDWT53TabTransposes16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, int16_t* dst, uint32_t dstStride);
/* Back to the image, up to rounding. Those that exchange rows and columns take what the others of their kind
 * give: srcWidth and srcHeight are those of the frequencies. */
NIMBRO_API void nmbIDWTHaars16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbIDWT53Tabs16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                int16_t* dst, uint32_t dstStride);
NIMBRO_API void nmbIDWTHaarTransposes16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbIDWTHarrTransposes16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbIDWT53TabTransposes16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, int16_t* dst, uint32_t dstStride);

/* Weakens high frequencies, in place, among those that nmbDWTHaaru8 and nmbDWT53Tabs16 give. Each is
 * multiplied by baseWeight / 32768, and by edgeGain / 32768 more for each unit of the edge that the low
 * frequencies have there, of at most edgeCap; it loses no more than sideLimit, or diagonalLimit where both
 * directions are high. An edgeCap of 0 changes nothing. */
NIMBRO_API void nmbEdgeWeightings16(int16_t* edgeMap, uint32_t edgeMapWidth, uint32_t edgeMapHeight,
                                    uint32_t edgeMapStride, uint32_t baseWeight, int32_t edgeCap,
                                    uint32_t sideLimit, uint32_t diagonalLimit, uint32_t edgeGain);

/* The Fourier transform: a complex number for each pixel, the real part first. Sizes are powers of two up to
 * 4096. */
NIMBRO_API nmbResult nmbFFTu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              float* dst, uint32_t dstStride);
/* Back to the image, to the nearest level. srcWidth counts single numbers, so it is twice that of the image.
 * Fractions in src don't count. */
NIMBRO_API nmbResult nmbIFFTf32(const float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint8_t* dst, uint32_t dstStride);

NIMBRO_END

#endif
