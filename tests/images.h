#pragma once

#include <cstdint>
#include <random>
#include <vector>

// An image without gaps between its rows. Its pixels all have one value, or rule(x, y) returns each.
template <class T>
struct Image {
    uint32_t width, height;
    std::vector<T> pixels;

    Image(uint32_t width, uint32_t height, T value = 0)
        : width(width), height(height), pixels(size_t(width) * height, value)
    {
    }
    template <class Rule>
    requires std::is_invocable_v<Rule, int, int> Image(uint32_t width, uint32_t height, Rule rule)
        : Image(width, height)
    {
        for (uint32_t y = 0; y < height; ++y)
            for (uint32_t x = 0; x < width; ++x)
                at(x, y) = static_cast<T>(rule(int(x), int(y)));
    }

    T& at(uint32_t x, uint32_t y) { return pixels[size_t(y) * width + x]; }
    const T& at(uint32_t x, uint32_t y) const { return pixels[size_t(y) * width + x]; }
    T* data() { return pixels.data(); }
    const T* data() const { return pixels.data(); }

    friend bool operator==(const Image& a, const Image& b) { return a.pixels == b.pixels; }
};

// Random pixels from low to high, always the same for the same size.
template <class T>
Image<T> noise(uint32_t width, uint32_t height, int low = 0, int high = 255)
{
    std::minstd_rand random(width * 64 + height);
    return {width, height, [&](int, int) { return low + int(random() >> 8) % (high - low + 1); }};
}
