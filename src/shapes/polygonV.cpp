#include "lanes/blocks.h"
#include "lanes/lanes.h"
#include "shapes/functions.h"
#include "shapes/polygon.h"

using namespace nmb::shapes;

void nmbBoundingRectangleV(const uint32_t* xy, uint32_t numPoints, uint32_t* rectTopLeftX,
                           uint32_t* rectTopLeftY, uint32_t* rectWidth, uint32_t* rectHeight)
{
    // Even lanes hold x, odd lanes y. Two pairs of vectors shorten the chain of dependent instructions.
    uint32x4_t low = vdupq_n_u32(UINT32_MAX), high = vdupq_n_u32(0), low2 = low, high2 = high;
    const bool enough = coverBlocks<32>(0, 2 * size_t(numPoints), [&](size_t i) {
        for (const uint32_t* from = xy + i; from < xy + i + 32; from += 16) {
            const uint32x4_t a = vld1q_u32(from), b = vld1q_u32(from + 4), c = vld1q_u32(from + 8),
                             d = vld1q_u32(from + 12);
            low = vminq_u32(low, a);
            high = vmaxq_u32(high, a);
            low2 = vminq_u32(low2, b);
            high2 = vmaxq_u32(high2, b);
            low = vminq_u32(low, c);
            high = vmaxq_u32(high, c);
            low2 = vminq_u32(low2, d);
            high2 = vmaxq_u32(high2, d);
        }
    });
    if (!enough)
        return nmbBoundingRectangleC(xy, numPoints, rectTopLeftX, rectTopLeftY, rectWidth, rectHeight);
    low = vminq_u32(low, low2);
    high = vmaxq_u32(high, high2);
    const uint32x2_t corner = vmin_u32(vget_low_u32(low), vget_high_u32(low));
    const uint32x2_t size = vsub_u32(vmax_u32(vget_low_u32(high), vget_high_u32(high)), corner);
    *rectTopLeftX = vget_lane_u32(corner, 0);
    *rectTopLeftY = vget_lane_u32(corner, 1);
    *rectWidth = vget_lane_u32(size, 0);
    *rectHeight = vget_lane_u32(size, 1);
}

void nmbFillConvexPolyu8V(uint32_t nPts, const int32_t* polygon, uint32_t nChannel, const uint8_t* color,
                          uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    if (nChannel != 3)
        return nmbFillConvexPolyu8C(nPts, polygon, nChannel, color, dst, dstWidth, dstHeight, dstStride);
    const uint8x16x3_t pixels = {{vdupq_n_u8(color[0]), vdupq_n_u8(color[1]), vdupq_n_u8(color[2])}};
    const Canvas<3> canvas = {dst, dstWidth, dstHeight, dstStride, nChannel, color};
    fillConvex(canvas, polygon, nPts, [&, set = canvas.brush()](uint8_t* pixel, size_t count) {
        const bool enough = coverBlocks<16>(0, count, [&](size_t i) { vst3q_u8(pixel + 3 * i, pixels); });
        for (size_t i = 0; !enough && i < count; ++i)
            set(pixel + 3 * i);
    });
}
