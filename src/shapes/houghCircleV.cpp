#include "shapes/functions.h"
#include "shapes/houghCircle.h"

using namespace nmb::shapes;

// Takes radii by fours: a group that leaves the image has no vote and ends its direction. What a group costs
// is its four cells, so they are counted in core registers.
void calc_accumDataV(int32_t stepX, int32_t stepY, int32_t x0, int32_t y0, int32_t minRadius,
                     int32_t maxRadius, uint32_t accStride, uint32_t* accum, uint32_t height, uint32_t width)
{
    const int64_t grouped = (int64_t(maxRadius) - minRadius) / 4 * 4;
    const Ray ray = {x0, y0, stepX, stepY};
    for (const Ray& way : {ray, ray.back()}) {
        const int64_t inside = way.inside(minRadius, maxRadius, width, height);
        way.vote(minRadius, inside < grouped ? inside / 4 * 4 : inside, accum, accStride);
    }
}
