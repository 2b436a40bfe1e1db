/*
 * Refines corners with scalar code. In each iteration, refineCorners() fetches the pixels around
 * the present position and calls sum(), which adds up the window pixel by pixel; the next position
 * is solved from these sums.
 */
#include "features/refine.h"

using namespace nmb::features;

namespace {

GradientSums sum(const CornerWindow& window)
{
    GradientSums sums = {};
    // Rows of pixels have a border on both sides that rows of weights lack: with halfWidth 2, they
    // are 7 and 5 elements apart.
    const ptrdiff_t row = window.width() + 2;
    for (int32_t y = -window.halfHeight; y <= window.halfHeight; ++y) {
        const float *pixel = window.pixelRow(y), *weight = window.weightRow(y);
        for (int32_t x = -window.halfWidth; x <= window.halfWidth; ++x)
            sums.add(pixel++, row, *weight++, static_cast<float>(x), static_cast<float>(y));
    }
    return sums;
}

} // namespace

nmbResult nmbCornerRefineSubPixu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, uint32_t halfWindowWidth, uint32_t halfWindowHeight,
                                   uint32_t maxIterations, float minShift, const uint32_t* xyInitial,
                                   uint32_t nCorners, float* xyOut)
{
    return refineCorners(src, srcWidth, srcHeight, srcStride, halfWindowWidth, halfWindowHeight,
                         maxIterations, minShift, xyInitial, nCorners, xyOut, sum);
}
