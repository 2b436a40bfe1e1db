// What tests make the fake remote library answer, and what calls it has seen.
#pragma once

#include "nimbro/core.h"

struct FakeRemote {
    const char* version;
    unsigned hardware; // the accelerators that it reports
    int lastMode;
    int initialized; // calls with a valid NMB_FUNC_MANAGER
    int lent;        // scratch buffers that haven't been released
    int asked;       // calls that asked for the accelerators
    int columns;     // a digit for each call of a mode table: the variant asked for
};
