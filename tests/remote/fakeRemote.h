// What tests make the fake remote library answer, and what calls it has seen.
#pragma once

#include "nimbro/core.h"

struct FakeRemote {
    const char* version;
    unsigned hardware; // the accelerators that it reports
    int lastMode;
    int initialized; // how often it was passed a valid NMB_FUNC_MANAGER
    int lent;        // scratch buffers that haven't been released
    int asked;       // how often it was asked for the accelerators
    int columns;     // a digit for each call of modeTable(): the variant asked for
};
