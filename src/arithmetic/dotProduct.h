// Dot products: what the portable and the vector variant share.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <type_traits>

namespace nmb::arithmetic {

template <class T>
using DotSum = std::conditional_t<std::is_floating_point_v<T>, T,
                                  std::conditional_t<std::is_signed_v<T>, int32_t, uint32_t>>;

// The type of a running sum: unsigned for integers, whose sums may wrap.
template <class T>
using WrappingSum = std::conditional_t<std::is_floating_point_v<T>, T, uint32_t>;

// Adds the products one by one from first to last, which decides how floats round.
template <class T>
inline DotSum<T> dotProduct(const T* a, const T* b, size_t n)
{
    WrappingSum<T> sum = 0;
#pragma clang loop unroll(disable) // loops of constant length would be unrolled before they can be vectorised
    for (size_t i = 0; i < n; ++i)
        sum += a[i] * b[i];
    return static_cast<DotSum<T>>(sum);
}

// The upper left pixel of the 8 x 8 window whose pixel (4, 4) is the image's pixel (x, y).
inline const uint8_t* firstWindow(const uint8_t* image, uint32_t stride, int32_t x, int32_t y)
{
    return image + (ptrdiff_t(y) - 4) * ptrdiff_t(stride) + x - 4;
}

// The cross product of two 3-vectors. c may be a or b.
inline void crossProduct(const float* a, const float* b, float* c)
{
    const float x = a[1] * b[2] - a[2] * b[1];
    const float y = a[2] * b[0] - a[0] * b[2];
    const float z = a[0] * b[1] - a[1] * b[0];
    c[0] = x, c[1] = y, c[2] = z;
}

} // namespace nmb::arithmetic

// These macros define a variant's functions for vectors of a fixed length. They call the variant's own
// dots(a, {b...}, length), which returns the dot product of a and each b, and scale(sums, a, b, to), which
// sets to[i] = sums[i] * a * b[i].

#define NMB_DOT_PRODUCT(function, Element, length)                                                           \
    DotSum<Element> function(const Element* a, const Element* b)                                             \
    {                                                                                                        \
        return dots(a, std::array{b}, length)[0];                                                            \
    }

#define NMB_DOT_PRODUCTS(function, Element, length)                                                          \
    void function(const Element* A, const Element* B, const Element* C, const Element* D, const Element* E,  \
                  DotSum<Element>* dotProducts)                                                              \
    {                                                                                                        \
        const auto sums = dots(A, std::array{B, C, D, E}, length);                                           \
        for (size_t i = 0; i < sums.size(); ++i)                                                             \
            dotProducts[i] = sums[i];                                                                        \
    }

#define NMB_DOT_PRODUCTS_NORM(function, Element, length)                                                     \
    void function(const Element* A, float invLengthA, const Element* vB0, const Element* vB1,                \
                  const Element* vB2, const Element* vB3, const float* invLengthsB, float* dotProducts)      \
    {                                                                                                        \
        scale(dots(A, std::array{vB0, vB1, vB2, vB3}, length), invLengthA, invLengthsB, dotProducts);        \
    }
