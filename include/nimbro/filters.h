/* Filters: smoothing, medians, convolution, correlation, dilation, erosion and thresholds.
 *
 * Images have ONE channel. Filter a colour picture channel by channel, with functions of nimbro/colour.h:
 *
 *     for (uint32_t c = 0; c < 3; ++c) {
 *         nmbChannelExtractu8(rgb, width, height, 0, NULL, 0, NULL, 0, NIMBRO_CHANNEL_0 + c,
 *                             NIMBRO_FORMAT_RGB, channel, width);
 *         nmbFilterGaussian5x5u8_v2(channel, width, height, 0, smooth[c], 0, 1);
 *     }
 *     nmbChannelCombine3Planesu8(smooth[0], width, height, 0, smooth[1], 0, smooth[2], 0, rgb, 0);
 *
 * Strides are in bytes, and 0 means packed rows. dst is another image than src: in place, most filters would
 * read pixels that they have already changed, and give a wrong result without an error. Where a function
 * differs, its comment says so. Functions without a result log what they reject and write nothing. */
#ifndef NIMBRO_FILTERS_H
#define NIMBRO_FILTERS_H

#include "nimbro/core.h"

NIMBRO_BEGIN

/* ---- Gaussian filters ---- */

/* Smooth with a window of binomial weights; results are rounded down. To smooth more strongly than over 11 x
 * 11 pixels, give nmbFilterCorrSepMxNu8 weights of your own. The margins are the pixels whose window reaches
 * outside the image. They are written only when blurBorder is 1, as the weighted mean of the pixels inside,
 * rounded towards 0.
 *
 * Images are at least as large as the window, with two exceptions: 3x3 needs 7 columns but only 2 rows, and
 * 5x5s16 takes any width and 2 rows or more. The sums of 5x5s32 overflow for pixels beyond -2^23 and 2^23. */

/* Older form of nmbFilterGaussian3x3u8_v2: packed rows only. */
NIMBRO_API void nmbFilterGaussian3x3u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst,
                                       int32_t blurBorder);
/* Smooths with a Gaussian of 3 x 3 pixels (sigma 0.7). A blurBorder of 1 also writes the margins. */
NIMBRO_API void nmbFilterGaussian3x3u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                          int32_t blurBorder);
/* Older form of nmbFilterGaussian5x5u8_v2: packed rows only. */
NIMBRO_API void nmbFilterGaussian5x5u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst,
                                       int32_t blurBorder);
/* Smooths with a Gaussian of 5 x 5 pixels (sigma 1). A blurBorder of 1 also writes the margins. */
NIMBRO_API void nmbFilterGaussian5x5u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                          int32_t blurBorder);
/* Older form of nmbFilterGaussian11x11u8_v2: packed rows only. */
NIMBRO_API void nmbFilterGaussian11x11u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst,
                                         int32_t blurBorder);
/* Smooths with a Gaussian of 11 x 11 pixels (sigma 1.58). A blurBorder of 1 also writes the margins. */
NIMBRO_API void nmbFilterGaussian11x11u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                            int32_t blurBorder);
/* Older form of nmbFilterGaussian5x5s16_v2: packed rows only. */
NIMBRO_API void nmbFilterGaussian5x5s16(const int16_t* src, uint32_t width, uint32_t height, int16_t* dst,
                                        int32_t blurBorder);
/* Smooths with a Gaussian of 5 x 5 pixels (sigma 1). A blurBorder of 1 also writes the margins. */
NIMBRO_API void nmbFilterGaussian5x5s16_v2(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, int16_t* dst, uint32_t dstStride,
                                           int32_t blurBorder);
/* Older form of nmbFilterGaussian5x5s32_v2: packed rows only. */
NIMBRO_API void nmbFilterGaussian5x5s32(const int32_t* src, uint32_t width, uint32_t height, int32_t* dst,
                                        int32_t blurBorder);
/* Smooths with a Gaussian of 5 x 5 pixels (sigma 1). A blurBorder of 1 also writes the margins. */
NIMBRO_API void nmbFilterGaussian5x5s32_v2(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, int32_t* dst, uint32_t dstStride,
                                           int32_t blurBorder);

