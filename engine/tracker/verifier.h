// Remembers how the object and its surroundings have looked, and compares windows with that.
#pragma once

#include "engine/tracker/detector.h"

// 16 x 16 pixels around their mean, in units of 1 / 128.
struct myrPatch {
    static constexpr uint32_t side = 16;
    static constexpr uint32_t size = side * side;

    int16_t values[size];
};

// The DSP reads the record as it lies here.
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

// Shifted into the image where it would leave it. At least 16 x 16 pixels are read, and an image without so
// many gives a patch without contrast.
myrPatch myrVerifierExtract(const myrImage& image, const myrRect& window);

// A full model keeps what it has, which is a failure only for negative patches.
bool myrPatchModelAdd(myrPatchModel& model, const myrPatch& patch, bool positive);
// From 0 for what looks like the surroundings to 1 for the object.
float myrPatchModelConfidence(const myrPatchModel& model, const myrPatch& patch);
// The score is the confidence beyond the positive threshold, or 0 as long as the model knows only one side.
myrClassification myrPatchModelClassify(const myrPatchModel& model, const myrPatch& patch);

myrClassification myrVerifierCheckBox(const myrPatchModel& model, const ImagePyramidGaussian& scales,
                                      const myrRect& box, zunSize2D modelWindow);
// Keeps the detections that are the object, of the first 120, and gives them their new scores.
void myrVerifierCheckCandidates(const myrPatchModel& model, const ImagePyramidGaussian& scales,
                                std::vector<DetectionScaleResult>& detections);
constexpr uint32_t myrMaxVerified = 120;
