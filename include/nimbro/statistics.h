/* Averages, extremes, integral images, histograms, moments, and local normalisation. */
#ifndef NIMBRO_STATISTICS_H
#define NIMBRO_STATISTICS_H

#include "nimbro/core.h"

NIMBRO_BEGIN

/* Strides are in bytes, and 0 means packed rows unless a function says otherwise. Functions that return
 * nothing log arguments that they reject and write nothing. */

/* ======== Averages and extremes ======== */

/* The mean of all elements; NaN if srcWidth or srcHeight is 0. */
NIMBRO_API void nmbAverageu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                             float* avgValue);
/* The mean of all elements; NaN if srcWidth or srcHeight is 0. */
NIMBRO_API void nmbAverages32(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                              float* avgValue);

/* Of several equal extremes the first one is reported, searched row by row. The last columns (fewer than 16
 * bytes of each row) may be searched after all others: a value that occurs in both parts is then reported at
 * its first place in the left one. */

/* The smallest and the largest element, and their places. Images may be up to 4096 wide. */
NIMBRO_API nmbResult nmbMinMaxLocu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t srcStride, uint8_t* minVal, uint8_t* maxVal, uint32_t* minLocX,
                                    uint32_t* minLocY, uint32_t* maxLocX, uint32_t* maxLocY);
/* The smallest and the largest element, and their places. */
NIMBRO_API nmbResult nmbMinMaxLocu16(const uint16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, uint16_t* minVal, uint16_t* maxVal,
                                     uint32_t* minLocX, uint32_t* minLocY, uint32_t* maxLocX,
                                     uint32_t* maxLocY);
/* The smallest and the largest element, and their places. */
NIMBRO_API nmbResult nmbMinMaxLocs16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, int16_t* minVal, int16_t* maxVal, uint32_t* minLocX,
                                     uint32_t* minLocY, uint32_t* maxLocX, uint32_t* maxLocY);
/* The smallest and the largest element, and their places. */
NIMBRO_API nmbResult nmbMinMaxLocu32(const uint32_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, uint32_t* minVal, uint32_t* maxVal,
                                     uint32_t* minLocX, uint32_t* minLocY, uint32_t* maxLocX,
                                     uint32_t* maxLocY);
/* The smallest and the largest element, and their places. */
NIMBRO_API nmbResult nmbMinMaxLocs32(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, int32_t* minVal, int32_t* maxVal, uint32_t* minLocX,
                                     uint32_t* minLocY, uint32_t* maxLocX, uint32_t* maxLocY);
/* The smallest and the largest element, and their places. NaN is ignored, but an image that begins with NaN
 * has it as both results. */
NIMBRO_API nmbResult nmbMinMaxLocf32(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                     uint32_t srcStride, float* minVal, float* maxVal, uint32_t* minLocX,
                                     uint32_t* minLocY, uint32_t* maxLocX, uint32_t* maxLocY);

/* ======== Integral images ======== */

/* Tables of sums, from which four entries give the sum of the pixels in any rectangle.
 *
 * Most tables are bordered: they have (w + 1) x (h + 1) entries, and I(x, y) is the sum of the pixels left of
 * column x and above row y. The first row and column are 0. The pixels in columns x0 to x1 - 1 and rows y0 to
 * y1 - 1 have the sum I(x1, y1) - I(x0, y1) - I(x1, y0) + I(x0, y0). Entries wrap in 32 bits, but this result
 * is right whenever it fits 32 bits itself.
 *
 * A table must not overlap the image. */

/* ---- Whole images ---- */

/* Older form of nmbIntegrateImageu8_v2: packed rows only. */
NIMBRO_API void nmbIntegrateImageu8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t* dst);
/* Writes the integral image: (w + 1) x (h + 1) entries, of which the first row and column are 0. */
NIMBRO_API void nmbIntegrateImageu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint32_t* dst, uint32_t dstStride);
/* Writes integral images of the pixels and of their squares, without a row and column of zeros: both have w x
 * h entries, and entry (x, y) includes column x and row y. */
NIMBRO_API void nmbIntegrateImageu8u64(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint32_t* dstIntgrl, uint64_t* dstIntgrlSqrd,
                                       uint32_t dstIntgrlStride, uint32_t dstIntgrlSqrdStride);
