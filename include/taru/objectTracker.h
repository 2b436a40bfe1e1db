// Follows objects through video frames, learns how they look, and finds them again when they were lost.
#ifndef TARU_OBJECT_TRACKER_H
#define TARU_OBJECT_TRACKER_H

#include "nimbro/export.h"
#include "taru/context.h"
#include "taru/types.h"

namespace TARU {

// The object's box in the frame, all 0 when it isn't there.
struct ObjectTrackerResult {
    uint32_t x;
    uint32_t y;
    uint32_t width;
    uint32_t height;
    uint32_t confidence; // 0 to 100
    uint32_t reserved;
};

enum ObjectTracker_Precision : uint32_t { TARU_OT_PRECISION_NORMAL = 0, TARU_OT_PRECISION_HIGH = 1 };

// Flags for registrations.
enum ObjectTracker_Flags : uint32_t {
    TARU_OT_POINT_START = 1,  // by point: begins a selection
    TARU_OT_POINT_FINISH = 2, // by point: this frame is the last one
    TARU_OT_KEEP_COLOR = 4    // for GetSaliencyMap
};

// A selection by point takes three frames: this is the status of those before the last.
constexpr Status TARU_OT_POINT_CONTINUES = static_cast<Status>(1);

// Frames have the dimension and the format given at creation, which is luma alone or one of the two with
// interleaved chroma. Up to five objects, each named by the handle that its registration gives, can be
// followed at a time. All operations may be called from any thread.
//
// An object's box must measure at least 16 pixels on each side in frames of up to 240 rows, 32 in those of up
// to 480, 64 up to 960, 96 up to 1080, and 128 in larger ones; for smaller objects hand over a part of the
// frame. It may not reach the frame's right or lower border.
//
// Learning runs beside the tracking. Where frames come faster than a camera's, as from a file, it falls
// behind: objects are lost more easily, and their boxes differ from run to run.
//
// Those with user data return as soon as the request is queued, and report through a callback: the image and
// the results must last until then. Five requests of a kind can wait. Callbacks may call every operation, but
// not delete the tracker, nor wait for other callbacks.
class NIMBRO_API ObjectTracker {
public:
    using TrackingCallback = void (*)(int status, ObjectTrackerResult* results, unsigned int count,
                                      void* userData, void* requestUserData);
    // The handle is 0 when no object was registered.
    using RegistrationCallback = void (*)(int status, unsigned int handle, void* userData,
                                          void* requestUserData);

    // Returns null on failure. Either callback may be null; the operations that report through it are then
    // refused.
    static ObjectTracker* newInstance(Context* pTaruContext, _ImageDimension sDimension, ColorFormat format,
                                      TrackingCallback tracking, RegistrationCallback registration,
                                      ObjectTracker_Precision precision, void* pUserData);
    // Deprecated: for frames without colour.
    static ObjectTracker* newInstance(Context* pTaruContext, _ImageDimension sDimension,
                                      TrackingCallback tracking, RegistrationCallback registration,
                                      ObjectTracker_Precision precision, void* pUserData);
    // Carries out what is queued first. Returns TARU_SUCCESS, for null too.
    static Status deleteInstance(ObjectTracker* tracker);

    virtual Status RegisterObject(_Image* pImage, _Rect ROI, unsigned int* pHandle, unsigned int flags) = 0;
    virtual Status RegisterObjectByPoint(_Image* pImage, int x, int y, unsigned int* pHandle,
                                         unsigned int flags) = 0;
    // Results come in the order of registration.
    virtual Status TrackObjects(_Image* pImage, ObjectTrackerResult* pResult, unsigned int nSize) = 0;
    // Results come in the order of pIndices, which holds up to five different handles.
    virtual Status TrackObjectsExt(_Image* pImage, unsigned int* pIndices, unsigned int nNumIndices,
                                   ObjectTrackerResult* pResult, unsigned int nSize) = 0;

    virtual Status RegisterObject(_Image* pImage, _Rect ROI, void* pUserData, unsigned int flags) = 0;
    virtual Status RegisterObjectByPoint(_Image* pImage, int x, int y, void* pUserData,
                                         unsigned int flags) = 0;
    virtual Status TrackObjects(_Image* pImage, ObjectTrackerResult* pResult, unsigned int nSize,
                                void* pUserData) = 0;
    virtual Status TrackObjectsExt(_Image* pImage, unsigned int* pIndices, unsigned int nNumIndices,
                                   ObjectTrackerResult* pResult, unsigned int nSize, void* pUserData) = 0;

    // Waits for the requests that name the object; from a tracking callback it is released behind them.
    virtual Status UnregisterObject(unsigned int handle) = 0;
    // Where the objects are that keep their colours, from 0 to 255 for each pixel of the last frame. The map
    // has its size and the stride of its first plane.
    virtual Status GetSaliencyMap(unsigned int* pIndices, unsigned int nNumIndices, _Image* pSaliencyMap) = 0;

    virtual ~ObjectTracker() = 0;
};

} // namespace TARU

#endif
