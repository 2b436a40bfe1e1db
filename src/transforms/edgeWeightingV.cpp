#include "transforms/edgeWeighting.h"

#include "lanes/blocks.h"
#include "lanes/neon.h"

using namespace nmb::transforms;

namespace {

// Smoothing adds up four low frequencies of a wavelet transform. If all are from -8192 to 8191, as those of
// 8-bit images are, their sums fit in 16 bits.
constexpr int16_t shortLimit = 8192;

bool canSmoothInShorts(const Plane<const int16_t> map, uint32_t lowWidth, uint32_t lowHeight)
{
    // Adding the limit turns the allowed range into 0 to 16383, where the upper two bits are clear.
    uint16x8_t bits = vdupq_n_u16(0);
    const int16_t* row = map.row(0);
    for (uint32_t y = 0; y < lowHeight; ++y, row = map.below(row)) {
        const auto eight = [&](size_t x) {
            prefetchAhead<16>(row + x);
            const int16x8_t raised = vaddq_s16(vld1q_s16(row + x), vdupq_n_s16(shortLimit));
            bits = vorrq_u16(bits, vreinterpretq_u16_s16(raised));
        };
        if (!coverBlocks<8>(0, lowWidth, eight))
            return false;
    }
    const uint16x4_t either = vorr_u16(vget_low_u16(bits), vget_high_u16(bits));
    const uint64_t all = vget_lane_u64(vreinterpret_u64_u16(either), 0);
    return !(all & 0xC000C000C000C000);
}

constexpr uint32_t partWidth = 256;

// What the weights need of part of a row of low frequencies: "smoothed" is above + 2 * low + below, "steps"
// is low - below (see WeightedRow). For a part of n columns, element 0 belongs to the column before it, and
// element n + 1 to the one after it. The rest is room for whole vectors.
struct Part {
    int16_t smoothed[partWidth + 16], steps[partWidth + 16];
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
    set(n + 1, after(first + n - 1, row.lowWidth));
}

int16x8_t withSigns(int16x8_t sizes, int16x8_t values)
{
    return vbslq_s16(vcgtq_s16(values, vdupq_n_s16(0)), sizes, vnegq_s16(sizes));
}

// Works on eight columns: across() and down() return the strengths of edges, and operator() multiplies high
// frequencies by the weights that follow from these. Needs low frequencies that pass canSmoothInShorts(), and
// weights, sideLimit and diagonalLimit below 32768. Strengths then fit in 16 unsigned bits.
struct Weights {
    uint32_t base;
    int32_t cap;
    uint32_t gain;

    static uint16x8_t across(const int16_t* smoothed)
    {
        return vreinterpretq_u16_s16(vabdq_s16(vld1q_s16(smoothed), vld1q_s16(smoothed + 1)));
    }
    static uint16x8_t down(const int16_t* steps)
    {
        const int16x8_t at = vld1q_s16(steps + 1), first = vaddq_s16(vld1q_s16(steps), at),
                        second = vaddq_s16(at, vld1q_s16(steps + 2));
        return vreinterpretq_u16_s16(vabdq_s16(first, vnegq_s16(second))); // |first + second|
    }
    static uint16x8_t mean(uint16x8_t a, uint16x8_t b) { return vhaddq_u16(a, b); }

    int16x8_t operator()(int16x8_t values, uint16x8_t edges, uint32_t limit) const
    {
        const auto lanes = [](uint32_t value) { return vdupq_n_s16(static_cast<int16_t>(value)); };
        const uint16x8_t most = vdupq_n_u16(static_cast<uint16_t>(std::min(uint32_t(cap), 0xFFFFu)));
        const int16x8_t capped = vreinterpretq_s16_u16(vminq_u16(edges, most)),
                        weights = vmlaq_s16(lanes(base), capped, lanes(gain)), sizes = vabsq_s16(values);
        return withSigns(vmaxq_s16(vqrdmulhq_s16(weights, sizes), vsubq_s16(sizes, lanes(limit))), values);
    }
};

void weighBands(int16_t* edgeMap, uint32_t edgeMapWidth, uint32_t edgeMapHeight, uint32_t edgeMapStride,
                const Weights& weigh, uint32_t sideLimit, uint32_t diagonalLimit)
{
    const auto block = [=](const Part& part, size_t i, int16_t* toAcross, int16_t* toDown,
                           int16_t* toDiagonal) {
        const auto across = Weights::across(part.smoothed + i + 1), down = Weights::down(part.steps + i);
        const int16x8_t a = weigh(vld1q_s16(toAcross), across, sideLimit),
                        b = weigh(vld1q_s16(toDown), down, sideLimit),
                        c = weigh(vld1q_s16(toDiagonal), Weights::mean(across, down), diagonalLimit);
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
            // Prefetches two bands a row ahead, unless so long rows would displace each other.
            const ptrdiff_t next = row.width < 1024 ? 2 * (diagonally - below) : 0;
            uint32_t i = 0;
            for (; i + 8 <= n; i += 8) {
                prefetchAhead<16>(across + i + next);
                prefetchAhead<16>(below + i + next);
                prefetchAhead<16>(diagonally + i);
                block(part, i, across + i, below + i, diagonally + i);
            }
            if (i == n)
                continue;
            // A last block that overlaps the one before it would weight some values twice, so the last few
            // are copied to a block of their own.
            int16_t rest[3][8] = {};
            int16_t* const places[] = {across + i, below + i, diagonally + i};
            for (size_t band = 0; band < 3; ++band)
                copyFew(rest[band], places[band], n - i);
            block(part, i, rest[0], rest[1], rest[2]);
            for (size_t band = 0; band < 3; ++band)
                copyFew(places[band], rest[band], n - i);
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
    defaultStride(edgeMapStride, edgeMapWidth * 2);
    const uint64_t largestEdge = std::min<uint64_t>(static_cast<uint32_t>(edgeCap), 0xFFFF);
    const bool fitsShorts = baseWeight + largestEdge * edgeGain <= INT16_MAX &&
                            std::max(sideLimit, diagonalLimit) <= INT16_MAX &&
                            canSmoothInShorts({edgeMap, edgeMapStride}, edgeMapWidth - edgeMapWidth / 2,
                                              edgeMapHeight - edgeMapHeight / 2);
    if (fitsShorts)
        weighBands(edgeMap, edgeMapWidth, edgeMapHeight, edgeMapStride, {baseWeight, edgeCap, edgeGain},
                   sideLimit, diagonalLimit);
    else
        nmbEdgeWeightings16C(edgeMap, edgeMapWidth, edgeMapHeight, edgeMapStride, baseWeight, edgeCap,
                             sideLimit, diagonalLimit, edgeGain);
}
