/* What all themes share: results, operation mode, memory, and the dispatch tables, through which a remote
 * library can add implementations for the device's DSP and GPU. */
#ifndef NIMBRO_CORE_H
#define NIMBRO_CORE_H

#include "nimbro/export.h"

#include <stdint.h>

NIMBRO_BEGIN

/* What functions return that report success or failure. */
typedef int32_t nmbResult;
enum {
    NIMBRO_RESULT_OK = 0,
    NIMBRO_RESULT_FAIL = 1,
    NIMBRO_RESULT_BAD_ARGUMENT = 3,
    NIMBRO_RESULT_NO_MEMORY = 5,
    NIMBRO_RESULT_UNSUPPORTED = 6,
    NIMBRO_RESULT_DECLINED = 0x8000 /* A DSP or GPU implementation leaves the call to the vector one. */
};

/* A pyramid is an array of levels, which the caller provides. Level 0 is an image, each further level half as
 * wide and half as high as the one before, rounded down. Rows of nmbPyramidLevel are packed. */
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

/* ---- Operation mode ---- */

/* Which implementations the functions run. The first four modes are for applications. They use the vector
 * unit on desktops and on devices of the supported maker, and portable code on others; all but nmbModeCpuOnly
 * also use what the remote library offers. The others choose one kind of implementation on every device, for
 * tests and comparisons; functions that lack it run their portable one. */
typedef int32_t nmbOperationMode;
enum {
    nmbModeLowPower = 0,
    nmbModePerformance = 1,
    nmbModeCpuOffload = 2,
    nmbModeCpuOnly = 3,

    nmbModePortable = INT32_MIN | 2,
    nmbModeVector = INT32_MIN | 4,
    nmbModeDsp = INT32_MIN | 8, /* also for small and unaligned images */
    nmbModeGpu = INT32_MIN | 0x20
};

/* Until the first call all functions run their portable implementation. Returns 0, -1 for an unknown mode
 * below 0, and 999 on a processor that has neither VFP nor NEON, where the functions go on as before. Other
 * threads may call functions meanwhile. */
NIMBRO_API int nmbSetOperationMode(nmbOperationMode mode);

/* Returns the sum of these bits; DSP, GPU and REMOTE_LIB only where the mode could use them. */
NIMBRO_API unsigned nmbAvailableHardware(nmbOperationMode mode);
enum {
    NIMBRO_HW_CPU = 0x2,
    NIMBRO_HW_NEON = 0x4,
    NIMBRO_HW_DSP = 0x8,
    NIMBRO_HW_GPU = 0x20,
    NIMBRO_HW_VFP = 0x80,
    NIMBRO_HW_ARMV7 = 0x100,
    NIMBRO_HW_SUPPORTED_PLATFORM = 0x800, /* a device of the supported maker */
    NIMBRO_HW_REMOTE_LIB = 0x1000
};
/* Returns 0: this library has no accelerators of its own. */
NIMBRO_API unsigned nmbAvailableHWComponent(void);

/* ---- Version, time, log ---- */

/* Writes the version as a text of 6 bytes with its zero. A smaller buffer is filled with zeros. */
NIMBRO_API void nmbGetVersion(char* dest, unsigned size);
/* The wall clock in microseconds since 1970. */
NIMBRO_API int64_t nmbGetTime(void);
/* Logs a line with the file name of the path as its tag, and with the line number unless that is 0. The
 * priority is 3 for debugging, 4 for information, 6 for errors. Returns the length of the formatted text. */
NIMBRO_API int nmbLogAssert(const char* path, int line, int priority, const char* format, ...)
    __attribute__((format(printf, 4, 5)));

/* ---- Memory ---- */

/* Heap memory, aligned to a power of two up to 128; null when there is none. Each function that frees takes
 * only the blocks of its own pair, and ignores null. */
NIMBRO_API void* nmbMemAlign(unsigned size, unsigned alignment);
NIMBRO_API void nmbMemAlignFree(void* block);

