/*
 * Fits a homography to correspondences of which some may be wrong, by random sampling. A trial
 * fits four randomly drawn correspondences and counts those that agree with the result; the
 * largest such set is kept and finally fitted as a whole. An improvement can lower the number of
 * trials through updateNumIters. The draws start from the same seed in each call, so equal input
 * gives equal samples.
 */
#include "core/convert.h"
#include "core/scratch.h"
#include "geometry/functions.h"
#include "nimbro/geometry.h"
#include "nimbro/unprefixed.h"

#include <algorithm>
#include <cmath>
#include <random>

using namespace nmb::geometry;

namespace {

constexpr uint32_t sampleSize = 4;

// Draws the numbers that randValue(0) returns after randValue(200), but with a state of its own: that of
// randValue() is shared by all threads. The destructor seeds randValue() with the last number drawn, so later
// calls of randValue(0) continue the sequence.
class Draws {
public:
    ~Draws() { randValue(static_cast<int>(last_)); }
    uint32_t operator()() { return last_ = generator_(); }

private:
    static constexpr uint32_t seed = 200;
    std::minstd_rand0 generator_{seed};
    uint32_t last_ = seed;
};

// Draws sampleSize different places in a list of n. Returns false when that takes too many draws.
bool drawSample(Draws& draws, uint32_t n, uint32_t (&places)[sampleSize])
{
    uint32_t drawn = 0;
    // Repeated places use up draws, too. With n from 1 to 3 there are never enough different
    // places, so this limit is what ends the loop.
    for (int draw = 1; draw < 200; ++draw) {
        const uint32_t place = draws() % n;
        if (std::find(places, places + drawn, place) != places + drawn)
            continue;
        places[drawn++] = place;
        if (drawn == sampleSize)
            return true;
    }
    return false;
}

} // namespace

int updateNumIters(float confidence, float inlierRatio, int modelPoints, int maxIters)
{
    constexpr float epsilon = 0x1p-23f;
    const double ratio = std::clamp(inlierRatio, 0.0f, 1.0f);
    // The chance that a sample contains an outlier. With a ratio of 0.5 and 4 points it is 0.9375;
    // a confidence of 0.995 then takes log(0.005) / log(0.9375), about 82 trials.
    const float outliers = static_cast<float>(1 - std::pow(ratio, modelPoints));
    if (outliers < epsilon)
        return 0;
    const float miss = std::max(1 - std::clamp(confidence, 0.0f, 1.0f), epsilon);
    const float wanted = static_cast<float>(std::log(double(miss))), each = std::log(outliers);
    // A tiny ratio such as 0.01 with 4 points makes outliers round to 1, whose logarithm of 0
    // can't serve as a divisor.
    if (each == 0 && wanted < 0)
        return maxIters;
    const float trials = wanted / each;
    return std::min(toInteger<int>(trials + (trials < 0 ? -0.5 : 0.5)), maxIters);
}

nmbResult nmbGeomHomographyRobustFitf32C(const nmbCorrespondences* corrs, float* homography, float threshold)
{
    const uint32_t n = corrs->numIndices;
    if (n == sampleSize) {
        nmbGeomHomographyFitf32(corrs, homography);
        return NIMBRO_RESULT_OK;
    }
    // One half is for the inliers of the current trial, the other for the best set so far.
    const Scratch<uint16_t> lists(Size(n) * 2, unalignedScratch);
    if (!lists)
        return NIMBRO_RESULT_NO_MEMORY;
    uint16_t *inliers = lists, *best = lists + n;
    uint32_t bestCount = 0;
    if (threshold < 0)
        threshold = 3;

    Draws draws;
    int budget = 1500;
    for (int trial = 0; trial < budget; ++trial) {
        uint32_t places[sampleSize];
        if (!drawSample(draws, n, places))
            break;
        uint16_t indices[sampleSize];
        std::transform(places, places + sampleSize, indices, [=](uint32_t at) { return corrs->indices[at]; });
        nmbCorrespondences sample = *corrs;
        sample.indices = indices;
        sample.numIndices = sampleSize;
        float candidate[9];
        nmbGeomHomographyFitf32(&sample, candidate);
        uint32_t count = 0;
        nmbGeomHomographyEvaluatef32(corrs, candidate, threshold, inliers, &count);
        // A tie keeps the earlier candidate, and fewer than four inliers never count, since the
        // final fit needs four.
        if (count <= std::max(bestCount, sampleSize - 1))
            continue;
        // Exchanging the pointers keeps the winning list without a copy; the next trial writes
        // over the other one.
        std::swap(inliers, best);
        bestCount = count;
        std::copy_n(candidate, 9, homography);
        // budget is its own upper bound here, so it never grows. At 80% inliers it drops to 10,
        // and the loop ends if that many trials are done.
        budget = updateNumIters(0.995f, float(count) / float(n), sampleSize, budget);
    }
    if (!bestCount)
        return NIMBRO_RESULT_BAD_ARGUMENT;
    nmbCorrespondences consensus = *corrs;
    consensus.indices = best;
    consensus.numIndices = bestCount;
    // Fitting all inliers replaces the candidate, which rested on four correspondences only. best
    // points into lists, so that memory must live until here.
    nmbGeomHomographyFitf32(&consensus, homography);
    return NIMBRO_RESULT_OK;
}
