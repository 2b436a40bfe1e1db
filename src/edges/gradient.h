// What both variants of the 3x3 gradients share.
#pragma once

#include "core/rows.h"
#include "nimbro/core.h"

namespace nmb {

// How much each of three neighbouring differences counts: the outer ones, and the one between them.
struct GradientWeights {
    int16_t outer, middle;
};
constexpr GradientWeights plain{0, 1}, sobel{1, 2}, scharr{3, 10};

// An interleaved gradient.
template <class T>
struct Pair {
    T dx, dy;
};

} // namespace nmb

// Undivided Sobel gradients; a null plane is left out. Returns a status.
extern "C" nmbResult sobelPlanars16Core(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                        uint32_t srcStride, int16_t* dx, int16_t* dy, uint32_t dxyStride);