/* The same from memory that the DSP can read and write, where the remote library provides it. */
NIMBRO_API void* nmbMemAlloc(unsigned size, unsigned alignment);
NIMBRO_API void nmbMemFree(void* block);
/* Returns 1 where the remote library provides such memory. */
NIMBRO_API int nmbSharedMemAvail(void);
NIMBRO_API void nmbInitSharedMem(void); /* does nothing */
/* From here on nmbMemAlloc takes heap memory, until a mode is set that uses the remote library. Free the
 * blocks of the DSP's memory before. */
NIMBRO_API void nmbDeInitSharedMem(void);

/* Memory of the device's own allocator, which CPU and DSP share: at most 128 blocks at a time, aligned to
 * 4096 bytes. nmbSharedMemFreeK returns 0, or -1 for an unknown block. Allocation works from the start, and
 * stops between nmbDeInitSharedMem_Kora and nmbInitSharedMem_Kora; blocks stay valid. */
NIMBRO_API void* nmbSharedMemAllocK(unsigned size, unsigned alignment);
NIMBRO_API int nmbSharedMemFreeK(void* block);
NIMBRO_API int nmbInitSharedMem_Kora(void);
NIMBRO_API int nmbDeInitSharedMem_Kora(void);

/* Scratch buffers: the memory that functions need while they run. Between nmbMemInit and nmbMemDeInit 32
 * buffers are kept and used again instead of being allocated for each call; a request for one more at the
 * same time gives null. nmbMemDeInit waits for the calls that are running. */
NIMBRO_API int nmbMemInit(void);
NIMBRO_API int nmbMemDeInit(void);
NIMBRO_API extern void* (*nmbGetScratchBufferAligned_)(unsigned size, unsigned alignment);
NIMBRO_API extern void* (*nmbGetScratchBufferUnaligned_)(unsigned size);
NIMBRO_API extern void (*nmbReleaseScratchBuffer_)(void* buffer);

/* The library calls the second function after each heap allocation and the third before each release. All
 * four do nothing. */
NIMBRO_API void nmbHeapStatsInit(void);
NIMBRO_API void nmbHeapStatsMalloc(void* block, unsigned size);
NIMBRO_API void nmbHeapStatsFree(void* block);
NIMBRO_API void nmbHeapStats(void);

/* ---- Sequences ---- */

/* A sequence is a growing list of elements of one size, in blocks of memory that belong to a storage:
 *
 *     nmbMemStorage storage;
 *     nmbSeq points;
 *     nmbInitMemStorage(&storage);
 *     nmbInitSeq(&points, sizeof(Point), &storage);
 *     nmbSeqPush(&points, &point);
 *     ...
 *     nmbDeInitMemStorage(&storage);
 *
 * A storage holds one sequence, or memory from nmbAllocateMemBlock. Its blocks are scratch buffers, of which
 * nmbMemInit leaves only 32. Failures are logged. */
typedef struct nmbMemBlock {
    struct nmbMemBlock *prev, *next;
} nmbMemBlock;

typedef struct nmbMemStorage {
    nmbMemBlock *firstBlock, *currentBlock;
    uint32_t blockSize;
    uint32_t free_space; /* bytes at the end of the current block */
} nmbMemStorage;

typedef struct nmbSeq {
    int32_t total; /* elements in the sequence */
    uint32_t elemSize;
    uint8_t *blockEnd, *writePtr;
    uint32_t elemsPerBlock;
    uint32_t headerSize; /* bytes before a block's first element */
    nmbMemStorage* storage;
} nmbSeq;

NIMBRO_API void nmbInitMemStorage(nmbMemStorage* storage);
/* Releases all blocks. The storage can be used again. */
NIMBRO_API void nmbDeInitMemStorage(nmbMemStorage* storage);
/* At most blockSize - sizeof(nmbMemBlock) bytes, which are released with the storage; null on failure. */
NIMBRO_API void* nmbAllocateMemBlock(nmbMemStorage* storage, int32_t size);

