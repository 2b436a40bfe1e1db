#include "taru/objectSegmentation.h"

#include "engine/base/context.h"
#include "engine/base/planes.h"
#include "engine/base/requestWorker.h"
#include "engine/segmentation/segContext.h"
#include "taru/memory.h"

#include <atomic>
#include <cstring>

namespace TARU {
namespace {

class Timer {
public:
    explicit Timer(const char* step) : step_(step) { GetTime(&start_); }
    ~Timer()
    {
        uint64_t end;
        GetTime(&end);
        logInformation("TARU::ObjectSegmentation: fun_name=[%s] run_time=[%llu]", step_,
                       static_cast<unsigned long long>(end - start_));
    }

private:
    const char* const step_;
    uint64_t start_;
};

// The number of pixels in a superpixel, for an image of this many pixels.
int32_t superpixelArea(int64_t pixels)
{
    constexpr struct {
        int32_t pixels, area;
    } areas[] = {{76800, 16},     {153600, 36},     {307200, 64},     {921600, 100},
                 {1105920, 144},  {2211840, 196},   {4423680, 256},   {8847360, 400},
                 {16588800, 676}, {33177600, 1024}, {66355200, 1600}, {132710400, 2304}};
    for (const auto& [upTo, area] : areas)
        if (pixels <= upTo)
            return area;
    return 4096;
}

// A client's picture and what is prepared from it.
class Picture {
public:
    explicit Picture(const _Image& image) : image_(image) {}

    const _ImageDimension& size() const { return image_.dimension; }

    // Called when a run is going to use the picture, with the instance's mutex locked.
    void require() { isRequired_ = true; }

    // Called when the client replaces the picture or deletes the instance, with the same mutex locked.
    // Cancels the preparation, unless a run needs it. Afterwards the client may free the pixels.
    void release() noexcept
    {
        isCancelled_ = !isRequired_;
        read(); // reads nothing when cancelled, but waits until the worker has stopped reading
    }

    // Converts the pixels to Lab, unless an earlier call has done so.
    void read() noexcept
    {
        std::lock_guard lock(mutex_);
        if (isRead_ || isCancelled_)
            return;
        isRead_ = true;
        const auto [width, height] = std::pair(image_.dimension.width, image_.dimension.height);
        const int64_t pixels = int64_t(width) * height;
        if (pixels > INT32_MAX)
            return;
        try {
            slicSetGrid(int32_t(width), int32_t(height), rowStride(image_), superpixelArea(pixels), lab_);
            lab_.cancelled = &isCancelled_;
            slicConvertToLab(image_.data, lab_.l.get(), lab_.a.get(), lab_.b.get(), lab_);
            if (!isCancelled_)
                status_ = TARU_SUCCESS;
        } catch (const std::exception&) { // no memory or no thread
            lab_ = {};
        }
    }

    // Finds the superpixels, unless an earlier call has done so. Returns the status of the preparation. Only
    // the worker's thread calls prepare() and cut().
    Status prepare(SlicGpu* gpu, bool noCpuFallback)
    {
        if (isPrepared_)
            return status_;
        isPrepared_ = true;
        constexpr int32_t compactness = 16;
        const Timer timer("initThreadEntry");
        read();
        if (status_ != TARU_SUCCESS)
            return status_;
        lab_.gpu = gpu;
        lab_.noCpuFallback = noCpuFallback;
        status_ = TARU_ERROR_MALLOC;
        context_ = std::make_unique<SegContext>(std::move(lab_), compactness);
        return status_ = TARU_SUCCESS;
    }
    void cut(SegPlane stroke, SegPlane mask) const { context_->run(stroke, mask); }

private:
    const _Image image_;
    bool isRequired_ = false;
    std::atomic<bool> isCancelled_ = false;
    std::mutex mutex_; // held while the pixels are read
    bool isRead_ = false, isPrepared_ = false;
    Status status_ = TARU_ERROR_MALLOC;
    SlicState lab_;
    std::unique_ptr<SegContext> context_;
};

struct Request {
    std::shared_ptr<Picture> picture; // null when the latest picture is only to be prepared
    const char* name;                 // the run's name in the log
    SegPlane stroke, mask;
    bool isAsync;
    void* userData;
};

class ObjectSegmentationImplCpu final : public ObjectSegmentation {
public:
    ObjectSegmentationImplCpu(Callback callback, void* userData, OperationMode mode)
        : callback_(callback), userData_(userData), mode_(mode),
          gpu_(mode == TARU_MODE_DSP_GPU || mode == TARU_MODE_GPU_ONLY ? slicGpuInit() : nullptr)
    {
    }
    // Cancels the preparation of the latest picture, unless a callback may still make a run with it.
    ~ObjectSegmentationImplCpu() override
    {
        std::lock_guard lock(mutex_);
        if (last_ && !unreported_)
            last_->release();
    }

