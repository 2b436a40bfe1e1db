#include "engine/graph/strips.h"
#include "engine/segmentation/slic.h"
#include "lanes/neon.h"
#include "lanes/prefetch.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace TARU {
namespace {

constexpr int iterations = 10;
constexpr uint16_t none = 0xFFFF; // stands for a cluster's number

// Distances are below 0x9100, those of pixels without a cluster "farthest". Columns beyond a cluster's reach
// are "outside" instead of so many pixels away from its centre, which makes distances from 0xE000 on: they
// never win.
constexpr uint16_t farthest = 0xC000;
constexpr int16_t outside = INT16_MIN;

// The middle of each channel's range. Colours are stored as their distance from it, in 1/128.
constexpr float middleL = 50, middleA = 6.0277443f, middleB = -6.6944847f;
int16_t toQ7(float value, float middle)
{
    return int16_t((value - middle) * 128);
}
void toQ7(const float* from, size_t count, float middle, int16_t* to)
{
    size_t i = 0;
    for (; i + 4 <= count; i += 4) {
        nmb::prefetchAhead<16>(from + i);
        const float32x4_t difference = vsubq_f32(vld1q_f32(from + i), vdupq_n_f32(middle));
        vst1_s16(to + i, vmovn_s32(vcvtq_s32_f32(vmulq_n_f32(difference, 128))));
    }
    for (; i < count; ++i)
        to[i] = toQ7(from[i], middle);
}

constexpr int32_t lanes = 8;     // pixels that are compared at a time
constexpr int32_t blockRows = 8; // labelled together, while they are in the cache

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

class Iteration {
public:
    Iteration(SlicState& state, int32_t compactness)
        : state_(state), weight_(weightOf(state.step, compactness)), bands_(slicNodeCount()),
          numbers_(state.size(), none)
    {
        for (std::unique_ptr<int16_t[]>* const plane : {&q7_.l, &q7_.a, &q7_.b})
            *plane = std::make_unique_for_overwrite<int16_t[]>(state.size() + lanes);
        for (Band& band : bands_) {
            band.sums.resize(state.centres.size());
            band.nearest.resize(size_t(blockRows * state.width) + lanes);
            band.distances.resize(band.nearest.size());
            band.changes.reserve(state.width); // strips can't report that there is no memory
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

    void run(int32_t* labels)
    {
        for (int i = 0; i < iterations && !state_.isCancelled(); ++i) {
            placeClusters();
            label();
            updateCentres();
        }
        std::transform(numbers_.begin(), numbers_.end(), labels,
                       [](uint16_t number) { return number == none ? -1 : number; });
    }

private:
    struct Range {
        int32_t first, end;
    };

    // The rows of one strip, and its buffers. For each pixel all clusters compete in the same order, so the
    // labels don't depend on the number of strips.
    struct Band {
        zun::graph::Share rows;
        std::vector<uint16_t> nearest, distances; // the nearest cluster so far, of each pixel in a block
        std::vector<Range> changes;               // the parts of a row with other clusters than before
        // Over the strip's pixels. Clusters below "first" and from "end" on have none.
        std::vector<SlicSums> sums;
        int32_t first = INT32_MAX, end = 0;

        void add(uint16_t number, const SlicSums& run)
        {
            sums[number].add(run);
            first = std::min<int32_t>(first, number);
            end = std::max<int32_t>(end, number + 1);
        }
    };

    void placeClusters()
    {
        clusters_.clear();
        reach_.assign(size_t(state_.rows), {INT32_MAX, 0});
        for (const SlicCentre& centre : state_.centres) {
            Range& reach = reach_[clusters_.size() / size_t(state_.columns)];
            const SlicCluster& cluster = clusters_.emplace_back(clusterOf(centre, state_));
            reach = {std::min(reach.first, cluster.y0), std::max(reach.end, cluster.y1)};
        }
    }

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
                     count = size_t(band.rows.end - band.rows.first) * state_.width;
        toQ7(&state_.l[first], count, middleL, &q7_.l[first]);
        toQ7(&state_.a[first], count, middleA, &q7_.a[first]);
        toQ7(&state_.b[first], count, middleB, &q7_.b[first]);
    }

    void labelBand(Band& band)
    {
        const int32_t end = int32_t(band.rows.end);
        for (int32_t y = int32_t(band.rows.first); y < end; y += blockRows)
            labelBlock(band, y, std::min(y + blockRows, end));
    }

    void labelBlock(Band& band, int32_t first, int32_t end)
    {
        const size_t width = size_t(state_.width), count = (end - first) * width;
        const uint16_t* const numbers = &numbers_[first * width];
        size_t i = 0;
        for (; i + lanes <= count; i += lanes) {
            nmb::prefetchAhead<2 * lanes>(numbers + i);
            vst1q_u16(&band.nearest[i], vld1q_u16(numbers + i));
        }
        std::copy(numbers + i, numbers + count, &band.nearest[i]);
        std::fill(band.distances.begin(), band.distances.end(), farthest);
        for (int32_t j = 0; j < state_.rows; ++j)
            if (reach_[j].first < end && reach_[j].end > first)
                for (int32_t k = j * state_.columns; k < (j + 1) * state_.columns; ++k)
                    compete(band, k, first, end);
        for (int32_t y = first; y < end; ++y)
            relabel(band, y, &band.nearest[(y - first) * width]);
    }

    // Compares a cluster with the nearest one so far, for the pixels in its reach. Among equal distances the
    // lower number wins.
    void compete(Band& band, int32_t k, int32_t first, int32_t end) const
    {
        const SlicCluster& cluster = clusters_[k];
        const int32_t y0 = std::max(cluster.y0, first), y1 = std::min(cluster.y1, end);
        if (y0 >= y1)
            return;
        const size_t to = size_t(y0 - first) * state_.width + cluster.x0;
        uint16_t *nearest = &band.nearest[to], *distances = &band.distances[to];
        const int32_t columns = cluster.x1 - cluster.x0;
        if (size_t(k) < onDevice_) {
            for (int32_t y = y0; y < y1; ++y, nearest += state_.width, distances += state_.width) {
                const uint16_t* const found = device_->row(k, y - cluster.y0);
                for (int32_t x = 0; x < columns; ++x) {
                    nearest[x] = found[x] < distances[x] ? uint16_t(k) : nearest[x];
                    distances[x] = std::min(found[x], distances[x]);
                }
            }
            return;
        }
        int32_t x = 0;
        for (; x + lanes < columns; x += 2 * lanes)
            compete<2>(k, x, y0, y1, nearest + x, distances + x);
        if (x < columns)
            compete<1>(k, x, y0, y1, nearest + x, distances + x);
    }

    // Does so from column x of the cluster's reach on, for one or two vectors of pixels in each row. Two keep
    // an in-order processor busy, which would wait for the results of one.
    template <int vectors>
    void compete(int32_t k, int32_t x, int32_t y0, int32_t y1, uint16_t* nearest, uint16_t* distances) const
    {
        const SlicCluster& cluster = clusters_[k];
        const size_t width = size_t(state_.width), at = size_t(y0) * width + cluster.x0 + x;
        const int16_t *l = &q7_.l[at], *a = &q7_.a[at], *b = &q7_.b[at];
        const int16x8_t clusterL = vdupq_n_s16(cluster.l), clusterA = vdupq_n_s16(cluster.a),
                        clusterB = vdupq_n_s16(cluster.b);
        const uint16x8_t number = vdupq_n_u16(uint16_t(k));
        // Desktops have no instruction that shifts to either side: they need to know that these go right.
        __builtin_assume(weight_.colourShift < 16 && weight_.positionShift >= 17 &&
                         weight_.positionShift < 32);
        const int16x8_t colourShift = vdupq_n_s16(int16_t(-1 - int32_t(weight_.colourShift)));
        const int16x8_t positionShift = vdupq_n_s16(int16_t(15 - int32_t(weight_.positionShift)));
        const int16x4_t mantissa = vdup_n_s16(int16_t(weight_.mantissa));

        static constexpr int16_t steps[] = {0, 64, 128, 192, 256, 320, 384, 448};
        int16x8_t dx[vectors];
        for (int i = 0; i < vectors; ++i) {
            // In 1/64 pixel, from the left edge of the cluster's reach.
            const int16x8_t column = vaddq_s16(vld1q_s16(steps), vdupq_n_s16(int16_t(64 * (x + i * lanes))));
            const uint16x8_t isInside =
                vcltq_s16(column, vdupq_n_s16(int16_t(64 * (cluster.x1 - cluster.x0))));
            const int16x8_t centre = vdupq_n_s16(int16_t(cluster.x - 64 * cluster.x0));
            dx[i] = vbslq_s16(isInside, vabdq_s16(column, centre), vdupq_n_s16(outside));
        }
        int32_t dy = cluster.y - 64 * y0;
        for (int32_t y = y0; y < y1; ++y, dy -= 64) {
            nmb::prefetchLine<96>(l);
            nmb::prefetchLine<96>(a);
            nmb::prefetchLine<96>(b);
            nmb::prefetchLine<64>(nearest);
            nmb::prefetchLine<64>(distances);
            // All vectors are computed before the first is stored, so that their instructions overlap.
            int16x8_t colour[vectors], position[vectors];
            for (int i = 0; i < vectors; ++i) {
                colour[i] = vabdq_s16(vld1q_s16(l + i * lanes), clusterL);
                colour[i] = vabaq_s16(colour[i], vld1q_s16(a + i * lanes), clusterA);
                colour[i] = vabaq_s16(colour[i], vld1q_s16(b + i * lanes), clusterB);
                position[i] =
                    vqdmulhq_lane_s16(vaddq_s16(dx[i], vdupq_n_s16(int16_t(std::abs(dy)))), mantissa, 0);
            }
            for (int i = 0; i < vectors; ++i) {
                uint16_t *const nearestHere = nearest + i * lanes, *const leastHere = distances + i * lanes;
                const uint16x8_t distance =
                    vqaddq_u16(vshlq_u16(vreinterpretq_u16_s16(colour[i]), colourShift),
                               vreinterpretq_u16_s16(vshlq_s16(position[i], positionShift)));
                const uint16x8_t least = vld1q_u16(leastHere);
                vst1q_u16(nearestHere, vbslq_u16(vcltq_u16(distance, least), number, vld1q_u16(nearestHere)));
                vst1q_u16(leastHere, vminq_u16(distance, least));
            }
            l += width, a += width, b += width, nearest += width, distances += width;
        }
    }

    // Takes over the nearest clusters of a row. Only where they have changed the sums do, too. Runs of equal
    // numbers are taken off and added as a whole, because the sums of their colours are rounded.
    void relabel(Band& band, int32_t y, const uint16_t* nearest)
    {
        const int32_t width = state_.width;
        const size_t row = size_t(y) * width;
        uint16_t* const numbers = &numbers_[row];
        const auto fourOf = [](const uint16_t* pixels) {
            uint64_t value;
            std::memcpy(&value, pixels, sizeof value);
            return value;
        };
        const auto isInRun = [&](int32_t x) {
            return numbers[x] == numbers[x - 1] || nearest[x] == nearest[x - 1];
        };
        // First all changes are listed, so that their colours are in the cache when they are added up.
        band.changes.clear();
        for (int32_t x = 0, done = 0; x < width;) {
            if (x + 4 <= width && fourOf(numbers + x) == fourOf(nearest + x)) {
                x += 4;
                continue;
            }
            if (numbers[x] == nearest[x]) {
                ++x;
                continue;
            }
            int32_t first = x;
            while (first > done && isInRun(first))
                --first;
            do
                ++x;
            while (x < width && isInRun(x));
            done = x;
            band.changes.push_back({first, done});
            for (const float* const plane : {state_.l.get(), state_.a.get(), state_.b.get()})
                nmb::prefetchLine<0>(plane + row + first);
            for (const uint16_t number : {numbers[first], nearest[first]})
                if (number != none) {
                    nmb::prefetchLine<0>(&band.sums[number]);
                    nmb::prefetchLine<32>(&band.sums[number]);
                }
        }
        for (const auto [first, end] : band.changes) {
            slicSumRuns(state_, numbers, y, first, end,
                        [&](uint16_t number, const SlicSums& run) { band.add(number, -run); });
            std::copy(nearest + first, nearest + end, numbers + first);
            slicSumRuns(state_, numbers, y, first, end,
                        [&](uint16_t number, const SlicSums& run) { band.add(number, run); });
        }
    }

    void updateCentres()
    {
        for (int32_t k = 0; k < int32_t(clusters_.size()); ++k) {
            SlicSums total{};
            for (const Band& band : bands_)
                if (k >= band.first && k < band.end)
                    total.add(band.sums[k]);
            state_.centres[k] = total.mean();
        }
    }

    SlicState& state_;
    const SlicWeight weight_;
    Q7Planes q7_;
    std::vector<Band> bands_;
    std::vector<uint16_t> numbers_; // the cluster of each pixel
    std::vector<SlicCluster> clusters_;
    std::vector<Range> reach_; // the rows within reach of the clusters in each row of the grid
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
    Iteration iteration(state, compactness);
    if (state.gpu) {
        try {
            iteration.share(*state.gpu);
        } catch (const std::bad_alloc&) {
            if (state.noCpuFallback)
                throw;
        }
    }
    iteration.run(labels);
}

} // namespace TARU
