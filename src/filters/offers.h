// What other folders of src/ may use of filters/, besides its public functions.
#pragma once

#include "nimbro/filters.h"

NIMBRO_BEGIN

/* The portable (C) and the vector variant (V) of nmbFilterConvSepMxNs16 and nmbFilterThresholdu8_v2.
 * Portable functions of other folders call the portable variant, vector functions the vector variant. */
NIMBRO_API __typeof__(nmbFilterConvSepMxNs16) nmbFilterConvSepMxNs16C;
NIMBRO_API __typeof__(nmbFilterConvSepMxNs16) nmbFilterConvSepMxNs16V __asm__("nmbVz06");
NIMBRO_API __typeof__(nmbFilterThresholdu8_v2) nmbFilterThresholdu8C;
NIMBRO_API __typeof__(nmbFilterThresholdu8_v2) nmbFilterThresholdu8V __asm__("nmbV1g");

NIMBRO_END

namespace nmb::filters {

// Smooths an image as nmbFilterGaussian3x3u8_v2 does. That function needs at least 7 columns, this one only
// 2. "function" is the name in logged errors and traces.
void smooth3x3(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
               uint32_t dstStride, int32_t blurBorder, const char* function = "nmbFilterGaussian3x3u8_v2");
// True while calls to smooth3x3() can be observed, because they are traced or go to the remote library. Then
// each row that is needed must be smoothed by a call of its own. Otherwise one call may smooth several.
bool isSmooth3x3Observed();

} // namespace nmb::filters
