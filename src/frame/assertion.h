// Arguments that an implementation itself rejects.
#pragma once

#include "frame/log.h"

namespace nmb {

// The caller returns without output.
inline void logAssertion(const char* source, int line, const char* condition)
{
    logPrint(logError, libraryTag, "%s@%d: %s Assertion failed\n", source, line, condition);
}

} // namespace nmb
