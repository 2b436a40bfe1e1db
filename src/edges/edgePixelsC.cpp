#include "core/scratch.h"
#include "edges/functions.h"

#include <algorithm>

using namespace nmb::edges;

void nmbImageDetectEdgePixelsu8C(const int16_t* gxgy, const uint32_t* mag, uint32_t gradStride, uint32_t roiX,
                                 uint32_t roiY, uint32_t roiWidth, uint32_t roiHeight, uint32_t gridSpacing,
                                 float magThreshold, uint32_t maxEdgePixels, uint32_t* nEdgePixels,
                                 uint32_t* coordEdgePixels)
{
    uint32_t& found = *nEdgePixels;
    found = 0;
    const uint32_t capacity = std::min(maxEdgePixels, 256u);
    if (!roiWidth || !roiHeight || !gridSpacing || !capacity)
        return;
    const uint32_t left = std::max(roiX, 2u), top = std::max(roiY, 2u);

    // If the gradient of the region's pixel (x, y) reaches the threshold and is longer than those of both
    // neighbours across the edge, adds the pixel to the list and returns true.
    const auto take = [&](uint64_t x, uint64_t y) {
        const size_t pixel = (top + y) * gradStride + left + x;
        const uint32_t strength = mag[pixel];
        if (!(float(strength) >= magThreshold))
            return false;
        const bool isUpright = std::abs(int32_t(gxgy[2 * pixel])) > std::abs(int32_t(gxgy[2 * pixel + 1]));
        const size_t next = isUpright ? 1 : gradStride;
        if (strength <= mag[pixel + next] || strength <= mag[pixel - next])
            return false;
        coordEdgePixels[2 * found] = static_cast<uint32_t>(left + x);
        coordEdgePixels[2 * found + 1] = static_cast<uint32_t>(top + y);
        ++found;
        return true;
    };

    // "taken" has a byte for each crossing of a row and a column of the grid. It is 1 if that pixel was
    // listed while its row was searched, so that the search of its column doesn't list it again.
    const uint64_t columns = (uint64_t(roiWidth) - 1) / gridSpacing + 1,
                   rows = (uint64_t(roiHeight) - 1) / gridSpacing + 1;
    const Size crossings = Size(columns) * rows;
    const Scratch<uint8_t> taken(crossings);
    if (!taken)
        return;
    std::fill_n(static_cast<uint8_t*>(taken), crossings.value(), uint8_t(0));

    const uint64_t gap = uint64_t(gridSpacing) + 1;
    for (uint64_t row = 0; row < rows; ++row)
        for (uint64_t x = 0; x < roiWidth;) {
            if (!take(x, row * gridSpacing)) {
                ++x;
                continue;
            }
            if (found == capacity)
                return;
            if (x % gridSpacing == 0)
                taken[row * columns + x / gridSpacing] = 1;
            x += gap;
        }
    for (uint64_t column = 0; column < columns; ++column)
        for (uint64_t y = 0; y < roiHeight;) {
            const bool isTaken = y % gridSpacing == 0 && taken[y / gridSpacing * columns + column];
            if (isTaken || !take(column * gridSpacing, y)) {
                ++y;
                continue;
            }
            if (found == capacity)
                return;
            y += gap;
        }
}
