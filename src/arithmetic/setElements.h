// Sets all pixels of an image to the same value, or those that a mask chooses: what the portable and the
// vector variant share.
#pragma once

#include "arithmetic/images.h"
#include "core/pixels.h"
#include "core/pointwise.h"
#include "lanes/blocks.h"
#include "lanes/lanes.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <numeric>

namespace nmb::arithmetic {

template <class P>
inline void setEach(P* row, const uint8_t* mask, size_t n, P pixel)
{
    for (size_t i = 0; i < n; ++i)
        if (mask[i])
            row[i] = pixel;
}

// Fills rows with a pixel, 16 bytes at a time, or 48 for pixels of 3 or 12 bytes.
template <class P>
class FillRow {
    // The size of a block in bytes, and in pixels.
    static constexpr size_t bytes = std::lcm(16, sizeof(P)), size = bytes / sizeof(P);

public:
    explicit FillRow(P pixel)
    {
        std::array<P, size> block;
        block.fill(pixel);
        memcpy(vectors_, &block, sizeof block);
        if constexpr (bytes == 16)
            computeFirst(*vectors_); // else compilers would keep it in core registers
    }

    void operator()(P* row, size_t n) const
    {
        if (n < size)
            return n ? copyFew(row, reinterpret_cast<const P*>(vectors_), n) : void();
        for (; n > size; n -= size) {
            memcpy(row, vectors_, sizeof vectors_);
            row += size;
        }
        memcpy(row + n - size, vectors_, sizeof vectors_);
    }

private:
    using Vector [[gnu::vector_size(16), gnu::may_alias]] = uint8_t;
    Vector vectors_[bytes / 16];
};

// Sets the pixels whose mask isn't 0, or all of them without a mask. setWhere(pixel) returns the function
// (row, mask, width) that does this for a row with a mask.
template <class SetWhere, class T, size_t Channels>
void setElements(SetWhere setWhere, const T (&channels)[Channels], T* src, uint32_t width, uint32_t height,
                 uint32_t stride, const uint8_t* mask, uint32_t maskStride)
{
    using P = Pixel<T, Channels>;
    if (!stride)
        stride = width * sizeof(P);
    P pixel;
    std::copy_n(channels, Channels, pixel.channels);
    const Plane image(reinterpret_cast<P*>(src), stride);
    if (mask)
        eachRow(width, height, setWhere(pixel), image, Plane(mask, maskStride));
    else
        eachRow(width, height, FillRow(pixel), image);
}

} // namespace nmb::arithmetic

#define NMB_SET_ELEMENTS(T, setWhere, one, three, four)                                                      \
    NMB_SET(T, setWhere, one, NMB_ONE)                                                                       \
    NMB_SET(T, setWhere, three, NMB_THREE)                                                                   \
    NMB_SET(T, setWhere, four, NMB_FOUR)

#define NMB_SET(T, setWhere, function, Values)                                                               \
    void function(T* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, Values(T),              \
                  const uint8_t* mask, uint32_t maskStride)                                                  \
    {                                                                                                        \
        setElements(setWhere, {Values()}, src, srcWidth, srcHeight, srcStride, mask, maskStride);            \
    }
