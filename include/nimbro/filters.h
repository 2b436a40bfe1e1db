/* Linear and bilateral filters, medians, morphology and thresholds.
 *
 * Strides are in bytes; 0 means packed rows. dst is another image than src unless a function says otherwise.
 * Functions without a result log what they reject and write nothing. */
#ifndef NIMBRO_FILTERS_H
#define NIMBRO_FILTERS_H

#include "nimbro/core.h"

NIMBRO_BEGIN

/* What a filter finds outside the image. */
typedef int32_t nmbBorderType;
enum {
    NIMBRO_BORDER_SKIP = 0, /* nothing: pixels whose window reaches outside stay as they are, or zeros */
    NIMBRO_BORDER_FILL = 1, /* the border value */
    NIMBRO_BORDER_CLAMP = 2 /* the nearest pixel of the image */
};

/* ---- Gaussian filters ---- */

/* Smooth with a binomial window. Results round down, in the margins towards 0. The margins, whose window
 * reaches outside the image, are written only when blurBorder is 1, from the part of the window that lies
 * inside. 3x3 takes widths from 7, the others images from the size of their window; 5x5s16 takes any from two
 * rows. Pixels of 5x5s32 lie within 2^23. */
NIMBRO_API void nmbFilterGaussian3x3u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst,
                                       int32_t blurBorder);
NIMBRO_API void nmbFilterGaussian3x3u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                          int32_t blurBorder);
NIMBRO_API void nmbFilterGaussian5x5u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst,
                                       int32_t blurBorder);
NIMBRO_API void nmbFilterGaussian5x5u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                          int32_t blurBorder);
NIMBRO_API void nmbFilterGaussian11x11u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst,
                                         int32_t blurBorder);
NIMBRO_API void nmbFilterGaussian11x11u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                            int32_t blurBorder);
NIMBRO_API void nmbFilterGaussian5x5s16(const int16_t* src, uint32_t width, uint32_t height, int16_t* dst,
                                        int32_t blurBorder);
NIMBRO_API void nmbFilterGaussian5x5s16_v2(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, int16_t* dst, uint32_t dstStride,
                                           int32_t blurBorder);
NIMBRO_API void nmbFilterGaussian5x5s32(const int32_t* src, uint32_t width, uint32_t height, int32_t* dst,
                                        int32_t blurBorder);
NIMBRO_API void nmbFilterGaussian5x5s32_v2(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, int32_t* dst, uint32_t dstStride,
                                           int32_t blurBorder);

/* ---- Box filters ---- */

/* The mean of the square around each pixel. What lies outside the image counts as 0, so margins are darker.
 * dst is another image than src; images are at least as large as the window. The u8 filters take no stride of
 * 0. */
NIMBRO_API void nmbBoxFilter3x3u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbBoxFilter5x5u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbBoxFilter11x11u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* The same, rounded from the exact quotient. */
NIMBRO_API void nmbBoxFilter11x11u8V2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* A window of any odd size N, also one larger than the image, which has at least 5 x 5 pixels. */
NIMBRO_API void nmbBoxFilterNxNf32(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, uint32_t N, float* dst, uint32_t dstStride);

/* ---- Bilateral filters ---- */

/* Smooth and keep edges: the mean of the pixels in a disc, weighted by their distance and by how little they
 * differ from the middle one. What lies outside the image counts as black. dst is another image than src;
 * images are at least as large as the window. The standard deviations are 50 grey levels, and 1, 1.5 or 2
 * pixels. The vector variant can be a level lower.
 *
 * Black beside the image weighs in where the image itself is dark: give it margins first, with PadImageu8 of
 * nimbro/unprefixed.h and NIMBRO_BORDER_CLAMP. */
NIMBRO_API void nmbBilateralFilter5x5u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbBilateralFilter7x7u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbBilateralFilter9x9u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* The same with standard deviations of the caller's. */
NIMBRO_API nmbResult nmbBilateralFilter5x5u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                                float sigmaColor, float sigmaSpace);
NIMBRO_API nmbResult nmbBilateralFilter7x7u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                                float sigmaColor, float sigmaSpace);
NIMBRO_API nmbResult nmbBilateralFilter9x9u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                                float sigmaColor, float sigmaSpace);
/* Takes the same time however much it smooths, along rows and columns from pixel to pixel. The deviations are
 * parts of the grey levels and of the image's size. dst may be src. */
