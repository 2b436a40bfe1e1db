/* Averages, extremes, integral images, histograms, moments, and pixels compared with those around them. */
#ifndef NIMBRO_STATISTICS_H
#define NIMBRO_STATISTICS_H

#include "nimbro/core.h"

NIMBRO_BEGIN

/* ======== Averages and extremes ======== */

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

/* ======== Integral images ======== */

/* Tables of sums, from which four entries give the sum of any rectangle. Most are bordered: (w + 1) x (h + 1)
 * entries, of which (x, y) is the sum of the pixels left of column x and above row y, so that the first row
 * and column are 0 and columns x0 to x1 - 1 of rows y0 to y1 - 1 have the sum
 * I(x1, y1) - I(x0, y1) - I(x1, y0) + I(x0, y0). Sums wrap in 32 bits; a rectangle whose own sum fits is
 * right all the same. */

/* ---- Whole images ---- */

/* Bordered. */
NIMBRO_API void nmbIntegrateImageu8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t* dst);
NIMBRO_API void nmbIntegrateImageu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint32_t* dst, uint32_t dstStride);
/* The sums of the pixels and of their squares, without a border: entry (x, y) of w x h includes column x and
 * row y. */
NIMBRO_API void nmbIntegrateImageu8u64(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint32_t* dstIntgrl, uint64_t* dstIntgrlSqrd,
                                       uint32_t dstIntgrlStride, uint32_t dstIntgrlSqrdStride);
/* Bordered, of a luma plane and of both components of its interleaved chroma, of half the size rounded down.
 * Integral strides of 0 are 32 bytes more than the entries of a plane. */
NIMBRO_API void nmbIntegrateImageYCbCr420PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcC,
                                                        uint32_t srcWidth, uint32_t srcHeight,
                                                        uint32_t srcYStride, uint32_t srcCStride,
                                                        uint32_t* integralY, uint32_t* integralCb,
                                                        uint32_t* integralCr, uint32_t integralYStride,
                                                        uint32_t integralCbStride, uint32_t integralCrStride);
/* (w + 1) x (h + 1) entries, of which (x, y) is the sum of pixel (x - 1, y - 1) and of the triangle above it
 * that widens by a column on each side from row to row. */
NIMBRO_API void nmbTiltedIntegralu8s32(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, int32_t* dst, uint32_t dstStride);

/* ---- Patches and lines ---- */

/* Bordered, of the pixels of a patch and of their squares. The patch must lie within the image and have
 * pixels: nothing checks it. The first two write packed rows and take images of fewer than 2048 rows. */
NIMBRO_API void nmbIntegratePatchu8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t patchX,
                                    uint32_t patchY, uint32_t patchW, uint32_t patchH, uint32_t* intgrlImgOut,
                                    uint32_t* intgrlSqrdImgOut);
NIMBRO_API void nmbIntegratePatchu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint32_t patchX, uint32_t patchY, uint32_t patchW,
                                       uint32_t patchH, uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut);
NIMBRO_API nmbResult nmbIntegratePatchu8_v3(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, uint32_t patchX, uint32_t patchY,
                                            uint32_t patchW, uint32_t patchH, uint32_t* intgrlImgOut,
                                            uint32_t intgrlStride, uint32_t* intgrlSqrdImgOut,
                                            uint32_t intgrlSqrdStride);
/* The same for patches of 12 x 12 and 18 x 18 pixels, as packed tables of 13 x 13 and 19 x 19 entries. */
NIMBRO_API void nmbIntegratePatch12x12u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t patchX, uint32_t patchY, uint32_t* intgrlImgOut,
                                         uint32_t* intgrlSqrdImgOut);
NIMBRO_API void nmbIntegratePatch12x12u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, uint32_t patchX, uint32_t patchY,
                                            uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut);
NIMBRO_API void nmbIntegratePatch18x18u8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t patchX,
                                         uint32_t patchY, uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut);
NIMBRO_API void nmbIntegratePatch18x18u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, uint32_t patchX, uint32_t patchY,
                                            uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut);

/* The sums of consecutive pixels and of their squares, which wrap; those of 64 pixels always fit. */
NIMBRO_API void nmbIntegrateImageLineu8(const uint8_t* imageIn, uint32_t numPxls, uint32_t* intgrl,
                                        uint32_t* intgrlSqrd);
NIMBRO_API void nmbIntegrateImageLine64u8(const uint8_t* imageIn, uint16_t* intgrl, uint32_t* intgrlSqrd);

/* ======== Intensities ======== */

/* The mean and the sample variance of a rectangle of at least two pixels in an image with packed rows. */
NIMBRO_API void nmbImageIntensityStats(const uint8_t* src, uint32_t srcWidth, uint32_t recLeft,
                                       uint32_t recTop, uint32_t recWidth, uint32_t recHeight, float* mean,
                                       float* variance);
/* How often each of the 256 intensities occurs in a rectangle of such an image. */
NIMBRO_API void nmbImageIntensityHistogram(const uint8_t* src, uint32_t srcWidth, uint32_t recLeft,
                                           uint32_t recTop, uint32_t recWidth, uint32_t recHeight,
                                           uint32_t* histogram);
/* Gives each intensity the share of pixels that are no brighter, of 255. dst may be src. */
NIMBRO_API void nmbImageHistogramEqualizeu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* The shares of the intensities below binCount in each cell of a grid, row by row. Pixels that are left over
 * on the right and at the bottom belong to no cell; cells without pixels have no shares: NaN. */
NIMBRO_API void nmbImageSpatialHistogramu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint32_t binCount, uint32_t gridCols,
                                           uint32_t gridRows, float* histogram);

/* Subtracts from each pixel the mean of the box of pixels around it and, unless divideByDeviation is 0,
 * divides by their deviation; where all are equal the result is 0, for f32 up to rounding. Boxes end at the
 * image's sides. s8 saturates. */
NIMBRO_API nmbResult nmbNormalizeLocalBoxu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, uint32_t boxWidth, uint32_t boxHeight,
                                            uint32_t divideByDeviation, int8_t* dst, uint32_t dstStride);
NIMBRO_API nmbResult nmbNormalizeLocalBoxf32(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                             uint32_t srcStride, uint32_t boxWidth, uint32_t boxHeight,
                                             uint32_t divideByDeviation, float* dst, uint32_t dstStride);

/* ======== Moments ======== */

/* mPQ is the sum of all pixels, each times x^P times y^Q, muPQ the same around the centre of mass, and
 * invSqrtM00 is 1 / sqrt(|m00|). Below a mass of 1 the centre is taken to be at (0, 0) and the last is 0. */
typedef struct nmbMoments {
    float m00, m10, m01, m20, m11, m02, m30, m21, m12, m03;
    float mu20, mu11, mu02, mu30, mu21, mu12, mu03;
    float invSqrtM00;
} nmbMoments;

/* With isBinary pixels count as parts of 255. */
NIMBRO_API void nmbImageMomentsu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, nmbMoments* moments, int32_t isBinary);
NIMBRO_API void nmbImageMomentss32(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, nmbMoments* moments, int32_t isBinary);
NIMBRO_API void nmbImageMomentsf32(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, nmbMoments* moments, int32_t isBinary);

/* Exchange two numbers, or two with separate exponents; the latter returns the one that is now in expA. */
NIMBRO_API void nmbSwap_int(uint32_t* a, uint32_t* b);
NIMBRO_API uint16_t nmbSwap_fixed(uint32_t* mantA, uint16_t* expA, uint32_t* mantB, uint16_t* expB);

NIMBRO_END

#endif
