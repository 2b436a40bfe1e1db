#include "engine/segmentation/kMeans.h"

#include "engine/graph/strips.h"
#include "engine/segmentation/slic.h"
#include "lanes/neon.h"
#include "lanes/prefetch.h"

#include <algorithm>
#include <limits>
#include <numeric>

namespace TARU {
namespace {

constexpr int iterations = 10, trials = 3;

// A multiply-with-carry generator. Every clustering starts it with the same seed.
class Random {
public:
    uint32_t below(size_t n) { return uint32_t(next() % n); }
    double real() // in [0, 1)
    {
        const double high = next();
        return (high * 0x1p32 + next()) * 0x1p-64;
    }

private:
    uint32_t next()
    {
        state_ = (state_ & 0xFFFFFFFF) * 4164903690 + (state_ >> 32);
        return uint32_t(state_);
    }

    uint64_t state_ = 0xFFFFFFFF;
};

float squaredDistance(const LabColour& p, const LabColour& q)
{
    const float l = p[0] - q[0], a = p[1] - q[1], b = p[2] - q[2];
    return l * l + a * a + b * b;
}

// Of four samples. Neither colours nor centres are so close together that NEON would take the square for 0.
float32x4_t squaredDistances(const float32x4x3_t& p, const LabColour& q)
{
    const float32x4_t l = vsubq_f32(p.val[0], vdupq_n_f32(q[0])), a = vsubq_f32(p.val[1], vdupq_n_f32(q[1])),
                      b = vsubq_f32(p.val[2], vdupq_n_f32(q[2]));
    return vaddq_f32(vaddq_f32(vmulq_f32(l, l), vmulq_f32(a, a)), vmulq_f32(b, b));
}

class KMeans {
public:
    explicit KMeans(const std::vector<LabColour>& samples)
        : count_(samples.size()), groups_((count_ + 3) / 4), samples_(samples), labels_(4 * groups_),
          counted_(count_, -1), distances_(4 * groups_)
    {
        for (std::vector<float>& distances : left_)
            distances.resize(4 * groups_);
        samples_.resize(4 * groups_);
    }

    std::vector<int32_t> run()
    {
        chooseCentres();
        assign();
        for (int i = 2; updateCentres() && i < iterations; ++i)
            assign();
        labels_.resize(count_);
        return std::move(labels_);
    }

private:
    // Chooses the first centres by k-means++: the probability of a sample to become the next centre is
    // proportional to its squared distance from the nearest centre so far. Of several candidates the one is
    // taken that leaves the least sum of distances.
    void chooseCentres()
    {
        centres_[0] = samples_[random_.below(count_)];
        std::fill(distances_.begin(), distances_.end(), std::numeric_limits<float>::max());
        std::fill_n(candidates_, trials, centres_[0]);
        seed_.run();
        distances_.swap(left_[0]);
        double sum = std::accumulate(distances_.data(), distances_.data() + count_, 0.0);
        for (int32_t k = 1; k < segClusters; ++k) {
            for (LabColour& candidate : candidates_)
                candidate = samples_[draw(random_.real() * sum)];
            seed_.run();
            double sums[trials] = {};
            for (size_t i = 0; i < count_; ++i)
                for (int t = 0; t < trials; ++t)
                    sums[t] += left_[t][i];
            const auto best = std::min_element(sums, sums + trials) - sums;
            sum = sums[best];
            centres_[k] = candidates_[best];
            distances_.swap(left_[best]);
        }
    }

    // Returns the first sample up to which the squared distances add up to p or more. With a random p, far
    // samples are drawn more often.
    size_t draw(double p) const
    {
        size_t i = 0;
        for (; i + 1 < count_; ++i)
            if ((p -= distances_[i]) <= 0)
                break;
        return i;
    }

    void seedStrip(zun::graph::Share range)
    {
        for (uint32_t i = range.first; i < range.end; i += 4) {
            nmb::prefetchAhead<48>(&samples_[i]);
            nmb::prefetchAhead<16>(&distances_[i]);
            const float32x4x3_t samples = vld3q_f32(samples_[i].data());
            const float32x4_t before = vld1q_f32(&distances_[i]);
            for (int t = 0; t < trials; ++t)
                vst1q_f32(&left_[t][i], vminq_f32(before, squaredDistances(samples, candidates_[t])));
        }
    }

