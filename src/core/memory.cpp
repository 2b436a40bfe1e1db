// Aligned memory from the heap, or memory that the DSP shares where the remote library offers it.
#include "core/dispatch.h"
#include "core/heap.h"
#include "core/library.h"

using nmb::current;
using nmb::Size;

extern "C" {
void* (*nmbSharedMemAlloc_)(unsigned size, unsigned alignment);
int (*nmbSharedMemFree_)(void* block);

using SharedAlloc = decltype(nmbSharedMemAlloc_);
using SharedFree = decltype(nmbSharedMemFree_);
// The optional remote library, which runs functions on DSP and GPU, finds the following four variables by
// their exported names.
NIMBRO_API extern SharedAlloc* const ppnmbSharedMemAlloc;
NIMBRO_API extern SharedFree* const ppnmbSharedMemFree;
SharedAlloc* const ppnmbSharedMemAlloc = &nmbSharedMemAlloc_;
SharedFree* const ppnmbSharedMemFree = &nmbSharedMemFree_;
NIMBRO_API SharedAlloc nmbSharedMemAllocR_;
NIMBRO_API SharedFree nmbSharedMemFreeR_;
}

// The byte before an aligned block holds its distance from the start of the heap block. The distance must fit
// this byte, which limits the alignment.
constexpr unsigned largestAlignment = 128;

void* nmbMemAlign(unsigned size, unsigned alignment)
{
    const Size total = Size(size) + alignment + 1;
    if (!nmb::isPowerOfTwo(alignment) || alignment > largestAlignment || !total.fits())
        return nullptr;
    const auto raw = static_cast<uint8_t*>(malloc(total.value()));
    if (!raw)
        return nullptr;
    const auto end = reinterpret_cast<uintptr_t>(raw) + alignment + 1;
    uint8_t* block = raw + (alignment + 1 - end % alignment);
    block[-1] = static_cast<uint8_t>(block - raw);
    nmbHeapStatsMalloc(raw, static_cast<unsigned>(block - raw) + size);
    return block;
}

void nmbMemAlignFree(void* block)
{
    if (!block)
        return;
    uint8_t* raw = static_cast<uint8_t*>(block) - static_cast<uint8_t*>(block)[-1];
    nmb::freeHeap(raw);
}

void* nmbMemAlloc(unsigned size, unsigned alignment)
{
    if (nmbSharedMemAvail())
        if (void* shared = current(nmbSharedMemAlloc_)(size, alignment)) {
            nmbHeapStatsMalloc(shared, size);
            return shared;
        }
    return nmbMemAlign(size, alignment);
}

void nmbMemFree(void* block)
{
    if (!block)
        return;
    // nmbSharedMemFree_ returns 0 only for blocks that it has allocated.
    if (nmbSharedMemAvail() && current(nmbSharedMemFree_)(block) == 0)
        nmbHeapStatsFree(block);
    else
        nmbMemAlignFree(block);
}

int nmbSharedMemAvail()
{
    return current(nmbSharedMemAlloc_) && current(nmbSharedMemFree_);
}

void nmbInitSharedMem() {}

void nmbDeInitSharedMem()
{
    nmbSharedMemAlloc_ = nmbSharedMemAllocR_ = nullptr;
    nmbSharedMemFree_ = nmbSharedMemFreeR_ = nullptr;
}
