// Flips and the rotated copy of a patch: what the portable and the vector variant share.
#pragma once

#include "core/log.h"
#include "core/pixels.h"
#include "core/rows.h"
#include "nimbro/arithmetic.h"
#include "nimbro/unprefixed.h"

#include <algorithm>

namespace nmb::arithmetic {

using Rgb888 = Pixel<uint8_t, 3>;

// Flips an image. Rows has the variant's functions for rows of n elements: copy(from, to, n),
// reverseCopy(from, to, n), and exchange(a, b, n), which swaps two rows or two halves of a row and reverses
// each. "function" is the name for the log. Returns false, after a line in the log, when src is dst but their
// strides differ.
template <class Rows, class T>
bool flip(const char* function, const T* src, uint32_t width, uint32_t height, uint32_t srcStride, T* dst,
          uint32_t dstStride, int32_t dir)
{
    const Plane from{src, srcStride};
    const Plane to{dst, dstStride};
    const bool sideways = dir == 1 || dir == 3, upright = dir == 2 || dir == 3;
    if (src != dst) {
        const auto eachRow = [&](auto copy) {
            const ptrdiff_t step = upright ? -ptrdiff_t(to.stride) : ptrdiff_t(to.stride);
            uint8_t* row = reinterpret_cast<uint8_t*>(to.row(upright ? height - 1 : 0));
            const T* source = src;
            for (uint32_t rows = height; rows; --rows, row += step, source = from.below(source))
                copy(source, reinterpret_cast<T*>(row), width);
        };
        if (sideways)
            eachRow([](auto... row) { Rows::reverseCopy(row...); });
        else
            eachRow([](auto... row) { Rows::copy(row...); });
        return true;
    }
    if (srcStride != dstStride) {
        logPrint(logError, libraryTag, "Error: %s - Try to do in place but srcStride != dstStride\n",
                 function);
        return false;
    }
    for (size_t y = 0; upright && y < height / 2; ++y) {
        T *upper = to.row(y), *lower = to.row(height - 1 - y);
        if (sideways)
            Rows::exchange(upper, lower, width);
        else
            std::swap_ranges(upper, upper + width, lower);
    }
    // Mirrors the rows that haven't been exchanged with another: all rows if the image is only flipped
    // sideways, the middle one of an odd height if it is flipped both ways.
    const size_t first = upright ? height / 2 : 0, last = upright ? (height + 1) / 2 : height;
    for (size_t y = first; sideways && y < last; ++y)
        Rows::exchange(to.row(y), to.row(y) + (width + 1) / 2, width / 2);
    return true;
}

// ---- The rotated copy of a patch: 17 x 17 pixels around the middle of a region of 25 x 25

constexpr int regionSize = 25, regionMiddle = 12 * regionSize + 12, patchReach = 8;

// Returns cosine and sine, in Q14, of an orientation in 1/1024 turns, which is first rounded to 1/256.
inline const int16_t (&phasorOf(uint32_t orientation))[2]
{
    return phasorLUT[((orientation + 2) >> 2) & 255];
}

// The value of the patch's pixel (u, v), counted from its middle: rotates this point and interpolates between
// the region's four pixels around it. All steps round down.
inline uint8_t rotatedPixel(const uint8_t* region, const int16_t (&phasor)[2], int u, int v)
{
    // The point in the region, counted from its middle, in Q16.
    const int x = 4 * (u * phasor[0] - v * phasor[1]), y = 4 * (u * phasor[1] + v * phasor[0]);
    const uint8_t* at = region + regionMiddle + (x >> 16) + (y >> 16) * regionSize;
    const auto mix = [](int a, int b, int part) { return a + (((part & 0xFFFF) * (b - a)) >> 16); };
    return static_cast<uint8_t>(mix(mix(at[0], at[1], x), mix(at[regionSize], at[regionSize + 1], x), y));
}

} // namespace nmb::arithmetic
