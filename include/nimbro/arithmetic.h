/* Arithmetic and logic on images, products and distances of vectors, bit counts, and pixels moved to other
 * places. */
#ifndef NIMBRO_ARITHMETIC_H
#define NIMBRO_ARITHMETIC_H

#include "nimbro/core.h"

NIMBRO_BEGIN

/* Strides are in bytes, and 0 means packed rows unless a function says otherwise. Functions that return
 * nothing log arguments that they reject and write nothing. */

/* ======== Elements ======== */

/* Element-wise arithmetic and bitwise logic on images, and images filled with one value.
 *
 * Each result depends only on the elements at its own place. dst may therefore be one of the sources, if it
 * has the same element type and stride. For interleaved channels give the elements of a row as the width,
 * three for each pixel of an RGB image; only functions with a value for each channel count pixels. */

/* What happens to results that don't fit the type of dst. */
typedef uint32_t nmbOverflowPolicy;
enum {
    NIMBRO_OVERFLOW_WRAP = 0,    /* the low bits are kept */
    NIMBRO_OVERFLOW_SATURATE = 1 /* the nearest value of the range is stored */
};

/* ---- Sums and differences ---- */

/* src1 + src2, wrapped or saturated as "policy" says. */
NIMBRO_API nmbResult nmbAddu8(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                              const uint8_t* src2, uint32_t src2Stride, nmbOverflowPolicy policy,
                              uint8_t* dst, uint32_t dstStride);
/* src1 + src2, wrapped or saturated as "policy" says. */
NIMBRO_API nmbResult nmbAdds16_v2(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                                  const int16_t* src2, uint32_t src2Stride, nmbOverflowPolicy policy,
                                  int16_t* dst, uint32_t dstStride);
/* src1 + src2 for a u16 and a u8 image, wrapped or saturated as "policy" says. */
NIMBRO_API nmbResult nmbAddu16u8u16(const uint16_t* src1, uint32_t width, uint32_t height,
                                    uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                    nmbOverflowPolicy policy, uint16_t* dst, uint32_t dstStride);
/* src1 - src2, wrapped or saturated as "policy" says. */
NIMBRO_API nmbResult nmbSubtractu8(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                                   const uint8_t* src2, uint32_t src2Stride, nmbOverflowPolicy policy,
                                   uint8_t* dst, uint32_t dstStride);
/* src1 - src2, wrapped or saturated as "policy" says. */
NIMBRO_API nmbResult nmbSubtracts16(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                                    const int16_t* src2, uint32_t src2Stride, nmbOverflowPolicy policy,
                                    int16_t* dst, uint32_t dstStride);
/* src1 - src2 for two u8 images. Every difference fits dst. */
NIMBRO_API nmbResult nmbSubtractu8s16(const uint8_t* src1, uint32_t width, uint32_t height,
                                      uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                      int16_t* dst, uint32_t dstStride);

/* src1 + src2 for two u8 images. Every sum fits dst. */
NIMBRO_API void nmbAddu8u16(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                            const uint8_t* src2, uint32_t src2Stride, uint16_t* dst, uint32_t dstStride);
/* Older form of nmbAdds16_v2: always saturates. */
NIMBRO_API void nmbAdds16(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                          const int16_t* src2, uint32_t src2Stride, int16_t* dst, uint32_t dstStride);
/* src1 + src2. */
NIMBRO_API void nmbAddf32(const float* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                          const float* src2, uint32_t src2Stride, float* dst, uint32_t dstStride);

/* src + scalar, saturated. */
NIMBRO_API nmbResult nmbAddScalars16(const int16_t* src, uint32_t width, uint32_t height, uint32_t srcStride,
                                     int16_t scalar, int16_t* dst, uint32_t dstStride);
/* src + scalar. */
NIMBRO_API nmbResult nmbAddScalarf32(const float* src, uint32_t width, uint32_t height, uint32_t srcStride,
                                     float scalar, float* dst, uint32_t dstStride);

/* In these functions both sources have the same stride. */

/* Older form of nmbImageDiffu8_v2: packed rows only. */
NIMBRO_API void nmbImageDiffu8(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth,
                               uint32_t srcHeight, uint8_t* dst);
