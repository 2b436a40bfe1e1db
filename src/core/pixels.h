// Packed RGB layouts: how one pixel is loaded and stored. The vector forms stand in lanex/pixels.h.
#pragma once

#include <cstddef>
#include <cstdint>

namespace nmb {

struct Pixel {
    uint8_t red, green, blue, alpha;
};

// A layout of 2 (5, 6 and 5 bits in a little-endian word, the first component in the low bits), 3 or 4 bytes.
// Narrowing drops low bits and widening leaves them 0, so that 565 comes back unchanged. Without an alpha
// byte a pixel is opaque.
template <size_t Bytes, bool BlueFirst>
struct Packed {
    static constexpr size_t bytes = Bytes;
    static constexpr bool blueFirst = BlueFirst;

    static Pixel load(const uint8_t* from)
    {
        if constexpr (bytes == 2)
            return ordered(from[0] << 3, (from[1] << 5 | from[0] >> 3) & 0xFC, from[1] & 0xF8, 255);
        else
            return ordered(from[0], from[1], from[2], bytes == 4 ? from[3] : 255);
    }

    static void store(uint8_t* to, Pixel pixel)
    {
        const uint8_t first = blueFirst ? pixel.blue : pixel.red, third = blueFirst ? pixel.red : pixel.blue;
        if constexpr (bytes == 2) {
            to[0] = static_cast<uint8_t>((pixel.green << 3 & 0xE0) | first >> 3);
            to[1] = static_cast<uint8_t>((third & 0xF8) | pixel.green >> 5);
        } else {
            to[0] = first;
            to[1] = pixel.green;
            to[2] = third;
            if constexpr (bytes == 4)
                to[3] = pixel.alpha;
        }
    }

private:
    static Pixel ordered(int first, int second, int third, int alpha)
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
