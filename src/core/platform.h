// nmb::platform holds the functions of the operating system that desktops lack or that tests replace.
//
// On the device they are the system's own; on desktops platform/host.cpp supplies what is missing. Their
// arguments, results and errno are those of the POSIX function or system call that each is named after.
#pragma once

#include <cstddef>
#include <cstdint>
#include <sys/types.h>

namespace nmb {

struct Platform {
    int (*logWrite)(int priority, const char* tag, const char* text);
    // Writes the value of a system property, such as "ro.board.platform": at most propertySize bytes with its
    // zero. Returns the length.
    int (*propertyGet)(const char* name, char* value);
    long (*sysconf)(int name);

    int (*open)(const char* path, int flags);
    ssize_t (*read)(int descriptor, void* buffer, size_t size);
    int (*close)(int descriptor);
    int (*ioctl)(int descriptor, unsigned long request, void* record);
    void* (*mmap)(void* address, size_t length, int protection, int flags, int descriptor, off_t offset);
    int (*munmap)(void* address, size_t length);

    void* (*dlopen)(const char* path, int flags);
    void* (*dlsym)(void* handle, const char* name);
    char* (*dlerror)();
    int (*dlclose)(void* handle);

    // Which OpenCL devices the engine may use to segment images.
    struct Gpu {
        uint64_t deviceType;
        uint32_t vendor; // 0 for any
    } gpu;
};

// Only tests change it, to put their own functions in place.
extern Platform platform;

constexpr size_t propertySize = 92;

} // namespace nmb
