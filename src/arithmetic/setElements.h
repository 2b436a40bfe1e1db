// Sets the elements of an image to one pixel, for both variants.
#pragma once

#include "arithmetic/functions.h"
#include "core/pixels.h"
#include "core/pointwise.h"

#include <cstring>

namespace nmb::arithmetic {

template <class P>
inline void setEach(P* row, const uint8_t* mask, size_t n, P pixel)
{
    for (size_t i = 0; i < n; ++i)
        if (mask[i])
            row[i] = pixel;
}

// Sets all pixels. copy(n, to, from) fills the rows from a buffer of equal ones. Not inlined, because it
// would take registers from the loop over a mask.
template <class Copy, class T, size_t Channels>
[[gnu::noinline]] void setAll(Copy copy, const T (&pixel)[Channels], T* src, uint32_t width, uint32_t height,
                              uint32_t stride)
{
    eachPlace(copy, width, height, pixel, Plane(src, stride));
}

// setWhere(pixel) returns the function (row, mask, width) that sets the pixels of a row whose mask isn't 0.
template <class SetWhere, class Copy, class T, size_t Channels>
void setElements(SetWhere setWhere, Copy copy, const T (&pixel)[Channels], T* src, uint32_t width,
                 uint32_t height, uint32_t stride, const uint8_t* mask, uint32_t maskStride)
{
    using P = Pixel<T, Channels>;
    if (!stride)
        stride = width * sizeof(P);
    if (!mask)
        return setAll(copy, pixel, src, width, height, stride);
    P value;
    std::copy_n(pixel, Channels, value.channels);
    eachRow(width, height, setWhere(value), Plane(reinterpret_cast<P*>(src), stride),
            Plane(mask, maskStride));
}

} // namespace nmb::arithmetic

#define NMB_SET_ELEMENTS(T, setWhere, copy, one, three, four)                                                \
    void one(T* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, T value,                     \
             const uint8_t* mask, uint32_t maskStride)                                                       \
    {                                                                                                        \
        setElements(setWhere, copy, {value}, src, srcWidth, srcHeight, srcStride, mask, maskStride);         \
    }                                                                                                        \
    void three(T* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, T value1, T value2,        \
               T value3, const uint8_t* mask, uint32_t maskStride)                                           \
    {                                                                                                        \
        setElements(setWhere, copy, {value1, value2, value3}, src, srcWidth, srcHeight, srcStride, mask,     \
                    maskStride);                                                                             \
    }                                                                                                        \
    void four(T* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride, T value1, T value2,         \
              T value3, T value4, const uint8_t* mask, uint32_t maskStride)                                  \
    {                                                                                                        \
        setElements(setWhere, copy, {value1, value2, value3, value4}, src, srcWidth, srcHeight, srcStride,   \
                    mask, maskStride);                                                                       \
    }
