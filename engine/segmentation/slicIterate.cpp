#include "engine/graph/strips.h"
#include "engine/segmentation/slic.h"

#include <algorithm>
#include <cmath>

namespace TARU {
namespace {

constexpr int iterations = 10;
constexpr uint32_t farthest = 0xFFFFFFFF;

// Centred, so that differences of colours fit into 16 bits with 7 of them behind the point.
constexpr float middleL = 50, middleA = 6.0277443f, middleB = -6.6944847f;
int16_t toQ7(float value, float middle)
{
    return int16_t((value - middle) * 128);
}

struct Q7Planes {
    std::unique_ptr<int16_t[]> l, a, b;
};

// Distances are the sum of absolute differences in colour and, weighted, in position: 16 bits with as few
// behind the point as the weight leaves.
struct Weight {
    uint32_t mantissa; // of the weight for positions
    uint32_t colourShift, positionShift;

    Weight(int32_t step, int32_t compactness)
    {
        const float ratio = float(compactness) / float(step);
        int exponent;
        mantissa = uint32_t(std::frexp(ratio * ratio, &exponent) * 32768);
        const int shift = exponent + 2;
        colourShift = uint32_t(std::max(shift, 0));
        positionShift = uint32_t(17 + std::max(-shift, 0));
    }
};

struct Cluster {
    int32_t x0, y0, x1, y1; // where it competes; the last two are outside
    int32_t x, y;           // with 6 bits behind the point
    int16_t l, a, b;

    Cluster(const SlicCentre& centre, const SlicState& state)
        : x0(std::max(0, int32_t(centre.x - float(state.step)))),
          y0(std::max(0, int32_t(centre.y - float(state.step)))),
          x1(std::min(state.width, int32_t(centre.x + float(state.step)))),
          y1(std::min(state.height, int32_t(centre.y + float(state.step)))), x(int32_t(centre.x * 64)),
          y(int32_t(centre.y * 64)), l(toQ7(centre.l, middleL)), a(toQ7(centre.a, middleA)),
          b(toQ7(centre.b, middleB))
    {
    }
};

// The nearest cluster of each pixel, as distance << 16 | number: the smaller value wins, and among equal
// distances the lower number.
void compete(const Cluster& cluster, uint32_t number, Weight weight, const int16_t* l, const int16_t* a,
             const int16_t* b, const uint16_t* dx, uint16_t dy, int32_t count, uint32_t* nearest)
{
    const auto difference = [](int16_t i, int16_t j) { return uint16_t(std::abs(int16_t(i - j))); };
    for (int32_t i = 0; i < count; ++i) {
        const uint16_t colour =
            uint16_t(difference(l[i], cluster.l) + difference(a[i], cluster.a) + difference(b[i], cluster.b));
        const uint32_t position = weight.mantissa * uint16_t(dx[i] + dy) >> weight.positionShift;
        const uint16_t distance = uint16_t((colour >> 1 >> weight.colourShift) + position);
        nearest[i] = std::min(nearest[i], uint32_t(distance) << 16 | number);
    }
}

class Iteration {
public:
    Iteration(SlicState& state, int32_t compactness, int32_t* labels)
        : state(state), labels(labels), weight(state.step, compactness), bands(slicNodeCount())
    {
        for (std::unique_ptr<int16_t[]>* const plane : {&q7.l, &q7.a, &q7.b})
            *plane = std::make_unique_for_overwrite<int16_t[]>(state.size());
        for (uint32_t i = 0; i < bands.size(); ++i) {
            bands[i].rows = zun::graph::evenShare(uint32_t(state.height), uint32_t(bands.size()), i);
            bands[i].sums.resize(state.centres.size());
            bands[i].nearest.resize(size_t(blockRows()) * state.width);
            bands[i].dx.resize(size_t(2 * state.step + 1));
        }
    }

    void run()
    {
        const uint32_t count = uint32_t(bands.size());
        zun::graph::Strips convert("SLIC distance node ", count,
                                   [this](uint32_t i, zun::graph::HardwareType) { toQ7Band(bands[i]); });
        zun::graph::Strips label("SLIC label node ", count,
                                 [this](uint32_t i, zun::graph::HardwareType) { labelBand(bands[i]); });
        convert.run();
        for (int i = 0; i < iterations; ++i) {
            clusters.clear();
            for (const SlicCentre& centre : state.centres)
                clusters.emplace_back(centre, state);
            label.run();
            updateCentres();
        }
    }

private:
    // Each band of rows belongs to one strip, which sees the clusters in their order: so the labels don't
    // depend on the number of strips.
    struct Band {
        zun::graph::Range rows;
        std::vector<SlicSums> sums;
        std::vector<uint32_t> nearest;
        std::vector<uint16_t> dx;
    };

    int32_t blockRows() const { return 2 * state.step; } // few enough to stay in the cache

    void toQ7Band(const Band& band)
    {
        for (size_t i = size_t(band.rows.first) * state.width; i < size_t(band.rows.end) * state.width; ++i) {
            q7.l[i] = toQ7(state.l[i], middleL);
            q7.a[i] = toQ7(state.a[i], middleA);
            q7.b[i] = toQ7(state.b[i], middleB);
        }
    }

    void labelBand(Band& band)
    {
        std::fill(band.sums.begin(), band.sums.end(), SlicSums{});
        const int32_t end = int32_t(band.rows.end);
        for (int32_t y = int32_t(band.rows.first); y < end; y += blockRows())
            labelBlock(band, y, std::min(y + blockRows(), end));
    }

    void labelBlock(Band& band, int32_t first, int32_t end)
    {
        std::fill(band.nearest.begin(), band.nearest.end(), farthest);
        for (size_t k = 0; k < clusters.size(); ++k) {
            const Cluster& cluster = clusters[k];
            const int32_t y0 = std::max(cluster.y0, first), y1 = std::min(cluster.y1, end);
            if (y0 >= y1)
                continue;
            const int32_t count = cluster.x1 - cluster.x0;
            for (int32_t i = 0; i < count; ++i)
                band.dx[i] = uint16_t(std::abs(cluster.x - 64 * (cluster.x0 + i)));
            for (int32_t y = y0; y < y1; ++y) {
                const size_t at = size_t(y) * state.width + cluster.x0;
                compete(cluster, uint32_t(k), weight, &q7.l[at], &q7.a[at], &q7.b[at], band.dx.data(),
                        uint16_t(std::abs(cluster.y - 64 * y)), count,
                        &band.nearest[size_t(y - first) * state.width + cluster.x0]);
            }
        }
        for (int32_t y = first; y < end; ++y) {
            const uint32_t* const nearest = &band.nearest[size_t(y - first) * state.width];
            int32_t* const row = labels + size_t(y) * state.width;
            for (int32_t x = 0; x < state.width; ++x)
                row[x] = nearest[x] >> 16 == 0xFFFF ? row[x] : int32_t(nearest[x] & 0xFFFF);
            slicAccumulateStats(state, row, y, band.sums.data());
        }
    }

    void updateCentres()
    {
        for (size_t k = 0; k < clusters.size(); ++k) {
            SlicSums total{};
            for (const Band& band : bands)
                total.add(band.sums[k]);
            state.centres[k] = total.mean();
        }
    }

    SlicState& state;
    int32_t* const labels;
    const Weight weight;
    Q7Planes q7;
    std::vector<Band> bands;
    std::vector<Cluster> clusters;
};

} // namespace

void slicIterate(SlicState& state, int32_t compactness, int32_t* labels)
{
    Iteration(state, compactness, labels).run();
}

} // namespace TARU
