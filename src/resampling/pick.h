// Copies single pixels of an image: scaling to the nearest pixel, in vectors.
#pragma once

#include "core/rows.h"
#include "core/scratch.h"

#include <algorithm>

namespace nmb::resampling {

// Makes rows of which pixel x is a copy of the pixel in source column columns[x].
class PixelPicker {
public:
    // The bytes of memory that the constructor needs for rows of n pixels
    static constexpr uint32_t bytes(uint32_t n) { return 12 * (n / 8 + 4); }

    // columns[x] must not decrease with x. The object refers to "columns" and to "memory", which must be
    // aligned to 4 bytes.
    PixelPicker(const uint16_t* columns, uint32_t n, uint32_t srcWidth, void* memory);

    // Makes "height" rows: row y from source row rows[y].
    void pick(Plane<const uint8_t> src, const uint16_t* rows, Plane<uint8_t> dst, uint32_t height) const;

private:
    using Pick = void(const PixelPicker&, Plane<const uint8_t> src, const uint16_t* rows, Plane<uint8_t> dst,
                      uint32_t height);
    template <size_t Length, size_t Eights>
    class Strips;
    struct Method;
    static const Method methods[];

    const uint16_t* columns_;
    uint32_t n_;
    void* strips_;         // the memory: an array of Strips::Strip
    Pick* pick_ = nullptr; // null if none of the methods[] suits the columns
};

// Scales an image by copying single pixels. "columns" and "rows" have a function next(to, n), which sets
// to[i] to the index of the source column or row that is copied, for the next n columns or rows of the
// result. n is a multiple of 8 except in the last call, and "to" has room for a multiple of 8. Rows of more
// than 160 pixels need scratch memory: returns false if there is none.
template <class Columns, class Rows>
bool pickPixels(Plane<const uint8_t> src, uint32_t srcWidth, Columns columns, Rows rows, Plane<uint8_t> dst,
                uint32_t dstWidth, uint32_t dstHeight, unsigned alignment = 16)
{
    const auto pick = [&](uint16_t* fromColumns, uint8_t* memory) {
        columns.next(fromColumns, dstWidth);
        const PixelPicker picker(fromColumns, dstWidth, srcWidth, memory);
        uint16_t fromRows[64];
        for (uint32_t y = 0, n; y < dstHeight; y += n) {
            n = std::min(dstHeight - y, 64u);
            rows.next(fromRows, n);
            picker.pick(src, fromRows, {dst.row(y), dst.stride}, n);
        }
    };
    constexpr uint32_t narrow = 160;
    if (dstWidth <= narrow) {
        uint16_t fromColumns[narrow];
        alignas(4) uint8_t memory[PixelPicker::bytes(narrow)];
        pick(fromColumns, memory);
        return true;
    }
    const ScratchParts<uint16_t, uint8_t> scratch({Size(dstWidth) + 7, PixelPicker::bytes(dstWidth)},
                                                  alignment);
    if (scratch)
        pick(std::get<0>(scratch.parts()), std::get<1>(scratch.parts()));
    return bool(scratch);
}

} // namespace nmb::resampling