    void assign() { assignment_.run(); }

    void assignStrip(zun::graph::Share range)
    {
        for (uint32_t i = range.first; i < range.end; i += 4) {
            nmb::prefetchAhead<48>(&samples_[i]);
            const float32x4x3_t samples = vld3q_f32(samples_[i].data());
            float32x4_t least = squaredDistances(samples, centres_[0]);
            int32x4_t label = vdupq_n_s32(0);
            for (int32_t k = 1; k < segClusters; ++k) {
                const float32x4_t distance = squaredDistances(samples, centres_[k]);
                label = vbslq_s32(vcltq_f32(distance, least), vdupq_n_s32(k), label);
                least = vminq_f32(distance, least);
            }
            vst1q_s32(&labels_[i], label);
        }
    }

    struct Sum {
        double colour[3] = {};
        int64_t count = 0;

        void add(const LabColour& sample, int sign = 1)
        {
            for (int c = 0; c < 3; ++c)
                colour[c] += sign * sample[c];
            count += sign;
        }
        LabColour mean() const
        {
            const double part = count ? 1.0 / double(count) : 0;
            return {float(colour[0] * part), float(colour[1] * part), float(colour[2] * part)};
        }
    };

    // Moves each centre to the mean of its samples. Returns false when none has moved.
    bool updateCentres()
    {
        for (size_t i = 0; i < count_; ++i)
            if (labels_[i] != counted_[i])
                move(i, labels_[i]);
        for (int32_t k = 0; k < segClusters; ++k)
            if (!sums_[k].count)
                refill(k);
        bool moved = false;
        for (int32_t k = 0; k < segClusters; ++k) {
            const LabColour centre = sums_[k].mean();
            moved |= sums_[k].count && squaredDistance(centre, centres_[k]) > 1.4210855e-14f;
            centres_[k] = centre;
        }
        return moved;
    }

    // Counts a sample in another cluster. The sums are exact, so it doesn't matter that they aren't made
    // anew.
    void move(size_t i, int32_t to)
    {
        if (counted_[i] >= 0)
            sums_[counted_[i]].add(samples_[i], -1);
        sums_[to].add(samples_[i]);
        counted_[i] = labels_[i] = to;
    }

    // Gives an empty cluster one sample: the one in the largest cluster that is farthest from that cluster's
    // mean.
    void refill(int32_t k)
    {
        const auto fewer = [](const Sum& p, const Sum& q) { return p.count < q.count; };
        const int32_t largest = int32_t(std::max_element(sums_, sums_ + segClusters, fewer) - sums_);
        const LabColour mean = sums_[largest].mean();
        size_t farthest = 0;
        float most = -1;
        for (size_t i = 0; i < count_; ++i) {
            if (labels_[i] != largest)
                continue;
            const float distance = squaredDistance(samples_[i], mean);
            if (distance >= most) {
                most = distance;
                farthest = i;
            }
        }
        move(farthest, k);
    }

    zun::graph::Share share(uint32_t strip) const
    {
        const auto [first, end] = zun::graph::evenShare(uint32_t(groups_), strips_, strip);
        return {4 * first, 4 * end};
    }

    const size_t count_, groups_; // four samples are compared at once; the last group is filled up
    const uint32_t strips_ = uint32_t(std::clamp<size_t>(count_ / 4096, 1, slicNodeCount()));
    std::vector<LabColour> samples_;
    std::vector<int32_t> labels_, counted_; // the cluster of each sample: the nearest, and the one in sums_
    Sum sums_[segClusters];
    // For each sample the squared distance to the nearest centre, and what is left of it with each candidate
    // for the next one.
    std::vector<float> distances_, left_[trials];
    LabColour centres_[segClusters], candidates_[trials];
    Random random_;
    zun::graph::Strips seed_{"Seed clusters ", strips_,
                             [this](uint32_t i, zun::graph::HardwareType) { seedStrip(share(i)); }};
    zun::graph::Strips assignment_{"Assign clusters ", strips_,
                                   [this](uint32_t i, zun::graph::HardwareType) { assignStrip(share(i)); }};
};

} // namespace

std::vector<int32_t> segKMeans(const std::vector<LabColour>& samples)
{
    return KMeans(samples).run();
}

} // namespace TARU
