/* What all other headers of nimbro/ build on: result codes, the operation mode, memory, sequences, and the
 * dispatch tables. Through these tables an optional second library, here called the remote library, can add
 * implementations for the device's DSP and GPU. */
#ifndef NIMBRO_CORE_H
#define NIMBRO_CORE_H

#include "nimbro/export.h"

#include <stdint.h>

NIMBRO_BEGIN

/* The result of functions that report success or failure. */
typedef int32_t nmbResult;
enum {
    NIMBRO_RESULT_OK = 0,
    NIMBRO_RESULT_FAIL = 1,
    NIMBRO_RESULT_BAD_ARGUMENT = 3,
    NIMBRO_RESULT_NO_MEMORY = 5,
    NIMBRO_RESULT_UNSUPPORTED = 6,
    NIMBRO_RESULT_DECLINED = 0x8000 /* a DSP or GPU implementation leaves the call to the vector one */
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

/* The operation mode: which implementations the functions run. The first four modes are for applications.
 * They use the vector unit on supported platforms (see NIMBRO_HW_SUPPORTED_PLATFORM), desktops included, and
 * portable code on others; all but nmbModeCpuOnly also use what the remote library offers. The other modes
 * choose one kind of implementation on every device, for tests and comparisons; functions that lack it run
 * their portable one. */
typedef int32_t nmbOperationMode;
enum {
    nmbModeLowPower = 0,
    nmbModePerformance = 1,
    nmbModeCpuOffload = 2,
    nmbModeCpuOnly = 3,

