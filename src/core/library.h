// Look-up in libraries that are opened at run time.
#pragma once

#include "nimbro/core.h"

#include <cstring>

extern "C" {
// Memory that the DSP shares, when the remote library offers it.
NIMBRO_API extern void* (*nmbSharedMemAlloc_)(unsigned size, unsigned alignment);
NIMBRO_API extern int (*nmbSharedMemFree_)(void* block);
// Begins to take scratch buffers from the remote library when it offers all that it takes.
__attribute__((visibility("hidden"))) void nmbMemLoadRemoteScratch();
}

namespace nmb {

constexpr const char remoteLibraryName[] = "libnimbroopt.so";

// The address of a name in the library, null when the library doesn't have it. A library that links to this
// one would otherwise answer with our own export of the same name.
void* findIn(void* library, const char* name);

// Why the last look-up failed; never null.
const char* lookUpError();

template <class Function>
Function* findFunction(void* library, const char* name)
{
    return reinterpret_cast<Function*>(findIn(library, name));
}

// What the library's pointer variable of that name holds; null without the variable.
template <class Pointer>
Pointer readVariable(void* library, const char* name)
{
    Pointer value = nullptr;
    if (const void* variable = findIn(library, name))
        memcpy(&value, variable, sizeof value);
    return value;
}

} // namespace nmb
