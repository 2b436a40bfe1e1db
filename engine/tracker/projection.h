// Refines the position of a small object in the full-size frame by matching the sums of its columns and rows.
#pragma once

#include "engine/tracker/geometry.h"

#include <vector>

class myrProjectionTracker {
public:
    // "box" is the object's place, completely inside the frame.
    myrProjectionTracker(zunSize2D frame, uint32_t stride, const uint8_t* luma, const myrRect& box);

    // Returns the box at its refined position. Once 40 sizes are known, its size is the median of the
    // last 40.
    myrRect update(const uint8_t* luma, const myrRect& box);

private:
    static constexpr uint32_t historySize = 40;

    // The sum of each column (or row) of the box, and its difference from the one before.
    struct Profile {
        std::vector<uint32_t> sums;
        std::vector<uint32_t> steps;
    };

    void setReference(const uint8_t* luma, const myrRect& box);
    bool search(const uint8_t* luma, zunSize2D size, myrRect& box);
    template <class SumAt>
    static uint32_t difference(const Profile& reference, SumAt&& sumAt);
    void remember(zunSize2D size);

    const zunSize2D frame_;
    const uint32_t stride_;
    Profile columns_, rows_;
    uint32_t misses_ = 0;
    uint32_t sizes_ = 0; // stored since the history was last reset
    uint32_t next_ = 1;  // entry of widths and heights to overwrite next
    uint32_t widths_[historySize], heights_[historySize];
    std::vector<uint32_t> integral_;
};
