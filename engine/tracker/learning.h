// Trains the models of an object from the frames in which it was found: its box gives positive samples, the
// surroundings give negative ones.
#pragma once

#include "engine/tracker/frameBuffer.h"
#include "engine/tracker/linearTrainer.h"
#include "engine/tracker/objectState.h"
#include "engine/tracker/verifier.h"

using myrDetections = std::vector<DetectionScaleResult>;

// Trains the detector's model. Used on the learning thread only; other threads get copies of the model.
class myrDetectorLearning {
public:
    myrDetectorLearning(const myrImage& frame, zunSize2D window);

    // Without a frame only the threshold is adapted. Returns true when the model has changed.
    bool learn(myrFrameBuffer* frame, const MYRObjectState& state, const myrDetections& detections);

    const myrLinearModel& model() const { return linear_; }

private:
    bool learnFrame(myrFrameBuffer& frame, const MYRObjectState& state, const myrDetections& detections);
    void addSurroundings(const ImagePyramidGaussian& scales, const myrRect& object);
    void addVariants(const ImagePyramidGaussian& scales, const myrRect& object, bool young);
    void addWindow(const myrImage& image, const myrRect& window, bool positive);
    bool adaptThreshold(const MYRObjectState& state);

    const zunSize2D window_;
    myrLinearModel linear_;
    myrLinearTrainer trainer_;
    myrPixelPairFeatures features_;
    std::vector<uint8_t> turned_; // planes of an image with the rotated object
    bool addAll_ = false;         // false: only samples that the model misjudges
    bool added_ = false;          // a sample was added since the last training
    uint32_t framesWithFew_ = 0;
    uint32_t framesWithMany_ = 0;
};

// Trains the verifier's model. Used on the learning thread only.
class myrVerifierLearning {
public:
    explicit myrVerifierLearning(zunSize2D window);

    // Returns true when the model has changed.
    bool learn(myrFrameBuffer* frame, const MYRObjectState& state, const myrDetections& detections);

    const myrPatchModel& model() const { return patches_; }

private:
    bool learnWindow(const myrImage& image, const myrRect& window, bool positive);

    const zunSize2D window_;
    myrPatchModel patches_;
};
