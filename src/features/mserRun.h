// A call of the region detector, from the caller's image to the caller's arrays.
#pragma once

#include "features/mser.h"

namespace nmb::features {

struct MserImage {
    const uint8_t* src;
    uint32_t width, height, stride;
};

// The caller's arrays for all regions, or for those of one polarity. Those with a null default may be null.
struct MserOutputs {
    uint32_t* numContours;
    uint32_t* numPointsInContour;
    uint32_t pointsArraySize;
    void* points; // uint16_t or uint32_t
    uint16_t* rectangles = nullptr;
    uint32_t* variation = nullptr;
    void* polarity = nullptr; // int8_t or int32_t
    uint32_t *nodeId = nullptr, *nodeCounter = nullptr;
};

// The caller's arrays for regions that share their points: the points of region i begin at path[begins[i]].
// "size" is the number of values for which path has room, two for each point.
struct MserPaths {
    uint32_t* begins;
    uint32_t size;
    uint16_t* path;
};

// The types of coordinates and polarities in the caller's arrays, and the number of neighbours with which a
// pixel is connected. The handle must have been made for the same number.
enum class MserForm : uint8_t {
    wide,     // uint32_t coordinates, int32_t polarities, four neighbours
    narrow,   // uint16_t coordinates, int8_t polarities, four neighbours
    narrowNN8 // uint16_t coordinates, int8_t polarities, eight neighbours
};

// Finds the regions of an image and writes them to the caller's arrays. Returns 1 when every region was found
// and written, else 0.
uint32_t findRegions(MserForm form, bool onThreads, nmbMserHandle* handle, const MserImage& image,
                     uint32_t maxContours, const MserOutputs& outputs);
// Finds regions like findRegions(), but lets a region within another share its points.
uint32_t findPaths(bool onThreads, nmbMserHandle* handle, const MserImage& image, uint32_t maxContours,
                   const MserOutputs& outputs, const MserPaths& paths);
// Finds regions like findRegions(), but writes bright ones ("minus") and dark ones ("plus") to arrays of
// their own.
uint32_t findByPolarity(bool onThreads, nmbMserHandle* handle, const MserImage& image, uint32_t maxContours,
                        const MserOutputs& minus, const MserOutputs& plus);

} // namespace nmb::features
