// Median flow: moves and scales a box from one frame to the next by the medians of many point movements.
#pragma once

#include "engine/tracker/geometry.h"
#include "nimbro/core.h"

// A box with subpixel positions: x1 and y1 are the last column and row. The fractions are kept from frame to
// frame, because a rounded box wouldn't follow slow movements.
struct myrCorners {
    float x0 = 0, y0 = 0, x1 = 0, y1 = 0;

    // Takes over a box in whole pixels. Keeps the fractions when the box differs only by rounding.
    void moveTo(const myrRect& box);
};

// Moves the corners with the flow and returns their box, rounded. The box is empty when too few points are
// found again or most of them don't return to their start when they are tracked back, and when a side would
// be shorter than minSide or as long as the frame's.
myrRect myrMedianFlow(const nmbPyramidLevel_v2* previous, const nmbPyramidLevel_v2* current, uint32_t levels,
                      myrCorners& corners, uint32_t minSide);
