#include "transforms/edgeWeighting.h"

#include "lanes/neon.h"

using namespace nmb::transforms;

namespace {

// Part of a row, with one column more on either side, and room for whole vectors
constexpr uint32_t partWidth = 64;
struct Part {
    int16_t smoothed[partWidth + 16], steps[partWidth + 16]; // from the column before the first
};

void prepare(Part& part, const WeightedRow& row, uint32_t first, uint32_t n)
{
    const auto set = [&](size_t to, size_t x) {
        part.smoothed[to] = static_cast<int16_t>(row.above[x] + 2 * row.low[x] + row.below[x]);
        part.steps[to] = static_cast<int16_t>(row.low[x] - row.below[x]);
    };
    set(0, before(first, row.lowWidth));
    for (uint32_t i = 0; i < n; ++i)
        set(i + 1, first + i);
    set(n + 1, behind(first + n - 1, row.lowWidth));
}

int16x8_t withSigns(int16x8_t sizes, int16x8_t values)
{
    return vbslq_s16(vcgtq_s16(values, vdupq_n_s16(0)), sizes, vnegq_s16(sizes));
}

struct Weights {
    uint32_t base;
    int32_t cap;
    uint32_t gain;
};

// Eight values by the edges at their places, where weights and limits are below 32768
struct NarrowWeights : Weights {
    int16x8_t operator()(int16x8_t values, uint32x4_t low, uint32x4_t high, uint32_t limit) const
    {
        const auto lanes = [](uint32_t value) { return vdupq_n_s16(static_cast<int16_t>(value)); };
        const uint32x4_t most = vdupq_n_u32(static_cast<uint32_t>(cap));
        const uint16x8_t edges =
            vcombine_u16(vmovn_u32(vminq_u32(low, most)), vmovn_u32(vminq_u32(high, most)));
        const int16x8_t weights = vmlaq_s16(lanes(base), vreinterpretq_s16_u16(edges), lanes(gain)),
                        sizes = vabsq_s16(values);
        return withSigns(vmaxq_s16(vqrdmulhq_s16(weights, sizes), vsubq_s16(sizes, lanes(limit))), values);
    }
};

// The same for any
struct WideWeights : Weights {
    int16x8_t operator()(int16x8_t values, uint32x4_t low, uint32x4_t high, uint32_t limit) const
    {
        const auto four = [=, this](uint32x4_t edges, uint16x4_t narrow) {
            const int32x4_t capped = vminq_s32(vreinterpretq_s32_u32(edges), vdupq_n_s32(cap));
            const uint32x4_t sizes = vmovl_u16(narrow),
                             weights = vmlaq_n_u32(vdupq_n_u32(base), vreinterpretq_u32_s32(capped), gain),
                             weighted = vshrq_n_u32(vmlaq_u32(vdupq_n_u32(1 << 14), weights, sizes), 15);
            return vmovn_s32(vmaxq_s32(vreinterpretq_s32_u32(weighted),
                                       vreinterpretq_s32_u32(vsubq_u32(sizes, vdupq_n_u32(limit)))));
        };
        const uint16x8_t sizes = vreinterpretq_u16_s16(vabsq_s16(values));
        return withSigns(vcombine_s16(four(low, vget_low_u16(sizes)), four(high, vget_high_u16(sizes))),
                         values);
    }
};

template <class Weigh>
void weighBands(int16_t* edgeMap, uint32_t edgeMapWidth, uint32_t edgeMapHeight, uint32_t edgeMapStride,
                const Weigh& weigh, uint32_t sideLimit, uint32_t diagonalLimit)
{
    const auto down = [](int16x4_t before, int16x4_t at, int16x4_t behind) {
        const int32x4_t sum = vaddl_s16(vadd_s16(before, at), vadd_s16(at, behind));
        return vreinterpretq_u32_s32(vabsq_s32(sum));
    };
    const auto block = [=](const Part& part, size_t i, int16_t* toAcross, int16_t* toDown,
                           int16_t* toDiagonal) {
        const int16x8_t s0 = vld1q_s16(part.smoothed + i + 1), s1 = vld1q_s16(part.smoothed + i + 2),
                        d0 = vld1q_s16(part.steps + i), d1 = vld1q_s16(part.steps + i + 1),
                        d2 = vld1q_s16(part.steps + i + 2);
        const uint32x4_t acrossLow = vreinterpretq_u32_s32(vabdl_s16(vget_low_s16(s0), vget_low_s16(s1))),
                         acrossHigh = vreinterpretq_u32_s32(vabdl_s16(vget_high_s16(s0), vget_high_s16(s1))),
                         downLow = down(vget_low_s16(d0), vget_low_s16(d1), vget_low_s16(d2)),
                         downHigh = down(vget_high_s16(d0), vget_high_s16(d1), vget_high_s16(d2));
        const int16x8_t a = weigh(vld1q_s16(toAcross), acrossLow, acrossHigh, sideLimit),
                        b = weigh(vld1q_s16(toDown), downLow, downHigh, sideLimit),
                        c = weigh(vld1q_s16(toDiagonal), vhaddq_u32(acrossLow, downLow),
                                  vhaddq_u32(acrossHigh, downHigh), diagonalLimit);
        vst1q_s16(toAcross, a);
        vst1q_s16(toDown, b);
        vst1q_s16(toDiagonal, c);
    };

    eachWeightedRow(edgeMap, edgeMapWidth, edgeMapHeight, edgeMapStride, [=](const WeightedRow& row) {
        Part part;
        for (uint32_t first = 0; first < row.width; first += partWidth) {
            const uint32_t n = std::min(row.width - first, partWidth);
            prepare(part, row, first, n);
            int16_t *const across = row.across + first, *const below = row.down + first,
                           *const diagonally = row.diagonal + first;
            uint32_t i = 0;
            for (; i + 8 <= n; i += 8)
                block(part, i, across + i, below + i, diagonally + i);
            if (i == n)
                continue;
            // Results can't be weighted again, so the last few have a block of their own.
            int16_t rest[3][8] = {};
            int16_t* const places[] = {across + i, below + i, diagonally + i};
            for (size_t band = 0; band < 3; ++band)
                std::copy_n(places[band], n - i, rest[band]);
            block(part, i, rest[0], rest[1], rest[2]);
            for (size_t band = 0; band < 3; ++band)
                std::copy_n(rest[band], n - i, places[band]);
        }
    });
}

} // namespace

void nmbEdgeWeightings16V(int16_t* edgeMap, uint32_t edgeMapWidth, uint32_t edgeMapHeight,
                          uint32_t edgeMapStride, uint32_t baseWeight, int32_t edgeCap, uint32_t sideLimit,
                          uint32_t diagonalLimit, uint32_t edgeGain)
{
    if (!edgeCap)
        return;
    const uint64_t largestEdge = std::min<uint64_t>(static_cast<uint32_t>(edgeCap), 0xFFFF);
    const Weights weights = {baseWeight, edgeCap, edgeGain};
    if (baseWeight + largestEdge * edgeGain <= INT16_MAX && std::max(sideLimit, diagonalLimit) <= INT16_MAX)
        weighBands(edgeMap, edgeMapWidth, edgeMapHeight, edgeMapStride, NarrowWeights{weights}, sideLimit,
                   diagonalLimit);
    else
        weighBands(edgeMap, edgeMapWidth, edgeMapHeight, edgeMapStride, WideWeights{weights}, sideLimit,
                   diagonalLimit);
}
