#include "arithmetic/bitCount.h"
#include "arithmetic/functions.h"
#include "core/table256.h"
#include "nimbro/unprefixed.h"

#include <cstddef>

const uint8_t precomputed[256] = {NMB_TABLE_256(__builtin_popcount)};

using namespace nmb::arithmetic;

namespace {

uint32_t countOnes(const uint8_t* src, size_t bytes)
{
    uint32_t sum = 0;
    for (size_t i = 0; i < bytes; ++i)
        sum += precomputed[src[i]];
    return sum;
}

uint32_t hammingDistance(const uint8_t* a, const uint8_t* b, size_t bytes)
{
    uint32_t sum = 0;
    for (size_t i = 0; i < bytes; ++i)
        sum += precomputed[a[i] ^ b[i]];
    return sum;
}

} // namespace

uint32_t nmbBitCountu8C(const uint8_t* src, uint32_t len)
{
    return countOnes(src, len);
}

uint32_t nmbBitCountu32C(const uint32_t* src, uint32_t len)
{
    return countOnes(reinterpret_cast<const uint8_t*>(src), size_t(len) * 4);
}

uint32_t nmbHammingDistanceu8C(const uint8_t* a, const uint8_t* b, uint32_t len)
{
    return hammingDistance(a, b, len);
}

NMB_COUNT(nmbBitCount32x1u8C, 32)
NMB_COUNT(nmbBitCount64x1u8C, 64)
NMB_COUNTS(nmbBitCount32x4u8C, 32)
NMB_COUNTS(nmbBitCount64x4u8C, 64)
NMB_DISTANCE(nmbHammingDistance32x1u8C, 32)
NMB_DISTANCE(nmbHammingDistance32x1u8a4C, 32)
NMB_DISTANCE(nmbHammingDistance64x1u8C, 64)
NMB_DISTANCE(nmbHammingDistance64x1u8a4C, 64)
NMB_DISTANCES(nmbHammingDistance32x4u8a4C, 32)
NMB_DISTANCES(nmbHammingDistance64x4u8C, 64)
NMB_DISTANCES(nmbHammingDistance64x4u8a4C, 64)
