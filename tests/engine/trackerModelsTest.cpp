// The parts of the tracker, from geometry to the models that it learns.
#include "engine/tracker/frameBuffer.h"
#include "engine/tracker/medianFlow.h"
#include "engine/tracker/numbers.h"
#include "engine/tracker/pointSelection.h"
#include "engine/tracker/projection.h"
#include "engine/tracker/singleObject.h"
#include "engine/tracker/tracker.h"
#include "nimbro.h"
#include "tests/engine/movingObject.h"
#include "tests/fakes.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <map>

namespace {

// A grey image with memory of its own.
struct Canvas {
    Canvas(uint32_t width, uint32_t height, uint8_t value = 0)
        : pixels(width * height, value), image{.width = width,
                                               .height = height,
                                               .stride = width,
                                               .planes = 1,
                                               .plane = {pixels.data()}}
    {
    }

    uint8_t& at(uint32_t x, uint32_t y) { return pixels[y * image.width + x]; }
    // Draws one bright rectangle on a dark background.
    void show(const myrRect& thing)
    {
        std::fill(pixels.begin(), pixels.end(), 60);
        for (uint32_t y = thing.y; y < thing.y + thing.h; ++y)
            std::fill_n(&at(thing.x, y), thing.w, 200);
    }

    std::vector<uint8_t> pixels;
    myrImage image;
};

myrFrameFormat format(uint32_t width, uint32_t height, bool colour = false)
{
    return {.width = width, .height = height, .lumaStride = width, .chromaStride = width, .colour = colour};
}

} // namespace

TEST(TrackerGeometry, GrowsAndCutsBoxes)
{
    const auto scaled = [](myrRect box, float part, zunSize2D limit) {
        myrRectScale(box, part, limit);
        return box;
    };
    EXPECT_EQ(scaled({100, 100, 50, 40}, 0.1f, {640, 480}), (myrRect{95, 96, 60, 48}));
    EXPECT_EQ(scaled({100, 100, 50, 40}, 0.1f, {120, 480}), (myrRect{95, 96, 25, 48}));
    EXPECT_EQ(scaled({100, 100, 50, 40}, -0.6f, {}), myrRect{});
    EXPECT_EQ(scaled({100, 100, 50, 40}, -0.3f, {120, 480}), (myrRect{100, 100, 20, 40}));
    EXPECT_EQ(scaled({700, 5, 12, 10}, 0, {640, 480}), (myrRect{705, 5, 1, 10})) << "beyond the frame";
    myrRect corner{5, 5, 10, 10};
    myrRectExpand(corner, {8, 8});
    EXPECT_EQ(corner, (myrRect{0, 0, 23, 23}));
}

TEST(TrackerGeometry, MeasuresOverlapAndMean)
{
    EXPECT_EQ(myrRectOverlap({3, 4, 5, 6}, {3, 4, 5, 6}), 1);
    EXPECT_EQ(myrRectOverlap({0, 0, 5, 5}, {5, 0, 5, 5}), 0) << "they only touch";
    EXPECT_FLOAT_EQ(myrRectOverlap({0, 0, 4, 4}, {2, 0, 4, 4}), 1 / 3.f);
    const myrRect boxes[] = {{0, 0, 10, 10}, {10, 10, 20, 20}};
    const float weights[] = {1, 3};
    EXPECT_EQ(myrRectMean(boxes, weights, 2), (myrRect{8, 8, 18, 18}));
}

TEST(TrackerNumbers, DrawTheStandardSequence)
{
    myrRandom(4);
    for (int32_t expected : {67228, 1129900996, 48149351, 1792290985})
        EXPECT_EQ(myrRandom(0), expected);
    myrRandom(1);
    for (int i = 1; i < 10000; ++i)
        myrRandom(0);
    EXPECT_EQ(myrRandom(0), 1043618065);
    myrRandom(4);
    uint32_t values[] = {0, 1, 2, 3, 4};
    myrShuffle(values, 5);
    EXPECT_TRUE(std::equal(std::begin(values), std::end(values), std::begin({0u, 4u, 1u, 3u, 2u})));
}

TEST(TrackerNumbers, FindMediansAndProducts)
{
    float even[] = {3, 1, 2, 4};
    EXPECT_EQ(myrSelectMedianFloat(even, 4), 2);
    uint32_t pair[] = {7, 5};
    EXPECT_EQ(myrSelectMedianU32(pair, 2), 5u);
    const std::vector<int16_t> large(100000, 32767);
    EXPECT_EQ(myrDot16x16To64(large.data(), large.data(), 100000), 107367628900000);
    EXPECT_EQ(myrDot16x16(large.data(), large.data(), 100000), int32_t(uint32_t(107367628900000)));
}

