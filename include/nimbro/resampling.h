/* Scaling, pyramids, warps and remapping. */
#ifndef NIMBRO_RESAMPLING_H
#define NIMBRO_RESAMPLING_H

#include "nimbro/core.h"

NIMBRO_BEGIN

/* Images have ONE channel of 8 bits unless the name says otherwise. Scale a colour picture channel by
 * channel, as the beginning of nimbro/filters.h shows it for a filter. Strides are in bytes; a stride of 0
 * means packed rows.
 *
 * For arguments that can't be served, functions return -1 or NIMBRO_RESULT_BAD_ARGUMENT, or log an error if
 * they have no result. They then write nothing. */

/* ---- Smaller by a fixed ratio ---- */

/* Older form of nmbScaleDownBy2u8_v2: packed rows only. */
NIMBRO_API int32_t nmbScaleDownBy2u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
/* Halves an image: means of 2 x 2 pixels, rounded down. Width and height must be even. */
NIMBRO_API int32_t nmbScaleDownBy2u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Older form of nmbScaleDownBy4u8_v2: packed rows only. */
NIMBRO_API int32_t nmbScaleDownBy4u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
/* Reduces width and height to a quarter: means of 4 x 4 pixels, rounded down. Both must be multiples of 4. */
NIMBRO_API int32_t nmbScaleDownBy4u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* Reduces each block of 3 x 3 pixels to 2 x 2 by bilinear interpolation, rounded down. Up to two columns at
 * the right and two rows at the bottom that fill no block are left out. Returns 1 for an image of fewer than
 * 3 columns or rows. */
NIMBRO_API int32_t nmbScaleDown3To2u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* Older form of nmbScaleDownu8_v2: packed rows only. */
NIMBRO_API void nmbScaleDownu8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst,
                               uint32_t dstWidth, uint32_t dstHeight);
/* Means of blocks of pixels, rounded down. The source's width and height must be multiples of dstWidth and
 * dstHeight. */
NIMBRO_API void nmbScaleDownu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                  uint32_t dstStride);

/* ---- Smaller by any ratio ---- */

/* Means of boxes of whole pixels, rounded down: each source pixel belongs to one box, so boxes can differ by
 * one pixel in width and height. dstWidth is at most srcWidth and more than srcWidth / 20; the same holds for
 * the heights. */
NIMBRO_API void nmbScaleDownMNu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                 uint32_t dstStride);
/* Reduces interleaved chroma (Cb and Cr in turn) to means of boxes like those of nmbScaleDownMNu8, up to
 * 16 times smaller along each axis. Widths are in pairs of Cb and Cr. Means are rounded up, first along
 * the row and then down the column, and each can be one too high or too low. */
NIMBRO_API void nmbScaleDownMNInterleaveu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstWidth,
                                           uint32_t dstHeight, uint32_t dstStride);

/* ---- To any size ---- */

typedef uint32_t nmbInterpolationType;
enum {
    NIMBRO_INTERP_NEAREST = 0,
    NIMBRO_INTERP_BILINEAR = 1,
    NIMBRO_INTERP_AREA = 2 /* the mean of all source pixels that a pixel of the result covers */
};

/* Scales (resizes) an image of one channel to any size. To reduce it, take NIMBRO_INTERP_AREA. src must not
 * overlap dst. Both images cover the same area, edge to edge. Beyond the centres of the outermost source
 * pixels, these pixels are repeated.
 *
 * At exactly half the width and height, NIMBRO_INTERP_BILINEAR gives the means of 2 x 2 pixels.
 *
 * Source positions are added up in single precision. In an image of 4000 columns they are up to a quarter of
 * a pixel off when it is reduced, half a pixel when it is enlarged to twice the size, and one pixel at four
 * times the size. With twice as many columns they are four times as far off. */
NIMBRO_API nmbResult nmbScaleu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                                nmbInterpolationType interpolation);
/* Scales to any size, larger or smaller, by bilinear interpolation as in nmbScaleu8, but with integers:
 * source positions are right in large images, too. */
NIMBRO_API void nmbScaleDownBLu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                 uint32_t dstStride);
/* Nearest-neighbour scaling, aligned at the upper left corner: column x of dst is source column x * srcWidth
 * / dstWidth, rounded down. The quotient isn't exact: halving 640 columns takes columns 0, 1, 3, 5 and so on,
 * and for some large sizes pixels come from up to five columns away. It enlarges, too. Returns -1 for bad
 * arguments, and 1 for pairs of sizes that it can't calculate with, such as 65535 to 30000. */
