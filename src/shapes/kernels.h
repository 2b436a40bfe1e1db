/* The types of this theme's kernels, as the manifest names them. */
#ifndef NIMBRO_SHAPES_KERNELS_H
#define NIMBRO_SHAPES_KERNELS_H

#include "nimbro/shapes.h"

/* Makes an image binary, 0 and 1, and clears its outermost pixels. */
typedef void nmbBinaryImage(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride);

/* Adds the votes of a tile's edge pixels for the lines through them; shapes/houghLine.h says how lines are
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
