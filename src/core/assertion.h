// Arguments that an implementation itself rejects.
#pragma once

#include "core/log.h"

namespace nmb {

// The caller returns without output.
inline void logAssertion(const char* source, int line, const char* condition)
{
    logPrint(logError, libraryTag, "%s@%d: %s Assertion failed\n", source, line, condition);
}

} // namespace nmb

// Logs the condition's source text and returns the failure value when it isn't met. "source" and "line" are
// part of the message, which readers of the log know: they are fixed, and needn't be those of today's code.
#define NMB_ASSERT(source, line, failure, ...)                                                               \
    if (!(__VA_ARGS__)) {                                                                                    \
        nmb::logAssertion(source, line, #__VA_ARGS__);                                                       \
        return failure;                                                                                      \
    }
