// Sliding-window detector: searches the whole frame for the object, at half to twice its last size.
#pragma once

#include "engine/tracker/linearModel.h"

#include <optional>
#include <vector>

// A window that looks like the object. The DSP also fills such records, so their layout is fixed.
struct DetectionScaleResult {
    myrRect box; // in the frame
    float score;
    myrRect window; // the box in the scaled image
    uint8_t scale;  // index in ImagePyramidGaussian
    float sx, sy;   // the frame's width and height, divided by those of the scale's image
};
static_assert(sizeof(DetectionScaleResult) == 48);

constexpr uint32_t myrMaxDetections = 500;

// The window positions that the detector visits, on a grid with a step of two pixels. A scan takes every 16th
// position of the three largest scales and every 4th of the others, so 16 successive scans cover all.
class myrScanner {
public:
    struct Region {
        uint32_t scale; // index in ImagePyramidGaussian
        myrRect box;    // in that scaled image
    };

    // Starts the next scan. Returns the regions to search: one for each scale in which the window is as large
    // as an object between minSize and maxSize.
    const std::vector<Region>& select(const ImagePyramidGaussian& scales, myrRect searched, zunSize2D window,
                                      zunSize2D minSize, zunSize2D maxSize);
    const std::vector<Region>& selected() const { return regions_; }

    // Calls visit(row) for each row of windows of this scan until it returns false.
    template <class Visit>
    void scan(const Region& region, zunSize2D window, Visit&& visit) const;

private:
    static constexpr uint32_t cycle = 4;
    static constexpr uint32_t grid = 2; // pixels between neighbouring positions

    std::vector<Region> regions_;
    uint32_t phaseX_ = 0;
    uint32_t phaseY_ = 0;
};

template <class Visit>
void myrScanner::scan(const Region& region, zunSize2D window, Visit&& visit) const
{
    const uint32_t turns = region.scale < ImagePyramidGaussian::perOctave ? cycle : cycle / 2;
    const uint32_t step = grid * turns;
    const auto& [x0, y0, width, height] = region.box;
    uint32_t shift = phaseX_ % turns;
    for (uint32_t y = y0 + phaseY_ % turns * grid; y + window.height <= y0 + height; y += step) {
        const uint32_t x = x0 + shift * grid, right = x + window.width;
        if (right <= x0 + width && !visit(myrWindowRow{x, y, step, (x0 + width - right) / step + 1}))
            return;
        shift = (shift + 1) % turns;
    }
}

// Describes a window of a scale's image, with its box in the frame.
DetectionScaleResult myrDetection(const ImagePyramidGaussian& scales, uint32_t scale, const myrRect& window,
                                  float score);

class myrObjectDetector {
public:
    // The window has the object's proportions, with a shorter side of 16 pixels.
    myrObjectDetector(uint32_t planes, zunSize2D window, const myrLinearModel& model);

    void updateModel(const myrLinearModel& model);

    // One scan calls prepare, then scanScale for each scale (these can run in parallel), then collect.
    void prepare(const ImagePyramidGaussian& scales, zunSize2D frame, zunSize2D object);
    void scanScale(const ImagePyramidGaussian& scales, uint32_t scale);
    void collect(const ImagePyramidGaussian& scales, std::vector<DetectionScaleResult>& detections) const;

private:
    struct Candidate {
        uint32_t x, y;
        float score;
    };

    const uint32_t planes_;
    const zunSize2D window_;
    myrLinearModel model_;
    myrScanner scanner_;
    std::array<myrPixelPairFeatures, ImagePyramidGaussian::count> features_;
    std::array<std::vector<Candidate>, ImagePyramidGaussian::count> candidates_;
};
