// Packed RGB formats: how a pixel's colour lies in memory. lanes/pixels.h has the same for vectors.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>

namespace nmb {

// A pixel for code that moves it whole, whatever its channels mean.
template <class T, size_t Channels>
struct Pixel {
    T channels[Channels];
};

struct Colour {
    uint8_t red, green, blue, alpha;
};

// How the class Packed, below, reads and writes pixels of 2 and 4 bytes: as words or byte by byte. Compilers
// vectorise loops that calculate with pixels only if these are words. Loops that do nothing but convert
// between formats use the constant "moving": bytes with NEON, which can load and store interleaved bytes,
// else words.
enum class Access { words, bytes };
#ifdef __ARM_NEON
constexpr Access moving = Access::bytes;
#else
constexpr Access moving = Access::words;
#endif

// A format with 2, 3 or 4 bytes for each pixel. Those of 2 bytes are little-endian words with 5, 6 and 5
// bits, the first component in the lowest. Storing drops the low bits of 8-bit components, loading sets them
// to 0. Formats without an alpha byte load as opaque.
template <size_t Bytes, bool BlueFirst>
struct Packed {
    static constexpr size_t bytes = Bytes;
    static constexpr bool blueFirst = BlueFirst;

    template <Access access = Access::words>
    static Colour load(const uint8_t* from)
    {
        if constexpr (access == Access::bytes && bytes == 2) {
            return ordered(from[0] << 3, (from[1] << 5 | from[0] >> 3) & 0xFC, from[1] & 0xF8, 255);
        } else if constexpr (access == Access::bytes && bytes == 4) {
            return ordered(from[0], from[1], from[2], from[3]);
        } else if constexpr (bytes == 2) {
            const auto word = loadWord<uint16_t>(from);
            return ordered(word << 3 & 0xF8, word >> 3 & 0xFC, word >> 8 & 0xF8, 255);
        } else if constexpr (bytes == 3) {
            return ordered(from[0], from[1], from[2], 255);
        } else {
            const auto word = loadWord<uint32_t>(from);
            return ordered(word, word >> 8, word >> 16, word >> 24);
        }
    }

    template <Access access = Access::words>
    static void store(uint8_t* to, Colour colour)
    {
        const uint8_t first = blueFirst ? colour.blue : colour.red,
                      third = blueFirst ? colour.red : colour.blue;
        if constexpr (access == Access::bytes && bytes == 2) {
            to[0] = static_cast<uint8_t>((colour.green << 3 & 0xE0) | first >> 3);
            to[1] = static_cast<uint8_t>((third & 0xF8) | colour.green >> 5);
        } else if constexpr (bytes == 2) {
            const auto word = static_cast<uint16_t>(first >> 3 | colour.green >> 2 << 5 | third >> 3 << 11);
            memcpy(to, &word, sizeof word);
        } else if constexpr (access == Access::bytes || bytes == 3) {
            to[0] = first;
            to[1] = colour.green;
            to[2] = third;
            if constexpr (bytes == 4)
                to[3] = colour.alpha;
        } else {
            const uint32_t word = first | colour.green << 8 | third << 16 | uint32_t(colour.alpha) << 24;
            memcpy(to, &word, sizeof word);
        }
    }

private:
    template <class Word>
    static Word loadWord(const uint8_t* from)
    {
        Word word;
        memcpy(&word, from, sizeof word);
        return word;
    }

    static Colour ordered(uint32_t first, uint32_t second, uint32_t third, uint32_t alpha)
    {
        return {static_cast<uint8_t>(blueFirst ? third : first), static_cast<uint8_t>(second),
                static_cast<uint8_t>(blueFirst ? first : third), static_cast<uint8_t>(alpha)};
    }
};

using RGB565 = Packed<2, false>;
using BGR565 = Packed<2, true>;
using RGB888 = Packed<3, false>;
using BGR888 = Packed<3, true>;
using RGBA8888 = Packed<4, false>;
using BGRA8888 = Packed<4, true>;

} // namespace nmb
