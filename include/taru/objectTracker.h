// Follows objects through a video, learns how they look, and finds them again after they were lost.
#ifndef TARU_OBJECT_TRACKER_H
#define TARU_OBJECT_TRACKER_H

#include "nimbro/export.h"
#include "taru/context.h"
#include "taru/types.h"

namespace TARU {

// The object's box in the frame. All values are 0 when the object isn't found.
struct ObjectTrackerResult {
    uint32_t x;
    uint32_t y;
    uint32_t width;
    uint32_t height;
    // From 0 to 100. If a box inside the object was registered, some 1 in 20 results with 50 or more is
    // wrong, but up to 1 in 3 where other things hide the object, above all similar ones. From 40 to 49 half
    // of the results are wrong, and below 40 most: treat the object as lost.
    uint32_t confidence;
    uint32_t reserved;
};

// The precision is passed on to the DSP. On the CPU both values give the same results at the same speed.
enum ObjectTracker_Precision : uint32_t { TARU_OT_PRECISION_NORMAL = 0, TARU_OT_PRECISION_HIGH = 1 };

// Flags for RegisterObject and RegisterObjectByPoint; combine them with |.
enum ObjectTracker_Flags : uint32_t {
    TARU_OT_POINT_START = 1,  // RegisterObjectByPoint: starts a new selection
    TARU_OT_POINT_FINISH = 2, // RegisterObjectByPoint: ends the selection with this frame
    TARU_OT_KEEP_COLOR = 4    // learns the object's colours, for GetSaliencyMap
};

// Returned by RegisterObjectByPoint while it needs more frames. A selection takes three: call it for the
// first one with TARU_OT_POINT_START, and for the next two without.
constexpr Status TARU_OT_POINT_CONTINUES = static_cast<Status>(1);

// Follows up to five objects at a time. Registering an object gives the handle that names it. All frames have
// the dimension and format given to newInstance: TARU_COLOR_LUMA or one of the two formats with chroma.
// Images with a smaller width, height or stride are refused with TARU_ERROR_INVALID_PARAM. Any thread may
// call any function.
//
// The size of an object's box is limited. The limits depend on the frame's height:
//
//     rows in the frame, up to        240   480   960   1080   more
//     each side, at least              16    32    64     96    128
//     shorter side, at most about     100   200   400    600    800
//
// The box may not touch the frame's right or lower border. For a larger object, reduce the frames. For a
// smaller one, pass only a part of each frame: the address of the part's first pixel, with the part's width
// and height and the whole frame's stride. If the frames have chroma, the part's first column x and row y
// must be even, and planeOffset[0] is stride * (rows in the frame - rows in the part - y / 2).
//
// The tracker learns how an object looks on a thread of its own, at the pace of a camera. When frames come
// faster, as from a file, learning falls behind: objects are lost more easily, and results differ from run to
// run.
//
// Functions with pUserData are asynchronous: they queue a request, return at once and report through a
// callback. The image and the array for results must stay valid until then. Five requests of each kind,
// tracking and registration, can wait. Callbacks may call any function, but not delete the tracker or wait
// for another callback.
class NIMBRO_API ObjectTracker {
public:
    // Reports the end of an asynchronous tracking request, with the status that the synchronous function
    // would have returned. "results" is the array that was given to the request, and "count" the number of
    // objects in it, or 0 on failure. "userData" is the pointer that was given to newInstance,
    // "requestUserData" the one that was given to the request.
    using TrackingCallback = void (*)(int status, ObjectTrackerResult* results, unsigned int count,
                                      void* userData, void* requestUserData);
    // Reports the end of an asynchronous registration, with the status that the synchronous function would
    // have returned. "handle" names the new object; it is 0 when none was registered. "userData" is the
    // pointer that was given to newInstance, "requestUserData" the one that was given to the request.
    using RegistrationCallback = void (*)(int status, unsigned int handle, void* userData,
                                          void* requestUserData);

