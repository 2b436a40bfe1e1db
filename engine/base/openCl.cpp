#include "engine/base/openCl.h"

#include "core/library.h"
#include "core/platform.h"

#include <dlfcn.h>

namespace TARU {
namespace {

bool open(OpenCl& found)
{
    void* library = nullptr;
    for (const char* name : {"libOpenCL.so", "libOpenCL.so.1"})
        if (!library)
            library = nmb::platform.dlopen(name, RTLD_NOW | RTLD_LOCAL);
    if (!library)
        return false;
    bool complete = true;
#define TARU_CL_FIND(function)                                                                               \
    found.function = nmb::findFunction<std::remove_pointer_t<decltype(found.function)>>(library, #function); \
    complete &= found.function != nullptr;
    TARU_CL_FUNCTIONS(TARU_CL_FIND)
#undef TARU_CL_FIND
    return complete;
}

} // namespace

const OpenCl* (*openCl)() = []() -> const OpenCl* {
    static OpenCl functions;
    static const bool complete = open(functions);
    return complete ? &functions : nullptr;
};

} // namespace TARU
