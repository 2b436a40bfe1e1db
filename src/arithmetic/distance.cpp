/*
 * Stands between callers and the variants of the distance, sorting and normalising functions, and
 * calculates nothing itself. Each function builds a Choice on its portable variant, sets
 * conditions for the DSP and in two cases for the GPU, has the pointers checked and forwards its
 * arguments unchanged. The conditions have to be set before call(), or they come too late to
 * affect it. Counts and dimensions aren't checked, so 0 gets through.
 */
#include "arithmetic/functions.h"

using namespace nmb::arithmetic;

void nmbSumOfSquaredDiffs36x4s8(const int8_t* A, float invLenA, const int8_t* B, const int8_t* C,
                                const int8_t* D, const int8_t* E, const float* invLenB, float* distances)
{
    Choice<nmbSumOfSquaredDiffs36x4s8C> choice;
    choice.dspNeeds(false);
    choice.gpuNeeds(multiples(16, invLenB, distances));
    NMB_CHECK(choice, A && B && C && D && E && invLenB && distances);
    choice.call(A, invLenA, B, C, D, E, invLenB, distances);
}

void nmbSumOfSquaredDiffs36xNs8(const int8_t* A, float invLenA, const int8_t* const* B, const float* invLenB,
                                uint32_t numB, float* distances)
{
    Choice<nmbSumOfSquaredDiffs36xNs8C> choice;
    choice.dspNeeds(numB > smallImage && multiples(4, A) && multiples(8, B, invLenB, distances));
    // The check covers the array B, not the pointers stored in it: the caller must see to it that
    // each leads to 36 elements.
    NMB_CHECK(choice, A && B && invLenB && distances);
    choice.call(A, invLenA, B, invLenB, numB, distances);
}

void nmbSumOfSquaredDiffsu8(const uint8_t* a, float invLenA, uint32_t dim, const uint8_t* const* bList,
                            const float* invLenB, uint32_t numB, float* distances)
{
    Choice<nmbSumOfSquaredDiffsu8C> choice;
    choice.dspNeeds(multiples(8, a));
    NMB_CHECK(choice, a && bList && invLenB && distances);
    choice.call(a, invLenA, dim, bList, invLenB, numB, distances);
}

void nmbSumOfSquaredDiffss8(const int8_t* a, float invLenA, uint32_t dim, const int8_t* const* bList,
                            const float* invLenB, uint32_t numB, float* distances)
{
    Choice<nmbSumOfSquaredDiffss8C> choice;
    choice.dspNeeds(multiples(4, a));
    NMB_CHECK(choice, a && bList && invLenB && distances);
    choice.call(a, invLenA, dim, bList, invLenB, numB, distances);
}

void nmbSumOfSquaredDiffsf32(const float* a, float invLenA, uint32_t dim, const float* const* bList,
                             const float* invLenB, uint32_t numB, float* distances)
{
    Choice<nmbSumOfSquaredDiffsf32C> choice;
    NMB_CHECK(choice, a && bList && invLenB && distances);
    // This rule comes after NMB_CHECK has written the trace, which therefore names the DSP even where the
    // rule excludes it.
    choice.dspNeeds(multiples(8, a));
    choice.call(a, invLenA, dim, bList, invLenB, numB, distances);
}

// Callers can't count on inScores afterwards: the portable variant sorts its halves in place,
// while the vector variant only reads it.
void nmbSort8Scoresf32(float* inScores, float* outScores)
{
    Choice<nmbSort8Scoresf32C> choice;
    choice.dspNeeds(false);
    NMB_CHECK(choice, inScores && outScores);
    choice.call(inScores, outScores);
}

// Returns -1 for a null pointer, except stopFlag, which may be null. A result of 0 doesn't prove
// that dst is filled, as a stopped call returns 0 too.
int nmbVecNormalize36s8f32(const int8_t* src, uint32_t srcStride, const float* invLengths,
                           uint32_t numVectors, float targetNorm, float* dst, const uint32_t* stopFlag)
{
    Choice<nmbVecNormalize36s8f32C> choice;
    // Either side may be the large one: the input takes srcStride bytes for each vector, the
    // output 36 floats of 4 bytes, which makes 144.
    choice.dspNeeds(numVectors * srcStride > smallImage || 144 * numVectors > smallImage);
    choice.gpuNeeds(multiples(16, src, dst));
    if (!choice.accepts(src && invLengths && dst))
        return -1;
    return choice.call(src, srcStride, invLengths, numVectors, targetNorm, dst, stopFlag);
}
