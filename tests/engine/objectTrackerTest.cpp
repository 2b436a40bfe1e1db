#include "engine/base/dsp.h"
#include "engine/tracker/tracker.h"
#include "tests/engine/deviceHeap.h"
#include "tests/engine/movingObject.h"
#include "tests/engine/owned.h"
#include "tests/fakes.h"

#include <algorithm>
#include <atomic>
#include <functional>
#include <latch>
#include <memory>
#include <thread>

using namespace TARU;

namespace {

using Tracker = Owned<ObjectTracker>;

Tracker makeTracker(const _Image& image, OperationMode mode = TARU_MODE_CPU,
                    ObjectTracker::TrackingCallback tracking = nullptr,
                    ObjectTracker::RegistrationCallback registration = nullptr, void* userData = nullptr)
{
    const Owned<Context> context(Context::newInstance(mode));
    return Tracker(ObjectTracker::newInstance(context.get(), image.dimension, image.format, tracking,
                                              registration, TARU_OT_PRECISION_NORMAL, userData));
}

struct ObjectTrackerTest : testing::Test {
    ObjectTrackerTest() { scene.draw(100, 100); }

    unsigned registerObject(const Tracker& tracker)
    {
        unsigned handle = 0;
        EXPECT_EQ(tracker->RegisterObject(&scene.image, scene.truth, &handle, 0), TARU_SUCCESS);
        return handle;
    }

    CapturedLog log{"E TARU: "};
    MovingObject scene{320, 240};
    ObjectTrackerResult results[5];
};

} // namespace

TEST_F(ObjectTrackerTest, FollowsAnObjectAndFindsItAgain)
{
    constexpr uint32_t width = 640, height = 480;
    constexpr int hidden = 30, shown = 40, end = 60;
    MovingObject video(width, height);
    MYRTracker tracker(
        {.width = width, .height = height, .lumaStride = width, .chromaStride = width, .colour = true},
        {.colour = 1, .precision = 0, .saliency = 1, .dsp = myrDspMode::never});
    const myrFramePlanes planes{video.pixels.data(), video.pixels.data() + width * height};
    std::vector<uint8_t> map(width * height);
    uint32_t id = 0;
    float before = 0, after = 0;
    for (int frame = 0; frame < end; ++frame) {
        const float t = float(frame) / end,
                    jump = frame < shown ? 0 : 1; // 1 moves it by more than its own size
        video.draw(200 + 120 * t + 140 * jump, 200 + 40 * std::sin(5 * t) + 100 * jump, 1 + 0.3f * t,
                   0.1f * t, frame < hidden || frame >= shown);
        if (frame >= hidden && frame < hidden + 5)
            std::fill(video.pixels.begin(), video.pixels.end(), 128); // something near covers the whole frame
        if (!frame)
            id = tracker.registerObject(planes, video.truth, true);
        tracker.waitForLearning(); // as if frames came slowly, so that results don't depend on the machine
        tracker.trackObjects(planes, &id, 1, results);
        if (frame < hidden)
            before += video.overlap(results[0]) / hidden;
        else if (frame < shown) {
            EXPECT_EQ(results[0].width, 0u) << "out of sight in frame " << frame;
            EXPECT_EQ(tracker.getSaliencyMap(&id, 1, map.data()), MYRTracker::Saliency::nothingToDraw);
        } else if (frame >= shown + 5)
            after += video.overlap(results[0]) / (end - shown - 5);
    }
    EXPECT_GT(before, 0.75f);
    EXPECT_GT(after, 0.7f);
}

