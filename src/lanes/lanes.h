// Vectors of any element type: loading, storing, and summing their lanes.
//
// The library's loops are written for processors that run instructions in order, such as the Cortex-A7 and
// A9. These wait at the first instruction whose operands aren't ready: 3 to 6 cycles for a sum, 100 for data
// from memory. So loops load the next block before they finish the last one, or work on several at once.
// Compilers would undo this order, and empty asm statements keep it. Each of these gained 3 % or more with
// clang 14.
#pragma once

#include "lanes/blocks.h"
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

// A mask of eight bytes: the last n are 255, the others 0.
inline uint8x8_t lastBytes(size_t n)
{
    static constexpr uint8_t bytes[16] = {0, 0, 0, 0, 0, 0, 0, 0, 255, 255, 255, 255, 255, 255, 255, 255};
    return vld1_u8(bytes + n);
}

// Loads n < 16 bytes and fills the other lanes with 0.
inline uint8x16_t loadFew(const uint8_t* from, size_t n)
{
    uint8_t few[16] = {};
    if (n)
        copyFew(few, from, n);
    return vld1q_u8(few);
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
