#include "engine/editing/region.h"

#include <algorithm>

namespace TARU {
namespace {

constexpr Point directions[8] = {{1, 0}, {1, -1}, {0, -1}, {-1, -1}, {-1, 0}, {-1, 1}, {0, 1}, {1, 1}};

// Inner boundary tracing: moves to the next pixel along the border, with the outside always on the same side.
// Returns false for a single pixel.
bool follow(const ByteMap& map, Point& at, uint32_t& direction)
{
    const uint32_t first = direction + (direction % 2 ? 6 : 7);
    for (uint32_t i = first; i < first + 8; ++i) {
        const Point next = {at.x + directions[i % 8].x, at.y + directions[i % 8].y};
        if (map.contains(next) && map[next]) {
            at = next;
            direction = i % 8;
            return true;
        }
    }
    return false;
}

} // namespace

std::vector<Point> traceBorder(ByteMap map)
{
    std::vector<Point> border;
    const auto isMarked = [](uint8_t value) { return value != 0; };
    for (int32_t y = 0; y < map.height && border.empty(); ++y) {
        uint8_t* const row = map.row(y);
        const uint8_t* const found = std::find_if(row, row + map.width, isMarked);
        if (found != row + map.width)
            border.push_back({int32_t(found - row), y});
    }
    if (border.empty())
        return border;

    Point at = border[0];
    uint32_t direction = 7;
    const size_t most = size_t(map.width) * map.height;
    while (follow(map, at, direction)) {
        // The border passes the first pixel several times when parts of the region meet only there. It is
        // complete when the first pixel is followed by the second one again.
        if (border.size() > 1 && border.back() == border[0] && at == border[1])
            break;
        border.push_back(at);
        if (border.size() > most)
            break;
    }
    // The last pixel is the first one, reached again, or the only one of its region, which has no border.
    border.pop_back();
    return border;
}

void floodFill(ByteMap map, Point seed, uint8_t value)
{
    const uint8_t old = map[seed];
    if (old == value)
        return;
    std::vector<Point> seeds{seed};
    while (!seeds.empty()) {
        const Point at = seeds.back();
        seeds.pop_back();
        uint8_t* const row = map.row(at.y);
        if (row[at.x] != old)
            continue;
        int32_t first = at.x, end = at.x + 1;
        while (first > 0 && row[first - 1] == old)
            --first;
        while (end < map.width && row[end] == old)
            ++end;
        std::fill(row + first, row + end, value);
        for (const int32_t y : {at.y - 1, at.y + 1}) {
            if (y < 0 || y >= map.height)
                continue;
            const uint8_t* const other = map.row(y);
            for (int32_t x = first; x < end; ++x) // one seed for each run of pixels to fill
                if (other[x] == old && (x == first || other[x - 1] != old))
                    seeds.push_back({x, y});
        }
    }
}

void fillOutside(ByteMap map, uint8_t value)
{
    const auto fillFrom = [&](Point seed) {
        if (!map[seed])
            floodFill(map, seed, value);
    };
    for (int32_t x = 0; x < map.width; ++x) {
        fillFrom({x, 0});
        fillFrom({x, map.height - 1});
    }
    for (int32_t y = 0; y < map.height; ++y) {
        fillFrom({0, y});
        fillFrom({map.width - 1, y});
    }
}

} // namespace TARU
