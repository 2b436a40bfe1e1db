// Scaling by whole ratios, in vectors: all pixels of the result are made alike, so no tables are needed.
#pragma once

#include "resampling/columnSums.h"
#include "resampling/scaling.h"

#include <algorithm>
#include <type_traits>

namespace nmb::resampling {

// All functions here return false, with nothing written, for sizes that they don't serve, among them rows
// that are too short for vectors.

// Halves both axes: the means of 2 x 2 pixels, with halves rounded up.
bool halve(Scaling image);

// Doubles both axes by repeating each pixel.
bool repeatTwice(Scaling image);

// Scales to the nearest pixels: doubles as repeatTwice() does, or takes the pixel under the centre of each
// pixel of the result for half and for a quarter of the size.
bool nearestByTwo(Scaling image);

// Halves as halve() does, doubles by interpolation between the centres of the source pixels, or scales to a
// quarter: the means of the middle 2 x 2 of 4 x 4 pixels.
bool bilinearByTwo(Scaling image);

// ---- Means of blocks

// Loops that read "rows" rows side by side prefetch the same columns of the rows below these, so many bytes
// further on: else nobody would prefetch where those rows start. Only where both fit the first-level cache.
constexpr size_t rowsAhead(size_t stride, size_t rows)
{
    return stride * rows < 12288 ? stride * rows : 0;
}

// The sums of eight neighbouring blocks that are Across columns wide. Rows are added one by one.
template <size_t Across>
class BlockSums {
public:
    explicit BlockSums(const uint8_t* row)
    {
        for (size_t i = 0; i < Across / 2; ++i)
            pairs_[i] = vpaddlq_u8(vld1q_u8(row + 16 * i));
    }

    void add(const uint8_t* row)
    {
        for (size_t i = 0; i < Across / 2; ++i)
            pairs_[i] = vpadalq_u8(pairs_[i], vld1q_u8(row + 16 * i));
    }

    uint16x8_t sums() const { return addPairs<Across / 2>(pairs_); }

private:
    // Adds neighbouring sums until there is one for each block.
    template <size_t Count>
    static uint16x8_t addPairs(const uint16x8_t* sums)
    {
        if constexpr (Count == 1) {
            return *sums;
        } else {
            const uint16x8_t a = addPairs<Count / 2>(sums), b = addPairs<Count / 2>(sums + Count / 2);
            return vcombine_u16(vpadd_u16(vget_low_u16(a), vget_high_u16(a)),
                                vpadd_u16(vget_low_u16(b), vget_high_u16(b)));
        }
    }

    uint16x8_t pairs_[Across / 2];
};

template <>
class BlockSums<1> {
public:
    explicit BlockSums(const uint8_t* row) : sums_(vmovl_u8(vld1_u8(row))) {}
    void add(const uint8_t* row) { sums_ = vaddw_u8(sums_, vld1_u8(row)); }
    uint16x8_t sums() const { return sums_; }

private:
    uint16x8_t sums_;
};

template <>
class BlockSums<3> {
public:
    explicit BlockSums(const uint8_t* row) : sums_(threes(row)) {}
    void add(const uint8_t* row) { sums_ = vaddq_u16(sums_, threes(row)); }
    uint16x8_t sums() const { return sums_; }

private:
    static uint16x8_t threes(const uint8_t* row)
    {
        const uint8x8x3_t columns = vld3_u8(row);
        return vaddw_u8(vaddl_u8(columns.val[0], columns.val[1]), columns.val[2]);
    }

