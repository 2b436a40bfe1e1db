// One removal: a hole in a picture, with the pyramid on which it is filled.
#pragma once

#include "engine/base/block.h"
#include "engine/base/dsp.h"
#include "engine/graph/strips.h"
#include "engine/removal/fill.h"
#include "engine/removal/patchMatch.h"
#include "taru/types.h"

#include <array>
#include <vector>

namespace TARU {

// Returns the number of the pyramid's levels. "depth" is the distance of the hole's deepest pixel from the
// nearest known one.
int32_t levelsFor(float depth, int32_t width, int32_t height);

struct Effort {
    int32_t iterations; // how often the hole is painted
    int32_t passes;     // how often matches are improved before each painting
};
// Returns how much work a level gets. Level 0 is the finest.
Effort effortFor(int32_t level, int32_t levels);

// Fills the hole in one picture. Works on a copy of the part in which matches may lie: pixels whose colours
// the hole can take. Throws std::bad_alloc, and std::length_error when that part is more than 32767 pixels
// wide or high.
class IrcContext {
public:
    // The DSP takes part in the search, on copies in device memory, unless "dsp" is null.
    IrcContext(const _Image& image, const _Image& mask, const DspCompanions* dsp);

    void fill();
    // Writes the filled hole into the image, which hasn't changed until then.
    void writeTo(const _Image& image) const;

private:
    // The first rows of the target area, for which the DSP searches matches, and copies of the level's maps
    // for them. Rows of the copies are as wide as the level's.
    struct DspStrip {
        int32_t capacity = 0;     // the number of rows for which there is memory
        int32_t rows = 0;         // 0 when the processor searches all rows
        size_t first = 0;         // index of the strip's first pixel in the level's maps
        size_t pixels = 0;        // from the strip's first to its last pixel in the maps, both included
        Block<uint8_t> planes[4]; // of the whole level: its three channels, and Pixel::isSource
        Block<uint8_t> state;     // state, match and distance begin with the strip's first pixel
        Block<Match> match;
        Block<float> distance;
        Block<float> weights; // begins with the upper left pixel of all patches around the strip's pixels
    };

    void allocate(int32_t width, int32_t height, int32_t count);
    void readImage(const _Image& image, const _Image& mask);
    void buildPyramids();
    void allocateDspStrip();

    void findHole(Level& level) const;
    void fillLevel(int32_t number);
    float wake(Level& level, bool changesAll);
    void shareMatchRows(const Level& level, bool coarsest);
    void copyRowsBefore(const Level& level, int32_t pass);
    void updateStrip(Level& level, uint32_t number, int32_t pass, zun::graph::HardwareType hardware);
    void finish(Level& level);

    void placeDspStrip(const Level& level, int32_t rows);
    void beginDspIteration(const Level& level);
    void updateOnDsp(Level& level, const Area& rows, int32_t pass);
    void takeDspMatches(Level& level);
    void endDspIteration(Level& level);

    const DspCompanions* const dsp_;
    // The part of the image that the levels show. Level 0 may be larger: its size is divisible by the scale
    // of the coarsest level.
    Area part_{0, -1, 0, -1};
    std::vector<Level> levels_;
    std::unique_ptr<uint8_t[]> moved_, awake_;
    std::unique_ptr<float[]> weights_, distance_;
    DspStrip dspStrip_;
    Generator generator_;
    std::array<Generator, 12> stripGenerators_;
    std::vector<Area> matchStrips_;
    std::vector<Match>
        rowsBefore_; // for each strip, the matches of the row before it in the pass's direction
};

} // namespace TARU
