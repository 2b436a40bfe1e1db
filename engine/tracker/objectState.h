// The state that an object carries from frame to frame. Boxes are in pixels of the working size.
#pragma once

#include "engine/tracker/geometry.h"

struct MYRResult {
    myrRect box;
    float confidence = 0;
    bool verified = false; // the box's content looks like the object
};

// The DSP reads and writes the record, so its layout is fixed.
struct MYRObjectState {
    uint32_t initialWidth = 0;
    uint32_t initialHeight = 0;
    float aspect = 0; // width / height
    float minAspect = 0;
    float maxAspect = 0;
    uint32_t frames = 0;  // since the registration, whose frame counts too
    uint32_t learned = 0; // frames that were worth learning from
    MYRResult previous;
    MYRResult fused;            // in the current frame, from optical flow and detections
    uint32_t smoothing = 0;     // always 0
    MYRResult reported;         // to the client
    uint32_t stuck = 0;         // successive frames with exactly the same box
    uint32_t verifiedWidth = 0; // of the last verified box
    uint32_t verifiedHeight = 0;
    myrRect seenElsewhere; // where detections saw the object last, away from its box
    float seenElsewhereScore = 0;
    uint32_t detections = 0;
    uint32_t clusters = 0;
    // For each of the last four frames, whether the object was seen elsewhere, near the same place. A ring,
    // whose newest entry is confirmations[confirmation].
    bool confirmations[4] = {};
    uint8_t confirmation = 0;
    uint32_t lost = 0;        // successive frames without a box
    uint32_t unverified = 0;  // successive frames whose box wasn't verified
    uint32_t verifiedRun = 0; // successive frames whose box was verified
};
static_assert(sizeof(MYRResult) == 24 && sizeof(MYRObjectState) == 164);
