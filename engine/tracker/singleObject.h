// Follows one object, on the CPU or on the DSP.
#pragma once

#include "engine/graph/graph.h"
#include "engine/tracker/learner.h"
#include "engine/tracker/medianFlow.h"

#include <optional>

// The DSP's companion libraries, with the handle that they gave to one tracker.
struct myrDspSession {
    const TARU::DspCompanions* companions = nullptr;
    void* handle = nullptr;
};

class MYRSingleObjectTracker {
public:
    // "box" is the object's place in "frame". All boxes are in pixels of the working size. Throws when there
    // is no memory.
    MYRSingleObjectTracker(myrFrameBufferSet& frames, myrTrackingHold frame, const myrRect& box);
    virtual ~MYRSingleObjectTracker() = default;

    // Returns the object's box in the frame, which is empty when the object isn't found.
    const MYRResult& track(myrTrackingHold frame);

    const MYRObjectState& state() const { return object; }
    // Waits until all queued frames are learned from.
    void waitForLearning() { learner.wait(); }

protected:
    enum class Step { failed, done, worthLearning };
    // Updates `object` and `detections` for the frame. On failure object.reported is still the last frame's.
    virtual Step follow(myrFrameBuffer& frame, myrFrameBuffer& previousFrame) = 0;

    myrFrameBufferSet& frames;
    const zunSize2D window; // the detector's window: the object's proportions with a shorter side of 16
    MYRObjectState object;
    myrDetections detections;
    myrObjectLearner learner;

private:
    myrTrackingHold previous_;
};

// Runs optical flow and detector in parallel, as a task graph on the process's pool of runners.
class myrProcessorTracker final : public MYRSingleObjectTracker {
public:
    myrProcessorTracker(myrFrameBufferSet& frames, myrTrackingHold frame, const myrRect& box);

private:
    using Self = myrProcessorTracker;

    Step follow(myrFrameBuffer& frame, myrFrameBuffer& previousFrame) override;
    void takeModels();

    // The functions that the graph's nodes run.
    static void flow(zun::graph::NodeStub&, Self* self, MYRResult* found);
    static void prepareScan(zun::graph::NodeStub&, Self* self);
    static void scan(zun::graph::NodeStub&, Self* self, uint32_t scale);
    static void collect(zun::graph::NodeStub&, Self* self);
    static void fuse(zun::graph::NodeStub&, Self* self, const MYRResult* flow);

    // The learnt models. `detector_` and `patches_` are empty until the learning has finished its first ones.
    std::optional<myrObjectDetector> detector_;
    std::unique_ptr<myrPatchModel> patches_;

    myrFrameBuffer* current_ = nullptr;
    myrFrameBuffer* before_ = nullptr;
    bool worthLearning_ = false;
    myrCorners corners_;

    Self* const self_ = this;
    zun::graph::ChannelValue<MYRResult> flowResult_;
    zun::graph::ChannelValue<uint32_t> scaleNumbers_[ImagePyramidGaussian::count];
    zun::graph::Graph graph_; // last, because its destructor waits for nodes that use the other members
};

// At most one object of each tracker is followed on the DSP.
class myrDspTracker final : public MYRSingleObjectTracker {
public:
    // Throws myrDspRefusal when the companions refuse the object.
    myrDspTracker(const myrDspSession& session, myrFrameBufferSet& frames, myrTrackingHold frame,
                  const myrRect& box);
    ~myrDspTracker() override;

private:
    Step follow(myrFrameBuffer& frame, myrFrameBuffer& previousFrame) override;
    bool isSound(const MYRObjectState& state) const;

    // Shared with the DSP.
    struct Exchange {
        myrLinearModel linear;
        myrPatchModel patches;
        MYRObjectState state;
        DetectionScaleResult detections[myrMaxDetections];
    };

    const myrDspSession session_;
    uint32_t id_ = 0;
    TARU::Block<uint8_t> memory_;
    Exchange* exchange_;
};

struct myrDspRefusal : std::exception {};