/* src1 - src2, with 0 in place of negative differences. */
NIMBRO_API void nmbImageDiffu8_v2(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth,
                                  uint32_t srcHeight, uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* src1 - src2, saturated. */
NIMBRO_API void nmbImageDiffs16(const int16_t* src1, const int16_t* src2, uint32_t srcWidth,
                                uint32_t srcHeight, uint32_t srcStride, int16_t* dst, uint32_t dstStride);
/* src1 - src2. */
NIMBRO_API void nmbImageDifff32(const float* src1, const float* src2, uint32_t srcWidth, uint32_t srcHeight,
                                uint32_t srcStride, float* dst, uint32_t dstStride);
/* src1 - src2 for two u8 images, as floats. */
NIMBRO_API void nmbImageDiffu8f32(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth,
                                  uint32_t srcHeight, uint32_t srcStride, float* dst, uint32_t dstStride);
/* src1 / 2 - src2 / 2, both halves rounded down: every difference fits dst. */
NIMBRO_API void nmbImageDiffu8s8(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth,
                                 uint32_t srcHeight, uint32_t srcStride, int8_t* dst, uint32_t dstStride);

/* ---- Products ---- */

/* Products with a shift: halves are rounded upward, and a negative shift multiplies by 2^-shift. Results that
 * exceed 32 bits may wrap before they are saturated. */

/* src1 * src2 / 2^shift, wrapped or saturated as "policy" says. */
NIMBRO_API nmbResult nmbElementMultiplyu8(const uint8_t* src1, uint32_t width, uint32_t height,
                                          uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                          int32_t shift, nmbOverflowPolicy policy, uint8_t* dst,
                                          uint32_t dstStride);
/* src1 * src2 / 2^shift for two u8 images, wrapped or saturated as "policy" says. */
NIMBRO_API nmbResult nmbElementMultiplyu8s16(const uint8_t* src1, uint32_t width, uint32_t height,
                                             uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                             int32_t shift, nmbOverflowPolicy policy, int16_t* dst,
                                             uint32_t dstStride);
/* src1 * src2 / 2^shift, wrapped or saturated as "policy" says. */
NIMBRO_API nmbResult nmbElementMultiplys16(const int16_t* src1, uint32_t width, uint32_t height,
                                           uint32_t src1Stride, const int16_t* src2, uint32_t src2Stride,
                                           int32_t shift, nmbOverflowPolicy policy, int16_t* dst,
                                           uint32_t dstStride);

/* src * scalar / 2^shift, halves rounded upward, then saturated. A negative shift multiplies by 2^-shift. */
NIMBRO_API nmbResult nmbMultiplyScalars16(const int16_t* src, uint32_t width, uint32_t height,
                                          uint32_t srcStride, int16_t scalar, int32_t shift, int16_t* dst,
                                          uint32_t dstStride);

/* src1 * src2 for two u8 images. Every product fits dst. */
NIMBRO_API void nmbElementMultiplyu8u16(const uint8_t* src1, uint32_t width, uint32_t height,
                                        uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                        uint16_t* dst, uint32_t dstStride);
/* src1 * src2. */
NIMBRO_API void nmbElementMultiplyf32(const float* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                                      const float* src2, uint32_t src2Stride, float* dst, uint32_t dstStride);
/* src * scalar. */
NIMBRO_API nmbResult nmbMultiplyScalarf32(const float* src, uint32_t width, uint32_t height,
                                          uint32_t srcStride, float scalar, float* dst, uint32_t dstStride);

/* src1 * alpha + src2 * beta, saturated: mixes (overlays) two pictures. To sharpen one, take it times 2 and
 * its blurred copy times -1. The weights are rounded to 1/256. They must be at least -128 and below 128. */
NIMBRO_API nmbResult nmbAddWeightedu8(const uint8_t* src1, uint32_t width, uint32_t height,
                                      uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                      float alpha, float beta, uint8_t* dst, uint32_t dstStride);
/* src1 * src1 / 2^shift + src2, saturated. Halves of the quotient are rounded upward. A negative shift
 * multiplies by 2^-shift. */
NIMBRO_API nmbResult nmbAddSquaredu8u16(const uint8_t* src1, uint32_t width, uint32_t height,
                                        uint32_t src1Stride, const uint16_t* src2, uint32_t src2Stride,
                                        int32_t shift, uint16_t* dst, uint32_t dstStride);

/* ---- Absolute differences ---- */

/* In functions with two sources both have the same stride. */

/* |src1 - src2|. */
NIMBRO_API void nmbAbsDiffu8(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth, uint32_t srcHeight,
                             uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* |src1 - src2|. Differences of 2^31 and more wrap. */
NIMBRO_API void nmbAbsDiffs32(const int32_t* src1, const int32_t* src2, uint32_t srcWidth, uint32_t srcHeight,
                              uint32_t srcStride, int32_t* dst, uint32_t dstStride);
/* |src1 - src2|. */
NIMBRO_API void nmbAbsDifff32(const float* src1, const float* src2, uint32_t srcWidth, uint32_t srcHeight,
                              uint32_t srcStride, float* dst, uint32_t dstStride);

/* |src - value|. */
NIMBRO_API void nmbAbsDiffVu8(const uint8_t* src, uint8_t value, uint32_t srcWidth, uint32_t srcHeight,
                              uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* |src - value|. Differences of 2^31 and more wrap. */
NIMBRO_API void nmbAbsDiffVs32(const int32_t* src, int32_t value, uint32_t srcWidth, uint32_t srcHeight,
                               uint32_t srcStride, int32_t* dst, uint32_t dstStride);
/* |src - value|. */
NIMBRO_API void nmbAbsDiffVf32(const float* src, float value, uint32_t srcWidth, uint32_t srcHeight,
                               uint32_t srcStride, float* dst, uint32_t dstStride);

/* |src - value| for three interleaved channels, each with its own value. */
NIMBRO_API void nmbAbsDiffVc3u8(const uint8_t* src, uint8_t value1, uint8_t value2, uint8_t value3,
                                uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
                                uint32_t dstStride);
/* |src - value| for three interleaved channels, each with its own value. Differences of 2^31 and more
 * wrap. */
NIMBRO_API void nmbAbsDiffVc3s32(const int32_t* src, int32_t value1, int32_t value2, int32_t value3,
                                 uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, int32_t* dst,
                                 uint32_t dstStride);
/* |src - value| for three interleaved channels, each with its own value. */
NIMBRO_API void nmbAbsDiffVc3f32(const float* src, float value1, float value2, float value3,
                                 uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, float* dst,
                                 uint32_t dstStride);
/* |src - value| for four interleaved channels, each with its own value. */
NIMBRO_API void nmbAbsDiffVc4u8(const uint8_t* src, uint8_t value1, uint8_t value2, uint8_t value3,
                                uint8_t value4, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint8_t* dst, uint32_t dstStride);
/* |src - value| for four interleaved channels, each with its own value. Differences of 2^31 and more wrap. */
NIMBRO_API void nmbAbsDiffVc4s32(const int32_t* src, int32_t value1, int32_t value2, int32_t value3,
                                 int32_t value4, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                 int32_t* dst, uint32_t dstStride);
/* |src - value| for four interleaved channels, each with its own value. */
NIMBRO_API void nmbAbsDiffVc4f32(const float* src, float value1, float value2, float value3, float value4,
                                 uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, float* dst,
                                 uint32_t dstStride);

/* ---- Bitwise logic ---- */

/* The mask has one byte for each element; without one, with a null pointer, the result is src1 | src2
 * everywhere. Both sources have the same stride. srcStride and dstStride may not be 0; a maskStride of 0
 * applies the mask's first row to every row. */

/* src1 | src2 where the mask isn't 0, and 0 elsewhere. */
NIMBRO_API void nmbBitwiseOru8(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth,
                               uint32_t srcHeight, uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                               const uint8_t* mask, uint32_t maskStride);
/* src1 | src2 where the mask isn't 0, and 0 elsewhere. */
NIMBRO_API void nmbBitwiseOrs32(const int32_t* src1, const int32_t* src2, uint32_t srcWidth,
                                uint32_t srcHeight, uint32_t srcStride, int32_t* dst, uint32_t dstStride,
                                const uint8_t* mask, uint32_t maskStride);

/* src1 & src2. */
NIMBRO_API nmbResult nmbBitwiseAndu8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                     uint8_t* dst, uint32_t dstStride);
/* src1 ^ src2. */
NIMBRO_API nmbResult nmbBitwiseXoru8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                     uint8_t* dst, uint32_t dstStride);
/* ~src. */
NIMBRO_API nmbResult nmbBitwiseNotu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* ---- Images filled with one value ---- */

/* The mask has one byte for each pixel; without one, with a null pointer, all pixels are set. A maskStride of
 * 0 applies the mask's first row to every row. */

/* Sets the pixels to "value" where the mask isn't 0. */
NIMBRO_API void nmbSetElementsu8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                 uint8_t value, const uint8_t* mask, uint32_t maskStride);
/* Sets the pixels to "value" where the mask isn't 0. */
NIMBRO_API void nmbSetElementss32(int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                  int32_t value, const uint8_t* mask, uint32_t maskStride);
/* Sets the pixels to "value" where the mask isn't 0. */
NIMBRO_API void nmbSetElementsf32(float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                  float value, const uint8_t* mask, uint32_t maskStride);
/* Sets pixels of three interleaved channels to the given values where the mask isn't 0. */
NIMBRO_API void nmbSetElementsc3u8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                   uint8_t value1, uint8_t value2, uint8_t value3, const uint8_t* mask,
                                   uint32_t maskStride);
