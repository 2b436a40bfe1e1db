// Trains a linear model online. Keeps the samples that define the border between the classes.
#pragma once

#include "engine/tracker/linearModel.h"

// A linear support vector machine in integer arithmetic. Weights and margins are in units of 1 / 4096, the
// samples' dual factors in units of 1 / 32768.
class myrLinearTrainer {
public:
    explicit myrLinearTrainer(uint32_t dimension, uint32_t capacity = 5000, uint32_t spareRoom = 1000);

    // A full trainer first removes the samples that matter least.
    void addSample(const int8_t* features, bool positive);
    // Stores the optimised weights in the model, then removes samples that don't matter.
    void train(myrLinearModel& model, uint32_t maxPasses);

    uint32_t sampleCount() const { return uint32_t(samples_.size() - unused_.size()); }

private:
    struct Sample {
        int8_t features[myrMaxFeatures + 1]; // negated for negative samples; the last one belongs to the bias
        uint8_t squaredLength;
        bool positive;
        bool used;
        bool settled; // a negative sample beyond the margin, which this training doesn't visit again
        uint16_t factor;
    };
    struct Objective {
        int64_t primal, dual;
    };

    void optimise(int32_t tolerance, uint32_t maxPasses);
    Objective pass();
    int32_t unclampedLoss(const Sample& sample) const;
    int64_t primal() const;
    int64_t squaredWeights() const;
    void prune();

    const uint32_t length_; // number of features, with the one for the bias
    const uint32_t capacity_;
    const uint32_t spareRoom_;
    std::vector<Sample> samples_;  // their order influences the results
    std::vector<uint32_t> unused_; // indices of free entries in `samples_`; the last is reused first
    std::vector<uint32_t> order_;  // indices of samples, in the order in which a pass visits them
    int16_t weights_[myrMaxFeatures + 1] = {};
    int64_t factorSum_ = 0;
};
