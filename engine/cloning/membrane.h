// How far the colours of a pixel are shifted: the mean of the shifts along the seam, weighted with the
// pixel's mean-value coordinates.
#pragma once

#include "engine/editing/region.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace TARU {

class Membrane {
public:
    explicit Membrane(const std::vector<Point>& seam); // a closed chain

    // The shift at each point.
    void setColours(const std::vector<int16_t> (&colours)[3]);
    void setRow(int32_t y);
    // Writes three channels of a pixel of the row, which isn't on the seam.
    void shift(int32_t x, const uint8_t* from, uint8_t* to);

private:
    // Some points of the seam, and the way from each to the next one.
    static constexpr size_t lanes = 8;
    using Lanes = float __attribute__((vector_size(4 * lanes)));
    struct Group {
        Lanes x, y;
        Lanes toNextX, toNextY;
        Lanes colour[3];
        Lanes squareY, productY, crossY; // what the current row adds
    };

    std::vector<Group> groups;
    // For the current pixel: the way from each point and its inverse length, with a 0 behind the last, and
    // behind a 0 what the angle to the next point weighs.
    std::vector<float> wayX, nearness, tangents;
};

} // namespace TARU