/* Sets pixels of three interleaved channels to the given values where the mask isn't 0. */
NIMBRO_API void nmbSetElementsc3s32(int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                    int32_t value1, int32_t value2, int32_t value3, const uint8_t* mask,
                                    uint32_t maskStride);
/* Sets pixels of three interleaved channels to the given values where the mask isn't 0. */
NIMBRO_API void nmbSetElementsc3f32(float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                    float value1, float value2, float value3, const uint8_t* mask,
                                    uint32_t maskStride);
/* Sets pixels of four interleaved channels to the given values where the mask isn't 0. */
NIMBRO_API void nmbSetElementsc4u8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                   uint8_t value1, uint8_t value2, uint8_t value3, uint8_t value4,
                                   const uint8_t* mask, uint32_t maskStride);
/* Sets pixels of four interleaved channels to the given values where the mask isn't 0. */
NIMBRO_API void nmbSetElementsc4s32(int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                    int32_t value1, int32_t value2, int32_t value3, int32_t value4,
                                    const uint8_t* mask, uint32_t maskStride);
/* Sets pixels of four interleaved channels to the given values where the mask isn't 0. */
NIMBRO_API void nmbSetElementsc4f32(float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                    float value1, float value2, float value3, float value4,
                                    const uint8_t* mask, uint32_t maskStride);

