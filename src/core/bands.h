// Calls a kernel for the pixels of an image, row by row. Most kernels are slow on short rows, so several rows
// of a narrow image are first copied into one long row, a band.
#pragma once

#include "core/rows.h"

#include <algorithm>
#include <cstring>

namespace nmb {

// An image with "bytes" bytes for each pixel, or for each group of pixels that share them. Each row ends
// "missing" bytes before the end of its last group, where the width isn't a multiple of a group's.
template <class Byte>
struct Groups {
    Byte* data;
    size_t stride;
    uint32_t bytes, missing = 0;

    Byte* row(size_t y) const { return data + y * stride; }
};
template <class Byte>
Groups(Byte*, size_t, uint32_t, uint32_t = 0) -> Groups<Byte>;

// Copies the first Bytes bytes of each row.
template <size_t Bytes>
inline void copyColumn(const uint8_t* __restrict from, size_t fromStride, uint8_t* __restrict to,
                       size_t toStride, size_t rows)
{
    struct Part {
        uint8_t bytes[Bytes];
    };
    const auto load = [&] {
        Part part;
        memcpy(&part, from, Bytes);
        from += fromStride;
        return part;
    };
    const auto store = [&](Part part) {
        memcpy(to, &part, Bytes);
        to += toStride;
    };
    // Four loads before the first store, because an in-order processor would wait for each load.
    for (; rows >= 4; rows -= 4) {
        const Part a = load(), b = load(), c = load(), d = load();
        store(a), store(b), store(c), store(d);
    }
    for (; rows; --rows)
        store(load());
}

// Copies rows of at least one byte.
[[gnu::noinline]] inline void copyRows(const uint8_t* from, size_t fromStride, uint8_t* to, size_t toStride,
                                       size_t bytes, size_t rows)
{
    // In columns of Part bytes, of which the last may overlap the one before it.
    const auto inParts = [=]<size_t Part>(std::integral_constant<size_t, Part>) {
        const size_t last = bytes - Part;
        for (size_t i = 0; i < last; i += Part)
            copyColumn<Part>(from + i, fromStride, to + i, toStride, rows);
        copyColumn<Part>(from + last, fromStride, to + last, toStride, rows);
    };
    if (bytes >= 16)
        inParts(std::integral_constant<size_t, 16>());
    else if (bytes >= 8)
        inParts(std::integral_constant<size_t, 8>());
    else if (bytes >= 4)
        inParts(std::integral_constant<size_t, 4>());
    else if (bytes >= 2)
        inParts(std::integral_constant<size_t, 2>());
    else
        inParts(std::integral_constant<size_t, 1>());
}

// Several rows of a narrow image, packed.
template <class Byte>
class Band {
public:
    static constexpr size_t size = 1024;

    Band(Groups<Byte> groups, size_t width)
        : groups_(groups), packed_(width * groups.bytes), row_(packed_ - groups.missing)
    {
        if (std::is_const_v<Byte> && groups.missing)
            memset(data_, 0, size); // kernels also read the missing bytes
    }

    uint8_t* data() { return data_; }

    // Copies the rows from y on into the band if the kernel reads this image, and back if it writes it.
    void load(size_t y, size_t rows)
    {
        if constexpr (std::is_const_v<Byte>)
            copyRows(groups_.row(y), groups_.stride, data_, packed_, row_, rows);
    }
    void store(size_t y, size_t rows)
    {
        if constexpr (!std::is_const_v<Byte>)
            copyRows(data_, packed_, groups_.row(y), groups_.stride, row_, rows);
    }

private:
    Groups<Byte> groups_;
    size_t packed_, row_;
    alignas(uint32_t) uint8_t data_[size];
};

constexpr bool isNarrow(uint32_t width, uint32_t height)
{
    return width && width < 16 && height > 1;
}

// Calls kernel(band of each plane..., number of pixels) until all rows of a narrow image are done.
template <class Kernel, class... Byte>
void eachBand(uint32_t width, uint32_t height, Kernel&& kernel, Groups<Byte>... planes)
{
    const uint32_t most = Band<uint8_t>::size / (width * std::max({planes.bytes...}));
    const auto through = [&](auto&&... bands) {
        for (uint32_t y = 0; y < height; y += most) {
            const uint32_t rows = std::min(most, height - y);
            (bands.load(y, rows), ...);
            kernel(bands.data()..., rows * width);
            (bands.store(y, rows), ...);
        }
    };
    through(Band(planes, width)...);
}

// Calls kernel(first pixel in each plane..., number of pixels) until all pixels of an image are done. A call
// may span several rows.
template <class Kernel, class... Byte>
void eachPixelRow(uint32_t width, uint32_t height, Kernel&& kernel, Groups<Byte>... planes)
{
    joinRows(width, height, ((planes.stride == uint64_t(width) * planes.bytes) && ...));
    if (isNarrow(width, height))
        return eachBand(width, height, kernel, planes...);
    for (size_t y = 0; y < height; ++y)
        kernel(planes.row(y)..., width);
}

} // namespace nmb
