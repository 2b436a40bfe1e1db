/* Scaling, pyramids, warps and remapping. */
#ifndef NIMBRO_RESAMPLING_H
#define NIMBRO_RESAMPLING_H

#include "nimbro/core.h"

NIMBRO_BEGIN

/* Images are planes of 8-bit pixels unless the name says otherwise. Strides are in bytes; where there is one,
 * 0 means packed rows. What isn't accepted gives -1, or NIMBRO_RESULT_BAD_ARGUMENT from functions with a
 * status; those without a result log it. Nothing is written then. */

/* ---- Smaller by a fixed ratio ---- */

/* Means of 2 x 2 or 4 x 4 pixels, rounded down. The sizes must be multiples of 2 or 4. */
NIMBRO_API int32_t nmbScaleDownBy2u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
NIMBRO_API int32_t nmbScaleDownBy2u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
NIMBRO_API int32_t nmbScaleDownBy4u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
NIMBRO_API int32_t nmbScaleDownBy4u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* Two pixels for every three, each way; what is left over at the right and at the bottom is dropped. Returns
 * 1 for an image of fewer than 3 columns or rows. */
NIMBRO_API int32_t nmbScaleDown3To2u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* Means of blocks, rounded down. The sizes must be multiples of those of dst. */
NIMBRO_API void nmbScaleDownu8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst,
                               uint32_t dstWidth, uint32_t dstHeight);
NIMBRO_API void nmbScaleDownu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                  uint32_t dstStride);

/* ---- Smaller by any ratio ---- */

/* Means of boxes of whole pixels, rounded down: each source pixel belongs to one box. dst may not be larger
 * than src, and must be more than a 20th of it each way. */
NIMBRO_API void nmbScaleDownMNu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                 uint32_t dstStride);
/* The same boxes for interleaved chroma, of at most 16 pixels each way. Widths count pairs. Means are rounded
 * up, first along the row and then down the column. */
NIMBRO_API void nmbScaleDownMNInterleaveu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstWidth,
                                           uint32_t dstHeight, uint32_t dstStride);

/* ---- To any size ---- */

typedef uint32_t nmbInterpolationType;
enum {
    NIMBRO_INTERP_NEAREST = 0,
    NIMBRO_INTERP_BILINEAR = 1,
    NIMBRO_INTERP_AREA = 2 /* the mean of what a pixel covers */
};

/* The centres of both images' pixels lie over each other, and the outermost ones go on beyond the edge.
 * Exactly half the size is the mean of 2 x 2 pixels in bilinear scaling too. Places are in single precision:
 * at 4000 columns up to half a pixel off, at 16000 two. */
NIMBRO_API nmbResult nmbScaleu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                                nmbInterpolationType interpolation);
/* The same bilinear scaling in integers, for enlargements too. */
NIMBRO_API void nmbScaleDownBLu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                 uint32_t dstStride);
/* Single pixels from the upper left corner on, for enlargements too: pixel x is that at x * srcWidth /
 * dstWidth, or the one before it at exact multiples. Returns -1 for bad arguments, 1 for sizes with too many
 * significant bits, such as 65535 to 30000. */
NIMBRO_API int32_t nmbScaleDownNNu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                    uint32_t dstStride);

/* Enlarges with a sharp filter of 4 x 4 pixels. dst may not be smaller than src, nor have 16384 columns or
 * rows. */
NIMBRO_API void nmbScaleUpPolyu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                 uint32_t dstStride);
/* The same for interleaved chroma, whose rows come out half a pixel higher. Widths count pairs. */
NIMBRO_API void nmbScaleUpPolyInterleaveu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstWidth,
                                           uint32_t dstHeight, uint32_t dstStride);

/* ---- Halving and doubling with a Gaussian kernel ---- */

/* Smooths with the binomial kernel 1 4 6 4 1, each way, and keeps every second pixel of every second row.
 * Both sizes must be even. At the borders the result keeps its brightness. */
NIMBRO_API void nmbScaleDownBy2Gaussian5x5u8(const uint8_t* src, uint32_t width, uint32_t height,
                                             uint8_t* dst);
NIMBRO_API void nmbScaleDownBy2Gaussian5x5u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbScaleDownBy2Gaussian5x5f32(const float* srcImg, uint32_t width, uint32_t height,
                                              float* dst);
NIMBRO_API void nmbScaleDownBy2Gaussian5x5f32_v2(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcStride, float* dst, uint32_t dstStride);

