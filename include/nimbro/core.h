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
 * their portable one. On devices of other makers, nmbModeVector is the fast one. */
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

/* Chooses the implementations that all functions of the library run. Call it once, before use: until then
 * they run their portable ones, which are much slower. While it runs, other threads may call functions.
 *
 * Returns 0, or 999 on a processor that has neither VFP nor NEON, where the functions go on as before. An
 * unknown mode chooses the portable implementations; a negative one also returns -1. */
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

/* Returns heap memory aligned to "alignment", a power of two up to 128; null for another alignment or if
 * there is no memory. */
NIMBRO_API void* nmbMemAlign(unsigned size, unsigned alignment);
/* Releases a block of nmbMemAlign, and no other. Ignores null. */
NIMBRO_API void nmbMemAlignFree(void* block);

/* Returns memory that the DSP can read and write too, where the remote library provides it, and else heap
 * memory as nmbMemAlign does. */
NIMBRO_API void* nmbMemAlloc(unsigned size, unsigned alignment);
/* Releases a block of nmbMemAlloc, and no other. Ignores null. */
NIMBRO_API void nmbMemFree(void* block);
/* Returns 1 if the remote library provides memory that the DSP can read and write. */
NIMBRO_API int nmbSharedMemAvail(void);
/* Does nothing: nmbMemAlloc needs no preparation. */
NIMBRO_API void nmbInitSharedMem(void);
/* Makes nmbMemAlloc take heap memory, until a mode is set that uses the remote library. Free all blocks of
 * nmbMemAlloc before. */
NIMBRO_API void nmbDeInitSharedMem(void);

/* Returns memory that CPU and DSP share, from the device's own allocator: at most 128 blocks at a time,
 * aligned to 4096 bytes; null on failure. */
NIMBRO_API void* nmbSharedMemAllocK(unsigned size, unsigned alignment);
/* Releases a block of nmbSharedMemAllocK. Returns 0, or -1 for an unknown block. */
NIMBRO_API int nmbSharedMemFreeK(void* block);
/* Makes nmbSharedMemAllocK and nmbSharedMemFreeK usable again after nmbDeInitSharedMem_Kora. A program begins
 * with them usable. Returns 0 on success. */
NIMBRO_API int nmbInitSharedMem_Kora(void);
/* After this, don't call nmbSharedMemAllocK and nmbSharedMemFreeK until nmbInitSharedMem_Kora. Blocks stay
 * valid meanwhile. Returns 0 on success. */
NIMBRO_API int nmbDeInitSharedMem_Kora(void);

/* Scratch buffers: the memory that the library's functions need while they run. They take and release it by
 * calling the function pointers below. */

/* From now on 32 scratch buffers are kept and used again, instead of being allocated for each call. While all
 * 32 are taken, a request for another one gives null. Returns 0. */
NIMBRO_API int nmbMemInit(void);
/* Ends what nmbMemInit began: waits until all buffers are released, and frees them. Returns 0. */
NIMBRO_API int nmbMemDeInit(void);
/* Returns a scratch buffer that is aligned to a power of two; null if there is none. */
NIMBRO_API extern void* (*nmbGetScratchBufferAligned_)(unsigned size, unsigned alignment);
/* Returns a scratch buffer of any alignment; null if there is none. */
NIMBRO_API extern void* (*nmbGetScratchBufferUnaligned_)(unsigned size);
/* Releases a scratch buffer. Ignores null. */
NIMBRO_API extern void (*nmbReleaseScratchBuffer_)(void* buffer);

/* Hooks for heap statistics. They do nothing, unless a program defines its own. */

/* The library never calls this hook. */
NIMBRO_API void nmbHeapStatsInit(void);
/* Called by the library after each heap allocation. */
NIMBRO_API void nmbHeapStatsMalloc(void* block, unsigned size);
/* Called by the library before each release of heap memory. */
NIMBRO_API void nmbHeapStatsFree(void* block);
/* The library never calls this hook. */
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

