// Pastes an object into pictures so that its colours blend in.
#ifndef TARU_IMAGE_CLONING_H
#define TARU_IMAGE_CLONING_H

#include "nimbro/export.h"
#include "taru/context.h"

namespace TARU {

// All images have the format TARU_COLOR_FOUR_CHANNELS. The fourth channel of a target never changes.
//
// Any thread may call Run and Run_Async. The runs are carried out one after another, in the order of the
// calls. At most five may wait or run at a time: a sixth is refused with TARU_ERROR_ICC_QUEUE_FULL.
class NIMBRO_API ImageCloning {
public:
    // Reports the end of a Run_Async, on a thread of the instance, with the status that Run would have
    // returned. The last two parameters are the pointers that were given to newInstance and to Run_Async. The
    // returned value is ignored. A callback may start further runs, but not delete the instance.
    using Callback = int (*)(int status, _Image* pTarget, void* creationUserData, void* callUserData);

    // Creates an instance. Without a callback, Run_Async is refused. Returns null for a null context, or when
    // there is no memory.
    static ImageCloning* newInstance(Context* pTaruContext, Callback cbFunc, void* creationUserData);
    // Deletes an instance, after waiting until all accepted runs are carried out and reported. Null is
    // allowed.
    static void deleteInstance(ImageCloning* instance);

    // Sets the object for the runs that follow. pObject is a picture of the targets' size, with the object at
    // the place where it is to appear. pMask has the same size and marks the object's region in pure green
    // (0, 255, 0): the whole region, or only its closed outline when bFilledMask is 0.
    //
    // The region must be one connected piece: further pieces are pasted too, but don't blend in. Let it
    // include a little of the object's surroundings: along its border the picture takes the target's colours,
    // which would discolour an object that reaches the border.
    //
    // The pixels of pObject are read by every run: keep them until another Init has succeeded or the instance
    // is deleted. Those of pMask are read only during the call. Don't call Init while runs are queued.
    //
    // When arguments are refused, the previous object stays. When the mask has no region or there is no
    // memory, no object is left, and runs return TARU_ERROR_ICC_NOT_INIT.
    virtual Status Init(const _Image* pObject, const _Image* pMask, unsigned bFilledMask) = 0;

    // Pastes the object into the target. A target whose size or row stride differs from pObject's stays
    // unchanged: this is logged, but the status is TARU_SUCCESS.
    //
    // Init and Run read every pixel of their pictures. To save time when the object is small, describe only
    // the part of the target around it: the address of the part's first pixel, the part's width and height,
    // and the whole target's stride. pObject must then have the same size and stride; pMask only needs the
    // same size. A GPU takes only packed rows: parts narrower than the picture are left to the CPU.
    virtual Status Run(_Image* pTarget) = 0;
    // Pastes the object as Run does, but returns at once. The target's record and pixels must stay valid
    // until the callback.
    virtual Status Run_Async(_Image* pTarget, void* userData) = 0;

    // Call deleteInstance instead of using delete.
    virtual ~ImageCloning() = default;
};

} // namespace TARU

#endif
