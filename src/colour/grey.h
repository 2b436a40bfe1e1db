// RGB888 to grey, YCrCb and HSV: one pixel, for both variants.
#pragma once

#include "colour/functions.h"
#include "core/rows.h"

#include <algorithm>

namespace nmb {

struct Rgb {
    uint8_t red, green, blue;
};

struct YCrCb {
    uint8_t y, cr, cb;
};

struct Hsv {
    uint8_t hue, saturation, value;
};

inline uint8_t greyOf(Rgb from)
{
    return static_cast<uint8_t>((19595 * from.red + 38469 * from.green + 7471 * from.blue + 32768) >> 16);
}

inline YCrCb yCrCbOf(Rgb from)
{
    const int r = from.red, g = from.green, b = from.blue;
    const auto chroma = [](int sum) {
        return static_cast<uint8_t>(std::min(128 + ((sum + 16384) >> 15), 255));
    };
    return {static_cast<uint8_t>((9798 * r + 19235 * g + 3736 * b + 16384) >> 15),
            chroma(16384 * r - 13720 * g - 2664 * b), chroma(-5529 * r - 10855 * g + 16384 * b)};
}

inline Hsv hsvOf(Rgb from)
{
    const int r = from.red, g = from.green, b = from.blue;
    const int value = std::max({r, g, b}), range = value - std::min({r, g, b});
    // In sixths of the circle from red, each 65536.
    const int scale = static_cast<int>(OneByxLUT[range]);
    const int hue = r == value   ? scale * (g - b) + (g < b ? 6 << 16 : 0)
                    : g == value ? scale * (b - r) + (2 << 16)
                                 : scale * (r - g) + (4 << 16);
    return {static_cast<uint8_t>((hue * 85 / 2 + 32768) >> 16),
            static_cast<uint8_t>((OneByxLUT[value] * range * 255 + 32768) >> 16),
            static_cast<uint8_t>(value)};
}

template <class To>
inline void convertRows(void (*row)(const Rgb*, To*, uint32_t), const uint8_t* src, uint32_t width,
                        uint32_t height, uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, width * sizeof(Rgb));
    defaultStride(dstStride, width * sizeof(To));
    eachRow(width, height, row, Plane{reinterpret_cast<const Rgb*>(src), srcStride},
            Plane{reinterpret_cast<To*>(dst), dstStride});
}

} // namespace nmb
