/* Gradients and edges.
 *
 * Strides are in bytes, and 0 means packed rows. dst is another image than src. Where a function differs, its
 * comment says so. Functions without a result log what they reject and write nothing. */
#ifndef NIMBRO_EDGES_H
#define NIMBRO_EDGES_H

#include "nimbro/core.h"
#include "nimbro/filters.h"

NIMBRO_BEGIN

/* ---- Gradients ---- */

/* The functions of this section set dx, which grows where the image brightens to the right, and dy, which
 * grows where it brightens downwards, for all pixels but the outermost ones.
 *
 * Planar functions write two planes as large as the image, whose outermost pixels stay as they are.
 * Interleaved ones write pairs of dx and dy, without the outermost pixels: two fewer in a row, and two fewer
 * rows. */

/* The gradient from differences of neighbours: dx is the right neighbour minus the left one, dy the one below
 * minus the one above. */

/* Older form of nmbImageGradientInterleaveds16_v2: writes packed rows only. */
NIMBRO_API void nmbImageGradientInterleaveds16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                               uint32_t srcStride, int16_t* gradients);
/* Differences of neighbours, as pairs of dx and dy. */
NIMBRO_API void nmbImageGradientInterleaveds16_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                  uint32_t srcStride, int16_t* gradients,
                                                  uint32_t gradStride);
/* Older form of nmbImageGradientInterleavedf32_v2: writes packed rows only. */
NIMBRO_API void nmbImageGradientInterleavedf32(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                               uint32_t srcStride, float* gradients);
/* Differences of neighbours, as pairs of dx and dy in floating point. */
NIMBRO_API void nmbImageGradientInterleavedf32_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                  uint32_t srcStride, float* gradients, uint32_t gradStride);
/* Older form of nmbImageGradientPlanars16_v2: writes packed rows only. */
NIMBRO_API void nmbImageGradientPlanars16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, int16_t* dx, int16_t* dy);
/* Differences of neighbours, in two planes. */
NIMBRO_API void nmbImageGradientPlanars16_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                             uint32_t srcStride, int16_t* dx, int16_t* dy,
                                             uint32_t dxyStride);
/* Older form of nmbImageGradientPlanarf32_v2: writes packed rows only. */
NIMBRO_API void nmbImageGradientPlanarf32(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                          uint32_t srcStride, float* dx, float* dy);
/* Differences of neighbours, in two planes of floats. A dxyStride of 0 doesn't mean packed rows here, but
 * rows of 4 * srcStride bytes: the planes need room for srcHeight of them. */
NIMBRO_API void nmbImageGradientPlanarf32_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                             uint32_t srcStride, float* dx, float* dy, uint32_t dxyStride);

/* The Sobel gradient: differences smoothed with the weights 1, 2, 1 and divided by 8. Integers are rounded
 * down. */

/* Older form of nmbImageGradientSobelInterleaveds16_v2: writes packed rows only. */
NIMBRO_API void nmbImageGradientSobelInterleaveds16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                    uint32_t srcStride, int16_t* gradients);
/* The Sobel gradient divided by 8, as pairs of dx and dy. */
NIMBRO_API void nmbImageGradientSobelInterleaveds16_v2(const uint8_t* src, uint32_t srcWidth,
                                                       uint32_t srcHeight, uint32_t srcStride,
                                                       int16_t* gradients, uint32_t gradStride);
/* Older form of nmbImageGradientSobelInterleavedf32_v2: writes packed rows only. */
NIMBRO_API void nmbImageGradientSobelInterleavedf32(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                    uint32_t srcStride, float* gradients);
/* The Sobel gradient divided by 8, as pairs of dx and dy in floating point. */
NIMBRO_API void nmbImageGradientSobelInterleavedf32_v2(const uint8_t* src, uint32_t srcWidth,
                                                       uint32_t srcHeight, uint32_t srcStride,
                                                       float* gradients, uint32_t gradStride);
