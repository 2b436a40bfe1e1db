// Loads and stores 16 pixels of the RGB formats in core/pixels.h.
#pragma once

#include "core/pixels.h"
#include "lanes/neon.h"

#include <utility>

namespace nmb {

// The components of 16 pixels.
struct Planes {
    uint8x16_t red, green, blue, alpha;
};

// unpackWords() and packWords() convert between the components of 16 pixels and RGB565, given as the pixels'
// low and high bytes. "red" is the component in the lowest bits.
inline Planes unpackWords(const uint8x16x2_t& words)
{
    const uint8x16_t middle = vsriq_n_u8(vshlq_n_u8(words.val[1], 5), words.val[0], 3);
    return {vshlq_n_u8(words.val[0], 3), vandq_u8(middle, vdupq_n_u8(0xFC)),
            vandq_u8(words.val[1], vdupq_n_u8(0xF8)), vdupq_n_u8(255)};
}
inline uint8x16x2_t packWords(const Planes& planes)
{
    return {
        {vsriq_n_u8(vshlq_n_u8(planes.green, 3), planes.red, 3), vsriq_n_u8(planes.blue, planes.green, 5)}};
}

template <class Layout>
inline Planes loadPlanes(const uint8_t* from)
{
    Planes planes;
    planes.alpha = vdupq_n_u8(255);
    if constexpr (Layout::bytes == 2) {
        planes = unpackWords(vld2q_u8(from));
    } else if constexpr (Layout::bytes == 3) {
        const uint8x16x3_t bytes = vld3q_u8(from);
        planes.red = bytes.val[0], planes.green = bytes.val[1], planes.blue = bytes.val[2];
    } else {
        const uint8x16x4_t bytes = vld4q_u8(from);
        planes = {bytes.val[0], bytes.val[1], bytes.val[2], bytes.val[3]};
    }
    if constexpr (Layout::blueFirst)
        std::swap(planes.red, planes.blue);
    return planes;
}

template <class Layout>
inline void storePlanes(uint8_t* to, Planes planes)
{
    if constexpr (Layout::blueFirst)
        std::swap(planes.red, planes.blue);
    if constexpr (Layout::bytes == 2) {
        vst2q_u8(to, packWords(planes));
    } else if constexpr (Layout::bytes == 3) {
        const uint8x16x3_t bytes = {{planes.red, planes.green, planes.blue}};
        vst3q_u8(to, bytes);
    } else {
        const uint8x16x4_t bytes = {{planes.red, planes.green, planes.blue, planes.alpha}};
        vst4q_u8(to, bytes);
    }
}

} // namespace nmb
