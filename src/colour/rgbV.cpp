#include "colour/functions.h"
#include "lanes/pixels.h"
#ifndef __ARM_NEON
#    include "colour/rgbBytes.h"
#endif

using namespace nmb;

namespace {

// A method converts so many "pixels" in a step. It may touch those up to "reach", which the next step writes
// again.
template <class Source, class Destination>
struct ThroughPlanes {
    static constexpr size_t pixels = 16, reach = 16;

    static void convert(const uint8_t* from, uint8_t* to)
    {
        storePlanes<Destination>(to, loadPlanes<Source>(from));
    }
};

struct SwapWords {
    static constexpr size_t pixels = 8, reach = 8;

    static void convert(const uint8_t* from, uint8_t* to)
    {
        const uint16x8_t words = vreinterpretq_u16_u8(vld1q_u8(from));
        const uint16x8_t ends = vsriq_n_u16(vshlq_n_u16(words, 11), words, 11);
        vst1q_u8(to, vreinterpretq_u8_u16(vbslq_u16(vdupq_n_u16(0x07E0), words, ends)));
    }
};

template <class Source, class Destination>
constexpr auto method()
{
    if constexpr (Source::bytes == 2 && Destination::bytes == 2)
        return SwapWords();
#ifdef __ARM_NEON
    else
        return ThroughPlanes<Source, Destination>();
#else
    else if constexpr (Source::bytes == 2)
        return WidenWords<Source, Destination>();
    else if constexpr (Destination::bytes == 2)
        return NarrowWords<Source, Destination>();
    else
        return MoveBytes<Source, Destination>();
#endif
}

template <class Source, class Destination>
void convertRow(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    using Method = decltype(method<Source, Destination>());
    size_t i = 0;
#pragma clang loop unroll_count(4)
    for (; i + Method::reach <= n; i += Method::pixels)
        Method::convert(src + i * Source::bytes, dst + i * Destination::bytes);
#pragma clang loop vectorize(disable) unroll(disable)
    for (; i < n; ++i)
        Destination::store(dst + i * Destination::bytes, Source::load(src + i * Source::bytes));
}

} // namespace

#define LAYOUT(kernel, Source, Destination)                                                                  \
    void kernel(const uint8_t* src, uint8_t* dst, uint32_t n)                                                \
    {                                                                                                        \
        convertRow<Source, Destination>(src, dst, n);                                                        \
    }

LAYOUT(rgb565_to_rgb888V, RGB565, RGB888)
LAYOUT(rgb565_to_rgba8888V, RGB565, RGBA8888)
LAYOUT(rgb565_to_bgr565V, RGB565, BGR565)
LAYOUT(rgb565_to_bgr888V, RGB565, BGR888)
LAYOUT(rgb565_to_bgra8888V, RGB565, BGRA8888)
LAYOUT(rgb888_to_rgb565V, RGB888, RGB565)
LAYOUT(rgb888_to_rgba8888V, RGB888, RGBA8888)
LAYOUT(rgb888_to_bgr565V, RGB888, BGR565)
LAYOUT(rgb888_to_bgr888V, RGB888, BGR888)
LAYOUT(rgb888_to_bgra8888V, RGB888, BGRA8888)
LAYOUT(rgba8888_to_rgb565V, RGBA8888, RGB565)
LAYOUT(rgba8888_to_rgb888V, RGBA8888, RGB888)
LAYOUT(rgba8888_to_bgr565V, RGBA8888, BGR565)
LAYOUT(rgba8888_to_bgr888V, RGBA8888, BGR888)
LAYOUT(rgba8888_to_bgra8888V, RGBA8888, BGRA8888)

// Offered under a second name.
extern "C" NIMBRO_API nmbRgbRow nmbccbgr13;
LAYOUT(nmbccbgr13, RGB888, RGB565)
