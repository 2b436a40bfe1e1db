// Bilinear scaling in integers: weights of 11 bits each way, rounded once at the end.
#pragma once

#include "resampling/interpolate.h"

#include <cmath>

namespace nmb::resampling {

using Q11Axis = Axis<uint16_t>;

// position(i) is that of pixel i in the source.
template <class Position>
void setQ11(Q11Axis axis, Position&& position)
{
    const auto weight = [](float x) { return static_cast<uint16_t>(double(x * 2048) + 0.5); };
    for (uint32_t i = 0; i < axis.size; ++i) {
        const float at = std::clamp(position(i), 0.0f, static_cast<float>(axis.last)), whole = std::floor(at),
                    part = at - whole;
        axis.set(i, static_cast<uint32_t>(whole), weight(1 - part), weight(part));
    }
}

// Rows are placed in double precision, columns in single.
template <class Method>
bool scaleBilinear(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                   uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    const Interpolation<Method> image(srcWidth, srcHeight, dstWidth, dstHeight);
    if (!image)
        return false;
    const auto ratio = [](uint32_t from, uint32_t to) {
        return 1 / (static_cast<float>(to) / static_cast<float>(from));
    };
    const float across = ratio(srcWidth, dstWidth), down = ratio(srcHeight, dstHeight);
    setQ11(image.columns, [=](uint32_t x) { return across * (static_cast<float>(x) + 0.5f) - 0.5f; });
    setQ11(image.rows, [=](uint32_t y) { return static_cast<float>(down * (y + 0.5) - 0.5); });
    image.run({src, srcStride}, {dst, dstStride});
    return true;
}

} // namespace nmb::resampling
