// Nearest-neighbour classifier: compares a window with stored patches of the object (positives) and of its
// surroundings (negatives).
#pragma once

#include "engine/tracker/detector.h"

// 16 x 16 pixels minus their mean, in units of 1 / 128.
struct myrPatch {
    static constexpr uint32_t side = 16;
    static constexpr uint32_t size = side * side;

    int16_t values[size];
};

// The DSP reads the record, so its layout is fixed.
struct myrPatchModel {
    static constexpr uint32_t maxPositives = 200, maxNegatives = 400;

    struct Entry {
        uint8_t positive;
        uint8_t reserved1[15];
        myrPatch patch;
        float energy;
        uint32_t reserved2;
    };

    float positiveThreshold = 0.5f;
    float negativeThreshold = 0.5f;
    Entry positives[maxPositives];
    Entry negatives[maxNegatives];
    uint32_t positiveCount = 0;
    uint32_t negativeCount = 0;
};
static_assert(sizeof(myrPatchModel::Entry) == 536 && sizeof(myrPatchModel) == 321616);

// Scales a window of the image down to a patch. The window is first widened to at least 16 x 16 pixels, and
// shifted inside the image where it would leave it. An image that is too small for that gives a patch of
// zeros.
myrPatch myrVerifierExtract(const myrImage& image, const myrRect& window);

// Adds a patch to the positives or negatives, or drops it when these are full. Returns false only for a
// dropped negative patch; for a dropped positive one it is true.
bool myrPatchModelAdd(myrPatchModel& model, const myrPatch& patch, bool positive);
// Returns how much the patch looks like the object, from 0 (like the surroundings) to 1 (like the object).
float myrPatchModelConfidence(const myrPatchModel& model, const myrPatch& patch);
// The score is the confidence minus model.positiveThreshold; a patch with a score above 0 counts as the
// object. Without positives or without negatives, the score is 0 and the result undecided.
myrClassification myrPatchModelClassify(const myrPatchModel& model, const myrPatch& patch);

myrClassification myrVerifierCheckBox(const myrPatchModel& model, const ImagePyramidGaussian& scales,
                                      const myrRect& box, zunSize2D modelWindow);
// Classifies the first myrMaxVerified detections. Keeps those that look like the object, with the score from
// myrPatchModelClassify.
void myrVerifierCheckCandidates(const myrPatchModel& model, const ImagePyramidGaussian& scales,
                                std::vector<DetectionScaleResult>& detections);
constexpr uint32_t myrMaxVerified = 120;
