// Removes an object from a picture and fills the hole with what surrounds it.
#ifndef TARU_IMAGE_REMOVAL_H
#define TARU_IMAGE_REMOVAL_H

#include "nimbro/export.h"
#include "taru/types.h"

namespace TARU {

class Context;

// Images and masks have the format TARU_COLOR_FOUR_CHANNELS, 4 channels and the same size. What the mask
// shows in pure green (0, 255, 0) is removed, whatever its fourth channel; pixels beside it may change a
// little too. The image keeps its own fourth channel. Time and memory grow with the rectangle around all
// marks: remove what lies far apart one by one. In images more than 32767 pixels wide or high, marks that lie
// far apart are refused with TARU_ERROR_UNSUPPORTED. A request that fails leaves the image as it was.
// Requests are carried out one after another; any thread may make them.
class NIMBRO_API ImageRemoval {
public:
    // Completes a request of Run_Async on a thread of the instance, which must not be deleted there. The
    // number is always 1 and the rectangle empty. The pointers are those given to newInstance and to
    // Run_Async.
    using Callback = void (*)(int status, unsigned int processed, _Image* image, _Rect rect, void* userData,
                              void* requestUserData);

    // Without a callback only Run can be used. Returns null on failure.
    static ImageRemoval* newInstance(Context* context, Callback callback, void* userData);
    // Completes the requests that were accepted. Takes null.
    static void deleteInstance(ImageRemoval* instance);

    // Returns when the image is done. The rectangle and the value have no effect.
    virtual Status Run(_Image* image, _Image* mask, _Rect* rect, int value) = 0;
    // Returns once the request is accepted; image and mask must stay until the callback. While five requests
    // are on their way, all others are refused with TARU_ERROR_IRC_QUEUE_FULL.
    virtual Status Run_Async(_Image* image, _Image* mask, int value, void* requestUserData) = 0;
    // Has no effect.
    virtual Status SetFlag() = 0;

    virtual ~ImageRemoval();
};

} // namespace TARU

#endif
