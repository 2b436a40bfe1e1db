/*
 * Carries one object's box from frame to frame. Each call of track runs the subclass's follow,
 * which updates object and detections, then hands these to the learner and keeps the frame for the
 * next call. Finished models come back from the learner inside follow. On the CPU the work is a
 * task graph whose nodes share the tracker's members; for the DSP, models, state and detections
 * pass through one record in device memory.
 */
#include "engine/tracker/singleObject.h"

#include "engine/base/log.h"
#include "engine/graph/jumboRunner.h"
#include "engine/tracker/fusion.h"

#include <algorithm>

using namespace zun::graph;

namespace {

// The shorter side becomes 16 and the longer one follows in proportion, rounded down: 100 x 40
// gives 40 x 16. The box's shorter side is the divisor, so it must not be 0.
zunSize2D modelWindow(const myrRect& box)
{
    constexpr uint32_t side = myrPatch::side;
    return box.w >= box.h ? zunSize2D{side * box.w / box.h, side} : zunSize2D{side, side * box.h / box.w};
}

// Registration counts as the first frame, with the given box as its result. The aspect may later
// halve or double: 100 x 40 has 2.5 and allows 1.25 to 5.
MYRObjectState initialState(const myrRect& box)
{
    const MYRResult found{box, 1, true};
    const float aspect = float(box.w) / float(box.h);
    return {.initialWidth = box.w,
            .initialHeight = box.h,
            .aspect = aspect,
            .minAspect = aspect * 0.5f,
            .maxAspect = aspect * 2,
            .frames = 1,
            .learned = 1,
            .previous = found,
            .fused = found,
            .reported = found,
            .verifiedWidth = box.w,
            .verifiedHeight = box.h};
}

} // namespace

// The learner is built from frame before previous_ takes the hold over, because previous_ is
// declared last. After that frame is moved from, so the body uses previous_.
MYRSingleObjectTracker::MYRSingleObjectTracker(myrFrameBufferSet& frames, myrTrackingHold frame,
                                               const myrRect& box)
    : frames(frames), window(modelWindow(box)), object(initialState(box)), learner(frame->image(), window),
      previous_(std::move(frame))
{
    learner.feed(previous_.get(), object, {});
}

const MYRResult& MYRSingleObjectTracker::track(myrTrackingHold frame)
{
    const Step step = follow(*frame.get(), *previous_.get());
    // The learner gets nothing and previous_ stays, so the next call follows on from the last
    // frame that succeeded.
    if (step == Step::failed)
        return object.reported;
    // The limit is for the whole buffer set, which a tracker's objects share. Without a frame to
    // learn from, the learner still gets the state, with an empty hold and no detections.
    if (step == Step::worthLearning && frames.countLearning() < myrFrameBufferSet::maxLearning)
        learner.feed(frame.get(), object, detections);
    else
        learner.feed({}, object, {});
    previous_ = std::move(frame);
    return object.reported;
}

// Builds the graph once; each follow runs it again. DetPre precedes the scans, which may overlap,
// and Det_Pos waits for every scan. OF isn't ordered relative to these; its box reaches Fusion
// through flowResult_.
myrProcessorTracker::myrProcessorTracker(myrFrameBufferSet& frames, myrTrackingHold frame, const myrRect& box)
    : MYRSingleObjectTracker(frames, std::move(frame), box), graph_(JumboRunner::getDefault(), "Tracker")
{
    constexpr uint32_t cost = 10000;
    const Input<Self> me(&self_);
    graph_.createNode("OF", registrationOf<cost, flow>(), me, Output<MYRResult>(flowResult_));
    NodeBase& prepared = *graph_.createNode("DetPre", registrationOf<cost, prepareScan>(), me);
    NodeBase& collected = *graph_.createNode("Det_Pos", registrationOf<cost, collect>(), me);
    for (uint32_t i = 0; i < ImagePyramidGaussian::count; ++i) {
        scaleNumbers_[i].value = i;
        NodeBase& scanned =
            *graph_.createNode("DetProcess_" + std::to_string(i), registrationOf<cost, scan>(), me,
                               Input<uint32_t>(scaleNumbers_[i]));
        scanned.runAfter(prepared);
        collected.runAfter(scanned);
    }
    graph_.createNode("Fusion", registrationOf<cost, fuse>(), me, Input<const MYRResult>(flowResult_))
        ->runAfter(collected);
}

// Models are taken before the graph starts, so no node sees one change while it works. The two
// frame pointers are meant for this call only, during which track holds both frames.
MYRSingleObjectTracker::Step myrProcessorTracker::follow(myrFrameBuffer& frame, myrFrameBuffer& previousFrame)
{
    ++object.frames;
    takeModels();
    current_ = &frame;
    before_ = &previousFrame;
    return graph_.runAndWait() ? Step::failed : worthLearning_ ? Step::worthLearning : Step::done;
}

void myrProcessorTracker::takeModels()
{
    learner.takeModels(
        [&](const myrLinearModel& model) {
            if (detector_)
                detector_->updateModel(model);
            else
                detector_.emplace(frames.layout.planes, window, model);
        },
        [&](const myrPatchModel& model) {
            if (patches_)
                *patches_ = model;
            else
                patches_ = std::make_unique<myrPatchModel>(model);
        });
}

