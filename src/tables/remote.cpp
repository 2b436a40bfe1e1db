// Opens the optional remote library, and takes DSP and GPU implementations from it.
#include "core/library.h"
#include "core/log.h"
#include "core/platform.h"
#include "tables/tables.h"

#include <atomic>
#include <cstdio>
#include <dlfcn.h>

using nmb::findFunction;
using nmb::lookUpError;

namespace {

std::atomic<void*> nmbRemoteLibHandle;

template <class... Arguments>
void logMissing(int priority, const char* format, Arguments... arguments)
{
    nmb::logPrint(priority, nmb::libraryTag, format, arguments...);
}

// The dispatch tables may point into the remote library until the program ends. Opening it once more keeps
// its code loaded when nmbRemoteLibClean closes it.
void keepLoaded()
{
    static void* const reference = nmb::platform.dlopen(nmb::remoteLibraryName, RTLD_NOW | RTLD_LOCAL);
    (void)reference;
}

// Calls the remote library's function "name" and returns its result; 0 without the library or the function.
template <class... Arguments>
int forward(const char* name, Arguments... arguments)
{
    void* library = nmbCheckRemoteLibPresent();
    const auto entry = library ? findFunction<int(Arguments...)>(library, name) : nullptr;
    return entry ? entry(arguments...) : 0;
}

// The major version: 1 for "1.5.0"; -1 for a text that isn't a version.
int majorOf(const char* version)
{
    int major, minor, patch;
    return sscanf(version, "%d.%d.%d", &major, &minor, &patch) == 3 ? major : -1;
}

// Sets "cell", a pointer of this library, to the function that the remote library offers in its pointer
// variable "name". Does nothing when that variable is missing or null.
template <class Function>
void install(Function*& cell, void* library, const char* name)
{
    if (Function* offered = nmb::readVariable<Function*>(library, name)) {
        keepLoaded();
        __atomic_store_n(&cell, offered, __ATOMIC_RELEASE);
    }
}

// Calls the remote library's function uKTable (for the DSP) or uGTable (GPU), which enters its
// implementations in the dispatch tables and chooses them.
int applyModeTable(void* library, const char* name, NMB_FUNC_MANAGER* manager, int variant)
{
    if (const auto table = findFunction<int(NMB_FUNC_MANAGER*, int)>(library, name))
        return table(manager, variant);
    logMissing(nmb::logError, "pTableFn %s %x %s", name, 0, lookUpError());
    return 0;
}

} // namespace

void* nmbCheckRemoteLibPresent()
{
    if (!nmbRemoteLibHandle)
        nmbRemoteLibHandle = nmb::platform.dlopen(nmb::remoteLibraryName, RTLD_NOW | RTLD_LOCAL);
    return nmbRemoteLibHandle;
}

int nmbCheckRemoteLibSupport()
{
    void* library = nmbCheckRemoteLibPresent();
    if (!library)
        return 0;
    // The ninth byte stays 0: nmbGetVersion() of the remote library may fill the 8 that it gets without a
    // terminating zero.
    char own[9] = "", remote[9] = "";
    nmbGetVersion(own, 8);
    if (const auto version = findFunction<void(char*, unsigned)>(library, "nmbGetVersion"))
        version(remote, 8);
    const int major = majorOf(remote);
    return major >= 0 && major == majorOf(own);
}

unsigned nmbRemoteLibAvailableHWComponent(nmbOperationMode mode)
{
    void* library = nmbCheckRemoteLibPresent();
    if (!library)
        return 0;
    unsigned bits = 0;
    if (const auto component = findFunction<unsigned(int)>(library, "nmbAvailableHWComponent")) {
        bits = component(mode);
    } else {
        logMissing(nmb::logDebug, "Warning: AvailableHwComponent is %x. %s", 0, lookUpError());
        if (const auto hardware = findFunction<unsigned()>(library, "nmbAvailableHardware"))
            bits = hardware();
        else
            logMissing(nmb::logError, "Error: AvailableHw is %x. %s", 0, lookUpError());
    }
    install(nmbSharedMemAlloc_, library, "nmbSharedMemAllocR_");
    install(nmbSharedMemFree_, library, "nmbSharedMemFreeR_");
    return bits;
}

unsigned nmbTableHWInitRemote(NMB_FUNC_MANAGER* manager)
{
    if (!manager)
        return 1;
    const unsigned hardware = nmbAvailableHardware(nmbModePerformance);
    void* library = nmbCheckRemoteLibPresent();
    if (!library)
        return 0;
    keepLoaded();
    unsigned sum = 0;
    if (const auto initialize =
            findFunction<int(NMB_FUNC_MANAGER*)>(library, "nmbInitializeMasterFuncManager"))
        sum = initialize(manager);
    else
        logMissing(nmb::logError, "pnmbInitializeMasterFuncManagerFn NULL %s\n", lookUpError());
    if (hardware & NIMBRO_HW_DSP)
        sum += applyModeTable(library, "uKTable", manager, NIMBRO_IMPL_DSP);
    if (hardware & NIMBRO_HW_GPU)
        sum += applyModeTable(library, "uGTable", manager, NIMBRO_IMPL_GPU);
    return sum;
}

void nmbTableBindRemote(int mode, int variant)
{
    void* library = nmbCheckRemoteLibPresent();
    if (!library)
        return;
    keepLoaded();
    if (const auto initialize = findFunction<int(int)>(library, "nmbInitRemoteLib"))
        initialize(mode);
    else
        logMissing(nmb::logError, "Error: uR pInitFn NULL. %s", lookUpError());

    for (int slot = 0; slot < NMB_PUBLISHED_CELLS; ++slot) {
        const nmbRemoteCell& remote = nmbRemoteCells[slot];
        const auto offered = nmb::readVariable<nmbFunction>(library, remote.name);
        if (!offered)
            continue;
        const bool internal = remote.id >= NIMBRO_TABLE_IDS;
        const int id = internal ? remote.id - NIMBRO_TABLE_IDS : remote.id;
        nmbFunction* entries = internal ? nmbInternalFuncTable : nmbFuncTable;
        uint32_t* choices = internal ? nmbInternalImplTable : nmbImplTable;
        __atomic_store_n(&entries[NIMBRO_IMPLS * id + variant], offered, __ATOMIC_RELEASE);
        __atomic_store_n(&choices[id], variant, __ATOMIC_RELEASE);
    }
}

void nmbRemoteLibClean()
{
    if (void* library = nmbRemoteLibHandle.exchange(nullptr))
        nmb::platform.dlclose(library);
}

int nmbCleanUp()
{
    return forward("nmbCleanUp");
}

int nmbSelectKORAXMode(unsigned mode)
{
    return forward("nmbSelectKORAXMode", mode);
}

int nmbKXGetClk()
{
    return forward("nmbKXGetClk");
}
