// Converts packed RGB layouts where the processor has no instructions that load and store pixels as planes:
// shuffling the bytes of whole vectors is quicker there.
#pragma once

#include "lanes/pixels.h"

namespace nmb::colour {

// Byte i of the result is byte source(i) of the pixels, or 255 where source(i) is 16.
template <int (*source)(int), int... i>
inline uint8x16_t arrange(uint8x16_t pixels, std::integer_sequence<int, i...>)
{
    return __builtin_shufflevector(pixels, vdupq_n_u8(255), source(i)...);
}

template <int (*source)(int)>
inline uint8x16_t arrange(uint8x16_t pixels)
{
    return arrange<source>(pixels, std::make_integer_sequence<int, 16>());
}

// Each type below has convert(from, to), which converts "pixels" pixels. But it loads and stores whole
// vectors, up to "reach" pixels. The surplus ones hold no result, and the next call overwrites them.

// Converts between RGB565 and BGR565.
struct SwapWords {
    static constexpr size_t pixels = 8, reach = 8;

    static void convert(const uint8_t* from, uint8_t* to)
    {
        const uint16x8_t words = vreinterpretq_u16_u8(vld1q_u8(from));
        const uint16x8_t ends = vsriq_n_u16(vshlq_n_u16(words, 11), words, 11);
        vst1q_u8(to, vreinterpretq_u8_u16(vbslq_u16(vdupq_n_u16(0x07E0), words, ends)));
    }
};

// Converts between layouts of 3 and 4 bytes.
template <class Source, class Destination>
struct MoveBytes {
    static constexpr bool threes = Source::bytes == 3 || Destination::bytes == 3;
    static constexpr size_t pixels = Source::bytes == 3 && Destination::bytes == 3 ? 5 : 4;
    static constexpr size_t reach = threes ? 6 : 4;

    // The order of bytes for arrange(). Bytes after the last whole pixel keep their value, so that an image
    // can be converted in place.
    static constexpr int source(int to)
    {
        const int component = to % int(Destination::bytes);
        if (component == 3 && Source::bytes == 3)
            return 16;
        const bool swapped = component < 3 && Source::blueFirst != Destination::blueFirst;
        const int from =
            to / int(Destination::bytes) * int(Source::bytes) + (swapped ? 2 - component : component);
        return from < 16 ? from : to;
    }

    static void convert(const uint8_t* from, uint8_t* to) { vst1q_u8(to, arrange<source>(vld1q_u8(from))); }
};

// Converts from 565 to 3 or 4 bytes. Pixels are first widened to 4 bytes; if the result has 3, the fourth is
// then left out.
template <class Source, class Destination>
struct WidenWords {
    static constexpr size_t pixels = 8, reach = Destination::bytes == 3 ? 10 : 8;

    static void convert(const uint8_t* from, uint8_t* to)
    {
        const uint16x8_t words = vreinterpretq_u16_u8(vld1q_u8(from));
        const uint16x8_t low = vdupq_n_u16(0x00F8), high = vdupq_n_u16(0xF800);
        const uint16x8_t ends =
            Source::blueFirst == Destination::blueFirst
                ? vorrq_u16(vandq_u16(words, high), vandq_u16(vshlq_n_u16(words, 3), low))
                : vorrq_u16(vshlq_n_u16(words, 11), vandq_u16(vshrq_n_u16(words, 8), low));
        uint16x8_t middles = vandq_u16(vshrq_n_u16(words, 3), vdupq_n_u16(0x00FC));
        if (Destination::bytes == 4)
            middles = vorrq_u16(middles, vdupq_n_u16(0xFF00));
        const uint8x16x2_t wide = vzipq_u8(vreinterpretq_u8_u16(ends), vreinterpretq_u8_u16(middles));
        using Pack = MoveBytes<RGBA8888, Packed<Destination::bytes, false>>;
        vst1q_u8(to, arrange<Pack::source>(wide.val[0]));
        vst1q_u8(to + 4 * Destination::bytes, arrange<Pack::source>(wide.val[1]));
    }
};

// Converts from 3 or 4 bytes to 565.
template <class Source, class Destination>
struct NarrowWords {
    static constexpr size_t pixels = 8, reach = Source::bytes == 3 ? 10 : 8;

    // The order of bytes for arrange(), which makes two words of each of 4 pixels: first 4 words with a
    // pixel's first component in the low byte and the middle one in the high byte, then 4 with the last
    // component in the high byte. Their low byte isn't used.
    static constexpr int source(int to)
    {
        const int last = Source::blueFirst == Destination::blueFirst ? 2 : 0;
        return to / 2 % 4 * int(Source::bytes) + (to % 2 == 0 ? 2 - last : to < 8 ? 1 : last);
    }

    static void convert(const uint8_t* from, uint8_t* to)
    {
        const uint32x4_t a = vreinterpretq_u32_u8(arrange<source>(vld1q_u8(from)));
        const uint32x4_t b = vreinterpretq_u32_u8(arrange<source>(vld1q_u8(from + 4 * Source::bytes)));
        const uint16x8_t starts = vreinterpretq_u16_u32(vcombine_u32(vget_low_u32(a), vget_low_u32(b)));
        const uint16x8_t lasts = vreinterpretq_u16_u32(vcombine_u32(vget_high_u32(a), vget_high_u32(b)));
        const uint16x8_t words = vorrq_u16(vandq_u16(vshrq_n_u16(starts, 3), vdupq_n_u16(0x001F)),
                                           vandq_u16(vshrq_n_u16(starts, 5), vdupq_n_u16(0x07E0)));
        vst1q_u8(to, vreinterpretq_u8_u16(vorrq_u16(words, vandq_u16(lasts, vdupq_n_u16(0xF800)))));
    }
};

} // namespace nmb::colour
