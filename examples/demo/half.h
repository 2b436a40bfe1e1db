// Half a panel as an image with four channels, which the engine's classes take.
#pragma once

#include "panel.h"
#include "taru.h"

#include <algorithm>

struct Half : TARU::_Image {
    static constexpr uint32_t width = Picture::half, height = Picture::height;

    Bytes pixels = Bytes(4 * width * height);

    Half()
        : TARU::_Image{.dimension = {.width = width, .height = height},
                       .format = TARU::TARU_COLOR_FOUR_CHANNELS,
                       .channels = 4}
    {
        data = pixels.data();
    }
    Half(const Half&) = delete;

    uint8_t* at(uint32_t x, uint32_t y) { return &pixels[4 * (y * width + x)]; }

    void copyFrom(Picture& picture, uint32_t left)
    {
        for (uint32_t y = 0; y < height; ++y)
            for (uint32_t x = 0; x < width; ++x)
                std::copy_n(picture.at(left + x, y), 3, at(x, y));
    }
    void copyTo(Picture& picture, uint32_t left)
    {
        for (uint32_t y = 0; y < height; ++y)
            for (uint32_t x = 0; x < width; ++x)
                std::copy_n(at(x, y), 3, picture.at(left + x, y));
    }
};
