#include "arithmetic/bitCount.h"
#include "arithmetic/functions.h"
#include "lanes/lanes.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

// Counts the one bits of so many bytes. Parts of any type come from part(i, &it), which sets the one at byte
// i. Always inlined, so that a fixed length leaves no loop.
template <class Part>
__attribute__((always_inline)) inline uint32_t count(size_t bytes, Part part)
{
    size_t i = 0;
#ifdef __ARM_NEON
    uint32x4_t sums = vdupq_n_u32(0);
    while (bytes - i >= 16) {
        // With 31 vectors no lane passes 255.
        const size_t end = i + std::min<size_t>((bytes - i) / 16, 31) * 16;
        uint8x16_t ones = vdupq_n_u8(0), vector;
        for (; i < end; i += 16) {
            part(i, &vector);
            ones = vaddq_u8(ones, vcntq_u8(vector));
        }
        sums = vpadalq_u16(sums, vpaddlq_u8(ones));
    }
    uint32_t sum = nmb::total(sums);
#else
    // The processor counts a word in one instruction.
    const auto ones = [&](size_t i) {
        uint64_t word;
        part(i, &word);
        return std::popcount(word);
    };
    // Several sums, so that none waits for another.
    uint32_t sums[4] = {};
    for (const size_t whole = bytes - bytes % 32; i < whole; i += 32)
        for (size_t s = 0; s < 4; ++s)
            sums[s] += ones(i + 8 * s);
    uint32_t sum = sums[0] + sums[1] + sums[2] + sums[3];
    for (; i + 8 <= bytes; i += 8)
        sum += ones(i);
#endif
    for (; i < bytes; ++i) {
        uint8_t byte;
        part(i, &byte);
        sum += precomputed[byte];
    }
    return sum;
}

inline uint32_t ones(const uint8_t* src, size_t bytes)
{
    return count(bytes, [=](size_t i, auto* part) { memcpy(part, src + i, sizeof *part); });
}

inline uint32_t distance(const uint8_t* a, const uint8_t* b, size_t bytes)
{
    return count(bytes, [=](size_t i, auto* part) {
        auto other = *part;
        memcpy(part, a + i, sizeof *part);
        memcpy(&other, b + i, sizeof other);
        *part ^= other;
    });
}

} // namespace

NMB_ANY_LENGTH(nmbBitCountu8V, nmbBitCountu32V, nmbHammingDistanceu8V)
NMB_COUNT(nmbBitCount32x1u8V, 32)
NMB_COUNT(nmbBitCount64x1u8V, 64)
NMB_COUNTS(nmbBitCount32x4u8V, 32)
NMB_COUNTS(nmbBitCount64x4u8V, 64)
NMB_DISTANCE(nmbHammingDistance32x1u8V, 32)
NMB_DISTANCE(nmbHammingDistance64x1u8V, 64)
NMB_DISTANCES(nmbHammingDistance32x4u8a4V, 32)
NMB_DISTANCES(nmbHammingDistance64x4u8V, 64)
