// Cuts objects out of one picture. The constructor prepares what depends only on the picture: the
// superpixels, their mean colours, and the cost of separating neighbours. In a run, superpixels under strokes
// become seeds of the object or of the background. A minimum cut through the graph of superpixels assigns the
// others to one of the two.
#pragma once

#include "engine/segmentation/slic.h"

namespace TARU {

// The values in strokes and masks.
enum SegStroke : uint8_t { segBackground = 1, segForeground = 2 };

// Strokes or a mask: one byte for each pixel.
struct SegPlane {
    uint8_t* data;
    size_t stride;

    uint8_t* row(int32_t y) const { return data + size_t(y) * stride; }
};

class SegContext {
public:
    // Call slicConvertToLab on the picture before. Throws std::bad_alloc.
    SegContext(SlicState picture, int32_t compactness);

    // Strokes and mask have the picture's size. When the function throws std::bad_alloc, the mask is
    // unchanged.
    void run(SegPlane stroke, SegPlane mask) const;

private:
    enum State : uint8_t { undecided, backgroundSeed, foregroundSeed, background, foreground };

    // Two superpixels that touch.
    struct Pair {
        int32_t first, second;
        float weight; // the cost of separating them
    };

    void findPairs();
    void weighPairs();
    std::vector<State> findSeeds(SegPlane stroke) const;
    void graphCut(std::vector<State>& states) const;
    void labelFill(std::vector<State>& states) const;
    // Gives each pixel in a row the value of its superpixel.
    void paint(const std::vector<uint8_t>& values, int32_t y, uint8_t* row) const;
    void mergeMask(const std::vector<State>& states, SegPlane stroke, SegPlane mask) const;

    SlicState slic_;
    std::unique_ptr<int32_t[]> labels_; // the superpixel of each pixel
    std::vector<SlicSums> superpixels_;
    std::vector<SlicCentre> means_;
    std::vector<Pair> pairs_;
};

} // namespace TARU
