/* The core of the function interface: operation mode, memory, log, and the dispatch tables that the optional
 * remote library fills. */
#ifndef NIMBRO_CORE_H
#define NIMBRO_CORE_H

#include "nimbro/export.h"

#include <stdint.h>

NIMBRO_BEGIN

/* Results of the functions that return a status. */
typedef int32_t nmbResult;
enum {
    NIMBRO_RESULT_OK = 0,
    NIMBRO_RESULT_FAIL = 1,
    NIMBRO_RESULT_BAD_ARGUMENT = 3,
    NIMBRO_RESULT_NO_MEMORY = 5,
    NIMBRO_RESULT_UNSUPPORTED = 6,
    NIMBRO_RESULT_DECLINED = 0x8000 /* from an implementation only: the next one is asked */
};

/* A pyramid is the caller's array of levels. Level 0 is an image, each further one half as wide and high as
 * the one before, rounded down. Without a stride rows are packed. */
typedef struct nmbPyramidLevel {
    void* data;
    uint32_t width;
    uint32_t height;
} nmbPyramidLevel;

typedef struct nmbPyramidLevel_v2 {
    void* data;
    uint32_t width;
    uint32_t height;
    uint32_t stride;
} nmbPyramidLevel_v2;

/* Which implementations the library uses. Values with bit 31 set override the choice, by their other bits: 1
 * or 4 vector on any maker's device, 2 portable, 8 or 0x400 DSP for calls of any size and alignment, 0x20
 * GPU. */
typedef int32_t nmbOperationMode;
enum { nmbModeLowPower = 0, nmbModePerformance = 1, nmbModeCpuOffload = 2, nmbModeCpuOnly = 3 };

/* Chooses the implementation of every function. Without it all run their portable implementation. Returns 0,
 * -1 for an unknown override, 999 on a processor with neither VFP nor NEON. Safe beside running calls. */
NIMBRO_API int nmbSetOperationMode(nmbOperationMode mode);

/* What nmbAvailableHardware reports. */
enum {
    NIMBRO_HW_CPU = 0x2,
    NIMBRO_HW_NEON = 0x4,
    NIMBRO_HW_DSP = 0x8,
    NIMBRO_HW_GPU = 0x20,
    NIMBRO_HW_VFP = 0x80,
    NIMBRO_HW_ARMV7 = 0x100,
    NIMBRO_HW_SUPPORTED_PLATFORM = 0x800,
    NIMBRO_HW_REMOTE_LIB = 0x1000
};
NIMBRO_API unsigned nmbAvailableHardware(nmbOperationMode mode);
NIMBRO_API unsigned nmbAvailableHWComponent(void);

/* Writes the version text, six bytes with its terminating zero; a smaller buffer is filled with zeros. */
NIMBRO_API void nmbGetVersion(char* dest, unsigned size);
/* Microseconds of the wall clock. */
NIMBRO_API int64_t nmbGetTime(void);
/* One log line under the last component of path; returns the length that the formatted text has. */
NIMBRO_API int nmbLogAssert(const char* path, int line, int priority, const char* format, ...)
    __attribute__((format(printf, 4, 5)));

/* Aligned memory. The alignment is a power of two up to 128. nmbMemAlloc gives memory that the DSP shares
 * where the remote library offers it. Each pair releases only its own blocks; null is ignored. */
NIMBRO_API void* nmbMemAlign(unsigned size, unsigned alignment);
NIMBRO_API void nmbMemAlignFree(void* block);
NIMBRO_API void* nmbMemAlloc(unsigned size, unsigned alignment);
NIMBRO_API void nmbMemFree(void* block);
NIMBRO_API int nmbSharedMemAvail(void);
NIMBRO_API void nmbInitSharedMem(void);
NIMBRO_API void nmbDeInitSharedMem(void);

/* Between nmbMemInit and nmbMemDeInit temporary buffers come from a pool of 32 and make no heap calls once it
 * is warm. nmbMemDeInit waits until running calls have given theirs back. */
NIMBRO_API int nmbMemInit(void);
NIMBRO_API int nmbMemDeInit(void);
NIMBRO_API extern void* (*nmbGetScratchBufferAligned_)(unsigned size, unsigned alignment);
NIMBRO_API extern void* (*nmbGetScratchBufferUnaligned_)(unsigned size);
NIMBRO_API extern void (*nmbReleaseScratchBuffer_)(void* buffer);

/* Device memory that CPU and DSP share: at most 128 blocks at a time, aligned to 4096 bytes. It is ready from
 * the start; the last function stops it until the one before is called. Blocks outlast that. */
NIMBRO_API void* nmbSharedMemAllocK(unsigned size, unsigned alignment);
NIMBRO_API int nmbSharedMemFreeK(void* block);
NIMBRO_API int nmbInitSharedMem_Kora(void);
NIMBRO_API int nmbDeInitSharedMem_Kora(void);

