// What spreads intensities.
#pragma once

#include "core/histogram.h"

namespace nmb::statistics {

// Spreads the intensities over the whole range: each becomes the share of pixels that are no brighter, as
// round(scale x their number) tells it. map(table, n, to, from) looks up n.
template <class Round, class Map>
void equalize(Plane<const uint8_t> src, uint32_t width, uint32_t height, Plane<uint8_t> dst, Round round,
              Map map)
{
    Histogram histogram;
    histogram.add(src, width, height);
    uint32_t counts[256], sum = 0;
    for (int value = 0; value < 256; ++value)
        counts[value] = sum += histogram[value];
    uint8_t table[256];
    round(255.0f / static_cast<float>(counts[255]), counts, table);
    eachRow(
        width, height, [&](const uint8_t* from, uint8_t* to, uint32_t n) { map(table, n, to, from); }, src,
        dst);
}

} // namespace nmb::statistics
