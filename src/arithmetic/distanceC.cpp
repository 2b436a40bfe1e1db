/*
 * Calculates distances, sorts eight scores and normalises descriptors in plain C++. The distance
 * functions differ mainly in where their dot products come from, and distancesTo() turns these
 * into distances. Some of the work goes back through public functions, and so may run in another
 * variant. Null pointers must have been refused before, except for stopFlag.
 */
#include "arithmetic/distance.h"

#include "arithmetic/dotProduct.h"
#include "arithmetic/functions.h"

#include <algorithm>
#include <cmath>

using namespace nmb::arithmetic;

namespace {

template <class T, class Dot>
void distancesTo(const T* a, float invLenA, const T* const* b, const float* invLenB, uint32_t count,
                 float* distances, Dot dot)
{
    // std::abs() turns a distance that rounding took just below 0 into a tiny positive one.
    // Inverse lengths of 0.5 and 0.5 and a dot product of 2 give 2 - 1 * 0.5 * 2 = 1.
    for (size_t i = 0; i < count; ++i)
        distances[i] = std::abs(squaredDistance(invLenA, invLenB[i], dot(a, b[i])));
}

void sortPair(float& low, float& high)
{
    if (high < low)
        std::swap(low, high);
}

// The first four comparisons bring the least score to the front and the greatest to the end; the
// last one orders the middle. 1, 3, 2, 4 stays unchanged until that step swaps 3 and 2.
void sortFour(float* scores)
{
    sortPair(scores[0], scores[2]);
    sortPair(scores[1], scores[3]);
    sortPair(scores[0], scores[1]);
    sortPair(scores[2], scores[3]);
    sortPair(scores[1], scores[2]);
}

} // namespace

void nmbSumOfSquaredDiffs36x4s8C(const int8_t* A, float invLenA, const int8_t* B, const int8_t* C,
                                 const int8_t* D, const int8_t* E, const float* invLenB, float* distances)
{
    const int8_t* const vectors[] = {B, C, D, E};
    distancesTo(A, invLenA, vectors, invLenB, 4, distances,
                [](const int8_t* a, const int8_t* b) { return dotProduct(a, b, descriptorSize); });
}

// Calls the public functions for four vectors and for one, not their portable variants: so each runs in the
// variant that is chosen for it, and the log shows these calls.
void nmbSumOfSquaredDiffs36xNs8C(const int8_t* A, float invLenA, const int8_t* const* B, const float* invLenB,
                                 uint32_t numB, float* distances)
{
    // For 10 vectors this is 8: the loop takes vectors 0 to 7 and distancesTo() the last two.
    const uint32_t fours = numB - numB % 4;
    for (size_t i = 0; i < fours; i += 4)
        nmbSumOfSquaredDiffs36x4s8(A, invLenA, B[i], B[i + 1], B[i + 2], B[i + 3], invLenB + i,
                                   distances + i);
    distancesTo(A, invLenA, B + fours, invLenB + fours, numB % 4, distances + fours, nmbDotProduct36x1s8);
}

void nmbSumOfSquaredDiffsu8C(const uint8_t* a, float invLenA, uint32_t dim, const uint8_t* const* bList,
                             const float* invLenB, uint32_t numB, float* distances)
{
    distancesTo(a, invLenA, bList, invLenB, numB, distances,
                [=](const uint8_t* a, const uint8_t* b) { return dotProduct(a, b, dim); });
}

void nmbSumOfSquaredDiffss8C(const int8_t* a, float invLenA, uint32_t dim, const int8_t* const* bList,
                             const float* invLenB, uint32_t numB, float* distances)
{
    distancesTo(a, invLenA, bList, invLenB, numB, distances,
                [=](const int8_t* a, const int8_t* b) { return dotProduct(a, b, dim); });
}

void nmbSumOfSquaredDiffsf32C(const float* a, float invLenA, uint32_t dim, const float* const* bList,
                              const float* invLenB, uint32_t numB, float* distances)
{
    // The public function may choose another variant, and the order in which that one adds decides
    // how the sum rounds.
    distancesTo(a, invLenA, bList, invLenB, numB, distances,
                [=](const float* a, const float* b) { return nmbDotProductf32(a, b, dim); });
}

void nmbSort8Scoresf32C(float* inScores, float* outScores)
{
    sortFour(inScores);
    sortFour(inScores + 4);
    // Merges the two sorted halves. Of equal scores, such as 0 and -0, those from the second half of inScores
    // come first. Merging from a copy lets outScores be inScores.
    float halves[8];
    std::copy_n(inScores, 8, halves);
    std::merge(halves + 4, halves + 8, halves, halves + 4, outScores);
}

int nmbVecNormalize36s8f32C(const int8_t* src, uint32_t srcStride, const float* invLengths,
                            uint32_t numVectors, float targetNorm, float* dst, const uint32_t* stopFlag)
{
    // The flag is read once, before the first vector, so the call does either all of its work or
    // none.
    if (stopped(stopFlag))
        return 0;
    for (size_t i = 0; i < numVectors; ++i) {
        const float scale = invLengths[i] * targetNorm;
        // dst is packed, 36 floats for each vector, whatever srcStride is. With a scale of 0.25 *
        // 2 = 0.5, an element of 6 becomes 3.
        for (size_t j = 0; j < descriptorSize; ++j)
            dst[i * descriptorSize + j] = scale * src[i * srcStride + j];
    }
    return 0;
}