TEST(TrackerScales, ShrinkThreeTimesPerOctave)
{
    const auto widths = [](zunSize2D frame) {
        std::vector<uint32_t> result;
        for (const auto& scale : myrScaleSpaceInit(frame, 1).scales)
            result.insert(result.end(), {scale.image.width, scale.image.height});
        return result;
    };
    EXPECT_EQ(widths({320, 240}), (std::vector<uint32_t>{320, 240, 256, 192, 204, 152, 160, 120, 128, 96, 102,
                                                         76, 80, 60, 64, 48, 51, 38}));
    EXPECT_EQ(widths({240, 136}), (std::vector<uint32_t>{240, 136, 192, 108, 152, 88, 120, 68, 96, 54, 76, 44,
                                                         60, 34, 48, 27, 38, 22}));
    const ImagePyramidGaussian scales = myrScaleSpaceInit({320, 240}, 1);
    EXPECT_EQ(myrScaleSpaceClosest(scales, 1.9f), 0u);
    EXPECT_EQ(myrScaleSpaceClosest(scales, 2.6f), 3u);
    EXPECT_EQ(myrScaleSpaceClosest(scales, 0), 0u);
}

// Frames are reduced by a whole factor. The sizes include the smallest frames and some that aren't multiples
// of their factor: the sanitiser sees accesses outside their memory, the colour shows pixels that were never
// written.
TEST(TrackerFrames, KeepAConstantColourInEveryScale)
{
    const zunSize2D sizes[] = {{16, 16}, {104, 48}, {161, 241}, {323, 481}, {487, 970}, {650, 1201}};
    for (const auto& [width, height] : sizes)
        for (const bool colour : {false, true}) {
            SCOPED_TRACE(testing::Message() << width << " x " << height << (colour ? " in colour" : ""));
            const std::vector<uint8_t> luma(width * height, 100), chroma((width + 1) * (height / 2), 50);
            myrFrameFormat given = format(width, height, colour);
            given.chromaStride = width + width % 2;
            myrFrameBufferSet frames(given, TARU::TARU_MEM_HEAP);
            const myrTrackingHold frame = frames.newFrame(luma.data(), chroma.data());
            frame->pyramid();
            const ImagePyramidGaussian& scales = frame->scaleSpace();
            for (uint32_t i = 0; i < ImagePyramidGaussian::count; ++i)
                for (uint32_t k = 0; k < scales[i].image.planes; ++k)
                    EXPECT_EQ(*scales[i].image.plane[k], k ? 50 : 100) << "scale " << i << ", plane " << k;
        }
}

// A horizontal ramp keeps its position and its value in every plane, for every factor by which frames are
// reduced.
TEST(TrackerFrames, KeepPositionsAtTheWorkingSize)
{
    const struct {
        uint32_t height, factor;
    } factors[] = {{240, 1}, {241, 2}, {480, 2}, {481, 4}, {960, 4}, {961, 6}, {1080, 6}, {1081, 8}};
    for (const auto& [height, factor] : factors)
        EXPECT_EQ(format(640, height).factor(), factor) << height << " rows";

    for (const auto& [width, height] :
         {zunSize2D{320, 240}, {640, 480}, {1280, 720}, {1920, 1080}, {2560, 1440}}) {
        const uint32_t factor = format(width, height).factor();
        std::vector<uint8_t> luma(width * height), chroma(width * height / 2);
        for (uint32_t i = 0; i < luma.size(); ++i)
            luma[i] = uint8_t(200 * (i % width) / width);
        for (uint32_t i = 0; i < chroma.size(); i += 2) {
            chroma[i] = luma[i % width];
            chroma[i + 1] = uint8_t(200 - luma[i % width]);
        }
        // Luma also has stripes of a pixel's width at the working size. Smoothing removes them.
        for (uint32_t i = 0; i < luma.size(); ++i)
            luma[i] = uint8_t(luma[i] + (i % width / factor % 2 ? 5 : -5));
        myrFrameBufferSet frames(format(width, height, true), TARU::TARU_MEM_HEAP);
        const myrTrackingHold frame = frames.newFrame(luma.data(), chroma.data());
        const myrImage& working = frame->image();
        const size_t at = size_t(height / factor * 3 / 4) * working.stride + width / factor * 3 / 4;
        const int expected[] = {150, 150, 50};
        for (uint32_t k = 0; k < 3; ++k)
            EXPECT_NEAR(working.plane[k][at], expected[k], 2) << height << " rows, plane " << k;
    }

    const myrFrameBufferSet frames(format(1920, 1080), TARU::TARU_MEM_HEAP);
    EXPECT_EQ(frames.scaleBoxToFrame({290, 150, 30, 34}), (myrRect{1740, 900, 179, 179}));
    EXPECT_TRUE(frames.scaleBoxToFrame({10, 181, 20, 3}).empty())
        << "starts in the rows that pad the working size";
}

