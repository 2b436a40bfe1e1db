// Sub-pixel refinement of corners. Every gradient near a corner is perpendicular to the line from the corner
// to its pixel: the refined position is the one that fulfils this best, by least squares.
#pragma once

#include "core/scratch.h"
#include "features/functions.h"
#include "resampling/offers.h"

#include <cmath>
#include <cstring>

NIMBRO_BEGIN

/* Write the difference between the right and the left neighbour (gx), or the lower and the upper one (gy), of
 * all pixels but the outermost ones: dst has width - 2 columns and height - 2 rows. Strides are in bytes. */
NIMBRO_API void gxFilterV(const float* src, uint32_t srcStride, float* dst, uint32_t dstStride,
                          uint32_t width, uint32_t height);
NIMBRO_API void gyFilterV(const float* src, uint32_t srcStride, float* dst, uint32_t dstStride,
                          uint32_t width, uint32_t height);

NIMBRO_END

namespace nmb::features {

// The normal equations for the corner's offset from the window's centre: (xx xy, xy yy) * offset = (x, y).
// Each pixel adds weight * (gx gx, gx gy; gx gy, gy gy) to the matrix, where (gx, gy) is its gradient, and
// the product of this with its position (dx, dy) to (x, y).
struct GradientSums {
    float xx, xy, yy, x, y;

    // Adds the pixel at (dx, dy) from the centre. "row" is the distance of rows in elements.
    void add(const float* pixel, ptrdiff_t row, float weight, float dx, float dy)
    {
        const float right = pixel[1] - pixel[-1], down = pixel[row] - pixel[-row];
        const float productXX = weight * right * right, productXY = weight * right * down,
                    productYY = weight * down * down;
        xx += productXX;
        xy += productXY;
        yy += productYY;
        x += dx * productXX + dy * productXY;
        y += dx * productXY + dy * productYY;
    }
};

// The pixels around a corner and their weights. Rows are counted from the centre, from -halfHeight to
// halfHeight.
struct CornerWindow {
    int32_t halfWidth, halfHeight;
    const float* pixels; // with one more pixel on each side, for the gradients
    const float* weights;

    uint32_t width() const { return uint32_t(2 * halfWidth + 1); }
    const float* pixelRow(int32_t y) const { return pixels + size_t(y + halfHeight + 1) * (width() + 2) + 1; }
    const float* weightRow(int32_t y) const { return weights + size_t(y + halfHeight) * width(); }
};

// exp(-(distance / half)^2)
inline float weightAt(int32_t distance, uint32_t half)
{
    return expf(1 / static_cast<float>(half * half) * -static_cast<float>(distance * distance));
}

// Implements nmbCornerRefineSubPixu8. The variants differ in sum(window), which returns the GradientSums of a
// CornerWindow.
template <class Sum>
nmbResult refineCorners(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                        uint32_t halfWindowWidth, uint32_t halfWindowHeight, uint32_t maxIterations,
                        float minShift, const uint32_t* xyInitial, uint32_t nCorners, float* xyOut, Sum sum)
{
    const Size width = Size(halfWindowWidth) * 2 + 1, height = Size(halfWindowHeight) * 2 + 1;
    const Scratch<float> memory((width + 2) * (height + 2) + width * height);
    if (!memory)
        return NIMBRO_RESULT_NO_MEMORY;
    const int32_t w = int32_t(width.value()), h = int32_t(height.value());
    float *const pixels = memory, *const weights = pixels + size_t(w + 2) * (h + 2);
    const CornerWindow window = {int32_t(halfWindowWidth), int32_t(halfWindowHeight), pixels, weights};
    for (int32_t y = 0; y < h; ++y) {
        float* const row = weights + size_t(y) * w;
        const float rowWeight = weightAt(y - window.halfHeight, halfWindowHeight);
        for (int32_t x = 0; x < w; ++x)
            row[x] = rowWeight * weightAt(x - window.halfWidth, halfWindowWidth);
    }

    for (size_t i = 0; i < nCorners; ++i) {
        uint32_t initial[2]; // copied, because xyOut may be the same memory
        memcpy(initial, xyInitial + 2 * i, sizeof initial);
        const float firstX = static_cast<float>(initial[0]), firstY = static_cast<float>(initial[1]);
        float x = firstX, y = firstY;
        for (uint32_t iteration = 1;; ++iteration) {
            getRectSubPix(src, int32_t(srcWidth), int32_t(srcHeight), int32_t(srcStride), pixels, w + 2,
                          h + 2, x, y);
            const GradientSums sums = sum(window);
            const float determinant = sums.xx * sums.yy - sums.xy * sums.xy;
            if (std::fabs(determinant) >= 1) { // else the window is flat or has only a straight edge
                const float scale = 1 / determinant;
                x = x + sums.x * (sums.yy * scale) - sums.y * (sums.xy * scale);
                y = y - sums.x * (sums.xy * scale) + sums.y * (sums.xx * scale);
            }
            const float shiftX = x - firstX, shiftY = y - firstY;
            if (iteration >= maxIterations || !(shiftX * shiftX + shiftY * shiftY > minShift * minShift))
                break;
        }
        const bool inside = std::fabs(x - firstX) <= double(halfWindowWidth) &&
                            std::fabs(y - firstY) <= double(halfWindowHeight);
        xyOut[2 * i] = inside ? x : firstX;
        xyOut[2 * i + 1] = inside ? y : firstY;
    }
    return NIMBRO_RESULT_OK;
}

} // namespace nmb::features
