/* Gradients and edges.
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

/* ---- Edge pixels ---- */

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
