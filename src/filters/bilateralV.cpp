#include "filters/bilateral.h"

#include "filters/functions.h"
#include "lanes/inverseV.h"
#include "lanes/lanes.h"
#include "lanes/numbers.h"

using namespace nmb::filters;

namespace {

template <int reach>
void filterRow(int n, uint8_t* to, const uint8_t* pixels, const float* values, const float* spatial,
               const float* colour, EstimatedColumns estimated)
{
    uint8_t line[BilateralTile::width];
    float allSums[BilateralTile::width], allWeights[BilateralTile::width];
    for (int x = 0; x < n; x += 4) {
        const float* const around[] = {colour - pixels[x], colour - pixels[x + 1], colour - pixels[x + 2],
                                       colour - pixels[x + 3]};
        float32x4_t sums = vdupq_n_f32(0), weights = sums;
#pragma clang loop unroll(full)
        for (int k = 0; k < Disc<reach>::count; ++k) {
            const int at = x + disc<reach>.at[k];
            const uint8_t* const here = pixels + at;
            const float32x4_t weight = vmulq_n_f32(
                float32x4_t{around[0][here[0]], around[1][here[1]], around[2][here[2]], around[3][here[3]]},
                spatial[k]);
            weights = vaddq_f32(weights, weight);
            sums = vmlaq_f32(sums, vld1q_f32(values + at), weight);
        }
        vst1q_f32(allSums + x, sums);
        vst1q_f32(allWeights + x, weights);
        // Dividing by this estimate can make a pixel smaller by 1. Pixels outside the columns "estimated" are
        // divided again below, exactly.
        const float32x4_t inverse = estimatedInverse<1>(weights);
        const uint16x4_t means = truncated(vaddq_f32(vmulq_f32(sums, inverse), vdupq_n_f32(0.5f)));
        const uint32_t four = vget_lane_u32(vreinterpret_u32_u8(vmovn_u16(vcombine_u16(means, means))), 0);
        memcpy(line + x, &four, sizeof four);
    }
    const auto divide = [&](int begin, int end) {
        for (int x = begin; x < end; ++x)
            line[x] = uint8_t(allSums[x] / allWeights[x] + 0.5f);
    };
    divide(0, estimated.begin);
    divide(estimated.end, n);
    memcpy(to, line, size_t(n));
}

} // namespace

NMB_BILATERAL(nmbBilateralFilter5x5u8V, 2, spaceWeight55)
NMB_BILATERAL(nmbBilateralFilter7x7u8V, 3, spaceWeight77)
NMB_BILATERAL(nmbBilateralFilter9x9u8V, 4, spaceWeight99)
NMB_BILATERAL_OF_SIGMAS(nmbBilateralFilter5x5u8_v2V, 2, nmbBilateralFilter5x5u8, 1.0f)
NMB_BILATERAL_OF_SIGMAS(nmbBilateralFilter7x7u8_v2V, 3, nmbBilateralFilter7x7u8, 1.5f)
NMB_BILATERAL_OF_SIGMAS(nmbBilateralFilter9x9u8_v2V, 4, nmbBilateralFilter9x9u8, 2.0f)
