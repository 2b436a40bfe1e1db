// Histogram equalisation: what the portable and the vector variant share.
#pragma once

#include "core/histogram.h"

namespace nmb::statistics {

// Each intensity becomes 255 times the share of pixels that are no brighter. round(scale, counts, table) must
// set all 256 entries of the table: table[i] is scale * counts[i], rounded, and counts[i] the number of
// pixels up to intensity i. map(table, n, to, from) looks up n pixels.
template <class Round, class Map>
void equalize(Plane<const uint8_t> src, uint32_t width, uint32_t height, Plane<uint8_t> dst, Round round,
              Map map)
{
    Histogram histogram;
    histogram.add(src, width, height);
    // Two loops, because compilers only vectorise the first.
    uint32_t counts[256], sum = 0;
    for (int value = 0; value < 256; ++value)
        counts[value] = histogram[value];
#pragma clang loop unroll_count(4)
    for (uint32_t& count : counts)
        count = sum += count;
    uint8_t table[256];
    round(255.0f / static_cast<float>(counts[255]), counts, table);
    eachRow(
        width, height, [&](const uint8_t* from, uint8_t* to, uint32_t n) { map(table, n, to, from); }, src,
        dst);
}

} // namespace nmb::statistics
