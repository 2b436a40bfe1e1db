// Finds the object at a point that the client gives. Looks at up to three frames and takes the box of median
// area.
#pragma once

#include "engine/tracker/colourRegion.h"
#include "engine/tracker/reduce.h"

#include <optional>

class myrPointSelection {
public:
    enum Mode : uint32_t { start = 1, finish = 2 };

    explicit myrPointSelection(const myrFrameFormat& format);

    // Looks for the object in one frame. x and y are used only with `start`. Returns nothing as long as more
    // frames are needed. After the third frame, or with `finish`, returns the box in the client's frame,
    // which is empty when no object was found.
    std::optional<myrRect> step(const uint8_t* luma, const uint8_t* chroma, int32_t x, int32_t y,
                                uint32_t mode);

private:
    static constexpr uint32_t maxAttempts = 3;

    myrRect find();
    myrRect scaleToFrame(const myrRect& found) const;

    const myrFrameFormat format_;
    const zunSize2D maxSize_;
    std::vector<uint8_t> pixels_;
    myrImage working_;
    myrScratch scratch_;
    myrRegionMap map_;
    myrPoint point_{};
    // The boxes found in the last frames, the newest first. Before the first `start` there is an empty one,
    // which counts as an attempt.
    std::vector<myrRect> attempts_{1};
};