// Clears the result first, because flowResult_ outlives the run and would keep the last frame's
// box. The box stays empty when the object was lost or its shape strays too far: within the limits
// of initialState, 100 x 40 can't become 60 x 60, as an aspect of 1 is below 1.25.
void myrProcessorTracker::flow(NodeStub&, Self* self, MYRResult* found)
{
    constexpr uint32_t minSide = 8;
    const MYRObjectState& object = self->object;
    *found = {};
    if (object.previous.box.empty())
        return;
    self->corners_.moveTo(object.previous.box);
    const myrRect box = myrMedianFlow(self->before_->pyramid(), self->current_->pyramid(), myrPyramidLevels,
                                      self->corners_, minSide);
    const float aspect = box.empty() ? 0 : float(box.w) / float(box.h);
    if (aspect > object.minAspect && aspect < object.maxAspect)
        found->box = box;
}

// Looks for the object at its last fused size, or at its initial size when it is lost. Until the
// first linear model arrives, this node, scan and collect do nothing.
void myrProcessorTracker::prepareScan(NodeStub&, Self* self)
{
    const ImagePyramidGaussian& scales = self->current_->scaleSpace();
    const MYRObjectState& object = self->object;
    const myrRect& box = object.fused.box;
    if (self->detector_)
        self->detector_->prepare(scales, self->current_->image().size(),
                                 box.empty() ? zunSize2D{object.initialWidth, object.initialHeight}
                                             : zunSize2D{box.w, box.h});
}

void myrProcessorTracker::scan(NodeStub&, Self* self, uint32_t scale)
{
    if (self->detector_)
        self->detector_->scanScale(self->current_->scaleSpace(), scale);
}

void myrProcessorTracker::collect(NodeStub&, Self* self)
{
    if (self->detector_)
        self->detector_->collect(self->current_->scaleSpace(), self->detections);
}

// The only node that changes object. flow and prepareScan read it, so both must have ended.
void myrProcessorTracker::fuse(NodeStub&, Self* self, const MYRResult* flow)
{
    self->worthLearning_ = myrFuse(self->object, {.scales = self->current_->scaleSpace(),
                                                  .frame = self->current_->image().size(),
                                                  .window = self->window,
                                                  .patches = self->patches_.get(),
                                                  .flow = *flow,
                                                  .detections = self->detections});
}

// The base gets frame.get() instead of the moved hold, because frame is used again below. If the
// constructor throws, the destructor doesn't run, so an id of 0 is never unregistered.
myrDspTracker::myrDspTracker(const myrDspSession& session, myrFrameBufferSet& frames, myrTrackingHold frame,
                             const myrRect& box)
    : MYRSingleObjectTracker(frames, frame.get(), box), session_(session),
      memory_(TARU::allocateBlock<uint8_t>(sizeof(Exchange), TARU::TARU_MEM_DEVICE))
{
    if (!memory_) {
        TARU::logFailure("TARU::ObjectTracker - Unable to allocate memory in Register Object with DSP");
        throw myrDspRefusal();
    }
    exchange_ = new (memory_.get()) Exchange{};
    session.companions->taruMYRRegisterObjectK(session.handle, frame->memory(), box.x, box.y, box.w, box.h,
                                               &id_);
    if (!id_) {
        TARU::logFailure("TARU::ObjectTracker - Unable to Register Object with DSP");
        throw myrDspRefusal();
    }
}

// Runs before memory_ is freed, so the object is unregistered while the shared record still
// exists.
myrDspTracker::~myrDspTracker()
{
    session_.companions->taruMYRUnregisterObjectK(session_.handle, id_);
}

MYRSingleObjectTracker::Step myrDspTracker::follow(myrFrameBuffer& frame, myrFrameBuffer& previousFrame)
{
    uint32_t linearSize = 0, patchesSize = 0;
    // Only a newly finished model gets a size above 0. The record keeps the last one, whose
    // upperThreshold is passed in each call.
    learner.takeModels(
        [&](const myrLinearModel& model) {
            exchange_->linear = model;
            linearSize = sizeof model;
        },
        [&](const myrPatchModel& model) {
            exchange_->patches = model;
            patchesSize = sizeof model;
        });
    uint32_t count = 0, found = 0;
    const bool tracked = session_.companions->taruMYRTrackObjectsK(
        session_.handle, id_, frame.memory(), previousFrame.memory(), exchange_->linear.upperThreshold,
        &exchange_->linear, linearSize, &exchange_->patches, patchesSize, &exchange_->state,
        sizeof exchange_->state, exchange_->detections, sizeof exchange_->detections, &count, &found);
    // object is untouched up to here, so a failure leaves the last result in place.
    if (!tracked || !isSound(exchange_->state))
        return Step::failed;
    const uint32_t learned = object.learned;
    object = exchange_->state;
    object.learned = learned;

    const ImagePyramidGaussian& scales = frames.scaleSizes;
    detections.clear();
    std::copy_if(exchange_->detections, exchange_->detections + std::min(count, myrMaxDetections),
                 std::back_inserter(detections), [&](const DetectionScaleResult& detection) {
                     // The scale is tested first because the next test uses it as an index.
                     return detection.scale < ImagePyramidGaussian::count &&
                            myrIsWithin(detection.window, scales[detection.scale].image.size());
                 });
    return found && !object.fused.box.empty() ? Step::worthLearning : Step::done;
}

// The boxes will address pixels, so they must lie in the frame whatever the DSP returns.
bool myrDspTracker::isSound(const MYRObjectState& state) const
{
    return myrIsWithin(state.fused.box, frames.workingSize) &&
           myrIsWithin(state.reported.box, frames.workingSize);
}
