/*
 * Queues cloning requests for a worker, whether the caller waits for the result or gets it through
 * a callback. Init fills the handle from the object and the mask, and a run is refused while the
 * handle has no region. Runs are checked on the caller's thread; later clone() prepares the target
 * and has it painted band by band, on the GPU or the CPU. The bands read the handle and the target
 * without a lock here, so Init mustn't be called while a request is pending.
 */
#include "taru/imageCloning.h"

#include "engine/base/requestWorker.h"
#include "engine/cloning/imageCloner.h"
#include "engine/editing/picture.h"
#include "engine/graph/strips.h"

namespace TARU {
namespace {

// Holds only the pointer, which is dereferenced when the worker reaches the request. After
// Run_Async the caller must keep the image alive until the callback.
struct _ICC_TargetTask {
    _Image* target;
    void* userData;
};

class ImageCloningImpl final : public ImageCloning {
public:
    ImageCloningImpl(Callback cbFunc, void* creationUserData) : callback_(cbFunc), userData_(creationUserData)
    {
    }

    Status Init(const _Image* pObject, const _Image* pMask, unsigned bFilledMask) override;
    Status Run(_Image* pTarget) override;
    Status Run_Async(_Image* pTarget, void* userData) override;

private:
    Status checkRun(const _Image* given) const;
    Status clone(const _Image& given);
    bool runOnGpu(uint32_t band);

    const Callback callback_;
    void* const userData_;
    CloningHandle handle_;
    // Set by clone() before the bands start, and constant while they run.
    _Image target_{};
    // Created on first use, and null when that has failed. If the driver threw an exception, the next run
    // tries again. Only the GPU's runner thread uses it.
    std::optional<std::unique_ptr<ImageCloner>> gpu_;
    zun::graph::Strips bands_{"Cloning Operation Node", cloningBands,
                              [this](uint32_t band, zun::graph::HardwareType hardware) {
                                  // A band that the GPU fails to paint is painted by the same call
                                  // on the processor, so a GPU failure costs time but leaves no
                                  // gap.
                                  if (hardware != zun::graph::hardwareGpu || !runOnGpu(band))
                                      taruImageCloningRun(target_, band, handle_);
                              },
                              zun::graph::hardwareCpu | zun::graph::hardwareGpu};
    // The last member, so that it finishes its requests before the members that they use are destroyed.
    RequestWorker<_ICC_TargetTask> worker_{5, [this](_ICC_TargetTask& task) { return clone(*task.target); },
                                           [this](Status status, _ICC_TargetTask& task) {
                                               callback_(int(status), task.target, userData_, task.userData);
                                           }};
};

Status ImageCloningImpl::Init(const _Image* pObject, const _Image* pMask, unsigned bFilledMask)
{
    Status status = checkPicture(pObject, "ImageCloning::Init", "pObject", " on 'pObject'");
    if (status == TARU_SUCCESS)
        status = checkPicture(pMask, "ImageCloning::Init", "pMask", " on 'pMask'");
    if (status != TARU_SUCCESS)
        return status;
    // Compared only now, because the checks above have ruled out null pointers.
    if (pObject->dimension.width != pMask->dimension.width ||
        pObject->dimension.height != pMask->dimension.height)
        return refuse(TARU_ERROR_ICC_SIZE,
                      "TARU::ImageCloning::Init - Dimensions of pObject and pMask should match");
    try {
        return taruImageCloningInit(*pObject, *pMask, bFilledMask, handle_);
    } catch (const std::bad_alloc&) {
        return refuse(TARU_ERROR_MALLOC, "TARU::ImageCloning::Init - Out of memory");
    }
}

Status ImageCloningImpl::checkRun(const _Image* given) const
{
    const Status status = checkPicture(given, "ImageCloning::Run", "pTarget", "");
    // An unusable target is reported first, even when Init is missing too.
    if (status == TARU_SUCCESS && !handle_.region)
        return refuse(TARU_ERROR_ICC_NOT_INIT,
                      "TARU::ImageCloning::Run - Session not initialized. Call 'Init' function first");
    return status;
}

Status refuseFull()
{
    return refuse(TARU_ERROR_ICC_QUEUE_FULL,
                  "TARU::ImageCloning::Run - Too many concurrent requests. Cloning queue is full.");
}

Status ImageCloningImpl::Run(_Image* pTarget)
{
    const Status status = checkRun(pTarget);
    if (status != TARU_SUCCESS)
        return status;
    // An empty result means that the request wasn't accepted; otherwise it holds the status from
    // clone().
    const std::optional<Status> result = worker_.submitAndWait({pTarget, nullptr});
    return result ? *result : refuseFull();
}

Status ImageCloningImpl::Run_Async(_Image* pTarget, void* callUserData)
{
    // Checked before the target, since without a callback the outcome couldn't be delivered.
    if (!callback_)
        return refuse(TARU_ERROR_NO_CALLBACK, "TARU::ImageCloning::Run_Async - Async function cannot be "
                                              "called without 'cbFunc' being registered");
    const Status status = checkRun(pTarget);
    if (status != TARU_SUCCESS)
        return status;
    // Success means only that the request is queued. The outcome of the cloning goes to the
    // callback.
    return worker_.submit({pTarget, callUserData}) ? TARU_SUCCESS : refuseFull();
}

Status ImageCloningImpl::clone(const _Image& given)
{
    if (!taruImageCloningSetTarget(given, handle_)) // a wrong size is logged, but not reported as a failure
        return TARU_SUCCESS;
    target_ = given;
    // A true result from the strips counts as failure.
    return bands_.run() ? TARU_ERROR_INTERNAL : TARU_SUCCESS;
}

bool ImageCloningImpl::runOnGpu(uint32_t band)
{
    // Lives until the return, so that it covers both the creation of the cloner and its use.
    const ClUse use;
    if (!use)
        return false;
    try {
        // The outer optional tells whether creation was tried, the inner pointer whether it
        // worked. A null pointer is thus kept and sends each later band to the processor, while an
        // exception leaves the optional empty.
        if (!gpu_)
            gpu_ = taruImageCloningCreateG();
        return *gpu_ && taruImageCloningRunG(target_, band, handle_, **gpu_);
    } catch (const std::exception& exception) { // from the driver, when it has no memory
        logFailure("Cloning on the GPU failed: %s", exception.what());
        return false;
    }
}

} // namespace

ImageCloning* ImageCloning::newInstance(Context* pTaruContext, Callback cbFunc, void* creationUserData)
{
    if (!pTaruContext) {
        logFailure("TARU::ImageCloning::newInstance - Invalid parameter 'pTaruContext'");
        return nullptr;
    }
    // The handler for bad_alloc must come first, because that class derives from std::exception.
    try {
        openCl(); // the driver mustn't still be loading on a runner when the process exits
        return new ImageCloningImpl(cbFunc, creationUserData);
    } catch (const std::bad_alloc&) {
        logFailure("TARU::ImageCloning::newInstance - Unable to initialize Image-Cloning (B)");
    } catch (const std::exception&) { // no thread
        logFailure("TARU::ImageCloning::newInstance - Unable to initialize Image-Cloning (A)");
    }
    return nullptr;
}

void ImageCloning::deleteInstance(ImageCloning* instance)
{
    // Null is allowed, as delete ignores it.
    delete instance;
}

} // namespace TARU
