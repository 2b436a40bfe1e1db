// Stable regions: an image is flooded grey level by grey level, once from the dark end and once from the
// bright one, while a stack of growing components remembers how large each one was before.
#pragma once

#include "features/functions.h"

#include <pthread.h>

namespace nmb::features {

// What the flood knows of a pixel. The low half of the flags has a bit for each direction in which a
// neighbour comes earlier, the high half one for each direction that is closed.
struct MserMaskRecord {
    static constexpr int directions = 4;

    uint8_t nGrey, nDirFlags;
};

struct MserMaskRecordNN8 {
    static constexpr int directions = 8;

    uint8_t nGrey;
    uint16_t nDirFlags;
};

// Records name each other by their numbers.
constexpr uint32_t none = UINT32_MAX;

struct MserPixelNode {
    uint32_t nIndex; // row * nStride + column
    uint32_t next;
};

struct MserHistory {
    int32_t nGreyLevel;
    uint32_t nSize, previous;
};

struct MserComponent {
    int32_t nGreyLevel;
    uint32_t nNodeId;
    uint32_t nSize = 0, nLastRegionSize = 0;
    uint32_t head = none, tail = none, history = none;
    float fVariation = 0;
    bool varIncreasing = true;
};

// The first nSize pixels from "head" on; the list may go on behind them.
struct MserRegion {
    uint32_t nSize, head;
};

struct MserDetails {
    uint32_t variation, nodeId, nodeCounter;
};

// All that belongs to one polarity. Both are flooded at the same time.
struct MserSide {
    void* mask;
    MserPixelNode* pixels;
    MserHistory* history;
    // For each grey level a stack of pixels that wait, as deep as pixels have it, above a 0. "tops" are the
    // places of their highest entries.
    uint32_t* boundary;
    uint32_t tops[256];
    MserComponent components[257];
    MserRegion* regions;
    MserDetails* details; // null when nobody asks for them
    uint32_t numRegions, nodeCounter;
};

} // namespace nmb::features

struct nmbMserHandle {
    uint32_t nWidth, nHeight, nStride, nNumPixels;
    uint32_t nDelta, nMinSize, nMaxSize;
    float nMaxVar, nMinDiv;
    bool isNN8;

    const uint8_t* src; // of the current call
    uint32_t srcStride;
    uint32_t nMaxContours;
    uint32_t regionsRoom;
    nmb::features::MserSide minus, plus; // bright regions and dark ones

    nmbMserHandle* next; // of all that live
};

namespace nmb::features {

constexpr char mserSource[] = "src/cpu/nimbroMserFxpC";

// Whether a handle is one of this library, and lives.
bool isOurs(const nmbMserHandle* handle);

// Floods the current image for one polarity. False when it has more regions than there is room for.
bool extractRegions(nmbMserHandle& handle, bool minus);

// Starts a thread as pthread_create does; tests replace it.
extern int (*startThread)(pthread_t* thread, void* (*run)(void*), void* argument);

} // namespace nmb::features
