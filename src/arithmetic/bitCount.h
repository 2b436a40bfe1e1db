// Bit counts and Hamming distances of vectors with a fixed length. These macros define a variant's functions
// for one vector, and for four, from its own countOnes(src, bytes) and hammingDistance(a, b, bytes). These
// may return partial sums in the lanes of a vector: total() adds them up, storeTotals() does so for four
// results.
#pragma once

#include <cstddef>
#include <cstdint>
#include <initializer_list>

namespace nmb::arithmetic {

inline uint32_t total(uint32_t sum)
{
    return sum;
}

template <class Count>
inline void storeTotals(uint32_t* totals, Count count, const uint8_t* A, const uint8_t* B, const uint8_t* C,
                        const uint8_t* D)
{
    for (const uint8_t* vector : {A, B, C, D})
        *totals++ = count(vector);
}

} // namespace nmb::arithmetic

#define NMB_COUNT(function, bytes)                                                                           \
    uint32_t function(const uint8_t* src)                                                                    \
    {                                                                                                        \
        return total(countOnes(src, bytes));                                                                 \
    }

#define NMB_COUNTS(function, bytes)                                                                          \
    void function(const uint8_t* A, const uint8_t* B, const uint8_t* C, const uint8_t* D, uint32_t* count)   \
    {                                                                                                        \
        storeTotals(                                                                                         \
            count, [](const uint8_t* src) { return countOnes(src, bytes); }, A, B, C, D);                    \
    }

#define NMB_DISTANCE(function, bytes)                                                                        \
    uint32_t function(const uint8_t* a, const uint8_t* b)                                                    \
    {                                                                                                        \
        return total(hammingDistance(a, b, bytes));                                                          \
    }

#define NMB_DISTANCES(function, bytes)                                                                       \
    void function(const uint8_t* A, const uint8_t* B, const uint8_t* C, const uint8_t* D, const uint8_t* E,  \
                  uint32_t* distances)                                                                       \
    {                                                                                                        \
        const auto toA = [=](const uint8_t* other) { return hammingDistance(A, other, bytes); };             \
        storeTotals(distances, toA, B, C, D, E);                                                             \
    }
