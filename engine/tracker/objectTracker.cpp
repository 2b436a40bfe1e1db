/*
 * Implements the client's ObjectTracker around one MYRTracker. Requests to register or track run
 * either at once in the caller's thread or, with user data, on a worker that reports to a
 * callback. Both ways first check the request under `mutex_`, then end in the same `registerNow`
 * or `trackNow`, which locks `coreMutex_` for the tracker's work. A tracking request counts itself
 * in `pending` of each object it names and is released when done, so an object that is
 * unregistered meanwhile stays until the last such request ends. Where both mutexes are held,
 * `mutex_` comes first.
 */
#include "taru/objectTracker.h"

#include "engine/base/context.h"
#include "engine/base/planes.h"
#include "engine/base/requestWorker.h"
#include "engine/tracker/tracker.h"

#include <algorithm>
#include <cinttypes>

namespace TARU {
namespace {

constexpr uint32_t maxObjects = MYRTracker::maxObjects;
constexpr uint32_t maxQueued = 5;

// The objects that a request names, in the order of their results.
struct Handles {
    uint32_t values[maxObjects];
    uint32_t count = 0;
};

// Any mode not listed, including values unknown here, gives `never`, with which the constructor
// passes false to `dsp_`.
myrDspMode dspModeOf(OperationMode mode)
{
    switch (mode) {
    case TARU_MODE_DEFAULT:
    case TARU_MODE_DSP_GPU:
    case TARU_MODE_DSP:
        return myrDspMode::ifPossible;
    case TARU_MODE_DSP_ONLY:
        return myrDspMode::always;
    default:
        return myrDspMode::never;
    }
}

// Where the client gave no strides, rows are packed.
myrFrameFormat frameFormat(_ImageDimension dimension, ColorFormat format)
{
    completePlanes(dimension, format);
    const auto stride = [&](uint32_t plane, uint32_t packed) {
        return dimension.planeStride[plane] ? dimension.planeStride[plane] : packed;
    };
    // Packed chroma rows are as long as the width rounded up to an even number: 641 gives 642, 640
    // stays 640.
    return {.width = dimension.width,
            .height = dimension.height,
            .lumaStride = stride(0, dimension.width),
            .chromaStride = stride(1, (dimension.width + 1) & ~1u),
            .colour = format != TARU_COLOR_LUMA};
}

// The overloads without user data finish their work before they return. Those with user data only
// queue the request, and need the matching callback to have been given to the constructor.
class ObjectTrackerImplHybrid final : public ObjectTracker {
public:
    // Throws when there is no memory or no thread.
    ObjectTrackerImplHybrid(const myrFrameFormat& frame, ColorFormat format, const MYRTrackerConfig& config,
                            TrackingCallback tracking, RegistrationCallback registration, void* userData);
    ~ObjectTrackerImplHybrid() override;

    Status RegisterObject(_Image* image, _Rect roi, unsigned int* handle, unsigned int flags) override;
    Status RegisterObjectByPoint(_Image* image, int x, int y, unsigned int* handle,
                                 unsigned int flags) override;
    Status TrackObjects(_Image* image, ObjectTrackerResult* results, unsigned int size) override;
    Status TrackObjectsExt(_Image* image, unsigned int* indices, unsigned int count,
                           ObjectTrackerResult* results, unsigned int size) override;

    Status RegisterObject(_Image* image, _Rect roi, void* userData, unsigned int flags) override;
    Status RegisterObjectByPoint(_Image* image, int x, int y, void* userData, unsigned int flags) override;
    Status TrackObjects(_Image* image, ObjectTrackerResult* results, unsigned int size,
                        void* userData) override;
    Status TrackObjectsExt(_Image* image, unsigned int* indices, unsigned int count,
                           ObjectTrackerResult* results, unsigned int size, void* userData) override;

