// The search for patches of the picture that continue what surrounds a hole.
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

// The weighted sum of squared differences between the patches of two pixels. Patches end at the picture's
// edge.
float ircPatchDistance(const Level& level, int32_t x, int32_t y, Match source);

// Sets the search area, and finds the pixels of the target area that can't be matches.
void ircFindSources(Level& level);

// The next two leave the distances to be computed. They return false when there is nothing to match with;
// pixels then match themselves.

// Gives each pixel of the target area that needs one a match drawn at random.
bool ircInitNnf(Level& level, Generator& generator);
// Takes the matches over from the next coarser level, and the hole's colours with them.
bool ircUpsampleNnf(Level& level, const Level& coarse, Generator& generator);

// Improves the matches in some rows, of awake pixels first and then where matches still move, with those of
// neighbours and by search: from the upper left in even passes, from the lower right in odd ones. The row
// before the first one in that direction may belong to somebody else at work, so its matches come as a copy;
// null where the target area ends.
void ircUpdateNnf(Level& level, Generator& generator, int32_t rowStart, int32_t rowEnd, int32_t pass,
                  const Match* rowBefore);

// Those of awake pixels.
void ircRefreshDistances(Level& level, int32_t rowStart, int32_t rowEnd);

} // namespace TARU
