// Scaling by whole factors, in vectors: all pixels of the result are made alike, so no tables are needed.
#pragma once

#include "resampling/scaling.h"

namespace nmb::resampling {

// All functions here return false, with nothing written, for sizes that they don't serve, among them rows
// that are too short for vectors.

enum class Rounding { down, nearest }; // nearest: halves up

// Reduces each axis by a whole factor: the means of blocks of pixels.
bool averageBlocks(const Scaling& image, Rounding rounding);

// Doubles both axes by repeating each pixel.
bool repeatTwice(Scaling image);

// Scales to the nearest pixels: doubles as repeatTwice() does, or takes the pixel under the centre of each
// pixel of the result for half and for a quarter of the size.
bool nearestByTwo(Scaling image);

// Halves to means as averageBlocks() does, doubles by interpolation between the centres of the source pixels,
// or scales to a quarter: the means of the middle 2 x 2 of 4 x 4 pixels.
bool bilinearByTwo(Scaling image);

// Loops that read "rows" rows side by side prefetch the same columns of the rows below these, so many bytes
// further on: else nobody would prefetch where those rows start. Only where both fit the L1 cache.
constexpr size_t rowsAhead(size_t stride, size_t rows)
{
    return stride * rows < 12288 ? stride * rows : 0;
}

} // namespace nmb::resampling
