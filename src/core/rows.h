// Images as rows.
#pragma once

#include <cstddef>
#include <cstdint>
#include <type_traits>

namespace nmb {

// An image's first element and the bytes from one row start to the next. Rows start at whole elements: a
// stride between two of them acts as the lower one.
template <class T>
struct Plane {
    using Byte = std::conditional_t<std::is_const_v<T>, const uint8_t, uint8_t>;

    T* data;
    uint32_t stride;

    Plane(T* data, uint32_t stride) : data(data), stride(stride - stride % alignof(T)) {}

    T* row(size_t y) const { return reinterpret_cast<T*>(reinterpret_cast<Byte*>(data) + y * stride); }

    // The element below another one.
    T* below(T* element) const { return reinterpret_cast<T*>(reinterpret_cast<Byte*>(element) + stride); }
};

// Makes an image without gaps one long row, unless its length leaves the range of signed numbers.
inline void joinRows(uint32_t& width, uint32_t& height, bool withoutGaps)
{
    const uint64_t all = uint64_t(width) * height;
    if (withoutGaps && all && all <= INT32_MAX) {
        width = static_cast<uint32_t>(all);
        height = 1;
    }
}

// Calls kernel(row of each plane..., elements) from top to bottom. Images without gaps are one long row,
// which spares the kernel the row ends; so it may look at nothing but its own elements.
template <class Kernel, class... T>
inline void eachRow(uint32_t elements, uint32_t height, Kernel&& kernel, Plane<T>... planes)
{
    joinRows(elements, height, ((planes.stride == uint64_t(elements) * sizeof(T)) && ...));
    for (size_t y = 0; y < height; ++y)
        kernel(planes.row(y)..., elements);
}

} // namespace nmb
