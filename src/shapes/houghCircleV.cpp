#include "shapes/functions.h"
#include "shapes/houghCircle.h"

using namespace nmb::shapes;

// Votes for the radii in groups of four; a group that isn't inside the image as a whole casts no votes.
// Results depend on that. There is no vector code, as the time goes into incrementing single cells.
void calc_accumDataV(int32_t stepX, int32_t stepY, int32_t x0, int32_t y0, int32_t minRadius,
                     int32_t maxRadius, uint32_t accStride, uint32_t* accum, uint32_t height, uint32_t width)
{
    const uint32_t grouped = uint32_t((int64_t(maxRadius) - minRadius) / 4 * 4);
    const Ray forward = {x0, y0, stepX, stepY};
    for (Ray ray : {forward, forward.reversed()}) {
        if (ray.start(minRadius, maxRadius, width, height) < grouped)
            ray.votes = ray.votes / 4 * 4;
        while (ray.votes)
            ray.vote(accum, accStride);
    }
}
