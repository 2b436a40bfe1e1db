/* Tables that are made from the rows of all functions (core/rows.def): the implementations of each function,
 * and its cells, pointer variables through which other libraries find an implementation by name. Then the
 * steps of setting an operation mode. */
#ifndef NIMBRO_TABLES_TABLES_H
#define NIMBRO_TABLES_TABLES_H

#include "nimbro/core.h"

/* All ids in one numbering: those of nmbFuncTable, then those of nmbInternalFuncTable (the internal ids),
 * then those that new functions get here. */
enum {
    NMB_LAST_FIXED_ID = NIMBRO_TABLE_IDS + NIMBRO_INTERNAL_IDS - 1,
#define NMB_NEW_BOTH(function, arguments) function##Id,
#define NMB_NEW_ONE(function, arguments) function##Id,
#include "tables/all.def"
    NMB_ALL_IDS
};

/* Older values of an nmbOperationMode, which mean the same as nmbModeVector and nmbModeDsp. */
enum { nmbModeVectorToo = INT32_MIN | 1, nmbModeDspToo = INT32_MIN | 0x400 };

/* The ids 362 and 363 belong to no function. */
#define NMB_FIRST_UNUSED_ID 362
#define NMB_UNUSED_IDS 2

/* All ids that belong to a function have a place (slot) in nmbPointerCells and in nmbRemoteCells. The slots
 * whose cells are exported come first: those of the ids 0 to 395, then those of the internal ids 0 to 10. */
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

/* The number of kernels. These are routines that portable functions call through pointers of their own, such
 * as fast9_corner_score_. */
enum {
#define NMB_CELL(kernel, type, portable, symbol, arguments) kernel##Index,
#include "tables/all.def"
    NMB_KERNELS
};

NIMBRO_BEGIN
#pragma GCC visibility push(hidden)

/* The implementations by id; null for an unused id, and in nmbVector for a function without a vector
 * variant. */
extern const nmbFunction nmbPortable[NMB_ALL_IDS];
extern const nmbFunction nmbVector[NMB_ALL_IDS];

/* The variant of a function that the operation mode has chosen, for other libraries. For nmbCopy, the member
 * "function" is exported as nmbCopy_, and "address", which points to "function", as ppnmbCopy. */
struct nmbPointerCell {
    nmbFunction function;
    nmbFunction* address;
};
extern struct nmbPointerCell nmbPointerCells[NMB_CELL_SLOTS];

/* The remote library offers an implementation in a variable named after the function, such as nmbCopyR_. This
 * library exports variables of the same names, too, because other libraries may link to them; here they are
 * always null. */
struct nmbRemoteCell {
    const char* name;
    uint16_t id;
    nmbFunction* cell; /* this library's variable of that name */
};
extern const struct nmbRemoteCell nmbRemoteCells[NMB_CELL_SLOTS];

struct nmbKernelCell {
    nmbFunction* cell; /* the exported pointer through which functions call the kernel */
    nmbFunction portable;
    nmbFunction vector;
};
extern const struct nmbKernelCell nmbKernelCells[NMB_KERNELS];

/* ---- Steps of setting a mode (mode.cpp) */

/* 1: the DSP only gets the calls that a function's rules for it admit; 0: also small and unaligned images. */
void nmbSetHWFlag(unsigned flag);
/* Sets the exported variables such as nmbCopyR_ to null. */
void uRNull(void);
/* Enter the portable or the vector implementations in the dispatch tables, in the column of "variant" (a
 * NIMBRO_IMPL_ value). Return 0, or 1 for an unknown variant. */
int nmbTableInitC(int variant);
int nmbTableInitVector(int variant);
/* Makes the cells of all functions and kernels point to their portable variants. */
void nmbResetPointers(void);
/* Makes the cells of functions and kernels with a vector variant point to that. */
void nmbSetVectorPointers(void);
/* Chooses the vector variant for all functions that have one. */
void nmbTableSelectVector(void);

/* ---- The processor (hardware.cpp) */

int nmbAvailableProcessors(void);

/* ---- The remote library (remote.cpp) */

/* Opens the remote library if it isn't open. Returns its handle; null without the library. */
void* nmbCheckRemoteLibPresent(void);
/* Whether there is a remote library with the same major version as this one. */
int nmbCheckRemoteLibSupport(void);
/* Returns the accelerators that the remote library reports, as NIMBRO_HW_ bits. Also takes over its functions
 * for memory that the DSP shares. */
unsigned nmbRemoteLibAvailableHWComponent(nmbOperationMode mode);
/* Lets the remote library enter its implementations in the dispatch tables that "manager" lists. Returns 1
 * when "manager" is null, 0 without the library, else the sum of the values that the library's functions
 * return. */
unsigned nmbTableHWInitRemote(NMB_FUNC_MANAGER* manager);
/* For each function that the remote library offers in a variable such as nmbCopyR_: enters that
 * implementation in the column of "variant" and chooses it. */
void nmbTableBindRemote(int mode, int variant);

#pragma GCC visibility pop
NIMBRO_END

#endif
