#include "analysis/functions.h"
#include "analysis/moments.h"

#include <cmath>

using namespace nmb;

namespace {

// Moves a tile's moments to (tileX, tileY) and adds them.
void addTile(nmbMoments& sum, const float (&m)[10], uint32_t tileX, uint32_t tileY)
{
    const float m00 = m[0], m10 = m[1], m01 = m[2], m20 = m[3], m11 = m[4], m02 = m[5], m30 = m[6],
                m21 = m[7], m12 = m[8], m03 = m[9];
    const float x = static_cast<float>(tileX), y = static_cast<float>(tileY);
    const float twoX = static_cast<float>(2 * tileX), threeX = static_cast<float>(3 * tileX);
    const float twoY = static_cast<float>(2 * tileY), threeY = static_cast<float>(3 * tileY);
    const float xx = x * x, yy = y * y, twoXY = y * x + y * x;
    sum.m00 += m00;
    sum.m10 += x * m00 + m10;
    sum.m01 += y * m00 + m01;
    sum.m20 += x * (x * m00) + m20 + twoX * m10;
    sum.m11 += m11 + x * m01 + y * m10 + y * x * m00;
    sum.m02 += y * (y * m00) + (m02 + twoY * m01);
    sum.m30 += m30 + threeX * m20 + xx * (x * m00 + 3 * m10);
    sum.m21 += xx * (y * m00) + (m21 + twoX * m11 + xx * m01 + y * m20 + twoXY * m10);
    sum.m12 += yy * (x * m00) + (m12 + twoY * m11 + yy * m10 + x * m02 + twoXY * m01);
    sum.m03 += m03 + threeY * m02 + yy * (y * m00 + 3 * m01);
}

void centre(nmbMoments& m)
{
    float x = 0, y = 0;
    if (std::abs(m.m00) >= 1) {
        x = m.m10 / m.m00;
        y = m.m01 / m.m00;
        m.invSqrtM00 = static_cast<float>(std::sqrt(std::abs(double(1 / m.m00))));
    }
    const float twoXX = x * (x + x), twoYY = y * (y + y);
    m.mu20 = m.m20 - x * m.m10;
    m.mu11 = m.m11 - x * m.m01;
    m.mu02 = m.m02 - y * m.m01;
    m.mu30 = m.m30 + twoXX * m.m10 - x * 3 * m.m20;
    m.mu21 = m.m21 - (x + x) * m.m11 - y * m.m20 + twoXX * m.m01;
    m.mu12 = m.m12 - (y + y) * m.m11 - x * m.m02 + twoYY * m.m10;
    m.mu03 = m.m03 + twoYY * m.m01 - y * 3 * m.m02;
}

template <class T, class Kernel>
void imageMoments(Kernel* const& cell, const T* src, uint32_t width, uint32_t height, uint32_t stride,
                  nmbMoments* moments, int32_t isBinary)
{
    *moments = {};
    const Plane image{src, stride};
    for (uint32_t y = 0; y < height; y += tileSize)
        for (uint32_t x = 0; x < width; x += tileSize) {
            float tile[10];
            current(cell)(image.row(y) + x, std::min(width - x, tileSize), std::min(height - y, tileSize),
                          stride, tile);
            if (isBinary)
                for (float& moment : tile)
                    moment *= 1.0f / 255;
            addTile(*moments, tile, x, y);
        }
    centre(*moments);
}

} // namespace

void nmbImageMomentsu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                        nmbMoments* moments, int32_t isBinary)
{
    imageMoments(nmbMomentsInTileu8_, src, srcWidth, srcHeight, srcStride, moments, isBinary);
}

void nmbImageMomentss32C(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                         nmbMoments* moments, int32_t isBinary)
{
    imageMoments(nmbMomentsInTiles32_, src, srcWidth, srcHeight, srcStride, moments, isBinary);
}

void nmbImageMomentsf32C(const float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                         nmbMoments* moments, int32_t isBinary)
{
    imageMoments(nmbMomentsInTilef32_, src, srcWidth, srcHeight, srcStride, moments, isBinary);
}

int32_t nmbMomentsInTileu8C(const uint8_t* tile, uint32_t width, uint32_t height, uint32_t stride,
                            float* moments)
{
    return momentsInTile(tile, width, height, stride, moments);
}

int32_t nmbMomentsInTiles32C(const int32_t* tile, uint32_t width, uint32_t height, uint32_t stride,
                             float* moments)
{
    return momentsInTile(tile, width, height, stride, moments);
}

int32_t nmbMomentsInTilef32C(const float* tile, uint32_t width, uint32_t height, uint32_t stride,
                             float* moments)
{
    return momentsInTile(tile, width, height, stride, moments);
}
