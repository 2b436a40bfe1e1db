// Superpixels: connected regions of similar colour and size, found by simple linear iterative clustering
// (SLIC). Each cluster competes for the pixels around its centre by their distance in colour and position.
#pragma once

#include "engine/segmentation/slicGpu.h"
#include "nimbro/export.h"
#include "taru/types.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

namespace TARU {

// In colour and position.
struct SlicCentre {
    float l, a, b, x, y;
};

// The pixels of one superpixel. The sums of colours are exact, so that their order doesn't matter.
struct SlicSums {
    double l, a, b;
    int64_t x, y;
    int32_t count;
    int32_t lastX, lastY; // the last pixel in row order

    void add(const SlicSums& other);
    SlicCentre mean() const; // 0 without pixels
};

struct SlicState {
    int32_t width = 0, height = 0;
    uint32_t stride = 0;                     // of the picture, in bytes
    std::unique_ptr<float[]> l, a, b;        // the picture in CIE Lab, in packed rows
    int32_t step = 0, columns = 0, rows = 0; // the grid on which the clusters start
    std::vector<SlicCentre> centres;
    SlicGpu* gpu = nullptr;     // takes part in the work when there is one;
    bool noCpuFallback = false; // otherwise without it the work fails

    size_t size() const { return size_t(width) * height; }
};

// In how many strips the work on an image runs.
uint32_t slicNodeCount();

// Throws without memory, as all of these do. The area is a superpixel's, in pixels.
void slicSetGrid(int32_t width, int32_t height, uint32_t stride, int32_t area, SlicState& state);

// Pixels have four bytes: blue, green, red, and one that doesn't matter.
void slicConvertToLab(const uint8_t* image, float* l, float* a, float* b, const SlicState& state);
NIMBRO_API void __taruX01(const uint8_t* image, float* l, float* a, float* b, const SlicState* state);

void slicInitSeeds(SlicState& state);

// Gives every pixel the number of its cluster, or -1 where none has been near.
void slicIterate(SlicState& state, int32_t compactness, int32_t* labels);

// Splits superpixels into connected ones, joins the tiny ones to a neighbour, and numbers them in row order.
// Returns their number.
int32_t slicEnforceConnectivity(const SlicState& state, int32_t* labels);

// All of it, for a state that has the picture in Lab. Returns the number of superpixels.
int32_t slicRun(SlicState& state, int32_t compactness, std::unique_ptr<int32_t[]>& labels);

// Adds part of a row to the sums of its labels; negative labels count nowhere.
void slicAccumulateStats(const SlicState& state, const int32_t* labels, int32_t y, SlicSums* sums);

} // namespace TARU