    Status UnregisterObject(unsigned int handle) override;
    Status GetSaliencyMap(unsigned int* indices, unsigned int count, _Image* map) override;

private:
    // An object's entry outlives the start of UnregisterObject while requests still name it, so
    // `find` hides it as soon as `leaving` is set, and the last `release` removes it.
    struct Object {
        uint32_t handle;
        uint32_t pending = 0; // unfinished requests that name the object
        bool leaving = false; // unregistered, but kept until `pending` is 0
    };
    // A `handle` of 0 means that nothing has been registered; `registerNow` tells success from
    // failure by it. The planes come from the client's image, whose pixels are needed until a
    // queued request has run.
    struct Registration {
        myrFramePlanes frame{};
        _Rect roi; // with byPoint, x and y are the point
        bool byPoint;
        uint32_t flags;
        void* userData = nullptr;
        uint32_t handle = 0;
    };
    // `results` is the client's array of `size` entries. It is written when the request runs, so
    // for a queued request it must exist until the callback reports it.
    struct Tracking {
        myrFramePlanes frame{};
        Handles handles{};
        ObjectTrackerResult* results;
        uint32_t size;
        void* userData = nullptr;
    };

    // True when the image has pixels, and its record gives no size or stride that is smaller than a frame's.
    // "chroma" tells whether to compare the chroma's stride, too. Records without a size are accepted.
    bool holdsFrame(const _Image* image, bool chroma) const;

    // Checks a request to register an object, and sets request.frame.
    Status checkRegistration(_Image* image, Registration& request);
    Status registerNow(Registration& request);
    Status registerNow(_Image* image, Registration request, unsigned int* handle);
    Status queue(_Image* image, Registration request);

    // Checks a request to track all objects, sets request.frame, and lists their handles in request.handles.
    // On success none of them is removed until release().
    Status holdAll(_Image* image, Tracking& request);
    // Checks a request to track the objects whose handles are in "indices", sets request.frame, and copies
    // the handles to request.handles. On success none of the objects is removed until release().
    // "objectIndex" is the log's word for a handle.
    Status holdListed(_Image* image, Tracking& request, const uint32_t* indices, uint32_t count,
                      const char* objectIndex);
    // Needs `mutex_` locked, and the pointer may dangle once an entry of `objects_` is removed.
    Object* find(uint32_t handle);
    // True when indices[i] names an object, and no earlier entry names the same one.
    bool isValid(const uint32_t* indices, uint32_t i);
    void release(const Handles& held);
    void free(uint32_t handle);
    Status trackNow(const Tracking& request);
    Status queue(const Tracking& request);

    const myrFrameFormat frame_;
    const ColorFormat format_;

    // Members are destroyed in reverse order, so the session outlives `core_`, and the workers,
    // declared last, go before everything that their requests use.
    const DspSession dsp_;
    std::mutex coreMutex_; // guards `core_`; never locked during callbacks
    MYRTracker core_;

    // Guards `objects_` and the clients' image records, which may be given to several calls at once. Locked
    // before coreMutex_ where both are needed.
    std::mutex mutex_;
    // Signalled by `free`; `UnregisterObject` waits on it for an object to disappear from
    // `objects_`.
    std::condition_variable freed_;
    std::vector<Object> objects_; // in the order of registration