TEST_F(ObjectTrackerTest, FindsAWideObjectAgain)
{
    constexpr uint32_t width = 640, height = 480;
    MovingObject video(width, height);
    MYRTracker tracker(
        {.width = width, .height = height, .lumaStride = width, .chromaStride = width, .colour = true},
        {.colour = 1, .precision = 0, .saliency = 0, .dsp = myrDspMode::never});
    const myrFramePlanes planes{video.pixels.data(), video.pixels.data() + width * height};
    video.draw(200, 240, 2);
    const _Rect object{120, 200, 160, 80}; // the middle part of the square that is drawn
    const uint32_t id = tracker.registerObject(planes, object, false);
    constexpr int hidden = 30, shown = 35, end = 50;
    for (int frame = 0; frame < end; ++frame) {
        const int shift = frame < shown ? 0 : 140;
        video.draw(200 + float(shift), 240, 2);
        if (frame >= hidden && frame < shown)
            std::fill(video.pixels.begin(), video.pixels.end(), 128);
        tracker.waitForLearning();
        tracker.trackObjects(planes, &id, 1, results);
        video.truth = {object.x + shift, object.y, object.width, object.height};
    }
    EXPECT_GT(video.overlap(results[0]), 0.7f);
}

TEST_F(ObjectTrackerTest, TakesRowsOfAnyLengthAndPartsOfFrames)
{
    constexpr uint32_t width = 640, height = 480, lumaStride = 704, chromaStride = 768;
    MovingObject video(width, height);
    std::vector<uint8_t> pixels(lumaStride * height + chromaStride * height / 2);
    _Image padded = video.image;
    padded.data = pixels.data();
    padded.dimension.planeStride[0] = lumaStride;
    padded.dimension.planeStride[1] = chromaStride;

    constexpr uint32_t stride = 800, rows = 600, x = 100, y = 40; // of a larger frame, and the part's place
    std::vector<uint8_t> larger(stride * rows * 3 / 2);
    _Image part = video.image;
    part.data = &larger[y * stride + x];
    part.dimension.stride = stride;
    part.dimension.planeOffset[0] = stride * (rows - height - y / 2);

    const auto draw = [&](int frame) {
        video.draw(200 + 3.3f * float(frame), 200);
        for (uint32_t i = 0; i < height; ++i) {
            std::copy_n(&video.pixels[i * width], width, &pixels[i * lumaStride]);
            std::copy_n(&video.pixels[i * width], width, &larger[(y + i) * stride + x]);
        }
        for (uint32_t i = 0; i < height / 2; ++i) {
            const uint8_t* const chroma = &video.pixels[(height + i) * width];
            std::copy_n(chroma, width, &pixels[lumaStride * height + i * chromaStride]);
            std::copy_n(chroma, width, &larger[(rows + y / 2 + i) * stride + x]);
        }
    };
    constexpr int count = 3;
    _Image* const images[count] = {&video.image, &padded, &part};
    Tracker trackers[count];
    unsigned handles[count];
    draw(0);
    for (int i = 0; i < count; ++i) {
        trackers[i] = makeTracker(*images[i]);
        ASSERT_EQ(trackers[i]->RegisterObject(images[i], video.truth, &handles[i], TARU_OT_KEEP_COLOR),
                  TARU_SUCCESS);
    }
    for (int frame = 1; frame <= 6; ++frame) {
        draw(frame);
        for (int i = 0; i < count; ++i) {
            ASSERT_EQ(trackers[i]->TrackObjects(images[i], &results[i], 1), TARU_SUCCESS);
            results[i].confidence = 0; // may differ: it depends on how much is learned by now
            EXPECT_EQ(memcmp(&results[0], &results[i], sizeof results[0]), 0) << "frame " << frame;
        }
        EXPECT_GT(video.overlap(results[0]), 0.8f);
    }
    std::vector<uint8_t> maps[count];
    for (int i = 0; i < count; ++i) {
        maps[i].resize(stride * height);
        _Image map = *images[i];
        map.data = maps[i].data();
        ASSERT_EQ(trackers[i]->GetSaliencyMap(&handles[i], 1, &map), TARU_SUCCESS);
        for (uint32_t row = 0; row < height; ++row)
            ASSERT_EQ(memcmp(&maps[0][row * width], &maps[i][row * map.dimension.planeStride[0]], width), 0)
                << "row " << row;
    }
}

