// The hooks for statistics of the heap. A program may define its own. In a file with callers, the compiler
// would see that these do nothing, and drop the calls.
#include "nimbro/core.h"

void nmbHeapStatsInit() {}
void nmbHeapStatsMalloc(void*, unsigned) {}
void nmbHeapStatsFree(void*) {}
void nmbHeapStats() {}
