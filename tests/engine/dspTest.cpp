#include "engine/base/dsp.h"

#include "tests/fakes.h"

#include <dlfcn.h>

using namespace TARU;

namespace {

void* library(const char* path, int)
{
    return const_cast<char*>(path);
}

// Stand for the functions; what belongs to this program itself wouldn't count as found.
void* const tracking = dlsym(dlopen("libm.so.6", RTLD_NOW), "cbrt");
void* const motion = dlsym(dlopen("libm.so.6", RTLD_NOW), "erf");

void* functionOf(void* library, const char* name)
{
    const bool inMotion = strstr(name, "taruMV");
    if (strcmp(static_cast<char*>(library), inMotion ? "libtaru_mv.so" : "libtaru_stub.so"))
        return nullptr;
    return inMotion ? motion : tracking;
}

} // namespace

TEST(Dsp, HasNoCompanionsOnAHost)
{
    EXPECT_EQ(dspCompanions(), nullptr);
}

TEST(Dsp, FindsEachCompanionOrNone)
{
    PlatformScope platform;
    DspCompanions found;
    nmb::platform.dlopen = library;
    nmb::platform.dlsym = functionOf;
    ASSERT_TRUE(openDspCompanions(found));
    EXPECT_EQ(reinterpret_cast<void*>(found.taruMVData_Init), motion);
    EXPECT_EQ(reinterpret_cast<void*>(found.InitDsp), tracking);

    nmb::platform.dlsym = [](void* library, const char* name) {
        return strcmp(name, "taruMYRReleaseK") ? functionOf(library, name) : nullptr;
    };
    EXPECT_FALSE(openDspCompanions(found));
}