    Status init(const _Image* image) override;
    Status Run_Sync(const _Image* stroke, _Image* mask) override;
    Status Run_Async(const _Image* stroke, _Image* mask, void* userData) override;

private:
    // Checks the arguments of a run. When strokes of one kind are missing, fills the mask, else sets
    // "picture" to that of the latest init. "what" names the images in the log.
    Status begin(const _Image* stroke, const _Image* mask, const char* what,
                 std::shared_ptr<Picture>& picture);
    Status carryOut(Request& request);
    void report(Status status, const Request& request);

    const Callback callback_;
    void* const userData_;
    const OperationMode mode_;
    const std::unique_ptr<SlicGpu> gpu_; // null when the mode doesn't use one or there is none

    std::mutex mutex_;
    std::shared_ptr<Picture> last_;    // the picture of the latest init; guarded by the mutex
    bool isPreparationQueued_ = false; // of the latest picture; guarded by the mutex

    // The picture that the worker used last; only its thread touches the pointer. It keeps a replaced picture
    // until the worker can free it, which takes too long for init().
    std::shared_ptr<Picture> current_;

    std::atomic<bool> isBusy_ = false; // a Run_Async is queued or carried out
    std::atomic<int> unreported_ = 0;  // accepted calls of Run_Async whose callbacks have yet to return

