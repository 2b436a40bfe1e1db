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

// For a hole whose deepest pixel is so far from the nearest known one.
int32_t levelsFor(float depth, int32_t width, int32_t height);

// How often a level's hole is painted anew, and how often matches are improved in between. 0 is the finest
// level.
struct Effort {
    int32_t iterations, passes;
};
Effort effortFor(int32_t level, int32_t levels);

// Works on as much of the picture as matches can come from. Throws std::bad_alloc, and std::length_error when
// that is more than 32767 pixels wide or high.
class IrcContext {
public:
    // With the companions, what the DSP reads lies in device memory.
    IrcContext(const _Image& image, const _Image& mask, const DspCompanions* dsp);

    void fill();
    // Until then the picture stays as it is.
    void writeTo(const _Image& image) const;

private:
    // The DSP's rows, from the target area's first pixel on.
    struct DspStrip {
        int32_t capacity = 0;
        int32_t rows = 0;             // 0 where the processor does all
        size_t first = 0, pixels = 0; // in the level's maps
        Block<uint8_t> planes[4];     // of the whole level: its colours, and where its sources are
        Block<uint8_t> state;
        Block<Match> match;
        Block<float> distance, weights;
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

    const DspCompanions* const dsp;
    Area part{0, -1, 0, -1}; // of the image; level 0 may go on beyond its end
    std::vector<Level> levels;
    std::unique_ptr<uint8_t[]> moved, awake;
    std::unique_ptr<float[]> weights, distance;
    DspStrip dspStrip;
    Generator generator;
    std::array<Generator, 12> stripGenerators;
    std::vector<Area> matchStrips;
    std::vector<Match> rowsBefore; // for each strip a copy of the row that comes before it in this pass
};

} // namespace TARU