// The tracker works on a frame reduced to a quarter, so positions are multiples of 4. Only those of small
// objects are refined in the full frame.
TEST_F(ObjectTrackerTest, LeavesLargeObjectsAtTheWorkingSize)
{
    constexpr uint32_t width = 1280, height = 720;
    MovingObject video(width, height);
    MYRTracker tracker(
        {.width = width, .height = height, .lumaStride = width, .chromaStride = 0, .colour = false}, {});
    const myrFramePlanes planes{video.pixels.data(), nullptr};
    video.draw(600, 360, 4);
    const uint32_t large = tracker.registerObject(planes, {500, 200, 200, 320}, false);
    video.draw(603, 361, 4);
    tracker.trackObjects(planes, &large, 1, results);
    EXPECT_GT(results[0].width, 0u);
    EXPECT_EQ(results[0].x % 4, 0u);
    EXPECT_EQ(results[0].y % 4, 0u);
}

TEST_F(ObjectTrackerTest, RefusesWhatItCannotDo)
{
    const auto logged = [&](const char* text) { EXPECT_EQ(log.take(), std::vector<std::string>{text}); };
    EXPECT_EQ(ObjectTracker::deleteInstance(nullptr), TARU_SUCCESS);
    EXPECT_EQ(ObjectTracker::newInstance(nullptr, {}, TARU_COLOR_LUMA, nullptr, nullptr, {}, nullptr),
              nullptr);
    logged("TARU::ObjectTracker::newInstance - Invalid parameter 'pTaruContext'");
    scene.image.format = TARU_COLOR_PACKED;
    EXPECT_EQ(makeTracker(scene.image), nullptr);
    EXPECT_EQ(log.take(), (std::vector<std::string>{
                              "TARU::ObjectTracker::ObjectTracker - Unsupported Color Format",
                              "TARU::ObjectTracker::newInstance - Unable to initialize ObjectTracker"}));
    scene.image.format = TARU_COLOR_LUMA;
    scene.image.dimension.stride = 319;
    EXPECT_EQ(makeTracker(scene.image), nullptr) << "rows that overlap";
    EXPECT_EQ(log.take().at(0), "TARU::ObjectTracker::ObjectTracker() - Invalid parameter 'sDimension'");
    scene.image.dimension.stride = 320;

    const Tracker tracker = makeTracker(scene.image);
    EXPECT_EQ(tracker->TrackObjects(&scene.image, results, 1), TARU_ERROR_OT_NO_OBJECTS);
    logged("TARU::ObjectTracker::TrackObjects - No objects to track");
    unsigned handle = 7;
    const struct {
        _Rect roi;
        const char* size;
    } rois[] = {{{10, 10, 15, 40}, "small"},  {{10, 10, 310, 40}, "big"}, {{10, 10, 200, 200}, "big"},
                {{-90, 0, 100, 50}, "small"}, {{0, 0, 60, 1000}, "big"},  {{100, 200, 40, 40}, "big"}};
    for (const auto& [roi, size] : rois) {
        EXPECT_EQ(tracker->RegisterObject(&scene.image, roi, &handle, 0), TARU_ERROR_OT_REGISTRATION);
        logged(
            (std::string("TARU::ObjectTracker::RegisterObject - Invalid parameter 'ROI'. Object size too ") +
             size + ".")
                .c_str());
    }
    EXPECT_EQ(handle, 7u);
    EXPECT_EQ(tracker->RegisterObject(&scene.image, {100, 199, 40, 40}, &handle, 0), TARU_SUCCESS);
    EXPECT_EQ(tracker->UnregisterObject(handle), TARU_SUCCESS);
    EXPECT_EQ(tracker->RegisterObject(&scene.image, scene.truth, static_cast<void*>(nullptr), 0),
              TARU_ERROR_NO_CALLBACK);
    log.take();

    unsigned handles[5];
    for (unsigned& one : handles)
        one = registerObject(tracker);
    EXPECT_EQ(tracker->RegisterObject(&scene.image, scene.truth, &handle, 0), TARU_ERROR_OT_TOO_MANY_OBJECTS);
    logged("TARU::ObjectTracker::RegisterObject - Too many objects to track");
    EXPECT_EQ(tracker->TrackObjects(&scene.image, results, 4), TARU_ERROR_OT_RESULT_SIZE);
    EXPECT_EQ(tracker->TrackObjectsExt(&scene.image, handles, 3, results, 2), TARU_ERROR_OT_RESULT_SIZE);
    EXPECT_EQ(tracker->GetSaliencyMap(handles, 1, &scene.image), TARU_ERROR_OT_SALIENCY);
    _Image empty{
        .data = nullptr, .dimension = scene.image.dimension, .format = TARU_COLOR_LUMA, .channels = 1};
    EXPECT_EQ(tracker->TrackObjects(&empty, results, 5), TARU_ERROR_INVALID_PARAM);
    EXPECT_EQ(tracker->TrackObjectsExt(&empty, handles, 1, results, 5), TARU_ERROR_INVALID_PARAM);
    EXPECT_EQ(tracker->TrackObjects(&scene.image, nullptr, 5), TARU_ERROR_INVALID_PARAM);
    EXPECT_EQ(tracker->TrackObjectsExt(&scene.image, handles, 1, nullptr, 5), TARU_ERROR_INVALID_PARAM);
    EXPECT_EQ(tracker->RegisterObject(&empty, scene.truth, &handle, 0), TARU_ERROR_INVALID_PARAM);
    EXPECT_EQ(tracker->UnregisterObject(handles[2]), TARU_SUCCESS);
    log.take();
    EXPECT_EQ(tracker->UnregisterObject(handles[2]), TARU_ERROR_INVALID_PARAM);
    logged("TARU::ObjectTracker::UnregisterObject - Invalid Tracker Object");
    EXPECT_EQ(tracker->TrackObjectsExt(&scene.image, handles + 2, 1, results, 5), TARU_ERROR_OT_OBJECT_INDEX);
    logged("TARU::ObjectTracker::TrackObjectsExt - Invalid object index in pIndices[]");
    handles[2] = handles[0];
    EXPECT_EQ(tracker->TrackObjectsExt(&scene.image, handles, 3, results, 5), TARU_ERROR_OT_OBJECT_INDEX);
    EXPECT_EQ(tracker->GetSaliencyMap(handles, 3, &scene.image), TARU_ERROR_OT_OBJECT_INDEX);
    log.take();
    handles[2] = handles[4];
    memset(results, 0x55, sizeof results);
    EXPECT_EQ(tracker->TrackObjectsExt(&scene.image, handles + 1, 2, results, 5), TARU_SUCCESS);
    EXPECT_GT(scene.overlap(results[1]), 0.8f);
    for (int i = 2; i < 5; ++i)
        EXPECT_EQ(results[i].x + results[i].confidence, 0u) << "the rest is cleared";
}

