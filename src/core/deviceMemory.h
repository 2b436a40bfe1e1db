// Memory that the operating system's kernel allocates for the CPU, DSP and GPU together.
#pragma once

#include <cstdint>

namespace nmb {

struct DeviceMemory {
    int device = -1;     // descriptor of the allocator, open as long as the block lives
    uint32_t handle = 0; // the allocator's name for the block
    int shared = -1;     // descriptor by which the DSP and GPU reach the block
    void* mapped = nullptr;
    uint32_t length = 0; // mapped bytes: whole pages
};

// The requests of the function library and of the engine differ in these.
struct DeviceMemoryKind {
    uint32_t heapMask;
    uint32_t shareRequest;
};

enum class DeviceStep { done, size, open, allocate, share, map };

struct DeviceResult {
    DeviceStep failed = DeviceStep::done;
    int result = 0;    // of the call that failed
    int error = 0;     // its errno
    bool taken = true; // false if the kernel refused to free what had been allocated
};

// On failure everything is released again, and the block is empty.
DeviceResult allocateDeviceMemory(DeviceMemory& block, uint32_t size, const DeviceMemoryKind& kind);

// Returns false if the kernel refused to free the memory; the rest is released all the same.
bool releaseDeviceMemory(DeviceMemory& block);

// The size rounded up to whole pages; 0 if that exceeds 32 bits.
uint32_t deviceMemoryLength(uint32_t size);

} // namespace nmb
