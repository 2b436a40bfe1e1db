/* The types of this theme's kernels, as the manifest names them. */
#ifndef NIMBRO_ANALYSIS_KERNELS_H
#define NIMBRO_ANALYSIS_KERNELS_H

#include "nimbro/analysis.h"

/* ---- Contours, lines, circles, regions and polygons ---- */

/* Makes an image binary, 0 and 1, and clears its outermost pixels. */
typedef void nmbBinaryImage(uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride);

#endif