/* ======== Look-up tables and bit depths ======== */

/* Replaces each pixel by its entry in a table of 256: dst = lut[src]. dst may be src. */
NIMBRO_API nmbResult nmbTableLookupu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, const uint8_t* lut, uint8_t* dst,
                                      uint32_t dstStride);

typedef uint32_t nmbDepthPolicy;
enum {
    NIMBRO_DEPTH_WRAP = 0,    /* the low 8 bits are kept */
    NIMBRO_DEPTH_SATURATE = 1 /* levels below 0 become 0, those above 255 become 255 */
};

/* Converts from 8 to 16 bits: src * 2^shift, saturated. shift is at most 8. */
NIMBRO_API nmbResult nmbConvertDepthu8s16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, uint32_t shift, int16_t* dst,
                                          uint32_t dstStride);
/* Converts from 16 to 8 bits: src / 2^shift, rounded down. shift is at most 8; "policy" says what happens to
 * results that don't fit. */
NIMBRO_API nmbResult nmbConvertDepths16u8(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, uint32_t shift, nmbDepthPolicy policy,
                                          uint8_t* dst, uint32_t dstStride);

/* ======== Products and distances ======== */

/* The dot product of two vectors. The sum wraps in 32 bits. For a null pointer the result is -1. */
NIMBRO_API int32_t nmbDotProducts8(const int8_t* a, const int8_t* b, uint32_t len);
/* The dot product of two vectors. The sum wraps in 32 bits. For a null pointer the result is 0. */
NIMBRO_API uint32_t nmbDotProductu8(const uint8_t* a, const uint8_t* b, uint32_t len);
/* The dot product of two vectors. For a null pointer the result is -1. */
NIMBRO_API float nmbDotProductf32(const float* a, const float* b, uint32_t len);