/* Called around every heap allocation of the library; they do nothing here. */
NIMBRO_API void nmbHeapStatsInit(void);
NIMBRO_API void nmbHeapStatsMalloc(void* block, unsigned size);
NIMBRO_API void nmbHeapStatsFree(void* block);
NIMBRO_API void nmbHeapStats(void);

/* Approximations that the library's functions share. Angles are in quarter turns. */
NIMBRO_API float nmbIsqrt(float x);          /* 1 / sqrt(x) for x > 0 */
NIMBRO_API float nmbAtan(float x);           /* -1 to 1 */
NIMBRO_API float nmbAtan2(float y, float x); /* 0 to 4, counter-clockwise; 4 for y = -0.0 and x > 0 */

/* ---- Sequences ---- */

/* A list that grows in blocks of scratch memory. A storage holds one sequence, or what nmbAllocateMemBlock
 * carves from it. The records belong to the caller, the blocks to the storage until it is released. Failures
 * are logged. */
typedef struct nmbMemBlock {
    struct nmbMemBlock *prev, *next;
} nmbMemBlock;

typedef struct nmbMemStorage {
    nmbMemBlock *firstBlock, *currentBlock;
    uint32_t blockSize;
    uint32_t free_space; /* at the end of the current block */
} nmbMemStorage;

typedef struct nmbSeq {
    int32_t total;
    uint32_t elemSize;
    uint8_t *blockEnd, *writePtr;
    uint32_t elemsPerBlock;
    uint32_t headerSize;
    nmbMemStorage* storage;
} nmbSeq;

typedef struct nmbSeqReader {
    uint8_t *current, *blockEnd;
    nmbMemBlock* block;
    nmbSeq* seq;
} nmbSeqReader;

NIMBRO_API void nmbInitMemStorage(nmbMemStorage* storage);
NIMBRO_API void nmbDeInitMemStorage(nmbMemStorage* storage);
NIMBRO_API void* nmbAllocateMemBlock(nmbMemStorage* storage, int32_t size);
NIMBRO_API void nmbInitSeq(nmbSeq* seq, uint32_t elemSize, nmbMemStorage* storage);
NIMBRO_API void nmbClearSeq(nmbSeq* seq);
NIMBRO_API void nmbSeqPush(nmbSeq* seq, const void* elem);
NIMBRO_API void* nmbGetSeqElem(nmbSeq* seq, int32_t index);
/* Fills an empty sequence. */
NIMBRO_API void nmbSeqPushMulti(nmbSeq* seq, const void* elems, int32_t count);
/* Copies the first elements; they stay in the sequence. */
NIMBRO_API void nmbSeqPopMulti(nmbSeq* seq, void* dst, int32_t count);
/* A reader stands on the first element and goes on by elemSize bytes. It doesn't know where the elements end:
 * count them. */
NIMBRO_API void nmbStartReadSeq(nmbSeq* seq, nmbSeqReader* reader);
NIMBRO_API void nmbNextSeqElem(nmbSeqReader* reader, uint32_t step);

/* ---- The optional remote library with DSP and GPU implementations ---- */

typedef void (*nmbFunction)(void);

enum {
    NIMBRO_IMPL_C = 0,      /* portable */
    NIMBRO_IMPL_VECTOR = 1, /* vector, else portable */
    NIMBRO_IMPL_DSP = 2,
    NIMBRO_IMPL_GPU = 3,
    NIMBRO_IMPLS = 4,
    NIMBRO_TABLE_IDS = 470,
    NIMBRO_INTERNAL_IDS = 12
};

/* The implementation of id i in variant v is element 4 * i + v; the choice of id i is the variant called. */
NIMBRO_API extern nmbFunction nmbFuncTable[NIMBRO_TABLE_IDS * NIMBRO_IMPLS];
NIMBRO_API extern uint32_t nmbImplTable[NIMBRO_TABLE_IDS];
/* The same for internal ids, and for functions that are newer than both tables. */
NIMBRO_API extern nmbFunction nmbInternalFuncTable[];
NIMBRO_API extern uint32_t nmbInternalImplTable[];
NIMBRO_API extern const char nmbImplChar[NIMBRO_IMPLS]; /* trace letters */

typedef struct NMB_FUNC_MANAGER {
    uint32_t* implTable;
    uint32_t ids;
    nmbFunction* funcTable;
    uint32_t* internalImplTable;
    uint32_t internalIds;
    nmbFunction* internalFuncTable;
    uint32_t impls;
} NMB_FUNC_MANAGER;

/* Forwarded to the remote library; 0 without it. */
NIMBRO_API int nmbCleanUp(void);
NIMBRO_API int nmbSelectKORAXMode(unsigned mode);
NIMBRO_API int nmbKXGetClk(void);
/* Closes the remote library; its code stays loaded once the library has taken implementations from it. */
NIMBRO_API void nmbRemoteLibClean(void);

/* The optional platform library: load returns 0 or -1, the look-up null when there is none. */
NIMBRO_API int nmbPlatformOptLoad(void);
NIMBRO_API int nmbPlatformOptClose(void);
NIMBRO_API void* nmbPlatformOptGetFunc(const char* name);

NIMBRO_END

#endif
