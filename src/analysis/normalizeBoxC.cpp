/*
 * Subtracts from each pixel the mean of the box around it and, if asked, divides by the box's
 * standard deviation, one pixel at a time. The 8-bit form first fills integral tables of the whole
 * image, then gets each box's sums from their corners in eachRow(). The float form leaves all of
 * that to normalizeBox().
 */
#include "analysis/functions.h"
#include "analysis/normalizeBox.h"
#include "core/pointwise.h"

#include <cmath>

using namespace nmb;

namespace {

// Limits the value before the cast, which is undefined for what int8_t can't hold. Not a number
// passes through std::clamp, so callers have to keep it out.
int8_t saturated(float value)
{
    return static_cast<int8_t>(std::clamp(value, -128.f, 127.f));
}

} // namespace

nmbResult nmbNormalizeLocalBoxu8C(const uint8_t* src, uint32_t srcWidth, uint32_t srcHeight,
                                  uint32_t srcStride, uint32_t boxWidth, uint32_t boxHeight,
                                  uint32_t divideByDeviation, int8_t* dst, uint32_t dstStride)
{
    const Boxes<uint32_t, uint64_t> boxes(srcWidth, srcHeight, boxWidth, boxHeight);
    if (!boxes)
        return NIMBRO_RESULT_NO_MEMORY;
    const Plane<uint32_t> sums = boxes.sums();
    const Plane<uint64_t> squares = boxes.squares();
    // Row 0 and column 0 of the tables are left for the zeros that boxes at the top and left edges
    // subtract.
    nmbIntegrateImageu8u64(src, srcWidth, srcHeight, srcStride, sums.row(1) + 1, squares.row(1) + 1,
                           sums.stride, squares.stride);

    const Plane image{src, srcStride};
    const Plane result{dst, dstStride};
    boxes.eachRow([=](size_t y, const auto& box) {
        const uint8_t* const from = image.row(y);
        int8_t* const to = result.row(y);
        for (size_t x = 0; x < srcWidth; ++x) {
            const uint32_t sum = box.sums.total(x), pixel = from[x], count = box.counts[x];
            const float mean = box.shares[x] * (box.rowShare * static_cast<float>(sum));
            if (!divideByDeviation) {
                to[x] = saturated(std::floor(static_cast<float>(pixel + 0.5 - double(mean))));
                continue;
            }
            const uint64_t ofSquares = box.squares.total(x);
            // Equal pixels have no deviation.
            if (sum == count * pixel && ofSquares == uint64_t(sum) * pixel) {
                // The sum alone wouldn't do: 4, 5, 5, 6 around a 5 also add up to 4 * 5, but their
                // squares to 102 and not 100. A box of one pixel always ends here, so freedom is
                // at least 1 below.
                to[x] = 0;
                continue;
            }
            const float freedom = static_cast<float>(count - 1);
            const float spread = freedom * (static_cast<float>(ofSquares) - static_cast<float>(sum) * mean);
            // For pixels 4 and 6 spread is 52 - 10 * 5 = 2, so the 6 gives 1 / sqrt(2) * 1, about
            // 0.71, which rounds to 1.
            const float scaled = freedom * nmbIsqrt(spread) * (static_cast<float>(pixel) - mean);
            to[x] = scaled == scaled ? saturated(std::floor(0.5f + scaled)) : 0;
        }
    });
    return NIMBRO_RESULT_OK;
}

nmbResult nmbNormalizeLocalBoxf32C(const float* src, uint32_t srcWidth, uint32_t srcHeight,
                                   uint32_t srcStride, uint32_t boxWidth, uint32_t boxHeight,
                                   uint32_t divideByDeviation, float* dst, uint32_t dstStride)
{
    return normalizeBox([](auto operation) { return singly(operation); },
                        [](uint32_t count) { return static_cast<float>(count); }, nmbIsqrt, {src, srcStride},
                        srcWidth, srcHeight, boxWidth, boxHeight, divideByDeviation, {dst, dstStride});
}
