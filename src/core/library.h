// Finds functions and variables in libraries that are opened at run time.
#pragma once

#include "nimbro/core.h"

#include <cstring>

extern "C" {
// The remote library's functions for memory that CPU and DSP share; null without them.
NIMBRO_API extern void* (*nmbSharedMemAlloc_)(unsigned size, unsigned alignment);
NIMBRO_API extern int (*nmbSharedMemFree_)(void* block);
// Makes scratch buffers come from the remote library from now on, if it has all three functions: for aligned
// buffers, for unaligned ones, and to release them.
__attribute__((visibility("hidden"))) void nmbMemLoadRemoteScratch();
}

namespace nmb {

constexpr const char remoteLibraryName[] = "libnimbroopt.so";

// The address of a function or variable in the library; null if the library itself doesn't define it. dlsym
// alone would also find our own exports, because other libraries link to this one.
void* findIn(void* library, const char* name);

// Why the last findIn() found nothing; never null.
const char* lookUpError();

template <class Function>
Function* findFunction(void* library, const char* name)
{
    return reinterpret_cast<Function*>(findIn(library, name));
}

// The value of the library's pointer variable with that name; null without the variable.
template <class Pointer>
Pointer readVariable(void* library, const char* name)
{
    Pointer value = nullptr;
    if (const void* variable = findIn(library, name))
        memcpy(&value, variable, sizeof value);
    return value;
}

} // namespace nmb
