// Learns from the frames in which the object was found how it looks, and what doesn't look like it.
#pragma once

#include "engine/tracker/frameBuffer.h"
#include "engine/tracker/linearTrainer.h"
#include "engine/tracker/objectState.h"
#include "engine/tracker/verifier.h"

using myrDetections = std::vector<DetectionScaleResult>;

// Teaches the detector. All models are those of the learning thread; others get copies.
class myrDetectorLearning {
public:
    myrDetectorLearning(const myrImage& frame, zunSize2D window);

    // Without a frame only the threshold is adapted. Returns whether the model has changed.
    bool learn(myrFrameBuffer* frame, const MYRObjectState& state, const myrDetections& detections);

    const myrLinearModel& model() const { return linear; }

private:
    bool learnFrame(myrFrameBuffer& frame, const MYRObjectState& state, const myrDetections& detections);
    void addSurroundings(const ImagePyramidGaussian& scales, const myrRect& object);
    void addVariants(const ImagePyramidGaussian& scales, const myrRect& object, bool young);
    void addWindow(const myrImage& image, const myrRect& window, bool positive);
    bool adaptThreshold(const MYRObjectState& state);

    const zunSize2D window;
    myrLinearModel linear;
    myrLinearTrainer trainer;
    myrPixelPairFeatures features;
    std::vector<uint8_t> turned; // an image in which the object is turned
    bool addAll = false;
    bool added = false;
    uint32_t framesWithFew = 0;
    uint32_t framesWithMany = 0;
};

// Teaches the verifier.
class myrVerifierLearning {
public:
    explicit myrVerifierLearning(zunSize2D window);

    // Returns whether the model has changed.
    bool learn(myrFrameBuffer* frame, const MYRObjectState& state, const myrDetections& detections);

    const myrPatchModel& model() const { return patches; }

private:
    bool learnWindow(const myrImage& image, const myrRect& window, bool positive);

    const zunSize2D window;
    myrPatchModel patches;
};
