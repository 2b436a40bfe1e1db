// Weights, pixel types and arithmetic that both variants of the 3x3 gradients use.
#pragma once

#include "core/rows.h"
#include "nimbro/core.h"

namespace nmb::edges {

// A derivative is the weighted sum of three differences between opposite pixels of a 3 x 3 window: "middle"
// is the weight of the one through the middle, "outer" that of the two beside it.
struct GradientWeights {
    int16_t outer, middle;
};
constexpr GradientWeights plain{0, 1}, sobel{1, 2}, scharr{3, 10};

// An element of an interleaved gradient: both derivatives of a pixel.
template <class T>
struct Pair {
    T dx, dy;
};

// Sets dx and dy to the Sobel gradient, divided by 8, for the middle of a window of 3 x 3 pixels. The first
// three arguments point to the left pixels of its rows.
inline void sobelOfFloats(const float* above, const float* beside, const float* below, float* dx, float* dy)
{
    const float across = beside[2] - beside[0], down = below[1] - above[1];
    *dx = (across + across + (above[2] - above[0]) + (below[2] - below[0])) * 0.125f;
    *dy = (down + down + (below[2] - above[2]) + (below[0] - above[0])) * 0.125f;
}

} // namespace nmb::edges

// Undivided Sobel gradients in two planes, of which one may be null.
extern "C" nmbResult sobelPlanars16Core(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride);
