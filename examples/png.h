// Writes PNG files.
#pragma once

#ifdef HAS_ZLIB
#    include <cstdlib>
#    include <zlib.h>

// Replaces stb's own compression, which takes three times as long and makes larger files.
inline unsigned char* packPng(unsigned char* bytes, int count, int* packedCount, int)
{
    uLongf size = compressBound(uLong(count));
    unsigned char* const packed = static_cast<unsigned char*>(malloc(size));
    if (packed && compress2(packed, &size, bytes, uLong(count), Z_BEST_SPEED) != Z_OK) {
        free(packed);
        return nullptr;
    }
    *packedCount = int(size);
    return packed;
}
#    define STBIW_ZLIB_COMPRESS packPng
#endif
#define STB_IMAGE_WRITE_IMPLEMENTATION
#define STB_IMAGE_WRITE_STATIC
#include <stb_image_write.h>

#include <cstdint>
#include <fstream>

// Calls encode(append, file), which writes with append(file, bytes, count) and returns false or 0 on failure.
// Returns false when it fails, or when the file can't be written to its end.
template <class Encode>
bool writeFile(const char* path, Encode encode)
{
    std::ofstream file(path, std::ios::binary);
    stbi_write_func* const append = [](void* to, void* bytes, int count) {
        static_cast<std::ofstream*>(to)->write(static_cast<const char*>(bytes), count);
    };
    const bool isEncoded = encode(append, static_cast<void*>(&file));
    file.close();
    return isEncoded && file;
}

// Takes packed rows of 8 bits a channel: 3 channels are RGB, 4 are RGBA.
inline bool writePng(const char* path, const uint8_t* pixels, uint32_t width, uint32_t height, int channels)
{
    return writeFile(path, [=](stbi_write_func* append, void* file) {
        return stbi_write_png_to_func(append, file, int(width), int(height), channels, pixels, 0);
    });
}
