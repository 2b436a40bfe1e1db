/* Function types of the kernels in functions.def: routines that portable functions call through exported
 * pointers, so that the operation mode can replace them. */
#ifndef NIMBRO_SHAPES_KERNELS_H
#define NIMBRO_SHAPES_KERNELS_H

#include "nimbro/shapes.h"

/* Makes an image binary: 1 for all pixels other than 0. Its outermost pixels become 0. */
typedef void nmbBinaryImage(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride);

/* Hough transform of the tile of w x h pixels at (x0, y0): every edge pixel votes for the lines through it,
 * one for each angle. shapes/houghLine.h says how a line's distance is measured. The accumulator has a row of
 * numDists cells for each angle. Empty cells surround it, and an empty row separates the angles below pi / 2
 * from the others: in all numAngles + 3 rows of numDists + 2 cells. */
typedef void nmbHoughVotes(const uint8_t* src, uint32_t srcStride, uint16_t* accum, int32_t x0, int32_t y0,
                           int32_t w, int32_t h, int32_t numAngles, int32_t numDists, const float* cosTab,
                           const float* sinTab);

/* Adds the votes of the edge pixel (x0, y0) for the centres of circles through it, on both sides along its
 * gradient. The step is one pixel long; steps and position are in 1/1024 pixels. The vector variant leaves
 * out up to three votes before the image's border. */
typedef void nmbCircleVotes(int32_t stepX, int32_t stepY, int32_t x0, int32_t y0, int32_t minRadius,
                            int32_t maxRadius, uint32_t accStride, uint32_t* accum, uint32_t height,
                            uint32_t width);

#endif
