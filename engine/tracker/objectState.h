// What is known of an object from frame to frame, in pixels of the working size.
#pragma once

#include "engine/tracker/geometry.h"

struct MYRResult {
    myrRect box;
    float confidence = 0;
    bool verified = false; // by how it looks
};

// The DSP reads and writes the record as it lies here.
struct MYRObjectState {
    uint32_t initialWidth = 0;
    uint32_t initialHeight = 0;
    float aspect = 0; // width / height
    float minAspect = 0;
    float maxAspect = 0;
    uint32_t frames = 0; // with the one of the registration
    uint32_t learned = 0;
    MYRResult previous;
    MYRResult fused;
    uint32_t smoothing = 0;
    MYRResult reported;
    uint32_t stuck = 0; // frames without any movement
    uint32_t verifiedWidth = 0;
    uint32_t verifiedHeight = 0;
    myrRect seenElsewhere;
    float seenElsewhereScore = 0;
    uint32_t detections = 0;
    uint32_t clusters = 0;
    bool confirmations[4] = {}; // of the place where the object was seen elsewhere, as a ring
    uint8_t confirmation = 0;
    uint32_t lost = 0;       // frames without a box
    uint32_t unverified = 0; // frames
    uint32_t verifiedRun = 0;
};
static_assert(sizeof(MYRResult) == 24 && sizeof(MYRObjectState) == 164);
