// The engine's lines in the system log.
#pragma once

#include "core/log.h"

namespace TARU {

__attribute__((format(printf, 1, 2))) inline void logFailure(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    nmb::logPrintV(nmb::logError, nmb::engineTag, format, arguments);
    va_end(arguments);
}

__attribute__((format(printf, 1, 2))) inline void logInformation(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    nmb::logPrintV(nmb::logInformation, nmb::engineTag, format, arguments);
    va_end(arguments);
}

} // namespace TARU
