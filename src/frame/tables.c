/* All tables are constant data or plain initialised variables: the library works without any set-up call.
 * This file is C because that is where designators and casts of function addresses are constant data. */
#include "frame/tables.h"

#include "frame/implementations.h"

/* Functions of different types share these tables, so their addresses are cast to one type.
   Choice::entry() casts them back before the call. */
#define ANY(function) (nmbFunction)(function)

/* A row of NIMBRO_IMPLS entries for each id, with only the first column filled and the others
   null. With four columns, id 5 has entries 20 to 23. */
nmbFunction nmbFuncTable[NIMBRO_TABLE_IDS * NIMBRO_IMPLS] = {
#define NMB_FUNCTION(id, function, portable, vector, arguments) [NIMBRO_IMPLS * (id)] = ANY(portable),
#define NMB_PORTABLE(id, function, portable, arguments) [NIMBRO_IMPLS * (id)] = ANY(portable),
#define NMB_INTERNAL(id, function, portable, vector, arguments)
#define NMB_INTERNAL_PORTABLE(id, function, portable, arguments)
#include "frame/functions.def"
};

nmbFunction nmbInternalFuncTable[NIMBRO_INTERNAL_IDS * NIMBRO_IMPLS] = {
#define NMB_FUNCTION(id, function, portable, vector, arguments)
#define NMB_INTERNAL(id, function, portable, vector, arguments) [NIMBRO_IMPLS * (id)] = ANY(portable),
#define NMB_INTERNAL_PORTABLE(id, function, portable, arguments) [NIMBRO_IMPLS * (id)] = ANY(portable),
#include "frame/functions.def"
};

/* Zero selects the first column, which is filled above, so a call runs the portable function until
   another variant is stored here. */
uint32_t nmbImplTable[NIMBRO_TABLE_IDS];
uint32_t nmbInternalImplTable[NIMBRO_INTERNAL_IDS];
const char nmbImplChar[NIMBRO_IMPLS] = {'C', 'C', 'K', 'G'};
/* While this is 0, Choice::dspNeeds() admits calls that break its rule. dspAlwaysNeeds() doesn't
   look at it. */
uint32_t HW_constraint_checks_enable = 1;
uint8_t libLogPrint;
uint32_t nNmbAvailableProc = 1;

const nmbFunction nmbPortable[NMB_ALL_IDS] = {
#define NMB_FUNCTION(id, function, portable, vector, arguments) [id] = ANY(portable),
#define NMB_PORTABLE(id, function, portable, arguments) [id] = ANY(portable),
#include "frame/functions.def"
};

/* Functions with only a portable implementation stay null here. */
const nmbFunction nmbVector[NMB_ALL_IDS] = {
#define NMB_FUNCTION(id, function, portable, vector, arguments) [id] = ANY(vector),
#include "frame/functions.def"
};

/* Both lists fill members of the same slots: the first sets the function, the second the address
   of that very member. */
struct nmbPointerCell nmbPointerCells[NMB_CELL_SLOTS] = {
#define NMB_FUNCTION(id, name, portable, vector, arguments) [NMB_CELL_SLOT(id)].function = ANY(portable),
#define NMB_PORTABLE(id, name, portable, arguments) [NMB_CELL_SLOT(id)].function = ANY(portable),
#include "frame/functions.def"
#define NMB_CELL(id, name) [NMB_CELL_SLOT(id)].address = &nmbPointerCells[NMB_CELL_SLOT(id)].function,
#include "frame/cells.def"
};

/* Each pair's two exported names lie inside the block above. The assembler counts its bytes. */
#define TEXT(x) TEXT_(x)
/* The second step lets x expand before it becomes text: "8" instead of "__SIZEOF_POINTER__". */
#define TEXT_(x) #x
#define POINTER TEXT(__SIZEOF_POINTER__)
/* Names the pointer at the current offset, then moves on by one pointer. With 8 bytes each, the
   first cell's names lie at 0 and 8, the next one's at 16 and 24. So frame/cells.def must list the
   cells in the order of their slots, without gaps. */
#define EXPORT(name)                                                                                         \
    ".globl " name "\n.protected " name "\n.type " name ", %object\n.size " name ", " POINTER "\n"           \
    ".set " name ", nmbPointerCells + nmbCellOffset\n.set nmbCellOffset, nmbCellOffset + " POINTER "\n"
__asm__(".set nmbCellOffset, 0\n"
#define NMB_CELL(id, name) EXPORT(#name "_") EXPORT("pp" #name)
#include "frame/cells.def"
);

#define NMB_CELL(id, name) NIMBRO_API nmbFunction name##R_;
#include "frame/cells.def"

const struct nmbRemoteCell nmbRemoteCells[NMB_PUBLISHED_CELLS] = {
#define NMB_CELL(id, name) {#name "R_", id, &name##R_},
#include "frame/cells.def"
};

#define NMB_KERNEL(kernel, portable, vector, arguments) __typeof__(portable)* kernel##_ = portable;
/* A pending kernel has no function to start with, so its cell is null. */
#define NMB_KERNEL_PENDING(kernel) NIMBRO_API nmbFunction kernel##_;
#include "frame/kernels.def"

const struct nmbKernelCell nmbKernelCells[NMB_KERNELS] = {
#define NMB_KERNEL(kernel, portable, vector, arguments)                                                      \
    {(nmbFunction*)&kernel##_, ANY(portable), ANY(vector)},
#define NMB_KERNEL_PENDING(kernel) {&kernel##_, 0, 0},
#include "frame/kernels.def"
};

#if __SIZEOF_POINTER__ == 4
_Static_assert(sizeof(NMB_FUNC_MANAGER) == 28, "seven words, read by the remote library");
/* Padding here would shift the names that EXPORT places one pointer apart. */
_Static_assert(sizeof(struct nmbPointerCell) == 8, "a cell lies directly before its address");
#endif