TEST(TrackerFrames, SplitTheirChromaInOneCall)
{
    myrFrameBufferSet frames(format(64, 64, true), TARU::TARU_MEM_HEAP);
    const std::vector<uint8_t> luma(64 * 64), chroma(64 * 32);
    std::vector<std::string> calls;
    {
        CapturedLog log;
        libLogPrint = 1;
        frames.newFrame(luma.data(), chroma.data());
        libLogPrint = 0;
        calls = log.take();
    }
    EXPECT_EQ(std::ranges::count_if(calls,
                                    [](const std::string& line) {
                                        return line.find("nmbColorYCbCr420PseudoPlanarToYCbCr420Planaru8") !=
                                               line.npos;
                                    }),
              1);
}

TEST(TrackerFrames, KeepWhatIsHeld)
{
    myrFrameBufferSet frames(format(64, 64), TARU::TARU_MEM_HEAP);
    const std::vector<uint8_t> luma(64 * 64);
    std::vector<myrTrackingHold> holds;
    for (uint32_t i = 0; i < myrFrameBufferSet::slots; ++i)
        holds.push_back(frames.newFrame(luma.data(), nullptr));
    EXPECT_TRUE(holds.back());
    EXPECT_FALSE(frames.newFrame(luma.data(), nullptr));
    myrLearningHold learning(holds[3].get());
    EXPECT_EQ(frames.countLearning(), 1u);
    holds[3] = {};
    EXPECT_FALSE(frames.newFrame(luma.data(), nullptr));
    learning = {};
    EXPECT_TRUE(frames.newFrame(luma.data(), nullptr));
}

TEST(TrackerFlow, MovesTheBoxWithItsContent)
{
    MovingObject scene(320, 240);
    myrFrameBufferSet frames(format(320, 240), TARU::TARU_MEM_HEAP);
    const auto frameAt = [&](float x, float y) {
        scene.draw(x, y, 2);
        return frames.newFrame(scene.pixels.data(), nullptr);
    };
    const myrTrackingHold before = frameAt(150, 120), after = frameAt(153, 118);
    const auto follow = [](const myrTrackingHold& from, const myrTrackingHold& to, myrCorners& corners) {
        return myrMedianFlow(from->pyramid(), to->pyramid(), myrPyramidLevels, corners, 8);
    };
    myrCorners corners;
    corners.moveTo({115, 85, 70, 70});
    EXPECT_EQ(follow(before, after, corners), (myrRect{118, 83, 70, 70}));
    const float right = corners.x1;
    const std::vector<uint8_t> nothing(320 * 240, 9);
    EXPECT_TRUE(follow(after, frames.newFrame(nothing.data(), nullptr), corners).empty());
    EXPECT_EQ(corners.x1, right) << "a box that isn't found stays where it was";

    // The object moves by a quarter of a pixel per frame, which must not be lost by rounding its box.
    myrTrackingHold last = frameAt(150, 120);
    corners.moveTo({115, 85, 70, 70});
    myrRect box;
    for (int i = 1; i <= 20; ++i) {
        myrTrackingHold next = frameAt(150 + 0.25f * float(i), 120);
        box = follow(last, next, corners);
        corners.moveTo(box);
        last = std::move(next);
    }
    EXPECT_EQ(box, (myrRect{120, 85, 70, 70}));
}

TEST(TrackerFlow, ScalesAndClipsTheBoxOrGivesUp)
{
    MovingObject scene(320, 240);
    myrFrameBufferSet frames(format(320, 240), TARU::TARU_MEM_HEAP);
    const auto frameOf = [&](float y, float scale, float angle = 0) {
        scene.draw(160, y, scale, angle);
        return frames.newFrame(scene.pixels.data(), nullptr);
    };
    const auto follow = [](const myrTrackingHold& from, const myrTrackingHold& to, const myrRect& box) {
        myrCorners corners;
        corners.moveTo(box);
        return myrMedianFlow(from->pyramid(), to->pyramid(), myrPyramidLevels, corners, 8);
    };
    const myrTrackingHold wide = frameOf(120, 4);
    const myrRect grown = follow(wide, frameOf(120, 4.2f), {110, 100, 100, 40});
    EXPECT_EQ(grown.w, 105u);
    EXPECT_EQ(grown.h, 42u);
    EXPECT_EQ(follow(frameOf(199, 1.8f), frameOf(207, 1.8f), {125, 164, 70, 70}), (myrRect{125, 170, 70, 70}))
        << "stays in the frame";
    scene.draw(150, 42, 2);
    const myrTrackingHold low = frames.newFrame(scene.pixels.data(), nullptr);
    scene.draw(150, 34, 2);
    EXPECT_EQ(follow(low, frames.newFrame(scene.pixels.data(), nullptr), {110, 4, 80, 76}).y, 0u);
    int found = 0;
    for (int i = 1; i <= 12; ++i)
        found += !follow(wide, frameOf(120, 4, 0.5f * float(i)), {110, 70, 100, 100}).empty();
    EXPECT_LE(found, 4) << "the flow can't follow such large rotations";
}

