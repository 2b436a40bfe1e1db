// Pixels in registers, the even and the odd ones in separate vectors.
#pragma once

#include "lanes/pixels.h"

namespace nmb::colour {

// Whether the processor has instructions that split interleaved pairs into two vectors, and join them.
// Without them compilers find better shuffles for plain loops and whole vectors.
#ifdef __ARM_NEON
constexpr bool splitsPairs = true;
#else
constexpr bool splitsPairs = false;
#endif

// The colours of 8 pixels
struct Colours {
    uint8x8_t red, green, blue;
};

// Stores 16 pixels: "even" has pixels 0, 2, 4 and so on, "odd" the others.
template <class Layout>
inline void storeInTurn(uint8_t* to, const Colours& even, const Colours& odd)
{
    if constexpr (splitsPairs && Layout::bytes == 2) {
        const auto low = [](const Colours& c) { return vsri_n_u8(vshl_n_u8(c.green, 3), c.red, 3); };
        const auto high = [](const Colours& c) { return vsri_n_u8(c.blue, c.green, 5); };
        const uint8x8x4_t words = {{low(even), high(even), low(odd), high(odd)}};
        vst4_u8(to, words);
    } else {
        const auto plane = [](uint8x8_t even, uint8x8_t odd) {
            const uint8x8x2_t both = vzip_u8(even, odd);
            return vcombine_u8(both.val[0], both.val[1]);
        };
        storePlanes<Layout>(to, {plane(even.red, odd.red), plane(even.green, odd.green),
                                 plane(even.blue, odd.blue), vdupq_n_u8(255)});
    }
}

} // namespace nmb::colour
