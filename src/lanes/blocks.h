// Loops that process the elements of a row, or the pixels of an image, in blocks of a vector.
#pragma once

#include "lanes/prefetch.h"

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <type_traits>

namespace nmb {

// Advances a pointer, and hides from the compiler by how much. Otherwise it would calculate the address of
// each access from the start of the row, or even of the image, which takes more instructions and registers.
template <class T>
__attribute__((always_inline)) inline void movePointer(T*& pointer, ptrdiff_t elements)
{
    pointer += elements;
    asm("" : "+r"(pointer));
}

// Calls block(i) for each whole block of Size elements, and single(i) for each of the remaining elements.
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

// Calls block(i) for blocks of Size elements that together cover the elements from "begin" to before "end".
// The last block may overlap the one before it, so a block mustn't write what it reads: the elements in both
// would change twice. Returns false, without a call, if there are fewer elements than Size.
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

// Covers n columns with calls of two(x) for columns x to x + 15 and one(x) for x to x + 7. With 16 columns at
// once, a processor can work on eight while it waits for results of the others. The last block may overlap
// the one before it, so a block mustn't write what it reads. Returns false, without a call, for fewer than 8
// columns.
template <class One, class Two>
bool coverColumns(size_t n, One&& one, Two&& two)
{
    if (n < 8)
        return false;
    size_t x = 0;
    for (; x + 16 <= n; x += 16)
        two(x);
    if (x == n)
        return true;
    if (n - x > 8 && n >= 16) {
        two(n - 16);
    } else {
        if (n - x > 8)
            one(x);
        one(n - 8);
    }
    return true;
}

// Calls write(i, read(i)) for blocks of Size elements that together cover n elements. Unlike coverBlocks, it
// can work in place if the written elements aren't larger than those read: where blocks overlap, both are
// read first. AtOnce blocks are read before the first of them is written: 4, or 2 if a block fills several
// registers. Returns false, without a call, if there are fewer elements than Size.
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
    // Several blocks are read before the first is written: an in-order processor would wait before storing a
    // result that it has only just calculated.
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

// ---- Rows whose pixels lie in several buffers, such as luma and chroma

// One of the buffers, with Bytes bytes for every Group pixels, such as 1 byte for 2 pixels where chroma is
// halved.
template <class Byte, size_t Bytes, size_t Group>
struct Stream {
    Byte* data;

    Byte* at(size_t pixel) const { return data + pixel / Group * Bytes; }
    template <size_t Pixels>
    void prefetch(size_t pixel) const
    {
        if constexpr (std::is_const_v<Byte>)
            prefetchAhead<Pixels / Group * Bytes>(at(pixel));
    }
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

// Copies a few bytes, at least one, faster than a call of memcpy.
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

template <class T>
inline void copyFew(T* to, const T* from, size_t n)
{
    copyFew(reinterpret_cast<uint8_t*>(to), reinterpret_cast<const uint8_t*>(from), n * sizeof(T));
}

// Copies n bytes between rows that don't overlap. On ARM this is faster than memcpy for short rows, and no
// slower for long ones.
inline void copyRow(uint8_t* to, const uint8_t* from, size_t n)
{
#ifdef __ARM_NEON
    if (n < 16)
        return n ? copyFew(to, from, n) : void();
    const auto copy = [&]<size_t Bytes>(std::integral_constant<size_t, Bytes>) {
        memcpy(to, from, Bytes);
        to += Bytes;
        from += Bytes;
        // Hides the addresses from compilers, which would recognise a copying loop and call memcpy.
        asm("" : "+r"(to), "+r"(from));
    };
    for (size_t i = n / 64; i; --i) {
        prefetchAhead<64>(from);
        copy(std::integral_constant<size_t, 64>());
    }
    if (n & 32)
        copy(std::integral_constant<size_t, 32>());
    if (n & 16)
        copy(std::integral_constant<size_t, 16>());
    if (const size_t rest = n % 16)
        memcpy(to + rest - 16, from + rest - 16, 16);
#else
    memcpy(to, from, n);
#endif
}

template <class T>
inline void copyRow(T* to, const T* from, size_t n)
{
    copyRow(reinterpret_cast<uint8_t*>(to), reinterpret_cast<const uint8_t*>(from), n * sizeof(T));
}

// Calls block(address in each stream...) for Size pixels at a time, until all pixels of a row are done. A row
// must have at least Size pixels. The last block may overlap the one before it: so no stream may be both read
// and written, and the width must be a multiple of each stream's Group.
template <size_t Size, class Block, class... S>
void inBlocks(size_t pixels, Block block, S... streams)
{
    for (size_t i = 0; i + Size < pixels; i += Size) {
        if (i % 32 == 0)
            (streams.template prefetch<32>(i), ...);
        block(streams.at(i)...);
    }
    block(streams.at(pixels - Size)...);
}

} // namespace nmb
