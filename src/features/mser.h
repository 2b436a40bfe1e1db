// Maximally stable extremal regions, found in linear time (Nister and Stewenius, 2008): the image is flooded
// like a landscape, grey level by grey level, once with dark places as valleys (plus) and once with bright
// ones (minus). A component is a connected pool of flooded pixels. A stack holds the components that are
// still growing, and each has a history of its sizes at earlier levels. Regions are components that hardly
// grew over some levels.
#pragma once

#include "features/functions.h"

#include <pthread.h>

namespace nmb::features {

// A pixel in the flood's mask. The low half of nDirFlags has a bit for each direction in which the neighbour
// is flooded earlier, because it is darker (for plus; brighter for minus). The high half has a bit for each
// direction in which the neighbour is outside the flooded area; all are set once the pixel itself is visited.
struct MserMaskRecord {
    static constexpr int directions = 4;

    uint8_t nGrey, nDirFlags;
};

struct MserMaskRecordNN8 {
    static constexpr int directions = 8;

    uint8_t nGrey;
    uint16_t nDirFlags;
};

// Links between the following records are indices in their arrays; "none" ends a list.
constexpr uint32_t none = UINT32_MAX;

// A flooded pixel in the list of its component.
struct MserPixelNode {
    uint32_t nIndex; // row * nStride + column
    uint32_t next;
};

// A component's size when it left a grey level.
struct MserHistory {
    int32_t nGreyLevel;
    uint32_t nSize, previous;
};

struct MserComponent {
    int32_t nGreyLevel;
    uint32_t nNodeId;
    uint32_t nSize = 0;
    uint32_t nLastRegionSize = 0;      // the size of the last region found in this component
    uint32_t head = none, tail = none; // the ends of the list of its pixels
    uint32_t history = none;           // the latest entry of its MserHistory
    float fVariation = 0;              // its variation when it last left a grey level
    bool varIncreasing = true;         // whether fVariation rose then, or grey levels were skipped
};

// A region's pixels are the first nSize nodes from "head" on. The list may go on, as components keep growing.
struct MserRegion {
    uint32_t nSize, head;
};

struct MserDetails {
    uint32_t variation, nodeId, nodeCounter;
};

// The flood of one polarity (dark or bright regions). The floods of both polarities may run at the same time.
struct MserFlood {
    void* mask; // rows of nStride MserMaskRecords, or of MserMaskRecordNN8s if pixels have eight neighbours
    MserPixelNode* pixels;
    MserHistory* history;
    // Stacks of pixels that wait to be flooded, one for each grey level, with room for all pixels of that
    // level. Each begins with a 0, which marks its bottom. tops[grey] is the index of its uppermost entry.
    uint32_t* boundary;
    uint32_t tops[256];
    MserComponent components[257]; // the stack of growing components, above one that never grows
    MserRegion* regions;
    MserDetails* details; // null when the caller doesn't ask for them
    uint32_t numRegions, nodeCounter;
};

} // namespace nmb::features

struct nmbMserHandle {
    uint32_t nWidth, nHeight, nStride, nNumPixels;
    uint32_t nDelta, nMinSize, nMaxSize;
    float nMaxVar, nMinDiv;
    bool isNN8;

    // Each search for regions sets the following members.
    const uint8_t* src;
    uint32_t srcStride;
    uint32_t nMaxContours;

    uint32_t regionsCapacity;             // entries in minus.regions, and as many in plus.regions
    nmb::features::MserFlood minus, plus; // the floods for bright and for dark regions

    nmbMserHandle* next; // in the list of all existing handles
};

namespace nmb::features {

constexpr char mserSource[] = "src/cpu/nimbroMserFxpC";

// Whether a handle was made by this library and isn't released yet.
bool isOurs(const nmbMserHandle* handle);

// Finds the regions of one polarity in the current image. False when there are more than nMaxContours.
bool extractRegions(nmbMserHandle& handle, bool minus);

// pthread_create, which tests replace.
extern int (*startThread)(pthread_t* thread, void* (*run)(void*), void* argument);

} // namespace nmb::features
