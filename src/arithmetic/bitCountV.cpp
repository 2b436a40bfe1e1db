#include "arithmetic/bitCount.h"
#include "arithmetic/functions.h"
#include "lanes/lanes.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

#ifdef __ARM_NEON

using nmb::total;

template <class Count>
inline void storeTotals(uint32_t* totals, Count count, const uint8_t* A, const uint8_t* B, const uint8_t* C,
                        const uint8_t* D)
{
    vst1q_u32(totals, nmb::totals(count(A), count(B), count(C), count(D)));
}

// Counts the one bits of a vector of bytes, or of the XOR of two.
template <class... Bytes>
[[gnu::always_inline]] inline uint32x4_t count(size_t bytes, const Bytes*... src)
{
    const auto ones = [=](size_t i) { return vcntq_u8((nmb::load<16>(src + i) ^ ...)); };
    uint32x4_t sums = vdupq_n_u32(0);
    size_t i = 0;
    while (bytes - i >= 64) {
        // Each vector adds up to 8 to a lane: 28 of them, four in each of seven steps, fit 8 bits.
        const size_t end = i + std::min<size_t>((bytes - i) / 64, 7) * 64;
        uint8x16_t first = vdupq_n_u8(0), second = first;
        for (; i < end; i += 64) {
            const uint8x16_t a = ones(i), b = ones(i + 16), c = ones(i + 32), d = ones(i + 48);
            first = vaddq_u8(first, vaddq_u8(a, b));
            second = vaddq_u8(second, vaddq_u8(c, d));
        }
        sums = vpadalq_u16(sums, vpaddlq_u8(vaddq_u8(first, second)));
    }
    if (i < bytes) {
        uint8x16_t rest = vdupq_n_u8(0);
        for (; i + 16 <= bytes; i += 16)
            rest = vaddq_u8(rest, ones(i));
        if (i < bytes)
            rest = vaddq_u8(rest, vcntq_u8((nmb::loadFew(src + i, bytes - i) ^ ...)));
        sums = vpadalq_u16(sums, vpaddlq_u8(rest));
    }
    return sums;
}

#else

using nmb::arithmetic::storeTotals, nmb::arithmetic::total;

// Counts the one bits on x86-64, which has an instruction that does it for a word.
template <class... Bytes>
inline uint32_t count(size_t bytes, const Bytes*... src)
{
    const auto ones = [](auto... part) { return std::popcount(uint64_t((part ^ ...))); };
    const auto word = [](const uint8_t* from) {
        uint64_t word;
        memcpy(&word, from, sizeof word);
        return word;
    };
    size_t i = 0;
    // Four sums, so that an addition needn't wait for the one before it.
    uint32_t sums[4] = {};
    for (const size_t whole = bytes - bytes % 32; i < whole; i += 32)
        for (size_t s = 0; s < 4; ++s)
            sums[s] += ones(word(src + i + 8 * s)...);
    uint32_t sum = sums[0] + sums[1] + sums[2] + sums[3];
    for (; i + 8 <= bytes; i += 8)
        sum += ones(word(src + i)...);
    for (; i < bytes; ++i)
        sum += ones(src[i]...);
    return sum;
}

#endif

[[gnu::always_inline]] inline auto countOnes(const uint8_t* src, size_t bytes)
{
    return count(bytes, src);
}

[[gnu::always_inline]] inline auto hammingDistance(const uint8_t* a, const uint8_t* b, size_t bytes)
{
    return count(bytes, a, b);
}

} // namespace

uint32_t nmbBitCountu8V(const uint8_t* src, uint32_t len)
{
    return total(countOnes(src, len));
}

uint32_t nmbBitCountu32V(const uint32_t* src, uint32_t len)
{
    return total(countOnes(reinterpret_cast<const uint8_t*>(src), size_t(len) * 4));
}

uint32_t nmbHammingDistanceu8V(const uint8_t* a, const uint8_t* b, uint32_t len)
{
    return total(hammingDistance(a, b, len));
}

NMB_COUNT(nmbBitCount32x1u8V, 32)
NMB_COUNT(nmbBitCount64x1u8V, 64)
NMB_COUNTS(nmbBitCount32x4u8V, 32)
NMB_COUNTS(nmbBitCount64x4u8V, 64)
NMB_DISTANCE(nmbHammingDistance32x1u8V, 32)
NMB_DISTANCE(nmbHammingDistance64x1u8V, 64)
NMB_DISTANCES(nmbHammingDistance32x4u8a4V, 32)
NMB_DISTANCES(nmbHammingDistance64x4u8V, 64)