/* The dot product of two vectors of 36 elements. */
NIMBRO_API int32_t nmbDotProduct36x1s8(const int8_t* a, const int8_t* b);
/* The dot product of two vectors of 36 elements. */
NIMBRO_API uint32_t nmbDotProduct36x1u8(const uint8_t* a, const uint8_t* b);
/* The dot product of two vectors of 64 elements. */
NIMBRO_API int32_t nmbDotProduct64x1s8(const int8_t* a, const int8_t* b);
/* The dot product of two vectors of 64 elements. */
NIMBRO_API uint32_t nmbDotProduct64x1u8(const uint8_t* a, const uint8_t* b);
/* The dot product of two vectors of 128 elements. */
NIMBRO_API int32_t nmbDotProduct128x1s8(const int8_t* a, const int8_t* b);
/* The dot product of two vectors of 128 elements. */
NIMBRO_API uint32_t nmbDotProduct128x1u8(const uint8_t* a, const uint8_t* b);

/* The dot products of A with B, C, D and E, which have 36 elements each. */
NIMBRO_API void nmbDotProduct36x4s8(const int8_t* A, const int8_t* B, const int8_t* C, const int8_t* D,
                                    const int8_t* E, int32_t* dotProducts);
/* The dot products of A with B, C, D and E, which have 36 elements each. */
NIMBRO_API void nmbDotProduct36x4u8(const uint8_t* A, const uint8_t* B, const uint8_t* C, const uint8_t* D,
                                    const uint8_t* E, uint32_t* dotProducts);
/* The dot products of A with B, C, D and E, which have 64 elements each. */
NIMBRO_API void nmbDotProduct64x4s8(const int8_t* A, const int8_t* B, const int8_t* C, const int8_t* D,
                                    const int8_t* E, int32_t* dotProducts);
/* The dot products of A with B, C, D and E, which have 64 elements each. */
NIMBRO_API void nmbDotProduct64x4u8(const uint8_t* A, const uint8_t* B, const uint8_t* C, const uint8_t* D,
                                    const uint8_t* E, uint32_t* dotProducts);
/* The dot products of A with B, C, D and E, which have 128 elements each. */
NIMBRO_API void nmbDotProduct128x4s8(const int8_t* A, const int8_t* B, const int8_t* C, const int8_t* D,
                                     const int8_t* E, int32_t* dotProducts);
/* The dot products of A with B, C, D and E, which have 128 elements each. */
NIMBRO_API void nmbDotProduct128x4u8(const uint8_t* A, const uint8_t* B, const uint8_t* C, const uint8_t* D,
                                     const uint8_t* E, uint32_t* dotProducts);

/* Dot products of A with four vectors, each multiplied by the inverses of both vectors' lengths: invLengthA
 * and the vector's own element of invLengthsB. */

/* The cosines of the angles between A and four vectors of 36 elements. */
NIMBRO_API void nmbDotProductNorm36x4s8(const int8_t* A, float invLengthA, const int8_t* vB0,
                                        const int8_t* vB1, const int8_t* vB2, const int8_t* vB3,
                                        const float* invLengthsB, float* dotProducts);
/* The cosines of the angles between A and four vectors of 36 elements. */
NIMBRO_API void nmbDotProductNorm36x4u8(const uint8_t* A, float invLengthA, const uint8_t* vB0,
                                        const uint8_t* vB1, const uint8_t* vB2, const uint8_t* vB3,
                                        const float* invLengthsB, float* dotProducts);
/* The cosines of the angles between A and four vectors of 64 elements. */
NIMBRO_API void nmbDotProductNorm64x4s8(const int8_t* A, float invLengthA, const int8_t* vB0,
                                        const int8_t* vB1, const int8_t* vB2, const int8_t* vB3,
                                        const float* invLengthsB, float* dotProducts);
/* The cosines of the angles between A and four vectors of 64 elements. */
NIMBRO_API void nmbDotProductNorm64x4u8(const uint8_t* A, float invLengthA, const uint8_t* vB0,
                                        const uint8_t* vB1, const uint8_t* vB2, const uint8_t* vB3,
                                        const float* invLengthsB, float* dotProducts);
/* The cosines of the angles between A and four vectors of 128 elements. */
NIMBRO_API void nmbDotProductNorm128x4s8(const int8_t* A, float invLengthA, const int8_t* vB0,
                                         const int8_t* vB1, const int8_t* vB2, const int8_t* vB3,
                                         const float* invLengthsB, float* dotProducts);
