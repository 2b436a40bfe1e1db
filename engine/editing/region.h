// Finds and fills connected regions in maps with one byte for each pixel.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <vector>

namespace TARU {

struct Point {
    int32_t x, y;

    friend bool operator==(Point, Point) = default;
};

// A map with one byte for each pixel. It can also show a part of a larger map, whose stride it then has.
struct ByteMap {
    uint8_t* data;
    int32_t width, height;
    int32_t stride; // bytes

    bool contains(Point p) const { return p.x >= 0 && p.x < width && p.y >= 0 && p.y < height; }
    uint8_t& operator[](Point p) const { return row(p.y)[p.x]; }
    uint8_t* row(int32_t y) const { return data + std::ptrdiff_t(y) * stride; }
};

// Clients mark pixels in pure green. The fourth channel is ignored.
inline bool isGreen(const uint8_t* pixel)
{
    uint32_t channels; // little-endian
    std::memcpy(&channels, pixel, sizeof channels);
    return (channels & 0xFFFFFF) == 0x00FF00;
}

// Returns the pixels on the outer border of a region, once around. A region consists of pixels that aren't 0
// and touch at sides or corners; of several regions the first in row order counts. Pixels where the region is
// one pixel wide are listed twice. The result is empty when there is no region, or only a single pixel.
std::vector<Point> traceBorder(ByteMap map);

// Changes the value of the seed and of all pixels with the same value that are connected to it by their
// sides.
void floodFill(ByteMap map, Point seed, uint8_t value);

// Writes the value to all zeros that are connected to the map's edge through zeros: by their sides, not by
// corners.
void fillOutside(ByteMap map, uint8_t value);

} // namespace TARU