// The tracker would read, or write the saliency map, beyond the end of smaller images.
TEST_F(ObjectTrackerTest, RefusesSmallerImages)
{
    const _ImageDimension whole{320, 240, 0, {352, 384}, {}};
    std::vector<uint8_t> pixels(400 * 240 * 3 / 2, 128);
    _Image image{pixels.data(), whole, TARU_COLOR_LUMA_CHROMA, 1};
    const Tracker tracker = makeTracker(
        image, TARU_MODE_CPU, [](int, ObjectTrackerResult*, unsigned, void*, void*) {},
        [](int, unsigned, void*, void*) {});
    unsigned handle = 0, other = 0;
    ASSERT_EQ(tracker->RegisterObject(&image, scene.truth, &handle, TARU_OT_KEEP_COLOR), TARU_SUCCESS);
    void* const async = nullptr;
    const std::function<Status()> calls[] = {
        [&] { return tracker->GetSaliencyMap(&handle, 1, &image); }, // its chroma doesn't matter
        [&] { return tracker->TrackObjects(&image, results, 5); },
        [&] { return tracker->TrackObjects(&image, results, 5, async); },
        [&] { return tracker->TrackObjectsExt(&image, &handle, 1, results, 5); },
        [&] { return tracker->TrackObjectsExt(&image, &handle, 1, results, 5, async); },
        [&] { return tracker->RegisterObject(&image, scene.truth, &other, 0); },
        [&] { return tracker->RegisterObject(&image, scene.truth, async, 0); },
        [&] { return tracker->RegisterObjectByPoint(&image, 100, 100, &other, TARU_OT_POINT_START); },
        [&] { return tracker->RegisterObjectByPoint(&image, 100, 100, async, TARU_OT_POINT_START); },
    };
    const struct {
        const char* what;
        _ImageDimension dimension;
        bool chromaOnly = false;
    } small[] = {
        {"width", {160, 240, 0, {352, 384}, {}}}, {"height", {320, 120, 0, {352, 384}, {}}},
        {"stride", {320, 240, 320, {}, {}}},      {"stride of the luma", {0, 0, 0, {351, 384}, {}}},
        {"packed rows", {320, 240, 0, {}, {}}},   {"stride of the chroma", {320, 240, 352, {}, {}}, true},
    };
    for (const auto& [what, dimension, chromaOnly] : small)
        for (size_t i = chromaOnly; i < std::size(calls); ++i) {
            image.dimension = dimension;
            EXPECT_EQ(calls[i](), TARU_ERROR_INVALID_PARAM) << what << ", call " << i;
            EXPECT_EQ(memcmp(&image.dimension, &dimension, sizeof dimension), 0) << "the record is unchanged";
        }
    for (const std::string& line : log.take())
        EXPECT_TRUE(line.ends_with("parameter 'pImage'") || line.ends_with("parameter 'pSaliencyMap'"))
            << line;
    for (const _ImageDimension& enough : {whole, _ImageDimension{}, {320, 240, 400, {}, {}}}) {
        image.dimension = enough;
        EXPECT_EQ(tracker->TrackObjects(&image, results, 5), TARU_SUCCESS);
        EXPECT_NE(tracker->GetSaliencyMap(&handle, 1, &image), TARU_ERROR_INVALID_PARAM);
    }
}

