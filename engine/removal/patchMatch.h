// PatchMatch: finds for the pixels in and near a hole others whose patches are as similar as possible.
#pragma once

#include "engine/removal/level.h"

#include <cstdint>
#include <vector>

namespace TARU {

// Marsaglia's xorshift128.
struct Generator {
    uint32_t x = 123456789, y = 362436069, z = 521288629, w = 88675123;

    uint32_t operator()()
    {
        const uint32_t t = x ^ (x << 11);
        x = y;
        y = z;
        z = w;
        return w = w ^ (w >> 19) ^ t ^ (t >> 8);
    }
};

// The weighted sum of squared differences between the patches of a pixel and of a source, which is a possible
// match. Pixels beyond the picture's edge don't count.
float ircPatchDistance(const Level& level, int32_t x, int32_t y, Match source);

// Sets Level::search and Pixel::isSource, which tell where matches can lie.
void ircFindSources(Level& level);

// Gives each pixel of the target area that needs a match one that is drawn at random. Doesn't compute the
// distances. When no pixel can be a match, each one matches itself and the function returns false.
bool ircInitNnf(Level& level, Generator& generator);
// Derives the matches from those of the next coarser level, and colours the hole with them. Doesn't compute
// the distances. Returns false when no pixel can be a match.
bool ircUpsampleNnf(Level& level, const Level& coarse, Generator& generator);

// Improves the matches in the rows from rowStart to rowEnd, both included: each pixel tries those of the two
// neighbours that came before it, and random places. Even passes go from the upper left to the lower right,
// odd ones back. Pass 0 treats all awake pixels (see Level::awake). Every pass treats pixels whose own match,
// or that of a direct neighbour, has changed in the pass before or already in this one.
//
// "rowBefore" holds the matches of the row that the pass treats before these rows. It is a copy, because
// another thread may be changing that row. It is null when the pass begins with these rows.
void ircUpdateNnf(Level& level, Generator& generator, int32_t rowStart, int32_t rowEnd, int32_t pass,
                  const Match* rowBefore);

// Computes the distances of awake pixels again, because colours have changed. Treats the rows from rowStart
// to rowEnd, both included.
void ircRefreshDistances(Level& level, int32_t rowStart, int32_t rowEnd);

} // namespace TARU
