// Follows one object, on the processor or on the DSP.
#pragma once

#include "engine/graph/graph.h"
#include "engine/tracker/learner.h"
#include "engine/tracker/medianFlow.h"

#include <optional>

// The tracker's session with the companions.
struct myrDspSession {
    const TARU::DspCompanions* companions = nullptr;
    void* handle = nullptr;
};

class MYRSingleObjectTracker {
public:
    // The box is the object's in the frame, at the working size. Throws when there is no memory.
    MYRSingleObjectTracker(myrFrameBufferSet& frames, myrTrackingHold frame, const myrRect& box);
    virtual ~MYRSingleObjectTracker() = default;

    // Returns where the object is in the frame; an empty box when it isn't there.
    const MYRResult& track(myrTrackingHold frame);

    const MYRObjectState& state() const { return object; }
    // Returns when all frames are learned from that were worth it.
    void waitForLearning() { learner.wait(); }

protected:
    enum class Step { failed, done, worthLearning };
    // Brings the state and the detections up to the frame; leaves them as they were when that fails.
    virtual Step follow(myrFrameBuffer& frame, myrFrameBuffer& previousFrame) = 0;

    myrFrameBufferSet& frames;
    const zunSize2D window; // the object's size in the models, with a smaller side of 16
    MYRObjectState object;
    myrDetections detections;
    myrObjectLearner learner;

private:
    myrTrackingHold previous;
};

// Looks along the flow and everywhere in the frame at the same time, on the shared runners.
class myrProcessorTracker final : public MYRSingleObjectTracker {
public:
    myrProcessorTracker(myrFrameBufferSet& frames, myrTrackingHold frame, const myrRect& box);

private:
    using Self = myrProcessorTracker;

    Step follow(myrFrameBuffer& frame, myrFrameBuffer& previousFrame) override;
    void takeModels();

    // The nodes' kernels.
    static void flow(zun::graph::NodeStub&, Self* self, MYRResult* found);
    static void prepareScan(zun::graph::NodeStub&, Self* self);
    static void scan(zun::graph::NodeStub&, Self* self, uint32_t scale);
    static void collect(zun::graph::NodeStub&, Self* self);
    static void fuse(zun::graph::NodeStub&, Self* self, const MYRResult* flow);

    // Both come with the first models.
    std::optional<myrObjectDetector> detector;
    std::unique_ptr<myrPatchModel> patches;

    myrFrameBuffer* current = nullptr;
    myrFrameBuffer* before = nullptr;
    bool worthLearning = false;
    myrCorners corners;

    Self* const self = this;
    zun::graph::ChannelValue<MYRResult> flowResult;
    zun::graph::ChannelValue<uint32_t> scaleNumbers[ImagePyramidGaussian::count];
    zun::graph::Graph graph; // ends before what its nodes use
};

// One tracker has at most one object there.
class myrDspTracker final : public MYRSingleObjectTracker {
public:
    // Throws myrDspRefusal when the companions don't take the object.
    myrDspTracker(const myrDspSession& session, myrFrameBufferSet& frames, myrTrackingHold frame,
                  const myrRect& box);
    ~myrDspTracker() override;

private:
    Step follow(myrFrameBuffer& frame, myrFrameBuffer& previousFrame) override;
    bool isSound(const MYRObjectState& state) const;

    // What the DSP reads and writes.
    struct Exchange {
        myrLinearModel linear;
        myrPatchModel patches;
        MYRObjectState state;
        DetectionScaleResult detections[myrMaxDetections];
    };

    const myrDspSession session;
    uint32_t id = 0;
    TARU::Block<uint8_t> memory;
    Exchange* exchange;
};

struct myrDspRefusal : std::exception {};
