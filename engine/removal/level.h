// One level of the pyramid on which a hole is filled.
#pragma once

#include "engine/base/block.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>

namespace TARU {

// The centre of the 9x9 patch that a pixel takes after.
struct Match {
    int16_t x, y;
};

// Both ends belong to it.
struct Area {
    int32_t x0, x1, y0, y1;

    int32_t columns() const { return x1 - x0 + 1; }
    int32_t rows() const { return y1 - y0 + 1; }
    bool empty() const { return x0 > x1 || y0 > y1; }
    bool contains(int32_t x, int32_t y) const { return x >= x0 && x <= x1 && y >= y0 && y <= y1; }
    Area widened(int32_t by) const { return {x0 - by, x1 + by, y0 - by, y1 + by}; }
    Area within(const Area& other) const
    {
        return {std::max(x0, other.x0), std::min(x1, other.x1), std::max(y0, other.y0),
                std::min(y1, other.y1)};
    }
};

constexpr int32_t patchRadius = 4;

// What a pixel's state says.
enum State : uint8_t {
    known = 0,
    hole = 1,    // to be painted after its match
    atRandom = 2 // near the hole or in it, with a match that was drawn and hasn't been improved since
};

struct Pixel {
    uint8_t colour[3];
    uint8_t isSource; // 1 where its patch doesn't touch the hole, so that it can be a match and needs none
};

struct Level {
    int32_t width, height;
    int32_t imageSize;   // the longer side of the whole image on this level
    Block<Pixel> pixels; // and one more, as patches are read in pairs of pixels
    Block<uint8_t> state;
    std::unique_ptr<Match[]> match;

    // These are shared by all levels.
    float* weights;  // of a pixel within the patches that hold it
    float* distance; // from a pixel's patch to that of its match
    uint8_t* moved; // where the match has changed in this iteration: the last pass in which it did, from 1 on
    uint8_t* awake; // 1 where that was so around a pixel in the last one, so that it may find a better match

    Area target; // the pixels that may need matches
    Area search; // where matches may lie

    Area all() const { return {0, width - 1, 0, height - 1}; }
    size_t at(int32_t x, int32_t y) const { return size_t(y) * width + x; }
    size_t at(Match m) const { return at(m.x, m.y); }
    void copyColour(size_t to, size_t from) { std::copy_n(pixels[from].colour, 3, pixels[to].colour); }
};

} // namespace TARU
