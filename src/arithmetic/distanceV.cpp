/*
 * Calculates distances, sorts eight scores and normalises descriptors with NEON vectors. The
 * functions for 36 elements get their sums from dots(); those for any length hand eachDot() one
 * function that fetches a vector and one that stores its distance. Only distancesTo() takes the
 * absolute value, so the functions for 36 elements can return distances slightly below 0.
 */
#include "arithmetic/distance.h"

#include "arithmetic/dotProductV.h"
#include "arithmetic/functions.h"

#include <cmath>

using namespace nmb::arithmetic;

namespace {

template <class T>
void distancesTo(const T* a, float invLenA, uint32_t dim, const T* const* b, const float* invLenB,
                 uint32_t count, float* distances)
{
    eachDot(
        a, dim, count, [=](size_t i) { return b[i]; },
        [=](size_t i, auto dot) { distances[i] = std::abs(squaredDistance(invLenA, invLenB[i], dot)); });
}

} // namespace

void nmbSumOfSquaredDiffs36x4s8V(const int8_t* A, float invLenA, const int8_t* B, const int8_t* C,
                                 const int8_t* D, const int8_t* E, const float* invLenB, float* distances)
{
    const auto sums = dots(A, std::array{B, C, D, E}, descriptorSize);
    const float32x4_t scale = vmulq_n_f32(vld1q_f32(invLenB), invLenA + invLenA);
    // The conversion to float is exact: 36 products of at most 128 * 128 add up to 589824, and a
    // float holds every integer up to 2^24.
    const float32x4_t product = vmulq_f32(scale, vcvtq_f32_s32(vld1q_s32(sums.data())));
    vst1q_f32(distances, vsubq_f32(vdupq_n_f32(2), product)); // as squaredDistance() rounds
}

void nmbSumOfSquaredDiffs36xNs8V(const int8_t* A, float invLenA, const int8_t* const* B, const float* invLenB,
                                 uint32_t numB, float* distances)
{
    // i carries over between the loops: with numB = 10, the first takes vectors 0 to 7 and the
    // second 8 and 9. Both stay in this variant and don't go back to the public functions.
    size_t i = 0;
    for (; i + 4 <= numB; i += 4)
        nmbSumOfSquaredDiffs36x4s8V(A, invLenA, B[i], B[i + 1], B[i + 2], B[i + 3], invLenB + i,
                                    distances + i);
    for (; i < numB; ++i)
        distances[i] = squaredDistance(invLenA, invLenB[i], dots(A, std::array{B[i]}, descriptorSize)[0]);
}

void nmbSumOfSquaredDiffsu8V(const uint8_t* a, float invLenA, uint32_t dim, const uint8_t* const* bList,
                             const float* invLenB, uint32_t numB, float* distances)
{
    distancesTo(a, invLenA, dim, bList, invLenB, numB, distances);
}

void nmbSumOfSquaredDiffss8V(const int8_t* a, float invLenA, uint32_t dim, const int8_t* const* bList,
                             const float* invLenB, uint32_t numB, float* distances)
{
    distancesTo(a, invLenA, dim, bList, invLenB, numB, distances);
}

void nmbSumOfSquaredDiffsf32V(const float* a, float invLenA, uint32_t dim, const float* const* bList,
                              const float* invLenB, uint32_t numB, float* distances)
{
    distancesTo(a, invLenA, dim, bList, invLenB, numB, distances);
}

void nmbSort8Scoresf32V(float* inScores, float* outScores)
{
    const auto sortPairs = [](float32x4_t& low, float32x4_t& high) {
        // The minimum is kept aside because the next line still needs the old low. If one of the
        // two is NaN, both become NaN, so a NaN spreads among the scores.
        const float32x4_t least = vminq_f32(low, high);
        high = vmaxq_f32(low, high);
        low = least;
    };
    // Odd-even transposition sort: each of four rounds orders the pairs 0-1, 2-3, 4-5 and 6-7, then 1-2, 3-4
    // and 5-6. In the second step score 7 is compared with "last", infinity, and so keeps its place.
    const float32x4_t last = vdupq_n_f32(INFINITY);
    float32x4x2_t scores = vld2q_f32(inScores);
    // vld2q_f32() has put scores 0, 2, 4 and 6 in even and 1, 3, 5 and 7 in odd. Both names refer
    // into "scores", which is what gets stored at the end.
    float32x4_t &even = scores.val[0], &odd = scores.val[1];
    // Fewer rounds wouldn't do: if the least score starts in place 7, it moves one place in each
    // step and reaches place 0 in the seventh, which is in round four.
    for (int i = 0; i < 4; ++i) {
        sortPairs(even, odd);
        // Scores 2, 4, 6 and infinity: the right-hand partners of 1, 3, 5 and 7.
        float32x4_t next = vextq_f32(even, last, 1);
        sortPairs(odd, next);
        // Puts score 0, which had no partner in this step, back in front of 2, 4 and 6, and drops
        // the infinity.
        even = vextq_f32(vdupq_lane_f32(vget_low_f32(even), 0), next, 3);
    }
    vst2q_f32(outScores, scores);
}

int nmbVecNormalize36s8f32V(const int8_t* src, uint32_t srcStride, const float* invLengths,
                            uint32_t numVectors, float targetNorm, float* dst, const uint32_t* stopFlag)
{
    // The flag is read before each vector. A stop leaves the rest of dst unwritten, and the result
    // is still 0.
    for (size_t i = 0; i < numVectors && !stopped(stopFlag); ++i) {
        const float scale = invLengths[i] * targetNorm;
        const int8_t* const from = src + i * srcStride;
        float* const to = dst + i * descriptorSize;
        prefetchAhead<descriptorSize>(from);
        const auto four = [=](size_t j, int16x4_t elements) {
            vst1q_f32(to + j, vmulq_n_f32(vcvtq_f32_s32(vmovl_s16(elements)), scale));
        };
        const auto eight = [=](size_t j, int8x8_t elements) {
            const int16x8_t wide = vmovl_s8(elements);
            four(j, vget_low_s16(wide));
            four(j + 4, vget_high_s16(wide));
        };
        // Everything is loaded before the first result is stored: to the compiler, dst may overlap src.
        const int8x16_t first = vld1q_s8(from), second = vld1q_s8(from + 16);
        // Elements 28 to 35, since 8 bytes from element 32 on would reach 4 bytes beyond the
        // vector. Elements 28 to 31 are thus loaded twice, and only the upper half of "last" is
        // used.
        const int8x8_t last = load<8>(from + 28);
        eight(0, vget_low_s8(first));
        eight(8, vget_high_s8(first));
        eight(16, vget_low_s8(second));
        eight(24, vget_high_s8(second));
        four(32, vget_high_s16(vmovl_s8(last)));
    }
    return 0;
}
