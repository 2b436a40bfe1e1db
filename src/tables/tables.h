/* What the manifest says of each function, by its id: the implementations, and the cells by whose names other
 * libraries find them. And the steps of setting an operation mode. */
#ifndef NIMBRO_TABLES_TABLES_H
#define NIMBRO_TABLES_TABLES_H

#include "nimbro/core.h"

/* One numbering for all ids: table ids, internal ids, then those that new functions get here. */
enum {
    NMB_LAST_FIXED_ID = NIMBRO_TABLE_IDS + NIMBRO_INTERNAL_IDS - 1,
#define NMB_NEW_BOTH(function, arguments) function##Id,
#define NMB_NEW_ONE(function, arguments) function##Id,
#include "tables/all.def"
    NMB_ALL_IDS
};

/* Older values that mean the same as nmbModeVector and nmbModeDsp. */
enum { nmbModeVectorToo = INT32_MIN | 1, nmbModeDspToo = INT32_MIN | 0x400 };

/* Two ids belong to no function. */
#define NMB_FIRST_UNUSED_ID 362
#define NMB_UNUSED_IDS 2

/* Every function has a slot in the arrays of cells below. Those whose cells are exported come first: the
 * table ids up to 395, then the internal ids up to 10. */
#define NMB_PUBLISHED_TABLE_IDS 396
#define NMB_PUBLISHED_INTERNAL_IDS 11
#define NMB_PUBLISHED_CELLS (NMB_PUBLISHED_TABLE_IDS - NMB_UNUSED_IDS + NMB_PUBLISHED_INTERNAL_IDS)
#define NMB_CELL_SLOTS (NMB_ALL_IDS - NMB_UNUSED_IDS)
#define NMB_CELL_SLOT(id)                                                                                    \
    ((id) < NMB_FIRST_UNUSED_ID       ? (id)                                                                 \
     : (id) < NMB_PUBLISHED_TABLE_IDS ? (id)-NMB_UNUSED_IDS                                                  \
     : (id) < NIMBRO_TABLE_IDS        ? (id)-NMB_UNUSED_IDS + NMB_PUBLISHED_INTERNAL_IDS                     \
     : (id) < NIMBRO_TABLE_IDS + NMB_PUBLISHED_INTERNAL_IDS                                                  \
         ? (id)-NMB_UNUSED_IDS - (NIMBRO_TABLE_IDS - NMB_PUBLISHED_TABLE_IDS)                                \
         : (id)-NMB_UNUSED_IDS)

/* The number of kernels: routines that portable code calls through cells of their own. */
enum {
#define NMB_CELL(kernel, type, portable, symbol, arguments) kernel##Index,
#include "tables/all.def"
    NMB_KERNELS
};

NIMBRO_BEGIN
#pragma GCC visibility push(hidden)

/* The implementations by id. Null for an unused id, and for a function without a vector variant. */
extern const nmbFunction nmbPortable[NMB_ALL_IDS];
extern const nmbFunction nmbVector[NMB_ALL_IDS];

/* The implementation of a function that the operation mode has chosen, for other libraries: exported as
 * nmbCopy_, and its address as ppnmbCopy. */
struct nmbPointerCell {
    nmbFunction function;
    nmbFunction* address;
};
extern struct nmbPointerCell nmbPointerCells[NMB_CELL_SLOTS];

/* The remote library offers an implementation in a variable named after the function, such as nmbCopyR_. This
 * library exports variables of the same names, which are always null. */
struct nmbRemoteCell {
    const char* name;
    uint16_t id;
    nmbFunction* cell; /* our own variable */
};
extern const struct nmbRemoteCell nmbRemoteCells[NMB_CELL_SLOTS];

struct nmbKernelCell {
    nmbFunction* cell; /* holds the variant that portable code calls */
    nmbFunction portable;
    nmbFunction vector;
};
extern const struct nmbKernelCell nmbKernelCells[NMB_KERNELS];

/* ---- Steps of setting a mode (mode.cpp) */

/* Whether the DSP only gets calls that its rules admit. */
void nmbSetHWFlag(unsigned flag);
/* Sets the exported variables such as nmbCopyR_ to null. */
void uRNull(void);
/* Enter the portable or the vector implementations as those of a variant. Return 1 for an unknown one. */
int nmbTableInitC(int variant);
int nmbTableInitVector(int variant);
/* Set all cells to the portable variants, or those that have one to the vector variants. */
void nmbResetPointers(void);
void nmbSetVectorPointers(void);
/* Chooses the vector variant for all functions that have one. */
void nmbTableSelectVector(void);

/* ---- The processor (hardware.cpp) */

int nmbAvailableProcessors(void);

/* ---- The remote library (remote.cpp) */

/* Its handle; null without the library. */
void* nmbCheckRemoteLibPresent(void);
/* Whether there is one of our major version. */
int nmbCheckRemoteLibSupport(void);
/* The accelerators that it reports, as NIMBRO_HW_ bits. */
unsigned nmbRemoteLibAvailableHWComponent(nmbOperationMode mode);
/* Lets the library enter its implementations in the tables. */
unsigned nmbTableHWInitRemote(NMB_FUNC_MANAGER* manager);
/* Enters the implementations that it offers by name in a variant's column, and chooses them. */
void nmbTableBindRemote(int mode, int variant);

#pragma GCC visibility pop
NIMBRO_END

#endif
