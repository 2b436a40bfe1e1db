// Bilinear scaling in integers: weights of 11 bits each way, rounded once at the end.
#pragma once

#include "resampling/interpolate.h"

#include <cmath>

namespace nmb {

using Q11Axis = Axis<uint16_t>;

// "position" is that of a pixel in the source.
inline void setQ11(Q11Axis& axis, uint32_t i, float position, uint32_t src)
{
    position = std::clamp(position, 0.0f, static_cast<float>(src - 1));
    const float whole = std::floor(position), part = position - whole;
    const auto weight = [](float x) { return static_cast<uint16_t>(double(x * 2048) + 0.5); };
    axis.set(i, static_cast<uint32_t>(whole), weight(1 - part), weight(part));
}

// Rows are placed in double precision, columns in single.
template <class Method>
bool scaleBilinear(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                   uint8_t* dst, uint32_t dstWidth, uint32_t dstHeight, uint32_t dstStride)
{
    Q11Axis columns(srcWidth, dstWidth), rows(srcHeight, dstHeight);
    if (!columns || !rows)
        return false;
    const auto ratio = [](uint32_t from, uint32_t to) {
        return 1 / (static_cast<float>(to) / static_cast<float>(from));
    };
    const float across = ratio(srcWidth, dstWidth), down = ratio(srcHeight, dstHeight);
    for (uint32_t x = 0; x < dstWidth; ++x)
        setQ11(columns, x, across * (static_cast<float>(x) + 0.5f) - 0.5f, srcWidth);
    for (uint32_t y = 0; y < dstHeight; ++y)
        setQ11(rows, y, static_cast<float>(down * (y + 0.5) - 0.5), srcHeight);
    return interpolate(Method(columns, srcWidth), {src, srcStride}, columns, rows, {dst, dstStride});
}

} // namespace nmb
