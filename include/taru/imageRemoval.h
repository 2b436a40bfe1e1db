// Removes an object from a picture and fills the hole with what surrounds it.
#ifndef TARU_IMAGE_REMOVAL_H
#define TARU_IMAGE_REMOVAL_H

#include "nimbro/export.h"
#include "taru/types.h"

namespace TARU {

class Context;

// An image and its mask have the same size, 4 channels and the format TARU_COLOR_FOUR_CHANNELS. Pixels that
// are pure green (0, 255, 0) in the mask are removed from the image; pixels next to them may change a little
// too. The fourth channel is ignored in the mask and never changes in the image.
//
// Time and memory grow with the rectangle around all marks: remove objects that lie far apart in separate
// requests. When that rectangle and its surroundings are more than 32767 pixels wide or high, the request
// fails with TARU_ERROR_UNSUPPORTED. A request that fails leaves the image unchanged.
//
// Any thread may make requests. They are carried out one after another.
class NIMBRO_API ImageRemoval {
public:
    // Reports the end of a Run_Async, on a thread of the instance, with the status that Run would have
    // returned. "processed" is always 1 and "rect" all 0. The last two parameters are the pointers that were
    // given to newInstance and to Run_Async. A callback may make further requests, but not delete the
    // instance.
    using Callback = void (*)(int status, unsigned int processed, _Image* image, _Rect rect, void* userData,
                              void* requestUserData);

    // Creates an instance. Without a callback, Run_Async is refused. Returns null for a null context, or when
    // there is no memory.
    static ImageRemoval* newInstance(Context* context, Callback callback, void* userData);
    // Deletes an instance, after waiting until all accepted requests are carried out and reported. Null is
    // allowed.
    static void deleteInstance(ImageRemoval* instance);

    // Removes the marked object, and returns when it is done. "rect" and "value" have no effect.
    virtual Status Run(_Image* image, _Image* mask, _Rect* rect, int value) = 0;
    // Removes the marked object as Run does, but returns at once. Image and mask must stay valid until the
    // callback. At most five requests may wait or run at a time: a sixth, also of Run, is refused with
    // TARU_ERROR_IRC_QUEUE_FULL.
    virtual Status Run_Async(_Image* image, _Image* mask, int value, void* requestUserData) = 0;
    // Does nothing.
    virtual Status SetFlag() = 0;

    // Call deleteInstance instead of using delete.
    virtual ~ImageRemoval();
};

} // namespace TARU

#endif
