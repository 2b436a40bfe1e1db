#include "core/log.h"

#include "core/platform.h"

#include <cstdio>

namespace nmb {

int logPrintV(int priority, const char* tag, const char* format, va_list arguments)
{
    char text[1024];
    vsnprintf(text, sizeof text, format, arguments);
    return platform.logWrite(priority, tag, text);
}

int logPrint(int priority, const char* tag, const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    const int result = logPrintV(priority, tag, format, arguments);
    va_end(arguments);
    return result;
}

} // namespace nmb