TEST_F(ObjectTrackerTest, FindsTheObjectAtAPoint)
{
    const Tracker tracker = makeTracker(scene.image);
    for (uint32_t y = 0; y < 240; ++y) // two rectangles of nearly uniform colour on a darker background
        for (uint32_t x = 0; x < 320; ++x) {
            uint8_t& pixel = scene.pixels[y * 320 + x];
            const uint32_t column = x % 198;
            pixel = uint8_t((column >= 80 && column < 120 && y >= 90 && y < 114 ? 200 : 60) + pixel / 12);
        }
    unsigned handle = 7;
    for (const unsigned flags : {uint32_t(TARU_OT_POINT_START), 0u}) {
        EXPECT_EQ(tracker->RegisterObjectByPoint(&scene.image, 100, 100, &handle, flags),
                  TARU_OT_POINT_CONTINUES);
        EXPECT_EQ(handle, 0u);
    }
    ASSERT_EQ(tracker->RegisterObjectByPoint(&scene.image, 100, 100, &handle, TARU_OT_KEEP_COLOR),
              TARU_SUCCESS);
    ASSERT_EQ(tracker->TrackObjects(&scene.image, results, 1), TARU_SUCCESS);
    scene.truth = {76, 88, 48, 28}; // the left rectangle, enlarged by a tenth on each side
    EXPECT_GT(scene.overlap(results[0]), 0.85f);

    std::vector<uint8_t> pixels(320 * 240);
    _Image map{pixels.data(), {320, 240, 320, {}, {}}, TARU_COLOR_LUMA, 1};
    ASSERT_EQ(tracker->GetSaliencyMap(&handle, 1, &map), TARU_SUCCESS);
    EXPECT_GT(pixels[102 * 320 + 100], 150);
    EXPECT_EQ(pixels[102 * 320 + 200], 0);
    const std::vector<uint8_t> one = pixels;
    unsigned both[] = {handle, 0};
    ASSERT_EQ(tracker->RegisterObject(&scene.image, {76, 88, 48, 28}, &both[1], TARU_OT_KEEP_COLOR),
              TARU_SUCCESS);
    ASSERT_EQ(tracker->GetSaliencyMap(both, 2, &map), TARU_SUCCESS);
    EXPECT_TRUE(std::equal(pixels.begin(), pixels.end(), one.begin(), std::greater_equal<>()));

    constexpr uint32_t oneFrame = TARU_OT_POINT_START | TARU_OT_POINT_FINISH;
    EXPECT_EQ(tracker->RegisterObjectByPoint(&scene.image, 298, 100, &handle, oneFrame), TARU_SUCCESS)
        << "enlarged by a tenth, the box reaches the frame's edge";
    EXPECT_EQ(tracker->RegisterObjectByPoint(&scene.image, 321, 0, &handle, TARU_OT_POINT_START),
              TARU_ERROR_INVALID_PARAM);
    MovingObject tiny(48, 48);
    EXPECT_EQ(makeTracker(tiny.image)->RegisterObjectByPoint(&tiny.image, 24, 24, &handle, oneFrame),
              TARU_ERROR_OT_REGISTRATION)
        << "what lies there is larger than an object may be";
}

