// Clears the pixels on an image's border. The portable and the vector variant of nmbPreProcessu8, which
// prepares images for the contour finders, share this step.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

namespace nmb::shapes {

inline void clearOutermostPixels(uint8_t* image, uint32_t width, uint32_t height, uint32_t stride)
{
    for (size_t y = 0; y < height; ++y)
        image[y * stride] = image[y * stride + width - 1] = 0;
    memset(image, 0, width);
    memset(image + size_t(height - 1) * stride, 0, width);
}

} // namespace nmb::shapes
