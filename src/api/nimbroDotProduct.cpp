/*
 * Passes dot products of vectors and of image patches, and a cross product, to an accelerator or a
 * portable function. Three functions take a length; those for 36, 64 and 128 elements are
 * generated by DOT_PRODUCT for one pair, DOT_PRODUCTS for five vectors and DOT_PRODUCTS_NORM for
 * five vectors with inverse lengths. Forms on one pair return the product, while the others write
 * through a pointer. Where accelerator rules are stated they come before the null check, so they
 * may test an address but must not read through it.
 */
#include "frame/dispatch.h"

#include <type_traits>

using namespace nmb;

namespace {

// What a dot product returns without its vectors: 0 where the result has no sign.
template <class Sum>
constexpr Sum noVectors = std::is_signed_v<Sum> ? -1 : 0;

} // namespace

int32_t nmbDotProducts8(const int8_t* a, const int8_t* b, uint32_t len)
{
    Choice choice(187);
    // The elements are bytes, so 2 * len is the size of both vectors together: a len of 600 counts
    // as 1200 bytes.
    choice.dspNeeds(2 * len > smallImage && multiples(4, a, b));
    // Null vectors give -1, which is also a possible product, so the value alone doesn't prove a
    // failure.
    NMB_CHECK_VALUE(choice, noVectors<int32_t>, a && b);
    return choice.call(nmbDotProducts8C, a, b, len);
}

uint32_t nmbDotProductu8(const uint8_t* a, const uint8_t* b, uint32_t len)
{
    Choice choice(188);
    choice.dspNeeds(2 * len > smallImage && multiples(8, a, b));
    NMB_CHECK_VALUE(choice, noVectors<uint32_t>, a && b);
    return choice.call(nmbDotProductu8C, a, b, len);
}

// There is no size rule here: with both vectors on multiples of 8, the DSP rule holds even for a
// len of 1. noVectors<float> is -1, because std::is_signed_v is true for float.
float nmbDotProductf32(const float* a, const float* b, uint32_t len)
{
    Choice choice(180);
    choice.dspNeeds(multiples(8, a, b));
    // A null pointer is the address 0, a multiple of 16, so the alignment test alone wouldn't keep
    // it out, and the null check comes only after this line.
    choice.gpuNeeds(a && b && multiples(16, a, b));
    NMB_CHECK_VALUE(choice, noVectors<float>, a && b);
    return choice.call(nmbDotProductf32C, a, b, len);
}

