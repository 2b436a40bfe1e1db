// Sets all pixels of an image to the same value, or those that a mask chooses: what the portable and the
// vector variant share.
#pragma once

#include "arithmetic/functions.h"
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
    void one(T* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, T value,                     \
             const uint8_t* mask, uint32_t maskStride)                                                       \
    {                                                                                                        \
        setElements(setWhere, {value}, src, srcWidth, srcHeight, srcStride, mask, maskStride);               \
    }                                                                                                        \
    void three(T* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, T value1, T value2,        \
               T value3, const uint8_t* mask, uint32_t maskStride)                                           \
    {                                                                                                        \
        setElements(setWhere, {value1, value2, value3}, src, srcWidth, srcHeight, srcStride, mask,           \
                    maskStride);                                                                             \
    }                                                                                                        \
    void four(T* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, T value1, T value2,         \
              T value3, T value4, const uint8_t* mask, uint32_t maskStride)                                  \
    {                                                                                                        \
        setElements(setWhere, {value1, value2, value3, value4}, src, srcWidth, srcHeight, srcStride, mask,   \
                    maskStride);                                                                             \
    }
