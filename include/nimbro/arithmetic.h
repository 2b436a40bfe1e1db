/* Element-wise arithmetic, differences and bitwise logic of images, and images of one value.
 *
 * Every result depends only on the elements at its own place, so dst may be one of the sources where it has
 * the same element type and stride. */
#ifndef NIMBRO_ARITHMETIC_H
#define NIMBRO_ARITHMETIC_H

#include "nimbro/frame.h"

NIMBRO_BEGIN

/* What becomes of a result outside dst's range. */
typedef uint32_t nmbOverflowPolicy;
enum {
    NIMBRO_OVERFLOW_WRAP = 0,    /* its low bits are kept */
    NIMBRO_OVERFLOW_SATURATE = 1 /* the nearest value of the range is taken */
};

/* ---- Sums and differences ---- */

/* src1 + src2 and src1 - src2. */
NIMBRO_API nmbResult nmbAddu8(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                              const uint8_t* src2, uint32_t src2Stride, nmbOverflowPolicy policy,
                              uint8_t* dst, uint32_t dstStride);
NIMBRO_API nmbResult nmbAdds16_v2(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                                  const int16_t* src2, uint32_t src2Stride, nmbOverflowPolicy policy,
                                  int16_t* dst, uint32_t dstStride);
NIMBRO_API nmbResult nmbAddu16u8u16(const uint16_t* src1, uint32_t width, uint32_t height,
                                    uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                    nmbOverflowPolicy policy, uint16_t* dst, uint32_t dstStride);
NIMBRO_API nmbResult nmbSubtractu8(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                                   const uint8_t* src2, uint32_t src2Stride, nmbOverflowPolicy policy,
                                   uint8_t* dst, uint32_t dstStride);
NIMBRO_API nmbResult nmbSubtracts16(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                                    const int16_t* src2, uint32_t src2Stride, nmbOverflowPolicy policy,
                                    int16_t* dst, uint32_t dstStride);
NIMBRO_API nmbResult nmbSubtractu8s16(const uint8_t* src1, uint32_t width, uint32_t height,
                                      uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                      int16_t* dst, uint32_t dstStride);

/* src1 + src2; s16 saturates. */
NIMBRO_API void nmbAddu8u16(const uint8_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                            const uint8_t* src2, uint32_t src2Stride, uint16_t* dst, uint32_t dstStride);
NIMBRO_API void nmbAdds16(const int16_t* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                          const int16_t* src2, uint32_t src2Stride, int16_t* dst, uint32_t dstStride);
NIMBRO_API void nmbAddf32(const float* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                          const float* src2, uint32_t src2Stride, float* dst, uint32_t dstStride);

/* src + scalar; s16 saturates. */
NIMBRO_API nmbResult nmbAddScalars16(const int16_t* src, uint32_t width, uint32_t height, uint32_t srcStride,
                                     int16_t scalar, int16_t* dst, uint32_t dstStride);
NIMBRO_API nmbResult nmbAddScalarf32(const float* src, uint32_t width, uint32_t height, uint32_t srcStride,
                                     float scalar, float* dst, uint32_t dstStride);

/* src1 - src2; both sources have the same stride. u8 cuts negative differences to 0, s16 saturates, u8s8
 * halves both sources first. */
NIMBRO_API void nmbImageDiffu8(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth,
                               uint32_t srcHeight, uint8_t* dst);
