#include "transforms/edgeWeighting.h"
#include "transforms/exported.h"

using namespace nmb::transforms;

void nmbEdgeWeightings16C(int16_t* edgeMap, uint32_t edgeMapWidth, uint32_t edgeMapHeight,
                          uint32_t edgeMapStride, uint32_t baseWeight, int32_t edgeCap, uint32_t sideLimit,
                          uint32_t diagonalLimit, uint32_t edgeGain)
{
    if (!edgeCap)
        return;
    const auto weigh = [=](int16_t& value, int32_t edge, uint32_t limit) {
        const uint32_t size = static_cast<uint32_t>(std::abs(int32_t(value)));
        const uint32_t weight = baseWeight + uint32_t(std::min(edge, edgeCap)) * edgeGain;
        const int32_t weighted =
            std::max(int32_t((weight * size + (1 << 14)) >> 15), static_cast<int32_t>(size - limit));
        value = static_cast<int16_t>(value > 0 ? weighted : -uint32_t(weighted));
    };
    eachWeightedRow(edgeMap, edgeMapWidth, edgeMapHeight, edgeMapStride, [=](const WeightedRow& row) {
        const auto smoothed = [&](size_t x) { return row.above[x] + 2 * row.low[x] + row.below[x]; };
        const auto step = [&](size_t x) { return row.low[x] - row.below[x]; };
        for (uint32_t x = 0; x < row.width; ++x) {
            const uint32_t left = before(x, row.lowWidth), right = after(x, row.lowWidth);
            const int32_t across = std::abs(smoothed(x) - smoothed(right)),
                          down = std::abs(step(left) + 2 * step(x) + step(right));
            weigh(row.across[x], across, sideLimit);
            weigh(row.down[x], down, sideLimit);
            weigh(row.diagonal[x], (across + down) >> 1, diagonalLimit);
        }
    });
}

int32_t min1(int32_t a, int32_t b)
{
    return std::min(a, b);
}

int32_t max1(int32_t a, int32_t b)
{
    return std::max(a, b);
}
