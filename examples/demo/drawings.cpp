#include "nimbro.h"
#include "panel.h"

#include <algorithm>

// Draws the edges of a part of the scene in three ways: in pencil, as a blueprint and in ink.
void drawings(Picture& picture)
{
    constexpr uint32_t width = Picture::width, height = Picture::height, pixels = width * height;
    Bytes grey(pixels), smooth(pixels), pencil(pixels), lines(pixels), ink(pixels);
    nmbColorRGB888ToGrayu8(picture.rgb.data(), width, height, 0, grey.data(), 0);
    nmbBilateralFilter9x9u8(grey.data(), width, height, 0, smooth.data(), 0);

    nmbFilterSobel3x3u8(smooth.data(), width, height, pencil.data());
    nmbFilterCanny3x3u8(smooth.data(), width, height, lines.data(), 15, 40);
    nmbAdaptiveThresholdGaussian11x11u8(smooth.data(), width, height, 0, 255, 0, 4, ink.data(), 0);

    constexpr uint32_t view = width / 3, left = 52;
    constexpr uint8_t blueprint[][3] = {{24, 62, 120}, {235, 240, 250}};
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x) {
            const uint32_t from = y * width + left + x % view;
            if (x / view == 1)
                std::copy_n(blueprint[lines[from] / 255], 3, picture.at(x, y));
            else
                std::fill_n(picture.at(x, y), 3, x < view ? uint8_t(255 - pencil[from]) : ink[from]);
        }
}