TEST(TrackerFeatures, DontDependOnBrightness)
{
    Canvas dark(40, 40), bright(40, 40);
    for (uint32_t i = 0; i < dark.pixels.size(); ++i) {
        dark.pixels[i] = uint8_t(i * 7919 % 101);
        bright.pixels[i] = uint8_t(2 * dark.pixels[i] + 50);
    }
    myrPixelPairFeatures features(1);
    features.setSize({16, 16}, 40);
    int8_t ofDark[myrMaxFeatures], ofBright[myrMaxFeatures];
    features.extract(dark.image, 3, 5, ofDark);
    features.extract(bright.image, 3, 5, ofBright);
    EXPECT_TRUE(std::equal(ofDark, ofDark + myrFeaturesPerPlane, ofBright));
    EXPECT_EQ(ofDark[0], dark.at(3, 5 + 8) > dark.at(3 + 3, 5 + 12)) << "the first pair of pixels";
}

// Windows are weighed eight at a time, with a remainder, and one by one in the last row of the image.
TEST(TrackerFeatures, GiveARowOfWindowsTheSumsOfEachWindow)
{
    Canvas noise(150, 40);
    for (uint32_t i = 0; i < noise.pixels.size(); ++i)
        noise.pixels[i] = uint8_t(i * 2654435761u >> 24);
    myrPixelPairFeatures features(1);
    features.setSize({16, 20}, 150);
    int16_t weights[myrFeaturesPerPlane];
    for (uint32_t i = 0; i < myrFeaturesPerPlane; ++i)
        weights[i] = int16_t(i * 40503);
    for (const myrWindowRow& row :
         {myrWindowRow{3, 0, 4, 33}, {0, 19, 8, 8}, {14, 7, 8, 16}, {1, 5, 8, 3}, {6, 20, 4, 33}}) {
        int32_t sums[33];
        features.weigh(noise.image, row, weights, sums);
        for (uint32_t i = 0; i < row.count; ++i) {
            int8_t values[myrMaxFeatures];
            features.extract(noise.image, row.x + i * row.step, row.y, values);
            EXPECT_EQ(sums[i], myrDot8x16(values, weights, features.count()))
                << "window " << i << " of the row at " << row.x << ", " << row.y;
        }
    }
}

TEST(TrackerFeatures, AreSelectedByTheirWeight)
{
    myrLinearModel model;
    model.dimension = 192;
    for (int i = 0; i < 192; ++i)
        model.weights[i] = int16_t(i < 64 ? -1 : i);
    model.weights[100] = 1;
    const myrFeatureMask leftOut = myrLinearModelSelect(model, 128);
    EXPECT_EQ(leftOut.count(), 64u);
    EXPECT_TRUE(leftOut[63]);
    EXPECT_FALSE(leftOut[100]) << "of equally large weights, the first are removed";
    EXPECT_EQ(model.dimension, 128u);
    EXPECT_EQ(model.weights[127], 191);
    EXPECT_TRUE(myrLinearModelSelect(model, 128).none());
}

TEST(TrackerTrainer, FindsTheBorder)
{
    myrLinearTrainer trainer(1);
    const int8_t one = 1, zero = 0;
    trainer.addSample(&one, true);
    trainer.addSample(&zero, false);
    myrLinearModel model;
    trainer.train(model, 500);
    EXPECT_NEAR(model.weights[0], 4096, 60);
    EXPECT_NEAR(model.bias, 0, 60);
}

TEST(TrackerTrainer, MakesRoom)
{
    myrLinearTrainer trainer(64, 100, 20);
    for (uint32_t i = 0; i < 1000; ++i) {
        int8_t features[64];
        for (uint32_t k = 0; k < 64; ++k)
            features[k] = i * 2654435761u >> (8 + k % 24) & 1;
        features[5] = i & 1;
        trainer.addSample(features, i & 1);
        ASSERT_LE(trainer.sampleCount(), 100u);
    }
    myrLinearModel model;
    trainer.train(model, 500);
    EXPECT_LE(trainer.sampleCount(), 80u);
    int8_t features[64] = {};
    EXPECT_LT(myrLinearModelScore(model, features).score, 0.5f);
    features[5] = 1;
    EXPECT_GT(myrLinearModelScore(model, features).score, 0.5f);
}

