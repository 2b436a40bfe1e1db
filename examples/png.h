// Writes a picture that every viewer opens: a PNG without compression.
#pragma once

#include <cstdint>
#include <fstream>
#include <string>
#include <vector>

inline bool writePng(const std::string& path, const std::vector<uint8_t>& rgb, uint32_t width,
                     uint32_t height)
{
    std::ofstream file(path, std::ios::binary);
    const auto number = [](uint32_t n) {
        return std::string{char(n >> 24), char(n >> 16), char(n >> 8), char(n)};
    };
    const auto chunk = [&](const std::string& data) { // its first four letters are its type
        uint32_t crc = ~0u;
        for (uint8_t byte : data) {
            crc ^= byte;
            for (int bit = 0; bit < 8; ++bit)
                crc = crc >> 1 ^ (crc & 1 ? 0xEDB88320 : 0);
        }
        file << number(uint32_t(data.size() - 4)) << data << number(~crc);
    };

    // Each row, after its filter byte, is a stored block of the compressed stream.
    std::string image = "IDAT\x78\x01";
    const uint16_t size = uint16_t(1 + 3 * width);
    uint32_t a = 1, b = 0;
    for (uint32_t y = 0; y < height; ++y) {
        const std::string row =
            '\0' + std::string(rgb.begin() + 3 * width * y, rgb.begin() + 3 * width * (y + 1));
        for (uint8_t byte : row) {
            a = (a + byte) % 65521;
            b = (b + a) % 65521;
        }
        image +=
            std::string{char(y + 1 == height), char(size), char(size >> 8), char(~size), char(~size >> 8)} +
            row;
    }
    file << "\x89PNG\r\n\x1a\n";
    chunk("IHDR" + number(width) + number(height) + std::string("\x08\x02\0\0\0", 5));
    chunk(image + number(b << 16 | a));
    chunk("IEND");
    return bool(file);
}
