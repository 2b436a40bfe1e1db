#include "engine/editing/region.h"
#include "engine/segmentation/segContext.h"

#include <algorithm>
#include <cstring>

namespace TARU {
namespace {

enum Class : uint8_t {
    outside,   // background
    unreached, // foreground that isn't known to be connected to a seed
    current,   // the region that segFillRegion is filling
    object,
    hole // background that the object encloses
};

// Adds the region around the seed to the object, and marks the holes in it.
void segFillRegion(ByteMap map, Point seed)
{
    floodFill(map, seed, current);
    Point first{map.width, map.height}, end{0, 0};
    for (int32_t y = 0; y < map.height; ++y) {
        const uint8_t* const row = map.row(y);
        const uint8_t* const found =
            static_cast<const uint8_t*>(std::memchr(row, current, size_t(map.width)));
        if (!found)
            continue;
        const uint8_t* last = row + map.width - 1;
        while (*last != current)
            --last;
        first = {std::min(first.x, int32_t(found - row)), std::min(first.y, y)};
        end = {std::max(end.x, int32_t(last - row) + 1), y + 1};
    }

    // A copy of the region's bounding box. Its frame of one pixel connects everything outside the region.
    const int32_t width = end.x - first.x + 2, height = end.y - first.y + 2;
    std::vector<uint8_t> pixels(size_t(width) * height);
    const ByteMap region{pixels.data(), width, height, width};
    constexpr uint8_t reached = 2;
    for (int32_t y = first.y; y < end.y; ++y)
        std::transform(map.row(y) + first.x, map.row(y) + end.x, region.row(y - first.y + 1) + 1,
                       [](uint8_t value) { return value == current; });
    floodFill(region, {0, 0}, reached);
    for (int32_t y = first.y; y < end.y; ++y) {
        uint8_t* const row = map.row(y) + first.x;
        const uint8_t* const from = region.row(y - first.y + 1) + 1;
        for (int32_t x = 0; x < end.x - first.x; ++x)
            if (from[x] != reached)
                row[x] = row[x] == outside || row[x] == hole ? hole : object;
    }
}

} // namespace

// Turns foreground into background where it isn't connected to a seed, and fills the object's holes, except
// those with a seed of the background.
void SegContext::labelFill(std::vector<State>& states) const
{
    std::vector<uint8_t> pixels(slic_.size()), classes(states.size());
    std::transform(states.begin(), states.end(), classes.begin(), [](State state) {
        return state == foregroundSeed || state == foreground ? unreached : outside;
    });
    const ByteMap map{pixels.data(), slic_.width, slic_.height, slic_.width};
    for (int32_t y = 0; y < slic_.height; ++y)
        paint(classes, y, map.row(y));
    const auto at = [&](size_t k) { return Point{superpixels_[k].lastX, superpixels_[k].lastY}; };
    for (size_t k = 0; k < states.size(); ++k)
        if (states[k] == foregroundSeed && map[at(k)] == unreached)
            segFillRegion(map, at(k));
    for (size_t k = 0; k < states.size(); ++k)
        if (states[k] == backgroundSeed && map[at(k)] == hole)
            floodFill(map, at(k), outside);
    for (size_t k = 0; k < states.size(); ++k)
        if (states[k] == foreground || states[k] == background)
            states[k] = map[at(k)] == object || map[at(k)] == hole ? foreground : background;
}

} // namespace TARU
