// Teaches a linear model from samples, of which it keeps those that matter.
#pragma once

#include "engine/tracker/linearModel.h"

// A support vector machine in integers. Weights and margins are in units of 1 / 4096, the samples' own
// factors in 1 / 32768.
class myrLinearTrainer {
public:
    explicit myrLinearTrainer(uint32_t dimension, uint32_t capacity = 5000, uint32_t spareRoom = 1000);

    // Makes room first when there is none.
    void addSample(const int8_t* features, bool positive);
    // Gives the model its weights, then forgets samples that don't matter.
    void train(myrLinearModel& model, uint32_t maxPasses);

    uint32_t sampleCount() const { return uint32_t(samples.size() - unused.size()); }

private:
    struct Sample {
        int8_t features[myrMaxFeatures + 1]; // negated for negative samples; the last one stands for the bias
        uint8_t squaredLength;
        bool positive;
        bool used;
        bool settled; // far on its side of the border: not visited again in this training
        uint16_t factor;
    };
    struct Objective {
        int64_t primal, dual;
    };

    void optimise(int32_t tolerance, uint32_t maxPasses);
    Objective pass();
    int32_t margin(const Sample& sample) const;
    int64_t primal() const;
    int64_t squaredWeights() const;
    void prune();

    const uint32_t length; // with the bias
    const uint32_t capacity;
    const uint32_t spareRoom;
    std::vector<Sample> samples;  // in an order that the results depend on
    std::vector<uint32_t> unused; // places among them, of which the last is taken next
    std::vector<uint32_t> order;
    int16_t weights[myrMaxFeatures + 1] = {};
    int64_t factorSum = 0;
};
