/*
 * Hands out heap or device memory with a chosen alignment, and frees either kind from the block's
 * address alone. MemAlloc asks for extra room, and placeBlock puts the aligned block into it with
 * a Header in front, which records the kind and what must be released. MemFree reads that header
 * back, so it needs exactly the address that MemAlloc returned.
 */
#include "taru/memory.h"

#include "core/size.h"
#include "engine/base/ionBuffer.h"
#include "engine/base/log.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <new>
#include <sys/mman.h>
#include <sys/time.h>

namespace TARU {
namespace {

constexpr uint32_t blockMagic = 0xFEEDABBA;

// Every block has this header directly in front of it. MemFree reads there whether it is heap or device
// memory.
struct alignas(std::max_align_t) Header {
    uint32_t magic;
    _MemOption option;
    void* base; // heap: the pointer for free(); device memory: its taru_rpc_ion_buffer
    uint32_t size;
};
// With 64-bit pointers the fields end at byte 20, and the alignment of 16 pads them to 32.
static_assert(sizeof(Header) == 4 * sizeof(void*));

void* placeBlock(void* start, uint32_t alignment, const Header& header)
{
    // Rounding down from here leaves at least sizeof(Header) bytes in front of the block. With a
    // 32-byte header, start 0x1000 and alignment 64, last is 0x105F, the block lies at 0x1040 and
    // its header at 0x1020.
    const uintptr_t last = reinterpret_cast<uintptr_t>(start) + sizeof(Header) - 1 + alignment;
    Header* block = reinterpret_cast<Header*>(last & ~uintptr_t(alignment - 1));
    block[-1] = header;
    return block;
}

// The room that placeBlock needs in the worst case: 100 bytes aligned to 16 take 100 + 31 + 16 =
// 147 with a 32-byte header. The sum is an nmb::Size so that callers can reject one that doesn't
// fit.
nmb::Size blockSize(uint32_t size, uint32_t alignment)
{
    return nmb::Size(size) + (sizeof(Header) - 1) + alignment;
}

void* allocateHeap(uint32_t size, uint32_t alignment)
{
    const nmb::Size length = blockSize(size, alignment);
    void* base = length.fits() ? malloc(length.value()) : nullptr;
    if (!base) {
        logFailure("TARU - Memory Allocation Failed (Size = %d)", size);
        return nullptr;
    }
    // Asks the system to keep the pages in RAM. The result is ignored, so a refused lock still
    // gives a usable block.
    mlock(base, length.value());
    return placeBlock(base, alignment, {blockMagic, TARU_MEM_HEAP, base, length.value()});
}

void* allocateDevice(uint32_t size, uint32_t alignment)
{
    alignment = std::max(alignment, 32u);
    const nmb::Size length = blockSize(size, alignment);
    std::unique_ptr<taru_rpc_ion_buffer> buffer(length.fits() ? new (std::nothrow) taru_rpc_ion_buffer{}
                                                              : nullptr);
    if (!buffer) {
        logFailure("TARU - Failed to Allocate Device Memory 1 !!!");
        return nullptr;
    }
    buffer->length = length.value();
    if (taru_rpc_ion_alloc(buffer.get())) {
        logFailure("TARU - Failed to Allocate Device Memory 2 !!!");
        return nullptr;
    }
    if (!buffer->mapped) {
        logFailure("TARU - Failed to Allocate Device Memory 3 !!!");
        taru_rpc_ion_free(buffer.get());
        return nullptr;
    }
    // Read before the call below, since its arguments may be evaluated in any order and buffer is
    // null after release(). From then on the header owns the buffer object, until MemFree takes it
    // back.
    void* start = buffer->mapped;
    return placeBlock(start, alignment, {blockMagic, TARU_MEM_DEVICE, buffer.release(), length.value()});
}

} // namespace

void* MemAlloc(uint32_t size, uint32_t alignment, _MemOption option)
{
    if (!size)
        return nullptr;
    // An alignment of 0 counts as 1. The mask in placeBlock works only for powers of two, hence
    // the check that follows.
    alignment = std::max(alignment, 1u);
    if (!nmb::isPowerOfTwo(alignment)) {
        logFailure("TARU- Only power-of-2 Alignments are allowed !!!");
        return nullptr;
    }
    switch (option) {
    case TARU_MEM_HEAP:
        return allocateHeap(size, alignment);
    case TARU_MEM_DEVICE:
        return allocateDevice(size, alignment);
    }
    return nullptr;
}

void MemFree(void* block)
{
    if (!block)
        return;
    Header header; // copied, because a pointer that isn't from MemAlloc may have any alignment
    memcpy(&header, static_cast<char*>(block) - sizeof header, sizeof header);
    if (header.magic != blockMagic) {
        logFailure("TARU - Invalid Memory Pointer %p. Either not allocated by TARU or Memory is corrupt 1",
                   block);
        return;
    }
    switch (header.option) {
    case TARU_MEM_HEAP:
        munlock(header.base, header.size);
        free(header.base);
        return;
    case TARU_MEM_DEVICE: {
        const std::unique_ptr<taru_rpc_ion_buffer> buffer(static_cast<taru_rpc_ion_buffer*>(header.base));
        taru_rpc_ion_free(buffer.get());
        return;
    }
    }
    // Reached when the magic number matches but the option is neither heap nor device; nothing is
    // freed then.
    logFailure("TARU - Invalid Memory Pointer %p. Either not allocated by TARU or Memory is corrupt 2",
               block);
}

// Gives the wall-clock time, which can jump when the system clock is set. For example, 2 s and 5
// us become 2000005.
int GetTime(uint64_t* microseconds)
{
    timeval now = {};
    const int result = gettimeofday(&now, nullptr);
    *microseconds = uint64_t(now.tv_sec) * 1000000 + now.tv_usec;
    return result;
}

void taruHeapStatsInit() {}
void taruHeapStatsMalloc(void*, unsigned int) {}
void taruHeapStatsFree(void*) {}
void taruHeapStats() {}

} // namespace TARU
