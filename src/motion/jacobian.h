// The sums for a Gauss-Newton step that aligns two images by two shifts and a rotation: what the portable and
// the vector variant share
#pragma once

#include "motion/functions.h"

#include <algorithm>

namespace nmb::motion {

// A row of the warped image, and the other rows that its pixels need for their gradients and errors
struct AlignedRow {
    const uint8_t *above, *warped, *below, *target;
    const int16_t *targetDX, *targetDY;
    int32_t fromCentreX, fromCentreY; // position of column 0 relative to the image's centre
};

// Sums of products: x and y are a pixel's gradients, t its derivative by the angle of rotation, and e its
// error. t grows with the distance from the centre, so its sums need more than 32 bits.
struct AlignmentSums {
    int64_t xx = 0, xy = 0, xt = 0, yy = 0, yt = 0, tt = 0, xe = 0, ye = 0, te = 0, error = 0;

    void add(const AlignedRow& row, size_t i)
    {
        const int32_t e = row.warped[i] - row.target[i];
        const int32_t x = static_cast<int16_t>(row.warped[i + 1] - row.warped[i - 1] + row.targetDX[i]),
                      y = static_cast<int16_t>(row.below[i] - row.above[i] + row.targetDY[i]);
        const auto t = static_cast<int32_t>(uint32_t(y) * (uint32_t(row.fromCentreX) + uint32_t(i)) -
                                            uint32_t(x) * uint32_t(row.fromCentreY));
        xx += x * int64_t(x);
        xy += x * int64_t(y);
        xt += x * int64_t(t);
        yy += y * int64_t(y);
        yt += y * int64_t(t);
        tt += t * int64_t(t);
        xe += x * e;
        ye += y * e;
        te += t * int64_t(e);
        error += std::abs(e);
    }
};

// Calls addRow(row, begin, end, sums) for each row, where begin <= x < end are the columns whose pixels and
// their four neighbours are all valid: "border" has the first valid column of each row of "warped", and the
// one after the last. Then writes the sums.
template <class AddRow>
void sumAlignment(AddRow addRow, const uint8_t* warped, const uint16_t* border, const uint8_t* target,
                  const int16_t* targetDX, const int16_t* targetDY, uint32_t width, uint32_t height,
                  uint32_t stride, float* sumJTJ, float* sumJTE, float* sumError, uint32_t* numPixels)
{
    if (width % 2 || height % 2)
        return;
    AlignmentSums sums;
    uint32_t pixels = 0;
    for (uint32_t y = 1; y + 1 < height; ++y) {
        const uint16_t* const at = border + 2 * size_t(y);
        // An end of 0 sets no limit, as at[1] - 1 wraps.
        const uint32_t begin = std::max({uint32_t(at[-2]), at[0] + 1u, uint32_t(at[2])}),
                       end = std::min({uint32_t(at[-1]), at[1] - 1u, uint32_t(at[3]), width});
        if (begin >= end)
            continue;
        const size_t row = size_t(y) * stride;
        addRow(AlignedRow{.above = warped + row - stride,
                          .warped = warped + row,
                          .below = warped + row + stride,
                          .target = target + row,
                          .targetDX = targetDX + row,
                          .targetDY = targetDY + row,
                          .fromCentreX = -static_cast<int32_t>(width / 2),
                          .fromCentreY = static_cast<int32_t>(y - height / 2)},
               begin, end, sums);
        pixels += end - begin;
    }

    constexpr float level = 1 / 255.0f, square = 1 / 65025.0f;
    const float products[9] = {float(sums.xx) * square,
                               float(sums.xy) * square,
                               float(sums.xt) * square,
                               0,
                               float(sums.yy) * square,
                               float(sums.yt) * square,
                               0,
                               0,
                               float(sums.tt) * square};
    std::copy_n(products, 9, sumJTJ);
    sumJTE[0] = float(sums.xe) * square;
    sumJTE[1] = float(sums.ye) * square;
    sumJTE[2] = float(sums.te) * square;
    *sumError = float(sums.error) * level;
    *numPixels = pixels;
}

} // namespace nmb::motion
