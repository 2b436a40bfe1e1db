// A remote library for tests, which offers some functions and lacks others.
#include "fakeRemote.h"

#include <cstdlib>
#include <cstring>

extern "C" {

NIMBRO_API FakeRemote fakeRemote = {"1.9.3", NIMBRO_HW_DSP | NIMBRO_HW_GPU, 0, 0, 0, 0, 0};

// Fills all bytes: a version of 8 characters has no terminating zero.
NIMBRO_API void nmbGetVersion(char* dest, unsigned size)
{
    strncpy(dest, fakeRemote.version, size);
}

// Our own function of that name has no argument, hence another name in the code.
NIMBRO_API unsigned availableComponent(int mode) asm("nmbAvailableHWComponent");
unsigned availableComponent(int)
{
    ++fakeRemote.asked;
    return fakeRemote.hardware;
}

NIMBRO_API int nmbInitRemoteLib(int mode)
{
    fakeRemote.lastMode = mode;
    return 0;
}

NIMBRO_API int nmbInitializeMasterFuncManager(NMB_FUNC_MANAGER* manager)
{
    fakeRemote.initialized += manager->ids == 470 && manager->internalIds == 12 && manager->impls == 4;
    return 1;
}

// The library lacks the functions uKTable and uGTable, but a test redirects look-ups of these names to this
// one.
NIMBRO_API int modeTable(NMB_FUNC_MANAGER*, int column)
{
    fakeRemote.columns = 10 * fakeRemote.columns + column;
    return 0;
}

// Variables by which the library offers implementations. A null pointer offers none.
NIMBRO_API nmbFunction nmbBGCodeBookClearStaleu8R_ = [] {};
NIMBRO_API nmbFunction nmbAbsDiffs32R_ = nullptr;
NIMBRO_API nmbFunction nmbAbsDiffVu8R_ = [] {}; // has a vector variant
NIMBRO_API nmbFunction probeKXTimeR_ = reinterpret_cast<nmbFunction>(
    +[](uint32_t first, uint32_t second) -> uint64_t { return uint64_t(first) << 32 | second; });

// The library has a single block of shared memory.
static char sharedBlock[1000];
NIMBRO_API void* (*nmbSharedMemAllocR_)(unsigned, unsigned) = [](unsigned size, unsigned) -> void* {
    return size <= sizeof sharedBlock ? sharedBlock : nullptr;
};
NIMBRO_API int (*nmbSharedMemFreeR_)(void*) = [](void* block) { return block == sharedBlock ? 0 : -1; };

// The functions for scratch buffers. The first one is missing until a test sets it: the library must not be
// used for scratch buffers before.
NIMBRO_API void* (*nmbGetScratchBufferAligned_)(unsigned, unsigned) = nullptr;
NIMBRO_API void* (*nmbGetScratchBufferUnaligned_)(unsigned) = [](unsigned size) {
    ++fakeRemote.lent;
    return malloc(size);
};
NIMBRO_API void (*nmbReleaseScratchBuffer_)(void*) = [](void* buffer) {
    --fakeRemote.lent;
    free(buffer);
};
}