/* The cosines of the angles between A and four vectors of 128 elements. */
NIMBRO_API void nmbDotProductNorm128x4u8(const uint8_t* A, float invLengthA, const uint8_t* vB0,
                                         const uint8_t* vB1, const uint8_t* vB2, const uint8_t* vB3,
                                         const float* invLengthsB, float* dotProducts);

/* Dot products of a packed patch of 8 x 8 pixels with windows of an image whose rows are imgW bytes apart.
 * The first window has its upper left pixel at (nX - 4, nY - 4). All windows must lie in the image: nothing
 * checks it. */

/* The dot products of the patch with nNum windows, each a pixel to the right of the one before. */
NIMBRO_API void nmbDotProduct8x8u8(const uint8_t* ptch, const uint8_t* img, uint32_t imgW, uint32_t imgH,
                                   int32_t nX, int32_t nY, uint32_t nNum, uint32_t* dotProducts);
/* The dot products of the patch with 11 rows of 12 windows, each a pixel from the next. */
NIMBRO_API void nmbDotProduct11x12u8(const uint8_t* ptch, const uint8_t* img, uint32_t imgW, uint32_t imgH,
                                     int32_t nX, int32_t nY, uint32_t* dotProducts);

/* The cross products of N pairs of 3-vectors, packed one after the other; c may be a or b. */
NIMBRO_API nmbResult nmbCrossProduct3x1f32(const float* a, const float* b, float* c, uint32_t N);

/* Squared distances of vectors scaled to the length 1: |2 - 2 (a . b) invLenA invLenB| for each b, where
 * invLenA and invLenB are the inverses of the vectors' lengths. For vectors of 36 elements the vector code
 * leaves out the absolute value, and rounding may make the distance of equal vectors slightly negative. */

/* The squared distances of A from B, C, D and E, which have 36 elements each. */
NIMBRO_API void nmbSumOfSquaredDiffs36x4s8(const int8_t* A, float invLenA, const int8_t* B, const int8_t* C,
                                           const int8_t* D, const int8_t* E, const float* invLenB,
                                           float* distances);
/* The squared distances of A from numB vectors of 36 elements. */
NIMBRO_API void nmbSumOfSquaredDiffs36xNs8(const int8_t* A, float invLenA, const int8_t* const* B,
                                           const float* invLenB, uint32_t numB, float* distances);
/* The squared distances of a from numB vectors of dim elements. */
NIMBRO_API void nmbSumOfSquaredDiffsu8(const uint8_t* a, float invLenA, uint32_t dim,
                                       const uint8_t* const* bList, const float* invLenB, uint32_t numB,
                                       float* distances);
/* The squared distances of a from numB vectors of dim elements. */
NIMBRO_API void nmbSumOfSquaredDiffss8(const int8_t* a, float invLenA, uint32_t dim,
                                       const int8_t* const* bList, const float* invLenB, uint32_t numB,
                                       float* distances);
/* The squared distances of a from numB vectors of dim elements. */
NIMBRO_API void nmbSumOfSquaredDiffsf32(const float* a, float invLenA, uint32_t dim,
                                        const float* const* bList, const float* invLenB, uint32_t numB,
                                        float* distances);

/* Writes eight scores in ascending order. It may reorder inScores, too. */
NIMBRO_API void nmbSort8Scoresf32(float* inScores, float* outScores);

/* Scales vectors of 36 elements to the length targetNorm, from the inverses of their lengths. srcStride is
 * the distance of two vectors in bytes; 0 doesn't mean packed ones, but takes the first vector every time.
 * dst is packed.
 *
 * If stopFlag isn't null, the work may end early once another thread has set it to anything but 0. Returns 0,
 * or -1 if another pointer is null. */
NIMBRO_API int nmbVecNormalize36s8f32(const int8_t* src, uint32_t srcStride, const float* invLengths,
                                      uint32_t numVectors, float targetNorm, float* dst,
                                      const uint32_t* stopFlag);

/* src2 has src1Width rows; dst has src1Height rows and src2Width columns. */

/* The matrix product of src1 and src2, with sums of 32 bits. */
NIMBRO_API void nmbMatrixMultiplys8s32(const int8_t* src1, uint32_t src1Width, uint32_t src1Height,
                                       uint32_t src1Stride, const int8_t* src2, uint32_t src2Width,
                                       uint32_t src2Stride, int32_t* dst, uint32_t dstStride);
