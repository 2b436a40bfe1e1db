// Writes to the system log under the engine's tag.
#pragma once

#include "core/log.h"
#include "taru/types.h"

namespace TARU {

__attribute__((format(printf, 1, 2))) inline void logFailure(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    nmb::logPrintV(nmb::logError, nmb::engineTag, format, arguments);
    va_end(arguments);
}

// Logs why an operation refuses a request, and returns the status for it.
__attribute__((format(printf, 2, 3))) inline Status refuse(Status status, const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    nmb::logPrintV(nmb::logError, nmb::engineTag, format, arguments);
    va_end(arguments);
    return status;
}

__attribute__((format(printf, 1, 2))) inline void logInformation(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    nmb::logPrintV(nmb::logInformation, nmb::engineTag, format, arguments);
    va_end(arguments);
}

} // namespace TARU
