// Numbers brought into another range.
#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>

namespace nmb {

// Floating point to integer as the device's processor converts: towards zero, to the nearest end of the range
// from outside it, and NaN to 0.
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

// value / 2^shift, halves rounded upward, or the low 32 bits of value * 2^-shift.
template <class V>
constexpr V scaled(V value, int32_t shift)
{
    if (shift > 0)
        return ((value >> std::min(shift - 1, 31)) + 1) >> 1;
    return shift > -32 ? V(uint32_t(value) << -shift) : V(0);
}

} // namespace nmb
