// The loops of vector rows.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <type_traits>

namespace nmb {

// Calls block(i) for every whole block of Size elements and single(i) for each element behind them. These are
// few: a compiler that vectorised their loop would only spoil the other.
template <size_t Size, class Block, class Single>
inline void eachBlock(size_t elements, Block&& block, Single&& single)
{
    size_t i = 0;
#pragma clang loop unroll_count(4)
    for (const size_t whole = elements - elements % Size; i < whole; i += Size)
        block(i);
#pragma clang loop vectorize(disable) unroll(disable)
    for (; i < elements; ++i)
        single(i);
}

// Calls block(i) for blocks of Size elements that together cover the elements from "begin" to "end". The last
// one may overlap the one before it, so nothing that a block reads may be written by another. False, without
// a call, when there are fewer elements than a block has.
template <size_t Size, class Block>
inline bool coverBlocks(size_t begin, size_t end, Block&& block)
{
    if (begin + Size > end)
        return false;
    for (; begin + Size < end; begin += Size)
        block(begin);
    block(end - Size);
    return true;
}

// Calls write(i, read(i)) for blocks of Size elements that together cover n of them. All that overlaps is
// read before it is written, so both may work in the same memory, where what is written isn't larger. AtOnce
// is 4, or 2 for what fills several registers. False, without a call, when there are fewer elements than a
// block has.
template <size_t Size, size_t AtOnce = 4, class Read, class Write>
inline bool moveBlocks(size_t n, Read&& read, Write&& write)
{
    if (n < Size)
        return false;
    const size_t end = n - Size;
    const auto last = read(end);
    size_t i = 0;
    const auto two = [&] {
        const auto a = read(i), b = read(i + Size);
        write(i, a);
        write(i + Size, b);
        i += 2 * Size;
    };
    const size_t whole = end - end % (AtOnce * Size);
    // A processor that runs instructions in order waits for each result that is stored at once.
    while (i < whole) {
        if constexpr (AtOnce == 2) {
            two();
        } else {
            const auto a = read(i), b = read(i + Size), c = read(i + 2 * Size), d = read(i + 3 * Size);
            write(i, a);
            write(i + Size, b);
            write(i + 2 * Size, c);
            write(i + 3 * Size, d);
            i += 4 * Size;
        }
    }
    while (i + Size < end)
        two();
    if (i < end)
        write(i, read(i));
    write(end, last);
    return true;
}

// Calls write(y, x, read(y, x)) for blocks of Size columns, from column x of row y on, that together cover an
// image of at least that width. The last block of a row may overlap the one before it. Each block is written
// after the next one was read, across the ends of rows too: in the meantime a processor that runs
// instructions in order needn't wait for results. So an image can also be converted in place.
template <size_t Size, class Read, class Write>
inline void streamImage(size_t width, size_t height, Read&& read, Write&& write)
{
    const size_t end = width - Size;
    auto a = read(0, 0);
    for (size_t y = 0; y < height; ++y) {
        size_t x = 0;
        for (; x + 2 * Size <= end; x += 2 * Size) {
            const auto b = read(y, x + Size);
            write(y, x, a);
            a = read(y, x + 2 * Size);
            write(y, x + Size, b);
        }
        const auto next = [&](size_t nextY, size_t nextX) {
            const auto b = read(nextY, nextX);
            write(y, x, a);
            a = b;
            x = nextX;
        };
        if (x + Size < end)
            next(y, x + Size);
        if (x < end)
            next(y, end);
        if (y + 1 < height)
            next(y + 1, 0);
    }
    write(height - 1, end, a);
}

// As moveBlocks, for a few whole blocks, which need no last one apart: narrow images have many such rows.
template <size_t Size, class Read, class Write>
inline void moveWholeBlocks(size_t n, Read&& read, Write&& write)
{
    size_t i = 0;
    for (; i + 2 * Size <= n; i += 2 * Size) {
        const auto a = read(i), b = read(i + Size);
        write(i, a);
        write(i + Size, b);
    }
    if (i < n)
        write(i, read(i));
}

// ---- Rows whose pixels have a place in several buffers

// One of the buffers: it has Bytes bytes for each Group pixels.
template <class Byte, size_t Bytes, size_t Group>
struct Stream {
    static constexpr bool written = !std::is_const_v<Byte>;

    Byte* data;

