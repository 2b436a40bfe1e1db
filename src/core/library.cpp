#include "core/library.h"

#include "core/platform.h"

#include <dlfcn.h>

namespace nmb {

void* findIn(void* library, const char* name)
{
    void* address = platform.dlsym(library, name);
    Dl_info found, own;
    if (address && dladdr(address, &found) && dladdr(remoteLibraryName, &own) &&
        found.dli_fbase == own.dli_fbase)
        return nullptr;
    return address;
}

const char* lookUpError()
{
    const char* error = platform.dlerror();
    return error ? error : "not in the library";
}

} // namespace nmb
