/*
 * Entry points for the moments of u8, s32 and f32 images, and two helpers that swap numbers. The
 * three image functions settle the stride, let limit() state what the DSP and the GPU need, check
 * the arguments and call the chosen variant. Strides count bytes, so the functions for 32-bit
 * pixels work with four times the width.
 */
#include "statistics/functions.h"

using namespace nmb::statistics;

namespace {

// Excludes the DSP and the GPU where they can't take an image. isAligned says whether pointer and stride suit
// the DSP, for which each function has its own rule.
void limit(Variant& choice, const void* src, uint32_t rowBytes, uint32_t width, uint32_t height,
           uint32_t stride, bool isAligned)
{
    choice.dspNeeds(isAligned && width * height >= smallImage);
    choice.gpuNeeds(multiples(16, src) && multiples(8, stride) && stride >= rowBytes);
}

} // namespace

void nmbImageMomentsu8(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                       nmbMoments* moments, int32_t isBinary)
{
    defaultStride(srcStride, srcWidth);
    Choice<nmbImageMomentsu8C> choice;
    limit(choice, src, srcWidth, srcWidth, srcHeight, srcStride, multiples(4, src, srcStride));
    NMB_CHECK(choice, src && moments && srcStride >= srcWidth);
    choice.call(src, srcWidth, srcHeight, srcStride, moments, isBinary);
}

void nmbImageMomentss32(const int32_t* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                        nmbMoments* moments, int32_t isBinary)
{
    defaultStride(srcStride, 4 * srcWidth);
    Choice<nmbImageMomentss32C> choice;
    // Passing true means that alignment never rules out the DSP here: the number of pixels alone
    // decides.
    limit(choice, src, 4 * srcWidth, srcWidth, srcHeight, srcStride, true);
    // The row's length is calculated in 64 bits. At a width of 2^30, a 32-bit product would be 0
    // and hide the real length from the choice.
    choice.row(4 * uint64_t(srcWidth));
    NMB_CHECK(choice, src && moments && srcStride >= srcWidth * sizeof(int32_t));
    choice.call(src, srcWidth, srcHeight, srcStride, moments, isBinary);
}

void nmbImageMomentsf32(const float* src, uint32_t srcWidth, uint32_t srcHeight, uint32_t srcStride,
                        nmbMoments* moments, int32_t isBinary)
{
    defaultStride(srcStride, 4 * srcWidth);
    Choice<nmbImageMomentsf32C> choice;
    limit(choice, src, 4 * srcWidth, srcWidth, srcHeight, srcStride, true);
    choice.row(4 * uint64_t(srcWidth));
    NMB_CHECK(choice, src && moments && srcStride >= srcWidth * sizeof(float32_t));
    choice.call(src, srcWidth, srcHeight, srcStride, moments, isBinary);
}

void nmbSwap_int(uint32_t* a, uint32_t* b)
{
    const uint32_t value = *a;
    *a = *b;
    *b = value;
}

// Swaps two numbers that are kept as mantissa and exponent. Both parts must move together, or a
// mantissa would end up with the other number's exponent. Returns the exponent that expB pointed
// to on entry.
uint16_t nmbSwap_fixed(uint32_t* mantA, uint16_t* expA, uint32_t* mantB, uint16_t* expB)
{
    nmbSwap_int(mantA, mantB);
    const uint16_t exponent = *expA;
    *expA = *expB;
    *expB = exponent;
    return *expA;
}
