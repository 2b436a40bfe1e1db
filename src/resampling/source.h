// A source image, and interpolation at positions between its pixels
#pragma once

#include "core/convert.h"
#include "core/rows.h"
#include "core/size.h"

#include <algorithm>

namespace nmb::resampling {

struct Source {
    Plane<const uint8_t> pixels;
    uint32_t width, height;

    // True if vector code can interpolate: it needs two columns and two rows, and offsets that fit 32 bits.
    bool isServed() const { return width > 1 && height > 1 && (Size(pixels.stride) * height).fits(); }
};

// A position along one axis as a pixel and a fraction, 0 to 1, of the way to the next pixel. The last pixel
// is stored as the one before it with a fraction of 1, so that the next one always exists, except where there
// is only one. Positions outside the image are clamped.
struct Between {
    uint32_t pixel;
    float part;

    Between(float position, uint32_t size)
        : pixel(std::min(toInteger<uint32_t>(position), size > 1 ? size - 2 : 0)),
          part(std::clamp(position - static_cast<float>(pixel), 0.0f, 1.0f))
    {
    }
};

// Interpolates between top[0], top[next], bottom[0] and bottom[next], and rounds down. "next" is the distance
// to the right neighbour in bytes; x and y are the fractions of the way to the right and down.
inline uint8_t mixTruncated(const uint8_t* top, const uint8_t* bottom, size_t next, float x, float y)
{
    const auto mix = [](float a, float b, float part) { return a + part * (b - a); };
    return static_cast<uint8_t>(
        toInteger<uint32_t>(mix(mix(top[0], top[next], x), mix(bottom[0], bottom[next], x), y)));
}

} // namespace nmb::resampling
