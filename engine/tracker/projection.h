// Finds the exact place of a small object in the client's frame by the sums of its columns and rows.
#pragma once

#include "engine/tracker/geometry.h"

#include <vector>

class myrProjectionTracker {
public:
    // The box is the object's, which lies in the frame.
    myrProjectionTracker(zunSize2D frame, uint32_t stride, const uint8_t* luma, const myrRect& box);

    // Returns the box moved to where the object is; its size becomes the usual one of the last frames.
    myrRect update(const uint8_t* luma, const myrRect& box);

private:
    static constexpr uint32_t historySize = 40;

    // Sums of pixels and their differences from one to the next.
    struct Profile {
        std::vector<uint32_t> sums;
        std::vector<uint32_t> steps;
    };

    void setReference(const uint8_t* luma, const myrRect& box);
    bool search(const uint8_t* luma, zunSize2D size, myrRect& box);
    template <class SumAt>
    static uint32_t difference(const Profile& reference, SumAt&& sumAt);
    void remember(zunSize2D size);

    const zunSize2D frame;
    const uint32_t stride;
    Profile columns, rows;
    uint32_t misses = 0;
    uint32_t sizes = 0; // remembered since the reference was last taken afresh
    uint32_t next = 1;
    uint32_t widths[historySize], heights[historySize];
    std::vector<uint32_t> integral;
};
