// A picture as the engine's classes take it: with four channels.
#pragma once

#include "../ppm.h"
#include "taru.h"

#include <algorithm>
#include <cstdio>

struct Picture : TARU::_Image {
    std::vector<uint8_t> pixels;

    explicit Picture(const char* path) : TARU::_Image{}
    {
        const PpmPicture file = readPpm(path);
        if (!file.width)
            fprintf(stderr,
                    std::ifstream(path) ? "%s isn't a binary PPM picture of 8 bits a channel.\n"
                                        : "%s can't be opened.\n",
                    path);
        pixels.resize(4 * size_t(file.width) * file.height);
        for (size_t i = 0; i < pixels.size(); ++i)
            pixels[i] = i % 4 < 3 ? file.rgb[i / 4 * 3 + i % 4] : 255;
        data = pixels.data();
        dimension.width = file.width;
        dimension.height = file.height;
        format = TARU::TARU_COLOR_FOUR_CHANNELS;
        channels = 4;
    }

    std::vector<uint8_t> rgb() const
    {
        std::vector<uint8_t> result;
        for (size_t i = 0; i < pixels.size(); ++i)
            if (i % 4 < 3)
                result.push_back(pixels[i]);
        return result;
    }

    // How many pixels have this colour, with a blue of 0.
    size_t count(uint8_t red, uint8_t green) const
    {
        size_t found = 0;
        for (size_t i = 0; i < pixels.size(); i += 4)
            found += pixels[i] == red && pixels[i + 1] == green && pixels[i + 2] == 0;
        return found;
    }
};

// Whether all are there and have one size; if not, says so.
inline bool belongTogether(std::initializer_list<const Picture*> pictures)
{
    const TARU::_ImageDimension& first = (*pictures.begin())->dimension;
    for (const Picture* picture : pictures) {
        const TARU::_ImageDimension& size = picture->dimension;
        if (!size.width || !first.width)
            return false; // which was said when it was read
        if (size.width != first.width || size.height != first.height) {
            fprintf(stderr, "The pictures differ in size: %u x %u and %u x %u.\n", first.width, first.height,
                    size.width, size.height);
            return false;
        }
    }
    return true;
}