/* ---- Box filters ---- */

/* The mean of the square around each pixel. Pixels outside the image count as 0, so the margins are darker.
 * Images are at least as large as the window. The u8 filters need both strides: 0 is refused. */

/* The mean of 3 x 3 pixels. Both strides are needed: 0 is refused. */
NIMBRO_API void nmbBoxFilter3x3u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* The mean of 5 x 5 pixels. Both strides are needed: 0 is refused. */
NIMBRO_API void nmbBoxFilter5x5u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* The mean of 11 x 11 pixels. Both strides are needed: 0 is refused. */
NIMBRO_API void nmbBoxFilter11x11u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                    uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* Like nmbBoxFilter11x11u8, but rounded exactly, and without a check of the arguments. The results of
 * nmbBoxFilter11x11u8 can differ from these by 1, as it multiplies by a rounded reciprocal. */
NIMBRO_API void nmbBoxFilter11x11u8V2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* The mean of a window of N x N pixels, N odd, which may be larger than the image. Pixels outside the image
 * count as 0. Images have at least 5 x 5 pixels. */
NIMBRO_API void nmbBoxFilterNxNf32(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, uint32_t N, float* dst, uint32_t dstStride);

/* ---- Bilateral filters ---- */

/* Smooth and keep edges: the mean of the pixels in a disc, weighted by their distance from the middle one and
 * by their difference from it. The standard deviations are 50 grey levels, and 1, 1.5 or 2 pixels. Images are
 * at least as large as the window. Results of the vector variant can be lower by 1.
 *
 * Pixels outside the image count as black, which darkens the margins where the image itself is dark. To avoid
 * it, give the image margins first, with PadImageu8 of nimbro/unprefixed.h and NIMBRO_BORDER_CLAMP. */

/* Smooths within a disc 5 pixels wide, and keeps edges. */
NIMBRO_API void nmbBilateralFilter5x5u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Smooths within a disc 7 pixels wide, and keeps edges. */
NIMBRO_API void nmbBilateralFilter7x7u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Smooths within a disc 9 pixels wide, and keeps edges. */
NIMBRO_API void nmbBilateralFilter9x9u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* Bilateral filters with the caller's standard deviations: sigmaColor in grey levels, sigmaSpace in pixels.
 *
 * To take out noise (denoise a picture), call the one of 5 x 5 pixels, with a sigmaColor of three times the
 * noise's standard deviation and a sigmaSpace of 1.5. The 50 grey levels of the filters above blur fine
 * detail, too. */

/* Smooths within a disc 5 pixels wide, as strongly as the caller says, and keeps edges. */
NIMBRO_API nmbResult nmbBilateralFilter5x5u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                                float sigmaColor, float sigmaSpace);
/* Smooths within a disc 7 pixels wide, as strongly as the caller says, and keeps edges. */
NIMBRO_API nmbResult nmbBilateralFilter7x7u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                                float sigmaColor, float sigmaSpace);
/* Smooths within a disc 9 pixels wide, as strongly as the caller says, and keeps edges. */
NIMBRO_API nmbResult nmbBilateralFilter9x9u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                                float sigmaColor, float sigmaSpace);

/* A bilateral filter that takes as long for large deviations as for small ones. Each pixel takes over part of
 * the one before it, along the rows and then along the columns, in both directions: the less, the more they
 * differ. sigmaColor is a fraction of the range of grey levels, sigmaSpace a fraction of the image's width
 * and height. dst may be src. */
NIMBRO_API nmbResult nmbBilateralFilterRecursiveu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                   uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                                   float sigmaColor, float sigmaSpace);

/* ---- Medians ---- */

/* Older form of nmbFilterMedian3x3u8_v2: packed rows only. */
NIMBRO_API void nmbFilterMedian3x3u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
/* The median of 3 x 3 pixels, which removes specks. The outermost pixels of dst stay as they are. */
NIMBRO_API void nmbFilterMedian3x3u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* The median of a window of M columns and N rows, both odd and at least 3. Pixels whose window reaches
 * outside the image are copied. Both strides are needed: 0 is refused. */
