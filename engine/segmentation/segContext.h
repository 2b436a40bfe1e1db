// Cuts objects out of one picture. What depends only on the picture is prepared once: superpixels, their
// colours, and how strongly neighbours hold together. Strokes then say which of them are surely the object's
// and which surely aren't; a minimum cut through the graph of superpixels decides the others.
#pragma once

#include "engine/segmentation/slic.h"

namespace TARU {

enum SegStroke : uint8_t { segBackground = 1, segForeground = 2 }; // in masks too

// A picture with a byte per pixel.
struct SegPlane {
    uint8_t* data;
    size_t stride;

    uint8_t* row(int32_t y) const { return data + size_t(y) * stride; }
};

class SegContext {
public:
    // Takes the picture in Lab. Throws without memory.
    SegContext(SlicState picture, int32_t compactness);

    // Both have the picture's size. Throws without memory, and then leaves the mask as it was.
    void run(SegPlane stroke, SegPlane mask) const;

private:
    enum State : uint8_t { undecided, backgroundSeed, foregroundSeed, background, foreground };

    struct Pair {
        int32_t first, second;
        float weight;
    };

    void findPairs();
    void weighPairs();
    std::vector<State> findSeeds(SegPlane stroke) const;
    void graphCut(std::vector<State>& states) const;
    void labelFill(std::vector<State>& states) const;
    void mergeMask(const std::vector<State>& states, SegPlane stroke, SegPlane mask) const;

    SlicState slic;
    std::unique_ptr<int32_t[]> labels; // the superpixel of each pixel
    std::vector<SlicSums> superpixels;
    std::vector<SlicCentre> means;
    std::vector<Pair> pairs; // neighbours
};

} // namespace TARU
