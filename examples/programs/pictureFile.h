// Pictures and marks from files, with the channels red, green, blue and alpha.
#pragma once

#include "../png.h"
#include "taru.h"

#define STB_IMAGE_IMPLEMENTATION
#define STB_IMAGE_STATIC
#include <stb_image.h>

#ifdef HAS_TURBOJPEG
#    include <turbojpeg.h>
#endif

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <future>
#include <initializer_list>
#include <sstream>
#include <string>
#include <string_view>
#include <vector>

// The EXIF orientation of a JPEG or PNG file, from 1 to 8. It tells at which sides of the upright picture the
// first row and column belong. 1 stands for an upright file, and for one without an orientation.
inline uint32_t orientationOf(std::string_view file)
{
    bool isLittleEndian = false;
    const auto number = [&](uint64_t at, uint32_t size) {
        uint32_t value = 0;
        for (uint32_t i = 0; i < size; ++i) {
            const uint64_t from = isLittleEndian ? at + size - 1 - i : at + i;
            value = value << 8 | (from < file.size() ? uint8_t(file[from]) : 0);
        }
        return value;
    };
    constexpr uint32_t png = 0x89504E47, pngExif = 0x65584966, jpegExif = 0x45786966, orientation = 0x112;
    uint64_t header;
    if (number(0, 4) == png) {
        uint64_t chunk = 8;
        while (chunk < file.size() && number(chunk + 4, 4) != pngExif)
            chunk += 12 + uint64_t(number(chunk, 4));
        header = chunk + 8;
    } else {
        uint64_t segment = 2;
        while (number(segment, 1) == 0xFF && number(segment + 4, 4) != jpegExif)
            segment += 2 + number(segment + 2, 2);
        header = segment + 10;
    }
    isLittleEndian = number(header, 4) == 0x49492A00;
    if (!isLittleEndian && number(header, 4) != 0x4D4D002A)
        return 1;
    const uint64_t directory = header + number(header + 4, 4);
    const uint32_t entries = number(directory, 2);
    for (uint32_t i = 0; i < entries; ++i)
        if (const uint64_t entry = directory + 2 + 12 * i; number(entry, 2) == orientation)
            return number(entry + 8, 2);
    return 1;
}

// The format that a file's name says: "png", "jpg", "bmp" or "ppm". A name without an ending stands for PNG.
// Empty for any other.
inline std::string formatOf(const char* path)
{
    std::string ending = std::filesystem::path(path).extension().string();
    for (char& letter : ending)
        letter = char(std::tolower(static_cast<unsigned char>(letter)));
    if (ending.empty())
        return "png";
    if (ending == ".jpeg")
        return "jpg";
    for (const char* format : {"png", "jpg", "bmp", "ppm"})
        if (ending.substr(1) == format)
            return format;
    return "";
}

// Returns the exit code.
inline int explainUse(const char* program, const char* arguments)
{
    fprintf(stderr, "Usage: %s %s\nRESULT ends in .png, .jpg, .bmp or .ppm.\n", program, arguments);
    return 2;
}

struct PictureFile : TARU::_Image {
    std::vector<uint8_t> pixels;

    // Reads JPEG, PNG, BMP, PPM and other files. When that fails, says why and leaves a width of 0.
    explicit PictureFile(const char* path) : TARU::_Image{}
    {
        format = TARU::TARU_COLOR_FOUR_CHANNELS;
        channels = 4;
        std::ifstream stream(path, std::ios::binary);
        stream.peek(); // a folder can be opened, but not read
        if (!stream) {
            fprintf(stderr, "%s can't be opened: %s.\n", path, strerror(errno));
            return;
        }
        std::ostringstream bytes;
        bytes << stream.rdbuf();
        const std::string_view file = bytes.view();
        int width, height, inFile;
        uint8_t* const decoded = stbi_load_from_memory(reinterpret_cast<const uint8_t*>(file.data()),
                                                       int(file.size()), &width, &height, &inFile, 4);
        if (!decoded) {
            const std::string reason = stbi_failure_reason();
            fprintf(stderr, "%s can't be read (%s): %s.\n", path, reason.c_str(),
                    reason == "too large" || reason == "outofmem" ? "reduce it" : "save it as JPEG or PNG");
            return;
        }
        takeUpright(decoded, uint32_t(width), uint32_t(height), orientationOf(file));
        stbi_image_free(decoded);
    }
    PictureFile(PictureFile&&) = default;

    bool isOpaque() const
    {
        for (size_t i = 3; i < pixels.size(); i += 4)
            if (pixels[i] != 255)
                return false;
        return true;
    }

