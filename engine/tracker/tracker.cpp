/*
 * Keeps the list of followed objects and translates between the client's frame and the smaller
 * working size. Registration and tracking first turn the client's planes into one reduced frame,
 * on which every object's own tracker then works. Small boxes are afterwards refined on the
 * client's luma, and colour models, where kept, learn from the result and later supply the
 * saliency map. One object at a time may run on the DSP, the others on the CPU. The objects use
 * frames_ and dsp_, so they must go first.
 */
#include "engine/tracker/tracker.h"

#include "engine/base/log.h"
#include "engine/tracker/numbers.h"
#include "nimbro.h"

#include <algorithm>
#include <atomic>
#include <limits>

using nmb::toInteger;
using TARU::logFailure;

namespace {

// Ids are unique in the whole process.
uint32_t nextId()
{
    // 0 means failure to callers, so the counter steps over it: 4294967295 is followed by 1. It is
    // atomic because trackers on several threads share it.
    static std::atomic<uint32_t> last{0};
    uint32_t id = ++last;
    return id ? id : ++last;
}

} // namespace

// The colour scale is chosen for a factor of the working width divided by 320 in whole numbers:
// 960 asks for 3, and 300 for 0.
MYRTracker::MYRTracker(const myrFrameFormat& format, const MYRTrackerConfig& config)
    : format_(format), dspMode_(config.dsp), saliency_(config.colour && config.saliency), selection_(format),
      colourScale_(myrScaleSpaceClosest(myrScaleSpaceInit(format.workingSize(), 1),
                                        float(format.workingSize().width / 320)))
{
    dsp_.companions = TARU::dspCompanions();
    if (dspMode_ != myrDspMode::never)
        openDsp(config);
    // frames_ is still null if the DSP wasn't tried or device memory ran out. Frames in device
    // memory are kept even when the DSP gave no handle; the CPU trackers then use them.
    if (!frames_)
        frames_ = std::make_unique<myrFrameBufferSet>(format, TARU::TARU_MEM_HEAP);
    myrRandom(4);
    if (dsp_.companions &&
        !dsp_.companions->taruMV_Init(format.width, format.height, format.lumaStride, &motion_))
        dsp_.companions->taruMVData_Init(&motionData_, motion_);
}

MYRTracker::~MYRTracker()
{
    // A DSP tracker unregisters its object through dsp_.handle, so the objects must be gone before
    // closeDsp releases it.
    objects_.clear();
    closeDsp();
}

void MYRTracker::openDsp(const MYRTrackerConfig& config)
{
    if (dsp_.companions) {
        try {
            frames_ = std::make_unique<myrFrameBufferSet>(format_, TARU::TARU_MEM_DEVICE);
            dsp_.companions->taruMYRInitK(&config, &frames_->layout, &dsp_.handle);
        } catch (const std::bad_alloc&) { // no device memory
        }
    }
    // The handle is null whether companions, device memory or the DSP's consent is lacking. Only
    // the mode "always" makes that an error; otherwise all objects go to the CPU.
    if (!dsp_.handle) {
        logFailure("TARU::ObjectTracker - Unable to Initialize KORA");
        if (dspMode_ == myrDspMode::always)
            throw myrDspRefusal();
    }
}

void MYRTracker::closeDsp()
{
    if (dsp_.handle)
        dsp_.companions->taruMYRReleaseK(dsp_.handle);
    if (motion_)
        dsp_.companions->taruMV_Release(&motion_);
    if (motionData_)
        dsp_.companions->taruMVData_Release(&motionData_, motionData_);
}

// Cuts off what lies outside the frame: x = -10 with width 50 becomes x = 0 with width 40. The end
// is computed in 64 bits because start + length can overflow 32. A box wholly outside, or with a
// negative length, gets length 0.
myrRect MYRTracker::clip(const TARU::_Rect& roi) const
{
    const auto side = [](int32_t start, int32_t length, uint32_t limit) {
        const int64_t first = std::max(start, 0);
        const int64_t end = std::min(int64_t(start) + length, int64_t(limit));
        return std::pair(uint32_t(first), uint32_t(std::max<int64_t>(end - first, 0)));
    };
    const auto [x, w] = side(roi.x, roi.width, format_.width);
    const auto [y, h] = side(roi.y, roi.height, format_.height);
    return {x, y, w, h};
}

// The first check sees the uncut size, so a box that runs over the right or lower edge is too big
// instead of being trimmed. The second sees what clip leaves: x = -90 with width 100 keeps only 10
// pixels and is too small.
MYRTracker::Fit MYRTracker::checkROI(const TARU::_Rect& roi) const
{
    const auto positive = [](int32_t value) { return uint32_t(std::max(value, 0)); };
    const Fit fit = checkBox({positive(roi.x), positive(roi.y), positive(roi.width), positive(roi.height)});
    return fit == Fit::accepted ? checkBox(clip(roi)) : fit;
}

