// How the tracker decides between the box of the optical flow and the detections, frame after frame.
#include "engine/tracker/frameBuffer.h"
#include "engine/tracker/fusion.h"
#include "tests/engine/movingObject.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <memory>

namespace {

struct TrackerFusion : testing::Test {
    // The boxes of detections are 32 x 32 pixels at even positions: windows of 16 x 16 in the scale of half
    // size.
    bool fuse(const myrRect& flow, const std::vector<myrRect>& found = {})
    {
        std::vector<DetectionScaleResult> detections;
        for (const myrRect& box : found)
            detections.push_back(myrDetection(frame->scaleSpace(), ImagePyramidGaussian::perOctave,
                                              {box.x / 2, box.y / 2, 16, 16}, 1));
        return fuse(flow, detections);
    }
    bool fuse(const myrRect& flow, std::vector<DetectionScaleResult>& detections)
    {
        return myrFuse(state, {.scales = frame->scaleSpace(),
                               .frame = {320, 240},
                               .window = {16, 16},
                               .patches = patches.get(),
                               .flow = {flow},
                               .detections = detections});
    }
    // Teaches the verifier, a nearest-neighbour classifier, one patch of the object and one of something
    // else.
    void learn(const myrRect& object, const myrRect& other)
    {
        const ImagePyramidGaussian& scales = frame->scaleSpace();
        patches = std::make_unique<myrPatchModel>();
        for (const bool positive : {true, false}) {
            const auto [scale, window] = myrScaleSpaceMap(scales, positive ? object : other, 16);
            myrPatchModelAdd(*patches, myrVerifierExtract(scales[scale].image, window), positive);
        }
    }

    MovingObject scene{320, 240};
    myrFrameBufferSet frames{
        {.width = 320, .height = 240, .lumaStride = 320, .chromaStride = 0, .colour = false},
        TARU::TARU_MEM_HEAP};
    myrTrackingHold frame = [&] {
        scene.draw(216, 116, 0.8f);
        return frames.newFrame(scene.pixels.data(), nullptr);
    }();
    std::unique_ptr<myrPatchModel> patches;
    MYRObjectState state{.initialWidth = 32, .initialHeight = 32, .aspect = 1, .learned = 11};
};

constexpr myrRect object{200, 100, 32, 32}, ground{50, 50, 32, 32};

} // namespace

TEST_F(TrackerFusion, FindsALostObjectInTheThirdFrame)
{
    for (int frame = 0; frame < 3; ++frame) {
        fuse({}, {object, ground});
        EXPECT_TRUE(state.reported.box.empty()) << "two places that are equally likely";
    }
    for (const myrRect& expected : {myrRect{}, myrRect{}, object}) {
        fuse({}, {object});
        EXPECT_EQ(state.reported.box, expected);
    }
    fuse({}, {object});
    EXPECT_EQ(state.reported.box, object) << "where it was verified before";
}

TEST_F(TrackerFusion, LeavesTheFlowForWhatIsSeenElsewhere)
{
    learn(object, ground);
    for (const myrRect& expected : {ground, ground, object}) {
        fuse(ground, {object});
        EXPECT_EQ(state.reported.box, expected);
    }
    EXPECT_TRUE(state.reported.verified);
}

TEST_F(TrackerFusion, AveragesTheFlowWithDetectionsThere)
{
    const myrRect near{98, 100, 32, 32};
    fuse({101, 100, 32, 32}, {near, near, near, {200, 100, 32, 32}});
    EXPECT_EQ(state.reported.box, (myrRect{100, 100, 32, 32})) << "99.5: the flow weighs as much as the rest";
}

TEST_F(TrackerFusion, SortsDetectionsWhenThereAreMany)
{
    std::vector<DetectionScaleResult> detections(121);
    detections[120].score = 2;
    fuse({}, detections);
    EXPECT_EQ(detections[0].score, 2) << "the learning looks at the first ones";
}

TEST_F(TrackerFusion, KeepsTheAspect)
{
    state.aspect = 0.5f;
    fuse({100, 100, 40, 40});
    EXPECT_EQ(state.reported.box, (myrRect{100, 100, 40, 80}));
    fuse({100, 180, 40, 40});
    EXPECT_EQ(state.reported.box, (myrRect{100, 160, 40, 80})) << "inside the frame";
}

TEST_F(TrackerFusion, GivesUpWhatIsntVerifiedForLong)
{
    learn(object, ground);
    std::fill(scene.pixels.begin(), scene.pixels.end(), 128);
    frame = frames.newFrame(scene.pixels.data(), nullptr);
    for (int i = 1; i <= 61; ++i) {
        fuse({0, 50, 32, 32});
        EXPECT_EQ(state.reported.box.empty(), i == 61) << "frame " << i;
    }
}

TEST_F(TrackerFusion, LearnsFromFewerFramesWithTime)
{
    state.learned = 85;
    state.verifiedRun = 5;
    std::string learned;
    for (uint32_t i = 0; i < 12; ++i)
        learned += fuse({100 + i, 100, 32, 32}) ? '1' : '0';
    EXPECT_EQ(learned, "111110000100");
}