    // The thread that runs queued trackings. Until the first of them it holds the default id,
    // which no running thread has.
    std::atomic<std::thread::id> trackingThread_{};
    std::unique_ptr<RequestWorker<Registration>> registrations_;
    std::unique_ptr<RequestWorker<Tracking>> trackings_;
};

Status refuseAsync(const char* operation)
{
    return refuse(
        TARU_ERROR_NO_CALLBACK,
        "TARU::ObjectTracker::%s - Async is disallowed when no callback is provided at initialization",
        operation);
}

// Also completes the strides in the client's record.
myrFramePlanes planesOf(_Image& image)
{
    completePlanes(image.dimension, image.format);
    return {image.data, chromaPlane(image)};
}

ObjectTrackerImplHybrid::ObjectTrackerImplHybrid(const myrFrameFormat& frame, ColorFormat format,
                                                 const MYRTrackerConfig& config, TrackingCallback tracking,
                                                 RegistrationCallback registration, void* userData)
    : frame_(frame), format_(format),
      dsp_(config.dsp != myrDspMode::never, {.first = 400, .second = 160, .closeBefore = true}),
      core_(frame, config)
{
    objects_.reserve(maxObjects); // so that adding an object that the core has registered can't fail
    // maxQueued requests can wait while one more is carried out or reported.
    if (registration)
        registrations_ = std::make_unique<RequestWorker<Registration>>(
            maxQueued + 1, [this](Registration& request) { return registerNow(request); },
            [=](Status status, Registration& request) {
                // The handle is 0 when the registration failed. The first user data is the
                // constructor's, the second the request's.
                registration(int(status), request.handle, userData, request.userData);
            },
            RequestWorker<Registration>::ReportedCounts::yes);
    if (tracking)
        trackings_ = std::make_unique<RequestWorker<Tracking>>(
            maxQueued + 1,
            [this](Tracking& request) {
                // Set before each tracking, so that `UnregisterObject` can recognise a call from
                // this thread's callback.
                trackingThread_ = std::this_thread::get_id();
                return trackNow(request);
            },
            [=](Status status, Tracking& request) {
                // After a failure the callback is told of 0 results, although the request named
                // objects.
                tracking(int(status), request.results, status ? 0 : request.handles.count, userData,
                         request.userData);
            },
            RequestWorker<Tracking>::ReportedCounts::yes);
}

ObjectTrackerImplHybrid::~ObjectTrackerImplHybrid()
{
    // Both workers finish before either is destroyed, because callbacks of one may still submit requests to
    // the other.
    if (trackings_)
        trackings_->finish();
    if (registrations_)
        registrations_->finish();
}

bool ObjectTrackerImplHybrid::holdsFrame(const _Image* image, bool chroma) const
{
    if (!image || !image->data)
        return false;
    // Works on a copy, as this check must not change the client's record; `planesOf` completes the
    // record itself once a request is accepted.
    _ImageDimension given = image->dimension;
    completePlanes(given, format_);
    const bool isPacked = !given.planeStride[0];
    const uint32_t lumaStride = isPacked ? given.width : given.planeStride[0];
    // A record that an earlier call has completed as luma gives no stride for the chroma.
    const uint32_t chromaStride =
        isPacked && !given.planeStride[1] ? (given.width + 1) & ~1u : given.planeStride[1];
    // The tracker learns its strides from `frame_` alone, so the image's rows must be at least
    // that long. For a frame 640 wide with a luma stride of 704, an image with a stride of 640 is
    // refused, while a size or stride of 0 counts as unknown and passes.
    const auto fits = [](uint32_t size, uint32_t needed) { return !size || size >= needed; };
    return fits(given.width, frame_.width) && fits(given.height, frame_.height) &&
           fits(lumaStride, frame_.lumaStride) && (!chroma || fits(chromaStride, frame_.chromaStride));
}

// Nothing is reserved here: another registration may take the last place before this one runs,
// which is why `registerNow` asks for the core's count again.
Status ObjectTrackerImplHybrid::checkRegistration(_Image* image, Registration& request)
{
    const char* const operation = request.byPoint ? "RegisterObjectByPoint" : "RegisterObject";
    std::lock_guard lock(mutex_);
    if (!holdsFrame(image, frame_.colour))
        return refuse(TARU_ERROR_INVALID_PARAM, "TARU::ObjectTracker::%s - Invalid parameter 'pImage'",
                      operation);
    if (image->format != format_)
        return refuse(
            TARU_ERROR_UNSUPPORTED,
            "TARU::ObjectTracker::%s - Invalid Color Format on 'pImage'. Should match with Initialization.",
            operation);
    // A box always needs a free place; a point is checked for one only when it is flagged as a
    // start, not when it continues a selection.
    if ((!request.byPoint || request.flags & TARU_OT_POINT_START) && objects_.size() == maxObjects)
        return refuse(TARU_ERROR_OT_TOO_MANY_OBJECTS, "TARU::ObjectTracker::%s - Too many objects to track",
                      operation);
    const _Rect& roi = request.roi;
    if (request.byPoint) {
        if (roi.x > int32_t(frame_.width) || roi.y > int32_t(frame_.height))
            return refuse(TARU_ERROR_INVALID_PARAM, "TARU::ObjectTracker::%s - Invalid Point", operation);
    } else if (const MYRTracker::Fit fit = core_.checkROI(roi); fit != MYRTracker::Fit::accepted)
        return refuse(TARU_ERROR_OT_REGISTRATION,
                      "TARU::ObjectTracker::%s - Invalid parameter 'ROI'. Object size too %s.", operation,
                      fit == MYRTracker::Fit::tooSmall ? "small" : "big");
    // Comes last, because it writes strides to the client's record, which a refused request leaves
    // alone. The lock is still held for that.
    request.frame = planesOf(*image);
    return TARU_SUCCESS;
}

// Locks the two mutexes one after the other, not nested: waiting for `mutex_` while holding
// `coreMutex_` would reverse the order that `free` and `GetSaliencyMap` use, and could deadlock.
// Between the two the core knows the object but `find` doesn't; the client gets the handle only
// afterwards.
Status ObjectTrackerImplHybrid::registerNow(Registration& request)
{
    const bool keepColours = request.flags & TARU_OT_KEEP_COLOR;
    bool full = false;
    try {
        std::lock_guard lock(coreMutex_);
        // Read under the same lock as the registration, so that it matches the state in which that
        // failed. Objects that are leaving still count, since the core keeps them until `free`.
        full = core_.objectCount() == maxObjects;
        if (!request.byPoint)
            request.handle = core_.registerObject(request.frame, request.roi, keepColours);
        else if (core_.registerObjectByPoint(request.frame, request.roi.x, request.roi.y, request.flags,
                                             keepColours, request.handle) == MYRTracker::Selection::goesOn)
            return TARU_OT_POINT_CONTINUES;
    } catch (const std::exception&) { // no memory, and nothing registered
    }
    if (request.handle) {
        std::lock_guard lock(mutex_);
        objects_.push_back({request.handle});
        return TARU_SUCCESS;
    }
    logFailure(request.byPoint ? "TARU::ObjectTracker::RegisterObjectByPoint - Object Registration Failed !!"
                               : "TARU::ObjectTracker::RegisterObject - Object Registration Failed");
    return full ? TARU_ERROR_OT_TOO_MANY_OBJECTS : TARU_ERROR_OT_REGISTRATION;
}

// `handle` may be null, and is left alone when the registration is refused or fails.
Status ObjectTrackerImplHybrid::registerNow(_Image* image, Registration request, unsigned int* handle)
{
    if (const Status refused = checkRegistration(image, request))
        return refused;
    const Status status = registerNow(request);
    if (handle && (status == TARU_SUCCESS || status == TARU_OT_POINT_CONTINUES))
        *handle = request.handle;
    return status;
}

Status ObjectTrackerImplHybrid::queue(_Image* image, Registration request)
{
    const char* const operation = request.byPoint ? "RegisterObjectByPoint" : "RegisterObject";
    if (!registrations_)
        return refuseAsync(operation);
    if (const Status refused = checkRegistration(image, request))
        return refused;
    // Unlike a tracking request, a registration holds no objects, so a full queue leaves nothing
    // to release.
    if (!registrations_->submit(request))
        return refuse(TARU_ERROR_OT_QUEUE_FULL, "TARU::ObjectTracker::%s - Registration Queue Full",
                      operation);
    return TARU_SUCCESS;
}

Status ObjectTrackerImplHybrid::RegisterObject(_Image* image, _Rect roi, unsigned int* handle,
                                               unsigned int flags)
{
    return registerNow(image, {.roi = roi, .byPoint = false, .flags = flags}, handle);
}

Status ObjectTrackerImplHybrid::RegisterObject(_Image* image, _Rect roi, void* userData, unsigned int flags)
{
    return queue(image, {.roi = roi, .byPoint = false, .flags = flags, .userData = userData});
}

Status ObjectTrackerImplHybrid::RegisterObjectByPoint(_Image* image, int x, int y, unsigned int* handle,
                                                      unsigned int flags)
{
    // The point travels in the place of the box, with a size of 0 x 0; `byPoint` tells them apart.
    return registerNow(image, {.roi = {x, y, 0, 0}, .byPoint = true, .flags = flags}, handle);
}

Status ObjectTrackerImplHybrid::RegisterObjectByPoint(_Image* image, int x, int y, void* userData,
                                                      unsigned int flags)
{
    return queue(image, {.roi = {x, y, 0, 0}, .byPoint = true, .flags = flags, .userData = userData});
}

// Passes over objects that are leaving, so no new request can name them; `release` needs those too
// and searches the list itself.
ObjectTrackerImplHybrid::Object* ObjectTrackerImplHybrid::find(uint32_t handle)
{
    const auto found = std::find_if(objects_.begin(), objects_.end(), [&](const Object& object) {
        return object.handle == handle && !object.leaving;
    });
    return found == objects_.end() ? nullptr : &*found;
}

bool ObjectTrackerImplHybrid::isValid(const uint32_t* indices, uint32_t i)
{
    // With indices {7, 9, 7}, entry 2 fails, as the search among the first two entries stops at
    // entry 0 rather than at the end. Entries 0 and 1 pass if both objects exist.
    return find(indices[i]) && std::find(indices, indices + i, indices[i]) == indices + i;
}

// The lock is held from the checks until `pending` is raised, so no object can leave in between.
// Result i belongs to the i-th handle listed, which follows the order of registration.
Status ObjectTrackerImplHybrid::holdAll(_Image* image, Tracking& request)
{
    std::lock_guard lock(mutex_);
    if (!holdsFrame(image, frame_.colour))
        return refuse(TARU_ERROR_INVALID_PARAM,
                      "TARU::ObjectTracker::TrackObjects - Invalid input parameter 'pImage'");
    if (!request.results)
        return refuse(TARU_ERROR_INVALID_PARAM,
                      "TARU::ObjectTracker::TrackObjects - Invalid input parameter 'pResult'");
    if (!request.size)
        return refuse(TARU_ERROR_INVALID_PARAM,
                      "TARU::ObjectTracker::TrackObjects - Invalid input parameter 'nSize'");
    Handles& held = request.handles;
    for (const Object& object : objects_)
        if (!object.leaving)
            held.values[held.count++] = object.handle;
    if (!held.count)
        return refuse(TARU_ERROR_OT_NO_OBJECTS, "TARU::ObjectTracker::TrackObjects - No objects to track");
    if (request.size < held.count)
        return refuse(TARU_ERROR_OT_RESULT_SIZE,
                      "TARU::ObjectTracker::TrackObjects - Insufficient Result Array size");
    // Follows the last check that can refuse, because a refused request is never released. Adds 1
    // for the objects listed above and 0 for those leaving.
    for (Object& object : objects_)
        object.pending += !object.leaving;
    request.frame = planesOf(*image);
    return TARU_SUCCESS;
}

Status ObjectTrackerImplHybrid::holdListed(_Image* image, Tracking& request, const uint32_t* indices,
                                           uint32_t count, const char* objectIndex)
{
    std::lock_guard lock(mutex_);
    if (!holdsFrame(image, frame_.colour))
        return refuse(TARU_ERROR_INVALID_PARAM,
                      "TARU::ObjectTracker::TrackObjectsExt - Invalid input parameter 'pImage'");
    if (!indices)
        return refuse(TARU_ERROR_INVALID_PARAM,
                      "TARU::ObjectTracker::TrackObjectsExt - Invalid input parameter 'pIndices'");
    if (!count)
        return refuse(TARU_ERROR_INVALID_PARAM,
                      "TARU::ObjectTracker::TrackObjectsExt - Invalid input parameter 'nNumIndices'");
    if (!request.results)
        return refuse(TARU_ERROR_INVALID_PARAM,
                      "TARU::ObjectTracker::TrackObjectsExt - Invalid input parameter 'pResult'");
    if (!request.size)
        return refuse(TARU_ERROR_INVALID_PARAM,
                      "TARU::ObjectTracker::TrackObjectsExt - Invalid input parameter 'nSize'");
    if (count > request.size)
        return refuse(TARU_ERROR_OT_RESULT_SIZE,
                      "TARU::ObjectTracker::TrackObjectsExt - Insufficient Result Array Size");
    // Must come before the copy below: `request.handles` has room for `maxObjects` handles only.
    if (count > maxObjects)
        return refuse(TARU_ERROR_INVALID_PARAM,
                      "TARU::ObjectTracker::TrackObjectsExt - Invalid input parameter 'nNumIndices'");
    for (uint32_t i = 0; i < count; ++i)
        if (!isValid(indices, i))
            return refuse(TARU_ERROR_OT_OBJECT_INDEX,
                          "TARU::ObjectTracker::TrackObjectsExt - Invalid %s in pIndices[]", objectIndex);
    // Copied, so the client's array of indices is needed only during the call, even when the
    // tracking is queued.
    request.handles.count = count;
    std::copy_n(indices, count, request.handles.values);
    // `find` can't return null here, since `isValid` found each handle under the same lock.
    for (uint32_t i = 0; i < count; ++i)
        ++find(indices[i])->pending;
    request.frame = planesOf(*image);
    return TARU_SUCCESS;
}

// Ends what `holdAll` or `holdListed` began, and must run exactly once for each request they
// accepted. The entries still exist, because `pending` above 0 keeps them in the list.
void ObjectTrackerImplHybrid::release(const Handles& held)
{
    std::lock_guard lock(mutex_);
    for (uint32_t i = 0; i < held.count; ++i) {
        const auto object = std::find_if(objects_.begin(), objects_.end(),
                                         [&](const Object& one) { return one.handle == held.values[i]; });
        // If two requests name an object that is leaving, the first release lowers `pending` from
        // 2 to 1 and the second from 1 to 0, which frees it.
        if (--object->pending == 0 && object->leaving)
            free(object->handle);
    }
}

// Needs `mutex_` locked.
void ObjectTrackerImplHybrid::free(uint32_t handle)
{
    {
        // Waits for a frame that another thread is tracking. The core drops the object before the
        // list does, so a waiting `UnregisterObject` returns only when both are without it.
        std::lock_guard lock(coreMutex_);
        core_.unregisterObject(handle);
    }
    std::erase_if(objects_, [&](const Object& object) { return object.handle == handle; });
    freed_.notify_all();
}

Status ObjectTrackerImplHybrid::trackNow(const Tracking& request)
{
    Status status = TARU_SUCCESS;
    // Clears the whole array, not only the entries for the listed objects, so that surplus entries
    // hold defaults.
    std::fill_n(request.results, request.size, ObjectTrackerResult{});
    try {
        std::lock_guard lock(coreMutex_);
        core_.trackObjects(request.frame, request.handles.values, request.handles.count, request.results);
    } catch (const std::exception& exception) {
        status = refuse(TARU_ERROR_INTERNAL, "TARU::ObjectTracker::TrackObjects - %s", exception.what());
    }
    // Reached after an exception, too, or the objects would stay held for good. `coreMutex_` is
    // unlocked by now, as `release` locks `mutex_` first and may then need `coreMutex_` in `free`.
    release(request.handles);
    return status;
}

// Takes over a held request: on success the worker's `trackNow` releases it, otherwise this method
// does.
Status ObjectTrackerImplHybrid::queue(const Tracking& request)
{
    if (trackings_->submit(request))
        return TARU_SUCCESS;
    release(request.handles);
    return refuse(TARU_ERROR_OT_QUEUE_FULL, "TARU::ObjectTracker::TrackObjects - Tracking Queue Full");
}

Status ObjectTrackerImplHybrid::TrackObjects(_Image* image, ObjectTrackerResult* results, unsigned int size)
{
    Tracking request{.results = results, .size = size};
    const Status refused = holdAll(image, request);
    return refused ? refused : trackNow(request);
}

Status ObjectTrackerImplHybrid::TrackObjects(_Image* image, ObjectTrackerResult* results, unsigned int size,
                                             void* userData)
{
    // Asked before `holdAll`, so that nothing has to be released when there is no worker.
    if (!trackings_)
        return refuseAsync("TrackObjects");
    Tracking request{.results = results, .size = size, .userData = userData};
    const Status refused = holdAll(image, request);
    return refused ? refused : queue(request);
}

Status ObjectTrackerImplHybrid::TrackObjectsExt(_Image* image, unsigned int* indices, unsigned int count,
                                                ObjectTrackerResult* results, unsigned int size)
{
    Tracking request{.results = results, .size = size};
    const Status refused = holdListed(image, request, indices, count, "object index");
    return refused ? refused : trackNow(request);
}

Status ObjectTrackerImplHybrid::TrackObjectsExt(_Image* image, unsigned int* indices, unsigned int count,
                                                ObjectTrackerResult* results, unsigned int size,
                                                void* userData)
{
    if (!trackings_)
        return refuseAsync("TrackObjectsExt");
    Tracking request{.results = results, .size = size, .userData = userData};
    const Status refused = holdListed(image, request, indices, count, "Object Index");
    return refused ? refused : queue(request);
}

// Once `leaving` is set, no further request can hold the object. If none is pending it is freed
// here; otherwise the last `release` frees it and this call waits for that. A call from the
// tracking thread returns without waiting, and the object goes later.
Status ObjectTrackerImplHybrid::UnregisterObject(unsigned int handle)
{
    std::unique_lock lock(mutex_);
    Object* const object = find(handle);
    if (!object)
        return refuse(TARU_ERROR_INVALID_PARAM,
                      "TARU::ObjectTracker::UnregisterObject - Invalid Tracker Object");
    object->leaving = true;
    if (!object->pending)
        free(handle);
    else if (std::this_thread::get_id() != trackingThread_) // a tracking callback would wait for its own end
        freed_.wait(lock, [&] {
            // Looks for the handle, not through `object`, which may dangle once `free` has erased
            // entries. The wait unlocks `mutex_`, which `release` needs to get that far.
            return std::none_of(objects_.begin(), objects_.end(),
                                [&](const Object& other) { return other.handle == handle; });
        });
    return TARU_SUCCESS;
}

Status ObjectTrackerImplHybrid::GetSaliencyMap(unsigned int* indices, unsigned int count, _Image* map)
{
    // Objects can't be unregistered while the mutex is locked.
    std::lock_guard lock(mutex_);
    if (!indices)
        return refuse(TARU_ERROR_INVALID_PARAM,
                      "TARU::ObjectTracker::GetSaliencyMap - Invalid parameter 'pIndices'");
    // The map is checked like a luma image: its chroma stride doesn't matter.
    if (!holdsFrame(map, false))
        return refuse(TARU_ERROR_INVALID_PARAM,
                      "TARU::ObjectTracker::GetSaliencyMap - Invalid parameter 'pSaliencyMap'");
    if (!count) {
        logInformation("TARU::ObjectTRacker::GetSaliencyMap - No objects selected to generate map");
        return TARU_ERROR_INVALID_PARAM;
    }
    for (uint32_t i = 0; i < count; ++i)
        if (!isValid(indices, i)) {
            logFailure("TARU::ObjectTracker::GetSaliencyMap - Invalid Object Index %p in 'pIndices[%d]'",
                       reinterpret_cast<void*>(uintptr_t(indices[i])), int(i));
            return TARU_ERROR_OT_OBJECT_INDEX;
        }
    completePlanes(map->dimension, map->format);
    std::lock_guard coreLock(coreMutex_);
    // An exception leaves this value in place, so lack of memory is logged and returned like a map
    // with nothing to draw.
    MYRTracker::Saliency result = MYRTracker::Saliency::nothingToDraw;
    try {
        result = core_.getSaliencyMap(indices, count, map->data);
    } catch (const std::exception&) { // no memory
    }
    switch (result) {
    case MYRTracker::Saliency::drawn:
        return TARU_SUCCESS;
    case MYRTracker::Saliency::noColour:
        logFailure("TARU::ObjectTRacker::GetSaliencyMap - No color input provided");
        break;
    case MYRTracker::Saliency::nothingToDraw:
        logFailure("TARU::ObjectTRacker::GetSaliencyMap - Internal error");
        break;
    }
    return TARU_ERROR_OT_SALIENCY;
}

} // namespace

ObjectTracker::~ObjectTracker() = default;

// Returns null on failure. A null context logs one line; the other failures log their reason and
// then a general line.
ObjectTracker* ObjectTracker::newInstance(Context* context, _ImageDimension dimension, ColorFormat format,
                                          TrackingCallback tracking, RegistrationCallback registration,
                                          ObjectTracker_Precision precision, void* userData)
{
    if (!context) {
        logFailure("TARU::ObjectTracker::newInstance - Invalid parameter 'pTaruContext'");
        return nullptr;
    }
    const myrFrameFormat frame = frameFormat(dimension, format);
    // The chroma stride is compared with the width rounded down to an even number, so a width of
    // 641 needs at least 640.
    if (!frame.width || !frame.height || frame.lumaStride < frame.width ||
        (frame.colour && frame.chromaStride < (frame.width & ~1u)))
        logFailure("TARU::ObjectTracker::ObjectTracker() - Invalid parameter 'sDimension'");
    else if (format > TARU_COLOR_LUMA_CHROMA_ALT)
        logFailure("TARU::ObjectTracker::ObjectTracker - Unsupported Color Format");
    else
        try {
            const MYRTrackerConfig config{.colour = frame.colour,
                                          .precision = precision == TARU_OT_PRECISION_HIGH,
                                          .saliency = 1,
                                          .dsp = dspModeOf(modeOf(*context))};
            return new ObjectTrackerImplHybrid(frame, format, config, tracking, registration, userData);
        } catch (const std::exception&) {
            logFailure("TARU::ObjectTracker::ObjectTracker - Tracker Initialization Failed");
        }
    logFailure("TARU::ObjectTracker::newInstance - Unable to initialize ObjectTracker");
    return nullptr;
}

ObjectTracker* ObjectTracker::newInstance(Context* context, _ImageDimension dimension,
                                          TrackingCallback tracking, RegistrationCallback registration,
                                          ObjectTracker_Precision precision, void* userData)
{
    // Logged at each call, but not a failure: the call goes on with luma images.
    logFailure(
        "TARU::ObjectTracker::newInstance - Deprecated function is being used. Please switch to the newer "
        "newInstance function");
    return newInstance(context, dimension, TARU_COLOR_LUMA, tracking, registration, precision, userData);
}

Status ObjectTracker::deleteInstance(ObjectTracker* tracker)
{
    // Deleting waits for both workers to finish. For a null tracker it does nothing, which still
    // counts as success.
    delete tracker;
    return TARU_SUCCESS;
}

} // namespace TARU