NIMBRO_API void nmbImageDiffu8_v2(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth,
                                  uint32_t srcHeight, uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbImageDiffs16(const int16_t* src1, const int16_t* src2, uint32_t srcWidth,
                                uint32_t srcHeight, uint32_t srcStride, int16_t* dst, uint32_t dstStride);
NIMBRO_API void nmbImageDifff32(const float* src1, const float* src2, uint32_t srcWidth, uint32_t srcHeight,
                                uint32_t srcStride, float* dst, uint32_t dstStride);
NIMBRO_API void nmbImageDiffu8f32(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth,
                                  uint32_t srcHeight, uint32_t srcStride, float* dst, uint32_t dstStride);
NIMBRO_API void nmbImageDiffu8s8(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth,
                                 uint32_t srcHeight, uint32_t srcStride, int8_t* dst, uint32_t dstStride);

/* ---- Products ---- */

/* src1 * src2 / 2^shift, halves rounded upward; a negative shift multiplies. */
NIMBRO_API nmbResult nmbElementMultiplyu8(const uint8_t* src1, uint32_t width, uint32_t height,
                                          uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                          int32_t shift, nmbOverflowPolicy policy, uint8_t* dst,
                                          uint32_t dstStride);
NIMBRO_API nmbResult nmbElementMultiplyu8s16(const uint8_t* src1, uint32_t width, uint32_t height,
                                             uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                             int32_t shift, nmbOverflowPolicy policy, int16_t* dst,
                                             uint32_t dstStride);
NIMBRO_API nmbResult nmbElementMultiplys16(const int16_t* src1, uint32_t width, uint32_t height,
                                           uint32_t src1Stride, const int16_t* src2, uint32_t src2Stride,
                                           int32_t shift, nmbOverflowPolicy policy, int16_t* dst,
                                           uint32_t dstStride);
/* src * scalar / 2^shift in the same way, saturated. */
NIMBRO_API nmbResult nmbMultiplyScalars16(const int16_t* src, uint32_t width, uint32_t height,
                                          uint32_t srcStride, int16_t scalar, int32_t shift, int16_t* dst,
                                          uint32_t dstStride);

/* src1 * src2 and src * scalar. */
NIMBRO_API void nmbElementMultiplyu8u16(const uint8_t* src1, uint32_t width, uint32_t height,
                                        uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                        uint16_t* dst, uint32_t dstStride);
NIMBRO_API void nmbElementMultiplyf32(const float* src1, uint32_t width, uint32_t height, uint32_t src1Stride,
                                      const float* src2, uint32_t src2Stride, float* dst, uint32_t dstStride);
NIMBRO_API nmbResult nmbMultiplyScalarf32(const float* src, uint32_t width, uint32_t height,
                                          uint32_t srcStride, float scalar, float* dst, uint32_t dstStride);

/* src1 * alpha + src2 * beta, saturated. The weights are rounded to 1/256 and lie between -128 and 128. */
NIMBRO_API nmbResult nmbAddWeightedu8(const uint8_t* src1, uint32_t width, uint32_t height,
                                      uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                      float alpha, float beta, uint8_t* dst, uint32_t dstStride);
/* src1 * src1 / 2^shift + src2, saturated; the quotient is rounded as that of a product. */
NIMBRO_API nmbResult nmbAddSquaredu8u16(const uint8_t* src1, uint32_t width, uint32_t height,
                                        uint32_t src1Stride, const uint16_t* src2, uint32_t src2Stride,
                                        int32_t shift, uint16_t* dst, uint32_t dstStride);

/* ---- Absolute differences ---- */

/* |src1 - src2|; both sources have the same stride. s32 differences of 2^31 and more don't fit: they wrap. */
NIMBRO_API void nmbAbsDiffu8(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth, uint32_t srcHeight,
                             uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbAbsDiffs32(const int32_t* src1, const int32_t* src2, uint32_t srcWidth, uint32_t srcHeight,
                              uint32_t srcStride, int32_t* dst, uint32_t dstStride);
NIMBRO_API void nmbAbsDifff32(const float* src1, const float* src2, uint32_t srcWidth, uint32_t srcHeight,
                              uint32_t srcStride, float* dst, uint32_t dstStride);

/* |src - value|. */
NIMBRO_API void nmbAbsDiffVu8(const uint8_t* src, uint8_t value, uint32_t srcWidth, uint32_t srcHeight,
                              uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbAbsDiffVs32(const int32_t* src, int32_t value, uint32_t srcWidth, uint32_t srcHeight,
                               uint32_t srcStride, int32_t* dst, uint32_t dstStride);
NIMBRO_API void nmbAbsDiffVf32(const float* src, float value, uint32_t srcWidth, uint32_t srcHeight,
                               uint32_t srcStride, float* dst, uint32_t dstStride);

/* The same for interleaved channels, each with its own value. */
NIMBRO_API void nmbAbsDiffVc3u8(const uint8_t* src, uint8_t value1, uint8_t value2, uint8_t value3,
                                uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
                                uint32_t dstStride);
NIMBRO_API void nmbAbsDiffVc3s32(const int32_t* src, int32_t value1, int32_t value2, int32_t value3,
                                 uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, int32_t* dst,
                                 uint32_t dstStride);
NIMBRO_API void nmbAbsDiffVc3f32(const float* src, float value1, float value2, float value3,
                                 uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, float* dst,
                                 uint32_t dstStride);
NIMBRO_API void nmbAbsDiffVc4u8(const uint8_t* src, uint8_t value1, uint8_t value2, uint8_t value3,
                                uint8_t value4, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbAbsDiffVc4s32(const int32_t* src, int32_t value1, int32_t value2, int32_t value3,
                                 int32_t value4, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                 int32_t* dst, uint32_t dstStride);
NIMBRO_API void nmbAbsDiffVc4f32(const float* src, float value1, float value2, float value3, float value4,
                                 uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, float* dst,
                                 uint32_t dstStride);

/* ---- Bitwise logic ---- */

/* src1 | src2 where mask, of one byte for each element, isn't 0, and 0 elsewhere; without a mask everywhere.
 * Both sources have the same stride, and no stride may be 0. */
NIMBRO_API void nmbBitwiseOru8(const uint8_t* src1, const uint8_t* src2, uint32_t srcWidth,
                               uint32_t srcHeight, uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                               const uint8_t* mask, uint32_t maskStride);
NIMBRO_API void nmbBitwiseOrs32(const int32_t* src1, const int32_t* src2, uint32_t srcWidth,
                                uint32_t srcHeight, uint32_t srcStride, int32_t* dst, uint32_t dstStride,
                                const uint8_t* mask, uint32_t maskStride);

/* src1 & src2, src1 ^ src2 and ~src. */
NIMBRO_API nmbResult nmbBitwiseAndu8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                     uint8_t* dst, uint32_t dstStride);
NIMBRO_API nmbResult nmbBitwiseXoru8(const uint8_t* src1, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t src1Stride, const uint8_t* src2, uint32_t src2Stride,
                                     uint8_t* dst, uint32_t dstStride);
NIMBRO_API nmbResult nmbBitwiseNotu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* ---- Images of one value ---- */

/* Sets the pixels of src where mask, of one byte for each pixel, isn't 0; without a mask all. A maskStride of
 * 0 takes the mask's first row for every row. */
NIMBRO_API void nmbSetElementsu8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                 uint8_t value, const uint8_t* mask, uint32_t maskStride);
NIMBRO_API void nmbSetElementss32(int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                  int32_t value, const uint8_t* mask, uint32_t maskStride);
NIMBRO_API void nmbSetElementsf32(float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                  float value, const uint8_t* mask, uint32_t maskStride);
NIMBRO_API void nmbSetElementsc3u8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                   uint8_t value1, uint8_t value2, uint8_t value3, const uint8_t* mask,
                                   uint32_t maskStride);
NIMBRO_API void nmbSetElementsc3s32(int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                    int32_t value1, int32_t value2, int32_t value3, const uint8_t* mask,
                                    uint32_t maskStride);
NIMBRO_API void nmbSetElementsc3f32(float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                    float value1, float value2, float value3, const uint8_t* mask,
                                    uint32_t maskStride);
NIMBRO_API void nmbSetElementsc4u8(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                   uint8_t value1, uint8_t value2, uint8_t value3, uint8_t value4,
                                   const uint8_t* mask, uint32_t maskStride);
NIMBRO_API void nmbSetElementsc4s32(int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                    int32_t value1, int32_t value2, int32_t value3, int32_t value4,
                                    const uint8_t* mask, uint32_t maskStride);
NIMBRO_API void nmbSetElementsc4f32(float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                    float value1, float value2, float value3, float value4,
                                    const uint8_t* mask, uint32_t maskStride);

NIMBRO_END

#endif
