#include "engine/graph/strips.h"
#include "engine/segmentation/slic.h"

#include <algorithm>
#include <cmath>

namespace TARU {
namespace {

constexpr int iterations = 10;
constexpr uint32_t farthest = 0xFFFFFFFF;

// The middle of each channel's range. Colours are stored as their distance from it, in 1/128.
constexpr float middleL = 50, middleA = 6.0277443f, middleB = -6.6944847f;
int16_t toQ7(float value, float middle)
{
    return int16_t((value - middle) * 128);
}

struct Q7Planes {
    std::unique_ptr<int16_t[]> l, a, b;
};

// Positions have the weight (compactness / step)^2. Where that is 1/4 or more, both terms of the distance,
// colour and position, are scaled down, so that their sum fits 16 bits.
SlicWeight weightOf(int32_t step, int32_t compactness)
{
    const float ratio = float(compactness) / float(step);
    int exponent;
    const float mantissa = std::frexp(ratio * ratio, &exponent);
    const int shift = exponent + 2;
    return {uint32_t(mantissa * 32768), uint32_t(std::max(shift, 0)), uint32_t(17 + std::max(-shift, 0))};
}

SlicCluster clusterOf(const SlicCentre& centre, const SlicState& state)
{
    const float reach = float(state.step);
    return {.x0 = std::max(0, int32_t(centre.x - reach)),
            .y0 = std::max(0, int32_t(centre.y - reach)),
            .x1 = std::min(state.width, int32_t(centre.x + reach)),
            .y1 = std::min(state.height, int32_t(centre.y + reach)),
            .x = int32_t(centre.x * 64),
            .y = int32_t(centre.y * 64),
            .l = toQ7(centre.l, middleL),
            .a = toQ7(centre.a, middleA),
            .b = toQ7(centre.b, middleB),
            .unused = 0};
}

// Compares a cluster with the nearest one so far, for "count" pixels in a row. "nearest" holds distance << 16
// | number: the smaller value wins, and among equal distances the lower number. dx and dy are distances in
// 1/64 pixel.
void compete(const SlicCluster& cluster, uint32_t number, SlicWeight weight, const int16_t* l,
             const int16_t* a, const int16_t* b, const uint16_t* dx, uint16_t dy, int32_t count,
             uint32_t* nearest)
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
void compete(const uint16_t* distances, uint32_t number, int32_t count, uint32_t* nearest)
{
    for (int32_t i = 0; i < count; ++i)
        nearest[i] = std::min(nearest[i], uint32_t(distances[i]) << 16 | number);
}

class Iteration {
public:
    Iteration(SlicState& state, int32_t compactness, int32_t* labels)
        : state_(state), labels_(labels), weight_(weightOf(state.step, compactness)), bands_(slicNodeCount())
    {
        for (std::unique_ptr<int16_t[]>* const plane : {&q7_.l, &q7_.a, &q7_.b})
            *plane = std::make_unique_for_overwrite<int16_t[]>(state.size());
        for (Band& band : bands_) {
            band.sums.resize(state.centres.size());
            band.nearest.resize(size_t(blockRows()) * state.width);
            band.dx.resize(size_t(2 * state.step + 1));
        }
        runBands(0, state.height, &Iteration::prepareBand);
    }

    // Leaves the distances of the first clusters to the device. Throws std::bad_alloc when it can't take
    // them.
    void share(SlicGpu& gpu)
    {
        const float processors = float(slicNodeCount());
        deviceShare_ = size_t(float(state_.centres.size()) * 0.6f / (processors + 0.6f)) & ~size_t(1);
        device_ = std::make_unique<SlicGpuDistances>(
            gpu, state_.width, state_.height, state_.step, deviceShare_,
            std::to_array<const int16_t*>({q7_.l.get(), q7_.a.get(), q7_.b.get()}));
    }

    void run()
    {
        for (int i = 0; i < iterations; ++i) {
            clusters_.clear();
            for (const SlicCentre& centre : state_.centres)
                clusters_.push_back(clusterOf(centre, state_));
            label();
            updateCentres();
        }
    }

private:
    // The rows of one strip, and its buffers. In each row all clusters compete in the same order, so the
    // labels don't depend on the number of strips.
    struct Band {
        zun::graph::Share rows;
        std::vector<SlicSums> sums;
        std::vector<uint32_t> nearest;
        std::vector<uint16_t> dx;
    };

    int32_t blockRows() const { return 2 * state_.step; } // labelled together, while they are in the cache

