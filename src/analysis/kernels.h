/* The types of this theme's kernels, as the manifest names them. */
#ifndef NIMBRO_ANALYSIS_KERNELS_H
#define NIMBRO_ANALYSIS_KERNELS_H

#include "nimbro/analysis.h"

/* Blocks of 16 x 16 pixels: their sum, and the sum of absolute differences between two of them that are given
 * the same mean. */
typedef uint32_t nmbBlockSum(const uint8_t* block, uint32_t stride);
typedef uint32_t nmbBlockDifference(const uint8_t* a, const uint8_t* b, uint32_t stride);

/* The derivatives of a packed window, without its outermost values; tmp has room for two of its rows. */
typedef void nmbWindowGradients(const float* src, float* Ix, float* Iy, float* tmp, int32_t width,
                                int32_t height);

/* The first ten of nmbMoments for up to 32 x 32 pixels. Returns 0. */
typedef int32_t nmbTileMomentsu8(const uint8_t* tile, uint32_t width, uint32_t height, uint32_t stride,
                                 float* moments);
typedef int32_t nmbTileMomentss32(const int32_t* tile, uint32_t width, uint32_t height, uint32_t stride,
                                  float* moments);
typedef int32_t nmbTileMomentsf32(const float* tile, uint32_t width, uint32_t height, uint32_t stride,
                                  float* moments);

/* ---- Contours, lines, circles, regions and polygons ---- */

/* Makes an image binary, 0 and 1, and clears its outermost pixels. */
typedef void nmbBinaryImage(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride);

/* Adds the votes of a tile's edge pixels for the lines through them; analysis/houghLine.h says how lines are
 * measured. The accumulator has numAngles + 3 rows of numDists + 2. */
typedef void nmbHoughVotes(const uint8_t* src, uint32_t srcStride, uint16_t* accum, int32_t x0, int32_t y0,
                           int32_t w, int32_t h, int32_t numAngles, int32_t numDists, const float* cosTab,
                           const float* sinTab);

/* Adds the votes of an edge pixel for the centres of circles through it, in both directions of its gradient.
 * Steps and position are in 1/1024 pixels. The vector form leaves out the last few before the image's border.
 */
typedef void nmbCircleVotes(int32_t stepX, int32_t stepY, int32_t x0, int32_t y0, int32_t minRadius,
                            int32_t maxRadius, uint32_t accStride, uint32_t* accum, uint32_t height,
                            uint32_t width);

#endif
