// Sets nmb::platform (core/platform.h) on the device, to the system's own functions.
#include "core/platform.h"

#define CL_TARGET_OPENCL_VERSION 120
#include <CL/cl.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <unistd.h>

extern "C" {
int __android_log_write(int priority, const char* tag, const char* text);
int __system_property_get(const char* name, char* value);
}

nmb::Platform nmb::platform = {
    __android_log_write,
    __system_property_get,
    sysconf,
    [](const char* path, int flags) { return open(path, flags); },
    read,
    close,
    [](int descriptor, unsigned long request, void* record) { return ioctl(descriptor, request, record); },
    mmap,
    munmap,
    dlopen,
    dlsym,
    [] { return const_cast<char*>(dlerror()); },
    dlclose,
    {CL_DEVICE_TYPE_GPU, NIMBRO_GPU_VENDOR}};