    nmbModePortable = INT32_MIN | 2,
    nmbModeVector = INT32_MIN | 4,
    nmbModeDsp = INT32_MIN | 8, /* the DSP also gets small and unaligned images */
    nmbModeGpu = INT32_MIN | 0x20
};

/* Until this function is called, all functions of the library run their portable implementation. Other
 * threads may call functions meanwhile. Returns 0, or 999 on a processor that has neither VFP nor NEON, where
 * the functions go on as before. An unknown mode chooses the portable implementations; below 0 it also
 * returns -1. */
NIMBRO_API int nmbSetOperationMode(nmbOperationMode mode);

/* Returns what the processor and the device offer, as a sum of the bits below. DSP, GPU and REMOTE_LIB are
 * only set for modes that can use them. */
NIMBRO_API unsigned nmbAvailableHardware(nmbOperationMode mode);
enum {
    NIMBRO_HW_CPU = 0x2,
    NIMBRO_HW_NEON = 0x4,
    NIMBRO_HW_DSP = 0x8,
    NIMBRO_HW_GPU = 0x20,
    NIMBRO_HW_VFP = 0x80,
    NIMBRO_HW_ARMV7 = 0x100,
    NIMBRO_HW_SUPPORTED_PLATFORM = 0x800, /* processor or board of the maker for whom the library was built */
    NIMBRO_HW_REMOTE_LIB = 0x1000
};
/* Returns 0: this library has no accelerators of its own. */
NIMBRO_API unsigned nmbAvailableHWComponent(void);

/* ---- Version, time, log ---- */

/* Writes the version, such as "1.5.0", with its terminating zero: 6 bytes. A smaller buffer is filled with
 * zeros. */
NIMBRO_API void nmbGetVersion(char* dest, unsigned size);
/* The wall clock in microseconds since 1970. */
NIMBRO_API int64_t nmbGetTime(void);
/* Logs a line with the file name of the path as its tag, and with the line number unless that is 0. The
 * priority is 3 for debugging, 4 for information, 6 for errors. Returns the length of the formatted text. */
NIMBRO_API int nmbLogAssert(const char* path, int line, int priority, const char* format, ...)
    __attribute__((format(printf, 4, 5)));

/* ---- Memory ---- */

/* nmbMemAlign returns heap memory aligned to "alignment", a power of two up to 128; null for another
 * alignment or if there is no memory. nmbMemAlignFree releases only such blocks, and ignores null. */
NIMBRO_API void* nmbMemAlign(unsigned size, unsigned alignment);
NIMBRO_API void nmbMemAlignFree(void* block);

/* nmbMemAlloc returns memory that the DSP can read and write too, where the remote library provides it, and
 * else heap memory as nmbMemAlign does. nmbMemFree releases only blocks of nmbMemAlloc, and ignores null. */
NIMBRO_API void* nmbMemAlloc(unsigned size, unsigned alignment);
NIMBRO_API void nmbMemFree(void* block);
/* Returns 1 if the remote library provides memory that the DSP can read and write. */
NIMBRO_API int nmbSharedMemAvail(void);
NIMBRO_API void nmbInitSharedMem(void); /* does nothing */
/* Makes nmbMemAlloc take heap memory, until a mode is set that uses the remote library. Free all blocks of
 * nmbMemAlloc before. */
NIMBRO_API void nmbDeInitSharedMem(void);

/* nmbSharedMemAllocK returns memory that CPU and DSP share, from the device's own allocator: at most 128
 * blocks at a time, aligned to 4096 bytes; null on failure. nmbSharedMemFreeK returns 0, or -1 for an unknown
 * block. Don't call these two between nmbDeInitSharedMem_Kora and nmbInitSharedMem_Kora; blocks stay valid
 * meanwhile. */
NIMBRO_API void* nmbSharedMemAllocK(unsigned size, unsigned alignment);
NIMBRO_API int nmbSharedMemFreeK(void* block);
NIMBRO_API int nmbInitSharedMem_Kora(void);
NIMBRO_API int nmbDeInitSharedMem_Kora(void);

/* Scratch buffers: the memory that the library's functions need while they run. They take and release it by
 * calling the function pointers below. Between nmbMemInit and nmbMemDeInit 32 buffers are kept and used
 * again, instead of being allocated for each call; while all 32 are taken, a request for another one gives
 * null. nmbMemDeInit waits until all are released. */
NIMBRO_API int nmbMemInit(void);
NIMBRO_API int nmbMemDeInit(void);
NIMBRO_API extern void* (*nmbGetScratchBufferAligned_)(unsigned size, unsigned alignment);
NIMBRO_API extern void* (*nmbGetScratchBufferUnaligned_)(unsigned size);
NIMBRO_API extern void (*nmbReleaseScratchBuffer_)(void* buffer);

/* Hooks that do nothing. The library calls nmbHeapStatsMalloc after each heap allocation and nmbHeapStatsFree
 * before each release. */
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
 * A storage holds one sequence, or memory from nmbAllocateMemBlock. Each of its blocks is a scratch buffer:
 * after nmbMemInit there are only 32 of these for the whole program. Failures are logged. */
typedef struct nmbMemBlock {
    struct nmbMemBlock *prev, *next;
} nmbMemBlock;

typedef struct nmbMemStorage {
    nmbMemBlock *firstBlock, *currentBlock;
    uint32_t blockSize;
    uint32_t free_space; /* bytes left at the end of the current block */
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
/* Takes "size" bytes, at most blockSize - sizeof(nmbMemBlock), from the storage. They are released together
 * with it. Returns null on failure. */
NIMBRO_API void* nmbAllocateMemBlock(nmbMemStorage* storage, int32_t size);

NIMBRO_API void nmbInitSeq(nmbSeq* seq, uint32_t elemSize, nmbMemStorage* storage);
/* Empties the sequence and releases its storage's blocks. */
NIMBRO_API void nmbClearSeq(nmbSeq* seq);
/* Appends a copy of one element. */
NIMBRO_API void nmbSeqPush(nmbSeq* seq, const void* elem);
/* Copies "count" elements into an empty sequence. */
NIMBRO_API void nmbSeqPushMulti(nmbSeq* seq, const void* elems, int32_t count);
/* Copies the first "count" elements to dst. Despite its name it leaves them in the sequence. */
NIMBRO_API void nmbSeqPopMulti(nmbSeq* seq, void* dst, int32_t count);
/* Returns the element's address; null for an index outside the sequence. */
NIMBRO_API void* nmbGetSeqElem(nmbSeq* seq, int32_t index);

/* Reads the elements in order: "current" points to the first one, and after each nmbNextSeqElem, whose step
 * is elemSize, to the next. The reader doesn't report the end: read "total" elements of the sequence. */
typedef struct nmbSeqReader {
    uint8_t *current, *blockEnd;
    nmbMemBlock* block;
    nmbSeq* seq;
} nmbSeqReader;

NIMBRO_API void nmbStartReadSeq(nmbSeq* seq, nmbSeqReader* reader);
NIMBRO_API void nmbNextSeqElem(nmbSeqReader* reader, uint32_t step);

/* ---- Approximations ---- */

/* Fast approximations, with which the library itself calculates in portable and vector code. Angles count
 * from the x axis towards the y axis in quarter turns (1 stands for 90 degrees), with an error of up to
 * 0.002. */
NIMBRO_API float nmbIsqrt(float x);          /* 1 / sqrt(x), for x > 0 */
NIMBRO_API float nmbAtan(float x);           /* -1 to 1 quarter turns */
NIMBRO_API float nmbAtan2(float y, float x); /* 0 to 4 quarter turns; 4 for y = -0.0 and x > 0 */

/* ---- Dispatch tables, and the optional remote library with implementations for DSP and GPU ---- */

/* Holds the address of a function with any arguments. Cast it to the function's own type to call it. */
typedef void (*nmbFunction)(void);

enum {
    NIMBRO_IMPL_C = 0,      /* portable */
    NIMBRO_IMPL_VECTOR = 1, /* the portable one for functions without vector code */
    NIMBRO_IMPL_DSP = 2,
    NIMBRO_IMPL_GPU = 3,
    NIMBRO_IMPLS = 4,
    NIMBRO_TABLE_IDS = 470,
    NIMBRO_INTERNAL_IDS = 12
};

/* Each function has an id. nmbFuncTable holds its implementations, nmbImplTable which of them is chosen (a
 * NIMBRO_IMPL_ value). A call of the function runs
 *
 *     nmbFuncTable[NIMBRO_IMPLS * id + nmbImplTable[id]] */
NIMBRO_API extern nmbFunction nmbFuncTable[NIMBRO_TABLE_IDS * NIMBRO_IMPLS];
NIMBRO_API extern uint32_t nmbImplTable[NIMBRO_TABLE_IDS];
/* Tables of the same kind for functions with internal ids, which count from 0 again. The first
 * NIMBRO_INTERNAL_IDS functions are followed by those that were added to the library later. */
NIMBRO_API extern nmbFunction nmbInternalFuncTable[];
NIMBRO_API extern uint32_t nmbInternalImplTable[];
/* The letter by which the log names each implementation: C for portable and vector code, K for the DSP, G for
 * the GPU. */
NIMBRO_API extern const char nmbImplChar[NIMBRO_IMPLS];

/* Passed to the remote library, which enters its own implementations and chooses them: the four tables above,
 * with the number of ids in each and the number of implementations for each id. */
typedef struct NMB_FUNC_MANAGER {
    uint32_t* implTable;
    uint32_t ids;
    nmbFunction* funcTable;
    uint32_t* internalImplTable;
    uint32_t internalIds;
    nmbFunction* internalFuncTable;
    uint32_t impls;
} NMB_FUNC_MANAGER;

/* nmbCleanUp, nmbSelectKORAXMode and nmbKXGetClk call the remote library's function of the same name. They
 * return 0 when the library or its function is missing. */
NIMBRO_API int nmbCleanUp(void);
NIMBRO_API int nmbSelectKORAXMode(unsigned mode);
NIMBRO_API int nmbKXGetClk(void);
/* Closes the remote library. Its code stays in memory once the dispatch tables have pointed to it. */
NIMBRO_API void nmbRemoteLibClean(void);

/* ---- The platform library: one of the device, in which programs can look up functions by name ---- */

NIMBRO_API int nmbPlatformOptLoad(void); /* 0, or -1 when it can't be loaded */
NIMBRO_API int nmbPlatformOptClose(void);
/* Returns the address of the platform library's function with this name; null if there is none, or if the
 * library isn't loaded. */
NIMBRO_API void* nmbPlatformOptGetFunc(const char* name);

NIMBRO_END

#endif