    // The last member, so that it finishes its requests before the members that they use are destroyed.
    RequestWorker<Request> worker_{64, [this](Request& request) { return carryOut(request); },
                                   [this](Status status, Request& request) { report(status, request); }};
};

Status ObjectSegmentationImplCpu::init(const _Image* image)
{
    if (!image || !image->data)
        return refuse(TARU_ERROR_INVALID_PARAM, "TARU::ObjectSegmentation: no valid images loaded");
    if (!image->dimension.width || !image->dimension.height)
        return refuse(TARU_ERROR_INVALID_PARAM, "TARU::ObjectSegmentation: image size cannot be 0");
    if (image->channels != 4)
        return refuse(TARU_ERROR_UNSUPPORTED,
                      "TARU::ObjectSegmentation: 4-channel image is acceptable. Channels = %u",
                      image->channels);
    if (!isWhole(*image))
        return refuse(TARU_ERROR_INVALID_PARAM, "TARU::ObjectSegmentation: no valid images loaded");

    std::lock_guard lock(mutex_);
    try {
        auto next = std::make_shared<Picture>(*image);
        if (!isPreparationQueued_ && !worker_.submit({}))
            return refuse(TARU_ERROR_SEG, "TARU::ObjectSegmentation: fail to create thread");
        isPreparationQueued_ = true;
        if (last_)
            last_->release();
        last_ = std::move(next);
    } catch (const std::bad_alloc&) {
        return refuse(TARU_ERROR_MALLOC, "TARU::ObjectSegmentation: fail to create thread");
    }
    return TARU_SUCCESS;
}

SegPlane planeOf(const _Image& image)
{
    return {image.data, rowStride(image)};
}

// Fills the mask with one value when strokes of one kind are missing. Returns false when there are both.
bool fillPlainMask(const _Image& stroke, const _Image& mask)
{
    const size_t width = stroke.dimension.width;
    const int32_t height = int32_t(stroke.dimension.height);
    bool has[3] = {};
    for (int32_t y = 0; y < height; ++y)
        for (const uint8_t kind : {segBackground, segForeground})
            has[kind] = has[kind] || std::memchr(planeOf(stroke).row(y), kind, width);
    if (has[segBackground] && has[segForeground])
        return false;
    for (int32_t y = 0; y < height; ++y)
        std::memset(planeOf(mask).row(y), has[segBackground] ? segBackground : segForeground, width);
    return true;
}

Status ObjectSegmentationImplCpu::begin(const _Image* stroke, const _Image* mask, const char* what,
                                        std::shared_ptr<Picture>& picture)
{
    std::lock_guard lock(mutex_);
    if (!last_)
        return refuse(TARU_ERROR_INVALID_PARAM, "TARU::ObjectSegmentation: No input image loaded");
    if (!stroke || !stroke->data)
        return refuse(TARU_ERROR_INVALID_PARAM, "TARU::ObjectSegmentation: no valid stroke image");
    if (!mask || !mask->data)
        return refuse(TARU_ERROR_INVALID_PARAM,
                      "TARU::ObjectSegmentation: no valid memory to store the output mask");
    for (const _Image* const image : {stroke, mask})
        if (image->dimension.width != last_->size().width || image->dimension.height != last_->size().height)
            return refuse(
                TARU_ERROR_SEG,
                "TARU::ObjectSegmentation: input image should have the same dimension as stroke and mask.");
    if (stroke->channels != 1 || mask->channels != 1)
        return refuse(
            TARU_ERROR_SEG,
            "TARU::ObjectSegmentation: 1-channel %s acceptable. Stroke channels = %u, mask channels = %u",
            what, stroke->channels, mask->channels);
    if (!isWhole(*stroke))
        return refuse(TARU_ERROR_INVALID_PARAM, "TARU::ObjectSegmentation: no valid stroke image");
    if (!isWhole(*mask))
        return refuse(TARU_ERROR_INVALID_PARAM,
                      "TARU::ObjectSegmentation: no valid memory to store the output mask");
    if (fillPlainMask(*stroke, *mask)) {
        last_->read(); // so that the client may free the pixels, as after a cut
    } else {
        last_->require();
        picture = last_;
    }
    return TARU_SUCCESS;
}

Status ObjectSegmentationImplCpu::Run_Sync(const _Image* stroke, _Image* mask)
{
    std::shared_ptr<Picture> picture;
    const Status status = begin(stroke, mask, "stroke/mask images are", picture);
    if (!picture)
        return status;
    const std::optional<Status> result = worker_.submitAndWait(
        {.picture = picture, .name = "Run_Sync", .stroke = planeOf(*stroke), .mask = planeOf(*mask)});
    return result ? *result
                  : refuse(TARU_ERROR_INTERNAL, "TARU::ObjectSegmentation: too many runs at a time.");
}

Status ObjectSegmentationImplCpu::Run_Async(const _Image* stroke, _Image* mask, void* callUserData)
{
    std::shared_ptr<Picture> picture;
    const Status status = begin(stroke, mask, "stroke image is", picture);
    if (!picture)
        return status;
    if (isBusy_.exchange(true))
        return refuse(TARU_ERROR_INTERNAL,
                      "TARU::ObjectSegmentation: a Run_Async() method is already running. Cannot have more "
                      "than one Run_Async() running simultaneously.");
    ++unreported_;
    if (worker_.submit({.picture = picture,
                        .name = "runThreadEntry",
                        .stroke = planeOf(*stroke),
                        .mask = planeOf(*mask),
                        .isAsync = true,
                        .userData = callUserData}))
        return TARU_SUCCESS;
    --unreported_;
    isBusy_ = false;
    return refuse(TARU_ERROR_INTERNAL, "TARU::ObjectSegmentation: fail to create thread.");
}

// Prepares the picture, and cuts out the object if the request is a run. A run may find its picture
// unprepared: one that a callback starts is carried out at once, and the request that init() has queued
// prepares only the latest picture.
Status ObjectSegmentationImplCpu::carryOut(Request& request)
{
    current_ = std::exchange(request.picture, nullptr);
    if (!current_) {
        std::lock_guard lock(mutex_);
        isPreparationQueued_ = false;
        current_ = last_;
    }
    const Status status = current_->prepare(gpu_.get(), mode_ == TARU_MODE_GPU_ONLY);
    if (status != TARU_SUCCESS || !request.name)
        return status;
    const Timer timer(request.name);
    current_->cut(request.stroke, request.mask);
    return TARU_SUCCESS;
}

void ObjectSegmentationImplCpu::report(Status status, const Request& request)
{
    if (!request.isAsync)
        return;
    isBusy_ = false;
    if (callback_)
        callback_(int(status), userData_, request.userData);
    --unreported_;
}

} // namespace

ObjectSegmentation* ObjectSegmentation::newInstance(Context* pTaruContext, Callback cbFunc,
                                                    void* creationUserData)
{
    if (!pTaruContext) {
        logFailure("TARU::ObjectSegmentation::newInstance - Invalid TARU context 'pTaruContext'");
        return nullptr;
    }
    try {
        const Timer timer("ObjectSegmentationImplCpu");
        return new ObjectSegmentationImplCpu(cbFunc, creationUserData, modeOf(*pTaruContext));
    } catch (const std::exception&) { // no memory or no thread
        logFailure("TARU::ObjectSegmentation::newInstance - Unable to initialize Object-Extraction (C)");
        return nullptr;
    }
}

void ObjectSegmentation::deleteInstance(ObjectSegmentation* instance)
{
    delete instance;
}

} // namespace TARU
