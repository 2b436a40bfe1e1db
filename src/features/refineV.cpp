/*
 * Adds up a corner's window four columns at a time for refineCorners(), which calls sum() once in
 * each iteration. Columns that don't fill a vector go through GradientSums::add(), and both parts
 * are joined at the end. The additions run in another order than in refineC.cpp, so the last bits
 * of the results can differ. Apart from this, gxFilterV() and gyFilterV() have subtract() form the
 * difference of two shifted views of one image.
 */
#include "core/rows.h"
#include "features/refine.h"
#include "lanes/pointwise.h"

using namespace nmb::features;

namespace {

GradientSums sum(const CornerWindow& window)
{
    GradientSums rest = {}; // the sums of the last columns, which don't fill a vector
    float32x4_t xx = vdupq_n_f32(0), xy = xx, yy = xx, x = xx, y = xx;
    const size_t width = window.width(), stride = width + 2;
    constexpr float steps[] = {0, 1, 2, 3};
    // The distances of the first four columns from the centre: -3, -2, -1, 0 for a halfWidth of 3.
    const float32x4_t firstDx = vld1q_f32(steps) - static_cast<float>(window.halfWidth);
    for (int32_t row = -window.halfHeight; row <= window.halfHeight; ++row) {
        const float *const pixels = window.pixelRow(row), *const weights = window.weightRow(row);
        const float32x4_t dy = vdupq_n_f32(static_cast<float>(row));
        float32x4_t dx = firstDx;
        size_t i = 0;
        // The width is odd, so one or three columns are left after this loop: with a width of 7 it
        // runs once and leaves three.
        for (; i + 4 <= width; i += 4) {
            const float32x4_t weight = vld1q_f32(weights + i);
            // The loads reach from pixels[-1] to pixels[width] at the furthest, which is why the
            // window needs its border.
            const float32x4_t gx = vld1q_f32(pixels + i + 1) - vld1q_f32(pixels + i - 1),
                              gy = vld1q_f32(pixels + i + stride) - vld1q_f32(pixels + i - stride);
            const float32x4_t weighted = weight * gx;
            const float32x4_t productXX = weighted * gx, productXY = weighted * gy,
                              productYY = weight * gy * gy;
            xx += productXX;
            xy += productXY;
            yy += productYY;
            x = x + dx * productXX + dy * productXY;
            y = y + dx * productXY + dy * productYY;
            dx += 4.f;
        }
        // Continues where the vectors stopped: with halfWidth 3, i is 4 and restDx starts at 1.
        for (float restDx = static_cast<float>(int32_t(i) - window.halfWidth); i < width; ++i, ++restDx)
            rest.add(pixels + i, ptrdiff_t(stride), weights[i], restDx, static_cast<float>(row));
    }
    return {rest.xx + total(xx), rest.xy + total(xy), rest.yy + total(yy), rest.x + total(x),
            rest.y + total(y)};
}

void subtract(const float* higher, const float* lower, uint32_t srcStride, float* dst, uint32_t dstStride,
              uint32_t width, uint32_t height)
{
    const Plane to(dst, dstStride);
    const Plane a(higher, srcStride), b(lower, srcStride);
    // The sum y + 2 can't wrap around for heights below 2, as height - 2 would. The width must be
    // at least 2.
    for (uint32_t y = 0; y + 2 < height; ++y)
        inVectors<4>([](auto one, auto other) { return one - other; })(width - 2, to.row(y), a.row(y),
                                                                       b.row(y));
}

} // namespace

void gxFilterV(const float* src, uint32_t srcStride, float* dst, uint32_t dstStride, uint32_t width,
               uint32_t height)
{
    // The first result belongs to column 1 of row 1: it is column 2 minus column 0.
    const float* const second = Plane(src, srcStride).row(1);
    subtract(second + 2, second, srcStride, dst, dstStride, width, height);
}

void gyFilterV(const float* src, uint32_t srcStride, float* dst, uint32_t dstStride, uint32_t width,
               uint32_t height)
{
    // The first result is row 2 minus row 0, both in column 1.
    subtract(Plane(src, srcStride).row(2) + 1, src + 1, srcStride, dst, dstStride, width, height);
}

nmbResult nmbCornerRefineSubPixu8V(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, uint32_t halfWindowWidth, uint32_t halfWindowHeight,
                                   uint32_t maxIterations, float minShift, const uint32_t* xyInitial,
                                   uint32_t nCorners, float* xyOut)
{
    return refineCorners(src, srcWidth, srcHeight, srcStride, halfWindowWidth, halfWindowHeight,
                         maxIterations, minShift, xyInitial, nCorners, xyOut, sum);
}
