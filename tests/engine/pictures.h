// Pictures with four channels, as the editing classes take them.
#pragma once

#include "taru/types.h"

#include <cstdlib>
#include <vector>

struct Picture : TARU::_Image {
    std::vector<uint8_t> pixels;

    // rule(x, y) returns a colour as 0xRRGGBB. The fourth channel differs from pixel to pixel.
    template <class Rule>
    Picture(uint32_t width, uint32_t height, Rule rule, uint32_t padding = 0)
        : TARU::_Image{.dimension = {.width = width, .height = height, .stride = 4 * width + padding},
                       .format = TARU::TARU_COLOR_FOUR_CHANNELS,
                       .channels = 4},
          pixels(size_t(4 * width + padding) * height, 77)
    {
        data = pixels.data();
        for (uint32_t y = 0; y < height; ++y)
            for (uint32_t x = 0; x < width; ++x) {
                const uint32_t colour = rule(int(x), int(y));
                uint8_t* const pixel = at(x, y);
                for (int c = 0; c < 3; ++c)
                    pixel[c] = uint8_t(colour >> (16 - 8 * c));
                pixel[3] = uint8_t(x + 3 * y);
            }
    }
    Picture(Picture&&) = default;

    uint8_t* at(uint32_t x, uint32_t y) { return data + size_t(y) * dimension.stride + 4 * size_t(x); }
};

constexpr uint32_t green = 0x00FF00;

inline uint32_t grey(int value)
{
    return uint32_t(value) * 0x010101;
}

struct Box {
    int left, top, right, bottom; // "right" and "bottom" are the first column and row past it

    bool contains(int x, int y) const { return x >= left && x < right && y >= top && y < bottom; }
    Box within(int margin) const { return {left + margin, top + margin, right - margin, bottom - margin}; }
};

inline Picture filled(uint32_t width, uint32_t height, Box box, uint32_t padding = 0)
{
    return {width, height, [=](int x, int y) { return box.contains(x, y) ? green : 0; }, padding};
}
