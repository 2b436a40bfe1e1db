// The background model. Implementations of the remote library read these records too.
#pragma once

#include "nimbro/motion.h"

// A box of colours that a pixel has had.
struct nmbBGCodeWord {
    nmbBGCodeWord* next;
    uint32_t lastUpdate; // when it was made, matched or kept
    int32_t staleRun;    // the longest time without a match
    uint8_t minSeen[3], maxSeen[3];
    uint8_t learnLow[3], learnHigh[3];
};

struct nmbBGCodeBookModel {
    uint32_t width, height;
    uint32_t time; // in updates
    uint8_t learnBounds[3];
    uint8_t matchBelow[3], matchAbove[3];
    nmbBGCodeWord** cbMap; // a list for each pixel
    nmbMemStorage* storage;
    nmbBGCodeWord* freeList;
    const uint8_t* clipTable; // entry v + 255 is v within 0 to 255
};
