// Interpolates the colour differences along a seam into the region that it encloses, by mean-value
// coordinates.
#pragma once

#include "engine/editing/region.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace TARU {

class Membrane {
public:
    // The last point of the seam is connected to the first.
    explicit Membrane(const std::vector<Point>& seam);

    // Sets the differences of each channel, one for each point of the seam.
    void setColours(const std::vector<int16_t> (&colours)[3]);
    // Chooses the row for the calls of shift that follow.
    void setRow(int32_t y);
    // Writes "from" plus the interpolated difference to "to", in three channels. The pixel must not lie on
    // the seam.
    void shift(int32_t x, const uint8_t* from, uint8_t* to);

private:
    // Consecutive points of the seam, one for each vector lane.
    static constexpr size_t lanes = 8;
    using Lanes = float __attribute__((vector_size(4 * lanes)));
    struct Group {
        Lanes x, y;
        Lanes toNextX, toNextY; // from each point to the next one on the seam
        Lanes colour[3];
        // The parts of shift()'s sums that are the same in the whole row: of the squared distance between
        // point and pixel, and of the dot and cross products of the vectors from this point and from the next
        // one to the pixel.
        Lanes squareY, productY, crossY;
    };

    std::vector<Group> groups_;
    // For the current pixel, a value for each point of the seam: x from the point to the pixel; the inverse
    // of their distance; the tangent of half the angle that this point and the next one span at the pixel.
    // shift() also reads the element after the last one of "dx_" and "inverseDistances_", and the one before
    // the first of "tangents_": these are 0.
    std::vector<float> dx_, inverseDistances_, tangents_;
};

} // namespace TARU
