// Looks for the object everywhere in a frame, at all sizes between half and twice its last one.
#pragma once

#include "engine/tracker/linearModel.h"

#include <optional>
#include <vector>

// A window that looks like the object. The DSP fills such records too.
struct DetectionScaleResult {
    myrRect box; // in the frame
    float score;
    myrRect window; // in the scale's image
    uint8_t scale;
    float sx, sy;
};
static_assert(sizeof(DetectionScaleResult) == 48);

constexpr uint32_t myrMaxDetections = 500;

// The positions at which windows are looked at. Each scan takes some of them; after 16 all had their turn.
class myrScanner {
public:
    struct Region {
        uint32_t scale;
        myrRect box; // in the scale's image
    };

    // The regions to scan for one frame, one for each scale that fits the sizes of the object.
    const std::vector<Region>& select(const ImagePyramidGaussian& scales, myrRect searched, zunSize2D window,
                                      zunSize2D minSize, zunSize2D maxSize);
    const std::vector<Region>& selected() const { return regions; }

    // Calls visit(x, y) for each window whose turn it is, until it returns false.
    template <class Visit>
    void scan(const Region& region, zunSize2D window, Visit&& visit) const;

private:
    static constexpr uint32_t cycle = 4;

    std::vector<Region> regions;
    uint32_t phaseX = 0;
    uint32_t phaseY = 0;
};

template <class Visit>
void myrScanner::scan(const Region& region, zunSize2D window, Visit&& visit) const
{
    constexpr uint32_t step = 2;
    const uint32_t turns = region.scale < ImagePyramidGaussian::perOctave ? cycle : cycle / 2;
    const auto& [x0, y0, width, height] = region.box;
    uint32_t shift = phaseX % turns;
    for (uint32_t y = y0 + phaseY % turns * step; y + window.height <= y0 + height; y += step * turns) {
        for (uint32_t x = x0 + shift * step; x + window.width <= x0 + width; x += step * turns)
            if (!visit(x, y))
                return;
        shift = (shift + 1) % turns;
    }
}

// A window of the scale's image, with the box that it has in the frame.
DetectionScaleResult myrDetection(const ImagePyramidGaussian& scales, uint32_t scale, const myrRect& window,
                                  float score);

class myrObjectDetector {
public:
    // The window is the object's size in the models, whose smaller side is 16.
    myrObjectDetector(uint32_t planes, zunSize2D window, const myrLinearModel& model);

    void updateModel(const myrLinearModel& model);

    // One scan consists of these, in this order; the scales can be scanned at the same time.
    void prepare(const ImagePyramidGaussian& scales, zunSize2D frame, zunSize2D object);
    void scanScale(const ImagePyramidGaussian& scales, uint32_t scale);
    void collect(const ImagePyramidGaussian& scales, std::vector<DetectionScaleResult>& detections) const;

private:
    struct Candidate {
        uint32_t x, y;
        float score;
    };

    const uint32_t planes;
    const zunSize2D window;
    myrLinearModel model;
    myrScanner scanner;
    std::array<myrPixelPairFeatures, ImagePyramidGaussian::count> features;
    std::array<std::vector<Candidate>, ImagePyramidGaussian::count> candidates;
};
