// Pictures for the example jobs.
#pragma once

#include "tests/images.h"

#include <algorithm>
#include <random>

using Grey = Image<uint8_t>;

// Overlapping rectangles of random size and brightness.
inline Grey clutter(uint32_t width, uint32_t height)
{
    Grey image(width, height, 128);
    std::minstd_rand random(7);
    const auto upTo = [&](uint32_t end) { return uint32_t(random() >> 8) % end; };
    for (int i = 0; i < 200; ++i) {
        const uint32_t left = upTo(width - 8), top = upTo(height - 8), level = upTo(256);
        const uint32_t right = std::min(width, left + 8 + upTo(60)),
                       below = std::min(height, top + 8 + upTo(60));
        for (uint32_t y = top; y < below; ++y)
            std::fill(&image.at(left, y), &image.at(right - 1, y) + 1, uint8_t(level));
    }
    return image;
}

// The mean difference of two images, without a margin in which one of them may be black.
inline double meanDifference(const Grey& a, const Grey& b, uint32_t margin)
{
    double sum = 0;
    for (uint32_t y = margin; y < a.height - margin; ++y)
        for (uint32_t x = margin; x < a.width - margin; ++x)
            sum += std::abs(a.at(x, y) - b.at(x, y));
    return sum / (a.width - 2 * margin) / (a.height - 2 * margin);
}
