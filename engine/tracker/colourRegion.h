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

    uint32_t& at(int32_t x, int32_t y) { return labels[std::size_t(y) * size.width + uint32_t(x)]; }
    // Flood fill: opens a region at the point and adds unlabelled neighbours (left, below, right, above) as
    // long as joins(from, to) is true for a pixel and its neighbour. Returns the region's number of pixels.
    template <class Joins>
    uint32_t flood(myrPoint start, Joins&& joins);
    uint32_t regions() const { return count; }

private:
    zunSize2D size;
    uint32_t count = 0;
    std::vector<uint32_t> labels;
    std::vector<myrPoint> queue;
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
    const std::vector<uint8_t>& mask() const { return objectMask; }

private:
    uint32_t findObject(const myrImage& window);
    void reinforce(zunSize2D window, uint32_t objectLabel);
    uint8_t* centred(zunSize2D window);

    const zunSize2D size;
    std::vector<uint8_t> probability; // like objectMask, but with the object moved to the centre of the image
    std::vector<uint8_t> objectMask;
    myrRegionMap background, object, border, areas;
    bool isFirst = true;
};
