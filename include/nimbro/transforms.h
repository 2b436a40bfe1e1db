/* Cosine, wavelet and Fourier transforms of images. */
#ifndef NIMBRO_TRANSFORMS_H
#define NIMBRO_TRANSFORMS_H

#include "nimbro/core.h"

NIMBRO_BEGIN

/* Strides are in bytes, and 0 means packed rows. Functions that return nothing log arguments that they reject
 * and write nothing. */

/* The cosine transform of JPEG. Each block of 8 x 8 pixels becomes 64 coefficients at the same place. A
 * coefficient's row in the block is its vertical frequency, its column the horizontal one.
 *
 * Where the image doesn't fill the last blocks, its last pixels are repeated. dst has srcHeight rows, but
 * they hold whole blocks: srcWidth rounded up to a multiple of 8. With a dstStride that is too small for
 * this, nothing is written.
 *
 * Coefficients of the portable and the vector variant may differ by 1, as may the pixels of nmbIDCTs16. */
NIMBRO_API void nmbDCTu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                         int16_t* dst, uint32_t dstStride);
/* Calculates an image back from the coefficients of nmbDCTu8. Nothing is written unless width and height are
 * multiples of 8. */
NIMBRO_API void nmbIDCTs16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint8_t* dst, uint32_t dstStride);

/* The result of a wavelet transform is as large as the image and has four parts:
 *
 * upper left, the image at half its size and twice its brightness (the low frequencies); upper right, its
 * changes along the rows; lower left, those down the columns; lower right, those in both directions (the high
 * frequencies). Where the width or height is odd, the left or the upper parts have the additional column or
 * row. */

/* One level of Haar's wavelet transform of an 8-bit image. */
NIMBRO_API void nmbDWTHaaru8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             int16_t* dst, uint32_t dstStride);
/* One level of the wavelet transform with LeGall's 5/3 filters. Its results fit in 16 bits for pixels from 0
 * to 10000, or from -7000 to 7000. Beyond that, as in pictures of 14 or 16 bits, they can overflow, and the
 * inverse transform gives wrong pixels. */
NIMBRO_API void nmbDWT53Tabs16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               int16_t* dst, uint32_t dstStride);

/* With rows and columns exchanged, dst has srcWidth rows of srcHeight numbers. */

/* Haar's wavelet transform, with rows and columns exchanged. */
NIMBRO_API void nmbDWTHaarTransposeu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, int16_t* dst, uint32_t dstStride);
/* Another name of nmbDWTHaarTransposeu8. */
NIMBRO_API void nmbDWTHarrTransposeu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, int16_t* dst, uint32_t dstStride);
/* The wavelet transform with 5/3 filters, with rows and columns exchanged. src needs at least two rows. */
NIMBRO_API void nmbDWT53TabTransposes16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, int16_t* dst, uint32_t dstStride);

/* The inverse transforms give the image up to rounding. srcWidth and srcHeight are the size of src. Those
 * called Transpose exchange rows and columns back. */

/* Calculates an image back from the result of nmbDWTHaaru8. */
NIMBRO_API void nmbIDWTHaars16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               uint8_t* dst, uint32_t dstStride);
/* Calculates an image back from the result of nmbDWT53Tabs16. */
NIMBRO_API void nmbIDWT53Tabs16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                int16_t* dst, uint32_t dstStride);
/* Calculates an image back from the result of nmbDWTHaarTransposeu8. */
NIMBRO_API void nmbIDWTHaarTransposes16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Another name of nmbIDWTHaarTransposes16. */
NIMBRO_API void nmbIDWTHarrTransposes16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Calculates an image back from the result of nmbDWT53TabTransposes16. */
NIMBRO_API void nmbIDWT53TabTransposes16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, int16_t* dst, uint32_t dstStride);

/* Reduces noise, between a wavelet transform and its inverse. edgeMap is the result of nmbDWTHaaru8 or
 * nmbDWT53Tabs16. Its high frequencies are weakened, but less where the low ones show an edge.
 *
 * Each high frequency is multiplied by (baseWeight + edgeGain * strength) / 32768. The strength of an edge is
 * about four times the difference between neighbouring low frequencies, and at most edgeCap. No value loses
 * more than sideLimit, or diagonalLimit in the lower right part. An edgeCap of 0 changes nothing. */
NIMBRO_API void nmbEdgeWeightings16(int16_t* edgeMap, uint32_t edgeMapWidth, uint32_t edgeMapHeight,
                                    uint32_t edgeMapStride, uint32_t baseWeight, int32_t edgeCap,
                                    uint32_t sideLimit, uint32_t diagonalLimit, uint32_t edgeGain);

/* The Fourier transform: dst gets a complex number for each pixel, the real part first, in rows of 2 *
 * srcWidth floats. The first number is the sum of all pixels. Width and height must be powers of two up to
 * 4096. */
NIMBRO_API nmbResult nmbFFTu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              float* dst, uint32_t dstStride);
/* Calculates an image back from its Fourier transform, in whole levels from 0 to 255. srcWidth counts floats:
 * it is twice the image's width. Fractions of the numbers in src are dropped first. */
NIMBRO_API nmbResult nmbIFFTf32(const float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint8_t* dst, uint32_t dstStride);

NIMBRO_END

#endif
