// Region growing by colour, and a model of which pixels in an object's box belong to the object.
#pragma once

#include "engine/tracker/image.h"

#include <cstddef>
#include <vector>

struct myrPoint {
    int32_t x, y;
};

// A label for each pixel of an image: 0 outside all regions, else the region's number, from 1 on.
class myrRegionMap {
public:
    void reset(zunSize2D newSize);

    uint32_t& at(int32_t x, int32_t y) { return labels_[std::size_t(y) * size_.width + uint32_t(x)]; }
    // Flood fill: opens a region at the point and adds unlabelled neighbours (left, below, right, above) as
    // long as joins(from, to) is true for a pixel and its neighbour. Returns the region's number of pixels.
    template <class Joins>
    uint32_t flood(myrPoint start, Joins&& joins);
    uint32_t regions() const { return count_; }

private:
    zunSize2D size_;
    uint32_t count_ = 0;
    std::vector<uint32_t> labels_;
    std::vector<myrPoint> queue_;
};

// The pixel whose colour the next pixel of a growing region must resemble.
enum class myrReference {
    neighbour, // colours may change gradually across the region
    seed
};

// Grows regions from the 3 x 3 pixels around each seed. A pixel joins when the sum over all planes of its
// squared difference from the reference is below the threshold. No region starts in the outermost two rows
// and columns.
void myrRegionGrow(const myrImage& image, const std::vector<myrPoint>& seeds, int32_t threshold,
                   myrReference reference, myrRegionMap& map);
// The part of an image, as an image that shares its pixels.
myrImage myrWindow(const myrImage& image, const myrRect& part);

// Learns over several frames which pixels around an object's centre belong to the object.
class myrColorRegionModel {
public:
    // All images given to update() must have this one's size.
    explicit myrColorRegionModel(const myrImage& image);

    void update(const myrImage& image, const myrRect& box);

    // How probable it is for each pixel of the last image that the object covers it, from 0 to 255. Rows are
    // packed.
    const std::vector<uint8_t>& mask() const { return objectMask_; }

private:
    uint32_t findObject(const myrImage& window);
    void reinforce(zunSize2D window, uint32_t objectLabel);
    uint8_t* centred(zunSize2D window);

    const zunSize2D size_;
    std::vector<uint8_t>
        probability_; // like objectMask_, but with the object moved to the centre of the image
    std::vector<uint8_t> objectMask_;
    myrRegionMap background_, object_, border_, areas_;
    bool isFirst_ = true;
};
