#include "../../examples/png.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <iterator>
#include <stdexcept>
#include <unistd.h>

namespace {

// Unpacks a stream whose blocks all bring their own code.
struct Unpacker {
    const std::string& data;
    size_t at = 16; // in bits, behind the header

    uint32_t bits(uint32_t count)
    {
        uint32_t value = 0;
        for (uint32_t i = 0; i < count; ++i, ++at)
            value |= uint32_t(uint8_t(data.at(at / 8)) >> at % 8 & 1) << i;
        return value;
    }

    uint32_t symbol(const std::vector<uint32_t>& lengths)
    {
        uint32_t code = 0, first = 0;
        for (uint32_t length = 1; length <= 15; ++length) {
            code = 2 * code + bits(1);
            first *= 2;
            const uint32_t count = uint32_t(std::count(lengths.begin(), lengths.end(), length));
            if (code < first + count)
                for (uint32_t i = 0, left = code - first;; ++i)
                    if (lengths[i] == length && left-- == 0)
                        return i;
            first += count;
        }
        throw std::runtime_error("no such code");
    }

    std::string unpacked()
    {
        static constexpr uint32_t order[] = {16, 17, 18, 0, 8,  7, 9,  6, 10, 5,
                                             11, 4,  12, 3, 13, 2, 14, 1, 15};
        std::string out;
        for (bool last = false; !last;) {
            last = bits(1);
            EXPECT_EQ(2u, bits(2));
            const uint32_t literals = 257 + bits(5), distances = 1 + bits(5), used = 4 + bits(4);
            std::vector<uint32_t> own(19), codes, away;
            for (uint32_t i = 0; i < used; ++i)
                own[order[i]] = bits(3);
            for (uint32_t i = 0; i < literals + distances; ++i)
                (i < literals ? codes : away).push_back(symbol(own));
            for (uint32_t next; (next = symbol(codes)) != 256;) {
                if (next < 256) {
                    out += char(next);
                    continue;
                }
                const uint32_t step = next - 257, more = step < 8 ? 0 : step / 4 - 1;
                const uint32_t length = 3 + (step < 8 ? step : (4 + step % 4) << more) + bits(more);
                const uint32_t far = symbol(away), farMore = far < 4 ? 0 : far / 2 - 1;
                const uint32_t distance = 1 + (far < 4 ? far : (2 + far % 2) << farMore) + bits(farMore);
                for (uint32_t i = 0; i < length; ++i)
                    out += out.at(out.size() - distance);
            }
        }
        return out;
    }
};

uint32_t number(const std::string& data, size_t at)
{
    uint32_t value = 0;
    for (size_t i = at; i < at + 4; ++i)
        value = value << 8 | uint8_t(data.at(i));
    return value;
}

std::vector<uint8_t> pixels(const std::string& file, uint32_t width, uint32_t height)
{
    std::string stream;
    for (size_t at = 8; at < file.size(); at += 12 + number(file, at))
        if (file.substr(at + 4, 4) == "IDAT")
            stream += file.substr(at + 8, number(file, at));
    const std::string rows = Unpacker{stream}.unpacked();
    const size_t row = 3 * size_t(width);
    EXPECT_EQ((row + 1) * height, rows.size());

    std::vector<uint8_t> rgb(row * height);
    for (size_t i = 0; i < rgb.size() && rows.size() == (row + 1) * height; ++i) {
        const size_t x = i % row, y = i / row;
        const int left = x < 3 ? 0 : rgb[i - 3], up = y ? rgb[i - row] : 0,
                  corner = x < 3 || !y ? 0 : rgb[i - row - 3];
        const int guess = left + up - corner;
        const int toLeft = std::abs(guess - left), toUp = std::abs(guess - up),
                  toCorner = std::abs(guess - corner);
        const int nearest = toLeft <= toUp && toLeft <= toCorner ? left : toUp <= toCorner ? up : corner;
        const int foretold[] = {0, left, up, (left + up) / 2, nearest};
        rgb[i] = uint8_t(rows[y * (row + 1) + x + 1] + foretold[int(rows[y * (row + 1)])]);
    }
    return rgb;
}

TEST(Png, HoldsThePicture)
{
    struct {
        uint32_t width, height, noise;
    } const cases[] = {{1, 1, 256}, {21846, 3, 256}, {7, 3000, 1}, {30000, 13, 1}};
    const std::string path = testing::TempDir() + "nimbro" + std::to_string(getpid()) + ".png";
    for (const auto& [width, height, noise] : cases) {
        SCOPED_TRACE(width);
        std::vector<uint8_t> rgb(3 * size_t(width) * height);
        uint32_t random = 1;
        for (size_t i = 0; i < rgb.size(); ++i) {
            random = random * 1664525 + 1013904223;
            rgb[i] = uint8_t(i / 500 + (random >> 16) % noise);
        }
        ASSERT_TRUE(writePng(path, rgb, width, height));
        std::ifstream file(path, std::ios::binary);
        EXPECT_EQ(rgb, pixels(std::string(std::istreambuf_iterator<char>(file), {}), width, height));
    }
    std::filesystem::remove(path);
}

TEST(Png, TellsThatItCantBeWritten)
{
    EXPECT_FALSE(writePng("/no such folder/a.png", std::vector<uint8_t>(3), 1, 1));
}

} // namespace
