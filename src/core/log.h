// Writes to the system log.
#pragma once

#include <cstdarg>

namespace nmb {

enum LogPriority { logDebug = 3, logInformation = 4, logError = 6 };

constexpr const char libraryTag[] = "nimbro_lib_log";
constexpr const char engineTag[] = "TARU";

int logPrint(int priority, const char* tag, const char* format, ...) __attribute__((format(printf, 3, 4)));
int logPrintV(int priority, const char* tag, const char* format, va_list arguments);

} // namespace nmb
