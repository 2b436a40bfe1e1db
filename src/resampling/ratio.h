// Nearest scaling by 1/2, 1/4 and 2 in vectors. The result takes the same few columns from each
// group of source columns, so no tables are needed.
#pragma once

#include "core/rows.h"

#include <cstdint>

namespace nmb::resampling {

// Scales both axes by 1/2, 1/4 or 2, as scaleNearest() (scale.h) does. Returns false, with nothing
// written, for other ratios and for rows that are too short or too long.
bool scaleCentresByRatio(Plane<const uint8_t> src, uint32_t srcWidth, uint32_t srcHeight, Plane<uint8_t> dst,
                         uint32_t dstWidth, uint32_t dstHeight);

// Scales by dst / src, as nmbScaleDownNNu8 does: pixel i of the result is copied from source column (or row)
// i * src / dst, rounded down. Where the quotient is an integer, rounding errors of the step can make it one
// less: then for all such i except 0. Columns and rows that are copied from one place further left or up for
// that reason are called early.
struct StepRatio {
    uint32_t src, dst;

    // Scales both axes by this ratio.
    void (*scale)(Plane<const uint8_t> src, Plane<uint8_t> dst, uint32_t width, uint32_t height,
                  bool hasEarlyColumns, bool hasEarlyRows);

    // Whether an axis has this ratio. Sizes must fit 16 bits.
    bool is(uint32_t srcSize, uint32_t dstSize) const { return srcSize * dst == dstSize * src; }

    // Returns null for a ratio that isn't served, and for rows that are too short.
    static const StepRatio* find(uint32_t srcWidth, uint32_t dstWidth);
};

} // namespace nmb::resampling
