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
// Loads 16 pixels to be stored in another layout. 565 pixels stay packed as words until then, which takes
// fewer registers.
template <class From, class To>
auto load(const uint8_t* from)
{
    if constexpr (From::bytes == 2 && To::bytes == 2) {
        const uint8x16x2_t words = vld2q_u8(from);
        return uint8x16x2_t{
            {vsriq_n_u8(words.val[0], words.val[1], 3), vsliq_n_u8(words.val[1], words.val[0], 3)}};
    } else if constexpr (From::bytes == 2) {
        return vld2q_u8(from);
    } else if constexpr (To::bytes == 2) {
        Planes planes = loadPlanes<Packed<From::bytes, To::blueFirst>>(from);
        // packWords() inserts green into the register of blue, so compilers copy blue first. This makes them
        // copy it here: later they would have to save a vector register to the stack.
        computeFirst(planes.blue);
        return packWords(planes);
    } else {
        return loadPlanes<From>(from);
    }
}

template <class To, class Block>
void store(const Block& block, uint8_t* to)
{
    if constexpr (std::is_same_v<Block, Planes>) {
        storePlanes<To>(to, block);
    } else if constexpr (To::bytes == 2) {
        vst2q_u8(to, block);
    } else {
        Block words = block;
        // Else compilers would unpack two blocks at once, and first save registers to the stack for that.
        computeBefore(to, words.val[1]);
        storePlanes<To>(to, unpackWords(words));
    }
}

template <class From, class To>
bool convertBlocks(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    const auto read = [](const uint8_t* from) { return load<From, To>(from); };
    const auto write = [](const auto& block, uint8_t* to) { store<To>(block, to); };
    return moveRow(blocks(read, reads<From::bytes>(src)), blocks(write, writes<To::bytes>(dst)), n);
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

#define NMB_LAYOUT(function, kernel, Source, Destination)                                                    \
    void kernel##V(const uint8_t* src, uint8_t* dst, uint32_t n)                                             \
    {                                                                                                        \
        if (!convertBlocks<Source, Destination>(src, dst, n))                                                \
            kernel##C(src, dst, n);                                                                          \
    }
#include "colour/rgb.def"

void nmbccbgr13(const uint8_t* src, uint8_t* dst, uint32_t n)
{
    rgb888_to_rgb565V(src, dst, n);
}
