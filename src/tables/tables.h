/* The dispatch tables' constant side: what the manifest says of each id, and the pointer cells. */
#ifndef NIMBRO_TABLES_H
#define NIMBRO_TABLES_H

#include "nimbro/core.h"

/* Table ids, after them internal ids, and then those of newer functions. */
enum {
    NMB_LAST_GIVEN_ID = NIMBRO_TABLE_IDS + NIMBRO_INTERNAL_IDS - 1,
#define NMB_NEW_BOTH(function, arguments) function##Id,
#define NMB_NEW_ONE(function, arguments) function##Id,
#include "tables/all.def"
    NMB_ALL_IDS
};

/* Cells are published for the ids up to 395 (362 and 363 belong to no function) and the internal ids up to
 * 10; the slots of the others follow behind them. */
#define NMB_PUBLISHED_CELLS 405
#define NMB_CELL_SLOTS (NMB_ALL_IDS - 2)
#define NMB_CELL_SLOT(id)                                                                                    \
    ((id) < 362                ? (id)                                                                        \
     : (id) < 396              ? (id)-2                                                                      \
     : (id) < NIMBRO_TABLE_IDS ? (id) + 9                                                                    \
     : (id) < 481              ? (id)-76                                                                     \
                               : (id)-2)

enum {
#define NMB_CELL(kernel, type, portable, symbol, arguments) kernel##Place,
#include "tables/all.def"
    NMB_KERNELS
};

NIMBRO_BEGIN
#pragma GCC visibility push(hidden)

/* Null where an id has no function, or the function no vector variant. */
extern const nmbFunction nmbPortable[NMB_ALL_IDS];
extern const nmbFunction nmbVector[NMB_ALL_IDS];

struct nmbPointerCell {
    nmbFunction function;
    nmbFunction* address;
};
extern struct nmbPointerCell nmbPointerCells[NMB_CELL_SLOTS];

/* The cells through which the remote library offers its implementations, and the names that it gives them.
 * Those that are published stand first. */
struct nmbRemoteCell {
    const char* name;
    uint16_t id;
    nmbFunction* cell;
};
extern const struct nmbRemoteCell nmbRemoteCells[NMB_CELL_SLOTS];

struct nmbKernelCell {
    nmbFunction* cell;
    nmbFunction portable;
    nmbFunction vector;
};
extern const struct nmbKernelCell nmbKernelCells[NMB_KERNELS];

/* The steps of setting a mode (mode.cpp). */
void nmbSetHWFlag(unsigned flag);
void uRNull(void);
int nmbTableInitC(int variant);
int nmbTableInitVector(int variant);
void nmbResetPointers(void);
void nmbSetVectorPointers(void);
void nmbTableSelectVector(void);

/* Hardware detection (hardware.cpp) and the remote library (remote.cpp). */
int nmbAvailableProcessors(void);
void* nmbCheckRemoteLibPresent(void);
int nmbCheckRemoteLibSupport(void);
unsigned nmbRemoteLibAvailableHWComponent(nmbOperationMode mode);
unsigned nmbTableHWInitRemote(NMB_FUNC_MANAGER* manager);
void nmbTableBindRemote(int mode, int variant);

#pragma GCC visibility pop
NIMBRO_END

#endif
