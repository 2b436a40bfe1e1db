/* The tables of tables.h and nimbro/core.h. They are initialised at compile time, so that functions can be
 * called before any set-up. This file is C, because C++ has no array designators and takes no cast function
 * address for a constant. */
#include "tables/tables.h"

#include "nimbro/unprefixed.h"
#include "tables/everything.h"

/* Casts a function of any type to the type of the table entries. */
#define ANY(function) (nmbFunction)(function)

nmbFunction nmbFuncTable[NIMBRO_TABLE_IDS * NIMBRO_IMPLS] = {
#define NMB_BOTH(id, cell, function, name, symbol, arguments) [NIMBRO_IMPLS * (id)] = ANY(name##C),
#define NMB_ONE(id, cell, function, name, arguments) [NIMBRO_IMPLS * (id)] = ANY(name##C),
#define NMB_INTERNAL_BOTH(id, cell, function, name, symbol, arguments)
#define NMB_INTERNAL_ONE(id, cell, function, name, arguments)
#define NMB_NEW_BOTH(function, arguments)
#define NMB_NEW_ONE(function, arguments)
#include "tables/all.def"
};

nmbFunction nmbInternalFuncTable[(NMB_ALL_IDS - NIMBRO_TABLE_IDS) * NIMBRO_IMPLS] = {
#define NMB_INTERNAL_BOTH(id, cell, function, name, symbol, arguments) [NIMBRO_IMPLS * (id)] = ANY(name##C),
#define NMB_INTERNAL_ONE(id, cell, function, name, arguments) [NIMBRO_IMPLS * (id)] = ANY(name##C),
#define NMB_NEW_BOTH(function, arguments) NMB_NEW_ONE(function, arguments)
#define NMB_NEW_ONE(function, arguments)                                                                     \
    [NIMBRO_IMPLS * (function##Id - NIMBRO_TABLE_IDS)] = ANY(function##C),
#include "tables/all.def"
};

uint32_t nmbImplTable[NIMBRO_TABLE_IDS];
uint32_t nmbInternalImplTable[NMB_ALL_IDS - NIMBRO_TABLE_IDS];
const char nmbImplChar[NIMBRO_IMPLS] = {'C', 'C', 'K', 'G'};
uint32_t HW_constraint_checks_enable = 1;
uint8_t libLogPrint;
uint32_t nNmbAvailableProc = 1;

/* A new function's id depends on how many others there are in all themes (the folders of src/). A theme's
 * sources only know their own rows, so they read the id from this constant. */
#define KEEP_ID(function) const uint32_t function##IdForThemes __asm__(#function "Id") = function##Id;
#define NMB_NEW_BOTH(function, arguments) KEEP_ID(function)
#define NMB_NEW_ONE(function, arguments) KEEP_ID(function)
#include "tables/all.def"

const nmbFunction nmbPortable[NMB_ALL_IDS] = {
#define NMB_BOTH(id, cell, function, name, symbol, arguments) [id] = ANY(name##C),
#define NMB_ONE(id, cell, function, name, arguments) [id] = ANY(name##C),
#include "tables/all.def"
};

const nmbFunction nmbVector[NMB_ALL_IDS] = {
#define NMB_BOTH(id, cell, function, name, symbol, arguments) [id] = ANY(name##V),
#include "tables/all.def"
};

struct nmbPointerCell nmbPointerCells[NMB_CELL_SLOTS] = {
#define SLOT(id, implementation)                                                                             \
    [NMB_CELL_SLOT(id)] = {implementation, &nmbPointerCells[NMB_CELL_SLOT(id)].function},
#define NMB_BOTH(id, cell, function, name, symbol, arguments) SLOT(id, ANY(name##C))
#define NMB_ONE(id, cell, function, name, arguments) SLOT(id, ANY(name##C))
#include "tables/all.def"
};

/* The variables nmbCopyR_ and so on, which this library exports but never uses: they stay null. */
static nmbFunction nmbOffered[NMB_PUBLISHED_CELLS];

const struct nmbRemoteCell nmbRemoteCells[NMB_CELL_SLOTS] = {
#define REMOTE(id, name) [NMB_CELL_SLOT(id)] = {#name "R_", id, &nmbOffered[NMB_CELL_SLOT(id)]},
#define NMB_BOTH(id, cell, function, name, symbol, arguments) REMOTE(id, cell)
#define NMB_ONE(id, cell, function, name, arguments) REMOTE(id, cell)
#include "tables/all.def"
};

/* Exports the variables by which other libraries find a function's implementation, such as nmbCopy_,
 * ppnmbCopy and nmbCopyR_ (tables.h), as addresses inside nmbPointerCells and nmbOffered. The function is
 * never called. It is there because assembler code can take constants from the compiler, here the offsets,
 * only inside a function. */
__attribute__((used)) static void nmbPublishCells(void)
{
#define TEXT(x) TEXT_(x)
#define TEXT_(x) #x
#define NAME(name, place)                                                                                    \
    ".globl " name "\n.protected " name "\n.type " name ", %%object\n.size " name                            \
    ", " TEXT(__SIZEOF_POINTER__) "\n.set " name ", " place "\n"
#define PUBLISH(id, name)                                                                                    \
    __asm__(".if %c0 < %c4\n" NAME(#name "_", "nmbPointerCells + %c1")                                       \
                NAME("pp" #name, "nmbPointerCells + %c2") NAME(#name "R_", "nmbOffered + %c3") ".endif"      \
            :                                                                                                \
            : "i"(NMB_CELL_SLOT(id)), "i"(NMB_CELL_SLOT(id) * sizeof(struct nmbPointerCell)),                \
              "i"(NMB_CELL_SLOT(id) * sizeof(struct nmbPointerCell) + sizeof(nmbFunction)),                  \
              "i"(NMB_CELL_SLOT(id) * sizeof(nmbFunction)), "i"(NMB_PUBLISHED_CELLS));
#define NMB_BOTH(id, cell, function, name, symbol, arguments) PUBLISH(id, cell)
#define NMB_ONE(id, cell, function, name, arguments) PUBLISH(id, cell)
#include "tables/all.def"
}

#define NMB_CELL(kernel, type, portable, symbol, arguments) type* kernel##_ = portable;
#include "tables/all.def"

const struct nmbKernelCell nmbKernelCells[NMB_KERNELS] = {
#define NMB_CELL(kernel, type, portable, symbol, arguments)                                                  \
    {(nmbFunction*)&kernel##_, ANY(portable), ANY(kernel##V)},
#include "tables/all.def"
};

#if __SIZEOF_POINTER__ == 4
_Static_assert(sizeof(NMB_FUNC_MANAGER) == 28, "the remote library reads seven words");
_Static_assert(sizeof(struct nmbPointerCell) == 8, "the remote library reads the address after each cell");
#endif