NIMBRO_API nmbResult nmbFilterMedianMxNs16(const int16_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, uint32_t M, uint32_t N, int16_t* dst,
                                           uint32_t dstStride);

/* ---- Convolution and correlation with separable kernels ---- */

/* What a filter takes for the pixels outside the image. */
typedef int32_t nmbBorderType;
enum {
    NIMBRO_BORDER_SKIP = 0, /* nothing: pixels whose window reaches outside aren't written */
    NIMBRO_BORDER_FILL = 1, /* a value that the caller gives */
    NIMBRO_BORDER_CLAMP = 2 /* the nearest pixel of the image */
};

/* Which pixels are written. The frame consists of the pixels whose window reaches outside the image, the
 * interior of all others. */
typedef uint32_t nmbFilterRegion;
enum { NIMBRO_REGION_ALL = 0, NIMBRO_REGION_FRAME = 1, NIMBRO_REGION_INTERIOR = 2 };

/* The caller's promise that a kernel is symmetric or antisymmetric. Interior pixels may then be calculated
 * from one half of its taps. */
typedef int32_t nmbSepKernelType;
enum {
    NIMBRO_KERNEL_GENERAL = 0,
    NIMBRO_KERNEL_SYMMETRIC_X = 1, /* for the row kernel */
    NIMBRO_KERNEL_ANTISYMMETRIC_X = 2,
    NIMBRO_KERNEL_SYMMETRIC_Y = 3, /* for the column kernel */
    NIMBRO_KERNEL_ANTISYMMETRIC_Y = 4
};

/* Convolution with a column kernel and then a row kernel, both of any odd length; results saturate. As in any
 * convolution the kernels are applied flipped: 1, 0, -1 gives the right neighbour minus the left one.
 *
 * With NIMBRO_BORDER_FILL the column kernel weighs the border value above and below the image like pixels. To
 * the left and the right the border value stands in place of the column kernel's sums, as it is. */
NIMBRO_API nmbResult nmbFilterConvSepMxNs16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, const int16_t* rowKernel,
                                            uint32_t rowKernelLength, nmbSepKernelType rowSymmetry,
                                            const int16_t* colKernel, uint32_t colKernelLength,
                                            nmbSepKernelType colSymmetry, int16_t* dst, uint32_t dstStride,
                                            nmbBorderType borderType, int32_t borderValue,
                                            nmbFilterRegion mode);

/* Correlation with one kernel for the columns and then for the rows. Its taps are fractions of 2^15. Both
 * passes round, and keep the low 16 bits. Pixels outside the image are 0. The width is at least 8.
 *
 * tmp is a buffer as large as src, with the stride of src; it receives the result of the first pass. */

/* Older form of nmbFilterCorrSep9x9s16_v2: packed rows only. */
NIMBRO_API void nmbFilterCorrSep9x9s16(const int16_t* knl, const int16_t* src, uint32_t w, uint32_t h,
                                       int16_t* tmp, int16_t* dst);
/* Correlation with a kernel of 9 taps along both axes. */
NIMBRO_API void nmbFilterCorrSep9x9s16_v2(const int16_t* kernel, const int16_t* srcImg, uint32_t w,
                                          uint32_t h, uint32_t srcStride, int16_t* tmpImg, int16_t* dstImg,
                                          uint32_t dstStride);
/* Older form of nmbFilterCorrSep11x11s16_v2: packed rows only. */
NIMBRO_API void nmbFilterCorrSep11x11s16(const int16_t* knl, const int16_t* src, uint32_t w, uint32_t h,
                                         int16_t* tmp, int16_t* dst);
/* Correlation with a kernel of 11 taps along both axes. */
NIMBRO_API void nmbFilterCorrSep11x11s16_v2(const int16_t* kernel, const int16_t* srcImg, uint32_t w,
                                            uint32_t h, uint32_t srcStride, int16_t* tmpImg, int16_t* dstImg,
                                            uint32_t dstStride);
