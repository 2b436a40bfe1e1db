// Floating point to integer as the device's processor converts: towards zero, to the nearest end of the range
// from outside it, and NaN to 0.
#pragma once

#include <limits>

namespace nmb {

template <class Integer, class Float>
constexpr Integer toInteger(Float value)
{
    using Limits = std::numeric_limits<Integer>;
    // The first value beyond the range is a power of two, which a float holds exactly; the last within may
    // not be.
    constexpr Float end = Float(Limits::max() / 2 + 1) * 2;
    if (value != value)
        return 0;
    if (value >= end)
        return Limits::max();
    return value <= Float(Limits::min()) ? Limits::min() : static_cast<Integer>(value);
}

} // namespace nmb
