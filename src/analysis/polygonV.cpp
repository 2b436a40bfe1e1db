/*
 * Finds the bounding rectangle of points and fills convex polygons, using 16-byte vectors. Both
 * work through coverBlocks<16>() and have another way for ranges it reports as not enough: the
 * rectangle is found afresh by the portable function, while the fill sets its pixels one by one.
 */
#include "analysis/functions.h"
#include "analysis/polygon.h"
#include "lanes/blocks.h"
#include "lanes/lanes.h"

using namespace nmb;

void nmbBoundingRectangleV(const uint32_t* xy, uint32_t numPoints, uint32_t* rectTopLeftX,
                           uint32_t* rectTopLeftY, uint32_t* rectWidth, uint32_t* rectHeight)
{
    // x and y stay side by side in the lanes.
    uint32x4_t low = vdupq_n_u32(UINT32_MAX), high = vdupq_n_u32(0), low2 = low, high2 = high;
    // Repeated values don't change a minimum or maximum, so blocks may overlap, but each has to
    // start at an even i for x to stay in the even lanes.
    const bool enough = coverBlocks<16>(0, 2 * size_t(numPoints), [&](size_t i) {
        const uint32x4_t a = vld1q_u32(xy + i), b = vld1q_u32(xy + i + 4), c = vld1q_u32(xy + i + 8),
                         d = vld1q_u32(xy + i + 12);
        low = vminq_u32(low, vminq_u32(a, b));
        high = vmaxq_u32(high, vmaxq_u32(a, b));
        low2 = vminq_u32(low2, vminq_u32(c, d));
        high2 = vmaxq_u32(high2, vmaxq_u32(c, d));
    });
    if (!enough)
        return nmbBoundingRectangleC(xy, numPoints, rectTopLeftX, rectTopLeftY, rectWidth, rectHeight);
    low = vminq_u32(low, low2);
    high = vmaxq_u32(high, high2);
    const uint32x2_t corner = vmin_u32(vget_low_u32(low), vget_high_u32(low));
    // The far edge isn't counted in: x from 2 to 10 gives a width of 8.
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
    uint8_t pixels[48]; // 16 of them fill whole vectors
    for (int i = 0; i < 48; i += 3)
        memcpy(pixels + i, color, 3);
    // 48 bytes are the shortest run that is whole in both 3-byte pixels and 16-byte vectors. The
    // three vectors start at different channels: b begins with the second, as 16 = 5 * 3 + 1.
    const uint8x16_t a = vld1q_u8(pixels), b = vld1q_u8(pixels + 16), c = vld1q_u8(pixels + 32);
    const Canvas<3> canvas = {dst, dstWidth, dstHeight, dstStride, nChannel, pixels};
    fillConvex(canvas, polygon, nPts, [&](uint8_t* pixel, size_t count) {
        const bool enough = coverBlocks<16>(0, count, [=](size_t i) {
            vst1q_u8(pixel + 3 * i, a);
            vst1q_u8(pixel + 3 * i + 16, b);
            vst1q_u8(pixel + 3 * i + 32, c);
        });
        for (size_t i = 0; !enough && i < count; ++i)
            canvas.set(pixel + 3 * i);
    });
}