// Frames of 1280 x 240 are tracked at their full size. For the colour models they are reduced.
TEST_F(ObjectTrackerTest, ShowsWhereAnObjectHasMoved)
{
    constexpr uint32_t width = 1280;
    for (const uint32_t height : {240, 720}) {
        MovingObject video(width, height);
        const float y = float(height) / 2;
        video.draw(900, y, 1.5f);
        const Tracker tracker = makeTracker(video.image);
        unsigned handle = 0;
        ASSERT_EQ(tracker->RegisterObject(&video.image, video.truth, &handle, TARU_OT_KEEP_COLOR),
                  TARU_SUCCESS);
        for (const float x : {890.f, 880.f, 870.f, 860.f}) {
            video.draw(x, y, 1.5f);
            ASSERT_EQ(tracker->TrackObjects(&video.image, results, 1), TARU_SUCCESS);
        }
        std::vector<uint8_t> pixels(width * height);
        _Image map{pixels.data(), video.image.dimension, TARU_COLOR_LUMA, 1};
        ASSERT_EQ(tracker->GetSaliencyMap(&handle, 1, &map), TARU_SUCCESS);
        uint64_t sum = 0, columns = 0, rows = 0;
        for (uint32_t i = 0; i < pixels.size(); ++i) {
            sum += pixels[i];
            columns += pixels[i] * (i % width);
            rows += pixels[i] * (i / width);
        }
        ASSERT_GT(sum, 0u);
        EXPECT_NEAR(double(columns / sum), 860, 8);
        EXPECT_NEAR(double(rows / sum), y, 8);
    }
}

TEST_F(ObjectTrackerTest, ReportsEveryRequestOnce)
{
    struct Client {
        ObjectTracker* tracker = nullptr;
        MovingObject* scene = nullptr;
        std::atomic<int> asked = 0, reported = 0, registered = 0;
        std::atomic<unsigned> handle = 0;

        void ask(ObjectTrackerResult* results)
        {
            ++asked;
            if (tracker->TrackObjects(&scene->image, results, 5, this))
                --asked;
        }
    } client;
    const auto tracking = [](int status, ObjectTrackerResult* results, unsigned count, void* userData,
                             void* own) {
        Client& client = *static_cast<Client*>(userData);
        EXPECT_EQ(status, 0);
        EXPECT_GT(count, 0u);
        EXPECT_EQ(own, userData);
        if (++client.reported < 30)
            client.ask(results);
        if (client.reported == 10) // removes the object once no queued request names it
            EXPECT_EQ(client.tracker->UnregisterObject(client.handle), TARU_SUCCESS);
    };
    const auto registration = [](int status, unsigned handle, void* userData, void*) {
        EXPECT_EQ(status, 0);
        EXPECT_NE(handle, 0u);
        ++static_cast<Client*>(userData)->registered;
    };
    Tracker tracker = makeTracker(scene.image, TARU_MODE_CPU, tracking, registration, &client);
    client.tracker = tracker.get();
    client.scene = &scene;
    const unsigned leaving = registerObject(tracker);
    client.handle = registerObject(tracker);
    registerObject(tracker);
    ObjectTrackerResult several[4][5];
    for (auto& own : several)
        client.ask(own);
    EXPECT_EQ(tracker->RegisterObject(&scene.image, scene.truth, static_cast<void*>(nullptr), 0),
              TARU_SUCCESS);
    EXPECT_EQ(tracker->UnregisterObject(leaving), TARU_SUCCESS) << "while requests name it";
    while (client.reported < 30)
        std::this_thread::yield();
    tracker.reset();
    EXPECT_EQ(client.asked, client.reported);
    EXPECT_EQ(client.registered, 1);
    log.take();
}

