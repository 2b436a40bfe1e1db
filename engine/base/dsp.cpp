/*
 * Finds the functions of the DSP companion libraries and brackets a feature's use of them with
 * InitDsp and DeInitDsp. DspSession gets the function table through the dspCompanions pointer,
 * which yields null unless every library and function was found, so a feature never works with a
 * partly filled table.
 */
#include "engine/base/dsp.h"

#include "core/library.h"
#include "core/platform.h"

#include <dlfcn.h>
#include <iterator>

namespace TARU {

bool openDspCompanions(DspCompanions& found)
{
    // libtaru_stub and libtaru_mv call functions of libkorarpc without linking to it, so it is loaded first.
    constexpr const char* names[] = {"libkorarpc.so", "libtaru_stub.so", "libtaru_mv.so"};
    void* libraries[std::size(names)];
    for (size_t i = 0; i < std::size(names); ++i) {
        libraries[i] = nmb::platform.dlopen(names[i], RTLD_NOW | RTLD_GLOBAL);
        if (!libraries[i])
            return false;
    }
    const auto find = [&]<class Function>(Function*& function, const char* name) {
        function = nullptr;
        // Starts at 1 because libkorarpc only serves the other two libraries. If both of these
        // export a name, libtaru_stub wins.
        for (size_t i = 1; i < std::size(names) && !function; ++i)
            function = nmb::findFunction<Function>(libraries[i], name);
        return function != nullptr;
    };
    return find(found.InitDsp, "_ZN4TARU7InitDspEii") && find(found.DeInitDsp, "_ZN4TARU9DeInitDspEv") &&
           find(found.taruMYRInitK, "taruMYRInitK") && find(found.taruMYRReleaseK, "taruMYRReleaseK") &&
           find(found.taruMYRCreatePyramidsK, "taruMYRCreatePyramidsK") &&
           find(found.taruMYRRegisterObjectK, "taruMYRRegisterObjectK") &&
           find(found.taruMYRUnregisterObjectK, "taruMYRUnregisterObjectK") &&
           find(found.taruMYRTrackObjectsK, "taruMYRTrackObjectsK") &&
           find(found.taruMV_Init, "taruMV_Init") && find(found.taruMVData_Init, "taruMVData_Init") &&
           find(found.taruMV_Release, "taruMV_Release") &&
           find(found.taruMVData_Release, "taruMVData_Release") &&
           find(found.__taruUpdateNNFK, "__taruUpdateNNFK");
}

const DspCompanions* (*dspCompanions)() = []() -> const DspCompanions* {
    // The static locals make the first call do the loading while other threads wait for it. A
    // failure is remembered as well and not tried again.
    static DspCompanions companions;
    static const bool complete = openDspCompanions(companions);
    return complete ? &companions : nullptr;
};

DspSession::DspSession(bool wanted, const Settings& settings)
    : companions_(dspCompanions()), isUsed_(wanted && companions_)
{
    if (!isUsed_)
        return;
    if (settings.closeBefore)
        companions_->DeInitDsp();
    companions_->InitDsp(settings.first, settings.second);
}

DspSession::~DspSession()
{
    // Tests companions_ and not isUsed_, because giveUp() clears isUsed_ but leaves the session
    // open on the DSP.
    if (companions_)
        companions_->DeInitDsp();
}

} // namespace TARU
