// Logs conditions that don't hold inside an implementation, such as missing arguments or memory.
#pragma once

#include "core/log.h"

namespace nmb {

inline void logAssertion(const char* source, int line, const char* condition)
{
    logPrint(logError, libraryTag, "%s@%d: %s Assertion failed\n", source, line, condition);
}

} // namespace nmb

// If the condition is false, logs its text and returns the value "failure" from the function. Readers of the
// log know the messages, so "source" and "line" are fixed: they aren't the place of the code today.
#define NMB_ASSERT(source, line, failure, ...)                                                               \
    if (!(__VA_ARGS__)) {                                                                                    \
        nmb::logAssertion(source, line, #__VA_ARGS__);                                                       \
        return failure;                                                                                      \
    }
