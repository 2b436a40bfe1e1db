// Picks pixels out of a row by table look-ups, eight at a time.
#pragma once

#include "lanes/neon.h"
#include "lanes/prefetch.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace nmb::resampling {

// Length neighbouring pixels of a row, in the registers that one table look-up can read
template <size_t Length>
struct Stretch;

template <>
struct Stretch<16> {
    uint8x8x2_t pixels;

    Stretch(uint8x16_t all) : pixels{{vget_low_u8(all), vget_high_u8(all)}} {}
    explicit Stretch(const uint8_t* from) : Stretch(vld1q_u8(from)) {}

    // The pixels at eight indices; 0 for indices from Length on
    uint8x8_t pick(uint8x8_t places) const { return vtbl2_u8(pixels, places); }
};

template <>
struct Stretch<32> {
    uint8x8x4_t pixels;

    Stretch(uint8x16_t low, uint8x16_t high)
        : pixels{{vget_low_u8(low), vget_high_u8(low), vget_low_u8(high), vget_high_u8(high)}}
    {
    }
    explicit Stretch(const uint8_t* from) : Stretch(vld1q_u8(from), vld1q_u8(from + 16)) {}

    uint8x8_t pick(uint8x8_t places) const { return vtbl4_u8(pixels, places); }
};

// The source pixels of eight neighbouring columns of the result: "places" are indices into the Stretch that
// starts at source column "begin".
struct LookUp {
    uint32_t begin;
    uint8_t places[8];
};

// Looks up a row of the result in blocks of eight columns. The last one ends with the row and may overlap the
// one before it.
class LookUps {
public:
    LookUps() = default;

    // The number of blocks in a row of n columns
    static constexpr uint32_t count(uint32_t n) { return n / 8 + (n % 8 > 0); }
    // The first column of block i in a row of n columns, at least 8
    static constexpr uint32_t first(uint32_t n, uint32_t i) { return std::min(8 * i, n - 8); }

    // Column i of the result is made of source column columns[i] and up to "ahead" columns to its right.
    // columns[i] must not decrease with i. "memory" has room for count(n) blocks.
    LookUps(LookUp* memory, uint32_t n, uint32_t srcWidth, uint32_t ahead, const uint32_t* columns)
        : n_(n), blocks_(memory)
    {
        for (const uint32_t length : {16, 32})
            if (n >= 8 && srcWidth >= length && fill(length, srcWidth, ahead, columns)) {
                length_ = length;
                break;
            }
    }

    // False if look-ups can't serve the row: the source has fewer than 16 columns, the result fewer than 8,
    // or eight neighbouring columns come from more than 32 source pixels.
    explicit operator bool() const { return length_; }

    // For each block i of eight columns from "begin" up to, but without, "end", of which x is the first
    // column: loads a Stretch of each source row, calls read(i, x, places, stretches...) and passes its
    // result on to write(x, result). IsFar says whether rows lie in memory rather than in the cache.
    template <bool IsFar, class Read, class Write, class... Row>
    void each(uint32_t begin, uint32_t end, const Read& read, const Write& write, const Row*... rows) const
    {
        if (length_ == 16)
            Loop<16, IsFar>{n_, blocks_}(begin, end, read, write, rows...);
        else
            Loop<32, IsFar>{n_, blocks_}(begin, end, read, write, rows...);
    }
    template <class Read, class Write, class... Row>
    void each(const Read& read, const Write& write, const Row*... rows) const
    {
        each<false>(0, count(n_), read, write, rows...);
    }

private:
    bool fill(uint32_t length, uint32_t srcWidth, uint32_t ahead, const uint32_t* columns) const
    {
        const uint32_t n = n_, lastBegin = srcWidth - length;
        LookUp* block = blocks_;
        for (uint32_t i = 0; i < count(n); ++i, ++block) {
            const uint32_t* const eight = columns + first(n, i);
            const uint32_t begin = std::min(eight[0], lastBegin);
            if (std::min(eight[7] + ahead, srcWidth - 1) - begin >= length)
                return false;
            const auto places = [=](size_t at) {
                return vmovn_u32(vsubq_u32(vld1q_u32(eight + at), vdupq_n_u32(begin)));
            };
            block->begin = begin;
            vst1_u8(block->places, vmovn_u16(vcombine_u16(places(0), places(4))));
        }
        return true;
    }

    template <size_t Length, bool IsFar>
    struct Loop {
        uint32_t n;
        const LookUp* blocks;

        template <class Read, class Write, class... Row>
        void operator()(uint32_t i, uint32_t end, Read read, Write write, const Row*... rows) const
        {
            const auto readAt = [=, this](uint32_t i, uint32_t x) {
                const LookUp& block = blocks[i];
                return read(i, x, vld1_u8(block.places), Stretch<Length>(rows + block.begin)...);
            };
            // Two blocks are read before the first is written, which hides the latency of the look-ups. More
            // rows may not fit the registers.
            if constexpr (sizeof...(Row) == 1)
                for (; i + 2 < end; i += 2) {
                    const uint32_t x = 8 * i;
                    if constexpr (IsFar)
                        (prefetchAhead<Length>(rows + blocks[i].begin), ...);
                    const auto a = readAt(i, x), b = readAt(i + 1, 8 * (i + 1));
                    write(x, a);
                    write(8 * (i + 1), b);
                }
            for (; i < end; ++i) {
                const uint32_t x = first(n, i);
                write(x, readAt(i, x));
            }
        }
    };

    uint32_t n_ = 0, length_ = 0;
    LookUp* blocks_ = nullptr;
};

} // namespace nmb::resampling
