// Images that are sampled at points between their pixels.
#pragma once

#include "core/convert.h"
#include "core/rows.h"
#include "core/size.h"

#include <algorithm>

namespace nmb::resampling {

struct Source {
    Plane<const uint8_t> pixels;
    uint32_t width, height;

    // Whether vector code can sample it: it counts offsets in 32 bits, and looks at two columns and two rows.
    bool isServed() const { return width > 1 && height > 1 && (Size(pixels.stride) * height).fits(); }
};

// One coordinate of a point between two pixels. The last pixel is reached from the one before it, so that
// nobody looks behind it; a single one has itself for a neighbour. Positions that are summed up along a row
// may end a little outside the image, which counts as its edge.
struct Between {
    uint32_t pixel;
    float part;

    Between(float position, uint32_t size)
        : pixel(std::min(toInteger<uint32_t>(position), size > 1 ? size - 2 : 0)),
          part(std::clamp(position - static_cast<float>(pixel), 0.0f, 1.0f))
    {
    }
};

// Mixes four pixels, without rounding.
inline uint8_t mixTruncated(const uint8_t* top, const uint8_t* bottom, size_t next, float x, float y)
{
    const auto mix = [](float a, float b, float part) { return a + part * (b - a); };
    return static_cast<uint8_t>(
        toInteger<uint32_t>(mix(mix(top[0], top[next], x), mix(bottom[0], bottom[next], x), y)));
}

} // namespace nmb::resampling
