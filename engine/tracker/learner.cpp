/*
 * Trains both models on the runner's thread and hands the results over under a mutex. feed()
 * queues a frame, learn() trains on it and copies each changed model into the shared members, and
 * takeModels() picks them up there.
 */
#include "engine/tracker/learner.h"

#include "engine/base/log.h"

#include <exception>

myrObjectLearner::myrObjectLearner(const myrImage& frame, zunSize2D window)
    : detectorLearning_(frame, window), verifierLearning_(window)
{
    runner_.create(
        [this](const myrLearningHold& hold, const MYRObjectState& state, const myrDetections& found) {
            // An exception skips the publishing at the end of learn(), so the models published
            // before stay in place.
            try {
                learn(hold, state, found);
            } catch (const std::exception& exception) {
                TARU::logFailure("TARU::ObjectTracker - Learning failed: %s", exception.what());
            }
        });
}

void myrObjectLearner::feed(myrLearningHold frame, const MYRObjectState& state,
                            const myrDetections& detections)
{
    constexpr uint32_t nothingIsDropped = ~0u;
    runner_.feed(nothingIsDropped, std::move(frame), state, detections);
}

void myrObjectLearner::learn(const myrLearningHold& frame, const MYRObjectState& state,
                             const myrDetections& detections)
{
    const bool linearLearned = detectorLearning_.learn(frame.get(), state, detections);
    const bool patchesLearned = verifierLearning_.learn(frame.get(), state, detections);
    // Locked only after the training, so takeModels() waits at most for the copying of models, not
    // for the learning.
    std::lock_guard lock(mutex_);
    if (linearLearned) {
        linear_ = detectorLearning_.model();
        linearIsNew_ = true;
    }
    if (patchesLearned) {
        patches_ = verifierLearning_.model();
        patchesAreNew_ = true;
    }
}
