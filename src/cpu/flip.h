// Mirrors an image, in place too; each column brings its own rows.
#pragma once

#include "frame/log.h"
#include "frame/rows.h"

#include <algorithm>

namespace nmb {

struct Rgb888 {
    uint8_t channels[3];
};

// Rows::reverseCopy(from, to, n) writes a row's elements in reverse order. Rows::exchange(a, b, n) swaps two
// ranges, each reversed on the way; they don't overlap. False, after a line in the log, when an image can't
// be mirrored in place because its strides differ.
template <class Rows, class T>
bool flip(const char* function, const T* src, uint32_t width, uint32_t height, uint32_t srcStride, T* dst,
          uint32_t dstStride, int32_t dir)
{
    const Plane from{src, srcStride};
    const Plane to{dst, dstStride};
    const bool sideways = dir == 1 || dir == 3, upright = dir == 2 || dir == 3;
    if (src != dst) {
        for (size_t y = 0; y < height; ++y) {
            T* row = to.row(upright ? height - 1 - y : y);
            if (sideways)
                Rows::reverseCopy(from.row(y), row, width);
            else
                std::copy_n(from.row(y), width, row);
        }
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
    // Rows that stay at their place: all, or the middle one of an odd height.
    const size_t first = upright ? height / 2 : 0, last = upright ? (height + 1) / 2 : height;
    for (size_t y = first; sideways && y < last; ++y)
        Rows::exchange(to.row(y), to.row(y) + (width + 1) / 2, width / 2);
    return true;
}

} // namespace nmb