NIMBRO_API nmbResult nmbBilateralFilterRecursiveu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                   uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                                   float sigmaColor, float sigmaSpace);

/* ---- Separable kernels ---- */

/* What a caller knows of a separable kernel: its interior results may then come from one half of the taps. */
typedef int32_t nmbSepKernelType;
enum {
    NIMBRO_KERNEL_GENERAL = 0,
    NIMBRO_KERNEL_SYMMETRIC_X = 1, /* for the row kernel */
    NIMBRO_KERNEL_ANTISYMMETRIC_X = 2,
    NIMBRO_KERNEL_SYMMETRIC_Y = 3, /* for the column kernel */
    NIMBRO_KERNEL_ANTISYMMETRIC_Y = 4
};

/* Which pixels are written: the frame is those whose window reaches outside the image. */
typedef uint32_t nmbFilterRegion;
enum { NIMBRO_REGION_ALL = 0, NIMBRO_REGION_FRAME = 1, NIMBRO_REGION_INTERIOR = 2 };

/* The convolution with a column and then a row kernel of any odd lengths, saturated. Kernels are applied
 * flipped: 1, 0, -1 gives the right neighbour minus the left one. With SKIP the frame stays as it is. With
 * FILL the border value stands beside the image as it is, not weighted by the column kernel. */
NIMBRO_API nmbResult nmbFilterConvSepMxNs16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, const int16_t* rowKernel,
                                            uint32_t rowKernelLength, nmbSepKernelType rowSymmetry,
                                            const int16_t* colKernel, uint32_t colKernelLength,
                                            nmbSepKernelType colSymmetry, int16_t* dst, uint32_t dstStride,
                                            nmbBorderType borderType, int32_t borderValue,
                                            nmbFilterRegion mode);

/* The correlation of fractions of 2^15 with a column and then a row kernel, which is the same. Both passes
 * round, and keep the low 16 bits. Outside the image lie zeros. tmp is as large as src, with its stride, and
 * keeps the result of the columns. The width is at least 8. */
NIMBRO_API void nmbFilterCorrSep9x9s16(const int16_t* knl, const int16_t* src, uint32_t w, uint32_t h,
                                       int16_t* tmp, int16_t* dst);
NIMBRO_API void nmbFilterCorrSep9x9s16_v2(const int16_t* kernel, const int16_t* srcImg, uint32_t w,
                                          uint32_t h, uint32_t srcStride, int16_t* tmpImg, int16_t* dstImg,
                                          uint32_t dstStride);
NIMBRO_API void nmbFilterCorrSep11x11s16(const int16_t* knl, const int16_t* src, uint32_t w, uint32_t h,
                                         int16_t* tmp, int16_t* dst);
NIMBRO_API void nmbFilterCorrSep11x11s16_v2(const int16_t* kernel, const int16_t* srcImg, uint32_t w,
                                            uint32_t h, uint32_t srcStride, int16_t* tmpImg, int16_t* dstImg,
                                            uint32_t dstStride);
NIMBRO_API void nmbFilterCorrSep13x13s16(const int16_t* knl, const int16_t* src, uint32_t w, uint32_t h,
                                         int16_t* tmp, int16_t* dst);
NIMBRO_API void nmbFilterCorrSep13x13s16_v2(const int16_t* kernel, const int16_t* srcImg, uint32_t w,
                                            uint32_t h, uint32_t srcStride, int16_t* tmpImg, int16_t* dstImg,
                                            uint32_t dstStride);
NIMBRO_API void nmbFilterCorrSep15x15s16(const int16_t* knl, const int16_t* src, uint32_t w, uint32_t h,
                                         int16_t* tmp, int16_t* dst);
NIMBRO_API void nmbFilterCorrSep15x15s16_v2(const int16_t* kernel, const int16_t* srcImg, uint32_t w,
                                            uint32_t h, uint32_t srcStride, int16_t* tmpImg, int16_t* dstImg,
                                            uint32_t dstStride);
