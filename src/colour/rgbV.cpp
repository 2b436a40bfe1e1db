#include "colour/functions.h"
#include "lanes/blocks.h"
#include "lanes/pixels.h"
#ifndef __ARM_NEON
#    include "colour/rgbBytes.h"
#endif

using namespace nmb::colour;

namespace {

#ifdef __ARM_NEON
// Not inlined: rows of few whole blocks then needn't save vector registers.
template <class Read, class Write>
[[gnu::noinline]] void moveSeveral(size_t n, Read read, Write write)
{
    moveBlocks<16, 2>(n, read, write);
}

template <class Read, class Write>
bool movePixels(size_t n, Read read, Write write)
{
    if (n < 16)
        return false;
    if (n == 16)
        write(0, read(0));
    else if (n % 16 == 0 && n <= 128)
        for (size_t i = 0; i < n; i += 16)
            write(i, read(i));
    else
        moveSeveral(n, read, write);
    return true;
}

// Converts n pixels, a multiple of 8, between layouts of 3 and 4 bytes. In assembly, because compilers copy
// each register between the load of a structure and the store of another.
template <class Source, class Destination>
void moveEights(const uint8_t* src, uint8_t* dst, size_t n)
{
    constexpr bool swap = Source::blueFirst != Destination::blueFirst;
    asm volatile("vmov.i8 d3, #255\n"
                 "1:\n"
                 ".if %c[source] == 3\n"
                 "vld3.8 {d0, d1, d2}, [%[src]]!\n"
                 ".else\n"
                 "vld4.8 {d0, d1, d2, d3}, [%[src]]!\n"
                 ".endif\n"
                 "subs %[n], %[n], #8\n"
                 ".if %c[swap]\n"
                 "vswp d0, d2\n"
                 ".endif\n"
                 ".if %c[destination] == 3\n"
                 "vst3.8 {d0, d1, d2}, [%[dst]]!\n"
                 ".else\n"
                 "vst4.8 {d0, d1, d2, d3}, [%[dst]]!\n"
                 ".endif\n"
                 "bne 1b"
                 : [src] "+r"(src), [dst] "+r"(dst), [n] "+r"(n)
                 : [source] "i"(Source::bytes), [destination] "i"(Destination::bytes), [swap] "i"(swap)
                 : "d0", "d1", "d2", "d3", "cc", "memory");
}

// From 4 bytes to the first 3 of them compilers copy no register.
template <>
void moveEights<RGBA8888, RGB888>(const uint8_t* src, uint8_t* dst, size_t n)
{
    for (; n >= 16; n -= 16, src += 64, dst += 48) {
        const uint8x16x4_t from = vld4q_u8(src);
        const uint8x16x3_t to = {{from.val[0], from.val[1], from.val[2]}};
        vst3q_u8(dst, to);
    }
    if (n) {
        const uint8x8x4_t from = vld4_u8(src);
        const uint8x8x3_t to = {{from.val[0], from.val[1], from.val[2]}};
        vst3_u8(dst, to);
    }
}

// Any number of pixels from 8 on. The last ones are read before any is written: an image can be converted in
// place. Not inlined, because it needs a stack frame.
template <class Source, class Destination>
[[gnu::noinline]] void moveWithRest(const uint8_t* src, uint8_t* dst, size_t n)
{
    uint8_t last[8 * Destination::bytes];
    moveEights<Source, Destination>(src + (n - 8) * Source::bytes, last, 8);
    moveEights<Source, Destination>(src, dst, n - n % 8);
    memcpy(dst + (n - 8) * Destination::bytes, last, sizeof last);
}

template <class Source, class Destination>
bool convertBlocks(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    if constexpr (Source::bytes > 2 && Destination::bytes > 2) {
        if (n < 8)
            return false;
        if (n % 8)
            moveWithRest<Source, Destination>(src, dst, n);
        else
            moveEights<Source, Destination>(src, dst, n);
        return true;
    } else if constexpr (Source::bytes == 2 && Destination::bytes == 2) {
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
