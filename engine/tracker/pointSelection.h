// Finds what lies at a point that the client gives, over up to three frames.
#pragma once

#include "engine/tracker/colourRegion.h"
#include "engine/tracker/reduce.h"

#include <optional>

class myrPointSelection {
public:
    enum Mode : uint32_t { start = 1, finish = 2 };

    explicit myrPointSelection(const myrFrameFormat& format);

    // Looks at the point in one frame; it counts only where a selection starts. After the third frame, or
    // when asked to finish, returns the box in the client's frame, which is empty when nothing was found.
    std::optional<myrRect> step(const uint8_t* luma, const uint8_t* chroma, int32_t x, int32_t y,
                                uint32_t mode);

private:
    static constexpr uint32_t maxAttempts = 3;

    myrRect find();
    myrRect scaleToFrame(const myrRect& found) const;

    const myrFrameFormat format;
    const zunSize2D maxSize;
    std::vector<uint8_t> pixels;
    myrImage working;
    myrScratch scratch;
    myrRegionMap map;
    myrPoint point{};
    std::vector<myrRect> attempts; // the newest first
};
