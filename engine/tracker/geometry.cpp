/*
 * Does box arithmetic on unsigned pixel coordinates: overlap, growth within limits, scaling and
 * weighted means. Boxes are half-open, so x + w is the first column past the box. Growth treats
 * each axis on its own in expandSide(), and scaling turns a fraction of the box's size into such a
 * margin.
 */
#include "engine/tracker/geometry.h"

#include "core/convert.h"

#include <algorithm>

using nmb::toInteger;

namespace {

void expandSide(uint32_t& start, uint32_t& length, uint32_t margin, uint32_t limit)
{
    const uint32_t first = start > margin ? start - margin : 0;
    // Starts from the old start, so that clipping at 0 doesn't move the far end: start 3, length
    // 10 and margin 5 give 0 to 18.
    uint32_t end = start + margin + length;
    if (limit)
        end = std::min(end, limit);
    if (first < end) {
        start = first;
        length = end - first;
    } else {
        start += length ? (length - 1) / 2 : 0;
        length = 1;
    }
}

} // namespace

bool myrRectIntersects(const myrRect& a, const myrRect& b)
{
    return a.x < b.x + b.w && a.y < b.y + b.h && b.x < a.x + a.w && b.y < a.y + a.h;
}

float myrRectOverlap(const myrRect& a, const myrRect& b)
{
    // Without common pixels the unsigned differences below would wrap around to huge values.
    if (!myrRectIntersects(a, b))
        return 0;
    const uint32_t width = std::min(a.x + a.w, b.x + b.w) - std::max(a.x, b.x);
    const uint32_t height = std::min(a.y + a.h, b.y + b.h) - std::max(a.y, b.y);
    const uint32_t common = width * height;
    return float(common) / float(a.w * a.h + b.w * b.h - common);
}

void myrRectExpand(myrRect& box, zunSize2D margin, zunSize2D limit)
{
    expandSide(box.x, box.w, margin.width, limit.width);
    expandSide(box.y, box.h, margin.height, limit.height);
}

void myrRectScale(myrRect& box, float part, zunSize2D limit)
{
    if (part < -0.5f)
        box = {};
    else
        myrRectExpand(box, myrSizeScale({box.w, box.h}, part), limit);
}

zunSize2D myrSizeScale(zunSize2D size, float factor)
{
    return {toInteger<uint32_t>(float(size.width) * factor),
            toInteger<uint32_t>(float(size.height) * factor)};
}

myrRect myrRectMean(const myrRect* boxes, const float* weights, uint32_t count)
{
    float x = 0, y = 0, w = 0, h = 0, total = 0;
    for (uint32_t i = 0; i < count; ++i) {
        x += weights[i] * float(boxes[i].x);
        y += weights[i] * float(boxes[i].y);
        w += weights[i] * float(boxes[i].w);
        h += weights[i] * float(boxes[i].h);
        total += weights[i];
    }
    // The weights needn't sum to 1, but must not sum to 0: x of 10 and 13 with weights 1 and 3
    // gives 49 / 4 = 12.25, so 12.
    const auto rounded = [&](float sum) { return toInteger<uint32_t>(sum / total + 0.5f); };
    return {rounded(x), rounded(y), rounded(w), rounded(h)};
}
