// The engine's memory and clock.
#ifndef TARU_MEMORY_H
#define TARU_MEMORY_H

#include "nimbro/export.h"
#include "taru/types.h"

namespace TARU {

// Allocates `size` bytes. The alignment is 0 (for any) or a power of two. Returns null for a size of 0, or
// when there is no memory. Heap blocks are locked in RAM as far as the system allows it.
NIMBRO_API void* MemAlloc(uint32_t size, uint32_t alignment, _MemOption option);
// Frees a block from MemAlloc; null is allowed.
NIMBRO_API void MemFree(void* block);

// Stores the wall-clock time in microseconds since 1970. Returns 0.
NIMBRO_API int GetTime(uint64_t* microseconds);

// A hook for heap statistics: does nothing.
NIMBRO_API void taruHeapStatsInit();
// A hook for heap statistics: does nothing.
NIMBRO_API void taruHeapStatsMalloc(void* block, unsigned int size);
// A hook for heap statistics: does nothing.
NIMBRO_API void taruHeapStatsFree(void* block);
// A hook for heap statistics: does nothing.
NIMBRO_API void taruHeapStats();

} // namespace TARU

#endif
