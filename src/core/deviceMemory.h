// One block of the kernel's device memory: allocated, shareable with the DSP and GPU, and mapped here.
#pragma once

#include <cstdint>

namespace nmb {

struct DeviceMemory {
    int device = -1; // each block keeps the device open
    uint32_t handle = 0;
    int shared = -1; // the descriptor that other processors import
    void* mapped = nullptr;
    uint32_t length = 0; // of the mapping: whole pages
};

// What the library's own blocks and the engine's ask of the kernel differently.
struct DeviceMemoryKind {
    uint32_t heapMask;
    uint32_t shareRequest;
};

enum class DeviceStep { done, size, open, allocate, share, map };

struct DeviceResult {
    DeviceStep failed = DeviceStep::done;
    int result = 0;    // of the call that failed
    int error = 0;     // its errno
    bool taken = true; // false when the kernel refused to take back what was allocated
};

// On failure nothing stays open, allocated or mapped, and the block is empty.
DeviceResult allocateDeviceMemory(DeviceMemory& block, uint32_t size, const DeviceMemoryKind& kind);

// Returns false when the kernel refused to take the buffer back; everything else is released all the same.
bool releaseDeviceMemory(DeviceMemory& block);

// The length that a block of this size is given: whole pages, 0 when that leaves 32 bits.
uint32_t deviceMemoryLength(uint32_t size);

} // namespace nmb