// Vectors of 36, 64 and 128 elements. The formatter takes the && of a macro for references, which would
// change the texts that are logged.
// clang-format off
#define DOT_PRODUCT(function, id, Element, Sum)                                                              \
    Sum function(const Element* a, const Element* b)                                                         \
    {                                                                                                        \
        Choice choice(id);                                                                                   \
        choice.dspNeeds(false);                                                                              \
        NMB_CHECK_VALUE(choice, noVectors<Sum>, a && b);                                                     \
        return choice.call(function##C, a, b);                                                               \
    }

// Sum is wide enough for the longest vectors: 128 products of -128 * -128 make 2097152, and 128 of
// 255 * 255 make 8323200, both far inside 32 bits. For the GPU dotProducts must stand on a
// multiple of 16, while the vectors have no alignment rule.
#define DOT_PRODUCTS(function, id, Element, Sum)                                                             \
    void function(const Element* A, const Element* B, const Element* C, const Element* D, const Element* E,  \
                  Sum* dotProducts)                                                                          \
    {                                                                                                        \
        Choice choice(id);                                                                                   \
        choice.dspNeeds(false);                                                                              \
        choice.gpuNeeds(multiples(16, dotProducts));                                                         \
        NMB_CHECK(choice, A && B && C && D && E && dotProducts);                                             \
        choice.call(function##C, A, B, C, D, E, dotProducts);                                                \
    }

// invLengthA is passed by value, so just invLengthsB and dotProducts carry the alignment rule.
// There is no Sum parameter, since the results are floats for both element types.
#define DOT_PRODUCTS_NORM(function, id, Element)                                                             \
    void function(const Element* A, float invLengthA, const Element* vB0, const Element* vB1,                \
                  const Element* vB2, const Element* vB3, const float* invLengthsB, float* dotProducts)      \
    {                                                                                                        \
        Choice choice(id);                                                                                   \
        choice.dspNeeds(false);                                                                              \
        choice.gpuNeeds(multiples(16, invLengthsB, dotProducts));                                            \
        NMB_CHECK(choice, A && vB0 && vB1 && vB2 && vB3 && invLengthsB && dotProducts);                      \
        choice.call(function##C, A, invLengthA, vB0, vB1, vB2, vB3, invLengthsB, dotProducts);               \
    }
// clang-format on

DOT_PRODUCT(nmbDotProduct36x1s8, 171, int8_t, int32_t)
DOT_PRODUCT(nmbDotProduct36x1u8, 172, uint8_t, uint32_t)
DOT_PRODUCT(nmbDotProduct64x1s8, 175, int8_t, int32_t)
DOT_PRODUCT(nmbDotProduct64x1u8, 176, uint8_t, uint32_t)
DOT_PRODUCT(nmbDotProduct128x1s8, 167, int8_t, int32_t)
DOT_PRODUCT(nmbDotProduct128x1u8, 168, uint8_t, uint32_t)

DOT_PRODUCTS(nmbDotProduct36x4s8, 173, int8_t, int32_t)
DOT_PRODUCTS(nmbDotProduct36x4u8, 174, uint8_t, uint32_t)
DOT_PRODUCTS(nmbDotProduct64x4s8, 177, int8_t, int32_t)
DOT_PRODUCTS(nmbDotProduct64x4u8, 178, uint8_t, uint32_t)
DOT_PRODUCTS(nmbDotProduct128x4s8, 169, int8_t, int32_t)
DOT_PRODUCTS(nmbDotProduct128x4u8, 170, uint8_t, uint32_t)

DOT_PRODUCTS_NORM(nmbDotProductNorm36x4s8, 183, int8_t)
DOT_PRODUCTS_NORM(nmbDotProductNorm36x4u8, 184, uint8_t)
DOT_PRODUCTS_NORM(nmbDotProductNorm64x4s8, 185, int8_t)
DOT_PRODUCTS_NORM(nmbDotProductNorm64x4u8, 186, uint8_t)
DOT_PRODUCTS_NORM(nmbDotProductNorm128x4s8, 181, int8_t)
DOT_PRODUCTS_NORM(nmbDotProductNorm128x4u8, 182, uint8_t)

void nmbDotProduct8x8u8(const uint8_t* ptch, const uint8_t* img, uint32_t imgW, uint32_t imgH, int32_t nX,
                        int32_t nY, uint32_t nNum, uint32_t* dotProducts)
{
    Choice choice(179);
    // The width itself must be a multiple of 8, as no stride is passed. An image of 640 by 480
    // measures 307200; one 644 wide misses the rule at any height.
    choice.dspNeeds(imgW * imgH > smallImage && multiples(8, imgW));
    // This rule goes through remoteNeeds, where nmbDotProduct11x12u8 gives the same alignment to
    // gpuNeeds. They are separate calls, so don't merge the two functions as if their rules were
    // alike.
    choice.remoteNeeds(multiples(16, dotProducts));
    NMB_CHECK(choice, ptch && img && dotProducts && imgW);
    choice.call(nmbDotProduct8x8u8C, ptch, img, imgW, imgH, nX, nY, nNum, dotProducts);
}

void nmbDotProduct11x12u8(const uint8_t* ptch, const uint8_t* img, uint32_t imgW, uint32_t imgH, int32_t nX,
                          int32_t nY, uint32_t* dotProducts)
{
    Choice choice(166);
    choice.dspNeeds(imgW * imgH > smallImage && multiples(4, ptch));
    choice.gpuNeeds(multiples(16, dotProducts));
    NMB_CHECK(choice, ptch && img && dotProducts && imgW);
    choice.call(nmbDotProduct11x12u8C, ptch, img, imgW, imgH, nX, nY, dotProducts);
}

nmbResult nmbCrossProduct3x1f32(const float* a, const float* b, float* c, uint32_t N)
{
    // No argument is tested in this function; the status is the one callStatus returns.
    return Choice(401).callStatus(nmbCrossProduct3x1f32C, a, b, c, N);
}
