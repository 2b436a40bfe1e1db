// Dot products of one vector with several others at once, so that its elements are loaded once.
#pragma once

#include "arithmetic/dotProduct.h"
#include "lanes/lanes.h"

#include <algorithm>

namespace nmb::arithmetic {

// Adds the products of eight elements to four partial sums. Which lane gets which product differs between ARM
// and x86: only the total of the lanes counts.
template <class T>
inline uint32x4_t addProducts(uint32x4_t sums, uint8x8_t a, uint8x8_t b)
{
#ifndef __ARM_NEON
    // _mm_madd_epi16 multiplies signed 16-bit lanes, into which signed and unsigned bytes fit, and adds
    // pairs.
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

// Adds the products of one half of 16 elements: the first or last eight on ARM, but those at even or odd
// places on x86, which widens them faster. Both halves together have all 16.
template <class T, int half>
inline uint32x4_t addProducts(uint32x4_t sums, uint8x16_t a, uint8x16_t b)
{
#ifndef __ARM_NEON
    using Words = Vector<std::conditional_t<std::is_signed_v<T>, int16_t, uint16_t>, 8>;
    const auto widen = [](uint8x16_t v) { return (__m128i)((half ? (Words)v : (Words)v << 8) >> 8); };
    return sums + (uint32x4_t)_mm_madd_epi16(widen(a), widen(b));
#else
    const auto part = [](uint8x16_t v) { return half ? vget_high_u8(v) : vget_low_u8(v); };
    return addProducts<T>(sums, part(a), part(b));
#endif
}

// Returns what addProducts<T, half>() would add to the sums. Takes one instruction less than adding to 0.
template <class T, int half>
inline uint32x4_t products(uint8x16_t a, uint8x16_t b)
{
#ifdef __ARM_NEON
    const auto part = [](uint8x16_t v) { return half ? vget_high_u8(v) : vget_low_u8(v); };
    if constexpr (std::is_signed_v<T>)
        return vreinterpretq_u32_s32(
            vpaddlq_s16(vmull_s8(vreinterpret_s8_u8(part(a)), vreinterpret_s8_u8(part(b)))));
    else
        return vpaddlq_u16(vmull_u8(part(a), part(b)));
#else
    return addProducts<T, half>(vdupq_n_u32(0), a, b);
#endif
}

// Returns the dot product of a and each b. Always inlined, so that a constant length leaves no loop. IsLong
// prefetches the data, which short vectors don't repay.
template <bool IsLong = false, class T, size_t Count>
__attribute__((always_inline)) inline std::array<DotSum<T>, Count>
dots(const T* a, std::array<const T*, Count> b, size_t n)
{
    std::array<DotSum<T>, Count> result;
    if (n < 8) {
        for (size_t v = 0; v < Count; ++v)
            result[v] = dotProduct(a, b[v], n);
        return result;
    }
    // At least two partial sums, as each addition to a single one would wait for the addition before it.
    std::array<uint32x4_t, std::max<size_t>(Count, 2)> sums;
    const auto bytes = [](const T* from) { return reinterpret_cast<const uint8_t*>(from); };
    const auto advance = [&](size_t elements) {
        a += elements;
        for (const T*& other : b)
            other += elements;
        n -= elements;
    };
    const auto sixteen = [&](auto isFirst) {
        const uint8x16_t elements = vld1q_u8(bytes(a));
        std::array<uint8x16_t, Count> others;
#pragma clang loop unroll(full)
        for (size_t v = 0; v < Count; ++v) {
            others[v] = vld1q_u8(bytes(b[v]));
            sums[v] = isFirst ? products<T, 0>(elements, others[v])
                              : addProducts<T, 0>(sums[v], elements, others[v]);
        }
#pragma clang loop unroll(full)
        for (size_t v = 0; v < Count; ++v) {
            uint32x4_t& sum = sums[Count > 1 ? v : 1];
            sum = isFirst && Count == 1 ? products<T, 1>(elements, others[v])
                                        : addProducts<T, 1>(sum, elements, others[v]);
        }
        advance(16);
    };
    if (n >= 16)
        sixteen(std::true_type());
    else
        sums.fill(vdupq_n_u32(0));
    const auto next = [&] { sixteen(std::false_type()); };
    // Four steps at once only for a single product: several would need too many registers.
    while (Count == 1 && n >= 64) {
        if constexpr (IsLong)
            prefetchAhead<64>(a), prefetchAhead<64>(b[0]);
        next(), next(), next(), next();
    }
    while (n >= 32) {
        if constexpr (IsLong && Count > 1)
            for (const T* other : b)
                prefetchAhead<32>(other);
        next(), next();
    }
    if (n >= 16)
        next();
    if (n >= 8) {
        const uint8x8_t elements = vld1_u8(bytes(a));
        for (size_t v = 0; v < Count; ++v)
            sums[v] = addProducts<T>(sums[v], elements, vld1_u8(bytes(b[v])));
        advance(8);
    }
    if (n) {
        // Loads the last eight elements and clears those that were already added.
        const uint8x8_t elements = vand_u8(vld1_u8(bytes(a + n - 8)), lastBytes(n));
        for (size_t v = 0; v < Count; ++v)
            sums[v] = addProducts<T>(sums[v], elements, vld1_u8(bytes(b[v] + n - 8)));
    }
    if (Count == 1)
        sums[0] = vaddq_u32(sums[0], sums[1]);
    for (size_t v = 0; v < Count; ++v)
        result[v] = static_cast<DotSum<T>>(total(sums[v]));
    return result;
}

// Returns the dot products of a vector and four others, for a constant length n with n % 32 <= 8. An in-order
// processor would wait for the lines of the four vectors one after the other. So they are prefetched
// together, after the elements of "a" have been loaded.
template <class T>
[[gnu::always_inline]] inline std::array<DotSum<T>, 4> dots(const T* a, std::array<const T*, 4> b, size_t n)
{
    const auto bytes = [](const T* from) { return reinterpret_cast<const uint8_t*>(from); };
    uint8x8_t last = vld1_u8(bytes(a) + n - 8);
    uint32x4_t sums[4];
#pragma clang loop unroll(full)
    for (size_t i = 0; i + 32 <= n; i += 32) {
        uint8x16_t elements[] = {vld1q_u8(bytes(a) + i), vld1q_u8(bytes(a) + i + 16)}, others[4];
        computeFirst(elements);
#pragma clang loop unroll(full)
        for (size_t v = 0; v < 4; ++v)
            prefetchLine<0>(b[v] + i);
        if (i == 0 && n % 32) {
            computeFirst(last);
#pragma clang loop unroll(full)
            for (size_t v = 0; v < 4; ++v)
                prefetchLine<0>(b[v] + n - 1);
        }
#pragma clang loop unroll(full)
        for (size_t half = 0; half < 2; ++half) {
#pragma clang loop unroll(full)
            for (size_t v = 0; v < 4; ++v) {
                others[v] = vld1q_u8(bytes(b[v]) + i + 16 * half);
                sums[v] = i || half ? addProducts<T, 0>(sums[v], elements[half], others[v])
                                    : products<T, 0>(elements[half], others[v]);
            }
#pragma clang loop unroll(full)
            for (size_t v = 0; v < 4; ++v)
                sums[v] = addProducts<T, 1>(sums[v], elements[half], others[v]);
        }
        computeFirst(sums);
    }
#pragma clang loop unroll(full)
    for (size_t v = 0; v < 4 && n % 32; ++v) // of the last eight elements, n % 32 are new
        sums[v] = addProducts<T>(sums[v], vand_u8(last, lastBytes(n % 32)), vld1_u8(bytes(b[v]) + n - 8));
    std::array<DotSum<T>, 4> result;
    store<4>(result.data(), totals(sums[0], sums[1], sums[2], sums[3]));
    return result;
}

// Returns the dot products of floats. The product of elements i is added to lane i % 4. Then the four lanes
// are added in pairs, then the last n % 4 products one by one. More than four lanes would be faster, but the
// new order of additions would change how results are rounded.
template <bool IsLong = false, size_t Count>
inline std::array<float, Count> dots(const float* a, std::array<const float*, Count> b, size_t n)
{
    std::array<float, Count> result = {};
    if (n >= 4) {
        std::array<float32x4_t, Count> sums;
        sums.fill(vdupq_n_f32(0));
        const auto four = [&] {
            for (size_t v = 0; v < Count; ++v) {
                sums[v] = vmlaq_f32(sums[v], vld1q_f32(a), vld1q_f32(b[v]));
                b[v] += 4;
            }
            a += 4;
            n -= 4;
        };
        // Long steps save instructions. If data are prefetched, a step is a line of the cache.
        constexpr size_t step = IsLong ? 8 : 32;
        while (n >= step) {
            if (IsLong)
                for (const float* other : b)
                    prefetchLine<96>(other);
#pragma clang loop unroll(full)
            for (size_t i = 0; i < step; i += 4)
                four();
        }
        while (n >= 4)
            four();
#pragma clang loop unroll(full)
        for (size_t v = 0; v < Count; ++v)
            result[v] = total(sums[v]);
    }
#pragma clang loop vectorize(disable) unroll(disable) // three elements at most
    for (size_t i = 0; i < n; ++i)
        for (size_t v = 0; v < Count; ++v)
            result[v] += a[i] * b[v][i];
    return result;
}

// Calls use(i, dot product of a and vector(i)) for i from 0 to count - 1.
template <class T, class Other, class Use>
inline void eachDot(const T* a, size_t n, size_t count, Other vector, Use use)
{
    size_t i = 0;
    for (; i + 4 <= count; i += 4) {
        const auto sums =
            dots<true>(a, std::array{vector(i), vector(i + 1), vector(i + 2), vector(i + 3)}, n);
        for (size_t v = 0; v < sums.size(); ++v)
            use(i + v, sums[v]);
    }
    for (; i < count; ++i)
        use(i, dots(a, std::array{vector(i)}, n)[0]);
}

} // namespace nmb::arithmetic