/* Older form of nmbFilterCorrSep13x13s16_v2: packed rows only. */
NIMBRO_API void nmbFilterCorrSep13x13s16(const int16_t* knl, const int16_t* src, uint32_t w, uint32_t h,
                                         int16_t* tmp, int16_t* dst);
/* Correlation with a kernel of 13 taps along both axes. */
NIMBRO_API void nmbFilterCorrSep13x13s16_v2(const int16_t* kernel, const int16_t* srcImg, uint32_t w,
                                            uint32_t h, uint32_t srcStride, int16_t* tmpImg, int16_t* dstImg,
                                            uint32_t dstStride);
/* Older form of nmbFilterCorrSep15x15s16_v2: packed rows only. */
NIMBRO_API void nmbFilterCorrSep15x15s16(const int16_t* knl, const int16_t* src, uint32_t w, uint32_t h,
                                         int16_t* tmp, int16_t* dst);
/* Correlation with a kernel of 15 taps along both axes. */
NIMBRO_API void nmbFilterCorrSep15x15s16_v2(const int16_t* kernel, const int16_t* srcImg, uint32_t w,
                                            uint32_t h, uint32_t srcStride, int16_t* tmpImg, int16_t* dstImg,
                                            uint32_t dstStride);
/* Older form of nmbFilterCorrSep17x17s16_v2: packed rows only. */
NIMBRO_API void nmbFilterCorrSep17x17s16(const int16_t* knl, const int16_t* src, uint32_t w, uint32_t h,
                                         int16_t* tmp, int16_t* dst);
/* Correlation with a kernel of 17 taps along both axes. */
NIMBRO_API void nmbFilterCorrSep17x17s16_v2(const int16_t* kernel, const int16_t* srcImg, uint32_t w,
                                            uint32_t h, uint32_t srcStride, int16_t* tmpImg, int16_t* dstImg,
                                            uint32_t dstStride);
/* Correlation with a kernel of knlSize taps along both axes. */
NIMBRO_API void nmbFilterCorrSepNxNs16(const int16_t* kernel, int32_t knlSize, const int16_t* srcImg,
                                       uint32_t w, uint32_t h, uint32_t srcStride, int16_t* tmpImg,
                                       int16_t* dstImg, uint32_t dstStride);

/* Correlation with a row kernel of up to 32 taps and then a column kernel. The taps of both are fractions of
 * 2^kernelShift. Pixels outside the image are 0. */
NIMBRO_API nmbResult nmbFilterCorrSepMxNu8(const int8_t* rowKernel, uint32_t rowKernelLength,
                                           const int8_t* colKernel, uint32_t colKernelLength,
                                           int32_t kernelShift, const uint8_t* src, uint32_t srcWidth,
                                           uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
                                           uint32_t dstStride);

/* ---- Convolution and correlation with other kernels ---- */

/* Correlation with a kernel of 3 x 3 or N x N taps, which are given row by row. The kernel isn't flipped.
 * Pixels whose window reaches outside the image stay as they are. All integer results saturate. */

/* Older form of nmbFilterCorr3x3s8_v2: packed rows only. */
NIMBRO_API void nmbFilterCorr3x3s8(const int8_t* kernel, const uint8_t* src, uint32_t w, uint32_t h,
                                   uint8_t* dst);
/* Correlation with a kernel of 3 x 3 taps. Sums are divided by 16, rounded down. */
NIMBRO_API void nmbFilterCorr3x3s8_v2(const int8_t* kernel, const uint8_t* src, uint32_t srcWidth,
                                      uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
                                      uint32_t dstStride);

/* When sums are divided by 2^shift, halves are rounded up; a negative shift multiplies by 2^-shift. For a
 * kernel of N x N taps the image is larger than the kernel. */

/* Correlation with a kernel of N x N taps, divided by 2^shift. */
NIMBRO_API nmbResult nmbFilterCorrNxNu8(const int8_t* kernel, uint32_t N, int32_t shift, const uint8_t* src,
                                        uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                        uint8_t* dst, uint32_t dstStride);
