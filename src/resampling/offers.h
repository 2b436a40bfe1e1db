// What other folders of src/ may use of resampling/, besides its public functions
#pragma once

#include "nimbro/resampling.h"

NIMBRO_BEGIN

/* Interpolates a window of winWidth x winHeight values that is centred on (centerX, centerY), and stores it
 * as packed rows. Beyond the border of the image its outermost pixels are repeated. Returns -1 for an empty
 * window or image. */
int32_t getRectSubPix(const uint8_t* src, int32_t srcWidth, int32_t srcHeight, int32_t srcStride, float* dst,
                      int32_t winWidth, int32_t winHeight, float centerX, float centerY);

NIMBRO_END
