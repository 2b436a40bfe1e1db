// Bit counts and Hamming distances of vectors with a fixed length. These macros define a variant's functions
// for one vector, and for four, from its own countOnes(src, bytes) and hammingDistance(a, b, bytes).
#pragma once

#include <cstddef>
#include <cstdint>
#include <initializer_list>

#define NMB_COUNT(function, bytes)                                                                           \
    uint32_t function(const uint8_t* src)                                                                    \
    {                                                                                                        \
        return countOnes(src, bytes);                                                                        \
    }

#define NMB_COUNTS(function, bytes)                                                                          \
    void function(const uint8_t* A, const uint8_t* B, const uint8_t* C, const uint8_t* D, uint32_t* count)   \
    {                                                                                                        \
        for (const uint8_t* src : {A, B, C, D})                                                              \
            *count++ = countOnes(src, bytes);                                                                \
    }

#define NMB_DISTANCE(function, bytes)                                                                        \
    uint32_t function(const uint8_t* a, const uint8_t* b)                                                    \
    {                                                                                                        \
        return hammingDistance(a, b, bytes);                                                                 \
    }

#define NMB_DISTANCES(function, bytes)                                                                       \
    void function(const uint8_t* A, const uint8_t* B, const uint8_t* C, const uint8_t* D, const uint8_t* E,  \
                  uint32_t* distances)                                                                       \
    {                                                                                                        \
        for (const uint8_t* other : {B, C, D, E})                                                            \
            *distances++ = hammingDistance(A, other, bytes);                                                 \
    }
