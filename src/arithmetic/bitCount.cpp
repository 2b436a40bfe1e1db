#include "arithmetic/functions.h"

using namespace nmb::arithmetic;

uint32_t nmbBitCountu8(const uint8_t* src, uint32_t len)
{
    Choice<nmbBitCountu8C> choice;
    choice.dspNeeds(len > smallImage);
    choice.gpuNeeds(multiples(4, src));
    if (!choice.accepts(src))
        return 0;
    return choice.call(src, len);
}

uint32_t nmbBitCountu32(const uint32_t* src, uint32_t len)
{
    Choice<nmbBitCountu32C> choice;
    choice.dspNeeds(4 * len > smallImage);
    choice.gpuNeeds(multiples(4, src));
    if (!choice.accepts(src))
        return 0;
    return choice.call(src, len);
}

uint32_t nmbHammingDistanceu8(const uint8_t* a, const uint8_t* b, uint32_t len)
{
    Choice<nmbHammingDistanceu8C> choice;
    choice.dspNeeds(len > smallImage);
    choice.gpuNeeds(multiples(4, a, b));
    if (!choice.accepts(a && b))
        return 0;
    return choice.call(a, b, len);
}

// These macros define the public functions for vectors of a fixed length, which are too short to be worth a
// call of the DSP. The GPU needs vectors that are aligned to "alignment" bytes.

#define COUNT(alignment, function)                                                                           \
    uint32_t function(const uint8_t* src)                                                                    \
    {                                                                                                        \
        Choice<function##C> choice;                                                                          \
        choice.dspNeeds(false);                                                                              \
        choice.gpuNeeds(multiples(alignment, src));                                                          \
        if (!choice.accepts(src))                                                                            \
            return 0;                                                                                        \
        return choice.call(src);                                                                             \
    }

// clang-format would take the && in these macros for references and move its blanks.
// clang-format off
#define DISTANCE(alignment, function)                                                                        \
    uint32_t function(const uint8_t* a, const uint8_t* b)                                                    \
    {                                                                                                        \
        Choice<function##C> choice;                                                                          \
        choice.dspNeeds(false);                                                                              \
        choice.gpuNeeds(multiples(alignment, a, b));                                                         \
        if (!choice.accepts(a && b))                                                                         \
            return 0;                                                                                        \
        return choice.call(a, b);                                                                            \
    }

#define COUNTS(alignment, function)                                                                          \
    void function(const uint8_t* A, const uint8_t* B, const uint8_t* C, const uint8_t* D, uint32_t* count)   \
    {                                                                                                        \
        Choice<function##C> choice;                                                                          \
        choice.dspNeeds(false);                                                                              \
        choice.gpuNeeds(multiples(alignment, A, B, C, D) && multiples(16, count));                           \
        NMB_CHECK(choice, A && B && C && D && count);                                                        \
        choice.call(A, B, C, D, count);                                                                      \
    }

#define DISTANCES(alignment, function)                                                                       \
    void function(const uint8_t* A, const uint8_t* B, const uint8_t* C, const uint8_t* D, const uint8_t* E,  \
                  uint32_t* distances)                                                                       \
    {                                                                                                        \
        Choice<function##C> choice;                                                                          \
        choice.dspNeeds(false);                                                                              \
        choice.gpuNeeds(multiples(alignment, A, B, C, D, E) && multiples(16, distances));                    \
        NMB_CHECK(choice, A && B && C && D && E && distances);                                               \
        choice.call(A, B, C, D, E, distances);                                                               \
    }
// clang-format on

COUNT(4, nmbBitCount32x1u8)
COUNT(8, nmbBitCount64x1u8)
COUNTS(4, nmbBitCount32x4u8)
COUNTS(8, nmbBitCount64x4u8)
DISTANCE(4, nmbHammingDistance32x1u8)
DISTANCE(4, nmbHammingDistance32x1u8a4)
DISTANCE(8, nmbHammingDistance64x1u8)
DISTANCE(8, nmbHammingDistance64x1u8a4)
DISTANCES(4, nmbHammingDistance32x4u8a4)
DISTANCES(8, nmbHammingDistance64x4u8)
DISTANCES(8, nmbHammingDistance64x4u8a4)
