#include "engine/base/dsp.h"

#include "tests/fakes.h"

#include <dlfcn.h>
#include <iterator>

using namespace TARU;

namespace {

// The companions' functions in the order of DspCompanions, each with the function of libm that the fake
// libraries return for it. A function of this program wouldn't do: the look-up ignores what it finds in the
// program itself.
constexpr const char* companions[][2] = {{"_ZN4TARU7InitDspEii", "sin"},
                                         {"_ZN4TARU9DeInitDspEv", "cos"},
                                         {"taruMYRInitK", "tan"},
                                         {"taruMYRReleaseK", "asin"},
                                         {"taruMYRCreatePyramidsK", "acos"},
                                         {"taruMYRRegisterObjectK", "atan"},
                                         {"taruMYRUnregisterObjectK", "sinh"},
                                         {"taruMYRTrackObjectsK", "cosh"},
                                         {"taruMV_Init", "tanh"},
                                         {"taruMVData_Init", "exp"},
                                         {"taruMV_Release", "log"},
                                         {"taruMVData_Release", "erf"},
                                         {"__taruUpdateNNFK", "cbrt"}};
static_assert(sizeof(DspCompanions) == std::size(companions) * sizeof(void*));

void* library(const char* path, int)
{
    return const_cast<char*>(path);
}

void* standFor(const char* companion)
{
    for (const auto& [name, function] : companions)
        if (!strcmp(name, companion))
            return dlsym(dlopen("libm.so.6", RTLD_NOW), function);
    return nullptr;
}

void* functionOf(void* library, const char* name)
{
    const bool inMotion = strstr(name, "taruMV");
    return strcmp(static_cast<char*>(library), inMotion ? "libtaru_mv.so" : "libtaru_stub.so")
               ? nullptr
               : standFor(name);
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
    void* addresses[std::size(companions)];
    memcpy(addresses, &found, sizeof found);
    for (size_t i = 0; i < std::size(companions); ++i)
        EXPECT_EQ(addresses[i], standFor(companions[i][0])) << companions[i][0];

    nmb::platform.dlsym = [](void* library, const char* name) {
        return strcmp(name, "taruMYRReleaseK") ? functionOf(library, name) : nullptr;
    };
    EXPECT_FALSE(openDspCompanions(found));
}
