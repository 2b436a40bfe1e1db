/* Scaling, pyramids, warps and transforms. */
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

/* ---- Levels ---- */

/* Each pixel replaced by an entry of a table that has 256 of them. dst may be src. */
NIMBRO_API nmbResult nmbTableLookupu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, const uint8_t* lut, uint8_t* dst,
                                      uint32_t dstStride);

typedef uint32_t nmbDepthPolicy;
enum {
    NIMBRO_DEPTH_WRAP = 0, /* keeps the low 8 bits */
    NIMBRO_DEPTH_SATURATE = 1
};

/* Levels times 2^shift, at most 32767, and back, rounded down. shift is at most 8. */
NIMBRO_API nmbResult nmbConvertDepthu8s16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, uint32_t shift, int16_t* dst,
                                          uint32_t dstStride);
NIMBRO_API nmbResult nmbConvertDepths16u8(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, uint32_t shift, nmbDepthPolicy policy,
                                          uint8_t* dst, uint32_t dstStride);

/* ---- Transforms ---- */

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

/* ---- Alignment and edges ---- */

/* For a step that aligns a warped image with a target by two shifts and a turn around the centre: the sums of
 * products of the derivatives (3 x 3 numbers, 0 below the diagonal), of the 3 derivatives with the error, and
 * of the error itself, for levels from 0 to 1. warpedBorder has two numbers for each row, the first valid
 * column and the one behind the last; pixels beside them aren't used. The target's gradients have as many
 * elements in a row as the images have bytes. Nothing is written for odd sizes. */
NIMBRO_API void nmbJacobianSE2f32(const uint8_t* warpedImage, const uint16_t* warpedBorder,
                                  const uint8_t* targetImage, const int16_t* targetDX,
                                  const int16_t* targetDY, uint32_t width, uint32_t height, uint32_t stride,
                                  float* sumJTJ, float* sumJTE, float* sumError, uint32_t* numPixels);

/* Lists up to 256 pixels, x and y, on the lines of a grid over a region: those whose gradient is at least
 * magThreshold and larger than beside them, across the edge. gxgy has pairs; rows of both planes have
 * gradStride pixels. Behind a pixel found, gridSpacing others of its line are left out. A region that begins
 * at column or row 0 or 1 is moved to 2, and its neighbours must lie in the planes too. */
NIMBRO_API void nmbImageDetectEdgePixelsu8(const int16_t* gxgy, const uint32_t* mag, uint32_t gradStride,
                                           uint32_t roiX, uint32_t roiY, uint32_t roiWidth,
                                           uint32_t roiHeight, uint32_t gridSpacing, float magThreshold,
                                           uint32_t maxEdgePixels, uint32_t* nEdgePixels,
                                           uint32_t* coordEdgePixels);

NIMBRO_END

#endif