/* Makes an empty storage. */
NIMBRO_API void nmbInitMemStorage(nmbMemStorage* storage);
/* Releases all blocks. The storage can be used again. */
NIMBRO_API void nmbDeInitMemStorage(nmbMemStorage* storage);
/* Takes "size" bytes, at most blockSize - sizeof(nmbMemBlock), from the storage. They are released together
 * with it. Returns null on failure. */
NIMBRO_API void* nmbAllocateMemBlock(nmbMemStorage* storage, int32_t size);

/* Makes an empty sequence of elements of elemSize bytes, whose memory comes from the storage. */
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

/* Reads the elements of a sequence in order: "current" points to the element that is next. */
typedef struct nmbSeqReader {
    uint8_t *current, *blockEnd;
    nmbMemBlock* block;
    nmbSeq* seq;
} nmbSeqReader;

/* Sets the reader to the first element. */
NIMBRO_API void nmbStartReadSeq(nmbSeq* seq, nmbSeqReader* reader);
/* Moves the reader on by "step", which is the sequence's elemSize. The reader doesn't report the end: read
 * "total" elements of the sequence. */
NIMBRO_API void nmbNextSeqElem(nmbSeqReader* reader, uint32_t step);

/* ---- Approximations ---- */

/* Fast approximations, with which the library itself calculates in portable and vector code. Angles count
 * from the x axis towards the y axis in quarter turns (1 stands for 90 degrees), with an error of up to
 * 0.002. */

/* Approximates 1 / sqrt(x), for x > 0. */
NIMBRO_API float nmbIsqrt(float x);
/* Approximates the arc tangent, in quarter turns from -1 to 1. */
NIMBRO_API float nmbAtan(float x);
/* Approximates the angle of the vector (x, y), in quarter turns from 0 to 4; 4 for y = -0.0 and x > 0. The
 * larger of |x| and |y| must be between 1e-20 and 1e19, or both 0: else the result is wrong, or NaN. */
NIMBRO_API float nmbAtan2(float y, float x);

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

/* Each function has an id. A call of the function runs
 *
 *     nmbFuncTable[NIMBRO_IMPLS * id + nmbImplTable[id]] */

/* The NIMBRO_IMPLS implementations of each function. */
NIMBRO_API extern nmbFunction nmbFuncTable[NIMBRO_TABLE_IDS * NIMBRO_IMPLS];
/* Which implementation of each function is chosen: a NIMBRO_IMPL_ value. */
NIMBRO_API extern uint32_t nmbImplTable[NIMBRO_TABLE_IDS];
/* A table like nmbFuncTable for functions with internal ids, which count from 0 again. The first
 * NIMBRO_INTERNAL_IDS functions are followed by those that were added to the library later. */
NIMBRO_API extern nmbFunction nmbInternalFuncTable[];
/* Which implementation of each function with an internal id is chosen. */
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

/* The following three functions call the remote library's function of the same name, and return its result; 0
 * when the library or its function is missing. */

/* Asks the remote library to clean up. */
NIMBRO_API int nmbCleanUp(void);
/* Selects an operating mode of the DSP. The remote library defines the modes. */
NIMBRO_API int nmbSelectKORAXMode(unsigned mode);
/* Reads the DSP's clock. */
NIMBRO_API int nmbKXGetClk(void);
/* Closes the remote library. Its code stays in memory once the dispatch tables have pointed to it. */
NIMBRO_API void nmbRemoteLibClean(void);

/* ---- The platform library: one of the device, in which programs can look up functions by name ---- */

/* Loads the platform library. Returns 0, or -1 when it can't be loaded. */
NIMBRO_API int nmbPlatformOptLoad(void);
/* Closes the platform library. Returns 0. */
NIMBRO_API int nmbPlatformOptClose(void);
/* Returns the address of the platform library's function with this name; null if there is none, or if the
 * library isn't loaded. */
NIMBRO_API void* nmbPlatformOptGetFunc(const char* name);

NIMBRO_END

#endif
