// Descriptors of patches of 17 x 17 pixels. The inner 15 x 15 pixels are divided into 3 x 3 cells of 5 x 5,
// each with four weighted sums: of the gradients in x, of those in y, and of the absolute values of both.
#pragma once

#include <cmath>
#include <cstdint>

namespace nmb::matching {

constexpr int patchSide = 17, cellSide = 5, descriptorSize = 36;

// The weight of each gradient by its place in the 15 x 15 interior. Column 16 pads the rows to a vector.
constexpr uint8_t gradientWeights[15][16] = {{4, 4, 6, 6, 8, 8, 8, 8, 8, 8, 8, 6, 6, 4, 4},
                                             {4, 9, 12, 12, 10, 10, 15, 15, 15, 10, 10, 12, 12, 9, 4},
                                             {6, 12, 16, 15, 12, 12, 18, 24, 18, 12, 12, 15, 16, 12, 6},
                                             {6, 12, 15, 18, 12, 14, 21, 21, 21, 14, 12, 18, 15, 12, 6},
                                             {8, 10, 12, 12, 14, 18, 18, 18, 18, 18, 14, 12, 12, 10, 8},
                                             {8, 10, 12, 14, 18, 20, 20, 20, 20, 20, 18, 14, 12, 10, 8},
                                             {8, 15, 18, 21, 18, 20, 30, 30, 30, 20, 18, 21, 18, 15, 8},
                                             {8, 15, 24, 21, 18, 20, 30, 44, 30, 20, 18, 21, 24, 15, 8},
                                             {8, 15, 18, 21, 18, 20, 30, 30, 30, 20, 18, 21, 18, 15, 8},
                                             {8, 10, 12, 14, 18, 20, 20, 20, 20, 20, 18, 14, 12, 10, 8},
                                             {8, 10, 12, 12, 14, 18, 18, 18, 18, 18, 14, 12, 12, 10, 8},
                                             {6, 12, 15, 18, 12, 14, 21, 21, 21, 14, 12, 18, 15, 12, 6},
                                             {6, 12, 16, 15, 12, 12, 18, 24, 18, 12, 12, 15, 16, 12, 6},
                                             {4, 9, 12, 12, 10, 10, 15, 15, 15, 10, 10, 12, 12, 9, 4},
                                             {4, 4, 6, 6, 8, 8, 8, 8, 8, 8, 8, 6, 6, 4, 4}};

// The limit to which a descriptor's sums are clamped: about 5/32 of its length. "squares" is the sum of their
// squares.
inline int32_t clampingLimit(uint32_t squares)
{
    const uint32_t length = static_cast<uint32_t>(std::sqrt(double(squares)));
    return 20 * length >= 128 ? static_cast<int32_t>(20 * length / 128) : 1;
}

// The number of descriptors of which mean and variance are calculated: all from index "first" to "last", both
// included, but at most 101.
inline int32_t sampleSize(int32_t first, int32_t last)
{
    const int64_t all = int64_t(last) - first + 1;
    return static_cast<int32_t>(all < 0 ? 0 : all > 101 ? 101 : all);
}

} // namespace nmb::matching
