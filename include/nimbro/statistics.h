/* Images and byte strings reduced to numbers: averages, extremes, bit counts, distances of blocks. */
#ifndef NIMBRO_STATISTICS_H
#define NIMBRO_STATISTICS_H

#include "nimbro/frame.h"

NIMBRO_BEGIN

/* The mean of all elements; NaN for an image without any. */
NIMBRO_API void nmbAverageu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             float* avgValue);
NIMBRO_API void nmbAverages32(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              float* avgValue);

/* The smallest and the largest element and the first place of each, row by row. A value that is both in the
 * last columns and left of them may be reported at the left. NaN is ignored, unless it is the first element:
 * then it is both results. The u8 images are up to 4096 wide. */
NIMBRO_API nmbResult nmbMinMaxLocu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t srcStride, uint8_t* minVal, uint8_t* maxVal, uint32_t* minLocX,
                                    uint32_t* minLocY, uint32_t* maxLocX, uint32_t* maxLocY);
NIMBRO_API nmbResult nmbMinMaxLocu16(const uint16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, uint16_t* minVal, uint16_t* maxVal,
                                     uint32_t* minLocX, uint32_t* minLocY, uint32_t* maxLocX,
                                     uint32_t* maxLocY);
NIMBRO_API nmbResult nmbMinMaxLocs16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, int16_t* minVal, int16_t* maxVal, uint32_t* minLocX,
                                     uint32_t* minLocY, uint32_t* maxLocX, uint32_t* maxLocY);
NIMBRO_API nmbResult nmbMinMaxLocu32(const uint32_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, uint32_t* minVal, uint32_t* maxVal,
                                     uint32_t* minLocX, uint32_t* minLocY, uint32_t* maxLocX,
                                     uint32_t* maxLocY);
NIMBRO_API nmbResult nmbMinMaxLocs32(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, int32_t* minVal, int32_t* maxVal, uint32_t* minLocX,
                                     uint32_t* minLocY, uint32_t* maxLocX, uint32_t* maxLocY);
NIMBRO_API nmbResult nmbMinMaxLocf32(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, float* minVal, float* maxVal, uint32_t* minLocX,
                                     uint32_t* minLocY, uint32_t* maxLocX, uint32_t* maxLocY);

/* The number of one bits in each byte value. */
NIMBRO_API extern const uint8_t precomputed[256];

/* The number of one bits in len bytes or words, in 32 or 64 bytes, and in four such vectors at once. */
NIMBRO_API uint32_t nmbBitCountu8(const uint8_t* src, uint32_t len);
NIMBRO_API uint32_t nmbBitCountu32(const uint32_t* src, uint32_t len);
NIMBRO_API uint32_t nmbBitCount32x1u8(const uint8_t* src);
NIMBRO_API uint32_t nmbBitCount64x1u8(const uint8_t* src);
NIMBRO_API void nmbBitCount32x4u8(const uint8_t* A, const uint8_t* B, const uint8_t* C, const uint8_t* D,
                                  uint32_t* count);
NIMBRO_API void nmbBitCount64x4u8(const uint8_t* A, const uint8_t* B, const uint8_t* C, const uint8_t* D,
                                  uint32_t* count);

/* The number of bits in which two vectors differ, or A and each of B, C, D, E. Vectors of the a4 forms are
 * aligned to 4 bytes. */
NIMBRO_API uint32_t nmbHammingDistanceu8(const uint8_t* a, const uint8_t* b, uint32_t len);
NIMBRO_API uint32_t nmbHammingDistance32x1u8(const uint8_t* a, const uint8_t* b);
NIMBRO_API uint32_t nmbHammingDistance32x1u8a4(const uint8_t* a, const uint8_t* b);
NIMBRO_API uint32_t nmbHammingDistance64x1u8(const uint8_t* a, const uint8_t* b);
NIMBRO_API uint32_t nmbHammingDistance64x1u8a4(const uint8_t* a, const uint8_t* b);
NIMBRO_API void nmbHammingDistance32x4u8a4(const uint8_t* A, const uint8_t* B, const uint8_t* C,
                                           const uint8_t* D, const uint8_t* E, uint32_t* distances);
NIMBRO_API void nmbHammingDistance64x4u8(const uint8_t* A, const uint8_t* B, const uint8_t* C,
                                         const uint8_t* D, const uint8_t* E, uint32_t* distances);
NIMBRO_API void nmbHammingDistance64x4u8a4(const uint8_t* A, const uint8_t* B, const uint8_t* C,
                                           const uint8_t* D, const uint8_t* E, uint32_t* distances);

/* The sum of absolute differences of two blocks. */
NIMBRO_API uint32_t nmbSumOfAbsoluteDiff8x8u8(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                              uint32_t srcStride);
NIMBRO_API uint32_t nmbSumOfAbsoluteDiff16x16u8(const uint8_t* patch, uint32_t patchStride,
                                                const uint8_t* src, uint32_t srcStride);

/* The same for a patch and every place of an image that holds it whole. The sum for the window that begins at
 * (x, y) goes to the window's middle, (x + 4, y + 4) or (x + 8, y + 8); the margins of dst stay as they are.
 * The first form takes a packed patch and writes packed rows. */
NIMBRO_API void nmbSumOfAbsoluteDiffs8x8u8(const uint8_t* patch, const uint8_t* src, uint32_t width,
                                           uint32_t height, uint32_t srcStride, uint16_t* dst);
NIMBRO_API void nmbSumOfAbsoluteDiffs8x8u8_v2(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                              uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                              uint16_t* dst, uint32_t dstStride);
NIMBRO_API void nmbSumOfAbsoluteDiffs16x16u8(const uint8_t* patch, uint32_t patchStride, const uint8_t* src,
                                             uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                             uint16_t* dst, uint32_t dstStride);

NIMBRO_END

#endif
