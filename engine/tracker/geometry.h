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

// The last column and row.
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
// The area that both cover as a part of what either does.
float myrRectOverlap(const myrRect& a, const myrRect& b);

// Moves all four sides outward and cuts what leaves the image; a limit of 0 is none. What nothing is left of
// becomes one pixel in its middle.
void myrRectExpand(myrRect& box, zunSize2D margin, zunSize2D limit = {});
// The same by a part of its size; what would shrink only gets cut, and below -0.5 nothing is left.
void myrRectScale(myrRect& box, float part, zunSize2D limit = {});
zunSize2D myrSizeScale(zunSize2D size, float factor);

// The mean weighted by the scores, rounded to whole pixels.
myrRect myrRectMean(const myrRect* boxes, const float* weights, uint32_t count);