NIMBRO_API int32_t nmbScaleDownNNu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                    uint32_t dstStride);

/* Enlarges with cubic convolution over 4 x 4 pixels, which keeps edges sharper than bilinear scaling. dst may
 * not be smaller than src, and must have fewer than 16384 columns and rows. */
NIMBRO_API void nmbScaleUpPolyu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                 uint32_t dstStride);
/* Enlarges interleaved chroma as nmbScaleUpPolyu8 does, but shifts it down a little: by half a source row if
 * the height stays the same, by more the more it grows, and by at most three quarters of a source row. Widths
 * are in pairs of Cb and Cr. */
NIMBRO_API void nmbScaleUpPolyInterleaveu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint8_t* dst, uint32_t dstWidth,
                                           uint32_t dstHeight, uint32_t dstStride);

/* ---- Halving and doubling with a Gaussian kernel ---- */

/* Smooths with the binomial kernel 1 4 6 4 1 along each axis and keeps every second pixel of every second
 * row. Width and height must be even. At the borders only the part of the kernel inside the image counts, so
 * that brightness is kept. */

/* Older form of nmbScaleDownBy2Gaussian5x5u8_v2: packed rows only. */
NIMBRO_API void nmbScaleDownBy2Gaussian5x5u8(const uint8_t* src, uint32_t width, uint32_t height,
                                             uint8_t* dst);
/* Smooths and halves an image, as for a pyramid. */
NIMBRO_API void nmbScaleDownBy2Gaussian5x5u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Older form of nmbScaleDownBy2Gaussian5x5f32_v2: packed rows only. */
NIMBRO_API void nmbScaleDownBy2Gaussian5x5f32(const float* srcImg, uint32_t width, uint32_t height,
                                              float* dst);
/* Smooths and halves an image of floats, as for a pyramid. */
NIMBRO_API void nmbScaleDownBy2Gaussian5x5f32_v2(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcStride, float* dst, uint32_t dstStride);

/* Older form of nmbScaleUpBy2Gaussian5x5u8_v2: packed rows only. */
NIMBRO_API void nmbScaleUpBy2Gaussian5x5u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
/* Doubles width and height, and smooths with the binomial kernel 1 4 6 4 1 along each axis. Pixels with even
 * coordinates lie on source pixels, the others halfway between two. */
NIMBRO_API void nmbScaleUpBy2Gaussian5x5u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                              uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* ---- Pyramids ---- */

/* Memory is allocated for the levels from 1 on, and for level 0 if allocateBase isn't 0; else level 0 isn't
 * touched. The functions return -1 if there isn't enough memory for a level. This level and all further ones
 * then have null pointers, so that the pyramid can be deleted as usual. */

/* Allocates the memory of a pyramid whose rows are packed. */
NIMBRO_API int32_t nmbPyramidAllocate(nmbPyramidLevel* pyr, uint32_t baseWidth, uint32_t baseHeight,
                                      uint32_t bytesPerPixel, uint32_t numLevels, int32_t allocateBase);
/* Allocates the memory of a pyramid whose rows have strides. */
NIMBRO_API int32_t nmbPyramidAllocate_v2(nmbPyramidLevel_v2* pyr, uint32_t baseWidth, uint32_t baseHeight,
                                         uint32_t baseStride, uint32_t bytesPerPixel, uint32_t numLevels,
                                         int32_t allocateBase);

/* Memory is freed for the levels from startLevel on. Give 1 when level 0 is your own image. The records stay
 * as they are: their pointers are invalid then. */

/* Frees the memory of a pyramid whose rows are packed. */
NIMBRO_API void nmbPyramidDelete(nmbPyramidLevel* pyr, uint32_t numLevels, uint32_t startLevel);
/* Frees the memory of a pyramid whose rows have strides. */
NIMBRO_API void nmbPyramidDelete_v2(nmbPyramidLevel_v2* pyr, uint32_t numLevels, uint32_t startLevel);

/* Each level of a pyramid is the one before it, halved by nmbScaleDownBy2Gaussian5x5u8 or f32. The levels
 * from 1 on must have memory.
 *
 * Level 0 is set to point to "base". Memory that was allocated for level 0 would be lost, and "base" must not
 * be freed through the pyramid.
 *
 * Width and height must be multiples of 2 to the power of numLevels - 1. The result is -1 for other sizes,
 * for which nmbScaleu8 can fill the levels one by one, and at the first level without memory. */

/* Fills a pyramid whose rows are packed. */
NIMBRO_API int32_t nmbPyramidCreateu8(const uint8_t* base, uint32_t baseWidth, uint32_t baseHeight,
                                      uint32_t numLevels, nmbPyramidLevel* pyramid);
