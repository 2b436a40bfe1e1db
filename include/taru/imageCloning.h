// Pastes an object into pictures so that its colours blend in.
#ifndef TARU_IMAGE_CLONING_H
#define TARU_IMAGE_CLONING_H

#include "nimbro/export.h"
#include "taru/context.h"

namespace TARU {

// All images have TARU_COLOR_FOUR_CHANNELS; the fourth channel is never changed. Runs are carried out one
// after another, in their order. At most five can wait or run at a time: one more is refused with
// TARU_ERROR_ICC_QUEUE_FULL.
class NIMBRO_API ImageCloning {
public:
    // Called on a thread of the instance. The status is that of Run; what it returns is ignored. Run works
    // here too, but the instance can't be deleted here.
    using Callback = int (*)(int status, _Image* pTarget, void* creationUserData, void* callUserData);

    // Without a callback there is only Run. Returns null for a null context, or without memory.
    static ImageCloning* newInstance(Context* pTaruContext, Callback cbFunc, void* creationUserData);
    // Finishes what was asked for, with all callbacks. Takes null.
    static void deleteInstance(ImageCloning* instance);

    // The object's picture has the size of the targets, with the object where it is to appear. In the mask,
    // of the same size, its region is pure green (0, 255, 0), in one piece: a second one is pasted too, but
    // doesn't blend in. The region includes a little of what surrounds the object: an object that reaches its
    // edge turns pale, because there it takes the target's colours. With a bFilledMask of 0 only the region's
    // outline is green, as a closed line. The object's pixels must stay until the next Init has succeeded or
    // the instance is deleted; the mask is read once. Not while runs are queued. After a failure the object
    // of before remains.
    virtual Status Init(const _Image* pObject, const _Image* pMask, unsigned bFilledMask) = 0;

    // Paints the object into the target. A target with another size or row stride than the object's picture
    // stays as it is: that is logged, and no failure. For a small object in a large picture, hand over the
    // part around it as a target of its own, and object and mask with the same stride.
    virtual Status Run(_Image* pTarget) = 0;
    // Returns at once. The target's record and pixels must stay until the callback.
    virtual Status Run_Async(_Image* pTarget, void* userData) = 0;

    virtual ~ImageCloning() = default;
};

} // namespace TARU

#endif