/* Twice the size: every second pixel lies on one of src, the others between two. */
NIMBRO_API void nmbScaleUpBy2Gaussian5x5u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
NIMBRO_API void nmbScaleUpBy2Gaussian5x5u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                              uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* ---- Pyramids ---- */

/* Memory for the levels from 1 on, and for level 0 when asked for; else level 0 isn't touched. Returns -1
 * when a level gets none: its data and that of all behind it are null then, so that the others can be
 * deleted. */
NIMBRO_API int32_t nmbPyramidAllocate(nmbPyramidLevel* pyr, uint32_t baseWidth, uint32_t baseHeight,
                                      uint32_t bytesPerPixel, uint32_t numLevels, int32_t allocateBase);
NIMBRO_API int32_t nmbPyramidAllocate_v2(nmbPyramidLevel_v2* pyr, uint32_t baseWidth, uint32_t baseHeight,
                                         uint32_t baseStride, uint32_t bytesPerPixel, uint32_t numLevels,
                                         int32_t allocateBase);
/* Frees the levels from startLevel on: 1 when level 0 is the caller's own image. The records stay as they
 * are. */
NIMBRO_API void nmbPyramidDelete(nmbPyramidLevel* pyr, uint32_t numLevels, uint32_t startLevel);
NIMBRO_API void nmbPyramidDelete_v2(nmbPyramidLevel_v2* pyr, uint32_t numLevels, uint32_t startLevel);

/* Each level is the Gaussian halving of the one before, in memory that the levels from 1 on already have.
 * Level 0 becomes the base image itself: memory that was allocated for it would be lost, and must not be
 * freed through the pyramid. Both sizes must be halved without a remainder. Returns -1 when that isn't so, or
 * at the first level without memory. For other sizes fill the levels one by one, with nmbScaleu8. */
NIMBRO_API int32_t nmbPyramidCreateu8(const uint8_t* base, uint32_t baseWidth, uint32_t baseHeight,
                                      uint32_t numLevels, nmbPyramidLevel* pyramid);
NIMBRO_API int32_t nmbPyramidCreateu8_v2(const uint8_t* base, uint32_t baseWidth, uint32_t baseHeight,
                                         uint32_t baseStride, uint32_t numLevels,
                                         nmbPyramidLevel_v2* pyramid);
NIMBRO_API int32_t nmbPyramidCreatef32(const float* base, uint32_t baseWidth, uint32_t baseHeight,
                                       uint32_t numLevels, nmbPyramidLevel* pyramid);
NIMBRO_API int32_t nmbPyramidCreatef32_v2(const float* base, uint32_t baseWidth, uint32_t baseHeight,
                                          uint32_t baseStride, uint32_t numLevels,
                                          nmbPyramidLevel_v2* pyramid);

/* The Sobel gradients of every level, as nmbImageGradientSobelPlanars16, s8 and f32 give them, in memory that
 * the levels of dxPyr and dyPyr already have. All levels are packed, and their sizes follow from those of
 * imgPyr's level 0. Returns -1 at the first level without memory. */
NIMBRO_API int32_t nmbPyramidSobelGradientCreatei16(const nmbPyramidLevel* imgPyr, nmbPyramidLevel* dxPyr,
                                                    nmbPyramidLevel* dyPyr, uint32_t numLevels);
NIMBRO_API int32_t nmbPyramidSobelGradientCreatei8(const nmbPyramidLevel* imgPyr, nmbPyramidLevel* dxPyr,
                                                   nmbPyramidLevel* dyPyr, uint32_t numLevels);
NIMBRO_API int32_t nmbPyramidSobelGradientCreatef32(const nmbPyramidLevel* imgPyr, nmbPyramidLevel* dxPyr,
                                                    nmbPyramidLevel* dyPyr, uint32_t numLevels);

/* ---- Warps ---- */

/* Where a pixel of the result lies in src is told by coordinates in pixels: (i, j) is the middle of column i,
 * row j. Where nothing else is said pixels outside src are 0. */

/* A patch, turned and scaled by a 2 x 2 matrix around a centre that falls on its pixel (width / 2, height /
 * 2). Bilinear, rounded down. Returns 1, with nothing written, when a corner of the patch lies outside src.
 */
NIMBRO_API int32_t nmbTransformAffineu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        const float* center, const float* affine, uint8_t* patch,
                                        uint32_t patchWidth, uint32_t patchHeight);
