// Learns how an object looks, on a thread of its own while the tracking goes on.
#pragma once

#include "engine/graph/queuedGraphRunner.h"
#include "engine/tracker/learning.h"

class myrObjectLearner {
public:
    // The window is that of the detector: see myrObjectDetector.
    myrObjectLearner(const myrImage& frame, zunSize2D window);

    // Queues a frame to learn from. When "frame" holds none, only the detector's threshold is adapted.
    void feed(myrLearningHold frame, const MYRObjectState& state, const myrDetections& detections);

    // Calls takeLinear with the detector's model and takePatches with the verifier's, each only when the
    // model has changed since the last call.
    template <class TakeLinear, class TakePatches>
    void takeModels(TakeLinear&& takeLinear, TakePatches&& takePatches)
    {
        std::lock_guard lock(mutex);
        if (std::exchange(linearIsNew, false))
            takeLinear(linear);
        if (std::exchange(patchesAreNew, false))
            takePatches(patches);
    }

    // Waits until all queued frames are learned from.
    void wait() { runner.wait(); }

private:
    void learn(const myrLearningHold& frame, const MYRObjectState& state, const myrDetections& detections);

    myrDetectorLearning detectorLearning;
    myrVerifierLearning verifierLearning;

    std::mutex mutex; // guards the next four members: the latest models, for takeModels()
    myrLinearModel linear;
    myrPatchModel patches;
    bool linearIsNew = false;
    bool patchesAreNew = false;

    // Last, so that its thread ends before the other members are destroyed.
    zun::graph::QueuedGraphRunner<myrLearningHold, MYRObjectState, myrDetections> runner;
};
