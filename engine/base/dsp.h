// The device's companion libraries, which run parts of the tracker and of image removal on the DSP. Buffers
// for them are device memory.
#pragma once

#include <cstdint>

struct MYRTrackerConfig;
struct myrImageLayout;

namespace TARU {

struct DspCompanions {
    // The engine's session on the DSP; what the numbers select is the companions' affair.
    void (*InitDsp)(int, int);
    void (*DeInitDsp)();

    // Leaves the handle null on failure.
    void (*taruMYRInitK)(const MYRTrackerConfig* config, const myrImageLayout* layout, void** handle);
    void (*taruMYRReleaseK)(void* handle);
    // Planes 1 and 2 are null for luma only; the plane size is in pixels.
    void (*taruMYRCreatePyramidsK)(void* handle, const uint8_t* plane0, const uint8_t* plane1,
                                   const uint8_t* plane2, uint32_t planeSize, void* frame,
                                   const myrImageLayout* layout);
    // Leaves the object id 0 on failure.
    void (*taruMYRRegisterObjectK)(void* handle, void* frame, uint32_t x, uint32_t y, uint32_t width,
                                   uint32_t height, uint32_t* object);
    void (*taruMYRUnregisterObjectK)(void* handle, uint32_t object);
    // Returns 0 on failure. A model or appearance of size 0 hasn't changed since the last call.
    int (*taruMYRTrackObjectsK)(void* handle, uint32_t object, void* frame, void* previousFrame,
                                float threshold, void* model, uint32_t modelSize, void* appearance,
                                uint32_t appearanceSize, void* state, uint32_t stateSize, void* detections,
                                uint32_t detectionsSize, uint32_t* detectionCount, uint32_t* found);

    // Return 0 on success.
    int (*taruMV_Init)(uint32_t width, uint32_t height, uint32_t stride, void** handle);
    int (*taruMVData_Init)(void** data, void* handle);
    void (*taruMV_Release)(void** handle);
    void (*taruMVData_Release)(void** data, void* dataAgain);

    // Does on its strip what the processor's update of the match field does.
    void (*__taruUpdateNNFK)(const uint8_t* plane0, const uint8_t* plane1, const uint8_t* plane2,
                             uint8_t* state, const uint8_t* valid, int16_t* match, float* distance,
                             const float* weights, int32_t width, int32_t height, int32_t radius,
                             const int32_t* targetRectangle, const int32_t* searchRectangle, int32_t firstRow,
                             int32_t lastRow, int32_t pass, uint32_t* generator);
};

// The companions, opened on first use; null where there are none. Tests put doubles here, nothing else writes
// it.
extern const DspCompanions* (*dspCompanions)();

// Finds them all, or returns false.
bool openDspCompanions(DspCompanions& found);

} // namespace TARU
