/*
 * Sends calls for dot products and cross products to one of their variants; no arithmetic is done
 * here. Apart from the cross product, a function builds a Choice on its portable variant, states
 * which sizes and multiples the other processors need, has its pointers checked and forwards its
 * arguments unchanged. Functions that return their sum answer null pointers with noVectors, while
 * those that write to dotProducts use NMB_CHECK. Those for fixed lengths come from three macros,
 * so that a change to one macro reaches six functions.
 */
#include "arithmetic/functions.h"
#include "arithmetic/offers.h"

#include <type_traits>

using namespace nmb::arithmetic;

namespace {

// The result for null pointers: -1, or 0 where the result is unsigned.
template <class Sum>
constexpr Sum noVectors = std::is_signed_v<Sum> ? -1 : 0;

} // namespace

// Returns -1 for a null pointer. That is also a possible dot product, such as 1 * -1, so callers
// can't tell the two apart by the result.
int32_t nmbDotProducts8(const int8_t* a, const int8_t* b, uint32_t len)
{
    Choice<nmbDotProducts8C> choice;
    // Both vectors count towards the size, hence 2 * len bytes. Signed elements need addresses
    // that are multiples of 4, the unsigned ones below multiples of 8.
    choice.dspNeeds(2 * len > smallImage && multiples(4, a, b));
    if (!choice.accepts(a && b))
        return noVectors<int32_t>;
    return choice.call(a, b, len);
}

// A null pointer gives 0 here, which is also the result for vectors that have no nonzero product.
uint32_t nmbDotProductu8(const uint8_t* a, const uint8_t* b, uint32_t len)
{
    Choice<nmbDotProductu8C> choice;
    choice.dspNeeds(2 * len > smallImage && multiples(8, a, b));
    if (!choice.accepts(a && b))
        return noVectors<uint32_t>;
    return choice.call(a, b, len);
}

// Unlike the two integer functions above, this one sets no least size for the DSP, only a rule for
// the addresses.
float nmbDotProductf32(const float* a, const float* b, uint32_t len)
{
    Choice<nmbDotProductf32C> choice;
    choice.dspNeeds(multiples(8, a, b));
    // The null test is part of the rule itself, which is evaluated before accepts() gets to see
    // the pointers.
    choice.gpuNeeds(a && b && multiples(16, a, b));
    if (!choice.accepts(a && b))
        return noVectors<float>;
    return choice.call(a, b, len);
}

// These macros define the functions for vectors of 36, 64 and 128 elements. clang-format would take their &&
// for references and move its blanks, which changes the texts that are logged.
// clang-format off
#define DOT_PRODUCT(function, Element, Sum)                                                                  \
    Sum function(const Element* a, const Element* b)                                                         \
    {                                                                                                        \
        Choice<function##C> choice;                                                                          \
        choice.dspNeeds(false);                                                                              \
        if (!choice.accepts(a && b))                                                                         \
            return noVectors<Sum>;                                                                           \
        return choice.call(a, b);                                                                            \
    }

// Multiplies A by B, C, D and E, for four results in this order. function##C names the portable
// variant: nmbDotProduct36x4s8 builds its Choice on nmbDotProduct36x4s8C. The parameters' names
// are part of the logged text of the check, so renaming them changes the log.
#define DOT_PRODUCTS(function, Element, Sum)                                                                 \
    void function(const Element* A, const Element* B, const Element* C, const Element* D, const Element* E,  \
                  Sum* dotProducts)                                                                          \
    {                                                                                                        \
        Choice<function##C> choice;                                                                          \
        choice.dspNeeds(false);                                                                              \
        choice.gpuNeeds(multiples(16, dotProducts));                                                         \
        NMB_CHECK(choice, A && B && C && D && E && dotProducts);                                             \
        choice.call(A, B, C, D, E, dotProducts);                                                             \
    }

// Like DOT_PRODUCTS, but each sum is multiplied by invLengthA and by its own element of
// invLengthsB: a sum of 12 with 0.5 and 0.25 gives 1.5. The GPU's rule therefore covers two float
// arrays.
#define DOT_PRODUCTS_NORM(function, Element)                                                                 \
    void function(const Element* A, float invLengthA, const Element* vB0, const Element* vB1,                \
                  const Element* vB2, const Element* vB3, const float* invLengthsB, float* dotProducts)      \
    {                                                                                                        \
        Choice<function##C> choice;                                                                          \
        choice.dspNeeds(false);                                                                              \
        choice.gpuNeeds(multiples(16, invLengthsB, dotProducts));                                            \
        NMB_CHECK(choice, A && vB0 && vB1 && vB2 && vB3 && invLengthsB && dotProducts);                      \
        choice.call(A, invLengthA, vB0, vB1, vB2, vB3, invLengthsB, dotProducts);                            \
    }
