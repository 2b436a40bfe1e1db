// Cuts objects out of a picture, from a few strokes on the object and beside it.
#ifndef TARU_OBJECT_SEGMENTATION_H
#define TARU_OBJECT_SEGMENTATION_H

#include "nimbro/export.h"
#include "taru/context.h"

namespace TARU {

// Strokes and masks have one channel and the picture's size; their colour format doesn't matter. In strokes 2
// marks the object and 1 what isn't, other values nothing. In masks every pixel is 2 or 1.
//
// Set-ups and runs are carried out one after another, in their order.
class NIMBRO_API ObjectSegmentation {
public:
    // Called on a thread of the instance. The status is that of Run_Sync. Both runs and init work here, but
    // the instance can't be deleted here.
    using Callback = void (*)(int status, void* creationUserData, void* callUserData);

    // The callback may be null. Returns null for a null context, or without memory.
    static ObjectSegmentation* newInstance(Context* pTaruContext, Callback cbFunc, void* creationUserData);
    // Finishes what was asked for, with all callbacks. Takes null.
    static void deleteInstance(ObjectSegmentation* instance);

    // Takes a picture of four channels, in the order blue, green, red, any. Returns at once and prepares the
    // picture while the user draws strokes; runs wait for it. The pixels must stay until the next init has
    // succeeded or the instance is deleted. When it fails, runs return its status: TARU_ERROR_MALLOC without
    // memory.
    virtual Status init(const _Image* image) = 0;

    // Writes the mask; strokes always keep their side. With strokes of one kind only, all is of that kind;
    // with none, all is the object's. After a failure the mask is as it was.
    virtual Status Run_Sync(const _Image* stroke, _Image* mask) = 0;
    // Returns at once, and calls back when the mask is written; one at a time. The pixels must stay until
    // then. Without strokes of both kinds the mask is written on return, and nothing is called back.
    virtual Status Run_Async(const _Image* stroke, _Image* mask, void* userData) = 0;

    virtual ~ObjectSegmentation() = default;
};

} // namespace TARU

#endif
