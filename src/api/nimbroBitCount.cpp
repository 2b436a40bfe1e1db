/*
 * Counts set bits, and the bits in which two vectors differ, by passing the call to an accelerator
 * or a portable function. Three functions take a length and let the DSP in only above smallImage;
 * the others have a fixed length and are generated by macros from an id, an alignment and a name.
 * Each states its accelerator rules first, then rejects null pointers, then calls. The forms on
 * one vector or one pair return their result, while those on more vectors write theirs through a
 * pointer.
 */
#include "frame/dispatch.h"

using namespace nmb;

// Without src the result is 0, which is also the count of a vector with no bits set, so the caller
// can't tell the two apart. A len of 0 passes the check and goes on to the call.
uint32_t nmbBitCountu8(const uint8_t* src, uint32_t len)
{
    Choice choice(37);
    choice.dspNeeds(len > smallImage);
    choice.gpuNeeds(multiples(4, src));
    NMB_CHECK_VALUE(choice, 0, src);
    return choice.call(nmbBitCountu8C, src, len);
}

uint32_t nmbBitCountu32(const uint32_t* src, uint32_t len)
{
    Choice choice(36);
    // len counts 32-bit elements, so it is turned into bytes before it meets smallImage: 1000
    // elements count as 4000 bytes. nmbBitCountu8 compares len as it stands because its elements
    // are bytes.
    choice.dspNeeds(4 * len > smallImage);
    choice.gpuNeeds(multiples(4, src));
    NMB_CHECK_VALUE(choice, 0, src);
    return choice.call(nmbBitCountu32C, src, len);
}

// Both vectors have to stand on a multiple of 4 for the GPU, so one at an odd address is enough to
// miss the rule. A null pointer gives 0, the same as two equal vectors.
uint32_t nmbHammingDistanceu8(const uint8_t* a, const uint8_t* b, uint32_t len)
{
    Choice choice(256);
    choice.dspNeeds(len > smallImage);
    choice.gpuNeeds(multiples(4, a, b));
    NMB_CHECK_VALUE(choice, 0, a && b);
    return choice.call(nmbHammingDistanceu8C, a, b, len);
}

// The functions of fixed length. The DSP isn't worth its start-up for one of them, and the GPU wants vectors
// aligned to "alignment".

#define COUNT(id, alignment, function)                                                                       \
    uint32_t function(const uint8_t* src)                                                                    \
    {                                                                                                        \
        Choice choice(id);                                                                                   \
        choice.dspNeeds(false);                                                                              \
        choice.gpuNeeds(multiples(alignment, src));                                                          \
        NMB_CHECK_VALUE(choice, 0, src);                                                                     \
        return choice.call(function##C, src);                                                                \
    }

// The formatter takes A && B for a type.
// clang-format off
#define DISTANCE(id, alignment, function)                                                                    \
    uint32_t function(const uint8_t* a, const uint8_t* b)                                                    \
    {                                                                                                        \
        Choice choice(id);                                                                                   \
        choice.dspNeeds(false);                                                                              \
        choice.gpuNeeds(multiples(alignment, a, b));                                                         \
        NMB_CHECK_VALUE(choice, 0, a && b);                                                                  \
        return choice.call(function##C, a, b);                                                               \
    }

// In function##C the C is glued to the name, so nmbBitCount32x4u8 calls nmbBitCount32x4u8C; it has
// nothing to do with the parameter C. For the GPU, count needs a multiple of 16 whatever the
// vectors need.
#define COUNTS(id, alignment, function)                                                                      \
    void function(const uint8_t* A, const uint8_t* B, const uint8_t* C, const uint8_t* D, uint32_t* count)   \
    {                                                                                                        \
        Choice choice(id);                                                                                   \
        choice.dspNeeds(false);                                                                              \
        choice.gpuNeeds(multiples(alignment, A, B, C, D) && multiples(16, count));                           \
        NMB_CHECK(choice, A && B && C && D && count);                                                        \
        choice.call(function##C, A, B, C, D, count);                                                         \
    }

// The alignments bear on the GPU alone. The check asks for nothing but pointers that aren't null,
// so five unaligned vectors are still valid arguments.
#define DISTANCES(id, alignment, function)                                                                   \
    void function(const uint8_t* A, const uint8_t* B, const uint8_t* C, const uint8_t* D, const uint8_t* E,  \
                  uint32_t* distances)                                                                       \
    {                                                                                                        \
        Choice choice(id);                                                                                   \
        choice.dspNeeds(false);                                                                              \
        choice.gpuNeeds(multiples(alignment, A, B, C, D, E) && multiples(16, distances));                    \
        NMB_CHECK(choice, A && B && C && D && E && distances);                                               \
        choice.call(function##C, A, B, C, D, E, distances);                                                  \
    }
// clang-format on

COUNT(32, 4, nmbBitCount32x1u8)
COUNT(34, 8, nmbBitCount64x1u8)
COUNTS(33, 4, nmbBitCount32x4u8)
COUNTS(35, 8, nmbBitCount64x4u8)
DISTANCE(249, 4, nmbHammingDistance32x1u8)
DISTANCE(250, 4, nmbHammingDistance32x1u8a4)
DISTANCE(252, 8, nmbHammingDistance64x1u8)
DISTANCE(253, 8, nmbHammingDistance64x1u8a4)
DISTANCES(251, 4, nmbHammingDistance32x4u8a4)
DISTANCES(254, 8, nmbHammingDistance64x4u8)
DISTANCES(255, 8, nmbHammingDistance64x4u8a4)
