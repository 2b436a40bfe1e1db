// The engine's memory and clock.
#ifndef TARU_MEMORY_H
#define TARU_MEMORY_H

#include "nimbro/export.h"
#include "taru/types.h"

namespace TARU {

// The alignment is 0 or a power of two. Returns null for a size of 0 and when there is no memory.
NIMBRO_API void* MemAlloc(uint32_t size, uint32_t alignment, _MemOption option);
// Takes blocks of MemAlloc, and null.
NIMBRO_API void MemFree(void* block);

// Microseconds of the wall clock. Returns 0.
NIMBRO_API int GetTime(uint64_t* microseconds);

// Hooks for heap statistics; they do nothing.
NIMBRO_API void taruHeapStatsInit();
NIMBRO_API void taruHeapStatsMalloc(void* block, unsigned int size);
NIMBRO_API void taruHeapStatsFree(void* block);
NIMBRO_API void taruHeapStats();

} // namespace TARU

#endif
