#include "colour/functions.h"
#include "lanes/blocks.h"
#include "lanes/pixels.h"
#ifndef __ARM_NEON
#    include "colour/rgbBytes.h"
#endif

using namespace nmb::colour;

namespace {

#ifdef __ARM_NEON
template <class Read, class Write>
[[gnu::noinline]] void moveLongRow(size_t n, Read read, Write write)
{
    moveBlocks<16, 2>(n, read, write);
}

template <class Read, class Write>
[[gnu::noinline]] void moveRaggedRow(size_t n, Read read, Write write)
{
    const auto last = read(n - 16);
    for (size_t i = 0; i + 16 < n; i += 16)
        write(i, read(i));
    write(n - 16, last);
}

// moveBlocks, but faster for short rows. There, reading two blocks at a time gains less than it takes to save
// registers for them. So short rows take one block at a time, and the loops that save registers aren't
// inlined.
template <class Read, class Write>
bool movePixels(size_t n, Read read, Write write)
{
    if (n < 16)
        return false;
    if (n > 128)
        moveLongRow(n, read, write);
    else if (n % 16)
        moveRaggedRow(n, read, write);
    else
        for (size_t i = 0; i < n; i += 16)
            write(i, read(i));
    return true;
}

template <class Source, class Destination>
bool convertBlocks(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    if constexpr (Source::bytes == 2 && Destination::bytes == 2) {
        return movePixels(
            n,
            [=](size_t i) -> uint8x16x2_t {
                const uint8x16x2_t words = vld2q_u8(src + 2 * i);
                return {
                    {vsriq_n_u8(words.val[0], words.val[1], 3), vsliq_n_u8(words.val[1], words.val[0], 3)}};
            },
            [=](size_t i, uint8x16x2_t words) { vst2q_u8(dst + 2 * i, words); });
    } else {
        return movePixels(
            n, [=](size_t i) { return loadPlanes<Source>(src + i * Source::bytes); },
            [=](size_t i, const Planes& planes) {
                storePlanes<Destination>(dst + i * Destination::bytes, planes);
            });
    }
}
#else
template <class Source, class Destination>
constexpr auto method()
{
    if constexpr (Source::bytes == 2 && Destination::bytes == 2)
        return SwapWords();
    else if constexpr (Source::bytes == 2)
        return WidenWords<Source, Destination>();
    else if constexpr (Destination::bytes == 2)
        return NarrowWords<Source, Destination>();
    else
        return MoveBytes<Source, Destination>();
}

// The last pixels are read before any is written: an image can be converted in place.
template <class Source, class Destination>
bool convertBlocks(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    using Method = decltype(method<Source, Destination>());
    if (n < 16)
        return false;
    const Planes last = loadPlanes<Source>(src + (n - 16) * Source::bytes);
#    pragma clang loop unroll_count(4)
    for (size_t i = 0; i + Method::reach <= n; i += Method::pixels)
        Method::convert(src + i * Source::bytes, dst + i * Destination::bytes);
    storePlanes<Destination>(dst + (n - 16) * Destination::bytes, last);
    return true;
}
#endif

} // namespace

#define LAYOUT(kernel, Source, Destination)                                                                  \
    void kernel##V(const uint8_t* src, uint8_t* dst, uint32_t n)                                             \
    {                                                                                                        \
        if (!convertBlocks<Source, Destination>(src, dst, n))                                                \
            kernel##C(src, dst, n);                                                                          \
    }

LAYOUT(rgb565_to_rgb888, RGB565, RGB888)
LAYOUT(rgb565_to_rgba8888, RGB565, RGBA8888)
LAYOUT(rgb565_to_bgr565, RGB565, BGR565)
LAYOUT(rgb565_to_bgr888, RGB565, BGR888)
LAYOUT(rgb565_to_bgra8888, RGB565, BGRA8888)
LAYOUT(rgb888_to_rgb565, RGB888, RGB565)
LAYOUT(rgb888_to_rgba8888, RGB888, RGBA8888)
LAYOUT(rgb888_to_bgr565, RGB888, BGR565)
LAYOUT(rgb888_to_bgr888, RGB888, BGR888)
LAYOUT(rgb888_to_bgra8888, RGB888, BGRA8888)
LAYOUT(rgba8888_to_rgb565, RGBA8888, RGB565)
LAYOUT(rgba8888_to_rgb888, RGBA8888, RGB888)
LAYOUT(rgba8888_to_bgr565, RGBA8888, BGR565)
LAYOUT(rgba8888_to_bgr888, RGBA8888, BGR888)
LAYOUT(rgba8888_to_bgra8888, RGBA8888, BGRA8888)

void nmbccbgr13(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    rgb888_to_rgb565V(src, dst, n);
}
