#include "taru/objectSegmentation.h"

#include "engine/base/context.h"
#include "engine/base/planes.h"
#include "engine/base/requestWorker.h"
#include "engine/segmentation/segContext.h"
#include "taru/memory.h"

#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <cstring>

namespace TARU {
namespace {

__attribute__((format(printf, 2, 3))) Status refuse(Status status, const char* format, ...)
{
    char text[200];
    va_list arguments;
    va_start(arguments, format);
    vsnprintf(text, sizeof(text), format, arguments);
    va_end(arguments);
    logFailure("TARU::ObjectSegmentation: %s", text);
    return status;
}

class Timer {
public:
    explicit Timer(const char* step) : step(step) { GetTime(&start); }
    ~Timer()
    {
        uint64_t end;
        GetTime(&end);
        logInformation("TARU::ObjectSegmentation: fun_name=[%s] run_time=[%llu]", step,
                       static_cast<unsigned long long>(end - start));
    }

private:
    const char* const step;
    uint64_t start;
};

// Small images get small superpixels; the pixels of one, by those of the image.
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

// A picture on its way to the context. Its client may take the pixels back before its turn has come.
class Picture {
public:
    explicit Picture(const _Image& image) : image(image) {}

    // Reads the pixels; the second call finds them read.
    void read() noexcept
    {
        std::lock_guard lock(mutex);
        if (isRead)
            return;
        isRead = true;
        const auto [width, height] = std::pair(image.dimension.width, image.dimension.height);
        const int64_t pixels = int64_t(width) * height;
        if (pixels > INT32_MAX)
            return;
        try {
            slicSetGrid(int32_t(width), int32_t(height), rowStride(image), superpixelArea(pixels), lab);
            slicConvertToLab(image.data, lab.l.get(), lab.a.get(), lab.b.get(), lab);
            status = TARU_SUCCESS;
        } catch (const std::exception&) { // no memory or no thread
            lab = {};
        }
    }

    Status take(SlicState& to)
    {
        read();
        to = std::move(lab);
        return status;
    }

private:
    const _Image image;
    std::mutex mutex;
    bool isRead = false;
    Status status = TARU_ERROR_MALLOC;
    SlicState lab;
};

struct Request {
    std::shared_ptr<Picture> picture; // to prepare; a run has none
    _ImageDimension size;
    SegPlane stroke, mask;
    const char* name;
    bool isAsync;
    void* userData;
};

class ObjectSegmentationImplCpu final : public ObjectSegmentation {
public:
    ObjectSegmentationImplCpu(Callback callback, void* userData, OperationMode mode)
        : callback(callback), userData(userData), mode(mode),
          gpu(mode == TARU_MODE_DSP_GPU || mode == TARU_MODE_GPU_ONLY ? slicGpuInit() : nullptr)
    {
    }

    Status init(const _Image* image) override;
    Status Run_Sync(const _Image* stroke, _Image* mask) override;
    Status Run_Async(const _Image* stroke, _Image* mask, void* userData) override;

private:
    enum class Strokes { both, one };

    Status check(const _Image* stroke, const _Image* mask, const char* what);
    Status carryOut(Request& request);
    Status setUp(Picture& picture);
    void report(Status status, const Request& request);

    const Callback callback;
    void* const userData;
    const OperationMode mode;
    const std::unique_ptr<SlicGpu> gpu; // null without

    std::mutex mutex; // guards the next two
    _ImageDimension dimension{};
    std::shared_ptr<Picture> picture; // the last one given

    std::atomic<bool> isBusy = false; // with an asynchronous run
    std::unique_ptr<SegContext> context;
    Status contextStatus = TARU_ERROR_SEG; // of the last set-up

