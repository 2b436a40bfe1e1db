// The steps that colour the hole: a first guess from the surrounding pixels, copies of the matches, and a
// correction that hides the seam.
#pragma once

#include "engine/removal/level.h"

#include <vector>

namespace TARU {

// Returns for each pixel of the area the squared distance to the nearest pixel with the state 0, or 1e20 when
// there is none. Only the area is searched: it must reach one pixel beyond all pixels with other states,
// except at the picture's edge.
std::vector<float> squaredDistances(const uint8_t* state, size_t stride, Area area);

// A part of the lower envelope of parabolas.
struct Parabola {
    float from; // the position from which on this parabola is the lowest
    int32_t at; // the position of its vertex
};
// The distance transform of one row: d[x] is the least (x - i) * (x - i) + f[i] of all i. That is the lower
// envelope of n parabolas, for which "envelope" is scratch memory with n + 1 elements.
void ircDistanceTransform1D(const float* f, float* d, Parabola* envelope, int32_t n);

// Sets Level::weights for the search for matches, as far as patches around the target area reach: 1 for known
// pixels, and 1.5^-d for pixels of the hole at the distance d from the nearest known one.
void ircWeightMapPow(Level& level);
// Sets Level::weights for the correction at the seam: 1 for known pixels, and exp(-d * d / 50) for pixels of
// the hole.
void ircWeightMapGauss(Level& level);

// The ring: all known pixels that touch the hole. "value" has the three channels of their colours or, after
// ircRingOffsets(), of corrections.
struct IrcRing {
    std::vector<int32_t> x, y;
    std::vector<float> value[3];
    // The weights 1 / (dx * dx + dy * dy) of all steps within the ring's area, because divisions take longer
    // than all else that is done with them. For each dy from 0 on there are "stride" elements, with dx = 0 in
    // the middle. Empty where that would be more divisions than it saves, or take too much memory.
    std::vector<float> inverseSquares;
    int32_t stride = 0;

    size_t size() const { return x.size(); }
};
// Returns the ring's pixels within an area, with their colours. "scratch" has the size of the state map.
IrcRing ringAround(const Level& level, Area area, uint8_t* scratch);

// In the following functions, rowStart and rowEnd are the first and the last row to be treated.

// Colours the hole with means of the ring's colours, weighted by the inverse squared distance.
void ircInitialFill(Level& level, const IrcRing& ring, int32_t rowStart, int32_t rowEnd);

// Gives each pixel of the hole the colour of its match.
void ircCopyCentre(Level& level, int32_t rowStart, int32_t rowEnd);
// Copies the target area's rows to "result" and gives each pixel p of the hole a weighted mean of the colours
// at match(p + d) - d, where d is 0 or the step to one of the four neighbours. These may be pixels of the
// hole, too, so Level::pixels must keep its colours until all rows are done.
void ircSmoothVote(Level& level, int32_t rowStart, int32_t rowEnd, Pixel* result);

// Replaces the colour of each ring pixel by its difference from the colour of the pixel's match, or by 0
// where that is too large to come from other light. Known pixels so near the hole have matches, too.
void ircRingOffsets(const Level& level, IrcRing& ring);
// Adds to the colours of the hole weighted means of the differences that ircRingOffsets has stored in the
// ring. Level::weights lets the correction fade towards the hole's inside.
void ircBlendRows(Level& level, const IrcRing& ring, Area area, int32_t rowStart, int32_t rowEnd);

} // namespace TARU