MYRTracker::Fit MYRTracker::checkBox(const myrRect& box) const
{
    const uint32_t factor = format_.factor();
    const uint32_t width = box.w / factor, height = box.h / factor;
    if (width < myrPatch::side || height < myrPatch::side)
        return Fit::tooSmall;
    // A box that reaches the working size's edge is refused too: with factor 2 and a working width
    // of 640, x = 0 and width 1280 give 640, which is too big, while width 1278 gives 639 and
    // passes.
    if (box.x / factor + width >= frames_->workingSize.width ||
        box.y / factor + height >= frames_->workingSize.height)
        return Fit::tooBig;
    // The detector needs a scale in which the object's shorter side is as long as a patch's. So an object is
    // too big when its shorter side is longer than that even in the coarsest scale.
    const auto& coarsest = frames_->scaleSizes[ImagePyramidGaussian::count - 1];
    const bool tooWide = float(width) / myrPatch::side > coarsest.sx;
    const bool tooHigh = float(height) / myrPatch::side > coarsest.sy;
    return (width <= height && tooWide) || (height <= width && tooHigh) ? Fit::tooBig : Fit::accepted;
}

myrTrackingHold MYRTracker::newFrame(const myrFramePlanes& planes)
{
    myrTrackingHold frame = frames_->newFrame(planes.luma, planes.chroma);
    // Done even if no object is on the DSP yet, since one may be registered on this frame and will
    // need it again as the previous frame.
    if (frame && dsp_.handle) {
        const myrImage& image = frame->image();
        dsp_.companions->taruMYRCreatePyramidsK(dsp_.handle, image.plane[0], image.plane[1], image.plane[2],
                                                image.width * image.height, frame->memory(),
                                                &frames_->layout);
    }
    return frame;
}

// The DSP is tried only while no other object is on it. So even in the mode "always" a second
// object runs on the CPU; that mode only forbids the fallback after a refusal.
MYRTracker::Object MYRTracker::makeObject(myrFrameBuffer* frame, const myrRect& box)
{
    Object object{
        .id = nextId(), .onDsp = false, .tracker = nullptr, .projection = nullptr, .colours = nullptr};
    const bool dspIsFree = dsp_.handle && std::none_of(objects_.begin(), objects_.end(),
                                                       [](const Object& other) { return other.onDsp; });
    if (dspIsFree) {
        try {
            object.tracker = std::make_unique<myrDspTracker>(dsp_, *frames_, frame, box);
            object.onDsp = true;
            return object;
        } catch (const myrDspRefusal&) {
            if (dspMode_ == myrDspMode::always)
                throw;
            logFailure("TARU::ObjectTracker - Trying alternate implementation for Registration");
        }
    }
    object.tracker = std::make_unique<myrProcessorTracker>(*frames_, frame, box);
    return object;
}

// The object joins the list only when all its parts exist, so a failure leaves the list as it was.
// Sizes are rounded down: with factor 2, a side of 33 gives 16 and passes, 31 gives 15 and fails.
// The projection tracker gets the box in the client's pixels, the others in working pixels.
uint32_t MYRTracker::registerObject(const myrFramePlanes& planes, const TARU::_Rect& roi, bool keepColours)
{
    const myrRect box = clip(roi);
    const uint32_t factor = format_.factor();
    const myrRect working{box.x / factor, box.y / factor, box.w / factor, box.h / factor};
    if (objects_.size() == maxObjects || working.w < myrPatch::side || working.h < myrPatch::side)
        return 0;
    const myrTrackingHold frame = newFrame(planes);
    if (!frame)
        return 0;
    try {
        Object object = makeObject(frame.get(), working);
        object.projection = std::make_unique<myrProjectionTracker>(zunSize2D{format_.width, format_.height},
                                                                   format_.lumaStride, planes.luma, box);
        if (saliency_ && keepColours) {
            object.colours = std::make_unique<myrColorRegionModel>(frames_->scaleSizes[colourScale_].image);
            updateColours(object, *frame.get(), working);
        }
        objects_.push_back(std::move(object));
        return objects_.back().id;
    } catch (const myrDspRefusal&) {
    } catch (const std::exception&) { // no memory, or no thread for the learning
        logFailure("TARU::ObjectTracker - Unable to allocate memory for Object Tracker");
    }
    return 0;
}

// selection_ carries the progress from call to call. No box yet means that the selection goes on,
// an empty box that it failed. id stays 0 unless an object was registered.
MYRTracker::Selection MYRTracker::registerObjectByPoint(const myrFramePlanes& planes, int32_t x, int32_t y,
                                                        uint32_t mode, bool keepColours, uint32_t& id)
{
    id = 0;
    std::optional<myrRect> found = selection_.step(planes.luma, planes.chroma, x, y, mode);
    if (!found)
        return Selection::goesOn;
    if (found->empty())
        return Selection::failed;
    myrRectScale(*found, 0.1f, {format_.width, format_.height});
    const TARU::_Rect roi{int32_t(found->x), int32_t(found->y), int32_t(found->w), int32_t(found->h)};
    id = registerObject(planes, roi, keepColours);
    return id ? Selection::registered : Selection::failed;
}

