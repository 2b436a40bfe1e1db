// Conversions that saturate or round.
#pragma once

#include <algorithm>
#include <cstdint>
#include <limits>

namespace nmb {

// Converts as ARM processors do: rounds towards zero, saturates, and gives 0 for NaN. C++ leaves numbers out
// of range, and NaN, undefined.
template <class Integer, class Float>
constexpr Integer toInteger(Float value)
{
    using Limits = std::numeric_limits<Integer>;
    // max() + 1 is a power of two, which a float holds exactly. It may not hold max() itself.
    constexpr Float end = Float(Limits::max() / 2 + 1) * 2;
    if (value != value)
        return 0;
    if (value >= end)
        return Limits::max();
    return value <= Float(Limits::min()) ? Limits::min() : static_cast<Integer>(value);
}

// value / 2^shift, with halves rounded up. A negative shift multiplies, and keeps the low 32 bits.
template <class V>
constexpr V scaled(V value, int32_t shift)
{
    if (shift > 0)
        return ((value >> std::min(shift - 1, 31)) + 1) >> 1;
    return shift > -32 ? V(uint32_t(value) << -shift) : V(0);
}

} // namespace nmb