TEST(TrackerVerifier, ComparesWithBothSides)
{
    Canvas picture(40, 40, 128);
    for (uint32_t y = 0; y < 16; ++y)
        for (uint32_t x = 0; x < 16; ++x) {
            picture.at(x, y) = x < 8 ? 50 : 150;           // the object
            picture.at(x + 20, y) = y < 8 ? 50 : 150;      // something else
            picture.at(x, y + 20) = x < 8 ? 60 : 160;      // the object, brighter
            picture.at(x + 20, y + 20) = x < 8 ? 150 : 50; // its opposite
        }
    const auto patch = [&](uint32_t x, uint32_t y) {
        return myrVerifierExtract(picture.image, {x, y, 16, 16});
    };
    const auto model = std::make_unique<myrPatchModel>();
    EXPECT_TRUE(myrPatchModelAdd(*model, patch(0, 0), true));
    EXPECT_EQ(myrPatchModelClassify(*model, patch(0, 0)).result, myrClass::undecided) << "without negatives";
    EXPECT_TRUE(myrPatchModelAdd(*model, patch(20, 0), false));
    EXPECT_FLOAT_EQ(myrPatchModelConfidence(*model, patch(0, 0)), 1);
    EXPECT_FLOAT_EQ(myrPatchModelConfidence(*model, patch(0, 20)), 1);
    EXPECT_FLOAT_EQ(myrPatchModelConfidence(*model, patch(20, 20)), 1 / 3.f);
    const Canvas flat(40, 40, 7);
    EXPECT_FLOAT_EQ(myrPatchModelConfidence(*model, myrVerifierExtract(flat.image, {30, 30, 20, 12})), 0.5f);
    const auto tall = [&] { return myrVerifierExtract(picture.image, {0, 0, 16, 32}); };
    const myrPatch before = tall();
    std::fill_n(&picture.at(0, 28), 16, 255);
    EXPECT_FALSE(std::ranges::equal(before.values, tall().values)) << "all pixels of a larger window count";
    for (uint32_t i = 0; i < myrPatchModel::maxPositives; ++i)
        EXPECT_TRUE(myrPatchModelAdd(*model, patch(0, 0), true));
    EXPECT_EQ(model->positiveCount, myrPatchModel::maxPositives);
    while (model->negativeCount < myrPatchModel::maxNegatives)
        EXPECT_TRUE(myrPatchModelAdd(*model, patch(20, 0), false));
    EXPECT_FALSE(myrPatchModelAdd(*model, patch(20, 0), false));
}

TEST(TrackerScanner, VisitsEveryPosition)
{
    const ImagePyramidGaussian scales = myrScaleSpaceInit({80, 64}, 1);
    myrScanner scanner;
    std::map<std::array<uint32_t, 3>, int> visits;
    for (int scan = 0; scan < 16; ++scan)
        for (const auto& region : scanner.select(scales, {0, 0, 80, 64}, {16, 16}, {8, 8}, {40, 40}))
            scanner.scan(region, {16, 16}, [&](const myrWindowRow& row) {
                for (uint32_t i = 0; i < row.count; ++i)
                    ++visits[{region.scale, row.x + i * row.step, row.y}];
                return true;
            });
    for (const auto& [at, count] : visits)
        EXPECT_EQ(count, at[0] < 3 ? 1 : 4);
    size_t positions = 0;
    for (uint32_t i = 0; i < 5; ++i)
        positions += ((scales[i].image.width - 16) / 2 + 1) * ((scales[i].image.height - 16) / 2 + 1);
    EXPECT_EQ(visits.size(), positions) << "in scales 0 to 4, up to a factor of 2.5";

    // A part of the frame: its right half.
    uint32_t inside = 0;
    for (const auto& region : scanner.select(scales, {40, 0, 40, 64}, {16, 16}, {8, 8}, {16, 16}))
        scanner.scan(region, {16, 16}, [&](const myrWindowRow& row) {
            EXPECT_TRUE(row.x >= region.box.x &&
                        row.x + (row.count - 1) * row.step + 16 <= region.box.x + region.box.w &&
                        row.y + 16 <= region.box.y + region.box.h)
                << row.count << " windows from " << row.x << ", " << row.y;
            return inside += row.count;
        });
    EXPECT_GT(inside, 0u);
}

TEST(TrackerDetector, ForgetsTheLastFrameAndModel)
{
    MovingObject scene(320, 240);
    myrFrameBufferSet frames(format(320, 240, true), TARU::TARU_MEM_HEAP);
    scene.draw(100, 100);
    const myrTrackingHold frame = frames.newFrame(scene.pixels.data(), &scene.pixels[320 * 240]);
    const auto detect = [](myrObjectDetector& detector, const myrTrackingHold& in) {
        std::vector<DetectionScaleResult> found;
        detector.prepare(in->scaleSpace(), {320, 240}, {40, 40});
        for (uint32_t i = 0; i < ImagePyramidGaussian::count; ++i)
            detector.scanScale(in->scaleSpace(), i);
        detector.collect(in->scaleSpace(), found);
        return found;
    };
    myrLinearModel first, second;
    first.dimension = second.dimension = 192;
    for (int i = 0; i < 192; ++i) {
        first.weights[i] = int16_t(500 + i);
        second.weights[i] = int16_t(700 - i);
    }
    myrObjectDetector changed(3, {16, 16}, first), fresh(3, {16, 16}, second);
    changed.updateModel(second);
    const auto expected = detect(fresh, frame);
    const auto found = detect(changed, frame);
    ASSERT_FALSE(expected.empty());
    EXPECT_TRUE(
        std::equal(found.begin(), found.end(), expected.begin(), expected.end(),
                   [](const auto& a, const auto& b) { return a.box == b.box && a.score == b.score; }));
    const std::vector<uint8_t> flat(320 * 240 * 3 / 2, 128);
    EXPECT_TRUE(detect(changed, frames.newFrame(flat.data(), flat.data())).empty());
}