/* Fills a pyramid whose rows have strides. */
NIMBRO_API int32_t nmbPyramidCreateu8_v2(const uint8_t* base, uint32_t baseWidth, uint32_t baseHeight,
                                         uint32_t baseStride, uint32_t numLevels,
                                         nmbPyramidLevel_v2* pyramid);
/* Fills a pyramid of floats whose rows are packed. */
NIMBRO_API int32_t nmbPyramidCreatef32(const float* base, uint32_t baseWidth, uint32_t baseHeight,
                                       uint32_t numLevels, nmbPyramidLevel* pyramid);
/* Fills a pyramid of floats whose rows have strides. */
NIMBRO_API int32_t nmbPyramidCreatef32_v2(const float* base, uint32_t baseWidth, uint32_t baseHeight,
                                          uint32_t baseStride, uint32_t numLevels,
                                          nmbPyramidLevel_v2* pyramid);

/* The levels of dxPyr and dyPyr must have memory. All levels are packed, and their sizes are calculated from
 * level 0 of imgPyr. The result is -1 at the first level without memory. */

/* Calculates the Sobel gradients of every level as nmbImageGradientSobelPlanars16 does. */
NIMBRO_API int32_t nmbPyramidSobelGradientCreatei16(const nmbPyramidLevel* imgPyr, nmbPyramidLevel* dxPyr,
                                                    nmbPyramidLevel* dyPyr, uint32_t numLevels);
/* Calculates the Sobel gradients of every level as nmbImageGradientSobelPlanars8 does. */
NIMBRO_API int32_t nmbPyramidSobelGradientCreatei8(const nmbPyramidLevel* imgPyr, nmbPyramidLevel* dxPyr,
                                                   nmbPyramidLevel* dyPyr, uint32_t numLevels);
/* Calculates the Sobel gradients of every level as nmbImageGradientSobelPlanarf32 does. */
NIMBRO_API int32_t nmbPyramidSobelGradientCreatef32(const nmbPyramidLevel* imgPyr, nmbPyramidLevel* dxPyr,
                                                    nmbPyramidLevel* dyPyr, uint32_t numLevels);

/* ---- Warps ---- */

/* Positions in src are in pixels: (i, j) is the centre of column i, row j. Unless said otherwise, pixels of
 * the result whose position lies outside src become 0. */

/* Older form of nmbTransformAffineu8_v2: packed rows only. */
NIMBRO_API int32_t nmbTransformAffineu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        const float* center, const float* affine, uint8_t* patch,
                                        uint32_t patchWidth, uint32_t patchHeight);
/* Cuts out a patch, turned and scaled by the 2 x 2 matrix "affine": pixel (x, y) of the patch lies at center
 * + affine * (x - patchWidth / 2, y - patchHeight / 2). Bilinear, rounded down. Returns 1, with nothing
 * written, if a corner of the patch lies outside src. */
NIMBRO_API int32_t nmbTransformAffineu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, const float* center, const float* affine,
                                           uint8_t* patch, uint32_t patchWidth, uint32_t patchHeight,
                                           uint32_t patchStride);
/* Older form of nmbTransformAffine8x8u8_v2: packed rows only. */
NIMBRO_API int32_t nmbTransformAffine8x8u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           const int32_t* center, const int32_t* affine, uint8_t* patch);
/* Cuts out a patch of 8 x 8 pixels as nmbTransformAffineu8 does. center and affine are fixed-point numbers
 * with 16 fraction bits: 65536 stands for 1. */
NIMBRO_API int32_t nmbTransformAffine8x8u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                              uint32_t srcStride, const int32_t* center,
                                              const int32_t* affine, uint8_t* patch, uint32_t patchStride);

/* affineMatrix is a 2 x 3 matrix that maps positions in dst to positions in src. dstBorder gets two numbers
 * for each row of dst: the first column that lies inside src, and the one after the last. If none does, both
 * are dstWidth. src may have up to 32767 columns and rows. NIMBRO_INTERP_AREA is bilinear, too.
 *
 * Calculate the matrix in double precision and convert its elements to float at the end. A point that lies
 * outside by 0.0001 counts as outside, so a quarter turn calculated in single precision loses a row or a
 * column. */

/* Older form of nmbTransformAffineClippedu8_v2: always bilinear. */
NIMBRO_API void nmbTransformAffineClippedu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, const float* affineMatrix, uint8_t* dst,
                                            uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                                            uint32_t* dstBorder);
