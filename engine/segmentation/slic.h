// Superpixels: connected regions of similar colour and size, found by simple linear iterative clustering
// (SLIC). Each cluster competes for the pixels around its centre by their distance in colour and position.
#pragma once

#include "engine/segmentation/slicGpu.h"
#include "lanes/prefetch.h"
#include "nimbro/export.h"
#include "taru/types.h"

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <vector>

namespace TARU {

// The centre of a cluster: its mean colour in CIE Lab, and its mean position in pixels.
struct SlicCentre {
    float l, a, b, x, y;
};

// Sums over the pixels of a cluster or superpixel. Colours are multiples of 2^-15, whose sums are exact in
// double precision: the order of the additions doesn't matter.
struct SlicSums {
    double l, a, b;
    int64_t x, y;
    int32_t count;
    int32_t lastX, lastY; // the last pixel in row order

    void add(const SlicSums& other)
    {
        l += other.l;
        a += other.a;
        b += other.b;
        x += other.x;
        y += other.y;
        count += other.count;
        lastX = other.lastX;
        lastY = other.lastY;
    }
    SlicSums operator-() const { return {-l, -a, -b, -x, -y, -count, lastX, lastY}; }
    SlicCentre mean() const; // all 0 without pixels
};

struct SlicState {
    int32_t width = 0, height = 0;
    uint32_t stride = 0;              // from one row of the picture to the next, in bytes
    std::unique_ptr<float[]> l, a, b; // the picture in CIE Lab, in packed rows
    // The clusters start on a grid of columns x rows cells, each of step x step pixels.
    int32_t step = 0, columns = 0, rows = 0;
    std::vector<SlicCentre> centres;
    SlicGpu* gpu = nullptr;     // computes a part of the distances; null for none
    bool noCpuFallback = false; // makes slicIterate throw when the GPU can't allocate its part
    // Becomes true when the superpixels are no longer needed: slicConvertToLab and slicRun then return early.
    // Null for never.
    const std::atomic<bool>* cancelled = nullptr;

    size_t size() const { return size_t(width) * height; }
    bool isCancelled() const { return cancelled && *cancelled; }
};

// The number of strips into which the work on an image is divided.
uint32_t slicNodeCount();

// The following functions throw std::bad_alloc.

// Lays out the grid for superpixels of about "area" pixels, and allocates the Lab planes.
void slicSetGrid(int32_t width, int32_t height, uint32_t stride, int32_t area, SlicState& state);

// Converts a picture to CIE Lab, into planes with packed rows. A pixel has four bytes: blue, green, red and
// one that is ignored.
void slicConvertToLab(const uint8_t* image, float* l, float* a, float* b, const SlicState& state);
NIMBRO_API void __taruX01(const uint8_t* image, float* l, float* a, float* b, const SlicState* state);

// Places a cluster in every cell of the grid.
void slicInitSeeds(SlicState& state);

// Improves the clusters and labels each pixel with the number of its cluster, or with -1 when no centre has
// ever been within SlicState::step columns and rows of it.
void slicIterate(SlicState& state, int32_t compactness, int32_t* labels);

// Turns clusters into superpixels: splits them into connected segments, joins tiny segments to a neighbour,
// and numbers the results in row order. Returns how many there are.
int32_t slicEnforceConnectivity(const SlicState& state, int32_t* labels);

// Finds the superpixels of a picture whose Lab planes are set, and allocates the labels. Returns how many
// there are, or 0 when it was cancelled.
int32_t slicRun(SlicState& state, int32_t compactness, std::unique_ptr<int32_t[]>& labels);

// Calls use(label, sums) for each run of pixels with the same label in row y, from pixel "first" to before
// "end". "labels" has the labels of that row; those of -1 are skipped.
template <class Label, class Use>
void slicSumRuns(const SlicState& state, const Label* labels, int32_t y, int32_t first, int32_t end,
                 Use&& use)
{
    const size_t row = size_t(y) * state.width;
    const float *const l = &state.l[row], *const a = &state.a[row], *const b = &state.b[row];
    for (int32_t x = first, next; x < end; x = next) {
        const Label label = labels[x];
        next = x + 1;
        if (label == Label(-1))
            continue;
        float sumL = 0, sumA = 0, sumB = 0;
        for (const float* const plane : {l, a, b})
            nmb::prefetchLine<96>(plane + x);
        for (next = x; next < end && labels[next] == label; ++next) {
            sumL += l[next];
            sumA += a[next];
            sumB += b[next];
        }
        const int64_t count = next - x;
        use(label,
            SlicSums{sumL, sumA, sumB, (x + next - 1) * count / 2, y * count, int32_t(count), next - 1, y});
    }
}

} // namespace TARU
