// What the tests tell the fake remote library to answer, and what it saw.
#pragma once

#include "nimbro/core.h"

struct FakeRemote {
    const char* version;
    unsigned hardware;
    int lastMode;
    int initialized; // calls that handed over the manager
    int lent;        // scratch buffers that are out
    int asked;       // for the hardware
    int columns;     // that the mode tables were told, a digit for each
};
