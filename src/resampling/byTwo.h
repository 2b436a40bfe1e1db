// Scales images to exactly half, twice or a quarter of their size along both axes, in vectors. Positions and
// weights are the same for all pixels there, so no tables are needed.
#pragma once

#include "core/rows.h"

#include <cstdint>

namespace nmb::resampling {

// The functions return false, with nothing written, for all other sizes and for rows that are too short.

// Halves: the means of 2 x 2 pixels, with halves rounded up.
bool halveToMeans(Plane<const uint8_t> src, uint32_t srcWidth, uint32_t srcHeight, Plane<uint8_t> dst,
                  uint32_t dstWidth, uint32_t dstHeight);

// Halves as halveToMeans does, doubles by interpolation between the centres of the source pixels, or scales
// to a quarter: the means of the middle 2 x 2 of 4 x 4 pixels.
bool scaleBilinearByTwo(Plane<const uint8_t> src, uint32_t srcWidth, uint32_t srcHeight, Plane<uint8_t> dst,
                        uint32_t dstWidth, uint32_t dstHeight);

} // namespace nmb::resampling