/* Older form of nmbImageGradientSobelPlanars8_v2: writes packed rows only. */
NIMBRO_API void nmbImageGradientSobelPlanars8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                              uint32_t srcStride, int8_t* dx, int8_t* dy);
/* The Sobel gradient divided by 8, in two planes of bytes. */
NIMBRO_API void nmbImageGradientSobelPlanars8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                 uint32_t srcStride, int8_t* dx, int8_t* dy,
                                                 uint32_t dxyStride);
/* Older form of nmbImageGradientSobelPlanars16_v2: writes packed rows only. */
NIMBRO_API void nmbImageGradientSobelPlanars16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                               uint32_t srcStride, int16_t* dx, int16_t* dy);
/* The Sobel gradient divided by 8, in two planes. */
NIMBRO_API void nmbImageGradientSobelPlanars16_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                  uint32_t srcStride, int16_t* dx, int16_t* dy,
                                                  uint32_t dxyStride);
/* Older form of nmbImageGradientSobelPlanarf32_v2: writes packed rows only. */
NIMBRO_API void nmbImageGradientSobelPlanarf32(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                               uint32_t srcStride, float* dx, float* dy);
/* The Sobel gradient divided by 8, in two planes of floats. */
NIMBRO_API void nmbImageGradientSobelPlanarf32_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                  uint32_t srcStride, float* dx, float* dy,
                                                  uint32_t dxyStride);
/* Older form of nmbImageGradientSobelPlanarf32f32_v2: srcStride counts floats, and dx and dy have packed
 * rows. */
NIMBRO_API void nmbImageGradientSobelPlanarf32f32(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                                  uint32_t srcStride, float* dx, float* dy);
/* The Sobel gradient of an image of floats divided by 8, in two planes. */
NIMBRO_API void nmbImageGradientSobelPlanarf32f32_v2(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                                     uint32_t srcStride, float* dx, float* dy,
                                                     uint32_t dxyStride);

/* The Sobel gradient, not divided, as pairs of dx and dy. */
NIMBRO_API void nmbImageGradientSobelInterleaveds16_v3(const uint8_t* src, uint32_t srcWidth,
                                                       uint32_t srcHeight, uint32_t srcStride,
                                                       int16_t* gradients, uint32_t gradStride);
/* The Sobel gradient, not divided, in two planes. */
NIMBRO_API void nmbImageGradientSobelPlanars16_v3(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                                  uint32_t srcStride, int16_t* dx, int16_t* dy,
                                                  uint32_t dxyStride);
/* The Scharr gradient: differences smoothed with the weights 3, 10, 3 and not divided. */
NIMBRO_API void nmbImageGradientScharrInterleaveds16(const uint8_t* src, uint32_t srcWidth,
                                                     uint32_t srcHeight, uint32_t srcStride,
                                                     int16_t* gradients, uint32_t gradStride);

/* ---- Sobel filters ---- */

/* Sobel derivatives of all pixels, with windows of 3, 5 or 7 pixels. They aren't divided; those of 7x7
 * saturate. dx or dy may be null. borderType and borderValue define the pixels outside the image, as for
 * nmbFilterConvSepMxNs16 in nimbro/filters.h. */

/* Sobel derivatives with a window of 3 x 3 pixels. */
NIMBRO_API nmbResult nmbFilterSobel3x3u8s16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride,
                                            nmbBorderType borderType, uint8_t borderValue);
/* Sobel derivatives with a window of 5 x 5 pixels. */
NIMBRO_API nmbResult nmbFilterSobel5x5u8s16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride,
                                            nmbBorderType borderType, uint8_t borderValue);
/* Sobel derivatives with a window of 7 x 7 pixels, saturated. */
NIMBRO_API nmbResult nmbFilterSobel7x7u8s16(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                            uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride,
                                            nmbBorderType borderType, uint8_t borderValue);

