/* Smoothing, gradients, edges and adaptive thresholds.
 *
 * Strides are in bytes; 0 means packed rows unless a function says otherwise. Functions without a result log
 * what they reject and write nothing. */
#ifndef NIMBRO_EDGES_H
#define NIMBRO_EDGES_H

#include "nimbro/core.h"
#include "nimbro/filters.h"

NIMBRO_BEGIN

/* ---- Gradients ---- */

/* dx grows when the image brightens to the right, dy when it brightens downwards. Both are set where all
 * neighbours lie inside the image: in planes as large as the image, whose outermost pixels stay as they are,
 * or as pairs dx, dy without those pixels, two fewer in a row and two fewer rows.
 *
 * The plain gradient is the difference of the two neighbours. */
NIMBRO_API void nmbImageGradientInterleaveds16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                               uint32_t srcStride, int16_t* gradients);
NIMBRO_API void nmbImageGradientInterleaveds16_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                  uint32_t srcStride, int16_t* gradients,
                                                  uint32_t gradStride);
NIMBRO_API void nmbImageGradientInterleavedf32(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                               uint32_t srcStride, float* gradients);
NIMBRO_API void nmbImageGradientInterleavedf32_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                  uint32_t srcStride, float* gradients, uint32_t gradStride);
NIMBRO_API void nmbImageGradientPlanars16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, int16_t* dx, int16_t* dy);
NIMBRO_API void nmbImageGradientPlanars16_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                             uint32_t srcStride, int16_t* dx, int16_t* dy,
                                             uint32_t dxyStride);
NIMBRO_API void nmbImageGradientPlanarf32(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, float* dx, float* dy);
/* A dxyStride of 0 means four times srcStride: planes of srcHeight such rows. */
NIMBRO_API void nmbImageGradientPlanarf32_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                             uint32_t srcStride, float* dx, float* dy, uint32_t dxyStride);

/* The Sobel gradient smooths across its direction with 1, 2, 1 and divides by 8, rounding integers down. */
NIMBRO_API void nmbImageGradientSobelInterleaveds16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                    uint32_t srcStride, int16_t* gradients);
NIMBRO_API void nmbImageGradientSobelInterleaveds16_v2(const uint8_t* src, uint32_t srcWidth,
                                                       uint32_t srcHeight, uint32_t srcStride,
                                                       int16_t* gradients, uint32_t gradStride);
NIMBRO_API void nmbImageGradientSobelInterleavedf32(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                    uint32_t srcStride, float* gradients);
NIMBRO_API void nmbImageGradientSobelInterleavedf32_v2(const uint8_t* src, uint32_t srcWidth,
                                                       uint32_t srcHeight, uint32_t srcStride,
                                                       float* gradients, uint32_t gradStride);
NIMBRO_API void nmbImageGradientSobelPlanars8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                              uint32_t srcStride, int8_t* dx, int8_t* dy);
NIMBRO_API void nmbImageGradientSobelPlanars8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcStride, int8_t* dx, int8_t* dy,
                                                 uint32_t dxyStride);
NIMBRO_API void nmbImageGradientSobelPlanars16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                               uint32_t srcStride, int16_t* dx, int16_t* dy);
NIMBRO_API void nmbImageGradientSobelPlanars16_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                  uint32_t srcStride, int16_t* dx, int16_t* dy,
                                                  uint32_t dxyStride);
NIMBRO_API void nmbImageGradientSobelPlanarf32(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                               uint32_t srcStride, float* dx, float* dy);
NIMBRO_API void nmbImageGradientSobelPlanarf32_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                  uint32_t srcStride, float* dx, float* dy,
                                                  uint32_t dxyStride);
/* Here srcStride counts floats; in the second signature it counts bytes. */
NIMBRO_API void nmbImageGradientSobelPlanarf32f32(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                                  uint32_t srcStride, float* dx, float* dy);
NIMBRO_API void nmbImageGradientSobelPlanarf32f32_v2(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                                     uint32_t srcStride, float* dx, float* dy,
                                                     uint32_t dxyStride);

/* The Sobel gradient as it is, not divided. */
NIMBRO_API void nmbImageGradientSobelInterleaveds16_v3(const uint8_t* src, uint32_t srcWidth,
                                                       uint32_t srcHeight, uint32_t srcStride,
                                                       int16_t* gradients, uint32_t gradStride);
NIMBRO_API void nmbImageGradientSobelPlanars16_v3(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                  uint32_t srcStride, int16_t* dx, int16_t* dy,
                                                  uint32_t dxyStride);

/* The Scharr gradient smooths with 3, 10, 3 and isn't divided. */
NIMBRO_API void nmbImageGradientScharrInterleaveds16(const uint8_t* src, uint32_t srcWidth,
                                                     uint32_t srcHeight, uint32_t srcStride,
                                                     int16_t* gradients, uint32_t gradStride);

/* ---- Sobel filters ---- */

/* The strength of edges, |dx| + |dy| of the undivided Sobel gradient, at most 255. The outermost pixels stay
 * as they are. */
NIMBRO_API void nmbFilterSobel3x3u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
NIMBRO_API void nmbFilterSobel3x3u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* Undivided Sobel derivatives of whole images; those of 7x7 saturate. Either plane may be null. Outside the
 * image lies what nmbFilterConvSepMxNs16 finds there. */
NIMBRO_API nmbResult nmbFilterSobel3x3u8s16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride,
                                            nmbBorderType borderType, uint8_t borderValue);
NIMBRO_API nmbResult nmbFilterSobel5x5u8s16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride,
                                            nmbBorderType borderType, uint8_t borderValue);
NIMBRO_API nmbResult nmbFilterSobel7x7u8s16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride,
                                            nmbBorderType borderType, uint8_t borderValue);

/* ---- Edges ---- */

/* Canny edges: 255, and 0 elsewhere, on the image smoothed by a 3x3 Gaussian. Thresholds are 0 to 255, in
 * 1/256 of the strongest gradient in the image; a weak pixel belongs to an edge when it lies on a straight
 * line of such pixels through a strong one. The outermost two pixels are never edges. */
NIMBRO_API void nmbFilterCanny3x3u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst,
                                    int32_t low, int32_t high);
NIMBRO_API void nmbFilterCanny3x3u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint8_t* dst, uint32_t dstStride, int32_t low,
                                       int32_t high);
/* Also gives the gradients of the smoothed image, the differences to the left and the upper neighbour, unless
 * a plane is null. They are 0 in the outermost two pixels and in the gaps between the planes' rows. */
NIMBRO_API void nmbFilterCanny3x3u8_v3(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint8_t* dst, uint32_t dstStride, int16_t* gx,
                                       int16_t* gy, uint32_t gradStride, int32_t low, int32_t high);

/* Canny edges, from the Sobel derivatives with a window of 3, 5 or 7 pixels, which it also gives: both planes
 * are needed. Thresholds are strengths up to 32767, |gx| + |gy| with a normType of 0 or the length of (gx,
 * gy) with 1, and low isn't above high; weak pixels beside an edge belong to it. With a window of 7 the
 * derivatives of strong diagonal edges, from a contrast of about 100 on, saturate side by side: no pixel is
 * the strongest, and the edge isn't found. */
NIMBRO_API nmbResult nmbFilterCannyu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, int32_t kernelSize, int32_t low, int32_t high,
                                      uint32_t normType, uint8_t* dst, uint32_t dstStride, int16_t* gx,
                                      int16_t* gy, uint32_t gradStride);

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
