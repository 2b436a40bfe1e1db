// One level of the pyramid on which a hole is filled.
#pragma once

#include "engine/base/block.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <memory>

namespace TARU {

// The match of a pixel: a pixel with similar surroundings, whose colour it can take.
struct Match {
    int16_t x, y;
};

// A rectangle of pixels. Column x1 and row y1 belong to it.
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

// Matches are compared by the patches of 9 x 9 pixels around them.
constexpr int32_t patchRadius = 4;

// Values of Level::state.
enum State : uint8_t {
    known = 0,   // outside the hole: keeps its colour
    hole = 1,    // in the hole, or so near that it is painted too: gets the colour of its match
    atRandom = 2 // in the hole or near it, with a match that was drawn at random and hasn't been improved yet
};

struct Pixel {
    uint8_t colour[3];
    // 1 when the patch around this pixel has no pixel of the hole. Such a pixel can be a match and needs
    // none.
    uint8_t isSource;
};

struct Level {
    int32_t width, height;
    int32_t imageSize; // the longer side of the whole image on this level
    // One more than width * height: the last pixel of a patch's row is read together with the next one.
    Block<Pixel> pixels;
    Block<uint8_t> state;
    std::unique_ptr<Match[]> match;

    // Maps for the level that is being filled; all levels use the same memory. A level is filled in
    // iterations: some passes improve the matches, then the hole is painted with them.
    float* weights;  // how much each pixel counts in the distance between patches
    float* distance; // of each pixel's patch from that of its match
    uint8_t* moved;  // 1 + the latest pass of this iteration that changed the match; 0 for none
    uint8_t* awake;  // not 0 where this iteration has computed the distance; pass 0 improves these matches

    Area target; // holds all pixels that need matches
    Area search; // holds all possible matches

    Area all() const { return {0, width - 1, 0, height - 1}; }
    size_t at(int32_t x, int32_t y) const { return size_t(y) * width + x; }
    size_t at(Match m) const { return at(m.x, m.y); }
    void copyColour(size_t to, size_t from) { std::copy_n(pixels[from].colour, 3, pixels[to].colour); }
};

} // namespace TARU
