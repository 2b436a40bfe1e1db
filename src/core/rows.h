// Images as rows of elements.
#pragma once

#include <cstddef>
#include <cstdint>
#include <type_traits>

namespace nmb {

// An image: its first element, and the bytes from the start of a row to that of the next. The stride is
// rounded down to the element's alignment.
template <class T>
struct Plane {
    using Byte = std::conditional_t<std::is_const_v<T>, const uint8_t, uint8_t>;

    T* data;
    uint32_t stride;

    Plane(T* data, uint32_t stride) : data(data), stride(stride - stride % alignof(T)) {}

    T* row(size_t y) const { return reinterpret_cast<T*>(reinterpret_cast<Byte*>(data) + y * stride); }

    T* below(T* element) const { return reinterpret_cast<T*>(reinterpret_cast<Byte*>(element) + stride); }
};

// Turns an image without gaps between its rows into one long row, unless that has more than INT32_MAX
// elements.
inline void joinRows(uint32_t& width, uint32_t& height, bool withoutGaps)
{
    if (!withoutGaps)
        return;
    const uint64_t all = uint64_t(width) * height;
    if (all && all <= INT32_MAX) {
        width = static_cast<uint32_t>(all);
        height = 1;
    }
}

// Calls kernel(row of each plane..., elements) from top to bottom. Images without gaps are passed as one long
// row, which is faster: so the kernel mustn't depend on where a row begins or ends.
template <class Kernel, class... T>
inline void eachRow(uint32_t elements, uint32_t height, Kernel&& kernel, Plane<T>... planes)
{
    joinRows(elements, height, ((planes.stride == size_t(elements) * sizeof(T)) && ...));
    for (; height; --height) {
        kernel(planes.data..., elements);
        ((planes.data = planes.below(planes.data)), ...);
    }
}

// ---- Images as rows of bytes, whatever their pixels are

// One plane of an image. Its rows consist of groups of "bytes" bytes: a pixel, or a pair of chroma samples.
template <class Byte>
struct Groups {
    Byte* data;
    size_t stride;
    uint32_t bytes;

    Byte* row(size_t y) const { return data + y * stride; }
};
template <class Byte>
Groups(Byte*, size_t, uint32_t) -> Groups<Byte>;

// Calls kernel(first group in each plane..., number of groups) until all groups of an image are done; "width"
// counts groups too. A call may span several rows.
template <class Kernel, class... Byte>
void eachPixelRow(uint32_t width, uint32_t height, Kernel&& kernel, Groups<Byte>... planes)
{
    joinRows(width, height, ((planes.stride == size_t(width) * planes.bytes) && ...));
    for (size_t y = 0; y < height; ++y)
        kernel(planes.row(y)..., width);
}

} // namespace nmb