// Results are cleared first, so each early exit leaves zeros. An id should occur once per call,
// because track advances its object each time.
void MYRTracker::trackObjects(const myrFramePlanes& planes, const uint32_t* ids, uint32_t count,
                              TARU::ObjectTrackerResult* results)
{
    std::fill_n(results, count, TARU::ObjectTrackerResult{});
    const myrTrackingHold frame = newFrame(planes);
    if (!frame)
        return;
    for (uint32_t i = 0; i < count; ++i) {
        Object* const object = find(ids[i]);
        if (!object)
            continue;
        const MYRResult found = object->tracker->track(frame.get());
        myrRect box = frames_->scaleBoxToFrame(found.box);
        if (box.empty())
            continue;
        // Only boxes under a fifth of the frame in both directions are refined: in 1920 x 1080, up
        // to 383 x 215.
        if (5 * box.w < format_.width && 5 * box.h < format_.height)
            box = object->projection->update(planes.luma, box);
        results[i] = {box.x, box.y, box.w, box.h, toInteger<uint32_t>(found.confidence * 100), 0};
        // Skipped for lost objects by the test above. It needs found.box, in working pixels; box
        // is already in the client's.
        if (object->colours)
            updateColours(*object, *frame.get(), found.box);
    }
}

void MYRTracker::updateColours(Object& object, myrFrameBuffer& frame, const myrRect& box)
{
    const auto& [image, sx, sy] = frame.scaleSpace()[colourScale_];
    object.colours->update(image,
                           {toInteger<uint32_t>(float(box.x) / sx), toInteger<uint32_t>(float(box.y) / sy),
                            toInteger<uint32_t>(float(box.w) / sx), toInteger<uint32_t>(float(box.h) / sy)});
}

MYRTracker::Object* MYRTracker::find(uint32_t id)
{
    const auto found =
        std::find_if(objects_.begin(), objects_.end(), [&](const Object& object) { return object.id == id; });
    return found == objects_.end() ? nullptr : &*found;
}

// Removing the object on the DSP makes room there for the next one registered; objects already on
// the CPU stay there.
void MYRTracker::unregisterObject(uint32_t id)
{
    std::erase_if(objects_, [&](const Object& object) { return object.id == id; });
}

void MYRTracker::waitForLearning()
{
    for (Object& object : objects_)
        object.tracker->waitForLearning();
}

// Adds up the masks of the objects in view, limited to 255, so 200 and 100 give 255. The masks fit
// sum because the colour models were made for the same scale. Two blurs follow, the second writing
// back into sum. When nothing is drawn, map isn't touched.
MYRTracker::Saliency MYRTracker::getSaliencyMap(const uint32_t* ids, uint32_t count, uint8_t* map)
{
    if (!saliency_)
        return Saliency::noColour;
    const myrImage& image = frames_->scaleSizes[colourScale_].image;
    std::vector<uint8_t> sum(size_t(image.width) * image.height), smooth(sum.size());
    bool drawn = false;
    for (uint32_t i = 0; i < count; ++i) {
        const Object* const object = find(ids[i]);
        if (!object->colours || object->tracker->state().fused.box.empty())
            continue;
        drawn = true;
        std::transform(sum.begin(), sum.end(), object->colours->mask().begin(), sum.begin(),
                       [](uint8_t a, uint8_t b) { return uint8_t(std::min(a + b, 255)); });
    }
    if (!drawn)
        return Saliency::nothingToDraw;
    nmbBoxFilter11x11u8(sum.data(), image.width, image.height, image.width, smooth.data(), image.width);
    nmbBoxFilter11x11u8(smooth.data(), image.width, image.height, image.width, sum.data(), image.width);
    const myrImage& working = frames_->scaleSizes[0].image;
    if (colourScale_) {
        smooth.resize(size_t(working.width) * working.height);
        nmbScaleUpPolyu8(sum.data(), image.width, image.height, image.width, smooth.data(), working.width,
                         working.height, working.width);
        sum.swap(smooth);
    }
    // Scales the map to the frame's size. The map has the working size, which is rounded up: columns and rows
    // that the frame doesn't cover are left out.
    const uint32_t factor = format_.factor();
    // With factor 2, a frame width of 1270 covers 635 of 640 working columns. The stride is still
    // 640.
    nmbScaleUpPolyu8(sum.data(), format_.width / factor, format_.height / factor, working.width, map,
                     format_.width, format_.height, format_.lumaStride);
    return Saliency::drawn;
}
