// Writes PNG files.
#pragma once

#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STB_IMAGE_WRITE_STATIC
#include <stb_image_write.h>

#include <cstdint>
#include <fstream>

// Takes packed rows of 8 bits a channel: 3 channels are RGB, 4 are RGBA. Returns false when the file can't be
// written, or not to its end.
inline bool writePng(const char* path, const uint8_t* pixels, uint32_t width, uint32_t height, int channels)
{
    std::ofstream file(path, std::ios::binary);
    const auto append = [](void* to, void* bytes, int count) {
        static_cast<std::ofstream*>(to)->write(static_cast<const char*>(bytes), count);
    };
    const bool isPacked = stbi_write_png_to_func(append, &file, int(width), int(height), channels, pixels, 0);
    file.close();
    return isPacked && file;
}
