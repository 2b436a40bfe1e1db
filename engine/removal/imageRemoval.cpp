/*
 * Takes requests to fill the masked part of a picture and passes them to a worker, either waiting
 * for the result or leaving it to the callback. Pictures are checked before they are queued, so
 * bad arguments are refused at once. For each request the worker builds an IrcContext, lets it
 * fill the hole and then has it write the colours back into the caller's picture. The DSP session
 * is shared by all requests of an instance.
 */
#include "taru/imageRemoval.h"

#include "engine/base/context.h"
#include "engine/base/requestWorker.h"
#include "engine/editing/picture.h"
#include "engine/removal/ircContext.h"

#include <new>
#include <stdexcept>

namespace TARU {
namespace {

bool wantsDsp(OperationMode mode)
{
    return mode == TARU_MODE_DSP_GPU || mode == TARU_MODE_DSP || mode == TARU_MODE_DSP_ONLY;
}

class ImageRemovalImplCpu final : public ImageRemoval {
public:
    ImageRemovalImplCpu(Callback callback, void* userData, OperationMode mode)
        : callback_(callback), userData_(userData),
          dsp_(wantsDsp(mode), {.first = 800, .second = 240, .closeBefore = false}),
          worker_(
              5, [this](Request& request) { return remove(request); },
              [this](Status status, Request& request) { report(status, request); })
    {
    }

    Status Run(_Image* image, _Image* mask, _Rect*, int) override;
    Status Run_Async(_Image* image, _Image* mask, int, void* requestUserData) override;
    Status SetFlag() override { return TARU_SUCCESS; }

private:
    // Holds bare pointers: both pictures must stay valid and unchanged by the caller until the
    // request is done.
    struct Request {
        _Image* image;
        _Image* mask;
        void* userData;
    };

    Status remove(Request& request);
    std::unique_ptr<IrcContext> prepare(const Request& request);
    void report(Status status, Request& request)
    {
        callback_(int(status), 1, request.image, _Rect{}, userData_, request.userData);
    }

    const Callback callback_;
    void* const userData_;
    DspSession dsp_;
    // The last member, so that it finishes its requests before the members that they use are destroyed.
    RequestWorker<Request> worker_;
};

Status check(const _Image* image, const _Image* mask)
{
    constexpr char operation[] = "ImageRemoval::Run";
    Status status = checkPicture(image, operation, "pImage", " on 'pImage'");
    if (status == TARU_SUCCESS)
        status = checkPicture(mask, operation, "pMask", " on 'pMask'");
    if (status != TARU_SUCCESS)
        return status;
    // IrcContext takes width and height from the image alone and reads the mask at the same
    // coordinates, so a smaller mask would be read past its end.
    if (image->dimension.width != mask->dimension.width || image->dimension.height != mask->dimension.height)
        return refuse(TARU_ERROR_IRC_SIZE,
                      "TARU::ImageRemoval::Run - Dimensions of pObject and pMask should match");
    return TARU_SUCCESS;
}

Status refuseFull()
{
    return refuse(TARU_ERROR_IRC_QUEUE_FULL,
                  "TARU::ImageRemoval::Run - Too many concurrent requests. Removal queue is full.");
}

// The rectangle and the number are ignored: the mask alone tells where the hole is.
Status ImageRemovalImplCpu::Run(_Image* image, _Image* mask, _Rect*, int)
{
    if (const Status status = check(image, mask))
        return status;
    // Empty when the queue didn't take the request, as opposed to one that ran and failed.
    const std::optional<Status> status = worker_.submitAndWait({image, mask, nullptr});
    return status ? *status : refuseFull();
}

Status ImageRemovalImplCpu::Run_Async(_Image* image, _Image* mask, int, void* requestUserData)
{
    if (!callback_)
        return refuse(TARU_ERROR_NO_CALLBACK, "TARU::ImageRemoval::Run_Async - Async function cannot be "
                                              "called without 'cbFunc' being registered");
    if (const Status status = check(image, mask))
        return status;
    // Success only means that the request is queued; its outcome goes to the callback.
    return worker_.submit({image, mask, requestUserData}) ? TARU_SUCCESS : refuseFull();
}

std::unique_ptr<IrcContext> ImageRemovalImplCpu::prepare(const Request& request)
{
    // The constructor allocates the device memory and only reads the pictures, so after a failure
    // it can start afresh without the DSP. If memory is short again, remove() catches the
    // exception.
    if (dsp_.get())
        try {
            return std::make_unique<IrcContext>(*request.image, *request.mask, dsp_.get());
        } catch (const std::bad_alloc&) { // without device memory the DSP isn't tried again
            dsp_.giveUp();
        }
    return std::make_unique<IrcContext>(*request.image, *request.mask, nullptr);
}

// The picture is written only after fill() has returned, so a request that runs out of memory or
// is too large leaves it as it was. A mask without marked pixels succeeds and changes nothing.
Status ImageRemovalImplCpu::remove(Request& request)
{
    try {
        const std::unique_ptr<IrcContext> context = prepare(request);
        context->fill();
        context->writeTo(*request.image);
        return TARU_SUCCESS;
    } catch (const std::bad_alloc&) {
        logFailure("TARU::ImageRemoval: Cannot allocate memory.\n");
        return TARU_ERROR_MALLOC;
    } catch (const std::length_error& error) {
        logFailure("TARU::ImageRemoval: %s", error.what());
        return TARU_ERROR_UNSUPPORTED;
    }
}

} // namespace

ImageRemoval::~ImageRemoval() = default;

ImageRemoval* ImageRemoval::newInstance(Context* context, Callback callback, void* userData)
{
    if (!context) {
        logFailure("TARU::ImageRemoval::newInstance - Invalid parameter 'pTaruContext'");
        return nullptr;
    }
    try {
        return new ImageRemovalImplCpu(callback, userData, modeOf(*context));
    } catch (const std::bad_alloc&) {
        logFailure("TARU::ImageRemoval::ImageRemoval - Out of memory (queues)");
    } catch (const std::exception&) { // no thread
    }
    logFailure("TARU::ImageRemoval::newInstance - Unable to initialize Image-Removal (B)");
    return nullptr;
}

void ImageRemoval::deleteInstance(ImageRemoval* instance)
{
    delete instance;
}

} // namespace TARU
