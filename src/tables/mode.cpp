// The operation mode: which implementation each function runs.
//
// Other threads may call functions while a mode is set. Each call then runs the old implementation or the new
// one: all words are written atomically, and an implementation is entered in the table before it is chosen.
#include "core/dispatch.h"
#include "core/platform.h"
#include "nimbro/unprefixed.h"
#include "tables/hardware.h"
#include "tables/tables.h"

#include <cstdlib>
#include <initializer_list>
#include <pthread.h>
#include <utility>

constexpr nmb::Exported nmb::exported = {nmbImplTable, nmbFuncTable, &libLogPrint};

namespace {

constexpr bool eachIdIsUsedOnce()
{
    bool taken[NMB_CELL_SLOTS] = {};
    for (const int id : std::initializer_list<int>{
#define NMB_BOTH(id, cell, function, name, symbol, arguments) id,
#define NMB_ONE(id, cell, function, name, arguments) id,
#include "tables/all.def"
         })
        if (std::exchange(taken[NMB_CELL_SLOT(id)], true))
            return false;
    return true;
}
static_assert(eachIdIsUsedOnce(), "two functions have the same id: write NMB_NEW, which finds a new one");

template <class T>
void store(T& word, T value)
{
    __atomic_store_n(&word, value, __ATOMIC_RELEASE);
}

bool isVariant(int variant)
{
    return variant >= 0 && variant < NIMBRO_IMPLS;
}

nmbFunction& entryOf(int id, int variant)
{
    return id < NIMBRO_TABLE_IDS ? nmbFuncTable[NIMBRO_IMPLS * id + variant]
                                 : nmbInternalFuncTable[NIMBRO_IMPLS * (id - NIMBRO_TABLE_IDS) + variant];
}

uint32_t& choiceOf(int id)
{
    return id < NIMBRO_TABLE_IDS ? nmbImplTable[id] : nmbInternalImplTable[id - NIMBRO_TABLE_IDS];
}

void fill(const nmbFunction (&implementations)[NMB_ALL_IDS], int variant)
{
    for (int id = 0; id < NMB_ALL_IDS; ++id)
        if (implementations[id])
            store(entryOf(id, variant), implementations[id]);
}

void setPointers(const nmbFunction (&implementations)[NMB_ALL_IDS], nmbFunction nmbKernelCell::*kernel)
{
    for (int id = 0; id < NMB_ALL_IDS; ++id)
        if (implementations[id])
            store(nmbPointerCells[NMB_CELL_SLOT(id)].function, implementations[id]);
    for (const nmbKernelCell& cell : nmbKernelCells)
        if (cell.*kernel)
            store(*cell.cell, cell.*kernel);
}

void switchVectorOn()
{
    nmbSetVectorPointers();
    nmbTableSelectVector();
}

NMB_FUNC_MANAGER nmbFuncManager;
bool initialised; // the dispatch tables have an entry for every variant of each function
pthread_mutex_t modeMutex = PTHREAD_MUTEX_INITIALIZER;

void fillTables(unsigned hardware)
{
    const bool neon = hardware & NIMBRO_HW_NEON;
    if (!initialised) {
        for (int variant = 0; variant < NIMBRO_IMPLS; ++variant)
            nmbTableInitC(variant);
        for (int variant = 1; neon && variant < NIMBRO_IMPLS; ++variant)
            nmbTableInitVector(variant);
        nmbFuncManager = {nmbImplTable,        NIMBRO_TABLE_IDS,     nmbFuncTable, nmbInternalImplTable,
                          NIMBRO_INTERNAL_IDS, nmbInternalFuncTable, NIMBRO_IMPLS};
    } else if (neon) {
        // Replaces functions of the remote library, which an earlier mode may have entered as DSP variants.
        nmbTableInitVector(NIMBRO_IMPL_DSP);
    } else {
        nmbTableInitC(NIMBRO_IMPL_DSP);
    }
    if (hardware & NIMBRO_HW_REMOTE_LIB)
        nmbTableHWInitRemote(&nmbFuncManager);
    initialised = true;
}

int applyMode(nmbOperationMode mode, unsigned hardware)
{
    const bool neon = hardware & NIMBRO_HW_NEON;
    const bool remote = hardware & NIMBRO_HW_REMOTE_LIB;
    if (mode >= 0) {
        if (mode > nmbModeCpuOnly || !(hardware & NIMBRO_HW_SUPPORTED_PLATFORM))
            return 0;
        if (neon)
            switchVectorOn();
        if (remote && mode != nmbModeCpuOnly)
            nmbTableBindRemote(mode, NIMBRO_IMPL_DSP);
        return 0;
    }
    switch (mode) {
    case nmbModeVector:
    case nmbModeVectorToo:
        if (neon)
            switchVectorOn();
        return 0;
    case nmbModePortable:
        return 0;
    case nmbModeDsp:
    case nmbModeDspToo:
        nmbSetHWFlag(0);
        if (remote)
            nmbTableBindRemote(mode, NIMBRO_IMPL_DSP);
        return 0;
    case nmbModeGpu:
        if (remote)
            nmbTableBindRemote(mode, NIMBRO_IMPL_GPU);
        return 0;
    default:
        return -1;
    }
}

int setMode(nmbOperationMode mode)
{
    nmbSetHWFlag(1);
    store(nNmbAvailableProc, uint32_t(nmbAvailableProcessors()));

    char trace[nmb::propertySize] = "";
    nmb::platform.propertyGet("runtime.nimbro.log", trace);
    trace[sizeof trace - 1] = 0;
    store(libLogPrint, uint8_t(atoi(trace) != 0));

    const unsigned hardware = nmbAvailableHardware(mode);
    if ((hardware & NIMBRO_HW_CPU) && !(hardware & (NIMBRO_HW_VFP | NIMBRO_HW_NEON)))
        return 999;

    fillTables(hardware);
    uRNull();
    nmbResetPointers();
    for (int id = 0; id < NMB_ALL_IDS; ++id)
        if (nmbPortable[id])
            store(choiceOf(id), uint32_t(NIMBRO_IMPL_C));
    return applyMode(mode, hardware);
}

} // namespace

int nmbSetOperationMode(nmbOperationMode mode)
{
    pthread_mutex_lock(&modeMutex);
    const int result = setMode(mode);
    pthread_mutex_unlock(&modeMutex);
    return result;
}

void nmbSetHWFlag(unsigned flag)
{
    store(HW_constraint_checks_enable, uint32_t(flag));
}

void uRNull()
{
    for (int slot = 0; slot < NMB_PUBLISHED_CELLS; ++slot)
        store(*nmbRemoteCells[slot].cell, nmbFunction(nullptr));
}

int nmbTableInitC(int variant)
{
    if (!isVariant(variant))
        return 1;
    fill(nmbPortable, variant);
    return 0;
}

int nmbTableInitVector(int variant)
{
    if (!isVariant(variant))
        return 1;
    fill(nmbVector, variant);
    return 0;
}

void nmbResetPointers()
{
    setPointers(nmbPortable, &nmbKernelCell::portable);
}

void nmbSetVectorPointers()
{
    uRNull();
    setPointers(nmbVector, &nmbKernelCell::vector);
}

void nmbTableSelectVector()
{
    for (int id = 0; id < NMB_ALL_IDS; ++id)
        if (nmbVector[id])
            store(choiceOf(id), uint32_t(NIMBRO_IMPL_VECTOR));
}