NIMBRO_API void nmbInitSeq(nmbSeq* seq, uint32_t elemSize, nmbMemStorage* storage);
/* Empties the sequence and releases its storage's blocks. */
NIMBRO_API void nmbClearSeq(nmbSeq* seq);
/* Appends a copy of one element. */
NIMBRO_API void nmbSeqPush(nmbSeq* seq, const void* elem);
/* Copies elements into an empty sequence. */
NIMBRO_API void nmbSeqPushMulti(nmbSeq* seq, const void* elems, int32_t count);
/* Copies the first elements to dst. Despite its name it leaves them in the sequence. */
NIMBRO_API void nmbSeqPopMulti(nmbSeq* seq, void* dst, int32_t count);
/* The element's address; null for an index outside the sequence. */
NIMBRO_API void* nmbGetSeqElem(nmbSeq* seq, int32_t index);

/* Reads the elements in order: "current" points to the first one, and after each nmbNextSeqElem, whose step
 * is elemSize, to the next. The reader doesn't stop behind the last element: count up to "total". */
typedef struct nmbSeqReader {
    uint8_t *current, *blockEnd;
    nmbMemBlock* block;
    nmbSeq* seq;
} nmbSeqReader;

NIMBRO_API void nmbStartReadSeq(nmbSeq* seq, nmbSeqReader* reader);
NIMBRO_API void nmbNextSeqElem(nmbSeqReader* reader, uint32_t step);

/* ---- Approximations ---- */

/* The library calculates with these, in portable and vector code. Angles are in quarter turns, with an error
 * of up to 0.002. */
NIMBRO_API float nmbIsqrt(float x);          /* 1 / sqrt(x), for x > 0 */
NIMBRO_API float nmbAtan(float x);           /* -1 to 1 */
NIMBRO_API float nmbAtan2(float y, float x); /* 0 to 4, counter-clockwise; 4 for y = -0.0 and x > 0 */

/* ---- Dispatch tables, and the optional remote library with implementations for DSP and GPU ---- */

/* Any function, whatever its arguments. */
typedef void (*nmbFunction)(void);

enum {
    NIMBRO_IMPL_C = 0,      /* portable */
    NIMBRO_IMPL_VECTOR = 1, /* portable where a function has no vector implementation */
    NIMBRO_IMPL_DSP = 2,
    NIMBRO_IMPL_GPU = 3,
    NIMBRO_IMPLS = 4,
    NIMBRO_TABLE_IDS = 470,
    NIMBRO_INTERNAL_IDS = 12
};

/* Functions have ids. A call of the function with this id runs
 *
 *     nmbFuncTable[NIMBRO_IMPLS * id + nmbImplTable[id]] */
NIMBRO_API extern nmbFunction nmbFuncTable[NIMBRO_TABLE_IDS * NIMBRO_IMPLS];
NIMBRO_API extern uint32_t nmbImplTable[NIMBRO_TABLE_IDS];
/* The same for functions with internal ids, and behind them for newer functions. */
NIMBRO_API extern nmbFunction nmbInternalFuncTable[];
NIMBRO_API extern uint32_t nmbInternalImplTable[];
/* The letters by which the log names the implementation of a call. */
NIMBRO_API extern const char nmbImplChar[NIMBRO_IMPLS];

/* The tables as the remote library is given them, to enter and choose its own implementations. */
typedef struct NMB_FUNC_MANAGER {
    uint32_t* implTable;
    uint32_t ids;
    nmbFunction* funcTable;
    uint32_t* internalImplTable;
    uint32_t internalIds;
    nmbFunction* internalFuncTable;
    uint32_t impls;
} NMB_FUNC_MANAGER;

/* These call the remote library's function of the same name, and return 0 without it. */
NIMBRO_API int nmbCleanUp(void);
NIMBRO_API int nmbSelectKORAXMode(unsigned mode);
NIMBRO_API int nmbKXGetClk(void);
/* Closes the remote library. Its code stays in memory once the tables have pointed to it. */
NIMBRO_API void nmbRemoteLibClean(void);

/* ---- The optional platform library ---- */

NIMBRO_API int nmbPlatformOptLoad(void); /* 0, or -1 when it can't be loaded */
NIMBRO_API int nmbPlatformOptClose(void);
/* The address of one of its functions; null when it lacks it or isn't loaded. */
NIMBRO_API void* nmbPlatformOptGetFunc(const char* name);

NIMBRO_END

#endif
