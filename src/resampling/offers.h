// What this theme defines for others beside its public functions.
#pragma once

#include "nimbro/resampling.h"

NIMBRO_BEGIN

/* Packed winWidth x winHeight values around a point between the pixels; beyond its border the image goes on
 * as there. Returns -1 for an empty window. */
int32_t getRectSubPix(const uint8_t* src, int32_t srcWidth, int32_t srcHeight, int32_t srcStride, float* dst,
                      int32_t winWidth, int32_t winHeight, float centerX, float centerY);

NIMBRO_END