/* Older form of nmbFilterSobel3x3u8_v2: packed rows only. */
NIMBRO_API void nmbFilterSobel3x3u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst);
/* The strength of edges: |dx| + |dy| of the undivided Sobel gradient, at most 255. The outermost pixels of
 * dst stay as they are. */
NIMBRO_API void nmbFilterSobel3x3u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint8_t* dst, uint32_t dstStride);

/* ---- Canny edges ---- */

/* In these functions edges become 255, all other pixels 0. The image is first smoothed by a 3x3 Gaussian.
 *
 * low and high are 0 to 255, in 1/256 of the longest gradient in the image. The pixels of edges are local
 * maxima of the gradient's length. From each one that reaches "high", the edge is followed to both sides
 * along a straight line (a row, a column or a diagonal), while its pixels reach "low". The two outermost rows
 * and columns have no edges. */

/* Older form of nmbFilterCanny3x3u8_v2: packed rows only. */
NIMBRO_API void nmbFilterCanny3x3u8(const uint8_t* src, uint32_t width, uint32_t height, uint8_t* dst,
                                    int32_t low, int32_t high);
/* Marks Canny edges, with thresholds relative to the longest gradient. nmbFilterCannyu8 has absolute ones. */
NIMBRO_API void nmbFilterCanny3x3u8_v2(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint8_t* dst, uint32_t dstStride, int32_t low,
                                       int32_t high);
/* Does what nmbFilterCanny3x3u8_v2 does, and also gives the gradients of the smoothed image unless gx or gy
 * is null: the differences of each pixel from its left and from its upper neighbour. They are 0 in the two
 * outermost rows and columns, and in the gaps between the rows of gx and gy. */
NIMBRO_API void nmbFilterCanny3x3u8_v3(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                       uint32_t srcStride, uint8_t* dst, uint32_t dstStride, int16_t* gx,
                                       int16_t* gy, uint32_t gradStride, int32_t low, int32_t high);

/* Marks Canny edges with 255, all other pixels with 0. They are found in Sobel derivatives with a window of
 * kernelSize 3, 5 or 7, which are written to gx and gy: both are needed.
 *
 * low and high are strengths of up to 32767, with low <= high. The strength is |gx| + |gy| for a normType of
 * 0, and the length of (gx, gy) for 1. Edges consist of local maxima: they begin where the strength is above
 * "high" and grow to all neighbours where it is above "low".
 *
 * With a kernelSize of 7 derivatives saturate at strong diagonal edges, from a contrast of about 100 on.
 * Neighbours are then equally strong, and the edge isn't found. */
NIMBRO_API nmbResult nmbFilterCannyu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                      uint32_t srcStride, int32_t kernelSize, int32_t low, int32_t high,
                                      uint32_t normType, uint8_t* dst, uint32_t dstStride, int16_t* gx,
                                      int16_t* gy, uint32_t gradStride);

/* ---- Edge pixels ---- */

/* Lists edge pixels of a region. It looks at the rows and columns of a grid, gridSpacing pixels apart, for
 * pixels whose gradient is at least magThreshold long and longer than those of both neighbours across the
 * edge. After each one it skips gridSpacing pixels of that row or column.
 *
 * nEdgePixels receives the number of pixels found: at most maxEdgePixels, and never more than 256.
 * coordEdgePixels receives their x and y in turns.
 *
 * gxgy has a pair of derivatives for each pixel, mag the length of its gradient. gradStride is the number of
 * pixels in a row of both. A region that begins at column or row 0 or 1 is moved to 2. Both planes must also
 * contain the neighbours of the region. */
NIMBRO_API void nmbImageDetectEdgePixelsu8(const int16_t* gxgy, const uint32_t* mag, uint32_t gradStride,
                                           uint32_t roiX, uint32_t roiY, uint32_t roiWidth,
                                           uint32_t roiHeight, uint32_t gridSpacing, float magThreshold,
                                           uint32_t maxEdgePixels, uint32_t* nEdgePixels,
                                           uint32_t* coordEdgePixels);

NIMBRO_END

#endif