/* The matrix product of src1 and src2. */
NIMBRO_API void nmbMatrixMultiplyf32(const float* src1, uint32_t src1Width, uint32_t src1Height,
                                     uint32_t src1Stride, const float* src2, uint32_t src2Width,
                                     uint32_t src2Stride, float* dst, uint32_t dstStride);

/* The sum of src1 * src2 over all elements. Returns 0 for bad arguments, and for more than 65536 elements. */
NIMBRO_API uint32_t nmbBlockDotProductu8(const uint8_t* src1, uint32_t width, uint32_t height,
                                         uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride);
/* The sum of src1 * src2 over all elements. Returns 0 for bad arguments. */
NIMBRO_API float nmbBlockDotProductf32(const float* src1, uint32_t width, uint32_t height,
                                       uint32_t src1Stride, const float* src2, uint32_t src2Stride);

/* The magnitude of gradients: sqrt(src1^2 + src2^2), rounded down, saturated, and up to 1 off. */
NIMBRO_API nmbResult nmbMagnitudes16(const int16_t* src1, uint32_t width, uint32_t height,
                                     uint32_t src1Stride, const int16_t* src2, uint32_t src2Stride,
                                     int16_t* dst, uint32_t dstStride);
/* The direction of gradients (src1, src2) in 1/256 turns, from the axis of src1 (0) towards that of src2
 * (64). */
NIMBRO_API nmbResult nmbPhases16(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                                 const int16_t* src2, uint32_t src2Stride, uint8_t* dst, uint32_t dstStride);

/* ======== Bit counts, and sums of absolute differences ======== */

/* The number of one bits in len bytes. */
NIMBRO_API uint32_t nmbBitCountu8(const uint8_t* src, uint32_t len);
/* The number of one bits in len words of 32 bits. */
NIMBRO_API uint32_t nmbBitCountu32(const uint32_t* src, uint32_t len);
/* The number of one bits in 32 bytes. */
NIMBRO_API uint32_t nmbBitCount32x1u8(const uint8_t* src);
/* The number of one bits in 64 bytes. */
NIMBRO_API uint32_t nmbBitCount64x1u8(const uint8_t* src);
/* The number of one bits in each of four vectors of 32 bytes. */
NIMBRO_API void nmbBitCount32x4u8(const uint8_t* A, const uint8_t* B, const uint8_t* C, const uint8_t* D,
                                  uint32_t* count);
/* The number of one bits in each of four vectors of 64 bytes. */
NIMBRO_API void nmbBitCount64x4u8(const uint8_t* A, const uint8_t* B, const uint8_t* C, const uint8_t* D,
                                  uint32_t* count);

/* The number of bits in which two vectors of len bytes differ. */
NIMBRO_API uint32_t nmbHammingDistanceu8(const uint8_t* a, const uint8_t* b, uint32_t len);
/* The number of bits in which two vectors of 32 bytes differ. */
NIMBRO_API uint32_t nmbHammingDistance32x1u8(const uint8_t* a, const uint8_t* b);
/* The number of bits in which two vectors of 32 bytes, aligned to 4 bytes, differ. */
NIMBRO_API uint32_t nmbHammingDistance32x1u8a4(const uint8_t* a, const uint8_t* b);
/* The number of bits in which two vectors of 64 bytes differ. */
NIMBRO_API uint32_t nmbHammingDistance64x1u8(const uint8_t* a, const uint8_t* b);
/* The number of bits in which two vectors of 64 bytes, aligned to 4 bytes, differ. */
NIMBRO_API uint32_t nmbHammingDistance64x1u8a4(const uint8_t* a, const uint8_t* b);
/* The number of bits in which A differs from each of B, C, D and E: 32 bytes, aligned to 4 bytes. */
NIMBRO_API void nmbHammingDistance32x4u8a4(const uint8_t* A, const uint8_t* B, const uint8_t* C,
                                           const uint8_t* D, const uint8_t* E, uint32_t* distances);
/* The number of bits in which A differs from each of B, C, D and E: 64 bytes. */
NIMBRO_API void nmbHammingDistance64x4u8(const uint8_t* A, const uint8_t* B, const uint8_t* C,
                                         const uint8_t* D, const uint8_t* E, uint32_t* distances);
