// Dot products of one vector with several others, which share its loads.
#pragma once

#include "arithmetic/dotProduct.h"
#include "lanes/lanes.h"

namespace nmb {

// Adds the products of eight elements in pairs to four sums.
template <class T>
inline uint32x4_t addProducts(uint32x4_t sums, uint8x8_t a, uint8x8_t b)
{
#ifndef __ARM_NEON
    // SSE has one instruction for it, whose signed 16-bit factors hold bytes of either kind.
    const auto widen = [](uint8x8_t bytes) {
        return (__m128i) __builtin_convertvector((Vector<T, 8>)bytes, Vector<int16_t, 8>);
    };
    return sums + (uint32x4_t)_mm_madd_epi16(widen(a), widen(b));
#else
    if constexpr (std::is_signed_v<T>) {
        const int16x8_t products = vmull_s8(vreinterpret_s8_u8(a), vreinterpret_s8_u8(b));
        return vreinterpretq_u32_s32(vpadalq_s16(vreinterpretq_s32_u32(sums), products));
    } else {
        return vpadalq_u16(sums, vmull_u8(a, b));
    }
#endif
}

// a's dot product with each b. Always inlined, so that a fixed length leaves no loop.
template <class T, size_t Count>
__attribute__((always_inline)) inline std::array<DotSum<T>, Count>
dots(const T* a, const std::array<const T*, Count>& b, size_t n)
{
    const auto load = [](const T* from) { return vld1_u8(reinterpret_cast<const uint8_t*>(from)); };
    std::array<DotSum<T>, Count> result;
    if (n < 8) {
        for (size_t v = 0; v < Count; ++v)
            result[v] = dotProduct(a, b[v], n);
        return result;
    }
    std::array<uint32x4_t, Count> sums;
    sums.fill(vdupq_n_u32(0));
    size_t i = 0;
#pragma clang loop unroll_count(4)
    for (; i + 8 <= n; i += 8)
        for (size_t v = 0; v < Count; ++v)
            sums[v] = addProducts<T>(sums[v], load(a + i), load(b[v] + i));
    if (i < n) {
        // The last eight again, without those that are counted.
        static constexpr uint8_t keep[16] = {0, 0, 0, 0, 0, 0, 0, 0, 255, 255, 255, 255, 255, 255, 255, 255};
        const uint8x8_t rest = vand_u8(load(a + n - 8), vld1_u8(keep + (n - i)));
        for (size_t v = 0; v < Count; ++v)
            sums[v] = addProducts<T>(sums[v], rest, load(b[v] + n - 8));
    }
    for (size_t v = 0; v < Count; ++v)
        result[v] = static_cast<DotSum<T>>(total(sums[v]));
    return result;
}

// Every fourth element into one of four sums, then the last few in order.
template <size_t Count>
inline std::array<float, Count> dots(const float* a, const std::array<const float*, Count>& b, size_t n)
{
    std::array<float32x4_t, Count> sums;
    sums.fill(vdupq_n_f32(0));
    size_t i = 0;
    for (; i + 4 <= n; i += 4)
        for (size_t v = 0; v < Count; ++v)
            sums[v] = vmlaq_f32(sums[v], vld1q_f32(a + i), vld1q_f32(b[v] + i));
    std::array<float, Count> result;
    for (size_t v = 0; v < Count; ++v)
        result[v] = total(sums[v]);
    for (; i < n; ++i)
        for (size_t v = 0; v < Count; ++v)
            result[v] += a[i] * b[v][i];
    return result;
}

// Calls use(i, a's dot product with vector(i)) for each of count vectors.
template <class T, class Other, class Use>
inline void eachDot(const T* a, size_t n, size_t count, Other vector, Use use)
{
    size_t i = 0;
    for (; i + 4 <= count; i += 4) {
        const auto sums = dots(a, std::array{vector(i), vector(i + 1), vector(i + 2), vector(i + 3)}, n);
        for (size_t v = 0; v < sums.size(); ++v)
            use(i + v, sums[v]);
    }
    for (; i < count; ++i)
        use(i, dots(a, std::array{vector(i)}, n)[0]);
}

} // namespace nmb
