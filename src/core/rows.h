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

} // namespace nmb