/* The number of bits in which A differs from each of B, C, D and E: 64 bytes, aligned to 4 bytes. */
NIMBRO_API void nmbHammingDistance64x4u8a4(const uint8_t* A, const uint8_t* B, const uint8_t* C,
                                           const uint8_t* D, const uint8_t* E, uint32_t* distances);

/* Strides of 0 don't mean packed rows for these two functions: the result is 0 when patchStride is less than
 * a row, and a srcStride of 0 compares each row of the patch with the same row of src. */

/* The sum of absolute differences of two blocks of 8 x 8 pixels. */
NIMBRO_API uint32_t nmbSumOfAbsoluteDiff8x8u8(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                              uint32_t srcStride);
/* The sum of absolute differences of two blocks of 16 x 16 pixels. */
NIMBRO_API uint32_t nmbSumOfAbsoluteDiff16x16u8(const uint8_t* patch, uint32_t patchStride,
                                                const uint8_t* src, uint32_t srcStride);

/* Patches are compared by sums of absolute differences. The sum for the window with its upper left pixel at
 * (x, y) is written to (x + 4, y + 4), or to (x + 8, y + 8) for 16 x 16; the margins of dst stay as they are.
 * Here strides of 0 mean packed rows. */

/* Older form of nmbSumOfAbsoluteDiffs8x8u8_v2: takes a packed patch and writes packed rows. */
NIMBRO_API void nmbSumOfAbsoluteDiffs8x8u8(const uint8_t* patch, const uint8_t* src, uint32_t width,
                                           uint32_t height, uint32_t srcStride, uint16_t* dst);
/* Compares a patch of 8 x 8 pixels with every place of an image where it fits. */
NIMBRO_API void nmbSumOfAbsoluteDiffs8x8u8_v2(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                              uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                              uint16_t* dst, uint32_t dstStride);
/* Compares a patch of 16 x 16 pixels with every place of an image where it fits. */
NIMBRO_API void nmbSumOfAbsoluteDiffs16x16u8(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                             uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                             uint16_t* dst, uint32_t dstStride);

/* ======== Layout ======== */

/* Transposed images: dst is srcHeight wide and srcWidth high. It must not overlap src. */

/* Exchanges rows and columns. */
NIMBRO_API void nmbTransposeu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                               uint8_t* dst, uint32_t dstStride);
/* Exchanges rows and columns. */
NIMBRO_API void nmbTransposeu16(const uint16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                uint32_t srcStride, uint16_t* dst, uint32_t dstStride);
/* Exchanges rows and columns. */
NIMBRO_API void nmbTransposef32(const float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                float* dst, uint32_t dstStride);
/* Exchanges rows and columns of an image with three bytes for each pixel. */
NIMBRO_API nmbResult nmbTransposeRGB888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* When an image is mirrored, dst may be src if the strides are equal; other overlaps aren't supported. */

/* Mirrors an image: dir is 1 to exchange left and right, 2 for top and bottom, 3 for both. */
NIMBRO_API void nmbFlipu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                          uint8_t* dst, uint32_t dstStride, int32_t dir);
/* Mirrors an image: dir is 1 to exchange left and right, 2 for top and bottom, 3 for both. */
NIMBRO_API void nmbFlipu16(const uint16_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                           uint16_t* dst, uint32_t dstStride, int32_t dir);
/* Mirrors an image with three bytes for each pixel. dir is that of nmbFlipu8: with another one, the portable
 * variant copies the image, and the vector variant writes nothing. */
NIMBRO_API nmbResult nmbFlipRGB888u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, uint8_t* dst, uint32_t dstStride, int32_t dir);

/* Copies size bytes between regions that don't overlap. Returns 0, or -1 for a null pointer. */
NIMBRO_API int nmbCopy(void* dst, const void* src, uint32_t size);

/* Writes the middle of a packed 25 x 25 region, rotated, as a packed 17 x 17 patch. The picture turns
 * counter-clockwise by "orientation", in 1/1024 turns and rounded to 1/256. An orientation of nmbAtan2(m01,
 * m10) * 256, with the moments around the region's middle, turns its bright side to the right. */
NIMBRO_API void nmbCopyRotated17x17u8(const uint8_t* region, uint8_t* patch, uint32_t orientation);

NIMBRO_END

#endif
