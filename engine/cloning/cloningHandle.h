// Pastes the region of an object into a target so that its colours blend in. The seam is a list of points on
// the region's border, each with the colour difference between target and object. A pasted pixel is the
// object's plus a weighted mean of these differences; the weights are the pixel's mean-value coordinates.
#pragma once

#include "engine/base/block.h"
#include "engine/cloning/membrane.h"
#include "taru/types.h"

namespace TARU {

// A target is divided into this many bands of rows, which are painted in parallel.
constexpr uint32_t cloningBands = 5;

// An object with its region, and the region's colour differences from the target that is being painted.
struct CloningHandle {
    enum Region : uint8_t { outside, border, inside };

    _Image object{};                // refers to the client's pixels
    uint32_t stride = 0;            // of object and target, in bytes
    Block<uint8_t> region;          // a Region for each pixel, in packed rows; only "inside" is painted
    std::vector<Point> seam;        // in order around the region
    std::vector<int16_t> colour[3]; // target minus object at each point of the seam, for each channel
    std::vector<Membrane> bands;    // one for each band; allocated by the set-up, so that runs need no memory
};

// Sets up the handle for an object. An unfilled mask shows only the outline of the region. Returns
// TARU_ERROR_MALLOC without memory and TARU_ERROR_INVALID_PARAM when the mask has no region; the handle is
// then empty.
Status taruImageCloningInit(const _Image& object, const _Image& mask, bool filledMask, CloningHandle& handle);

// Computes the colour differences along the seam. Returns false when the target's size or stride isn't the
// object's.
bool taruImageCloningSetTarget(const _Image& target, CloningHandle& handle);

// Paints one band of the target that taruImageCloningSetTarget was given. Bands may run in parallel.
void taruImageCloningRun(const _Image& target, uint32_t band, CloningHandle& handle);

} // namespace TARU
