// How the hole gets its colours: from afar at first, then from the matches, and without a seam at the end.
#pragma once

#include "engine/removal/level.h"

#include <vector>

namespace TARU {

// The squared distance of each pixel of an area to the nearest one whose state is 0, in rows as wide as the
// area; 1e20 where there is none. The area reaches beyond what isn't 0, or to the picture's edge.
std::vector<float> squaredDistances(const uint8_t* state, size_t stride, Area area);

// The distances of one row from those within its columns. The scratch has as many elements, and one more.
struct Parabola {
    float from;
    int32_t at;
};
void ircDistanceTransform1D(const float* f, float* d, Parabola* envelope, int32_t n);

// Weights for the patches, which count less the deeper they lie in the hole, and for the seam's offsets. They
// are set as far as patches around the target area reach, and 1 where all is known.
void ircWeightMapPow(Level& level);
void ircWeightMapGauss(Level& level);

// The pixels around the hole, with a value for each channel.
struct IrcRing {
    std::vector<int32_t> x, y;
    std::vector<float> value[3];

    size_t size() const { return x.size(); }
};
// Those within an area, with their colours. The scratch is as large as the state map.
IrcRing ringAround(const Level& level, Area area, uint8_t* scratch);

// Colours the hole's rows from the ring alone.
void ircInitialFill(Level& level, const IrcRing& ring, int32_t rowStart, int32_t rowEnd);

void ircCopyCentre(Level& level, int32_t rowStart, int32_t rowEnd);
void ircSmoothVote(Level& level, int32_t rowStart, int32_t rowEnd);

// Turns the ring's colours into how much they differ from those of the matches.
void ircRingOffsets(const Level& level, IrcRing& ring);
void ircBlendRows(Level& level, const IrcRing& ring, Area area, int32_t rowStart, int32_t rowEnd);

} // namespace TARU
