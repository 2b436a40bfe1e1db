/*
 * Counts the one bits of byte arrays, or the bits in which two arrays differ, with NEON. Bits are
 * counted per byte lane, and the lanes are widened to 64-bit sums before they can overflow. For
 * lengths known only at run time, count() takes blocks of 256 bytes, then the remaining whole
 * vectors, then single bytes by table. The templates with a fixed size need just one round of
 * vectors.
 */
#include "cpu/fixedBitCounts.h"
#include "frame/implementations.h"
#include "lanex/neon.h"

#include <cstddef>

namespace {

// Adds up byte lanes.
uint64x2_t widened(uint8x16_t counts)
{
    return vpaddlq_u32(vpaddlq_u16(vpaddlq_u8(counts)));
}

uint32_t total(uint64x2_t sums)
{
    return static_cast<uint32_t>(vgetq_lane_u64(sums, 0) + vgetq_lane_u64(sums, 1));
}

// The one bits of 16 * vectors bytes, up to 31 vectors: then no lane passes 255.
template <class Load>
uint8x16_t ones(size_t vectors, Load load)
{
    uint8x16_t counts = vdupq_n_u8(0);
    for (size_t i = 0; i < vectors; ++i)
        counts = vaddq_u8(counts, vcntq_u8(load(16 * i)));
    return counts;
}

// load(i) gives the 16 bytes at i, single(i) the one.
template <class Load, class Single>
uint32_t count(size_t bytes, Load load, Single single)
{
    uint64x2_t sums = vdupq_n_u64(0);
    size_t i = 0;
    // Captures i by reference, so that the same function reads from wherever the loop has got to.
    const auto next = [&](size_t more) { return load(i + more); };
    for (; i + 256 <= bytes; i += 256)
        sums = vaddq_u64(sums, widened(ones(16, next)));
    // For 300 bytes, one block leaves 44: these are 2 vectors here and 12 single bytes from i =
    // 288 on.
    const size_t vectors = (bytes - i) / 16;
    uint32_t sum = total(vaddq_u64(sums, widened(ones(vectors, next))));
    for (i += 16 * vectors; i < bytes; ++i)
        sum += precomputed[single(i)];
    return sum;
}

// Bytes must be a multiple of 16, because the division drops a rest.
template <size_t Bytes>
uint32_t ones(const uint8_t* src)
{
    return total(widened(ones(Bytes / 16, [=](size_t i) { return vld1q_u8(src + i); })));
}

template <size_t Bytes>
uint32_t distance(const uint8_t* a, const uint8_t* b)
{
    return total(
        widened(ones(Bytes / 16, [=](size_t i) { return veorq_u8(vld1q_u8(a + i), vld1q_u8(b + i)); })));
}

} // namespace

uint32_t nmbV2l(const uint8_t* src, uint32_t len)
{
    return count(
        len, [=](size_t i) { return vld1q_u8(src + i); }, [=](size_t i) { return src[i]; });
}

uint32_t nmbV2q(const uint32_t* src, uint32_t len)
{
    const uint8_t* bytes = reinterpret_cast<const uint8_t*>(src);
    return count(
        size_t(len) * 4, [=](size_t i) { return vld1q_u8(bytes + i); }, [=](size_t i) { return bytes[i]; });
}

uint32_t nmbV2d(const uint8_t* a, const uint8_t* b, uint32_t len)
{
    return count(
        len, [=](size_t i) { return veorq_u8(vld1q_u8(a + i), vld1q_u8(b + i)); },
        [=](size_t i) { return a[i] ^ b[i]; });
}

NMB_COUNT(nmbV2m, 32)
NMB_COUNT(nmbV2o, 64)
NMB_COUNTS(nmbV2n, 32)
NMB_COUNTS(nmbV2p, 64)
NMB_DISTANCE(nmbV2e, 32)
NMB_DISTANCE(nmbV2f, 64)
NMB_DISTANCES(nmbV2i, 32)
NMB_DISTANCES(nmbV2j, 64)