// clang-format on

DOT_PRODUCT(nmbDotProduct36x1s8, int8_t, int32_t)
DOT_PRODUCT(nmbDotProduct36x1u8, uint8_t, uint32_t)
DOT_PRODUCT(nmbDotProduct64x1s8, int8_t, int32_t)
DOT_PRODUCT(nmbDotProduct64x1u8, uint8_t, uint32_t)
DOT_PRODUCT(nmbDotProduct128x1s8, int8_t, int32_t)
DOT_PRODUCT(nmbDotProduct128x1u8, uint8_t, uint32_t)

DOT_PRODUCTS(nmbDotProduct36x4s8, int8_t, int32_t)
DOT_PRODUCTS(nmbDotProduct36x4u8, uint8_t, uint32_t)
DOT_PRODUCTS(nmbDotProduct64x4s8, int8_t, int32_t)
DOT_PRODUCTS(nmbDotProduct64x4u8, uint8_t, uint32_t)
DOT_PRODUCTS(nmbDotProduct128x4s8, int8_t, int32_t)
DOT_PRODUCTS(nmbDotProduct128x4u8, uint8_t, uint32_t)

DOT_PRODUCTS_NORM(nmbDotProductNorm36x4s8, int8_t)
DOT_PRODUCTS_NORM(nmbDotProductNorm36x4u8, uint8_t)
DOT_PRODUCTS_NORM(nmbDotProductNorm64x4s8, int8_t)
DOT_PRODUCTS_NORM(nmbDotProductNorm64x4u8, uint8_t)
DOT_PRODUCTS_NORM(nmbDotProductNorm128x4s8, int8_t)
DOT_PRODUCTS_NORM(nmbDotProductNorm128x4u8, uint8_t)

void nmbDotProduct8x8u8(const uint8_t* ptch, const uint8_t* img, uint32_t imgW, uint32_t imgH, int32_t nX,
                        int32_t nY, uint32_t nNum, uint32_t* dotProducts)
{
    Choice<nmbDotProduct8x8u8C> choice;
    choice.dspNeeds(imgW * imgH > smallImage && multiples(8, imgW));
    choice.remoteNeeds(multiples(16, dotProducts));
    // An image width of 0 is refused, but imgH, nX, nY and nNum aren't looked at, so keeping the
    // windows within the image is up to the caller.
    NMB_CHECK(choice, ptch && img && dotProducts && imgW);
    choice.call(ptch, img, imgW, imgH, nX, nY, nNum, dotProducts);
}

void nmbDotProduct11x12u8(const uint8_t* ptch, const uint8_t* img, uint32_t imgW, uint32_t imgH, int32_t nX,
                          int32_t nY, uint32_t* dotProducts)
{
    Choice<nmbDotProduct11x12u8C> choice;
    // Here the DSP needs a patch address that is a multiple of 4 and has no rule for imgW, unlike
    // in nmbDotProduct8x8u8.
    choice.dspNeeds(imgW * imgH > smallImage && multiples(4, ptch));
    choice.gpuNeeds(multiples(16, dotProducts));
    NMB_CHECK(choice, ptch && img && dotProducts && imgW);
    choice.call(ptch, img, imgW, imgH, nX, nY, dotProducts);
}

// Sets no conditions and tests no argument here; the caller gets whatever status callStatus()
// returns.
nmbResult nmbCrossProduct3x1f32(const float* a, const float* b, float* c, uint32_t N)
{
    return Choice<nmbCrossProduct3x1f32C>().callStatus(a, b, c, N);
}

// One observed function of the two is enough. isObserved() is asked about the portable variants,
// the same functions on which DOT_PRODUCT and DOT_PRODUCTS build their Choice.
bool nmb::arithmetic::areDotProducts36Observed()
{
    return isObserved<nmbDotProduct36x1s8C>() || isObserved<nmbDotProduct36x4s8C>();
}
