// Weighted sums of red, green and blue.
#pragma once

#include "core/pixels.h"

namespace nmb::colour {

struct Weights {
    int red, green, blue;

    constexpr int of(int r, int g, int b) const { return red * r + green * g + blue * b; }
    constexpr int of(Colour colour) const { return of(colour.red, colour.green, colour.blue); }
};

} // namespace nmb::colour