/* Correlation with a kernel of N x N taps, divided by 2^shift, with results of 16 bits.
 *
 * To find the sharpest of several photographs of a scene, reduce each to 1000 columns by nmbScaleu8 with
 * NIMBRO_INTERP_AREA, and smooth it by nmbFilterGaussian5x5u8_v2: noise would count as detail. So would the
 * black margins that it leaves without a blurBorder of 1. Clear dst, and call this function with the kernel
 * 0 1 0, 1 -4 1, 0 1 0. The sharpest photograph has the largest mean square of the results. Photographs of
 * different scenes can't be compared. */
NIMBRO_API nmbResult nmbFilterCorrNxNu8s16(const int8_t* kernel, uint32_t N, int32_t shift,
                                           const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                           uint32_t srcStride, int16_t* dst, uint32_t dstStride);
/* Correlation with a kernel of N x N taps, in floating point. */
NIMBRO_API nmbResult nmbFilterCorrNxNu8f32(const float* kernel, uint32_t N, const uint8_t* src,
                                           uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                           float* dst, uint32_t dstStride);

/* Convolution: the kernel is turned by 180 degrees. The shift is that of nmbFilterCorrNxNu8. All pixels are
 * written; with NIMBRO_BORDER_SKIP pixels outside the image count as 0. */

/* Convolution with a kernel of any size, divided by 2^shift. */
NIMBRO_API nmbResult nmbFilterConvolveMxNu8(const int16_t* kernel, uint32_t kernelWidth,
                                            uint32_t kernelHeight, int32_t shift, const uint8_t* src,
                                            uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                            uint8_t* dst, uint32_t dstStride, nmbBorderType borderType,
                                            uint8_t borderValue);
/* Convolution with a kernel of any size, divided by 2^shift, with results of 16 bits. */
NIMBRO_API nmbResult nmbFilterConvolveMxNu8s16(const int16_t* kernel, uint32_t kernelWidth,
                                               uint32_t kernelHeight, int32_t shift, const uint8_t* src,
                                               uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                                               int16_t* dst, uint32_t dstStride, nmbBorderType borderType,
                                               uint8_t borderValue);

/* Convolves the image src1 with the kernel src2 where the whole kernel lies inside the image: dst has
 * src1Width - src2Width + 1 columns and src1Height - src2Height + 1 rows. Sums keep their low 32 bits. */
NIMBRO_API void nmbConvValids16(const int16_t* src1, uint32_t src1Width, uint32_t src1Height,
                                uint32_t src1Stride, const int16_t* src2, uint32_t src2Width,
                                uint32_t src2Height, uint32_t src2Stride, int32_t* dst, uint32_t dstStride);

/* ---- Dilation and erosion ---- */

/* Older form of nmbFilterDilate3x3u8_v2: packed rows only. */
NIMBRO_API void nmbFilterDilate3x3u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
/* Dilation: the largest of 3 x 3 pixels, as far as they lie inside the image. */
NIMBRO_API void nmbFilterDilate3x3u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride);
/* Older form of nmbFilterErode3x3u8_v2: packed rows only. */
NIMBRO_API void nmbFilterErode3x3u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
/* Erosion: the smallest of 3 x 3 pixels, as far as they lie inside the image. */
NIMBRO_API void nmbFilterErode3x3u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* Dilation and erosion in a window of 2k + 1 columns and rows, where k is knlSize / 2, rounded down. k is at
 * most the width and the height.
 *
 * Near the border results are coarser. The k uppermost rows of dst are all equal: each pixel is the largest
 * (or smallest) in the k uppermost rows of src, in the knlSize columns around it. The k lowest rows, the k
 * leftmost and the k rightmost columns are calculated accordingly. Each corner of k x k pixels is filled with
 * its own largest (or smallest) pixel. In the rest of the image, the vector variant ignores pixels in the k
 * outermost columns. */

/* Dilation: the largest of knlSize x knlSize pixels. An even size counts as the next odd one. */
NIMBRO_API nmbResult nmbFilterDilateNxNu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, uint32_t knlSize, uint8_t* dst,
                                          uint32_t dstStride);
