/* Dot products, distances of descriptors, matrix products, and the magnitude and phase of gradients. */
#ifndef NIMBRO_PRODUCTS_H
#define NIMBRO_PRODUCTS_H

#include "nimbro/frame.h"

NIMBRO_BEGIN

/* The dot product of two vectors. Integer sums wrap at 32 bits. Without a vector the result is -1, of u8
 * vectors 0. */
NIMBRO_API int32_t nmbDotProducts8(const int8_t* a, const int8_t* b, uint32_t len);
NIMBRO_API uint32_t nmbDotProductu8(const uint8_t* a, const uint8_t* b, uint32_t len);
NIMBRO_API float nmbDotProductf32(const float* a, const float* b, uint32_t len);

/* The same for vectors of 36, 64 or 128 elements. */
NIMBRO_API int32_t nmbDotProduct36x1s8(const int8_t* a, const int8_t* b);
NIMBRO_API uint32_t nmbDotProduct36x1u8(const uint8_t* a, const uint8_t* b);
NIMBRO_API int32_t nmbDotProduct64x1s8(const int8_t* a, const int8_t* b);
NIMBRO_API uint32_t nmbDotProduct64x1u8(const uint8_t* a, const uint8_t* b);
NIMBRO_API int32_t nmbDotProduct128x1s8(const int8_t* a, const int8_t* b);
NIMBRO_API uint32_t nmbDotProduct128x1u8(const uint8_t* a, const uint8_t* b);

/* The dot products of A with B, C, D and E, in this order. */
NIMBRO_API void nmbDotProduct36x4s8(const int8_t* A, const int8_t* B, const int8_t* C, const int8_t* D,
                                    const int8_t* E, int32_t* dotProducts);
NIMBRO_API void nmbDotProduct36x4u8(const uint8_t* A, const uint8_t* B, const uint8_t* C, const uint8_t* D,
                                    const uint8_t* E, uint32_t* dotProducts);
NIMBRO_API void nmbDotProduct64x4s8(const int8_t* A, const int8_t* B, const int8_t* C, const int8_t* D,
                                    const int8_t* E, int32_t* dotProducts);
NIMBRO_API void nmbDotProduct64x4u8(const uint8_t* A, const uint8_t* B, const uint8_t* C, const uint8_t* D,
                                    const uint8_t* E, uint32_t* dotProducts);
NIMBRO_API void nmbDotProduct128x4s8(const int8_t* A, const int8_t* B, const int8_t* C, const int8_t* D,
                                     const int8_t* E, int32_t* dotProducts);
NIMBRO_API void nmbDotProduct128x4u8(const uint8_t* A, const uint8_t* B, const uint8_t* C, const uint8_t* D,
                                     const uint8_t* E, uint32_t* dotProducts);

/* The dot products of A with four vectors, each times invLengthA and its own element of invLengthsB: the
 * cosines of the angles between them when these are the inverse lengths. */
NIMBRO_API void nmbDotProductNorm36x4s8(const int8_t* A, float invLengthA, const int8_t* vB0,
                                        const int8_t* vB1, const int8_t* vB2, const int8_t* vB3,
                                        const float* invLengthsB, float* dotProducts);
NIMBRO_API void nmbDotProductNorm36x4u8(const uint8_t* A, float invLengthA, const uint8_t* vB0,
                                        const uint8_t* vB1, const uint8_t* vB2, const uint8_t* vB3,
                                        const float* invLengthsB, float* dotProducts);
NIMBRO_API void nmbDotProductNorm64x4s8(const int8_t* A, float invLengthA, const int8_t* vB0,
                                        const int8_t* vB1, const int8_t* vB2, const int8_t* vB3,
                                        const float* invLengthsB, float* dotProducts);
NIMBRO_API void nmbDotProductNorm64x4u8(const uint8_t* A, float invLengthA, const uint8_t* vB0,
                                        const uint8_t* vB1, const uint8_t* vB2, const uint8_t* vB3,
                                        const float* invLengthsB, float* dotProducts);
NIMBRO_API void nmbDotProductNorm128x4s8(const int8_t* A, float invLengthA, const int8_t* vB0,
                                         const int8_t* vB1, const int8_t* vB2, const int8_t* vB3,
                                         const float* invLengthsB, float* dotProducts);
NIMBRO_API void nmbDotProductNorm128x4u8(const uint8_t* A, float invLengthA, const uint8_t* vB0,
                                         const uint8_t* vB1, const uint8_t* vB2, const uint8_t* vB3,
                                         const float* invLengthsB, float* dotProducts);

