// Pastes an object into pictures so that its colours blend in: along the region's border it takes over the
// picture's colours, and the difference fades out smoothly towards the inside (mean-value coordinates).
#pragma once

#include "engine/base/block.h"
#include "engine/cloning/membrane.h"
#include "taru/types.h"

namespace TARU {

constexpr uint32_t cloningBands = 5;

// What an object and its mask say, and what one target at a time adds.
struct CloningHandle {
    enum Region : uint8_t { outside, border, inside };

    _Image object{}; // the pixels stay the client's
    uint32_t stride = 0;
    Block<uint8_t> region;          // packed rows; only what lies inside is ever painted
    std::vector<Point> seam;        // the sampled border, closed
    std::vector<int16_t> colour[3]; // at each of its points: the target's minus the object's
    std::vector<Membrane> bands;    // made once, so that runs need no memory
};

// Fails without memory, and with TARU_ERROR_INVALID_PARAM when the mask has no region; the handle is then
// empty. An unfilled mask has only the region's outline.
Status taruImageCloningInit(const _Image& object, const _Image& mask, bool filledMask, CloningHandle& handle);

// Takes the colours along the seam. False for a target that isn't laid out like the object.
bool taruImageCloningSetTarget(const _Image& target, CloningHandle& handle);

// Paints one band of the target that was set. Bands can run at the same time.
void taruImageCloningRun(const _Image& target, uint32_t band, CloningHandle& handle);

} // namespace TARU