NIMBRO_API void nmbFilterCorrSep17x17s16(const int16_t* knl, const int16_t* src, uint32_t w, uint32_t h,
                                         int16_t* tmp, int16_t* dst);
NIMBRO_API void nmbFilterCorrSep17x17s16_v2(const int16_t* kernel, const int16_t* srcImg, uint32_t w,
                                            uint32_t h, uint32_t srcStride, int16_t* tmpImg, int16_t* dstImg,
                                            uint32_t dstStride);
NIMBRO_API void nmbFilterCorrSepNxNs16(const int16_t* kernel, int32_t knlSize, const int16_t* srcImg,
                                       uint32_t w, uint32_t h, uint32_t srcStride, int16_t* tmpImg,
                                       int16_t* dstImg, uint32_t dstStride);

/* The correlation with a row kernel of up to 32 taps and then a column kernel, whose taps are fractions of
 * 2^kernelShift. Outside the image lie zeros. */
NIMBRO_API nmbResult nmbFilterCorrSepMxNu8(const int8_t* rowKernel, uint32_t rowKernelLength,
                                           const int8_t* colKernel, uint32_t colKernelLength,
                                           int32_t kernelShift, const uint8_t* src, uint32_t srcWidth,
                                           uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
                                           uint32_t dstStride);

/* ---- Whole kernels ---- */

/* The correlation with a kernel that is given row by row, for pixels whose window lies inside the image; the
 * others stay as they are. */

/* Divided by 16, rounded down. */
NIMBRO_API void nmbFilterCorr3x3s8(const int8_t* kernel, const uint8_t* src, uint32_t w, uint32_t h,
                                   uint8_t* dst);
NIMBRO_API void nmbFilterCorr3x3s8_v2(const int8_t* kernel, const uint8_t* src, uint32_t srcWidth,
                                      uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
                                      uint32_t dstStride);
/* Divided by 2^shift, halves rounded up, or multiplied by 2^-shift. The image is larger than the kernel. */
NIMBRO_API nmbResult nmbFilterCorrNxNu8(const int8_t* kernel, uint32_t N, int32_t shift, const uint8_t* src,
                                        uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                        uint8_t* dst, uint32_t dstStride);
NIMBRO_API nmbResult nmbFilterCorrNxNu8s16(const int8_t* kernel, uint32_t N, int32_t shift,
                                           const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, int16_t* dst, uint32_t dstStride);
NIMBRO_API nmbResult nmbFilterCorrNxNu8f32(const float* kernel, uint32_t N, const uint8_t* src,
                                           uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                           float* dst, uint32_t dstStride);

/* The convolution with a kernel of any size, which is applied turned by 180 degrees; shift as above. All
 * pixels are written; SKIP surrounds the image by zeros. */
NIMBRO_API nmbResult nmbFilterConvolveMxNu8(const int16_t* kernel, uint32_t kernelWidth,
                                            uint32_t kernelHeight, int32_t shift, const uint8_t* src,
                                            uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                            uint8_t* dst, uint32_t dstStride, nmbBorderType borderType,
                                            uint8_t borderValue);
NIMBRO_API nmbResult nmbFilterConvolveMxNu8s16(const int16_t* kernel, uint32_t kernelWidth,
                                               uint32_t kernelHeight, int32_t shift, const uint8_t* src,
                                               uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                               int16_t* dst, uint32_t dstStride, nmbBorderType borderType,
                                               uint8_t borderValue);

/* The convolution of two images for the places where src2 lies within src1, of which dst has src1Width -
 * src2Width + 1 columns and as many rows by the heights. Sums wrap. */
NIMBRO_API void nmbConvValids16(const int16_t* src1, uint32_t src1Width, uint32_t src1Height,
                                uint32_t src1Stride, const int16_t* src2, uint32_t src2Width,
                                uint32_t src2Height, uint32_t src2Stride, int32_t* dst, uint32_t dstStride);

/* ---- Medians ---- */

