#include "engine/tracker/linearTrainer.h"

#include "engine/tracker/numbers.h"
#include "nimbro.h"

#include <algorithm>

namespace {

constexpr int32_t one = 4096;
constexpr int32_t maxFactor = 32768; // the largest dual factor: the SVM's penalty C = 1

} // namespace

myrLinearTrainer::myrLinearTrainer(uint32_t dimension, uint32_t capacity, uint32_t spareRoom)
    : length_(dimension + 1), capacity_(capacity), spareRoom_(spareRoom)
{
    samples_.reserve(capacity);
    unused_.reserve(capacity);
    order_.reserve(capacity);
}

void myrLinearTrainer::addSample(const int8_t* features, bool positive)
{
    if (sampleCount() >= capacity_) {
        optimise(one / 20, 200);
        prune();
    }
    if (unused_.empty()) {
        unused_.push_back(uint32_t(samples_.size()));
        samples_.emplace_back();
    }
    Sample& sample = samples_[unused_.back()] = {};
    unused_.pop_back();
    const int8_t sign = positive ? 1 : -1;
    for (uint32_t i = 0; i + 1 < length_; ++i)
        sample.features[i] = int8_t(sign * features[i]);
    sample.features[length_ - 1] = sign;
    sample.squaredLength = uint8_t(nmbDotProducts8(sample.features, sample.features, length_));
    sample.positive = positive;
    sample.used = true;
}

void myrLinearTrainer::train(myrLinearModel& model, uint32_t maxPasses)
{
    optimise(one / 20, maxPasses);
    model.dimension = length_ - 1;
    std::copy_n(weights_, length_ - 1, model.weights);
    model.bias = weights_[length_ - 1];
    prune();
}

// Dual coordinate descent. Ends when the duality gap, relative to the primal objective, is below the
// tolerance.
void myrLinearTrainer::optimise(int32_t tolerance, uint32_t maxPasses)
{
    const int64_t best = primal();
    for (Sample& sample : samples_)
        sample.settled = false;
    for (uint32_t i = 0; i < maxPasses; ++i) {
        const Objective reached = pass();
        const int64_t cost = std::max<int64_t>(std::min(reached.primal, best), 1);
        if (reached.dual > 0 && one - reached.dual * one / cost < tolerance)
            break;
    }
}

myrLinearTrainer::Objective myrLinearTrainer::pass()
{
    order_.clear();
    for (uint32_t i = 0; i < samples_.size(); ++i)
        if (samples_[i].used && !samples_[i].settled)
            order_.push_back(i);
    myrShuffle(order_.data(), uint32_t(order_.size()));

    int64_t loss = 0;
    for (const uint32_t i : order_) {
        Sample& sample = samples_[i];
        const int32_t gradient = -unclampedLoss(sample);
        loss += std::max(-gradient, 0);
        if (sample.factor == 0 && gradient >= 0) {
            sample.settled = gradient > 0 && !sample.positive;
            continue;
        }
        if (sample.factor == maxFactor && gradient <= 0)
            continue;
        const int32_t factor = std::clamp(sample.factor - 8 * gradient / sample.squaredLength, 0, maxFactor);
        const int32_t change = (factor - sample.factor) / 8;
        sample.factor = uint16_t(factor);
        factorSum_ += change;
        for (uint32_t k = 0; k < length_; ++k)
            weights_[k] = int16_t(weights_[k] + change * sample.features[k]);
    }
    const int64_t weightCost = squaredWeights();
    return {weightCost + loss, factorSum_ - weightCost};
}

// 1 minus the signed score. Positive for a sample inside the margin or on the wrong side.
int32_t myrLinearTrainer::unclampedLoss(const Sample& sample) const
{
    return one - myrDot8x16(sample.features, weights_, length_);
}

int64_t myrLinearTrainer::primal() const
{
    int64_t cost = squaredWeights();
    for (const Sample& sample : samples_)
        cost += sample.used ? std::max(unclampedLoss(sample), 0) : 0;
    return cost;
}

int64_t myrLinearTrainer::squaredWeights() const
{
    return myrDot16x16To64(weights_, weights_, length_) / (2 * one);
}

// Removes settled samples: negative ones beyond the margin. While there is still too little room, removes
// samples whose dual factor is 0, so that they have no part in the weights: first negative ones, then
// positive ones. Then removes any others. In each group the last sample goes first.
void myrLinearTrainer::prune()
{
    const auto rankOf = [](const Sample& sample) {
        return sample.settled ? 0 : sample.factor ? 3 : sample.positive ? 2 : 1;
    };
    for (int rank = 0; rank <= 3; ++rank)
        for (uint32_t i = uint32_t(samples_.size()); i--;)
            if (samples_[i].used && rankOf(samples_[i]) == rank &&
                (rank == 0 || sampleCount() + spareRoom_ > capacity_)) {
                samples_[i].used = false;
                unused_.push_back(i);
            }

    const uint32_t left = sampleCount();
    if (4 * unused_.size() <= left)
        return;
    std::sort(unused_.begin(), unused_.end());
    for (uint32_t i = uint32_t(samples_.size()), gap = 0; i-- > left;)
        if (samples_[i].used)
            samples_[unused_[gap++]] = samples_[i];
    samples_.resize(left);
    unused_.clear();
}
