// The loop for kernels that rearrange the bytes of a row.
#pragma once

#include "lanes/blocks.h"

#include <cstddef>
#include <cstdint>
#include <tuple>

namespace nmb {

// Copies n pixels from one layout to another in blocks of Size, the last of which may overlap the one before
// it. Works in place if pixels don't grow. Returns false, without a change, if n < Size.
//
// "From" and "To" point to a pixel and have
//
//     from.load()         returns Size pixels in registers
//     to.store(block)     writes what load() returned
//     advance()           moves on by Size pixels
//     from.prefetch()     calls prefetchAhead() for 2 * Size pixels
//     from + n, to + n    the place n pixels further
//
// Each block is stored only after the next one has been loaded, so an in-order processor needn't wait. Never
// more than two blocks are in registers: for a third, most kernels would first have to save registers to the
// stack, which takes as long as a block.
template <size_t Size = 16, class From, class To>
inline bool moveRow(From from, To to, size_t n)
{
    if (n < Size)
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
    constexpr auto size = static_cast<ptrdiff_t>(Size);
    auto rest = static_cast<ptrdiff_t>(n - Size); // pixels after "a"
    for (; rest >= 2 * size; rest -= 2 * size) {
        from.prefetch();
        const auto b = load();
        store(a);
        a = load();
        store(b);
    }
    if (rest > size) {
        const auto b = load();
        store(a);
        const auto last = (from + (rest - 2 * size)).load();
        store(b);
        (to + (rest - 2 * size)).store(last);
    } else if (rest == size) {
        const auto b = load();
        store(a);
        to.store(b);
    } else if (rest > 0) {
        const auto last = (from + (rest - size)).load();
        store(a);
        (to + (rest - size)).store(last);
    } else {
        to.store(a);
    }
    return true;
}

// The source or the destination of moveRow(), for pixels that lie in one row or in several, such as a row of
// Cb and one of Cr. reads<bytes of a pixel>() gives a row of the source, writes<>() one of the destination.
// "function" loads or stores a block: it is called as function(address in each row...) for a source, and as
// function(block, address in each row...) for a destination.
template <size_t Size, class Function, class... Row>
class Blocks {
public:
    constexpr Blocks(Function function, Row... rows) : function_(function), rows_(rows...) {}

    Blocks operator+(ptrdiff_t pixels) const
    {
        Blocks moved = *this;
        std::apply([=](Row&... row) { ((row.data += pixels * bytesOf(row)), ...); }, moved.rows_);
        return moved;
    }
    void advance()
    {
        std::apply([](Row&... row) { (movePointer(row.data, Size * bytesOf(row)), ...); }, rows_);
    }
    void prefetch() const
    {
        std::apply([](const Row&... row) { (row.template prefetch<2 * Size>(0), ...); }, rows_);
    }
    auto load() const
    {
        return std::apply([this](const Row&... row) { return function_(row.data...); }, rows_);
    }
    template <class Block>
    void store(const Block& block) const
    {
        std::apply([&](const Row&... row) { function_(block, row.data...); }, rows_);
    }

private:
    template <class Byte, size_t Bytes>
    static constexpr ptrdiff_t bytesOf(Stream<Byte, Bytes, 1>)
    {
        return Bytes;
    }

    [[no_unique_address]] Function function_;
    std::tuple<Row...> rows_;
};

template <size_t Size = 16, class Function, class... Row>
constexpr Blocks<Size, Function, Row...> blocks(Function function, Row... rows)
{
    return {function, rows...};
}

} // namespace nmb