namespace {

struct TrackerLearning : testing::Test {
    TrackerLearning()
    {
        myrRandom(4); // the seed decides in which order samples are visited
        scene.draw(100, 100);
    }

    myrTrackingHold takeFrame() { return frames.newFrame(scene.pixels.data(), nullptr); }
    // A detection of 32 x 32 pixels with the upper left corner of the box.
    static DetectionScaleResult detectionAt(const myrTrackingHold& frame, const myrRect& box)
    {
        return myrDetection(frame->scaleSpace(), ImagePyramidGaussian::perOctave,
                            {box.x / 2, box.y / 2, 16, 16}, 1);
    }
    static float marginOf(const myrVerifierLearning& learning, const myrTrackingHold& frame,
                          const myrRect& box)
    {
        return myrVerifierCheckBox(learning.model(), frame->scaleSpace(), box, {16, 16}).score;
    }
    static MYRObjectState stateAt(const myrRect& box, uint32_t frames)
    {
        MYRObjectState state{.frames = frames};
        state.fused.box = box;
        return state;
    }

    MovingObject scene{320, 240};
    myrFrameBufferSet frames{format(320, 240), TARU::TARU_MEM_HEAP};
};

} // namespace

TEST_F(TrackerLearning, TellsTheObjectFromALookalike)
{
    constexpr myrRect object{80, 80, 32, 32}, copy{200, 80, 32, 32};
    // The copy beside the object has negated brightness in its lowest eighth.
    for (uint32_t y = 80; y < 112; ++y)
        for (uint32_t x = 80; x < 112; ++x) {
            const uint8_t pixel = scene.pixels[y * 320 + x];
            scene.pixels[y * 320 + x + 120] = uint8_t(y < 108 ? pixel : 255 - pixel);
        }
    const myrTrackingHold frame = takeFrame();
    myrVerifierLearning learning({16, 16});
    learning.learn(frame.get(), stateAt(object, 1), {});
    EXPECT_GT(marginOf(learning, frame, copy), 0);
    learning.learn(frame.get(), stateAt(object, 2), {detectionAt(frame, object), detectionAt(frame, copy)});
    EXPECT_LT(marginOf(learning, frame, copy), -0.3f);
    EXPECT_GT(marginOf(learning, frame, object), 0.3f);
}

// The object is 50 pixels wide, and 20 in the reduced frame that suits its size. Negative samples are windows
// of 16 x 16 in that frame, as the detector's are, not of 20 x 20.
TEST_F(TrackerLearning, TakesTheSurroundingsInTheModelsSize)
{
    const myrTrackingHold frame = takeFrame();
    myrVerifierLearning learning({16, 16});
    learning.learn(frame.get(), stateAt({100, 100, 50, 50}, 1), {});
    const auto [scale, left] = myrScaleSpaceMap(frame->scaleSpace(), {50, 100, 50, 50}, 16);
    const myrPatch patch = myrVerifierExtract(frame->scaleSpace()[scale].image, {left.x, left.y, 16, 16});
    ASSERT_GT(learning.model().negativeCount, 0u);
    EXPECT_TRUE(std::ranges::equal(learning.model().negatives[0].patch.values, patch.values));
}

TEST_F(TrackerLearning, KnowsItsOwnDetections)
{
    constexpr myrRect object{80, 80, 32, 32};
    const myrTrackingHold frame = takeFrame();
    const DetectionScaleResult own = detectionAt(frame, object);
    const myrImage& image = frame->scaleSpace()[own.scale].image;
    myrDetectorLearning learning(frame->image(), {16, 16});
    for (uint32_t i = 1; i <= 40; ++i)
        learning.learn(frame.get(), stateAt(object, i), {own});
    myrPixelPairFeatures features(1);
    int8_t values[myrMaxFeatures];
    features.setSize({16, 16}, image.stride);
    features.extract(image, own.window.x, own.window.y, values);
    EXPECT_GT(myrLinearModelScore(learning.model(), values).score, 0.5f);
}

// The object has stripes two pixels wide, so a training that samples it half a pixel off learns something
// else.
TEST_F(TrackerLearning, SeesObjectsOfAllWidthsWhereTheyAre)
{
    for (uint32_t side : {24u, 27u, 29u}) {
        scene.draw(100, 100);
        for (uint32_t y = 80; y < 120; ++y)
            for (uint32_t x = 80; x < 120; ++x)
                scene.pixels[y * 320 + x] = x & 2 ? 200 : 50;
        const myrTrackingHold frame = takeFrame();
        myrDetectorLearning learning(frame->image(), {16, 16});
        learning.learn(frame.get(), stateAt({84, 84, side, side}, 1), {});
        myrPixelPairFeatures features(1);
        int8_t values[myrMaxFeatures];
        features.setSize({side, side}, 320);
        features.extract(frame->image(), 84, 84, values);
        EXPECT_GT(myrLinearModelScore(learning.model(), values).score, 0.5f) << side << " pixels wide";
    }
}

