// Decides from what the flow says and what the detector finds where the object is.
#pragma once

#include "engine/tracker/objectState.h"
#include "engine/tracker/verifier.h"

// What an object's frame is judged by.
struct myrFusionInput {
    const ImagePyramidGaussian& scales;
    zunSize2D frame;
    zunSize2D window;             // the object's in the models
    const myrPatchModel* patches; // null until something was learned
    MYRResult flow;
    std::vector<DetectionScaleResult>& detections; // many are sorted, the best first
};

// Brings the state up to the frame. Returns whether the frame is worth learning from.
bool myrFuse(MYRObjectState& state, const myrFusionInput& input);
