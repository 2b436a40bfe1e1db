// Walks the correspondences whose numbers are in nmbCorrespondences::indices, four at a time.
#pragma once

#include "geometry/correspondences.h"
#include "lanes/neon.h"

#include <algorithm>
#include <array>
#include <bit>

namespace nmb::geometry {

// Four points with two coordinates each: a vector holds one coordinate of all four.
struct Four2 {
    float32x4_t x, y;
};
struct Four3 {
    float32x4_t x, y, z;
};

inline Four2 load2(const float* points, size_t stride, const uint16_t* numbers)
{
    const auto point = [=](int i) { return vld1_f32(points + numbers[i] * stride); };
    const float32x4x2_t four = vuzpq_f32(vcombine_f32(point(0), point(1)), vcombine_f32(point(2), point(3)));
    return {four.val[0], four.val[1]};
}

inline Four3 load3(const float* points, size_t stride, const uint16_t* numbers)
{
    const Four2 four = load2(points, stride, numbers);
    const auto depth = [=](int i) { return points + numbers[i] * stride + 2; };
    const float32x4_t z = {*depth(0), *depth(1), *depth(2), *depth(3)};
    return {four.x, four.y, z};
}

// Sums up all lanes of the vectors that are added to it. Neighbouring lanes are added first.
struct PairedSum {
    float32x2_t pair = vdup_n_f32(0);

    void operator+=(float32x4_t four)
    {
        pair = vadd_f32(pair, vpadd_f32(vget_low_f32(four), vget_high_f32(four)));
    }
    operator float() const { return vget_lane_f32(vpadd_f32(pair, pair), 0); }
};

// Adds up the correspondences in AffineSums or HomographySums: four at a time, then the last few.
template <template <class Number, class Total> class Sums>
Sums<float, float> sumUp(const nmbCorrespondences& corrs)
{
    const size_t n = corrs.numIndices, whole = n / 4 * 4;
    Sums<float32x4_t, PairedSum> fours;
    for (size_t i = 0; i < whole; i += 4) {
        const Four2 from = load2(corrs.from, corrs.fromStride, corrs.indices + i);
        const Four2 to = load2(corrs.to, corrs.toStride, corrs.indices + i);
        fours.add(from.x, from.y, to.x, to.y);
    }
    std::array<float, sizeof fours / sizeof(PairedSum)> totals;
    std::ranges::copy(std::bit_cast<std::array<PairedSum, totals.size()>>(fours), totals.begin());
    auto sums = std::bit_cast<Sums<float, float>>(totals);
    for (size_t i = whole; i < n; ++i) {
        const Match m = match(corrs, corrs.indices[i]);
        sums.add(m.from[0], m.from[1], m.to[0], m.to[1]);
    }
    return sums;
}

struct Verdicts {
    float32x4_t errors;
    uint32x4_t areInliers;
};

// Lists the inliers and their errors as collectInliers() does, but judges four correspondences at once:
// judgeFour(indices) returns their errors and which are inliers. judge(match) is called for the last few.
// Verdicts are first stored in a block and then read from it: moving them from vector to core registers would
// make an in-order processor wait long each time.
template <class JudgeFour, class Judge>
int collectInliersInFours(const nmbCorrespondences& corrs, uint16_t* inliers, float* errors,
                          uint32_t* numInliers, JudgeFour judgeFour, Judge judge)
{
    constexpr size_t block = 64;
    float found[block];
    uint32_t areInliers[block];
    uint16_t numbers[block];
    uint32_t count = 0;
    for (size_t begin = 0; begin < corrs.numIndices; begin += block) {
        const uint16_t* const indices = corrs.indices + begin;
        const size_t n = std::min<size_t>(block, corrs.numIndices - begin);
        size_t judged = 0;
        for (; judged + 4 <= n; judged += 4) {
            const Verdicts verdicts = judgeFour(indices + judged);
            vst1q_f32(found + judged, verdicts.errors);
            vst1q_u32(areInliers + judged, verdicts.areInliers);
        }
        for (; judged < n; ++judged) {
            const Verdict verdict = judge(match(corrs, indices[judged]));
            found[judged] = verdict.error;
            areInliers[judged] = verdict.isInlier;
        }
        uint32_t accepted = 0;
        for (size_t i = 0; i < n; ++i) { // without branches
            numbers[accepted] = indices[i];
            found[accepted] = found[i];
            accepted += areInliers[i] & 1;
        }
        std::copy_n(numbers, accepted, inliers + count);
        if (errors)
            std::copy_n(found, accepted, errors + count);
        count += accepted;
    }
    *numInliers = count;
    return count == corrs.numIndices ? 0 : -1;
}

} // namespace nmb::geometry
