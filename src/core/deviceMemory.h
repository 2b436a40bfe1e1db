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

// The ioctl requests of the allocator, /dev/ion, each with the record that it takes.
enum DeviceRequest : uint32_t {
    allocateRequest = 0xC0144900, // AllocateRecord
    mapRequest = 0xC0084902,      // ShareRecord
    shareRequest = 0xC0084904,    // ShareRecord
    freeRequest = 0xC0044901,     // takes only the handle
};
struct AllocateRecord {
    uint32_t length, alignment, heapMask, flags;
    uint32_t handle; // set by the allocator
};
struct ShareRecord {
    uint32_t handle;
    int32_t descriptor; // set by the allocator
};

// The function library and the engine take memory from different heaps, and get its descriptor by different
// requests.
struct DeviceMemoryKind {
    uint32_t heapMask;
    DeviceRequest descriptorRequest;
};
constexpr DeviceMemoryKind libraryMemory = {0x2000000, shareRequest}, engineMemory = {0x400000, mapRequest};

enum class DeviceStep { done, size, open, allocate, share, map };

struct DeviceResult {
    DeviceStep failed = DeviceStep::done;
    int result = 0;    // what the failed system call returned
    int error = 0;     // errno after that call
    bool freed = true; // false if the system refused to free the memory again after a later step had failed
};

// On failure everything is released again, and the block is empty.
DeviceResult allocateDeviceMemory(DeviceMemory& block, uint32_t size, const DeviceMemoryKind& kind);

// Returns false if the system refused to free the memory; its mapping and the descriptors are closed all the
// same.
bool releaseDeviceMemory(DeviceMemory& block);

// The size rounded up to whole pages; 0 if that exceeds 32 bits.
uint32_t deviceMemoryLength(uint32_t size);

} // namespace nmb