/* Turns, scales, skews or shifts a whole image by a 2 x 3 matrix. */
NIMBRO_API nmbResult nmbTransformAffineClippedu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                    uint32_t srcStride, const float* affineMatrix,
                                                    uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                                    uint32_t dstStride, uint32_t* dstBorder,
                                                    nmbInterpolationType interpolation);

/* Bicubic warp for three interleaved channels. It uses only 3 x 3 of the 4 x 4 pixels of cubic interpolation:
 * for smooth results take nmb3ChannelWarpPerspectiveu8_v2 with 0, 0, 1 as the last row of its matrix. Pixels
 * that lie on the last column or row of src can become 0. The portable and the vector variant may differ by
 * some grey levels. */
NIMBRO_API void nmb3ChannelTransformAffineClippedBCu8(const uint8_t* src, uint32_t srcWidth,
                                                      uint32_t srcHeight, uint32_t srcStride,
                                                      const float* affineMatrix, uint8_t* dst,
                                                      uint32_t dstWidth, uint32_t dstHeight,
                                                      uint32_t dstStride, uint32_t* dstBorder);

/* Perspective warps. proj is a 3 x 3 matrix that maps positions in dst to positions in src: from four points
 * nmbGetPerspectiveTransformf32 calculates it, with those of dst as its first argument. Bilinear, rounded
 * down, unless chosen otherwise; NIMBRO_INTERP_AREA is bilinear, too. For bilinear sampling, points on the
 * last column or row of src lie outside. Positions are added up in single precision, from column to column
 * and from row to row: in images of some thousand columns they can be off by part of a pixel. The portable
 * and the vector variant may differ by some grey levels.
 *
 * To turn a picture clockwise around (x, y), by an angle with the cosine c and the sine s, proj is
 *
 *      c, s, x - c * x - s * y,
 *     -s, c, y + s * x - c * y,
 *      0, 0, 1 */

/* Older form of nmbWarpPerspectiveu8_v3: bilinear, packed rows only. */
NIMBRO_API void nmbWarpPerspectiveu8(const uint8_t* src, uint32_t srcwidth, uint32_t srcheight, uint8_t* dst,
                                     uint32_t dstwidth, uint32_t dstheight, const float* proj);
/* Older form of nmbWarpPerspectiveu8_v3: always bilinear. */
NIMBRO_API void nmbWarpPerspectiveu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstWidth,
                                        uint32_t dstHeight, uint32_t dstStride, const float* proj);
/* Warps an image of one channel by a 3 x 3 matrix, which maps positions in dst to positions in src. */
NIMBRO_API nmbResult nmbWarpPerspectiveu8_v3(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                             uint32_t srcStride, uint8_t* dst, uint32_t dstWidth,
                                             uint32_t dstHeight, uint32_t dstStride, const float* proj,
                                             nmbInterpolationType interpolation);
/* Older form of nmb3ChannelWarpPerspectiveu8_v2: packed rows only. */
NIMBRO_API void nmb3ChannelWarpPerspectiveu8(const uint8_t* src, uint32_t srcwidth, uint32_t srcheight,
                                             uint8_t* dst, uint32_t dstwidth, uint32_t dstheight,
                                             const float* proj);
/* Warps an image of three interleaved channels, such as RGB, by a 3 x 3 matrix, which maps positions in dst
 * to positions in src. Bilinear, rounded down. */
NIMBRO_API void nmb3ChannelWarpPerspectiveu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                uint32_t srcStride, uint8_t* dst, uint32_t dstWidth,
                                                uint32_t dstHeight, uint32_t dstStride, const float* proj);

/* Remaps an image: pixel (x, y) of dst comes from column mapX[x, y] and row mapY[x, y] of src. With bilinear
 * interpolation, pixels outside src count as 0, so the result fades to 0 at the border. NIMBRO_INTERP_AREA
 * isn't supported. */
NIMBRO_API nmbResult nmbRemapu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride,
                                const float* mapX, const float* mapY, uint32_t mapStride,
                                nmbInterpolationType interpolation);
/* Remaps an image of four interleaved channels as nmbRemapu8 does, to the nearest neighbour. */
NIMBRO_API void nmbRemapRGBA8888NNu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                     uint32_t dstStride, const float* mapX, const float* mapY,
                                     uint32_t mapStride);
/* Remaps an image of four interleaved channels as nmbRemapu8 does, bilinearly. */
NIMBRO_API void nmbRemapRGBA8888BLu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight,
                                     uint32_t dstStride, const float* mapX, const float* mapY,
                                     uint32_t mapStride);

NIMBRO_END

#endif
