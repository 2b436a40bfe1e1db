// Scratch buffers. Until nmbMemInit they are heap blocks; then they come from a pool of 32 slots, each with a
// heap block that is used again. A remote library may take the place of both.
#include "core/scratch.h"

#include "core/heap.h"
#include "core/library.h"
#include "core/platform.h"

#include <atomic>
#include <dlfcn.h>
#include <pthread.h>

using namespace nmb;

namespace {

enum SlotState : uint32_t { slotFree, slotTaken, slotClosed };

struct nmbScratchSlot {
    void* block;
    uint32_t size;
    void* payload;     // the aligned part of the block that callers get
    uint32_t capacity; // bytes of the payload
    std::atomic<uint32_t> state;
};

// Lies directly before each buffer and says how to release it.
struct Header {
    uintptr_t kind;
    void* origin; // the slot of a pool buffer, the block of a heap buffer, or the remote library's own buffer
};
constexpr uintptr_t poolBuffer = 0xCDCDCDCD;
constexpr uintptr_t heapBuffer = 0xABABABAB;
constexpr uintptr_t lentBuffer = 0xEFEFEFEF;

// The remote library's scratch functions. The functions below call them, and aren't replaced by them: buffers
// that were taken earlier must still be released to our own heap or pool.
struct Lender {
    void* (*aligned)(unsigned size, unsigned alignment);
    void* (*unaligned)(unsigned size);
    void (*release)(void* buffer);
};
Lender remoteLender;
std::atomic<const Lender*> lender; // &remoteLender if buffers come from the remote library, else null

nmbScratchSlot slots[32];
std::atomic<bool> poolActive;
pthread_mutex_t poolMutex = PTHREAD_MUTEX_INITIALIZER; // held while the pool starts or stops

int (*remote_nmbMemInit)();
int (*remote_nmbMemDeInit)();

Header* headerOf(void* buffer)
{
    return static_cast<Header*>(buffer) - 1;
}

struct Block {
    void* start = nullptr;
    uint32_t size = 0;
    void* payload = nullptr;
};

// A heap block with room for the header and an aligned payload after it.
Block makeBlock(uint32_t size, uint32_t alignment)
{
    const Size total = Size(size) + alignment + (sizeof(Header) - 1);
    void* const start = allocateHeap(total);
    if (!start)
        return {};
    const uintptr_t afterHeader = reinterpret_cast<uintptr_t>(start) + sizeof(Header) + alignment - 1;
    return {start, total.value(), reinterpret_cast<void*>(afterHeader & ~uintptr_t(alignment - 1))};
}

bool isAligned(const void* pointer, uint32_t alignment)
{
    return reinterpret_cast<uintptr_t>(pointer) % alignment == 0;
}

void giveBack(nmbScratchSlot& slot)
{
    slot.state.store(slotFree, std::memory_order_release);
    slot.state.notify_one(); // the pool may be waiting to stop
}

void* takeFrom(nmbScratchSlot& slot, uint32_t size, uint32_t alignment)
{
    if (slot.capacity < size || !isAligned(slot.payload, alignment)) {
        const Block block = makeBlock(size, alignment);
        if (!block.payload) {
            giveBack(slot);
            return nullptr;
        }
        freeHeap(slot.block);
        slot.block = block.start;
        slot.size = block.size;
        slot.payload = block.payload;
        slot.capacity = size;
        *headerOf(block.payload) = {poolBuffer, &slot};
    }
    return slot.payload;
}

void* takeBuffer(uint32_t size, uint32_t alignment)
{
    size = size ? size : 1;
    alignment = isPowerOfTwo(alignment) ? alignment : 1;
    if (poolActive.load(std::memory_order_acquire)) {
        bool stopped = false;
        for (nmbScratchSlot& slot : slots) {
            uint32_t expected = slotFree;
            if (slot.state.compare_exchange_strong(expected, slotTaken, std::memory_order_acquire))
                return takeFrom(slot, size, alignment);
            stopped |= expected == slotClosed;
        }
        if (!stopped)
            return nullptr;
    }
    const Block block = makeBlock(size, alignment);
    if (block.payload)
        *headerOf(block.payload) = {heapBuffer, block.start};
    return block.payload;
}

// A buffer that the remote library lends begins this many bytes before the address that callers get: room for
// the header, which keeps the alignment.
unsigned roomBefore(unsigned alignment)
{
    return alignment > sizeof(Header) ? alignment : sizeof(Header);
}

void* markLent(void* lent, unsigned room)
{
    if (!lent)
        return nullptr;
    void* const buffer = static_cast<char*>(lent) + room;
    *headerOf(buffer) = {lentBuffer, lent};
    return buffer;
}

void* nmbGetScratchBufferAlignedC(unsigned size, unsigned alignment)
{
    const Lender* const from = lender.load(std::memory_order_acquire);
    if (!from)
        return takeBuffer(size, alignment);
    alignment = isPowerOfTwo(alignment) ? roomBefore(alignment) : sizeof(Header);
    const Size total = Size(size) + alignment;
    return total.fits() ? markLent(from->aligned(total.value(), alignment), alignment) : nullptr;
}

void* nmbGetScratchBufferUnalignedC(unsigned size)
{
    const Lender* const from = lender.load(std::memory_order_acquire);
    if (!from)
        return takeBuffer(size, 1);
    const Size total = Size(size) + sizeof(Header);
    return total.fits() ? markLent(from->unaligned(total.value()), sizeof(Header)) : nullptr;
}

void nmbReleaseScratchBufferC(void* buffer)
{
    if (!buffer)
        return;
    const Header header = *headerOf(buffer);
    if (header.kind == heapBuffer) {
        freeHeap(header.origin);
    } else if (header.kind == poolBuffer) {
        giveBack(*static_cast<nmbScratchSlot*>(header.origin));
    } else if (header.kind == lentBuffer) {
        remoteLender.release(header.origin);
    } else if (const Lender* const to = lender.load(std::memory_order_acquire)) {
        to->release(buffer); // no header: the caller got this buffer from the remote library itself
    }
}

void nmbScratchPoolInit()
{
    for (nmbScratchSlot& slot : slots)
        slot.state.store(slotFree, std::memory_order_release);
    poolActive.store(true, std::memory_order_release);
}

void nmbScratchPoolDeInit()
{
    poolActive.store(false, std::memory_order_release);
    for (nmbScratchSlot& slot : slots) {
        uint32_t state = slotFree;
        while (!slot.state.compare_exchange_strong(state, slotClosed, std::memory_order_acquire)) {
            slot.state.wait(state);
            state = slotFree;
        }
        freeHeap(slot.block);
        slot.block = slot.payload = nullptr;
        slot.size = slot.capacity = 0;
    }
}

} // namespace

