// Sets nmb::platform (core/platform.h) on desktops. These lack the device's log, properties and memory
// allocator: simple functions take their place.
#include "core/deviceMemory.h"
#include "core/platform.h"

#define CL_TARGET_OPENCL_VERSION 120
#include <CL/cl.h>
#include <cerrno>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <dlfcn.h>
#include <fcntl.h>
#include <sys/auxv.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <unistd.h>

namespace {

// Writes to standard error, with the priority as a letter: "E/tag: text".
int logWrite(int priority, const char* tag, const char* text)
{
    const size_t length = strlen(text);
    const char* end = length && text[length - 1] == '\n' ? "" : "\n";
    constexpr char letters[] = "??VDIWEF";
    return fprintf(stderr, "%c/%s: %s%s", letters[priority & 7], tag, text, end);
}

// Reads a property from the environment: runtime.nimbro.log is the variable runtime_nimbro_log.
int propertyGet(const char* name, char* value)
{
    char variable[nmb::propertySize];
    snprintf(variable, sizeof variable, "%s", name);
    for (char* c = variable; *c; ++c)
        if (*c == '.')
            *c = '_';
    const char* found = getenv(variable);
    snprintf(value, nmb::propertySize, "%s", found ? found : "");
    return static_cast<int>(strlen(value));
}

bool hasNeon()
{
#if defined(__arm__)
    // Under qemu-arm only the auxiliary vector describes the emulated processor, not /proc/cpuinfo.
    constexpr unsigned long hwcapNeon = 1ul << 12;
    return getauxval(AT_HWCAP) & hwcapNeon;
#else
    return true; // lanes/neon.h has the NEON intrinsics for desktops
#endif
}

// Opens a text that stands in for /proc/cpuinfo. It names NIMBRO_MAKER_IMPLEMENTER as the processor's maker,
// because only on that maker's devices do the ordinary operation modes use vector code.
int openProcessorText()
{
    int ends[2];
    if (pipe2(ends, O_CLOEXEC))
        return -1;
    dprintf(ends[1], "Features\t: vfp%s\nCPU implementer\t: 0x%x\nCPU architecture: 7\n",
            hasNeon() ? " neon" : "", NIMBRO_MAKER_IMPLEMENTER);
    close(ends[1]);
    return ends[0];
}

int hostOpen(const char* path, int flags)
{
    if (!strcmp(path, "/proc/cpuinfo"))
        return openProcessorText();
    if (!strcmp(path, "/dev/ion"))
        return memfd_create("ion", MFD_CLOEXEC);
    return open(path, flags);
}

// Stands in for the ioctl requests of /dev/ion, the device's memory allocator. A block is an anonymous file,
// whose descriptor serves as the handle.
int hostIoctl(int, unsigned long request, void* record)
{
    switch (request) {
    case nmb::allocateRequest: {
        auto& wanted = *static_cast<nmb::AllocateRecord*>(record);
        const int buffer = memfd_create("ion-buffer", MFD_CLOEXEC);
        if (buffer < 0)
            return -1;
        if (ftruncate(buffer, wanted.length)) {
            close(buffer);
            return -1;
        }
        wanted.handle = buffer;
        return 0;
    }
    case nmb::mapRequest:
    case nmb::shareRequest: {
        auto& block = *static_cast<nmb::ShareRecord*>(record);
        block.descriptor = fcntl(static_cast<int>(block.handle), F_DUPFD_CLOEXEC, 0);
        return block.descriptor < 0 ? -1 : 0;
    }
    case nmb::freeRequest:
        return close(*static_cast<int*>(record));
    default:
        errno = ENOTTY;
        return -1;
    }
}

} // namespace

nmb::Platform nmb::platform = {
    logWrite, propertyGet, sysconf, hostOpen, read,    close,   hostIoctl,
    mmap,     munmap,      dlopen,  dlsym,    dlerror, dlclose, {CL_DEVICE_TYPE_ALL, 0}};
