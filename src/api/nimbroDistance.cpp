/*
 * Passes squared distances between vectors, a sort of eight scores and the normalising of
 * 36-element vectors to an accelerator or a portable function. Each function builds a Choice from
 * its id, states its accelerator rules, checks the pointers and calls, except that
 * nmbSumOfSquaredDiffsf32 checks before it states its rule. For the distances the caller supplies
 * the inverse lengths, one value for the first vector and an array for the others.
 */
#include "frame/dispatch.h"

using namespace nmb;

void nmbSumOfSquaredDiffs36x4s8(const int8_t* A, float invLenA, const int8_t* B, const int8_t* C,
                                const int8_t* D, const int8_t* E, const float* invLenB, float* distances)
{
    Choice choice(369);
    choice.dspNeeds(false);
    choice.gpuNeeds(multiples(16, invLenB, distances));
    NMB_CHECK(choice, A && B && C && D && E && invLenB && distances);
    choice.call(nmbSumOfSquaredDiffs36x4s8C, A, invLenA, B, C, D, E, invLenB, distances);
}

// B is an array of pointers, numB of them. The check covers the array itself and not the pointers
// in it, so those are up to the caller.
void nmbSumOfSquaredDiffs36xNs8(const int8_t* A, float invLenA, const int8_t* const* B, const float* invLenB,
                                uint32_t numB, float* distances)
{
    Choice choice(370);
    choice.dspNeeds(numB > smallImage && multiples(4, A) && multiples(8, B, invLenB, distances));
    NMB_CHECK(choice, A && B && invLenB && distances);
    choice.call(nmbSumOfSquaredDiffs36xNs8C, A, invLenA, B, invLenB, numB, distances);
}

void nmbSumOfSquaredDiffsu8(const uint8_t* a, float invLenA, uint32_t dim, const uint8_t* const* bList,
                            const float* invLenB, uint32_t numB, float* distances)
{
    Choice choice(373);
    choice.dspNeeds(multiples(8, a));
    NMB_CHECK(choice, a && bList && invLenB && distances);
    choice.call(nmbSumOfSquaredDiffsu8C, a, invLenA, dim, bList, invLenB, numB, distances);
}

void nmbSumOfSquaredDiffss8(const int8_t* a, float invLenA, uint32_t dim, const int8_t* const* bList,
                            const float* invLenB, uint32_t numB, float* distances)
{
    Choice choice(372);
    choice.dspNeeds(multiples(4, a));
    NMB_CHECK(choice, a && bList && invLenB && distances);
    choice.call(nmbSumOfSquaredDiffss8C, a, invLenA, dim, bList, invLenB, numB, distances);
}

void nmbSumOfSquaredDiffsf32(const float* a, float invLenA, uint32_t dim, const float* const* bList,
                             const float* invLenB, uint32_t numB, float* distances)
{
    Choice choice(371);
    NMB_CHECK(choice, a && bList && invLenB && distances);
    // Only here, so that the trace shows the choice before this rule.
    choice.dspNeeds(multiples(8, a));
    choice.call(nmbSumOfSquaredDiffsf32C, a, invLenA, dim, bList, invLenB, numB, distances);
}

void nmbSort8Scoresf32(float* inScores, float* outScores)
{
    Choice choice(367);
    choice.dspNeeds(false);
    NMB_CHECK(choice, inScores && outScores);
    choice.call(nmbSort8Scoresf32C, inScores, outScores);
}

int nmbVecNormalize36s8f32(const int8_t* src, uint32_t srcStride, const float* invLengths,
                           uint32_t numVectors, float targetNorm, float* dst, const uint32_t* stopFlag)
{
    Choice choice(393);
    // Either the source or the result may be the one to pass smallImage. As 36 floats are 144
    // bytes, 100 vectors with a srcStride of 36 have 3600 bytes of input and 14400 of output.
    choice.dspNeeds(numVectors * srcStride > smallImage || 144 * numVectors > smallImage);
    choice.gpuNeeds(multiples(16, src, dst));
    // stopFlag is left out of the check, so a null one is passed on. A null src, invLengths or dst
    // gives -1.
    NMB_CHECK_VALUE(choice, -1, src && invLengths && dst);
    return choice.call(nmbVecNormalize36s8f32C, src, srcStride, invLengths, numVectors, targetNorm, dst,
                       stopFlag);
}
