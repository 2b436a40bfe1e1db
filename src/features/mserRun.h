// A call of the region detector, from the caller's image to the caller's arrays.
#pragma once

#include "features/mser.h"

namespace nmb::features {

struct MserImage {
    const uint8_t* src;
    uint32_t width, height, stride;
};

// The caller's arrays for all regions, or for those of one polarity. Those with a default are optional.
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
// "size" is the number of values in path.
struct MserPaths {
    uint32_t* begins;
    uint32_t size;
    uint16_t* path;
};

// The types in the caller's arrays, and the neighbours that the handle must be made for.
enum class MserForm : uint8_t {
    wide,     // uint32_t points and int32_t polarities
    narrow,   // uint16_t points and int8_t polarities
    narrowNN8 // as "narrow", but with eight neighbours
};

// Finds the regions of an image and writes them to the caller's arrays. Returns 1 when every region was found
// and written, else 0.
uint32_t findRegions(MserForm form, bool onThreads, nmbMserHandle* handle, const MserImage& image,
                     uint32_t maxContours, const MserOutputs& outputs);
// As findRegions(), but a region within another shares its points.
uint32_t findPaths(bool onThreads, nmbMserHandle* handle, const MserImage& image, uint32_t maxContours,
                   const MserOutputs& outputs, const MserPaths& paths);
// As findRegions(), with arrays of its own for each polarity.
uint32_t findByPolarity(bool onThreads, nmbMserHandle* handle, const MserImage& image, uint32_t maxContours,
                        const MserOutputs& minus, const MserOutputs& plus);

} // namespace nmb::features