TEST_F(ObjectTrackerTest, LetsFiveRequestsOfAKindWait)
{
    struct Client {
        std::latch trackings{1}, registrations{1};
        ObjectTracker* tracker = nullptr;
        unsigned handle = 0;
        std::atomic<int> tracked = 0;
        std::vector<int> registered;
    } client;
    const auto tracking = [](int, ObjectTrackerResult*, unsigned, void* userData, void*) {
        Client& client = *static_cast<Client*>(userData);
        client.trackings.wait();
        if (!client.tracked++) // removes the object after the five queued requests
            EXPECT_EQ(client.tracker->UnregisterObject(client.handle), TARU_SUCCESS);
    };
    const auto registration = [](int status, unsigned, void* userData, void*) {
        Client& client = *static_cast<Client*>(userData);
        client.registrations.wait();
        client.registered.push_back(status);
    };
    Tracker tracker = makeTracker(scene.image, TARU_MODE_CPU, tracking, registration, &client);
    client.tracker = tracker.get();
    client.handle = registerObject(tracker);
    ObjectTrackerResult found[7];
    int accepted = 0;
    for (ObjectTrackerResult& one : found) {
        scene.image.dimension = {320, 240, 320, {}, {}};
        accepted += !tracker->TrackObjectsExt(&scene.image, &client.handle, 1, &one, 1, nullptr);
        EXPECT_EQ(scene.image.dimension.planeStride[1], 320u) << "completed before the request is queued";
    }
    EXPECT_EQ(accepted, 6) << "the first one is being reported";
    client.trackings.count_down();
    while (client.tracked < accepted)
        std::this_thread::yield();
    for (int i = 0; i < 6; ++i)
        EXPECT_GT(found[i].width, 0u) << "request " << i;

    for (int i = 0; i < 7; ++i)
        EXPECT_EQ(tracker->RegisterObject(&scene.image, scene.truth, static_cast<void*>(nullptr), 0),
                  i < 6 ? TARU_SUCCESS : TARU_ERROR_OT_QUEUE_FULL);
    client.registrations.count_down();
    tracker.reset();
    EXPECT_EQ(client.registered, (std::vector<int>{0, 0, 0, 0, 0, int(TARU_ERROR_OT_TOO_MANY_OBJECTS)}));
    log.take();
}

namespace {

// DSP companion libraries that report an object one pixel farther in each frame, or refuse every object.
struct FakeCompanions {
    explicit FakeCompanions(bool fails = false)
    {
        failing = fails;
        sessions = registered = motions = 0;
        companions.InitDsp = [](int, int) {};
        companions.DeInitDsp = [] {};
        companions.taruMYRInitK = [](const MYRTrackerConfig*, const myrImageLayout*, void** handle) {
            *handle = &sessions;
            ++sessions;
        };
        companions.taruMYRReleaseK = [](void*) { --sessions; };
        companions.taruMYRCreatePyramidsK = [](void*, const uint8_t*, const uint8_t*, const uint8_t*,
                                               uint32_t, void*, const myrImageLayout*) {};
        companions.taruMYRRegisterObjectK = [](void*, void*, uint32_t x, uint32_t y, uint32_t w, uint32_t h,
                                               uint32_t* object) {
            state = {};
            state.reported.box = {x, y, w, h};
            state.reported.confidence = 0.5f;
            state.fused = state.reported;
            *object = failing ? 0 : 9;
            registered += !failing;
        };
        companions.taruMYRUnregisterObjectK = [](void*, uint32_t) { --registered; };
        companions.taruMYRTrackObjectsK = [](void*, uint32_t, void*, void*, float, void*, uint32_t, void*,
                                             uint32_t, void* to, uint32_t size, void* detections, uint32_t,
                                             uint32_t* count, uint32_t* found) {
            ++state.reported.box.x;
            memcpy(to, &state, size);
            // A window far outside the frame, and more detections than there is room for.
            new (detections) DetectionScaleResult{.window = {1u << 30, 0, 16, 16}};
            *count = 1000000;
            *found = 1;
            return 1;
        };
        companions.taruMV_Init = [](uint32_t, uint32_t, uint32_t, void** handle) {
            *handle = &motions;
            ++motions;
            return 1; // reports a failure, after which the tracker mustn't call taruMVData_Init
        };
        companions.taruMV_Release = [](void**) { --motions; };
        dspCompanions = [] { return const_cast<const DspCompanions*>(&companions); };
    }
    ~FakeCompanions()
    {
        dspCompanions = system;
        EXPECT_EQ(sessions, 0);
        EXPECT_EQ(registered, 0);
        EXPECT_EQ(motions, 0);
    }

