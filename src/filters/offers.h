// What this theme defines for others beside its public functions.
#pragma once

#include "nimbro/filters.h"

NIMBRO_BEGIN

/* Both variants of the convolution and of the threshold, for implementations that stay in their own. */
NIMBRO_API __typeof__(nmbFilterConvSepMxNs16) nmbFilterConvSepMxNs16C;
NIMBRO_API __typeof__(nmbFilterConvSepMxNs16) nmbFilterConvSepMxNs16V __asm__("nmbVz06");
NIMBRO_API __typeof__(nmbFilterThresholdu8_v2) nmbFilterThresholdu8C;
NIMBRO_API __typeof__(nmbFilterThresholdu8_v2) nmbFilterThresholdu8V __asm__("nmbV1g");

NIMBRO_END

namespace nmb::filters {

// nmbFilterGaussian3x3u8_v2 for images of any width from 2. It logs under the name of the function given.
void smooth3x3(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, uint8_t* dst,
               uint32_t dstStride, int32_t blurBorder, const char* function = "nmbFilterGaussian3x3u8_v2");
// Whether each of its calls shows: in the trace, or to another library. Its callers then make one for each
// row; else they may smooth more at once.
bool isSmoothing3x3Seen();

} // namespace nmb::filters
