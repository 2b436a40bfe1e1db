// An object's learning: a thread that works through its frames while the tracking goes on.
#pragma once

#include "engine/graph/queuedGraphRunner.h"
#include "engine/tracker/learning.h"

class myrObjectLearner {
public:
    // The window is the object's size in the models.
    myrObjectLearner(const myrImage& frame, zunSize2D window);

    // The hold may be empty when there is nothing to see in the frame.
    void feed(myrLearningHold frame, const MYRObjectState& state, const myrDetections& detections);

    // Hands each model that is new since the last call to its taker.
    template <class TakeLinear, class TakePatches>
    void takeModels(TakeLinear&& takeLinear, TakePatches&& takePatches)
    {
        std::lock_guard lock(mutex);
        if (std::exchange(linearIsNew, false))
            takeLinear(linear);
        if (std::exchange(patchesAreNew, false))
            takePatches(patches);
    }

    // Returns when everything fed is learned.
    void wait() { runner.wait(); }

private:
    void learn(const myrLearningHold& frame, const MYRObjectState& state, const myrDetections& detections);

    myrDetectorLearning detectorLearning;
    myrVerifierLearning verifierLearning;

    std::mutex mutex; // guards what others take
    myrLinearModel linear;
    myrPatchModel patches;
    bool linearIsNew = false;
    bool patchesAreNew = false;

    zun::graph::QueuedGraphRunner<myrLearningHold, MYRObjectState, myrDetections> runner; // ends first
};
