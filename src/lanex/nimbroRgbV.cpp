/*
 * Converts a row of n pixels from one layout to another. Each kernel is an instance of
 * convertRow() for a pair of layout types, which supply the pixel size and the access to single
 * pixels. Blocks of 16 pixels go through loadPlanes() and storePlanes() instead.
 */
#include "frame/kernels.h"
#include "lanex/blocks.h"
#include "lanex/pixels.h"

using namespace nmb;

template <class Source, class Destination>
static void convertRow(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    // i counts pixels, not bytes, since the two layouts can differ in size: with 3 bytes per
    // pixel, pixel 16 begins at byte 48.
    const auto from = [=](size_t i) { return src + i * Source::bytes; };
    const auto to = [=](size_t i) { return dst + i * Destination::bytes; };
    eachBlock<16>(
        n, [=](size_t i) { storePlanes<Destination>(to(i), loadPlanes<Source>(from(i))); },
        [=](size_t i) { Destination::store(to(i), Source::load(from(i))); });
}

#define LAYOUT(kernel, Source, Destination)                                                                  \
    void kernel(const uint8_t* src, uint8_t* dst, uint32_t n)                                                \
    {                                                                                                        \
        convertRow<Source, Destination>(src, dst, n);                                                        \
    }

LAYOUT(nmbVHccf, RGB565, RGB888)
LAYOUT(nmbVHccg, RGB565, RGBA8888)
LAYOUT(nmbVHcch, RGB565, BGR565)
LAYOUT(nmbVHcci, RGB565, BGR888)
LAYOUT(nmbVHccj, RGB565, BGRA8888)
LAYOUT(nmbVHcck, RGB888, RGB565)
LAYOUT(nmbVHccl, RGB888, RGBA8888)
LAYOUT(nmbVHccm, RGB888, BGR565)
LAYOUT(nmbVHccn, RGB888, BGR888)
LAYOUT(nmbVHcco, RGB888, BGRA8888)
LAYOUT(nmbVHccp, RGBA8888, RGB565)
LAYOUT(nmbVHccq, RGBA8888, RGB888)
LAYOUT(nmbVHccr, RGBA8888, BGR565)
LAYOUT(nmbVHccs, RGBA8888, BGR888)
LAYOUT(nmbVHcct, RGBA8888, BGRA8888)