NIMBRO_API int32_t nmbTransformAffineu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, const float* center, const float* affine,
                                           uint8_t* patch, uint32_t patchWidth, uint32_t patchHeight,
                                           uint32_t patchStride);
/* The same for 8 x 8 pixels, with the centre and the matrix in units of 1 / 65536. */
NIMBRO_API int32_t nmbTransformAffine8x8u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           const int32_t* center, const int32_t* affine, uint8_t* patch);
NIMBRO_API int32_t nmbTransformAffine8x8u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                              uint32_t srcStride, const int32_t* center,
                                              const int32_t* affine, uint8_t* patch, uint32_t patchStride);

/* A whole image through a 2 x 3 matrix, which leads from dst to src. dstBorder gets two numbers for each row:
 * the first column that lies inside src and the one behind the last; both are dstWidth when none does. For
 * sources of up to 32767 columns and rows. Without a choice it is bilinear, as is NIMBRO_INTERP_AREA.
 *
 * Calculate the matrix in double precision and round its elements at the end: a point that lies outside by
 * 0.0001 is outside, and a quarter turn made in single precision loses a row or a column. */
NIMBRO_API void nmbTransformAffineClippedu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, const float* affineMatrix, uint8_t* dst,
                                            uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                                            uint32_t* dstBorder);
NIMBRO_API nmbResult nmbTransformAffineClippedu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                    uint32_t srcStride, const float* affineMatrix,
                                                    uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                                    uint32_t dstStride, uint32_t* dstBorder,
                                                    nmbInterpolationType interpolation);
/* Bicubic, for three interleaved channels, with only the first 3 x 3 of a cubic's 4 x 4 pixels: for
 * smooth results rather nmb3ChannelWarpPerspectiveu8_v2, with 0, 0, 1 as the matrix's last row. The last
 * column and row of src aren't reached from the right. */
NIMBRO_API void nmb3ChannelTransformAffineClippedBCu8(const uint8_t* src, uint32_t srcWidth,
                                                      uint32_t srcHeight, uint32_t srcStride,
                                                      const float* affineMatrix, uint8_t* dst,
                                                      uint32_t dstWidth, uint32_t dstHeight,
                                                      uint32_t dstStride, uint32_t* dstBorder);

/* Through a 3 x 3 matrix, which leads from dst to src. Bilinear, rounded down, unless chosen otherwise;
 * NIMBRO_INTERP_AREA is bilinear too. Points on the last column and row of src are outside then. Places are
 * as exact as in nmbScaleu8, and the portable and the vector variant may differ by some levels. */
NIMBRO_API void nmbWarpPerspectiveu8(const uint8_t* src, uint32_t srcwidth, uint32_t srcheight, uint8_t* dst,
                                     uint32_t dstwidth, uint32_t dstheight, const float* proj);
NIMBRO_API void nmbWarpPerspectiveu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstWidth,
                                        uint32_t dstHeight, uint32_t dstStride, const float* proj);
NIMBRO_API nmbResult nmbWarpPerspectiveu8_v3(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                             uint32_t srcStride, uint8_t* dst, uint32_t dstWidth,
                                             uint32_t dstHeight, uint32_t dstStride, const float* proj,
                                             nmbInterpolationType interpolation);
/* Three interleaved channels */
NIMBRO_API void nmb3ChannelWarpPerspectiveu8(const uint8_t* src, uint32_t srcwidth, uint32_t srcheight,
                                             uint8_t* dst, uint32_t dstwidth, uint32_t dstheight,
                                             const float* proj);
NIMBRO_API void nmb3ChannelWarpPerspectiveu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                uint32_t srcStride, uint8_t* dst, uint32_t dstWidth,
                                                uint32_t dstHeight, uint32_t dstStride, const float* proj);

/* Each pixel of dst from its own place in src, at column mapX and row mapY. Bilinear samples fade to 0 across
 * the border. nmbRemapu8 doesn't support NIMBRO_INTERP_AREA. */
NIMBRO_API nmbResult nmbRemapu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                                const float* mapX, const float* mapY, uint32_t mapStride,
                                nmbInterpolationType interpolation);
/* Four interleaved channels, nearest and bilinear */
NIMBRO_API void nmbRemapRGBA8888NNu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                     uint32_t dstStride, const float* mapX, const float* mapY,
                                     uint32_t mapStride);
NIMBRO_API void nmbRemapRGBA8888BLu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                     uint32_t dstStride, const float* mapX, const float* mapY,
                                     uint32_t mapStride);

NIMBRO_END

#endif
