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
        std::lock_guard lock(mutex_);
        if (std::exchange(linearIsNew_, false))
            takeLinear(linear_);
        if (std::exchange(patchesAreNew_, false))
            takePatches(patches_);
    }

    // Waits until all queued frames are learned from.
    void wait() { runner_.wait(); }

private:
    void learn(const myrLearningHold& frame, const MYRObjectState& state, const myrDetections& detections);

    myrDetectorLearning detectorLearning_;
    myrVerifierLearning verifierLearning_;

    std::mutex mutex_; // guards the next four members: the latest models, for takeModels()
    myrLinearModel linear_;
    myrPatchModel patches_;
    bool linearIsNew_ = false;
    bool patchesAreNew_ = false;

    // Last, so that its thread ends before the other members are destroyed.
    zun::graph::QueuedGraphRunner<myrLearningHold, MYRObjectState, myrDetections> runner_;
};
