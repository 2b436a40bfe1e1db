// The smallest and the largest element of an image, with the first place of each.
#pragma once

#include "core/rows.h"

namespace nmb::statistics {

template <class T>
struct Extreme {
    T value;
    uint32_t x, y;
};

template <class T>
struct Extremes {
    Extreme<T> low, high;

    explicit Extremes(T first) : low{first, 0, 0}, high{first, 0, 0} {}

    // Searches the columns from "column" to width - 1, row by row, for lower and higher values. Of equal
    // values the first one found stays.
    void scan(Plane<const T> image, uint32_t column, uint32_t width, uint32_t height)
    {
        for (uint32_t y = 0; y < height; ++y) {
            const T* row = image.row(y);
            for (uint32_t x = column; x < width; ++x) {
                if (row[x] < low.value)
                    low = {row[x], x, y};
                if (row[x] > high.value)
                    high = {row[x], x, y};
            }
        }
    }

    void store(T* minVal, T* maxVal, uint32_t* minLocX, uint32_t* minLocY, uint32_t* maxLocX,
               uint32_t* maxLocY) const
    {
        *minVal = low.value;
        *maxVal = high.value;
        *minLocX = low.x;
        *minLocY = low.y;
        *maxLocX = high.x;
        *maxLocY = high.y;
    }
};

} // namespace nmb::statistics

// The parameters of nmbMinMaxLoc... for images of T.
#define NMB_MIN_MAX_LOC(T)                                                                                   \
    const T *src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, T *minVal, T *maxVal,           \
        uint32_t *minLocX, uint32_t *minLocY, uint32_t *maxLocX, uint32_t *maxLocY