/* Writes integral images of a luma plane, and of both components of the interleaved chroma, which has half
 * the luma's width and height, rounded down. Each has one row and column more than its plane; the first ones
 * are 0. A stride of 0 for an integral image isn't that of packed rows: it means 4 bytes for each column of
 * the plane and 32 more. */
NIMBRO_API void nmbIntegrateImageYCbCr420PseudoPlanaru8(const uint8_t* srcY, const uint8_t* srcC,
                                                        uint32_t srcWidth, uint32_t srcHeight,
                                                        uint32_t srcYStride, uint32_t srcCStride,
                                                        uint32_t* integralY, uint32_t* integralCb,
                                                        uint32_t* integralCr, uint32_t integralYStride,
                                                        uint32_t integralCbStride, uint32_t integralCrStride);
/* A table for sums of rectangles that are turned by 45 degrees. It has (w + 1) x (h + 1) entries. Entry (x,
 * y) is the sum of pixel (x - 1, y - 1) and the triangle above it, which is wider by a column on each side
 * with each row. */
NIMBRO_API void nmbTiltedIntegralu8s32(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, int32_t* dst, uint32_t dstStride);

/* ---- Patches and lines ---- */

/* Both integral images of a patch have (patchW + 1) x (patchH + 1) entries, of which the first row and column
 * are 0. The patch must lie in the image and may not be empty: nothing checks it. The older forms reject
 * images of 2048 rows and more. */

/* Older form of nmbIntegratePatchu8_v3: packed rows only. */
NIMBRO_API void nmbIntegratePatchu8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t patchX,
                                    uint32_t patchY, uint32_t patchW, uint32_t patchH, uint32_t* intgrlImgOut,
                                    uint32_t* intgrlSqrdImgOut);
/* Older form of nmbIntegratePatchu8_v3: writes packed rows only. */
NIMBRO_API void nmbIntegratePatchu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint32_t patchX, uint32_t patchY, uint32_t patchW,
                                       uint32_t patchH, uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut);
/* Writes the integral images of a patch's pixels and of their squares. */
NIMBRO_API nmbResult nmbIntegratePatchu8_v3(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, uint32_t patchX, uint32_t patchY,
                                            uint32_t patchW, uint32_t patchH, uint32_t* intgrlImgOut,
                                            uint32_t intgrlStride, uint32_t* intgrlSqrdImgOut,
                                            uint32_t intgrlSqrdStride);

/* The integral images of small patches are packed and have 13 x 13 or 19 x 19 entries, of which the first row
 * and column are 0. The patch must lie in the image: nothing checks it. */

/* Older form of nmbIntegratePatch12x12u8_v2: the image has packed rows. */
NIMBRO_API void nmbIntegratePatch12x12u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t patchX, uint32_t patchY, uint32_t* intgrlImgOut,
                                         uint32_t* intgrlSqrdImgOut);
/* Writes the integral images of a patch of 12 x 12 pixels and of their squares. */
NIMBRO_API void nmbIntegratePatch12x12u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, uint32_t patchX, uint32_t patchY,
                                            uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut);
/* Older form of nmbIntegratePatch18x18u8_v2: the image has packed rows. */
NIMBRO_API void nmbIntegratePatch18x18u8(const uint8_t* src, uint32_t width, uint32_t height, uint32_t patchX,
                                         uint32_t patchY, uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut);
/* Writes the integral images of a patch of 18 x 18 pixels and of their squares. */
NIMBRO_API void nmbIntegratePatch18x18u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, uint32_t patchX, uint32_t patchY,
                                            uint32_t* intgrlImgOut, uint32_t* intgrlSqrdImgOut);

/* The sum of numPxls consecutive pixels, and the sum of their squares. Both wrap in 32 bits. */
NIMBRO_API void nmbIntegrateImageLineu8(const uint8_t* imageIn, uint32_t numPxls, uint32_t* intgrl,
                                        uint32_t* intgrlSqrd);
