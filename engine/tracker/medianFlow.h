// Follows a box from one frame to the next by the flow of points in it, of which more than half may be wrong.
#pragma once

#include "engine/tracker/geometry.h"
#include "nimbro/core.h"

// Returns an empty box when the flow isn't clear, or when the box would have a side of less than minSide or
// as long as the frame's.
myrRect myrMedianFlow(const nmbPyramidLevel_v2* previous, const nmbPyramidLevel_v2* current, uint32_t levels,
                      const myrRect& box, uint32_t minSide);
