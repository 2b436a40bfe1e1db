#include "engine/segmentation/kMeans.h"

#include "engine/graph/strips.h"
#include "engine/segmentation/slic.h"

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

class KMeans {
public:
    explicit KMeans(const std::vector<LabColour>& samples)
        : samples_(samples), labels_(samples.size()), distances_(samples.size()), best_(samples.size()),
          trial_(samples.size())
    {
    }

    std::vector<int32_t> run()
    {
        chooseCentres();
        assign();
        for (int i = 2; updateCentres() && i < iterations; ++i)
            assign();
        return std::move(labels_);
    }

private:
    // Chooses the first centres by k-means++: the probability of a sample to become the next centre is
    // proportional to its squared distance from the nearest centre so far. Of several draws the one is kept
    // that leaves the least sum of distances.
    void chooseCentres()
    {
        centres_[0] = samples_[random_.below(samples_.size())];
        std::fill(distances_.begin(), distances_.end(), std::numeric_limits<float>::max());
        candidate_ = centres_[0];
        seed_.run();
        distances_.swap(trial_);
        double sum = std::accumulate(distances_.begin(), distances_.end(), 0.0);
        for (int32_t k = 1; k < segClusters; ++k) {
            double least = std::numeric_limits<double>::max();
            for (int i = 0; i < trials; ++i) {
                candidate_ = samples_[draw(random_.real() * sum)];
                seed_.run();
                const double left = std::accumulate(trial_.begin(), trial_.end(), 0.0);
                if (left < least) {
                    least = left;
                    centres_[k] = candidate_;
                    best_.swap(trial_);
                }
            }
            sum = least;
            distances_.swap(best_);
        }
    }

    // Returns the first sample up to which the squared distances add up to p or more. With a random p, far
    // samples are drawn more often.
    size_t draw(double p) const
    {
        size_t i = 0;
        for (; i + 1 < samples_.size(); ++i)
            if ((p -= distances_[i]) <= 0)
                break;
        return i;
    }

    void seedStrip(zun::graph::Share range)
    {
        for (uint32_t i = range.first; i < range.end; ++i)
            trial_[i] = std::min(distances_[i], squaredDistance(samples_[i], candidate_));
    }

    void assign() { assignment_.run(); }

    void assignStrip(zun::graph::Share range)
    {
        for (uint32_t i = range.first; i < range.end; ++i) {
            float least = squaredDistance(samples_[i], centres_[0]);
            int32_t label = 0;
            for (int32_t k = 1; k < segClusters; ++k) {
                const float distance = squaredDistance(samples_[i], centres_[k]);
                label = distance < least ? k : label;
                least = std::min(least, distance);
            }
            labels_[i] = label;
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
        Sum sums[segClusters];
        for (size_t i = 0; i < samples_.size(); ++i)
            sums[labels_[i]].add(samples_[i]);
        for (int32_t k = 0; k < segClusters; ++k)
            if (!sums[k].count)
                refill(k, sums);
        bool moved = false;
        for (int32_t k = 0; k < segClusters; ++k) {
            const LabColour centre = sums[k].mean();
            moved |= sums[k].count && squaredDistance(centre, centres_[k]) > 1.4210855e-14f;
            centres_[k] = centre;
        }
        return moved;
    }

    // Gives an empty cluster one sample: the one in the largest cluster that is farthest from that cluster's
    // mean.
    void refill(int32_t k, Sum* sums)
    {
        const auto fewer = [](const Sum& p, const Sum& q) { return p.count < q.count; };
        const int32_t largest = int32_t(std::max_element(sums, sums + segClusters, fewer) - sums);
        const LabColour mean = sums[largest].mean();
        size_t farthest = 0;
        float most = -1;
        for (size_t i = 0; i < samples_.size(); ++i) {
            if (labels_[i] != largest)
                continue;
            const float distance = squaredDistance(samples_[i], mean);
            if (distance >= most) {
                most = distance;
                farthest = i;
            }
        }
        labels_[farthest] = k;
        sums[largest].add(samples_[farthest], -1);
        sums[k].add(samples_[farthest]);
    }

    zun::graph::Share share(uint32_t strip) const
    {
        return zun::graph::evenShare(uint32_t(samples_.size()), strips_, strip);
    }

    const std::vector<LabColour>& samples_;
    const uint32_t strips_ = uint32_t(std::clamp<size_t>(samples_.size() / 4096, 1, slicNodeCount()));
    std::vector<int32_t> labels_;
    // For each sample the squared distance to the nearest centre. "best_" and "trial_" include a candidate
    // for the next centre: the best one so far and the current one.
    std::vector<float> distances_, best_, trial_;
    LabColour centres_[segClusters];
    LabColour candidate_;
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