    const DspCompanions* (*const system)() = dspCompanions;
    inline static DspCompanions companions;
    inline static MYRObjectState state;
    inline static int sessions, registered, motions;
    inline static bool failing;
};

} // namespace

TEST_F(ObjectTrackerTest, LeavesAnObjectToTheDsp)
{
    const DeviceHeap device;
    const FakeCompanions companions;
    const Tracker tracker = makeTracker(scene.image, TARU_MODE_DSP);
    ASSERT_TRUE(tracker);
    const unsigned first = registerObject(tracker);
    registerObject(tracker);
    EXPECT_EQ(FakeCompanions::registered, 1) << "the others stay on the processor";
    ASSERT_EQ(tracker->TrackObjects(&scene.image, results, 2), TARU_SUCCESS);
    EXPECT_EQ(results[0].confidence, 50u);
    EXPECT_GT(scene.overlap(results[0]), 0.8f);
    EXPECT_GT(scene.overlap(results[1]), 0.8f);
    const ObjectTrackerResult last = results[0];
    FakeCompanions::state.reported.box.w = 4000000000;
    ASSERT_EQ(tracker->TrackObjects(&scene.image, results, 2), TARU_SUCCESS);
    EXPECT_EQ(results[0].x, last.x) << "an impossible box is ignored";
    EXPECT_EQ(results[0].width, last.width);
    FakeCompanions::state.reported.box.w = last.width;
    FakeCompanions::state.reported.confidence = -0.5f;
    ASSERT_EQ(tracker->TrackObjects(&scene.image, results, 2), TARU_SUCCESS);
    EXPECT_EQ(results[0].confidence, 0u);
    tracker->UnregisterObject(first);
    registerObject(tracker);
    EXPECT_EQ(FakeCompanions::registered, 1) << "there is room again";

    MYRTracker core({.width = 320, .height = 240, .lumaStride = 320, .chromaStride = 0, .colour = false},
                    {.colour = 0, .precision = 0, .saliency = 0, .dsp = myrDspMode::always});
    const myrFramePlanes planes{scene.pixels.data(), nullptr};
    const uint32_t id = core.registerObject(planes, scene.truth, false);
    core.trackObjects(planes, &id, 1, results);
    // Learning reads the pixels of detections. The fake DSP's detection lies far outside the frame, and must
    // have been dropped before.
    core.waitForLearning();
}

TEST_F(ObjectTrackerTest, FallsBackToTheProcessor)
{
    EXPECT_TRUE(makeTracker(scene.image, TARU_MODE_DSP)) << "no companions";
    EXPECT_FALSE(makeTracker(scene.image, TARU_MODE_DSP_ONLY));
    const FakeCompanions companions(true);
    {
        const Tracker tracker = makeTracker(scene.image, TARU_MODE_CPU);
        EXPECT_EQ(FakeCompanions::sessions, 0);
        EXPECT_EQ(FakeCompanions::motions, 1) << "open in every mode";
    }
    EXPECT_TRUE(makeTracker(scene.image, TARU_MODE_DSP)) << "no device memory";
    const DeviceHeap device;
    registerObject(makeTracker(scene.image, TARU_MODE_DSP));
    unsigned handle;
    EXPECT_EQ(
        makeTracker(scene.image, TARU_MODE_DSP_ONLY)->RegisterObject(&scene.image, scene.truth, &handle, 0),
        TARU_ERROR_OT_REGISTRATION);
    log.take();
}
