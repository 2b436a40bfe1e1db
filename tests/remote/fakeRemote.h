// Answers that tests give to the fake remote library, and calls that it has seen.
#pragma once

#include "nimbro/core.h"

struct FakeRemote {
    const char* version;
    unsigned hardware; // the accelerators that it reports
    int lastMode;
    int initialized; // calls with a valid NMB_FUNC_MANAGER
    int lent;        // scratch buffers that haven't been released
    int asked;       // calls that asked for the accelerators
    int columns;     // the variants that the mode tables were asked for, a digit for each
};
