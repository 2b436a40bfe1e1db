// Converts a single RGB888 pixel to grey, YCrCb or HSV. The vector variant uses this for short rows.
#pragma once

#include "colour/functions.h"
#include "colour/weights.h"
#include "core/rows.h"
#include "nimbro/unprefixed.h"

#include <algorithm>

namespace nmb::colour {

// The weights of red, green and blue in grey, by BT.601, with 16 fraction bits.
constexpr Weights greyWeights = {19595, 38469, 7471};
// The weights of red, green and blue in Y, Cr and Cb, by full-range BT.601, with 15 fraction bits:
//     Y = grey, Cr = 128 + (R - Y) / 1.402, Cb = 128 + (B - Y) / 1.772
constexpr Weights yWeights = {9798, 19235, 3736};
constexpr Weights crWeights = {16384, -13720, -2664};
constexpr Weights cbWeights = {-5529, -10855, 16384};

// A pixel of three bytes: RGB, YCrCb or HSV.
using Triple = Pixel<uint8_t, 3>;

inline uint8_t greyOf(Colour from)
{
    return static_cast<uint8_t>((greyWeights.of(from) + 32768) >> 16);
}

inline Triple yCrCbOf(Colour from)
{
    const auto chroma = [=](Weights weights) {
        return static_cast<uint8_t>(std::min(128 + ((weights.of(from) + 16384) >> 15), 255));
    };
    return {static_cast<uint8_t>((yWeights.of(from) + 16384) >> 15), chroma(crWeights), chroma(cbWeights)};
}

inline Triple hsvOf(Colour from)
{
    const int r = from.red, g = from.green, b = from.blue;
    const int value = std::max({r, g, b}), range = value - std::min({r, g, b});
    // Hue is counted in sixths of the colour circle with 16 fraction bits, from red on. OneByxLUT[range] is
    // 65536 / range.
    const int scale = static_cast<int>(OneByxLUT[range]);
    const int hue = r == value   ? scale * (g - b) + (g < b ? 6 << 16 : 0)
                    : g == value ? scale * (b - r) + (2 << 16)
                                 : scale * (r - g) + (4 << 16);
    return {static_cast<uint8_t>((hue * 85 / 2 + 32768) >> 16),
            static_cast<uint8_t>((OneByxLUT[value] * range * 255 + 32768) >> 16),
            static_cast<uint8_t>(value)};
}

template <auto convert, class To>
void convertSingly(const Triple* src, To* dst, uint32_t n)
{
    for (size_t i = 0; i < n; ++i)
        dst[i] = convert(RGB888::load(src[i].channels));
}

// Calls row(src, dst, n) for all pixels of an image.
template <class To>
inline void convertRows(void (*row)(const Triple*, To*, uint32_t), const uint8_t* src, uint32_t width,
                        uint32_t height, uint32_t srcStride, uint8_t* dst, uint32_t dstStride)
{
    defaultStride(srcStride, width * sizeof(Triple));
    defaultStride(dstStride, width * sizeof(To));
    eachPixelRow(
        width, height,
        [=](const uint8_t* from, uint8_t* to, uint32_t n) {
            row(reinterpret_cast<const Triple*>(from), reinterpret_cast<To*>(to), n);
        },
        Groups{src, srcStride, sizeof(Triple)}, Groups{dst, dstStride, sizeof(To)});
}

} // namespace nmb::colour
