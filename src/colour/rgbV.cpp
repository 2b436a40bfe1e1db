#include "colour/functions.h"
#include "lanes/blocks.h"
#include "lanes/pixels.h"
#ifdef __ARM_NEON
#    include "lanes/lanes.h"
#    include "lanes/moveRow.h"
#else
#    include "colour/rgbBytes.h"
#endif

using namespace nmb::colour;

namespace {

#ifdef __ARM_NEON
// The source and the destination of moveRow() for a conversion from one layout to another. Between load and
// store, 565 pixels stay packed as words, which takes fewer registers.
template <class From, class To>
struct Source {
    const uint8_t* at;

    Source operator+(ptrdiff_t pixels) const { return {at + pixels * ptrdiff_t(From::bytes)}; }
    void advance() { movePointer(at, 16 * From::bytes); }
    void fetch() const { fetchAhead<32 * From::bytes>(at); }
    auto load() const
    {
        if constexpr (From::bytes == 2 && To::bytes == 2) {
            const uint8x16x2_t words = vld2q_u8(at);
            const uint8x16x2_t swapped = {
                {vsriq_n_u8(words.val[0], words.val[1], 3), vsliq_n_u8(words.val[1], words.val[0], 3)}};
            return swapped;
        } else if constexpr (From::bytes == 2) {
            return vld2q_u8(at);
        } else if constexpr (To::bytes == 2) {
            Planes planes = loadPlanes<Packed<From::bytes, To::blueFirst>>(at);
            // packWords() inserts green into the register of blue, so compilers copy blue first. When they do
            // so here, no vector register must be saved to the stack.
            computeFirst(planes.blue);
            return packWords(planes);
        } else {
            Planes planes = loadPlanes<From>(at);
            // To be stored, alpha must lie in the register behind blue. Compilers need fewer copies for that
            // if blue is in its register early.
            if constexpr (From::bytes < To::bytes && From::blueFirst == To::blueFirst)
                computeFirst(planes.blue);
            return planes;
        }
    }
};
template <class To>
struct Destination {
    uint8_t* at;

    Destination operator+(ptrdiff_t pixels) const { return {at + pixels * ptrdiff_t(To::bytes)}; }
    void advance() { movePointer(at, 16 * To::bytes); }
    void store(const Planes& planes) const { storePlanes<To>(at, planes); }
    void store(const uint8x16x2_t& words) const
    {
        if constexpr (To::bytes == 2)
            vst2q_u8(at, words);
        else
            store(unpackWords(words));
    }
};

template <class From, class To>
[[gnu::noinline]] void unpackLongRow(Source<From, To> from, Destination<To> to, size_t n)
{
    moveRow(from, to, n);
}

// Converts a row of 565 pixels to 3 or 4 bytes. This takes so many registers that moveRow() must first save
// some to the stack, which only pays for long rows.
template <class From, class To>
bool unpackRow(Source<From, To> from, Destination<To> to, size_t n)
{
    if (n < 16)
        return false;
    if (n > 128) {
        unpackLongRow(from, to, n);
        return true;
    }
    const auto last = (from + (n - 16)).load();
    for (; n > 16; n -= 16, from = from + 16, to = to + 16)
        to.store(from.load());
    (to + (n - 16)).store(last);
    return true;
}

template <class From, class To>
bool convertBlocks(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    const Source<From, To> from{src};
    const Destination<To> to{dst};
    return From::bytes == 2 && To::bytes > 2 ? unpackRow(from, to, n) : moveRow(from, to, n);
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

// Converts a row, or returns false if it has fewer than 16 pixels. The last pixels are read before any is
// written, so that an image can be converted in place.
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
