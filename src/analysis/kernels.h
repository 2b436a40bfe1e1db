/* The types of this theme's kernels, as the manifest names them. */
#ifndef NIMBRO_ANALYSIS_KERNELS_H
#define NIMBRO_ANALYSIS_KERNELS_H

#include "nimbro/analysis.h"

/* ---- Contours, lines, circles, regions and polygons ---- */

/* Makes an image binary, 0 and 1, and clears its outermost pixels. */
typedef void nmbBinaryImage(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride);

/* Adds the votes of a tile's edge pixels for the lines through them; analysis/houghLine.h says how lines are
 * measured. The accumulator has numAngles + 3 rows of numDists + 2. */
typedef void nmbHoughVotes(const uint8_t* src, uint32_t srcStride, uint16_t* accum, int32_t x0, int32_t y0,
                           int32_t w, int32_t h, int32_t numAngles, int32_t numDists, const float* cosTab,
                           const float* sinTab);

#endif
