#include "analysis/functions.h"
#include "analysis/moments.h"

#include <cmath>

using namespace nmb;

namespace {

// In single precision nothing would be left of the shape of something far from the corner: its moments around
// its centre are small differences of these.
struct Sums {
    double m00 = 0, m10 = 0, m01 = 0, m20 = 0, m11 = 0, m02 = 0, m30 = 0, m21 = 0, m12 = 0, m03 = 0;

    // Those of a tile at (x, y), which count from its own corner
    void add(const float (&tile)[10], double x, double y)
    {
        const auto [t00, t10, t01, t20, t11, t02, t30, t21, t12, t03] = tile;
        m00 += t00;
        m10 += t10 + x * t00;
        m01 += t01 + y * t00;
        m20 += t20 + x * (2 * t10 + x * t00);
        m11 += t11 + x * t01 + y * (t10 + x * t00);
        m02 += t02 + y * (2 * t01 + y * t00);
        m30 += t30 + x * (3 * t20 + x * (3 * t10 + x * t00));
        m21 += t21 + x * (2 * t11 + x * t01) + y * (t20 + x * (2 * t10 + x * t00));
        m12 += t12 + y * (2 * t11 + y * t10) + x * (t02 + y * (2 * t01 + y * t00));
        m03 += t03 + y * (3 * t02 + y * (3 * t01 + y * t00));
    }

    nmbMoments moments() const
    {
        const bool hasCentre = std::abs(m00) >= 1;
        const double x = hasCentre ? m10 / m00 : 0, y = hasCentre ? m01 / m00 : 0;
        const auto real = [](double value) { return static_cast<float>(value); };
        return {.m00 = real(m00),
                .m10 = real(m10),
                .m01 = real(m01),
                .m20 = real(m20),
                .m11 = real(m11),
                .m02 = real(m02),
                .m30 = real(m30),
                .m21 = real(m21),
                .m12 = real(m12),
                .m03 = real(m03),
                .mu20 = real(m20 - x * m10),
                .mu11 = real(m11 - x * m01),
                .mu02 = real(m02 - y * m01),
                .mu30 = real(m30 - x * (3 * m20 - 2 * x * m10)),
                .mu21 = real(m21 - 2 * x * m11 - y * m20 + 2 * x * x * m01),
                .mu12 = real(m12 - 2 * y * m11 - x * m02 + 2 * y * y * m10),
                .mu03 = real(m03 - y * (3 * m02 - 2 * y * m01)),
                .invSqrtM00 = hasCentre ? real(1 / std::sqrt(std::abs(m00))) : 0};
    }
};

template <class T, class Kernel>
void imageMoments(Kernel* const& cell, const T* src, uint32_t width, uint32_t height, uint32_t stride,
                  nmbMoments* moments, int32_t isBinary)
{
    Sums sums;
    const Plane image{src, stride};
    for (uint32_t y = 0; y < height; y += tileSize)
        for (uint32_t x = 0; x < width; x += tileSize) {
            float tile[10];
            current(cell)(image.row(y) + x, std::min(width - x, tileSize), std::min(height - y, tileSize),
                          stride, tile);
            if (isBinary)
                for (float& moment : tile)
                    moment *= 1.0f / 255;
            sums.add(tile, x, y);
        }
    *moments = sums.moments();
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
