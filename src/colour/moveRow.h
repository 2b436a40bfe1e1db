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
//     to.store(block)     writes what load() returned
//     advance()           moves on by 16 pixels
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
        to.advance();
    };
    const auto load = [&] {
        const auto block = from.load();
        from.advance();
        return block;
    };
    auto a = load();
    auto rest = static_cast<ptrdiff_t>(n - 16); // pixels behind "a"
    for (; rest >= 32; rest -= 32) {
        const auto b = load();
        store(a);
        a = load();
        store(b);
    }
    if (rest > 16) {
        const auto b = load();
        store(a);
        const auto last = (from + (rest - 32)).load();
        store(b);
        (to + (rest - 32)).store(last);
    } else if (rest == 16) {
        const auto b = load();
        store(a);
        to.store(b);
    } else if (rest > 0) {
        const auto last = (from + (rest - 16)).load();
        store(a);
        (to + (rest - 16)).store(last);
    } else {
        to.store(a);
    }
    return true;
}

} // namespace nmb::colour
