// Regions of pixels that a client painted, in maps of a byte per pixel.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace TARU {

struct Point {
    int32_t x, y;

    friend bool operator==(Point, Point) = default;
};

// The first pixel is within a larger map where the stride says so.
struct ByteMap {
    uint8_t* data;
    int32_t width, height;
    int32_t stride; // bytes

    bool contains(Point p) const { return p.x >= 0 && p.x < width && p.y >= 0 && p.y < height; }
    uint8_t& operator[](Point p) const { return row(p.y)[p.x]; }
    uint8_t* row(int32_t y) const { return data + std::ptrdiff_t(y) * stride; }
};

// How clients mark pixels in a picture with four channels; the last one doesn't matter.
inline bool isGreen(const uint8_t* pixel)
{
    return pixel[0] == 0 && pixel[1] == 255 && pixel[2] == 0;
}

// The outer border of the first region in row order, once around; where the region is thin, a pixel comes
// twice. A region is all that isn't 0 and touches at sides or corners. Empty without one, or for a single
// pixel.
std::vector<Point> traceBorder(ByteMap map);

// Gives a value to the pixels that have the seed's value and are connected to it at sides.
void floodFill(ByteMap map, Point seed, uint8_t value);

// Gives a value to the pixels of 0 that are connected to the map's edge.
void fillOutside(ByteMap map, uint8_t value);

} // namespace TARU
