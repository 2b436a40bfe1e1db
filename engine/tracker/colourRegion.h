// Regions of similar colour, and what an object covers of its box.
#pragma once

#include "engine/tracker/image.h"

#include <cstddef>
#include <vector>

struct myrPoint {
    int32_t x, y;
};

// Labels for the pixels of an image, from 1 on; 0 where no region is. Reused from call to call.
class myrRegionMap {
public:
    void reset(zunSize2D newSize);

    uint32_t& at(int32_t x, int32_t y) { return labels[std::size_t(y) * size.width + uint32_t(x)]; }
    // Gives the point and all that can be reached from it in steps left, down, right and up the next label.
    // joins(from, to) tells whether a step may be taken. Returns the number of pixels.
    template <class Joins>
    uint32_t flood(myrPoint start, Joins&& joins);
    uint32_t regions() const { return count; }

private:
    zunSize2D size;
    uint32_t count = 0;
    std::vector<uint32_t> labels;
    std::vector<myrPoint> queue;
};

enum class myrReference {
    neighbour, // colours may drift from pixel to pixel
    seed
};

// Labels what can be reached from the pixels around each seed as long as the squared difference over all
// planes stays below the threshold. Regions don't begin at the outermost two pixels.
void myrRegionGrow(const myrImage& image, const std::vector<myrPoint>& seeds, int32_t threshold,
                   myrReference reference, myrRegionMap& map);
// A part of the image.
myrImage myrWindow(const myrImage& image, const myrRect& part);

// Collects which pixels around an object's middle belong to it, frame after frame.
class myrColorRegionModel {
public:
    // For images of one size.
    explicit myrColorRegionModel(const myrImage& image);

    void update(const myrImage& image, const myrRect& box);

    // Packed rows of how surely each pixel of the last image is the object's, from 0 to 255.
    const std::vector<uint8_t>& mask() const { return objectMask; }

private:
    uint32_t findObject(const myrImage& window);
    void reinforce(zunSize2D window, uint32_t objectLabel);
    uint8_t* centred(zunSize2D window);

    const zunSize2D size;
    std::vector<uint8_t> probability; // of the pixels around the object's middle, which lies in the image's
    std::vector<uint8_t> objectMask;
    myrRegionMap background, object, border, areas;
    bool isFirst = true;
};