TEST_F(TrackerLearning, LearnsNothingFromObjectsAtTheBorder)
{
    const myrTrackingHold frame = takeFrame();
    constexpr myrRect border{10, 80, 40, 40};
    EXPECT_FALSE(myrDetectorLearning(frame->image(), {16, 16}).learn(frame.get(), stateAt(border, 5), {}));
    EXPECT_FALSE(myrVerifierLearning({16, 16}).learn(frame.get(), stateAt(border, 5), {}));
}

TEST_F(TrackerLearning, TakesAtMostTenFrames)
{
    myrProcessorTracker tracker(frames, takeFrame(), {80, 80, 40, 40});
    tracker.waitForLearning();
    std::vector<myrLearningHold> waiting;
    while (waiting.size() < myrFrameBufferSet::maxLearning)
        waiting.emplace_back(takeFrame().get());
    std::vector<myrTrackingHold> previous; // those of the other objects
    while (previous.size() < MYRTracker::maxObjects - 1)
        previous.push_back(takeFrame());
    myrTrackingHold next = takeFrame();
    ASSERT_TRUE(next) << "no buffer is left";
    tracker.track(std::move(next));
    EXPECT_EQ(frames.countLearning(), waiting.size());
    EXPECT_FALSE(tracker.state().reported.box.empty());
}

TEST_F(TrackerLearning, KeepsNewModelsUntilTheyAreTaken)
{
    const myrTrackingHold frame = takeFrame();
    myrObjectLearner learner(frame->image(), {16, 16});
    learner.feed(frame.get(), stateAt({80, 80, 40, 40}, 1), {});
    learner.feed({}, stateAt({80, 80, 40, 40}, 2), {});
    learner.wait();
    int taken = 0;
    for (int i = 0; i < 2; ++i)
        learner.takeModels([&](const auto&) { ++taken; }, [&](const auto&) { ++taken; });
    EXPECT_EQ(taken, 2);
}

TEST_F(TrackerLearning, AdaptsTheThreshold)
{
    const Canvas frame(64, 64);
    myrDetectorLearning learning(frame.image, {16, 16});
    MYRObjectState state{.frames = 20, .detections = 10};
    const auto changes = [&](int frames) {
        int count = 0;
        for (int i = 0; i < frames; ++i)
            count += learning.learn(nullptr, state, {});
        return count;
    };
    EXPECT_EQ(changes(30), 0);
    state.detections = 25;
    EXPECT_EQ(changes(1), 0) << "one frame with enough detections restarts the count";
    state.detections = 10;
    EXPECT_EQ(changes(31), 1);
    EXPECT_FLOAT_EQ(learning.model().upperThreshold, 0.4f);
    state.detections = 130;
    EXPECT_EQ(changes(31), 1);
    EXPECT_FLOAT_EQ(learning.model().upperThreshold, 0.48f);
    for (int i = 0; i < 100; ++i) {
        state.detections = i % 2 ? 50 : 130;
        EXPECT_EQ(changes(1), 0) << "never 31 frames in a row";
    }
}

// The detector also learns the object shifted and enlarged, which would reach beyond the frame for these
// boxes.
TEST_F(TrackerLearning, StaysInTheFrame)
{
    const myrTrackingHold frame = takeFrame();
    for (const myrRect& box : {myrRect{0, 0, 20, 20}, {100, 209, 30, 30}, {289, 100, 30, 40}}) {
        const MYRObjectState state = stateAt(box, 1);
        myrDetectorLearning detector(frame->image(), {16, 16});
        EXPECT_TRUE(detector.learn(frame.get(), state, {}));
        myrVerifierLearning verifier({16, 16});
        EXPECT_TRUE(verifier.learn(frame.get(), state, {}));
        EXPECT_EQ(verifier.model().positiveCount, 1u);
        EXPECT_GT(verifier.model().negativeCount, 1u);
    }
}

// The DSP may report detections without width or height.
TEST_F(TrackerLearning, PassesOverEmptyWindows)
{
    const myrTrackingHold frame = takeFrame();
    EXPECT_TRUE(myrDetectorLearning(frame->image(), {16, 16})
                    .learn(frame.get(), stateAt({100, 100, 1, 1}, 2), {{}, {}}));
}

TEST(TrackerColours, FollowTheObject)
{
    Canvas picture(320, 240);
    myrColorRegionModel model(picture.image);
    for (const uint32_t x : {50, 200}) {
        picture.show({x + 10, 90, 40, 40});
        std::fill_n(&picture.at(x + 55, 135), 4, 200); // a speck in the box, which isn't the object
        for (int frame = 0; frame < 8; ++frame)
            model.update(picture.image, {x, 80, 60, 60});
        EXPECT_GT(model.mask()[110 * 320 + x + 30], 200);
    }
    EXPECT_EQ(model.mask()[110 * 320 + 80], 0) << "where it was before";
}

