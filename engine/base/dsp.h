// The device's companion libraries, which run parts of the tracker and of image removal on the DSP. Frames,
// models and results are exchanged in device memory (TARU_MEM_DEVICE).
#pragma once

#include <cstdint>

struct MYRTrackerConfig;
struct myrImageLayout;

namespace TARU {

struct DspCompanions {
    // Open and close the engine's session on the DSP. Only the companions know what the numbers mean.
    void (*InitDsp)(int, int);
    void (*DeInitDsp)();

    // Leaves the handle null on failure.
    void (*taruMYRInitK)(const MYRTrackerConfig* config, const myrImageLayout* layout, void** handle);
    void (*taruMYRReleaseK)(void* handle);
    // Planes 1 and 2 are null for frames without colour. planeSize is the number of pixels in a plane.
    void (*taruMYRCreatePyramidsK)(void* handle, const uint8_t* plane0, const uint8_t* plane1,
                                   const uint8_t* plane2, uint32_t planeSize, void* frame,
                                   const myrImageLayout* layout);
    // Leaves the object id 0 on failure.
    void (*taruMYRRegisterObjectK)(void* handle, void* frame, uint32_t x, uint32_t y, uint32_t width,
                                   uint32_t height, uint32_t* object);
    void (*taruMYRUnregisterObjectK)(void* handle, uint32_t object);
    // Returns 0 on failure. A modelSize or appearanceSize of 0 means: unchanged since the last call.
    int (*taruMYRTrackObjectsK)(void* handle, uint32_t object, void* frame, void* previousFrame,
                                float threshold, void* model, uint32_t modelSize, void* appearance,
                                uint32_t appearanceSize, void* state, uint32_t stateSize, void* detections,
                                uint32_t detectionsSize, uint32_t* detectionCount, uint32_t* found);

    // The companions' motion library. taruMV_Init and taruMVData_Init return 0 on success.
    int (*taruMV_Init)(uint32_t width, uint32_t height, uint32_t stride, void** handle);
    int (*taruMVData_Init)(void** data, void* handle);
    void (*taruMV_Release)(void** handle);
    void (*taruMVData_Release)(void** data, void* dataAgain);

    // Improves the patch matches of image removal in the rows from firstRow to lastRow, both included, with
    // the same result as ircUpdateNnf() on the CPU.
    void (*__taruUpdateNNFK)(const uint8_t* plane0, const uint8_t* plane1, const uint8_t* plane2,
                             uint8_t* state, const uint8_t* valid, int16_t* match, float* distance,
                             const float* weights, int32_t width, int32_t height, int32_t radius,
                             const int32_t* targetRectangle, const int32_t* searchRectangle, int32_t firstRow,
                             int32_t lastRow, int32_t pass, uint32_t* generator);
};

// Returns the functions of the device's companion libraries, which the first call opens, or null on a device
// without these libraries. Only tests change this pointer.
extern const DspCompanions* (*dspCompanions)();

// Returns false when a library or one of the functions is missing.
bool openDspCompanions(DspCompanions& found);

// Keeps the engine's session on the DSP open while a feature uses it.
class DspSession {
public:
    // "first" and "second" are the arguments of InitDsp. closeBefore says whether to call DeInitDsp first, in
    // case another feature has opened the session.
    struct Settings {
        int first, second;
        bool closeBefore;
    };

    // Opens the session if "wanted" is true and the device has the companion libraries.
    DspSession(bool wanted, const Settings& settings);
    // Closes the session on the DSP. There is only one: a feature that still uses it loses it, too.
    ~DspSession();
    DspSession(const DspSession&) = delete;
    DspSession& operator=(const DspSession&) = delete;

    // Null when the feature for which the session was opened runs on the CPU.
    const DspCompanions* get() const { return isUsed_ ? companions_ : nullptr; }
    void giveUp() { isUsed_ = false; }

private:
    const DspCompanions* const companions_;
    bool isUsed_;
};

} // namespace TARU
