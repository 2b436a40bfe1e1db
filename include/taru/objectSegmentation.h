// Cuts objects out of a picture, from a few strokes on the object and beside it.
#ifndef TARU_OBJECT_SEGMENTATION_H
#define TARU_OBJECT_SEGMENTATION_H

#include "nimbro/export.h"
#include "taru/context.h"

namespace TARU {

// Strokes and masks are images of one channel, in any format, with the picture's size. In strokes 2 marks the
// object and 1 the background; other values mark nothing. In masks each pixel is 2 or 1.
//
// Any thread may call init and the runs. Runs are carried out one after another, in the order of the calls.
// Two kinds don't wait for earlier runs: a Run_Sync in a callback, and any run without strokes of both kinds.
class NIMBRO_API ObjectSegmentation {
public:
    // Reports the end of a Run_Async, on a thread of the instance, with the status that Run_Sync would have
    // returned. The last two parameters are the pointers that were given to newInstance and to Run_Async. A
    // callback may call init and start further runs, but not delete the instance.
    using Callback = void (*)(int status, void* creationUserData, void* callUserData);

    // Creates an instance. The callback may be null. Returns null for a null context, or when there is no
    // memory.
    static ObjectSegmentation* newInstance(Context* pTaruContext, Callback cbFunc, void* creationUserData);
    // Deletes an instance, after waiting until all accepted runs are carried out and reported. Null is
    // allowed.
    static void deleteInstance(ObjectSegmentation* instance);

    // Sets the picture for the runs that follow. A pixel has four bytes: blue, green, red and one that is
    // ignored.
    //
    // Returns at once, unless a run has yet to read the picture before: then it waits for that. The picture
    // is prepared on another thread, while the user draws strokes. Runs with strokes of both kinds wait until
    // it is ready. When the preparation fails, they return its status, such as TARU_ERROR_MALLOC. The pixels
    // must stay valid until a run that was called after this init has written its mask, another init has
    // succeeded, or the instance is deleted.
    virtual Status init(const _Image* image) = 0;

    // Cuts the object out: writes its mask. Pixels under a stroke get the stroke's value. When all strokes
    // are of one kind, so is the whole mask; without any stroke it is all 2. A run that fails leaves the mask
    // unchanged.
    virtual Status Run_Sync(const _Image* stroke, _Image* mask) = 0;
    // Cuts the object out as Run_Sync does, but returns at once, and reports when the mask is written. The
    // pixels of both images must stay valid until then. A second Run_Async is refused until the first is
    // reported. Without strokes of both kinds, the mask is already written on return, and there is no
    // callback; just after init, such a run takes as long as reading the picture.
    virtual Status Run_Async(const _Image* stroke, _Image* mask, void* userData) = 0;

    // Call deleteInstance instead of using delete.
    virtual ~ObjectSegmentation() = default;
};

} // namespace TARU

#endif
