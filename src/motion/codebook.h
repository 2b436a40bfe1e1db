// The records of the background model. Their layout is fixed, as functions of another library may use them,
// too.
#pragma once

#include "nimbro/motion.h"

// A range of colours that a pixel has had
struct nmbBGCodeWord {
    nmbBGCodeWord* next;
    // The model's time when this range was made, last matched, or last kept in a cleaning
    uint32_t lastUpdate;
    // The most updates in a row without a match, since the range was made or kept
    int32_t staleRun;
    uint8_t minSeen[3], maxSeen[3];
    uint8_t learnLow[3], learnHigh[3];
};

struct nmbBGCodeBookModel {
    uint32_t width, height;
    uint32_t time; // the number of updates so far
    uint8_t learnBounds[3];
    uint8_t matchBelow[3], matchAbove[3];
    nmbBGCodeWord** cbMap; // a list for each pixel
    nmbMemStorage* storage;
    nmbBGCodeWord* freeList;
    const uint8_t* clipTable; // entry v + 255 is v, clamped to 0 to 255
};
