/*
 * Fills convex polygons of three-channel images with vector stores of 16 pixels at a time.
 * Bounding rectangles and fills with other channel counts go to the portable functions with their
 * arguments unchanged.
 */
#include "lanes/blocks.h"
#include "lanes/lanes.h"
#include "shapes/functions.h"
#include "shapes/polygon.h"

using namespace nmb::shapes;

void nmbBoundingRectangleV(const uint32_t* xy, uint32_t numPoints, uint32_t* rectTopLeftX,
                           uint32_t* rectTopLeftY, uint32_t* rectWidth, uint32_t* rectHeight)
{
    // Compilers turn the portable loop into vector code that is as fast.
    nmbBoundingRectangleC(xy, numPoints, rectTopLeftX, rectTopLeftY, rectWidth, rectHeight);
}

void nmbFillConvexPolyu8V(uint32_t nPts, const int32_t* polygon, uint32_t nChannel, const uint8_t* color,
                          uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    if (nChannel != 3)
        return nmbFillConvexPolyu8C(nPts, polygon, nChannel, color, dst, dstWidth, dstHeight, dstStride);
    const uint8x16x3_t pixels = {{vdupq_n_u8(color[0]), vdupq_n_u8(color[1]), vdupq_n_u8(color[2])}};
    const Canvas<3> canvas = {dst, dstWidth, dstHeight, dstStride, nChannel, color};
    fillConvex(canvas, polygon, nPts, [&, set = canvas.brush()](uint8_t* pixel, size_t count) {
        // Each store interleaves the three registers into 16 pixels, 48 bytes, beginning at pixel
        // i. When coverBlocks() returns false, the loop below sets the whole span from pixel 0,
        // one pixel at a time.
        const bool enough = coverBlocks<16>(0, count, [&](size_t i) { vst3q_u8(pixel + 3 * i, pixels); });
        for (size_t i = 0; !enough && i < count; ++i)
            set(pixel + 3 * i);
    });
}