/* Of 3 x 3 pixels. The outermost pixels of dst stay as they are. */
NIMBRO_API void nmbFilterMedian3x3u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
NIMBRO_API void nmbFilterMedian3x3u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Of M columns and N rows, odd numbers from 3. Pixels whose window reaches outside the image are copied.
 * Strides must be given. */
NIMBRO_API nmbResult nmbFilterMedianMxNs16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint32_t M, uint32_t N, int16_t* dst,
                                           uint32_t dstStride);

/* ---- Dilation and erosion ---- */

/* The largest and the smallest pixel of a window. A window of 3x3 ends where the image does. */
NIMBRO_API void nmbFilterDilate3x3u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
NIMBRO_API void nmbFilterDilate3x3u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbFilterErode3x3u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
NIMBRO_API void nmbFilterErode3x3u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* With k = knlSize / 2 rounded down, at most the width and the height, windows have 2k + 1 columns and rows.
 * In the k outermost rows and columns all pixels that lie in one line towards the edge are alike, from
 * knlSize places along the edge and k towards it; corners are blocks of one value. The vector variant leaves
 * the k outermost columns out of all other windows. */
NIMBRO_API nmbResult nmbFilterDilateNxNu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, uint32_t knlSize, uint8_t* dst,
                                          uint32_t dstStride);
NIMBRO_API nmbResult nmbFilterErodeNxNu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, uint32_t knlSize, uint8_t* dst,
                                         uint32_t dstStride);

/* ---- Thresholds ---- */

/* Binary images of 255 and 0. dst may be src. */

/* 255 where a pixel is at least the threshold, of which those above 255 act as 255. */
NIMBRO_API void nmbFilterThresholdu8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst,
                                     uint32_t threshold);
NIMBRO_API void nmbFilterThresholdu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                        uint32_t threshold);
/* 255 where a pixel lies between the two thresholds or on one. A high one above 255 acts as 255, a low one as
 * more than any pixel. */
NIMBRO_API nmbResult nmbFilterThresholdRangeu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                               uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                               uint32_t lowThreshold, uint32_t highThreshold);
/* 255 where a pixel is brighter than the level that separates the image's grey values best; with a
 * thresholdType of 1 where it isn't. */
NIMBRO_API void nmbFilterThresholdOtsuu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                         int32_t thresholdType);

/* ---- Adaptive thresholds ---- */

/* maxValue where a pixel is brighter than the smoothed image there minus a value, and 0 elsewhere; with a
 * thresholdType of 1 the other way round. An unknown type gives zeros, also in the gaps between the rows.
 * Means count what lies outside the image as 0. dst is another image than src, at least as large as the
 * window; Gaussian3x3 takes any from 2 x 2 pixels.
 *
 * Letters whose strokes are wider than the window come out hollow: nmbNormalizeLocalBoxu8 takes larger boxes,
 * and its result is negative in dark ink. */
NIMBRO_API void nmbAdaptiveThresholdGaussian3x3u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                  uint32_t srcStride, uint8_t maxValue,
                                                  uint32_t thresholdType, int32_t value, uint8_t* dst,
                                                  uint32_t dstStride);
NIMBRO_API void nmbAdaptiveThresholdGaussian5x5u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                  uint32_t srcStride, uint8_t maxValue,
                                                  uint32_t thresholdType, int32_t value, uint8_t* dst,
                                                  uint32_t dstStride);
NIMBRO_API void nmbAdaptiveThresholdGaussian11x11u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                    uint32_t srcStride, uint8_t maxValue,
                                                    uint32_t thresholdType, int32_t value, uint8_t* dst,
                                                    uint32_t dstStride);
NIMBRO_API void nmbAdaptiveThresholdMean3x3u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                              uint32_t srcStride, uint8_t maxValue, uint32_t thresholdType,
                                              int32_t value, uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbAdaptiveThresholdMean5x5u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                              uint32_t srcStride, uint8_t maxValue, uint32_t thresholdType,
                                              int32_t value, uint8_t* dst, uint32_t dstStride);
NIMBRO_API void nmbAdaptiveThresholdMean11x11u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                uint32_t srcStride, uint8_t maxValue, uint32_t thresholdType,
                                                int32_t value, uint8_t* dst, uint32_t dstStride);

NIMBRO_END

#endif
