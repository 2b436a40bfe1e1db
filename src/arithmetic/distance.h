// The arithmetic of descriptors that both variants share. The order of the operations is part of the result.
#pragma once

#include <cstddef>
#include <cstdint>

namespace nmb::arithmetic {

// Elements of a descriptor.
constexpr size_t descriptorSize = 36;

// |a / |a| - b / |b||^2 from the inverse lengths and the dot product; rounding may take it below 0.
template <class Sum>
inline float squaredDistance(float invLenA, float invLenB, Sum dotProduct)
{
    return 2.0f - (invLenA + invLenA) * invLenB * static_cast<float>(dotProduct);
}

// A null flag never stops; another thread may set it at any time.
inline bool stopped(const uint32_t* stopFlag)
{
    return stopFlag && __atomic_load_n(stopFlag, __ATOMIC_RELAXED);
}

} // namespace nmb::arithmetic
