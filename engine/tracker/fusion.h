// Decides where the object is, from the box that optical flow gives and the windows that the detector finds.
#pragma once

#include "engine/tracker/objectState.h"
#include "engine/tracker/verifier.h"

// What is known about an object in the current frame.
struct myrFusionInput {
    const ImagePyramidGaussian& scales;
    zunSize2D frame;
    zunSize2D window;                              // the object's size in the detector, see myrObjectDetector
    const myrPatchModel* patches;                  // null until the first model is learned
    MYRResult flow;                                // only the box is set; empty when the flow lost the object
    std::vector<DetectionScaleResult>& detections; // more than myrMaxVerified get sorted, the best first
};

// Updates the object's state for the current frame. Returns true when the frame is worth learning from.
bool myrFuse(MYRObjectState& state, const myrFusionInput& input);
