// Bilinear scaling in integers. Weights have 11 fractional bits (Q11) along each axis, so a product of two
// has 22; it is rounded once at the end.
#pragma once

#include "resampling/interpolate.h"

#include <algorithm>

namespace nmb::resampling {

using Q11Axis = Axis<uint16_t>;

constexpr uint32_t q11 = 2048; // the weight 1

// Sets the source pixels and weights for pixel i of the result. "position" is where this pixel's centre lies
// in the source; 0 is the centre of the first source pixel.
inline void setQ11(Q11Axis axis, uint32_t i, float position)
{
    const auto weight = [](float part) { return static_cast<uint16_t>(double(part * float(q11)) + 0.5); };
    const float at = std::clamp(position, 0.0f, static_cast<float>(axis.last));
    const uint32_t pixel = static_cast<uint32_t>(at);
    const float part = at - static_cast<float>(pixel);
    axis.set(i, pixel, weight(1 - part), weight(part));
}

// setAxis(axis, position) sets the source pixels and weights for each pixel i of the result, whose centre
// lies at position(i) in the source: by setQ11(), or alike in vectors. bilinearByTwo() scales by some exact
// ratios faster, or returns false.
template <class T>
concept Q11Lines = LineMethod<T> && requires(Q11Axis axis, float (*position)(uint32_t), Scaling image)
{
    T::setAxis(axis, position);
    bool(T::bilinearByTwo(image));
};

// Returns false if there is no memory. Results depend on the precision of the positions: double for rows,
// single for columns.
template <Q11Lines Method>
bool scaleBilinear(const Scaling image)
{
    const Interpolation<Method> scaled(image);
    if (!scaled)
        return false;
    if (Method::bilinearByTwo(image))
        return true;
    const auto ratio = [](uint32_t from, uint32_t to) {
        return 1 / (static_cast<float>(to) / static_cast<float>(from));
    };
    const float across = ratio(image.srcWidth, image.dstWidth),
                down = ratio(image.srcHeight, image.dstHeight);
    Method::setAxis(scaled.columns,
                    [=](uint32_t x) { return across * (static_cast<float>(x) + 0.5f) - 0.5f; });
    Method::setAxis(scaled.rows, [=](uint32_t y) { return static_cast<float>(down * (y + 0.5) - 0.5); });
    scaled.run();
    return true;
}

} // namespace nmb::resampling
