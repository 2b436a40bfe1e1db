// The loop for kernels that rearrange the bytes of a row.
#pragma once

#include <cstddef>
#include <cstdint>

namespace nmb::colour {

// Copies n pixels from one layout to another in blocks of 16, the last of which may overlap the one before
// it. Works in place if pixels don't grow. Returns false, without a change, if n < 16.
//
// "From" and "To" point to a pixel and have
//
//     from.load()         returns 16 pixels in registers
//     from.advance()      moves on by 16 pixels
//     to.store(block)     writes what load() returned
//     from + n, to + n    the place n pixels further
//
// Each block is stored only after the next one has been loaded, so an in-order processor needn't wait. Never
// more than two blocks are in registers: for a third, most kernels would first have to save registers to the
// stack, which takes as long as a block.
template <class From, class To>
inline bool moveRow(From from, To to, size_t n)
{
    if (n < 16)
        return false;
    const auto store = [&](const auto& block) {
        to.store(block);
        to = to + 16;
    };
    const auto load = [&] {
        const auto block = from.load();
        from.advance();
        return block;
    };
    auto a = load();
    for (; n >= 48; n -= 32) {
        const auto b = load();
        store(a);
        a = load();
        store(b);
    }
    // n pixels remain to be stored. The first 16 of them are in "a" already, and "from" points to the next.
    const auto rest = static_cast<ptrdiff_t>(n);
    if (rest > 32) {
        const auto b = load();
        store(a);
        const auto last = (from + (rest - 48)).load();
        to.store(b);
        (to + (rest - 32)).store(last);
    } else if (rest > 16) {
        const auto last = (from + (rest - 32)).load();
        to.store(a);
        (to + (rest - 16)).store(last);
    } else {
        to.store(a);
    }
    return true;
}

// Adds to a pointer. The compiler can't tell by how much: else it would address several blocks from one
// pointer, which takes more instructions than loads that advance it.
inline void advance(const uint8_t*& pointer, size_t bytes)
{
    pointer += bytes;
    asm("" : "+r"(pointer));
}

} // namespace nmb::colour
