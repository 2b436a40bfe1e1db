// Binary features of a window (comparisons of pixel pairs), and the linear classifier that the detector
// applies to them.
#pragma once

#include "engine/tracker/image.h"

#include <bitset>
#include <vector>

constexpr uint32_t myrFeaturesPerPlane = 64;
constexpr uint32_t myrMaxFeatures = myrFeaturesPerPlane * myrImage::maxPlanes;

// One bit for each feature that is left out.
using myrFeatureMask = std::bitset<myrMaxFeatures>;

// Weights and bias are in units of 1 / 4096. The DSP reads the record, so its layout is fixed.
struct myrLinearModel {
    static constexpr float unit = 1.f / 4096;

    uint32_t type = 2;
    uint32_t dimension = 0;
    uint32_t capacity = 200;
    int16_t weights[200] = {};
    int32_t bias = 0;
    float upperThreshold = 0.9f;
    float lowerThreshold = -0.5f;
};
static_assert(sizeof(myrLinearModel) == 424);

enum class myrClass { undecided = -1, other = 0, object = 1 };

struct myrClassification {
    myrClass result;
    float score;
};

// "sum" is that of the weights of all features that are 1.
myrClassification myrLinearModelClassify(const myrLinearModel& model, int32_t sum);
myrClassification myrLinearModelScore(const myrLinearModel& model, const int8_t* features);
// Keeps the `kept` largest weights by magnitude and returns the features that were removed.
myrFeatureMask myrLinearModelSelect(myrLinearModel& model, uint32_t kept);

// Windows side by side, "step" pixels apart. The first has its upper left pixel at (x, y).
struct myrWindowRow {
    uint32_t x, y, step, count;
};

// Extracts the features of a window. Each compares two pixels: 1 when the first is brighter, else 0.
class myrPixelPairFeatures {
public:
    explicit myrPixelPairFeatures(uint32_t planes = 0, const myrFeatureMask& leftOut = {});

    uint32_t count() const { return uint32_t(pairs_.size()); }
    // Call it before extract() whenever the window's size or the image's stride changes.
    void setSize(zunSize2D window, uint32_t stride);
    void extract(const myrImage& image, uint32_t x, uint32_t y, int8_t* features) const;
    // Sums up the weights of the features that are 1, for each window of a row.
    void weigh(const myrImage& image, const myrWindowRow& row, const int16_t* weights, int32_t* sums) const;

private:
    struct PairOffsets {
        uint32_t plane;
        uint32_t feature;
        uint32_t first, second; // bytes from the window's upper left pixel
    };

    template <uint32_t step>
    void weighEight(const myrImage& image, size_t window, const int16_t* weights, int32_t* sums) const;

    std::vector<PairOffsets> pairs_;
    zunSize2D size_;
    uint32_t imageStride_ = 0;
};
