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

// Reducing takes the pixel to the lower right of the centre of each block of 2 x 2 or 4 x 4 pixels. Doubling
// repeats each pixel.
bool scaleNearestByTwo(Plane<const uint8_t> src, uint32_t srcWidth, uint32_t srcHeight, Plane<uint8_t> dst,
                       uint32_t dstWidth, uint32_t dstHeight);

// Reduces a row to "width" pixels by copying the first one of every 2 or 4. With isEarly, all but the first
// pixel of the result come from one column further left.
using ReduceRow = void(const uint8_t* from, uint8_t* to, uint32_t width, bool isEarly);

// Returns null if width isn't exactly a half or a quarter of srcWidth, and for rows that are too short.
ReduceRow* rowReducer(uint32_t srcWidth, uint32_t width);

} // namespace nmb::resampling