    // Creates a tracker; null on failure. Either callback may be null: asynchronous functions that report
    // through it then return TARU_ERROR_NO_CALLBACK.
    static ObjectTracker* newInstance(Context* pTaruContext, _ImageDimension sDimension, ColorFormat format,
                                      TrackingCallback tracking, RegistrationCallback registration,
                                      ObjectTracker_Precision precision, void* pUserData);
    // Deprecated: creates a tracker for frames of the format TARU_COLOR_LUMA.
    static ObjectTracker* newInstance(Context* pTaruContext, _ImageDimension sDimension,
                                      TrackingCallback tracking, RegistrationCallback registration,
                                      ObjectTracker_Precision precision, void* pUserData);
    // Deletes a tracker after its queued requests are finished; null is allowed. Always returns TARU_SUCCESS.
    static Status deleteInstance(ObjectTracker* tracker);

    // Registers the object in the box ROI of a frame, and stores its handle.
    //
    // Give a box inside the object, with some 70 % of its width and height; the results show the same part of
    // it. The tracker also learns any background in the box, and may stay there when the object moves on. Of
    // the results with a confidence of 50 or more, 1 in 10 is wrong if the box just encloses the object, and
    // half of them are if it is a quarter wider and higher.
    //
    // Begin with a frame that shows the object: a box in a black one, as many films begin with, is accepted,
    // but then nothing is found.
    virtual Status RegisterObject(_Image* pImage, _Rect ROI, unsigned int* pHandle, unsigned int flags) = 0;
    // Registers the object at a point, and stores its handle. Call it for three frames, as
    // TARU_OT_POINT_CONTINUES says. The box reaches as far as the point's colour: if the object has
    // several colours, or those of its surroundings, use RegisterObject.
    virtual Status RegisterObjectByPoint(_Image* pImage, int x, int y, unsigned int* pHandle,
                                         unsigned int flags) = 0;
    // Finds all objects in the next frame. pResult[i] belongs to the i-th registered object; nSize is the
    // array's length.
    virtual Status TrackObjects(_Image* pImage, ObjectTrackerResult* pResult, unsigned int nSize) = 0;
    // Finds only the objects whose handles are in pIndices: at most five, each once. pResult[i] belongs to
    // pIndices[i].
    virtual Status TrackObjectsExt(_Image* pImage, unsigned int* pIndices, unsigned int nNumIndices,
                                   ObjectTrackerResult* pResult, unsigned int nSize) = 0;

    // Registers an object asynchronously.
    virtual Status RegisterObject(_Image* pImage, _Rect ROI, void* pUserData, unsigned int flags) = 0;
    // Registers the object at a point asynchronously. The callback gets TARU_OT_POINT_CONTINUES while more
    // frames are needed.
    virtual Status RegisterObjectByPoint(_Image* pImage, int x, int y, void* pUserData,
                                         unsigned int flags) = 0;
    // Finds all objects in the next frame asynchronously.
    virtual Status TrackObjects(_Image* pImage, ObjectTrackerResult* pResult, unsigned int nSize,
                                void* pUserData) = 0;
    // Finds the objects whose handles are in pIndices asynchronously.
    virtual Status TrackObjectsExt(_Image* pImage, unsigned int* pIndices, unsigned int nNumIndices,
                                   ObjectTrackerResult* pResult, unsigned int nSize, void* pUserData) = 0;

    // Removes the object, after waiting until no unfinished request names it. In a tracking callback it
    // returns at once instead, and the object is removed after those requests.
    virtual Status UnregisterObject(unsigned int handle) = 0;
    // Writes how probable it is for each pixel of the last frame that a listed object covers it, from 0 to
    // 255. Needs frames with chroma, and objects that were registered with TARU_OT_KEEP_COLOR. Fails when
    // none of these was found in the last frame. The map has the frames' size and the stride of their first
    // plane.
    virtual Status GetSaliencyMap(unsigned int* pIndices, unsigned int nNumIndices, _Image* pSaliencyMap) = 0;

    // Call deleteInstance instead of using delete.
    virtual ~ObjectTracker() = 0;
};

} // namespace TARU

#endif
