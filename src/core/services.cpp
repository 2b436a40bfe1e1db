// Version, time, log, and the platform library: an optional one of the device, in which programs look up
// functions by name.
#include "core/library.h"
#include "core/log.h"
#include "core/platform.h"
#include "nimbro/core.h"

#include <cstdio>
#include <dlfcn.h>
#include <sys/time.h>

namespace {

constexpr char version[] = "1.5.0";
constexpr char platformPath[] = "/data/local/libnmbopt.so";
constexpr char platformTag[] = "nimbro_PLATFORM";
void* nmbPlatformOptHandle;

} // namespace

void nmbGetVersion(char* dest, unsigned size)
{
    if (!dest)
        return;
    // The size needed includes the terminating zero, 6 bytes for "1.5.0". A smaller buffer gets no
    // shortened text: it is zeroed throughout, and so reads as an empty string.
    if (size >= sizeof version)
        memcpy(dest, version, sizeof version);
    else
        memset(dest, 0, size);
}

int64_t nmbGetTime()
{
    timeval now;
    gettimeofday(&now, nullptr);
    // Widened before the multiplication, which would overflow where tv_sec has 32 bits.
    return int64_t(now.tv_sec) * 1000000 + now.tv_usec;
}

int nmbLogAssert(const char* path, int line, int priority, const char* format, ...)
{
    const char* slash = strrchr(path, '/');
    char tag[128], message[512] = "";
    snprintf(tag, sizeof tag, "%s", slash ? slash + 1 : path);
    // A line of 42 gives "  42| ", 6 characters, and a line of 0 gives no prefix. The message is
    // then formatted right behind it, in the room that is left.
    const int prefix = line ? snprintf(message, sizeof message, "%4d| ", line) : 0;

    va_list arguments;
    va_start(arguments, format);
    // Leaves out the prefix, and counts the full text even if the buffer cuts it off.
    const int length = vsnprintf(message + prefix, sizeof message - prefix, format, arguments);
    va_end(arguments);
    nmb::logPrint(priority, tag, "%s", message);
    return length;
}

int nmbPlatformOptLoad()
{
    nmb::logPrint(nmb::logDebug, "nmb", "Loading from: %s\n", platformPath);
    // An open library is kept, so repeated loads succeed without another dlopen and a single close
    // undoes them all.
    if (!nmbPlatformOptHandle)
        nmbPlatformOptHandle = nmb::platform.dlopen(platformPath, RTLD_LAZY);
    if (!nmbPlatformOptHandle) {
        nmb::logPrint(nmb::logError, platformTag, "dlopen for %s failed!\n Error:%s\n", platformPath,
                      nmb::lookUpError());
        return -1;
    }
    nmb::logPrint(nmb::logDebug, platformTag, "dlopen for %s is successfull.\n", platformPath);
    return 0;
}

int nmbPlatformOptClose()
{
    if (nmbPlatformOptHandle)
        nmb::platform.dlclose(nmbPlatformOptHandle);
    // With a null handle a second close does nothing, lookups give null, and the next load opens
    // the library afresh.
    nmbPlatformOptHandle = nullptr;
    return 0;
}

void* nmbPlatformOptGetFunc(const char* name)
{
    void* function = nmbPlatformOptHandle ? nmb::platform.dlsym(nmbPlatformOptHandle, name) : nullptr;
    if (!function)
        nmb::logPrint(nmb::logError, platformTag, "dlsym for %s failed! \n Error:%s\n", name,
                      nmb::lookUpError());
    return function;
}
