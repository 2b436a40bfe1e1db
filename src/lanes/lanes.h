// Vectors of any element type: loading, storing, and summing their lanes.
#pragma once

#include "lanes/neon.h"

#include <cstddef>
#include <cstring>
#include <type_traits>

namespace nmb {

template <class T, size_t Size>
struct VectorOf {
    typedef T type __attribute__((vector_size(Size * sizeof(T))));
};
template <class T, size_t Size>
using Vector = typename VectorOf<T, Size>::type;

template <size_t Size, class T>
Vector<T, Size> load(const T* from)
{
    Vector<T, Size> vector;
    memcpy(&vector, from, sizeof vector);
#ifdef __ARM_NEON
    // Keeps the eight bytes in a vector register. Compilers would widen them in core registers, and pass them
    // on through the stack.
    if constexpr (sizeof vector == 8)
        asm("" : "+w"(vector));
#endif
    return vector;
}

// Makes compilers compute these vectors before the following operations. Else they would rearrange sums so
// that each pixel is widened by itself, which takes more instructions, or finish one half of a block before
// they begin the other.
template <class V>
void computeFirst([[maybe_unused]] V& vector)
{
#ifdef __ARM_NEON
    asm("" : "+w"(vector));
#endif
}
template <class V>
void computeFirst([[maybe_unused]] V& low, [[maybe_unused]] V& high)
{
#ifdef __ARM_NEON
    asm("" : "+w"(low), "+w"(high));
#endif
}

template <class V>
void computeFirst(V (&vectors)[2])
{
    computeFirst(vectors[0], vectors[1]);
}
template <class V>
void computeFirst([[maybe_unused]] V (&vectors)[4])
{
#ifdef __ARM_NEON
    asm("" : "+w"(vectors[0]), "+w"(vectors[1]), "+w"(vectors[2]), "+w"(vectors[3]));
#endif
}

// Makes compilers compute the vector before they load anything from the pointer. Else they may load so much
// in advance that registers run out.
template <class T, class V>
void computeBefore([[maybe_unused]] T*& pointer, [[maybe_unused]] V& vector)
{
#ifdef __ARM_NEON
    asm("" : "+r"(pointer), "+w"(vector));
#endif
}

template <size_t Size, class T, class V>
void store(T* to, const V& vector)
{
    static_assert(sizeof(V) == Size * sizeof(T));
    memcpy(to, &vector, sizeof vector);
}

// Loads one element into all lanes, which is cheaper than inserting it into a zero vector.
template <size_t Size, class T>
Vector<T, Size> loadSingle(const T* from)
{
    Vector<T, Size> vector;
    for (size_t i = 0; i < Size; ++i)
        vector[i] = *from;
    return vector;
}

// Stores the first lane.
template <class T, class V>
void storeSingle(T* to, const V& vector)
{
    memcpy(to, &vector, sizeof(T));
}

template <size_t bytes>
using Word = std::conditional_t<bytes <= 2, uint16_t, std::conditional_t<bytes == 4, uint32_t, uint64_t>>;

// Loads a row that is shorter than a vector: n elements, of which there are Part to 2 * Part. The vector's
// lower half begins with the first Part elements, its upper half with the last Part. These may overlap. Parts
// of less than eight bytes are moved as one word, or compilers would assemble the vector in memory.
template <size_t Size, size_t Part, class T>
Vector<T, Size> loadEnds(const T* from, size_t n)
{
    if constexpr (Part > 1 && Part * sizeof(T) < 8) {
        Word<Part * sizeof(T)> first, last;
        memcpy(&first, from, sizeof first);
        memcpy(&last, from + n - Part, sizeof last);
#ifdef __ARM_NEON
        Vector<Word<Part * sizeof(T)>, Size / Part> words = first - decltype(words){};
        words[Size / Part / 2] = last;
#else
        // Fills both halves. Lanes left undefined would keep the register's old value, and make the processor
        // wait for the row before.
        const Vector<Word<Size * sizeof(T) / 2>, 2> words = {first, last};
#endif
        return (Vector<T, Size>)words;
    } else {
        Vector<T, Size> vector{};
        memcpy(&vector, from, Part * sizeof(T));
        memcpy(reinterpret_cast<T*>(&vector) + Size / 2, from + n - Part, Part * sizeof(T));
        return vector;
    }
}

// Stores a row of n elements from a vector whose halves hold its first and its last Part elements, as
// loadEnds returns it.
template <size_t Size, size_t Part, class T, class V>
void storeEnds(T* to, const V& vector, size_t n)
{
    static_assert(sizeof(V) == Size * sizeof(T));
    if constexpr (Part > 1 && Part * sizeof(T) < 8) {
        const auto words = (Vector<Word<Part * sizeof(T)>, Size / Part>)vector;
        const auto first = words[0], last = words[Size / Part / 2];
        memcpy(to, &first, sizeof first);
        memcpy(to + n - Part, &last, sizeof last);
    } else {
        memcpy(to, &vector, Part * sizeof(T));
        memcpy(to + n - Part, reinterpret_cast<const T*>(&vector) + Size / 2, Part * sizeof(T));
    }
}

// A mask of eight bytes: the last n are 255, the others 0.
inline uint8x8_t lastBytes(size_t n)
{
    static constexpr uint8_t bytes[16] = {0, 0, 0, 0, 0, 0, 0, 0, 255, 255, 255, 255, 255, 255, 255, 255};
    return vld1_u8(bytes + n);
}

// Loads n < 16 bytes and fills the other lanes with 0. The order of the bytes in the vector depends on n, so
// it only serves for sums.
inline uint8x16_t loadFew(const uint8_t* from, size_t n)
{
    // The upper half: the last eight bytes, of which those that are also in the lower half are set to 0.
    if (n >= 8)
        return vcombine_u8(vld1_u8(from), vand_u8(vld1_u8(from + n - 8), lastBytes(n - 8)));
    uint32_t first = 0, last = 0;
    if (n >= 4) {
        memcpy(&first, from, 4);
        memcpy(&last, from + n - 4, 4);
        last = n == 4 ? 0 : last >> 8 * (8 - n);
    } else if (n > 0) {
        first = from[0] | (n > 1 ? from[n - 1] << 8 : 0) | (n > 2 ? from[1] << 16 : 0);
    }
    return vreinterpretq_u8_u32(uint32x4_t{first, last});
}

// Whether any bit is set.
inline bool isAny(uint32x4_t mask)
{
    const uint32x2_t either = vorr_u32(vget_low_u32(mask), vget_high_u32(mask));
    return vget_lane_u32(either, 0) | vget_lane_u32(either, 1);
}

// ---- Sums of all lanes. A sum that exceeds the type that is returned wraps.
inline uint32_t total(uint32x4_t sums)
{
    const uint32x2_t pairs = vadd_u32(vget_low_u32(sums), vget_high_u32(sums));
    return vget_lane_u32(vpadd_u32(pairs, pairs), 0);
}

inline int32_t total(int32x4_t sums)
{
    return static_cast<int32_t>(total(vreinterpretq_u32_s32(sums)));
}

inline uint32_t total(uint16x8_t sums)
{
    return total(vpaddlq_u16(sums));
}

inline uint64_t total(uint64x2_t sums)
{
    return vgetq_lane_u64(sums, 0) + vgetq_lane_u64(sums, 1);
}

inline int64_t total(int64x2_t sums)
{
    return static_cast<int64_t>(total(vreinterpretq_u64_s64(sums)));
}

// Adds in this order, on which rounding depends: (0 + 1) + (2 + 3).
inline float total(float32x4_t sums)
{
    const float32x2_t pairs = vpadd_f32(vget_low_f32(sums), vget_high_f32(sums));
    return vget_lane_f32(vpadd_f32(pairs, pairs), 0);
}

// The totals of four vectors, one in each lane.
inline uint32x4_t totals(uint32x4_t a, uint32x4_t b, uint32x4_t c, uint32x4_t d)
{
    const auto pairs = [](uint32x4_t v) { return vadd_u32(vget_low_u32(v), vget_high_u32(v)); };
    return vcombine_u32(vpadd_u32(pairs(a), pairs(b)), vpadd_u32(pairs(c), pairs(d)));
}

inline float32x4_t totals(float32x4_t a, float32x4_t b, float32x4_t c, float32x4_t d)
{
    const auto pairs = [](float32x4_t v) { return vpadd_f32(vget_low_f32(v), vget_high_f32(v)); };
    return vcombine_f32(vpadd_f32(pairs(a), pairs(b)), vpadd_f32(pairs(c), pairs(d)));
}

} // namespace nmb
