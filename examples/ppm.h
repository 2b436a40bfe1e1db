// Reads a picture from a binary PPM file, which every image tool writes.
#pragma once

#include <cstdint>
#include <fstream>
#include <string>
#include <vector>

struct PpmPicture {
    uint32_t width = 0, height = 0; // 0 when the file can't be read
    std::vector<uint8_t> rgb;
};

inline PpmPicture readPpm(const std::string& path)
{
    std::ifstream file(path, std::ios::binary);
    std::string kind;
    file >> kind;
    uint32_t numbers[3] = {}; // width, height, largest value
    for (uint32_t& number : numbers) {
        while ((file >> std::ws).peek() == '#')
            file.ignore(1 << 20, '\n');
        file >> number;
    }
    file.get();
    const auto [width, height, largest] = numbers;
    if (!file || kind != "P6" || largest != 255 || width > 30000 || height > 30000)
        return {};
    PpmPicture picture{width, height, std::vector<uint8_t>(3 * size_t(width) * height)};
    if (!file.read(reinterpret_cast<char*>(picture.rgb.data()), std::streamsize(picture.rgb.size())))
        return {};
    return picture;
}
