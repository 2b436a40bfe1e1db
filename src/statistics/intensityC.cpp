/*
 * Portable variants of the intensity functions, which run on plain C++ loops and the helpers
 * shared with the vector code. Statistics and equalisation pass their inner steps to the templates
 * intensityStats and equalize, which walk the rows. The two histogram functions count into a local
 * Histogram and then write the results to the caller's array, so its earlier contents are
 * replaced, not added to.
 */
#include "statistics/functions.h"
#include "statistics/intensity.h"

using namespace nmb::statistics;

void nmbImageIntensityStatsC(const uint8_t* src, uint32_t srcWidth, uint32_t recLeft, uint32_t recTop,
                             uint32_t recWidth, uint32_t recHeight, float* mean, float* variance)
{
    intensityStats({src, srcWidth}, recLeft, recTop, recWidth, recHeight, mean, variance,
                   nmbIntegrateImageLineu8C);
}

void nmbImageIntensityHistogramC(const uint8_t* src, uint32_t srcWidth, uint32_t recLeft, uint32_t recTop,
                                 uint32_t recWidth, uint32_t recHeight, uint32_t* histogram)
{
    Histogram result;
    result.add({src + size_t(recTop) * srcWidth + recLeft, srcWidth}, recWidth, recHeight);
    for (int value = 0; value < 256; ++value)
        histogram[value] = result[value];
}

void nmbImageHistogramEqualizeu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    // The constant 0.5 makes the sum double, and the cast then cuts off the fraction. For 4 pixels
    // the scale is 63.75: a count of 1 gives 64.25 and becomes 64, and the full count gives 255.5
    // and becomes 255, so the table can't overflow.
    const auto round = [](float scale, const uint32_t* counts, uint8_t* table) {
        for (int value = 0; value < 256; ++value)
            table[value] = static_cast<uint8_t>(scale * static_cast<float>(counts[value]) + 0.5);
    };
    const auto map = [](const uint8_t* table, size_t n, uint8_t* to, const uint8_t* from) {
        for (size_t x = 0; x < n; ++x)
            to[x] = table[from[x]];
    };
    equalize({src, srcStride}, srcWidth, srcHeight, {dst, dstStride}, round, map);
}

void nmbImageSpatialHistogramu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                 uint32_t srcStride, uint32_t binCount, uint32_t gridCols, uint32_t gridRows,
                                 float* histogram)
{
    if (!gridCols || !gridRows)
        return;
    const Plane image{src, srcStride};
    // Remainders are dropped: 100 pixels in 3 columns make cells of 33, and the last pixel of each
    // row isn't counted. A grid finer than the image makes cells of size 0, for which the share is
    // infinite.
    const uint32_t width = srcWidth / gridCols, height = srcHeight / gridRows;
    const float share = 1 / static_cast<float>(width * height);
    for (size_t row = 0; row < gridRows; ++row)
        for (size_t column = 0; column < gridCols; ++column) {
            Histogram cell;
            cell.add({image.row(row * height) + column * width, srcStride}, width, height);
            // Counts stop at 2^24, as if they were kept in single precision.
            uint32_t counts[256];
            for (int value = 0; value < 256; ++value)
                counts[value] = std::min(cell[value], 1u << 24);
            // A bin stands for one intensity, not for a range. With 16 bins, pixels of 16 and
            // above appear in none, though they still count in the share. Bins from 256 on have no
            // intensity and are filled below.
            const uint32_t known = std::min(binCount, 256u);
#pragma clang loop unroll_count(4)
            for (uint32_t value = 0; value < known; ++value)
                histogram[value] = static_cast<float>(counts[value]) * share;
            std::fill(histogram + known, histogram + binCount, 0 * share); // NaN for cells without pixels
            histogram += binCount;
        }
}
