// Walks the bands of a wavelet transform to weight its high frequencies by the edges in the low ones.
#pragma once

#include "core/rows.h"
#include "transforms/functions.h"

#include <algorithm>

namespace nmb::transforms {

// Returns the index of the element before element i of n. Before the first element, the second one is read
// again.
inline uint32_t before(uint32_t i, uint32_t n)
{
    return i ? i - 1 : std::min(1u, n - 1);
}
// Returns the index of the element after element i of n. The last one is followed by itself.
inline uint32_t after(uint32_t i, uint32_t n)
{
    return std::min(i + 1, n - 1);
}

// A row of a wavelet transform's low frequencies with the rows above and below it, and the rows of its three
// bands of high frequencies at the same places
struct WeightedRow {
    const int16_t *above, *low, *below;
    int16_t *across, *down, *diagonal;
    uint32_t width;    // the number of high frequencies in each row
    uint32_t lowWidth; // that of low ones: one more in images of odd width
};

template <class Row>
void eachWeightedRow(int16_t* map, uint32_t width, uint32_t height, uint32_t stride, Row row)
{
    defaultStride(stride, width * 2);
    const Plane bands(map, stride);
    const uint32_t lowWidth = width - width / 2, lowHeight = height - height / 2;
    for (uint32_t y = 0; y < height / 2; ++y) {
        int16_t *const upper = bands.row(y), *const lower = bands.row(lowHeight + y);
        row(WeightedRow{.above = bands.row(before(y, lowHeight)),
                        .low = upper,
                        .below = bands.row(after(y, lowHeight)),
                        .across = upper + lowWidth,
                        .down = lower,
                        .diagonal = lower + lowWidth,
                        .width = width / 2,
                        .lowWidth = lowWidth});
    }
}

} // namespace nmb::transforms
