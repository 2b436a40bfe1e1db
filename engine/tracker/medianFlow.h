// Follows a box from one frame to the next by the flow of points in it, of which more than half may be wrong.
#pragma once

#include "engine/tracker/geometry.h"
#include "nimbro/core.h"

// The middles of a box's outermost pixels. Their fractions are kept from frame to frame: rounded boxes lose
// slow movements, and with them a third of the overlap with the object.
struct myrCorners {
    float x0 = 0, y0 = 0, x1 = 0, y1 = 0;

    // Takes another box over, but keeps the fractions when it is the same one but for rounding.
    void moveTo(const myrRect& box);
};

// Moves the corners and returns their box. It is empty when the flow isn't clear, or when the box would have
// a side of less than minSide or as long as the frame's.
myrRect myrMedianFlow(const nmbPyramidLevel_v2* previous, const nmbPyramidLevel_v2* current, uint32_t levels,
                      myrCorners& corners, uint32_t minSide);
