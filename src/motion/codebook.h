// The records of the background model. Another library may bring its own functions, which read them too.
#pragma once

#include "nimbro/motion.h"

// A range of colours that a pixel has had
struct nmbBGCodeWord {
    nmbBGCodeWord* next;
    uint32_t lastUpdate; // the update that last made it, matched it, or kept it in a cleaning
    int32_t staleRun;    // the most updates in a row without a match, since it was made or kept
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