    uint16x8_t sums_;
};

// Averages blocks of Across x down pixels. "down" is a number, or a std::integral_constant, with which the
// compiler unrolls the loop over the rows of a block. Returns false, with nothing written, for fewer than
// eight columns.
template <size_t Across, class Means, class Rows>
bool averageBlocks(Plane<const uint8_t> src, Rows down, Plane<uint8_t> dst, uint32_t width, uint32_t height)
{
    const Means means(static_cast<uint32_t>(Across * down));
    const size_t stride = src.stride, ahead = rowsAhead(stride, down);
    for (size_t y = 0; y < height; ++y) {
        const uint8_t* const from = src.row(y * down);
        uint8_t* const to = dst.row(y);
        const auto one = [=](size_t x) {
            const uint8_t* at = from + Across * x;
            BlockSums<Across> blocks(at);
            for (uint32_t i = 1; i < down; ++i)
                blocks.add(at += stride);
            vst1_u8(to + x, means(blocks.sums()));
        };
        // Averages 16 blocks. Adding to two sums in turn hides the latency of the additions.
        const auto two = [=](size_t x) {
            const uint8_t* at = from + Across * x;
            prefetchAhead<16 * Across>(at + ahead);
            BlockSums<Across> left(at), right(at + 8 * Across);
            for (uint32_t i = 1; i < down; ++i) {
                movePointer(at, ptrdiff_t(stride));
                prefetchAhead<16 * Across>(at + ahead);
                left.add(at);
                right.add(at + 8 * Across);
            }
            vst1q_u8(to + x, vcombine_u8(means(left.sums()), means(right.sums())));
        };
        if (!coverColumns(width, one, two))
            return false;
    }
    return true;
}

// Halves an image: writes the means of 2 x 2 pixels, rounded to the nearest number (halves up) or down.
// Returns false, with nothing written, for fewer than eight columns.
template <bool ToNearest>
bool halve(Plane<const uint8_t> src, Plane<uint8_t> dst, uint32_t width, uint32_t height)
{
    if (width < 8)
        return false;
    for (; height; --height, src.data += 2 * size_t(src.stride), dst.data += dst.stride) {
        const uint8_t *top = src.data, *bottom = src.below(top);
        uint8_t* to = dst.data;
        auto rest = static_cast<ptrdiff_t>(width);
        const auto eight = [&](ptrdiff_t x) {
            const uint16x8_t sums = vpadalq_u8(vpaddlq_u8(vld1q_u8(top + 2 * x)), vld1q_u8(bottom + 2 * x));
            return ToNearest ? vrshrn_n_u16(sums, 2) : vshrn_n_u16(sums, 2);
        };
        const auto sixteen = [&](ptrdiff_t x) { return vcombine_u8(eight(x), eight(x + 8)); };
        const auto advance = [&](ptrdiff_t columns) {
            rest -= columns;
            movePointer(top, 2 * columns);
            movePointer(bottom, 2 * columns);
            movePointer(to, columns);
        };
        while (rest >= 32) {
            // The next upper row, and this lower one: at the end of each, the start of the row below it
            prefetchAhead<64>(top + 2 * size_t(src.stride));
            prefetchAhead<64>(bottom);
            const uint8x16_t left = sixteen(0), right = sixteen(16);
            vst1q_u8(to, left);
            vst1q_u8(to + 16, right);
            advance(32);
        }
        if (rest >= 16) {
            vst1q_u8(to, sixteen(0));
            advance(16);
        }
        if (rest >= 8) {
            vst1_u8(to, eight(0));
            advance(8);
        }
        if (rest) // the last block overlaps the one before it
            vst1_u8(to + rest - 8, eight(rest - 8));
    }
    return true;
}

// Averages blocks of any width: adds up each column over the rows of a block, then the columns of each block.
// Handles a row of the result in pieces, so that the sums fit the stack.
template <class Means>
bool averageWideBlocks(Plane<const uint8_t> src, uint32_t across, uint32_t down, Plane<uint8_t> dst,
                       uint32_t width, uint32_t height)
{
    constexpr uint32_t mostColumns = 1024;
    const uint32_t piece = std::min(mostColumns / across, width), columns = piece * across;
    if (piece < 8 || columns < 16 || down > mostRows)
        return false;
    uint16_t columnSums[mostColumns];
    uint32_t sums[mostColumns / 2 + 8] = {};
    const Means means(across * down);
    const size_t stride = src.stride;
    for (size_t y = 0; y < height; ++y)
        for (uint32_t begin = 0; begin < width; begin += piece) {
            begin = std::min(begin, width - piece); // the last piece may overlap the one before it
            const uint8_t* const from = src.row(y * down) + size_t(begin) * across;
            storeColumnSums(from, stride, down, columnSums, columns);
            const uint16_t* column = columnSums;
            for (uint32_t x = 0; x < piece; ++x) {
                uint32_t sum = 0;
                for (uint32_t i = 0; i < across; ++i)
                    sum += *column++;
                sums[x] = sum;
            }
            uint8_t* const to = dst.row(y) + begin;
            const auto eight = [=, &sums](size_t x) {
                return means(vld1q_u32(sums + x), vld1q_u32(sums + x + 4));
            };
            coverBlocks<8>(0, piece, [=](size_t x) { vst1_u8(to + x, eight(x)); });
        }
    return true;
}

// Scales by averaging blocks of whole pixels. Means(n) turns the sums of eight blocks of n pixels into their
// means. Blocks of 4096 pixels and more aren't served.
template <class Means>
bool averageBlocks(const Scaling image)
{
    const uint32_t across = image.srcWidth / image.dstWidth, down = image.srcHeight / image.dstHeight,
                   width = image.dstWidth, height = image.dstHeight;
    const uint64_t pixels = uint64_t(across) * down;
    if (pixels > 4095)
        return false;
    const auto narrow = [=]<uint32_t Across>(std::integral_constant<uint32_t, Across>) {
        return averageBlocks<Across, Means>(image.src, down, image.dst, width, height);
    };
    if (width >= 8 && pixels <= 255) // sums fit 16 bits
        switch (across) {
        case 1:
            return narrow(std::integral_constant<uint32_t, 1>());
        case 2:
            return narrow(std::integral_constant<uint32_t, 2>());
        case 3:
            return narrow(std::integral_constant<uint32_t, 3>());
        case 4:
            return narrow(std::integral_constant<uint32_t, 4>());
        case 8:
            return narrow(std::integral_constant<uint32_t, 8>());
        default:
            break;
        }
    return across > 1 && averageWideBlocks<Means>(image.src, across, down, image.dst, width, height);
}

} // namespace nmb::resampling