namespace {

constexpr uint32_t goOn = 0, start = myrPointSelection::start, finish = myrPointSelection::finish,
                   oneFrame = start | finish;

} // namespace

TEST(TrackerPointSelection, FindsWhatDiffersInAnyPlane)
{
    constexpr uint32_t width = 640, height = 480;
    for (uint32_t plane = 0; plane < 3; ++plane) {
        std::vector<uint8_t> luma(width * height, 60), chroma(width * height / 2, 60);
        for (uint32_t y = 300; y < 380; ++y)
            for (uint32_t x = 200; x < 280; ++x)
                (plane ? chroma[y / 2 * width + x / 2 * 2 + plane - 1] : luma[y * width + x]) = 200;
        myrPointSelection selection(format(width, height, true));
        // Frames of this size are reduced by 2, which blurs the square's border. So 2 of its 80 columns are
        // missing on the left, and 2 rows at the top; in chroma also on the right and at the bottom.
        const uint32_t side = plane ? 76 : 78;
        EXPECT_EQ(selection.step(luma.data(), chroma.data(), 240, 340, oneFrame),
                  (myrRect{202, 302, side, side}))
            << "plane " << plane;
    }
}

TEST(TrackerPointSelection, ChoosesAmongItsAttempts)
{
    Canvas picture(320, 240);
    myrPointSelection selection(format(320, 240));
    const auto select = [&](const myrRect& thing, uint32_t mode) {
        picture.show(thing);
        return selection.step(picture.pixels.data(), nullptr, int32_t(thing.x + thing.w / 2),
                              int32_t(thing.y + thing.h / 2), mode);
    };
    EXPECT_FALSE(select({100, 100, 40, 40}, goOn));
    EXPECT_TRUE(select({100, 100, 40, 40}, goOn)) << "without a start, two frames are enough";
    EXPECT_FALSE(select({100, 100, 40, 40}, start));
    EXPECT_EQ(select({200, 60, 30, 100}, oneFrame), (myrRect{201, 61, 28, 98}))
        << "the last selection's frames don't count";
    EXPECT_FALSE(select({100, 100, 40, 40}, start));
    EXPECT_EQ(select({90, 90, 60, 60}, finish), (myrRect{101, 101, 38, 38})) << "the smaller of two";
    EXPECT_EQ(select({313, 100, 5, 5}, oneFrame), (myrRect{303, 95, 16, 16})) << "widened inside the frame";
}

TEST(TrackerProjection, FindsTheExactPlace)
{
    MovingObject scene(1280, 720);
    const auto drawAt = [&](float x, float y) {
        scene.draw(x + 60, y + 60);
        return scene.pixels.data();
    };
    myrProjectionTracker tracker({1280, 720}, 1280, drawAt(300, 200), {300, 200, 120, 120});
    EXPECT_EQ(tracker.update(drawAt(309, 195), {305, 199, 120, 120}), (myrRect{309, 195, 120, 120}));
    for (int i = 1; i <= 5; ++i) // the given boxes have coordinates that are multiples of 4
        EXPECT_EQ(
            tracker.update(drawAt(309 + 6 * float(i), 195), {uint32_t(309 + 6 * i) / 4 * 4, 196, 120, 120}),
            (myrRect{uint32_t(309 + 6 * i), 195, 120, 120}));
    EXPECT_EQ(tracker.update(scene.pixels.data(), {0, 195, 121, 119}), (myrRect{0, 195, 121, 119}))
        << "boxes at the border stay as they are";
    for (int i = 0; i < 10; ++i)
        tracker.update(scene.pixels.data(), {});
    EXPECT_EQ(tracker.update(scene.pixels.data(), {305, 190, 99, 90}), (myrRect{305, 190, 99, 90}))
        << "restarts from the given box after eleven misses";
}

TEST(TrackerProjection, ReturnsTheMedianSize)
{
    const Canvas picture(1280, 720);
    myrProjectionTracker tracker({1280, 720}, 1280, picture.pixels.data(), {500, 300, 120, 60});
    myrRect found;
    for (uint32_t i = 0; i < 45; ++i)
        found = tracker.update(picture.pixels.data(), {500, 300, 120, 60 + i % 2 * 2});
    EXPECT_EQ(found.w, 120u);
    EXPECT_EQ(found.h, 60u);
    EXPECT_EQ(tracker.update(picture.pixels.data(), {500, 700, 120, 19}), (myrRect{500, 700, 120, 20}))
        << "cut at the border";
    EXPECT_EQ(tracker.update(picture.pixels.data(), {1180, 300, 99, 60}), (myrRect{1180, 300, 100, 60}));
}