    // Ends before what its requests use.
    RequestWorker<Request> worker{64, [this](Request& request) { return carryOut(request); },
                                  [this](Status status, Request& request) { report(status, request); }};
};

Status ObjectSegmentationImplCpu::init(const _Image* image)
{
    if (!image || !image->data)
        return refuse(TARU_ERROR_INVALID_PARAM, "no valid images loaded");
    if (!image->dimension.width || !image->dimension.height)
        return refuse(TARU_ERROR_INVALID_PARAM, "image size cannot be 0");
    if (image->channels != 4)
        return refuse(TARU_ERROR_UNSUPPORTED, "4-channel image is acceptable. Channels = %u",
                      image->channels);
    if (!isWhole(*image))
        return refuse(TARU_ERROR_INVALID_PARAM, "no valid images loaded");

    std::lock_guard lock(mutex);
    try {
        auto next = std::make_shared<Picture>(*image);
        if (!worker.submit({.picture = next}))
            return refuse(TARU_ERROR_SEG, "fail to create thread");
        if (picture)
            picture->read(); // its pixels can go now
        picture = std::move(next);
        dimension = image->dimension;
    } catch (const std::bad_alloc&) {
        return refuse(TARU_ERROR_MALLOC, "fail to create thread");
    }
    return TARU_SUCCESS;
}

Status ObjectSegmentationImplCpu::check(const _Image* stroke, const _Image* mask, const char* what)
{
    std::lock_guard lock(mutex);
    if (!picture)
        return refuse(TARU_ERROR_INVALID_PARAM, "No input image loaded");
    if (!stroke || !stroke->data)
        return refuse(TARU_ERROR_INVALID_PARAM, "no valid stroke image");
    if (!mask || !mask->data)
        return refuse(TARU_ERROR_INVALID_PARAM, "no valid memory to store the output mask");
    for (const _Image* const image : {stroke, mask})
        if (image->dimension.width != dimension.width || image->dimension.height != dimension.height)
            return refuse(TARU_ERROR_SEG, "input image should have the same dimension as stroke and mask.");
    if (stroke->channels != 1 || mask->channels != 1)
        return refuse(TARU_ERROR_SEG, "1-channel %s acceptable. Stroke channels = %u, mask channels = %u",
                      what, stroke->channels, mask->channels);
    if (!isWhole(*stroke))
        return refuse(TARU_ERROR_INVALID_PARAM, "no valid stroke image");
    if (!isWhole(*mask))
        return refuse(TARU_ERROR_INVALID_PARAM, "no valid memory to store the output mask");
    return TARU_SUCCESS;
}

SegPlane planeOf(const _Image& image)
{
    return {image.data, rowStride(image)};
}

// With strokes of one kind only, or none, there is nothing to decide.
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

Status ObjectSegmentationImplCpu::Run_Sync(const _Image* stroke, _Image* mask)
{
    const Status status = check(stroke, mask, "stroke/mask images are");
    if (status != TARU_SUCCESS || fillPlainMask(*stroke, *mask))
        return status;
    const std::optional<Status> result = worker.submitAndWait(
        {.size = stroke->dimension, .stroke = planeOf(*stroke), .mask = planeOf(*mask), .name = "Run_Sync"});
    return result ? *result : refuse(TARU_ERROR_INTERNAL, "too many runs at a time.");
}

Status ObjectSegmentationImplCpu::Run_Async(const _Image* stroke, _Image* mask, void* callUserData)
{
    const Status status = check(stroke, mask, "stroke image is");
    if (status != TARU_SUCCESS || fillPlainMask(*stroke, *mask))
        return status;
    if (isBusy.exchange(true))
        return refuse(TARU_ERROR_INTERNAL, "a Run_Async() method is already running. Cannot have more than "
                                           "one Run_Async() running simultaneously.");
    if (worker.submit({.size = stroke->dimension,
                       .stroke = planeOf(*stroke),
                       .mask = planeOf(*mask),
                       .name = "runThreadEntry",
                       .isAsync = true,
                       .userData = callUserData}))
        return TARU_SUCCESS;
    isBusy = false;
    return refuse(TARU_ERROR_INTERNAL, "fail to create thread.");
}

Status ObjectSegmentationImplCpu::carryOut(Request& request)
{
    if (request.picture)
        return contextStatus = setUp(*std::exchange(request.picture, nullptr));
    if (!context)
        return contextStatus;
    if (request.size.width != uint32_t(context->width()) ||
        request.size.height != uint32_t(context->height())) {
        logFailure("%s", "image doesn't have the same size"); // as the picture that came in between
        return TARU_ERROR_SEG;
    }
    const Timer timer(request.name);
    context->run(request.stroke, request.mask);
    return TARU_SUCCESS;
}

Status ObjectSegmentationImplCpu::setUp(Picture& given)
{
    constexpr int32_t compactness = 16;
    const Timer timer("initThreadEntry");
    context.reset();
    contextStatus = TARU_ERROR_MALLOC;
    SlicState lab;
    const Status status = given.take(lab);
    lab.gpu = gpu.get();
    lab.noCpuFallback = mode == TARU_MODE_GPU_ONLY;
    if (status == TARU_SUCCESS)
        context = std::make_unique<SegContext>(std::move(lab), compactness);
    return status;
}

void ObjectSegmentationImplCpu::report(Status status, const Request& request)
{
    if (!request.isAsync)
        return;
    isBusy = false;
    if (callback)
        callback(int(status), userData, request.userData);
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