    // Labels all pixels. While the device computes its distances, the processor labels the rows that the
    // device's clusters don't reach; the others follow.
    void label()
    {
        int32_t first = 0;
        onDevice_ = 0;
        if (device_ && device_->start(clusters_.data(), weight_)) {
            for (size_t k = 0; k < deviceShare_; ++k)
                first = std::max(first, clusters_[k].y1);
            runBands(first, state_.height, &Iteration::labelBand);
            if (device_->finish())
                onDevice_ = deviceShare_;
            else
                device_.reset(); // from now on the processor computes all distances
        } else {
            device_.reset();
            first = state_.height;
        }
        runBands(0, first, &Iteration::labelBand);
    }

    void runBands(int32_t first, int32_t end, void (Iteration::*work)(Band&))
    {
        for (uint32_t i = 0; i < bands_.size(); ++i) {
            const auto share = zun::graph::evenShare(uint32_t(end - first), uint32_t(bands_.size()), i);
            bands_[i].rows = {uint32_t(first) + share.first, uint32_t(first) + share.end};
        }
        bandWork_ = work;
        strips_.run();
    }

    void prepareBand(Band& band)
    {
        const size_t first = size_t(band.rows.first) * state_.width,
                     end = size_t(band.rows.end) * state_.width;
        std::fill(labels_ + first, labels_ + end, -1);
        for (size_t i = first; i < end; ++i) {
            q7_.l[i] = toQ7(state_.l[i], middleL);
            q7_.a[i] = toQ7(state_.a[i], middleA);
            q7_.b[i] = toQ7(state_.b[i], middleB);
        }
    }

    void labelBand(Band& band)
    {
        const int32_t end = int32_t(band.rows.end);
        for (int32_t y = int32_t(band.rows.first); y < end; y += blockRows())
            labelBlock(band, y, std::min(y + blockRows(), end));
    }

    void labelBlock(Band& band, int32_t first, int32_t end)
    {
        std::fill(band.nearest.begin(), band.nearest.end(), farthest);
        for (size_t k = 0; k < clusters_.size(); ++k) {
            const SlicCluster& cluster = clusters_[k];
            const int32_t y0 = std::max(cluster.y0, first), y1 = std::min(cluster.y1, end);
            if (y0 >= y1)
                continue;
            const int32_t count = cluster.x1 - cluster.x0;
            uint32_t* const nearest = &band.nearest[size_t(cluster.x0)];
            if (k < onDevice_) {
                for (int32_t y = y0; y < y1; ++y)
                    compete(device_->row(k, y - cluster.y0), uint32_t(k), count,
                            nearest + size_t(y - first) * state_.width);
                continue;
            }
            for (int32_t i = 0; i < count; ++i)
                band.dx[i] = uint16_t(std::abs(cluster.x - 64 * (cluster.x0 + i)));
            for (int32_t y = y0; y < y1; ++y) {
                const size_t at = size_t(y) * state_.width + cluster.x0;
                compete(cluster, uint32_t(k), weight_, &q7_.l[at], &q7_.a[at], &q7_.b[at], band.dx.data(),
                        uint16_t(std::abs(cluster.y - 64 * y)), count,
                        nearest + size_t(y - first) * state_.width);
            }
        }
        for (int32_t y = first; y < end; ++y) {
            const uint32_t* const nearest = &band.nearest[size_t(y - first) * state_.width];
            int32_t* const row = labels_ + size_t(y) * state_.width;
            for (int32_t x = 0; x < state_.width; ++x)
                row[x] = nearest[x] >> 16 == 0xFFFF ? row[x] : int32_t(nearest[x] & 0xFFFF);
            slicAccumulateStats(state_, row, y, band.sums.data());
        }
    }

    void updateCentres()
    {
        for (size_t k = 0; k < clusters_.size(); ++k) {
            SlicSums total{};
            for (Band& band : bands_)
                total.add(std::exchange(band.sums[k], {}));
            state_.centres[k] = total.mean();
        }
    }

    SlicState& state_;
    int32_t* const labels_;
    const SlicWeight weight_;
    Q7Planes q7_;
    std::vector<Band> bands_;
    std::vector<SlicCluster> clusters_;
    std::unique_ptr<SlicGpuDistances> device_;
    size_t deviceShare_ = 0; // the clusters below this number are the device's
    size_t onDevice_ = 0;    // deviceShare_ while the device's distances can be read, else 0
    void (Iteration::*bandWork_)(Band&) = nullptr;
    zun::graph::Strips strips_{
        "SLIC label node ", uint32_t(bands_.size()),
        [this](uint32_t i, zun::graph::HardwareType) { (this->*bandWork_)(bands_[i]); }};
};

} // namespace

void slicIterate(SlicState& state, int32_t compactness, int32_t* labels)
{
    Iteration iteration(state, compactness, labels);
    if (state.gpu) {
        try {
            iteration.share(*state.gpu);
        } catch (const std::bad_alloc&) {
            if (state.noCpuFallback)
                throw;
        }
    }
    iteration.run();
}

} // namespace TARU