/* The dot products of an 8 x 8 patch with windows of an image whose rows are imgW bytes apart. Pixel (nX, nY)
 * is element (4, 4) of the first window. 8x8: nNum windows to the right of each other. 11x12: 11 rows of 12
 * windows. All windows must lie in the image. */
NIMBRO_API void nmbDotProduct8x8u8(const uint8_t* ptch, const uint8_t* img, uint32_t imgW, uint32_t imgH,
                                   int32_t nX, int32_t nY, uint32_t nNum, uint32_t* dotProducts);
NIMBRO_API void nmbDotProduct11x12u8(const uint8_t* ptch, const uint8_t* img, uint32_t imgW, uint32_t imgH,
                                     int32_t nX, int32_t nY, uint32_t* dotProducts);

/* The cross products of N pairs of 3-vectors, packed one behind the other; c may be a or b. */
NIMBRO_API nmbResult nmbCrossProduct3x1f32(const float* a, const float* b, float* c, uint32_t N);

/* The squared distances of vectors scaled to unit length: |2 - 2 (a . b) invLenA invLenB| for each b. Of 36
 * elements the vector implementations leave out the absolute value: the distance of equal vectors may come
 * out a little below 0. */
NIMBRO_API void nmbSumOfSquaredDiffs36x4s8(const int8_t* A, float invLenA, const int8_t* B, const int8_t* C,
                                           const int8_t* D, const int8_t* E, const float* invLenB,
                                           float* distances);
NIMBRO_API void nmbSumOfSquaredDiffs36xNs8(const int8_t* A, float invLenA, const int8_t* const* B,
                                           const float* invLenB, uint32_t numB, float* distances);
NIMBRO_API void nmbSumOfSquaredDiffsu8(const uint8_t* a, float invLenA, uint32_t dim,
                                       const uint8_t* const* bList, const float* invLenB, uint32_t numB,
                                       float* distances);
NIMBRO_API void nmbSumOfSquaredDiffss8(const int8_t* a, float invLenA, uint32_t dim,
                                       const int8_t* const* bList, const float* invLenB, uint32_t numB,
                                       float* distances);
NIMBRO_API void nmbSumOfSquaredDiffsf32(const float* a, float invLenA, uint32_t dim,
                                        const float* const* bList, const float* invLenB, uint32_t numB,
                                        float* distances);

/* Eight scores in ascending order. The portable implementation also sorts each half of inScores. */
NIMBRO_API void nmbSort8Scoresf32(float* inScores, float* outScores);

/* Scales vectors of 36 elements to the length targetNorm, given their inverse lengths. A non-zero value at
 * stopFlag, which another thread may set, ends the work early; it may be null. Returns 0, -1 for a null
 * pointer. */
NIMBRO_API int nmbVecNormalize36s8f32(const int8_t* src, uint32_t srcStride, const float* invLengths,
                                      uint32_t numVectors, float targetNorm, float* dst,
                                      const uint32_t* stopFlag);

/* The matrix product src1 x src2. src2 has src1Width rows; dst has src1Height rows and src2Width columns. */
NIMBRO_API void nmbMatrixMultiplys8s32(const int8_t* src1, uint32_t src1Width, uint32_t src1Height,
                                       uint32_t src1Stride, const int8_t* src2, uint32_t src2Width,
                                       uint32_t src2Stride, int32_t* dst, uint32_t dstStride);
NIMBRO_API void nmbMatrixMultiplyf32(const float* src1, uint32_t src1Width, uint32_t src1Height,
                                     uint32_t src1Stride, const float* src2, uint32_t src2Width,
                                     uint32_t src2Stride, float* dst, uint32_t dstStride);

/* The sum of the products of two images' elements; 0 for bad arguments. u8: at most 65536 elements. */
NIMBRO_API uint32_t nmbBlockDotProductu8(const uint8_t* src1, uint32_t width, uint32_t height,
                                         uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride);
NIMBRO_API float nmbBlockDotProductf32(const float* src1, uint32_t width, uint32_t height,
                                       uint32_t src1Stride, const float* src2, uint32_t src2Stride);

/* The length of each pixel's vector (src1, src2), at most one below the true one rounded down. */
NIMBRO_API nmbResult nmbMagnitudes16(const int16_t* src1, uint32_t width, uint32_t height,
                                     uint32_t src1Stride, const int16_t* src2, uint32_t src2Stride,
                                     int16_t* dst, uint32_t dstStride);
/* Its direction in 1/256 turns: 0 along src1, 64 along src2. */
NIMBRO_API nmbResult nmbPhases16(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                                 const int16_t* src2, uint32_t src2Stride, uint8_t* dst, uint32_t dstStride);

NIMBRO_END

#endif
