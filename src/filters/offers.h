// What other themes may use of this one beside its public functions.
#pragma once

#include "nimbro/filters.h"

NIMBRO_BEGIN

/* Both variants of the convolution and of the threshold: another function's variant calls its own kind. */
NIMBRO_API __typeof__(nmbFilterConvSepMxNs16) nmbFilterConvSepMxNs16C;
NIMBRO_API __typeof__(nmbFilterConvSepMxNs16) nmbFilterConvSepMxNs16V __asm__("nmbVz06");
NIMBRO_API __typeof__(nmbFilterThresholdu8_v2) nmbFilterThresholdu8C;
NIMBRO_API __typeof__(nmbFilterThresholdu8_v2) nmbFilterThresholdu8V __asm__("nmbV1g");

NIMBRO_END

namespace nmb::filters {

// nmbFilterGaussian3x3u8_v2, but for images from 2 columns on; that one needs 7. Errors and traces name the
// function given.
void smooth3x3(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
               uint32_t dstStride, int32_t blurBorder, const char* function = "nmbFilterGaussian3x3u8_v2");
// True while calls to smooth3x3() can be observed: traced, or bound to the remote library. Callers must then
// make one call for each row that they need; else they may smooth several at once.
bool isSmooth3x3Observed();

} // namespace nmb::filters