/* Erosion: the smallest of knlSize x knlSize pixels. An even size counts as the next odd one. */
NIMBRO_API nmbResult nmbFilterErodeNxNu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, uint32_t knlSize, uint8_t* dst,
                                         uint32_t dstStride);

/* ---- Thresholds ---- */

/* Older form of nmbFilterThresholdu8_v2: packed rows only. */
NIMBRO_API void nmbFilterThresholdu8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst,
                                     uint32_t threshold);
/* Makes a binary image: 255 where a pixel is at least the threshold, else 0. Thresholds above 255 act as 255.
 * dst may be src. */
NIMBRO_API void nmbFilterThresholdu8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                        uint32_t threshold);
/* Makes a binary image: 255 where a pixel is at least lowThreshold and at most highThreshold, else 0. A low
 * threshold above 255 marks nothing. dst may be src. */
NIMBRO_API nmbResult nmbFilterThresholdRangeu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                               uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                               uint32_t lowThreshold, uint32_t highThreshold);
/* Makes a binary image: 255 where a pixel is brighter than the grey level that separates dark and bright
 * pixels best (Otsu's method), else 0. With a thresholdType of 1 dark pixels are marked instead. dst may be
 * src. */
NIMBRO_API void nmbFilterThresholdOtsuu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                         uint32_t srcStride, uint8_t* dst, uint32_t dstStride,
                                         int32_t thresholdType);

/* ---- Adaptive thresholds ---- */

/* A pixel becomes maxValue where it is brighter than the smoothed image there minus "value", else 0. With a
 * thresholdType of 1 it is the other way round; an unknown type gives zeros, also in the gaps between the
 * rows.
 *
 * The image is smoothed by a Gaussian or a box filter (Mean), whose window has the size in the function's
 * name. Images are at least as large as the window, but Gaussian3x3 takes those from 2 x 2 pixels on.
 *
 * Strokes that are wider than the window come out hollow; with a Gaussian, those wider than half of it do.
 * Text in large photographs has such strokes. There, ink is where nmbNormalizeLocalBoxu8 gives less than -10,
 * with a box of 51 x 51 pixels and a divideByDeviation of 0. */

/* Compares each pixel with the 3 x 3 pixels around it, smoothed by a Gaussian. */
NIMBRO_API void nmbAdaptiveThresholdGaussian3x3u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                  uint32_t srcStride, uint8_t maxValue,
                                                  uint32_t thresholdType, int32_t value, uint8_t* dst,
                                                  uint32_t dstStride);
/* Compares each pixel with the 5 x 5 pixels around it, smoothed by a Gaussian. */
NIMBRO_API void nmbAdaptiveThresholdGaussian5x5u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                  uint32_t srcStride, uint8_t maxValue,
                                                  uint32_t thresholdType, int32_t value, uint8_t* dst,
                                                  uint32_t dstStride);
/* Compares each pixel with the 11 x 11 pixels around it, smoothed by a Gaussian. */
NIMBRO_API void nmbAdaptiveThresholdGaussian11x11u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                    uint32_t srcStride, uint8_t maxValue,
                                                    uint32_t thresholdType, int32_t value, uint8_t* dst,
                                                    uint32_t dstStride);
/* Compares each pixel with the mean of the 3 x 3 pixels around it. */
NIMBRO_API void nmbAdaptiveThresholdMean3x3u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                              uint32_t srcStride, uint8_t maxValue, uint32_t thresholdType,
                                              int32_t value, uint8_t* dst, uint32_t dstStride);
/* Compares each pixel with the mean of the 5 x 5 pixels around it. */
NIMBRO_API void nmbAdaptiveThresholdMean5x5u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                              uint32_t srcStride, uint8_t maxValue, uint32_t thresholdType,
                                              int32_t value, uint8_t* dst, uint32_t dstStride);
/* Compares each pixel with the mean of the 11 x 11 pixels around it. */
NIMBRO_API void nmbAdaptiveThresholdMean11x11u8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                uint32_t srcStride, uint8_t maxValue, uint32_t thresholdType,
                                                int32_t value, uint8_t* dst, uint32_t dstStride);

NIMBRO_END

#endif
