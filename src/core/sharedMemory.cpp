// Device memory that the CPU and the DSP share. A registry holds what is needed to release each block.
#include "core/deviceMemory.h"
#include "core/log.h"
#include "nimbro/core.h"

#include <pthread.h>

namespace {

struct nmbSharedMemEntry {
    void* key; // the address that the caller has; null in a free entry
    nmb::DeviceMemory memory;
};

nmbSharedMemEntry registry[128];
pthread_mutex_t registryMutex = PTHREAD_MUTEX_INITIALIZER;
bool mutexIsInitialised = true;

nmbSharedMemEntry* findEntry(const void* key)
{
    for (nmbSharedMemEntry& entry : registry)
        if (entry.key == key)
            return &entry;
    return nullptr;
}

// Looks for the registry's entry with this key, and swaps its content with "entry". With a null key, which
// free entries have, that adds a block; with a block's address it removes the block. Returns false if no
// entry has the key.
bool exchangeEntry(const void* key, nmbSharedMemEntry& entry)
{
    if (pthread_mutex_lock(&registryMutex))
        return false;
    nmbSharedMemEntry* found = findEntry(key);
    if (found) {
        const nmbSharedMemEntry old = *found;
        *found = entry;
        entry = old;
    }
    pthread_mutex_unlock(&registryMutex);
    return found;
}

void logFailure(const nmb::DeviceResult& result, uint32_t size)
{
    using nmb::DeviceStep;
    const auto log = [](const char* format, auto... arguments) {
        nmb::logPrint(nmb::logError, nmb::libraryTag, format, arguments...);
    };
    switch (result.failed) {
    case DeviceStep::open:
        return log("%s", "mem_alloc_ion : Open ion device failed\n");
    case DeviceStep::allocate:
        return log("mem_alloc_ion : ION alloc length %d %d\n", nmb::deviceMemoryLength(size), result.error);
    case DeviceStep::share:
        return log("mem_alloc_ion : ION map call failed %d\n", result.result);
    case DeviceStep::map:
        return log("mem_alloc_ion : mmap call failed %d\n", result.error);
    default:
        return;
    }
}

} // namespace

void* nmbSharedMemAllocK(unsigned size, unsigned alignment)
{
    if (!size || alignment > 4096)
        return nullptr;
    nmbSharedMemEntry entry = {};
    const nmb::DeviceResult result = nmb::allocateDeviceMemory(entry.memory, size, nmb::libraryMemory);
    if (result.failed != nmb::DeviceStep::done) {
        logFailure(result, size);
        return nullptr;
    }
    void* const block = entry.key = entry.memory.mapped;
    if (!exchangeEntry(nullptr, entry)) {
        nmb::releaseDeviceMemory(entry.memory);
        return nullptr;
    }
    return block;
}

int nmbSharedMemFreeK(void* block)
{
    nmbSharedMemEntry entry = {};
    if (!block || !exchangeEntry(block, entry))
        return -1;
    nmb::releaseDeviceMemory(entry.memory);
    return 0;
}

int nmbInitSharedMem_Kora()
{
    if (mutexIsInitialised)
        return 0;
    if (pthread_mutex_init(&registryMutex, nullptr))
        return -1;
    mutexIsInitialised = true;
    return 0;
}

int nmbDeInitSharedMem_Kora()
{
    mutexIsInitialised = false;
    return pthread_mutex_destroy(&registryMutex);
}
