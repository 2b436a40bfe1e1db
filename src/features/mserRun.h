// A call of the region detector, from the caller's image to what it asked for.
#pragma once

#include "features/mser.h"

namespace nmb::features {

struct MserImage {
    const uint8_t* src;
    uint32_t width, height, stride;
};

// Where the regions of a call, or of one polarity, go. Rectangles and details may be null.
struct MserOutputs {
    uint32_t* numContours;
    uint32_t* numPointsInContour;
    uint32_t pointsArraySize;
    void* points; // of 16 bits, or of 32 where the polarities have 32 too
    uint16_t* rectangles = nullptr;
    uint32_t* variation = nullptr;
    void* polarity = nullptr;
    uint32_t *nodeId = nullptr, *nodeCounter = nullptr;
};

struct MserPaths {
    uint32_t* begins;
    uint32_t size;
    uint16_t* path;
};

enum class MserForm : uint8_t { first, second, secondNN8 };

// These return 1 when all regions were found and written, else 0.
uint32_t findRegions(MserForm form, bool onThreads, nmbMserHandle* handle, const MserImage& image,
                     uint32_t maxContours, const MserOutputs& outputs);
uint32_t findPaths(bool onThreads, nmbMserHandle* handle, const MserImage& image, uint32_t maxContours,
                   const MserOutputs& outputs, const MserPaths& paths);
uint32_t findBySide(bool onThreads, nmbMserHandle* handle, const MserImage& image, uint32_t maxContours,
                    const MserOutputs& minus, const MserOutputs& plus);

} // namespace nmb::features
