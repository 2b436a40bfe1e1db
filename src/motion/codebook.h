// The records of the background model. Their layout is fixed, as functions of another library may use them,
// too.
#pragma once

#include "nimbro/motion.h"

// A range of colours that a pixel has had
struct nmbBGCodeWord {
    nmbBGCodeWord* next;
    // The number of the update (nmbBGCodeBookModel::time) in which this range was made or last matched. A
    // range that nmbBGCodeBookClearStaleu8 keeps gets the latest one.
    uint32_t lastUpdate;
    // The most updates in a row without a match, since the range was made or nmbBGCodeBookClearStaleu8 kept
    // it
    int32_t staleRun;
    uint8_t minSeen[3], maxSeen[3];
    uint8_t learnLow[3], learnHigh[3];
};

struct nmbBGCodeBookModel {
    uint32_t width, height;
    uint32_t time; // the number of updates so far
    uint8_t learnBounds[3];
    uint8_t matchBelow[3], matchAbove[3];
    nmbBGCodeWord** cbMap; // for each pixel the first range of its list
    nmbMemStorage* storage;
    nmbBGCodeWord* freeList;
    const uint8_t* clipTable; // entry v + 255 is v, clamped to 0 to 255
};
