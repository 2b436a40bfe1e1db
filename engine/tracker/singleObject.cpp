#include "engine/tracker/singleObject.h"

#include "engine/base/log.h"
#include "engine/graph/jumboRunner.h"
#include "engine/tracker/fusion.h"

#include <algorithm>

using namespace zun::graph;

namespace {

zunSize2D modelWindow(const myrRect& box)
{
    constexpr uint32_t side = myrPatch::side;
    return box.w >= box.h ? zunSize2D{side * box.w / box.h, side} : zunSize2D{side, side * box.h / box.w};
}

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

MYRSingleObjectTracker::MYRSingleObjectTracker(myrFrameBufferSet& frames, myrTrackingHold frame,
                                               const myrRect& box)
    : frames(frames), window(modelWindow(box)), object(initialState(box)), learner(frame->image(), window),
      previous(std::move(frame))
{
    learner.feed(previous.get(), object, {});
}

const MYRResult& MYRSingleObjectTracker::track(myrTrackingHold frame)
{
    const Step step = follow(*frame.get(), *previous.get());
    if (step == Step::failed)
        return object.reported;
    if (step == Step::worthLearning && frames.countLearning() < myrFrameBufferSet::maxLearning)
        learner.feed(frame.get(), object, detections);
    else
        learner.feed({}, object, {});
    previous = std::move(frame);
    return object.reported;
}

myrProcessorTracker::myrProcessorTracker(myrFrameBufferSet& frames, myrTrackingHold frame, const myrRect& box)
    : MYRSingleObjectTracker(frames, std::move(frame), box), graph(JumboRunner::getDefault(), "Tracker")
{
    constexpr uint32_t cost = 10000;
    const Input<Self> me(&self);
    graph.createNode("OF", registrationOf<cost, flow>(), me, Output<MYRResult>(flowResult));
    NodeBase& prepared = *graph.createNode("DetPre", registrationOf<cost, prepareScan>(), me);
    NodeBase& collected = *graph.createNode("Det_Pos", registrationOf<cost, collect>(), me);
    for (uint32_t i = 0; i < ImagePyramidGaussian::count; ++i) {
        scaleNumbers[i].value = i;
        NodeBase& scanned = *graph.createNode("DetProcess_" + std::to_string(i), registrationOf<cost, scan>(),
                                              me, Input<uint32_t>(scaleNumbers[i]));
        scanned.runAfter(prepared);
        collected.runAfter(scanned);
    }
    graph.createNode("Fusion", registrationOf<cost, fuse>(), me, Input<const MYRResult>(flowResult))
        ->runAfter(collected);
}

MYRSingleObjectTracker::Step myrProcessorTracker::follow(myrFrameBuffer& frame, myrFrameBuffer& previousFrame)
{
    ++object.frames;
    takeModels();
    current = &frame;
    before = &previousFrame;
    return graph.runAndWait() ? Step::failed : worthLearning ? Step::worthLearning : Step::done;
}

void myrProcessorTracker::takeModels()
{
    learner.takeModels(
        [&](const myrLinearModel& model) {
            if (detector)
                detector->updateModel(model);
            else
                detector.emplace(frames.layout.planes, window, model);
        },
        [&](const myrPatchModel& model) {
            if (patches)
                *patches = model;
            else
                patches = std::make_unique<myrPatchModel>(model);
        });
}

void myrProcessorTracker::flow(NodeStub&, Self* self, MYRResult* found)
{
    constexpr uint32_t minSide = 8;
    const MYRObjectState& object = self->object;
    *found = {};
    if (object.previous.box.empty())
        return;
    self->corners.moveTo(object.previous.box);
    const myrRect box = myrMedianFlow(self->before->pyramid(), self->current->pyramid(), myrPyramidLevels,
                                      self->corners, minSide);
    const float aspect = box.empty() ? 0 : float(box.w) / float(box.h);
    if (aspect > object.minAspect && aspect < object.maxAspect)
        found->box = box;
}

void myrProcessorTracker::prepareScan(NodeStub&, Self* self)
{
    const ImagePyramidGaussian& scales = self->current->scaleSpace();
    const MYRObjectState& object = self->object;
    const myrRect& box = object.fused.box;
    if (self->detector)
        self->detector->prepare(scales, self->current->image().size(),
                                box.empty() ? zunSize2D{object.initialWidth, object.initialHeight}
                                            : zunSize2D{box.w, box.h});
}

void myrProcessorTracker::scan(NodeStub&, Self* self, uint32_t scale)
{
    if (self->detector)
        self->detector->scanScale(self->current->scaleSpace(), scale);
}

void myrProcessorTracker::collect(NodeStub&, Self* self)
{
    if (self->detector)
        self->detector->collect(self->current->scaleSpace(), self->detections);
}

void myrProcessorTracker::fuse(NodeStub&, Self* self, const MYRResult* flow)
{
    self->worthLearning = myrFuse(self->object, {.scales = self->current->scaleSpace(),
                                                 .frame = self->current->image().size(),
                                                 .window = self->window,
                                                 .patches = self->patches.get(),
                                                 .flow = *flow,
                                                 .detections = self->detections});
}

myrDspTracker::myrDspTracker(const myrDspSession& session, myrFrameBufferSet& frames, myrTrackingHold frame,
                             const myrRect& box)
    : MYRSingleObjectTracker(frames, frame.get(), box), session(session),
      memory(TARU::allocateBlock<uint8_t>(sizeof(Exchange), TARU::TARU_MEM_DEVICE))
{
    if (!memory) {
        TARU::logFailure("TARU::ObjectTracker - Unable to allocate memory in Register Object with DSP");
        throw myrDspRefusal();
    }
    exchange = new (memory.get()) Exchange{};
    session.companions->taruMYRRegisterObjectK(session.handle, frame->memory(), box.x, box.y, box.w, box.h,
                                               &id);
    if (!id) {
        TARU::logFailure("TARU::ObjectTracker - Unable to Register Object with DSP");
        throw myrDspRefusal();
    }
}

myrDspTracker::~myrDspTracker()
{
    session.companions->taruMYRUnregisterObjectK(session.handle, id);
}

MYRSingleObjectTracker::Step myrDspTracker::follow(myrFrameBuffer& frame, myrFrameBuffer& previousFrame)
{
    uint32_t linearSize = 0, patchesSize = 0;
    learner.takeModels(
        [&](const myrLinearModel& model) {
            exchange->linear = model;
            linearSize = sizeof model;
        },
        [&](const myrPatchModel& model) {
            exchange->patches = model;
            patchesSize = sizeof model;
        });
    uint32_t count = 0, found = 0;
    const bool tracked = session.companions->taruMYRTrackObjectsK(
        session.handle, id, frame.memory(), previousFrame.memory(), exchange->linear.upperThreshold,
        &exchange->linear, linearSize, &exchange->patches, patchesSize, &exchange->state,
        sizeof exchange->state, exchange->detections, sizeof exchange->detections, &count, &found);
    if (!tracked || !isSound(exchange->state))
        return Step::failed;
    const uint32_t learned = object.learned;
    object = exchange->state;
    object.learned = learned;

    const ImagePyramidGaussian& scales = frames.scaleSizes;
    detections.clear();
    std::copy_if(exchange->detections, exchange->detections + std::min(count, myrMaxDetections),
                 std::back_inserter(detections), [&](const DetectionScaleResult& detection) {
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