void* (*nmbGetScratchBufferAligned_)(unsigned, unsigned) = nmbGetScratchBufferAlignedC;
void* (*nmbGetScratchBufferUnaligned_)(unsigned) = nmbGetScratchBufferUnalignedC;
void (*nmbReleaseScratchBuffer_)(void*) = nmbReleaseScratchBufferC;

// Opens the remote library and looks for its scratch functions. The library is never closed, because buffers
// may still have to be released to it.
void nmbMemLoadRemoteScratch()
{
    void* library = platform.dlopen(remoteLibraryName, RTLD_NOW | RTLD_LOCAL);
    if (!library)
        return;
    remote_nmbMemInit = findFunction<int()>(library, "nmbMemInit");
    remote_nmbMemDeInit = findFunction<int()>(library, "nmbMemDeInit");

    const Lender offered = {
        readVariable<decltype(Lender::aligned)>(library, "nmbGetScratchBufferAligned_"),
        readVariable<decltype(Lender::unaligned)>(library, "nmbGetScratchBufferUnaligned_"),
        readVariable<decltype(Lender::release)>(library, "nmbReleaseScratchBuffer_")};
    const bool complete = offered.aligned && offered.unaligned && offered.release;
    if (complete)
        remoteLender = offered;
    lender.store(complete ? &remoteLender : nullptr, std::memory_order_release);
}

int nmbMemInit()
{
    static pthread_once_t remoteLookUp = PTHREAD_ONCE_INIT;
    pthread_once(&remoteLookUp, nmbMemLoadRemoteScratch);
    if (remote_nmbMemInit)
        remote_nmbMemInit();
    pthread_mutex_lock(&poolMutex);
    if (!poolActive)
        nmbScratchPoolInit();
    pthread_mutex_unlock(&poolMutex);
    return 0;
}

int nmbMemDeInit()
{
    if (remote_nmbMemDeInit)
        remote_nmbMemDeInit();
    pthread_mutex_lock(&poolMutex);
    if (poolActive)
        nmbScratchPoolDeInit();
    pthread_mutex_unlock(&poolMutex);
    return 0;
}
