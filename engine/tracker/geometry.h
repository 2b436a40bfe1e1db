// Boxes and sizes in whole pixels.
#pragma once

#include <cstdint>

struct zunSize2D {
    uint32_t width = 0;
    uint32_t height = 0;
};

// (x, y) is the upper left pixel. A box without width or height is empty.
struct myrRect {
    uint32_t x = 0;
    uint32_t y = 0;
    uint32_t w = 0;
    uint32_t h = 0;

    bool empty() const { return !w || !h; }
    bool operator==(const myrRect&) const = default;
};

// The last column and the last row of a box.
constexpr uint32_t myrRectRight(const myrRect& box)
{
    return box.w ? box.x + box.w - 1 : box.x;
}
constexpr uint32_t myrRectBottom(const myrRect& box)
{
    return box.h ? box.y + box.h - 1 : box.y;
}

constexpr bool myrIsWithin(const myrRect& box, zunSize2D image)
{
    return box.x <= image.width && box.w <= image.width - box.x && box.y <= image.height &&
           box.h <= image.height - box.y;
}

bool myrRectIntersects(const myrRect& a, const myrRect& b);
// Intersection over union, from 0 to 1.
float myrRectOverlap(const myrRect& a, const myrRect& b);

// Moves all four sides outward by the margin and clips the box to an image of size `limit`, where 0 stands
// for no limit. A box outside the image becomes one pixel at its own centre.
void myrRectExpand(myrRect& box, zunSize2D margin, zunSize2D limit = {});
// Expands by a margin of `part` times the box's own size. From -0.5 to 0 the box is only clipped, below that
// it becomes empty.
void myrRectScale(myrRect& box, float part, zunSize2D limit = {});
zunSize2D myrSizeScale(zunSize2D size, float factor);

// The weighted mean of boxes, rounded to whole pixels.
myrRect myrRectMean(const myrRect* boxes, const float* weights, uint32_t count);