    Byte* at(size_t pixel) const { return data + pixel / Group * Bytes; }
    static constexpr size_t bytes(size_t pixels) { return (pixels + Group - 1) / Group * Bytes; }
};

template <size_t Bytes, size_t Group = 1>
constexpr Stream<const uint8_t, Bytes, Group> reads(const uint8_t* data)
{
    return {data};
}
template <size_t Bytes, size_t Group = 1>
constexpr Stream<uint8_t, Bytes, Group> writes(uint8_t* data)
{
    return {data};
}

// Copies few bytes, at least one, quicker than a call would.
inline void copyFew(uint8_t* to, const uint8_t* from, size_t n)
{
    const auto ends = [=]<size_t Part>(std::integral_constant<size_t, Part>) {
        uint8_t last[Part];
        memcpy(last, from + n - Part, Part);
        for (size_t i = 0; i + Part < n; i += Part)
            memcpy(to + i, from + i, Part);
        memcpy(to + n - Part, last, Part);
    };
    if (n >= 16) {
        ends(std::integral_constant<size_t, 16>());
    } else if (n >= 8) {
        ends(std::integral_constant<size_t, 8>());
    } else if (n >= 4) {
        ends(std::integral_constant<size_t, 4>());
    } else {
        to[0] = from[0];
        to[n / 2] = from[n / 2];
        to[n - 1] = from[n - 1];
    }
}

// Divides the n / Size whole blocks of a row into runs of 4, 2 and 1 blocks and calls move(length of the run)
// for each, a std::integral_constant. Within a run, all blocks can be loaded before the first is stored, so
// that a processor that runs instructions in order needn't wait.
template <size_t Size, class Move>
inline void inRuns(size_t n, Move&& move)
{
    for (; n >= 4 * Size; n -= 4 * Size)
        move(std::integral_constant<size_t, 4>());
    if (n & 2 * Size)
        move(std::integral_constant<size_t, 2>());
    if (n & Size)
        move(std::integral_constant<size_t, 1>());
}

// Copies n bytes between rows that don't overlap. On ARM this is faster than memcpy for short rows, and no
// slower for long ones.
inline void copyRow(uint8_t* to, const uint8_t* from, size_t n)
{
#ifdef __ARM_NEON
    if (n < 16)
        return n ? copyFew(to, from, n) : void();
    inRuns<16>(n, [&]<size_t Count>(std::integral_constant<size_t, Count>) {
        memcpy(to, from, 16 * Count);
        to += 16 * Count;
        from += 16 * Count;
        asm("" : "+r"(to)); // else compilers see a copy and call memcpy after all
    });
    if (const size_t rest = n % 16)
        memcpy(to + rest - 16, from + rest - 16, 16);
#else
    memcpy(to, from, n);
#endif
}

// Fewer pixels of a stream than a block has, with room for the others.
template <size_t Size, class S>
class Room {
public:
    Room(S stream, size_t pixels) : stream_(stream), pixels_(pixels)
    {
        if constexpr (!S::written)
            copyFew(bytes_, stream.data, S::bytes(pixels));
    }
    ~Room()
    {
        if constexpr (S::written)
            copyFew(stream_.data, bytes_, S::bytes(pixels_));
    }
    Room(const Room&) = delete;

    uint8_t* data() { return bytes_; }

private:
    S stream_;
    size_t pixels_;
    alignas(16) uint8_t bytes_[S::bytes(Size)];
};

// The least row that is worth a block with room of its own. Hosts wait when they load at once what smaller
// stores have put together.
#ifdef __ARM_NEON
constexpr size_t leastRow = 4;
#else
constexpr size_t leastRow = 16;
#endif

// Calls block(place in each stream...) until all pixels of a row are done, Size at a time. The last block
// overlaps the one before it, so no stream may be written that is read too, and with groups a row from Size
// pixels on must hold whole ones. Kept apart, so that rows that don't get here needn't save the vector
// registers.
template <size_t Size, class Block, class... S>
[[gnu::noinline]] void inBlocks(size_t pixels, Block block, S... streams)
{
    size_t i = 0;
    for (; i + Size <= pixels; i += Size)
        block(streams.at(i)...);
    if (i == pixels)
        return;
    if (i)
        block(streams.at(pixels - Size)...);
    else
        block(Room<Size, S>(streams, pixels).data()...);
}

} // namespace nmb
