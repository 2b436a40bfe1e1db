// A picture as the engine's classes take it: with four channels.
#pragma once

#include "../ppm.h"
#include "taru.h"

#include <cstdio>

struct Picture : TARU::_Image {
    std::vector<uint8_t> pixels;

    explicit Picture(const char* path) : TARU::_Image{}
    {
        const PpmPicture file = readPpm(path);
        if (!file.width)
            fprintf(stderr, "%s isn't a PPM picture.\n", path);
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
};