    // Writes the format that the file's name says. Returns false on failure, after printing the reason.
    bool write(const char* path) const
    {
        const bool done = writeFile(
            path, [&](stbi_write_func* append, void* file) { return encode(formatOf(path), append, file); });
        if (!done)
            fprintf(stderr, "%s can't be written: %s.\n", path, strerror(errno));
        return done;
    }

private:
    bool encode(const std::string& format, stbi_write_func* append, void* file) const
    {
        const int width = int(dimension.width), height = int(dimension.height);
        if (format == "jpg")
            return encodeJpeg(append, file);
        if (format == "bmp")
            return stbi_write_bmp_to_func(append, file, width, height, 4, pixels.data());
        if (format == "png" && !isOpaque())
            return stbi_write_png_to_func(append, file, width, height, 4, pixels.data(), 0);
        std::vector<uint8_t> colours(pixels.size() / 4 * 3);
        for (size_t i = 0; i < pixels.size() / 4; ++i)
            std::copy_n(&pixels[4 * i], 3, &colours[3 * i]);
        if (format == "png")
            return stbi_write_png_to_func(append, file, width, height, 3, colours.data(), 0);
        std::string head = "P6 " + std::to_string(width) + " " + std::to_string(height) + " 255\n";
        append(file, head.data(), int(head.size()));
        append(file, colours.data(), int(colours.size()));
        return true;
    }

    bool encodeJpeg(stbi_write_func* append, void* file) const
    {
        const int width = int(dimension.width), height = int(dimension.height), quality = 95;
#ifdef HAS_TURBOJPEG // four times as fast as stb
        const tjhandle encoder = tjInitCompress();
        unsigned char* jpeg = nullptr;
        unsigned long size = 0;
        const bool done = encoder && !tjCompress2(encoder, pixels.data(), width, 0, height, TJPF_RGBX, &jpeg,
                                                  &size, TJSAMP_444, quality, 0);
        if (done)
            append(file, jpeg, int(size));
        tjFree(jpeg);
        tjDestroy(encoder);
        return done;
#else
        return stbi_write_jpg_to_func(append, file, width, height, 4, pixels.data(), quality);
#endif
    }

    void takeUpright(const uint8_t* from, uint32_t width, uint32_t height, uint32_t orientation)
    {
        const bool isOnItsSide = orientation >= 5 && orientation <= 8;
        const bool fromRight = orientation == 2 || orientation == 3 || orientation == 7 || orientation == 8;
        const bool fromBelow = orientation == 3 || orientation == 4 || orientation == 6 || orientation == 7;
        dimension.width = isOnItsSide ? height : width;
        dimension.height = isOnItsSide ? width : height;
        pixels.resize(4 * size_t(width) * height);
        data = pixels.data();
        uint8_t* to = data;
        for (uint32_t y = 0; y < dimension.height; ++y)
            for (uint32_t x = 0; x < dimension.width; ++x, to += 4) {
                const uint32_t column = isOnItsSide ? y : x, row = isOnItsSide ? x : y;
                const size_t at = size_t(fromBelow ? height - 1 - row : row) * width +
                                  (fromRight ? width - 1 - column : column);
                std::copy_n(from + 4 * at, 4, to);
            }
    }
};

// Reads a picture while the caller reads another one.
inline std::future<PictureFile> startReading(const char* path)
{
    return std::async(std::launch::async, [path] { return PictureFile(path); });
}

// The colours of marks, by their channels.
enum Mark { red, green };

// True where the drawing has the mark's colour, pure or mixed with up to half of another, as at the smoothed
// edge of a brush. The drawing may be a painted copy of the picture, whose own bright colours are no marks.
inline bool isMarked(const uint8_t* drawn, const uint8_t* pictured, Mark mark)
{
    const int others = std::max(drawn[1 - mark], drawn[2]);
    if (drawn[3] < 128 || drawn[mark] - others < 128)
        return false;
    const bool isPure = drawn[mark] == 255 && others == 0;
    int change = 0;
    for (int c = 0; c < 3; ++c)
        change = std::max(change, std::abs(drawn[c] - pictured[c]));
    return isPure || change > 48; // smaller changes come from saving the copy as JPEG
}

// Turns the drawing into the mask that the classes take: pure green at its green marks, elsewhere black.
// Returns how many pixels are marked.
inline size_t reduceToMask(PictureFile& drawing, const PictureFile& picture)
{
    size_t count = 0;
    for (size_t i = 0; i < drawing.pixels.size(); i += 4) {
        const bool marked = isMarked(&drawing.pixels[i], &picture.pixels[i], green);
        count += marked;
        std::fill_n(&drawing.pixels[i], 3, 0);
        drawing.pixels[i + 1] = marked ? 255 : 0;
    }
    return count;
}

// False when a picture couldn't be read or when the sizes differ. Prints different sizes.
inline bool belongTogether(std::initializer_list<const PictureFile*> pictures)
{
    const TARU::_ImageDimension& first = (*pictures.begin())->dimension;
    for (const PictureFile* picture : pictures)
        if (!picture->dimension.width)
            return false;
    for (const PictureFile* picture : pictures) {
        const TARU::_ImageDimension& size = picture->dimension;
        if (size.width != first.width || size.height != first.height) {
            fprintf(stderr, "The pictures differ in size: %u x %u and %u x %u.\n", first.width, first.height,
                    size.width, size.height);
            return false;
        }
    }
    return true;
}
