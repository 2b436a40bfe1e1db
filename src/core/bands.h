// Calls a function, the kernel, for the pixels of an image, row by row. Most kernels are slow on short rows,
// so several rows of a narrow image are first copied into one long row, a band.
#pragma once

#include "core/rows.h"

#include <algorithm>
#include <cstring>

namespace nmb {

// One plane of an image. Its rows consist of groups of "bytes" bytes: a pixel, or neighbouring pixels that
// are treated together, such as two that share their chroma. If the image's width isn't a multiple of a
// group's, the last group of each row lacks its last "missing" bytes.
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

// Copies a rectangle of "bytes" columns, at least one, and "rows" rows.
[[gnu::noinline]] inline void copyRows(const uint8_t* from, size_t fromStride, uint8_t* to, size_t toStride,
                                       size_t bytes, size_t rows)
{
    // Copies one column of Part bytes after the other. The last one may overlap the one before it.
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

// A buffer for several rows of a narrow image, without gaps between them. Planes of const bytes are a
// kernel's input, others its output.
template <class Byte>
class Band {
public:
    static constexpr size_t size = 1024;

    Band(Groups<Byte> groups, size_t width)
        : groups_(groups), packed_(width * groups.bytes), row_(packed_ - groups.missing)
    {
        if (std::is_const_v<Byte> && groups.missing)
            memset(data_, 0, size); // kernels also read the bytes that the last groups lack
    }

    uint8_t* data() { return data_; }

    // Copies rows y to y + rows - 1 of the image into the band, if it is an input.
    void load(size_t y, size_t rows)
    {
        if constexpr (std::is_const_v<Byte>)
            copyRows(groups_.row(y), groups_.stride, data_, packed_, row_, rows);
    }
    // Copies the band into rows y to y + rows - 1 of the image, if it is an output.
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

// For narrow images: copies as many rows of each plane as fit into a band, calls kernel(start of each plane's
// band..., number of groups in a band), and goes on with the next rows. "width" counts groups.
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

// Calls kernel(first group in each plane..., number of groups) until all groups of an image are done; "width"
// counts groups too. A call may span several rows.
template <class Kernel, class... Byte>
void eachPixelRow(uint32_t width, uint32_t height, Kernel&& kernel, Groups<Byte>... planes)
{
    joinRows(width, height, ((planes.stride == size_t(width) * planes.bytes) && ...));
    if (isNarrow(width, height))
        return eachBand(width, height, kernel, planes...);
    for (size_t y = 0; y < height; ++y)
        kernel(planes.row(y)..., width);
}

} // namespace nmb
