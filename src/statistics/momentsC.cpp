/*
 * Calculates raw and central moments of whole images from tiles of up to 32 x 32 pixels.
 * imageMoments calls a kernel for each tile, shifts the tile's moments to image coordinates and
 * adds them up twice, in single and in double precision. momentsOf then turns both sums into the
 * result. The functions at the end are the portable kernels, which the exported pointers can refer
 * to.
 */
#include "statistics/functions.h"
#include "statistics/moments.h"

#include <cmath>

using namespace nmb::statistics;

namespace {

// The raw moments of an image, added up tile by tile.
template <class Real>
struct ImageMoments {
    Real m00 = 0, m10 = 0, m01 = 0, m20 = 0, m11 = 0, m02 = 0, m30 = 0, m21 = 0, m12 = 0, m03 = 0;

    // Adds the moments of the tile whose upper left pixel is the image's pixel (x, y). They are given for
    // coordinates that count from this pixel.
    void add(const float (&tile)[10], Real x, Real y)
    {
        // The names must follow the order in which the kernels write their ten numbers.
        const auto [t00, t10, t01, t20, t11, t02, t30, t21, t12, t03] = tile;
        const Real xx = x * x, xy = x * y, yy = y * y;
        m00 += t00;
        // These lines expand the powers of (x + u), where u counts from the tile's edge. A pixel
        // of 2 at u = 3 in the tile at x = 32 has t00 = 2, t10 = 6 and t20 = 18. This adds 64 + 6
        // = 70 to m10, which is 2 * 35, and 2048 + 18 + 384 = 2450 to m20, which is 2 * 35^2.
        // Grouping the terms differently would change how floats round.
        m10 += x * t00 + t10;
        m01 += y * t00 + t01;
        m20 += x * (x * t00) + t20 + 2 * x * t10;
        m11 += t11 + x * t01 + y * t10 + xy * t00;
        m02 += y * (y * t00) + (t02 + 2 * y * t01);
        m30 += t30 + 3 * x * t20 + xx * (x * t00 + 3 * t10);
        m21 += xx * (y * t00) + (t21 + 2 * x * t11 + xx * t01 + y * t20 + 2 * xy * t10);
        m12 += yy * (x * t00) + (t12 + 2 * y * t11 + yy * t10 + x * t02 + 2 * xy * t01);
        m03 += t03 + 3 * y * t02 + yy * (y * t00 + 3 * t01);
    }
};

// Takes the raw moments from "m" and calculates the central ones from "exact". Central moments are small
// differences of large raw moments: for an object far from the image's corner, single precision would lose
// them.
nmbMoments momentsOf(const ImageMoments<float>& m, const ImageMoments<double>& exact)
{
    const auto [m00, m10, m01, m20, m11, m02, m30, m21, m12, m03] = exact;
    // Signed pixels can have a negative sum, hence the absolute value. Below 1 the centre is taken
    // as (0, 0), so the central moments equal the raw ones and invSqrtM00 is 0. An empty image
    // ends up here with zeros throughout.
    const bool hasCentre = std::abs(m.m00) >= 1;
    // With the centre x = m10 / m00, the sum of p * (u - x)^2 shrinks to m20 - x * m10. Pixels of
    // 1 at 100 and 102 give 20404 - 101 * 202 = 2.
    const double x = hasCentre ? m10 / m00 : 0, y = hasCentre ? m01 / m00 : 0;
    const auto real = [](double value) { return static_cast<float>(value); };
    return {.m00 = m.m00,
            .m10 = m.m10,
            .m01 = m.m01,
            .m20 = m.m20,
            .m11 = m.m11,
            .m02 = m.m02,
            .m30 = m.m30,
            .m21 = m.m21,
            .m12 = m.m12,
            .m03 = m.m03,
            .mu20 = real(m20 - x * m10),
            .mu11 = real(m11 - x * m01),
            .mu02 = real(m02 - y * m01),
            .mu30 = real(m30 - x * (3 * m20 - 2 * x * m10)),
            .mu21 = real(m21 - 2 * x * m11 - y * m20 + 2 * x * x * m01),
            .mu12 = real(m12 - 2 * y * m11 - x * m02 + 2 * y * y * m10),
            .mu03 = real(m03 - y * (3 * m02 - 2 * y * m01)),
            .invSqrtM00 = hasCentre ? real(std::sqrt(double(std::abs(1 / m.m00)))) : 0};
}

template <class T, class Kernel>
void imageMoments(Kernel* const& cell, const T* src, uint32_t width, uint32_t height, uint32_t stride,
                  nmbMoments* moments, int32_t isBinary)
{
    ImageMoments<float> sums;
    ImageMoments<double> exact;
    const Plane image{src, stride};
    for (uint32_t y = 0; y < height; y += tileSize)
        for (uint32_t x = 0; x < width; x += tileSize) {
            float tile[10];
            // The pointer is taken by reference and read again for each tile. Tiles at the right
            // and lower edges are smaller: a width of 70 gives 32, 32 and 6.
            current(cell)(image.row(y) + x, std::min(width - x, tileSize), std::min(height - y, tileSize),
                          stride, tile);
            // Makes pixels of 255 count as 1. Scaling ten moments is enough, because they are
            // linear in the pixels. Other values are scaled too, not set to 1.
            if (isBinary)
                for (float& moment : tile)
                    moment *= 1.0f / 255;
            sums.add(tile, static_cast<float>(x), static_cast<float>(y));
            exact.add(tile, x, y);
        }
    *moments = momentsOf(sums, exact);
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

// No sum wraps for a full tile: the largest is 32 * 255 * 31^3 = 243094560, below 2^31.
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