/* The sum of 64 consecutive pixels, and the sum of their squares. */
NIMBRO_API void nmbIntegrateImageLine64u8(const uint8_t* imageIn, uint16_t* intgrl, uint32_t* intgrlSqrd);

/* ======== Intensities ======== */

/* The mean and the variance of a rectangle in an image with packed rows. The variance is divided by the
 * number of pixels minus 1, so there must be at least two. */
NIMBRO_API void nmbImageIntensityStats(const uint8_t* src, uint32_t srcWidth, uint32_t recLeft,
                                       uint32_t recTop, uint32_t recWidth, uint32_t recHeight, float* mean,
                                       float* variance);
/* How often each of the 256 intensities occurs in a rectangle of an image with packed rows. */
NIMBRO_API void nmbImageIntensityHistogram(const uint8_t* src, uint32_t srcWidth, uint32_t recLeft,
                                           uint32_t recTop, uint32_t recWidth, uint32_t recHeight,
                                           uint32_t* histogram);
/* Equalises the histogram: each intensity becomes 255 times the share of pixels that are no brighter. dst may
 * be src. */
NIMBRO_API void nmbImageHistogramEqualizeu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Divides the image into gridCols x gridRows cells and writes binCount numbers for each, row by row: the
 * share of its pixels that have intensity 0, 1, and so on. Cells have equal sizes, rounded down; pixels that
 * are left over on the right and at the bottom aren't counted. Shares of cells without pixels are NaN. */
NIMBRO_API void nmbImageSpatialHistogramu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint32_t binCount, uint32_t gridCols,
                                           uint32_t gridRows, float* histogram);

/* Local normalisation subtracts from each pixel the mean of the box around it and, unless divideByDeviation
 * is 0, divides by the standard deviation in that box. Where all pixels of a box are equal, the result is 0,
 * for f32 up to rounding. Boxes are cut off at the image's sides. For u8 images, results saturate, and the
 * sums wrap in boxes whose pixels add up to 2^32 or more. dst is another image than src. */

/* Subtracts the mean of the box around each pixel, which evens out the light. Results are signed bytes. */
NIMBRO_API nmbResult nmbNormalizeLocalBoxu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, uint32_t boxWidth, uint32_t boxHeight,
                                            uint32_t divideByDeviation, int8_t* dst, uint32_t dstStride);
/* Subtracts the mean of the box around each pixel, which evens out the light. */
NIMBRO_API nmbResult nmbNormalizeLocalBoxf32(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                             uint32_t srcStride, uint32_t boxWidth, uint32_t boxHeight,
                                             uint32_t divideByDeviation, float* dst, uint32_t dstStride);

/* ======== Moments ======== */

/* The moment mPQ is the sum of all pixels, each multiplied by x^P y^Q. The central moment muPQ is the same
 * with coordinates that count from the centre of mass, (m10 / m00, m01 / m00). invSqrtM00 is 1 / sqrt(|m00|).
 * If |m00| is below 1, the centre is taken to be (0, 0), and invSqrtM00 is 0. */
typedef struct nmbMoments {
    float m00, m10, m01, m20, m11, m02, m30, m21, m12, m03;
    float mu20, mu11, mu02, mu30, mu21, mu12, mu03;
    float invSqrtM00;
} nmbMoments;

/* Unless isBinary is 0, all moments are divided by 255: for masks of 0 and 255, m00 is then the number of
 * pixels that are set. */

/* Calculates the moments of an image. */
NIMBRO_API void nmbImageMomentsu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, nmbMoments* moments, int32_t isBinary);
/* Calculates the moments of an image. */
NIMBRO_API void nmbImageMomentss32(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, nmbMoments* moments, int32_t isBinary);
/* Calculates the moments of an image. */
NIMBRO_API void nmbImageMomentsf32(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, nmbMoments* moments, int32_t isBinary);

/* Exchanges two numbers. */
NIMBRO_API void nmbSwap_int(uint32_t* a, uint32_t* b);
/* Exchanges two numbers, each a mantissa and an exponent. Returns the new value of expA. */
NIMBRO_API uint16_t nmbSwap_fixed(uint32_t* mantA, uint16_t* expA, uint32_t* mantB, uint16_t* expB);

NIMBRO_END

#endif
