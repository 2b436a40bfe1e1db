#include "panel.h"

#include <algorithm>
#include <cmath>

Picture scene(float time)
{
    constexpr float horizon = 210;
    Picture picture;
    for (uint32_t y = 0; y < Picture::height; ++y)
        for (uint32_t x = 0; x < Picture::width; ++x) {
            const float sunY = 90 + 60 * time;
            const float wave = std::sin(y * y * 0.002f + x * 0.03f);
            const float up = y < horizon ? y / horizon : (2 * horizon - y + 14 * wave) / horizon;
            const float dy = y < horizon ? y - sunY : 2 * horizon - y - sunY + 9 * wave;
            const float glow = 60 / (60 + std::max(0.0f, std::hypot(x - 420.0f, dy) - 34));
            const float light = y < horizon ? 1 : 0.6f;
            uint8_t* pixel = picture.at(x, y);
            pixel[0] = uint8_t(std::min(255.0f, light * (60 + 150 * up + 190 * glow)));
            pixel[1] = uint8_t(std::min(255.0f, light * (70 + 60 * up + 150 * glow)));
            pixel[2] = uint8_t(std::min(255.0f, light * (150 - 70 * up + 60 * glow)));
        }
    // Houses with lit windows along the left shore.
    for (uint32_t house = 0; house < 7; ++house) {
        const uint32_t left = 14 + house * 46, width = 34 + house * 5 % 9, top = 130 + house * 37 % 50;
        for (uint32_t y = top; y < horizon + 12; ++y)
            for (uint32_t x = left; x < left + width; ++x) {
                const bool window = (x - left) % 12 > 4 && (y - top) % 16 > 7 &&
                                    ((x - left) / 12 * 5 + (y - top) / 16 * 3 + house) % 4;
                const uint8_t wall = uint8_t(40 + house * 9);
                const uint8_t colour[] = {window ? uint8_t(250) : wall, window ? uint8_t(210) : wall,
                                          window ? uint8_t(120) : uint8_t(wall + 14)};
                std::copy_n(colour, 3, picture.at(x, y));
            }
    }
    return picture;
}
