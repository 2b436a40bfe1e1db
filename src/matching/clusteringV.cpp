/*
 * Does the k-means step with vector lanes. VectorSteps measures a point against four centres at a
 * time; its other methods take one vector in blocks and the rest element by element. Sums are
 * grouped differently than in PortableSteps, so results can differ in the last bits.
 */
#include "matching/clustering.h"

#include "lanes/blocks.h"
#include "lanes/lanes.h"
#include "matching/functions.h"
#include "matching/rowProductsV.h"

using namespace nmb::matching;

namespace {

struct VectorSteps {
    // Finds the centre that is nearest to a point. Calculates the squared distances of a block of centres
    // before it compares them: they go through memory, because moving vector lanes to core registers takes
    // long.
    template <class T>
    static auto nearest(const T* point, const Clusters& clusters, bool areUnits)
    {
        // A multiple of 4, because each round stores four squares: the last store then stays
        // within the array.
        constexpr size_t block = 32;
        uint32_t squares[block];
        // Float points compare squares and leave the root to distance(); byte points compare
        // roots, as PortableSteps does.
        NearestCenter<std::is_same_v<T, float>> result;
        for (size_t begin = 0; begin < clusters.count; begin += block) {
            const size_t end = std::min(begin + block, clusters.count);
            for (size_t c = begin; c < end; c += 4) {
                // Repeats the last centre rather than reading a row behind it. With 34 centres,
                // the second block loads rows 32, 33, 33 and 33, stores four squares and offers
                // two.
                const auto row = [&](size_t i) { return clusters.centers.row(std::min(c + i, end - 1)); };
                const float* const rows[4] = {row(0), row(1), row(2), row(3)};
                vst1q_u32(squares + (c - begin),
                          vreinterpretq_u32_f32(
                              areUnits ? squaredDistancesOfUnits(point, rows, clusters.dim)
                                       : sumTerms(point, rows, clusters.dim, addSquaredDifference)));
            }
            // The ascending order makes the first of several equal centres win.
            for (size_t c = begin; c < end; ++c)
                result.offer(static_cast<uint32_t>(c), squares[c - begin]);
        }
        return result;
    }

    template <class T>
    static float32x4_t squaredDistancesOfUnits(const T* point, const float* const (&rows)[4], size_t n)
    {
        const float32x4_t products = sumTerms(point, rows, n, addProduct);
        // Rounding can make the difference negative, and its bits would then sort as the farthest
        // distance.
        return vmaxq_f32(vsubq_f32(vdupq_n_f32(2), vaddq_f32(products, products)), vdupq_n_f32(0));
    }

    template <class T>
    static void add(const T* point, float* center, size_t n)
    {
        // The block size follows from the number of parts that loadBlock() returns, with four
        // floats in each.
        eachBlock<4 * std::tuple_size_v<decltype(loadBlock(point))>>(
            n,
            [=](size_t i) {
                for (const float32x4_t part : loadBlock(point + i)) {
                    vst1q_f32(center + i, vaddq_f32(vld1q_f32(center + i), part));
                    // This i is the lambda's own copy, so the count in eachBlock() isn't
                    // disturbed.
                    i += 4;
                }
            },
            [=](size_t i) { center[i] += static_cast<float>(point[i]); });
    }

    static void scale(float* center, float factor, size_t n)
    {
        eachBlock<4>(
            n, [=](size_t i) { vst1q_f32(center + i, vmulq_n_f32(vld1q_f32(center + i), factor)); },
            [=](size_t i) { center[i] *= factor; });
    }

    static float squaredLength(const float* center, size_t n)
    {
        float32x4_t sums = vdupq_n_f32(0);
        size_t i = 0;
        // Six elements take one round here and two single steps below.
        for (; i + 4 <= n; i += 4)
            sums = vmlaq_f32(sums, vld1q_f32(center + i), vld1q_f32(center + i));
        float sum = total(sums);
        for (; i < n; ++i)
            sum += center[i] * center[i];
        return sum;
    }
};

} // namespace

NMB_CLUSTERING(V, VectorSteps)
