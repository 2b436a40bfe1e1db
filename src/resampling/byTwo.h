// Scales images to exactly half or twice their size along both axes, in vectors. Positions and weights are
// the same for all pixels there, so no tables are needed.
#pragma once

#include "core/rows.h"

#include <cstdint>

namespace nmb::resampling {

// The functions return false, with nothing written, for all other sizes and for rows that are too short.

// Halving gives the means of 2 x 2 pixels, with halves rounded up. Doubling interpolates between the centres
// of the source pixels.
bool scaleBilinearByTwo(Plane<const uint8_t> src, uint32_t srcWidth, uint32_t srcHeight, Plane<uint8_t> dst,
                        uint32_t dstWidth, uint32_t dstHeight);

// Halving takes the lower right one of 2 x 2 pixels. Doubling repeats each pixel.
bool scaleNearestByTwo(Plane<const uint8_t> src, uint32_t srcWidth, uint32_t srcHeight, Plane<uint8_t> dst,
                       uint32_t dstWidth, uint32_t dstHeight);

} // namespace nmb::resampling
