#include "engine/base/dsp.h"
#include "engine/tracker/core.h"
#include "tests/engine/movingObject.h"
#include "tests/fakes.h"

#include <atomic>
#include <memory>
#include <thread>

using namespace TARU;

namespace {

struct Deleter {
    void operator()(ObjectTracker* tracker) const { ObjectTracker::deleteInstance(tracker); }
    void operator()(Context* context) const { Context::deleteInstance(context); }
};
using Tracker = std::unique_ptr<ObjectTracker, Deleter>;

Tracker makeTracker(const MovingObject& scene, OperationMode mode = TARU_MODE_CPU,
                    ObjectTracker::TrackingCallback tracking = nullptr,
                    ObjectTracker::RegistrationCallback registration = nullptr, void* userData = nullptr)
{
    const std::unique_ptr<Context, Deleter> context(Context::newInstance(mode));
    return Tracker(ObjectTracker::newInstance(context.get(), scene.image.dimension, scene.image.format,
                                              tracking, registration, TARU_OT_PRECISION_NORMAL, userData));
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
    MovingObject video(160, 120);
    const auto draw = [&](int frame) {
        const float t = float(frame) / 80, jump = frame < 55 ? 0 : 35; // farther than its size
        video.draw(50 + 40 * t - jump, 50 + 12 * std::sin(5 * t) + jump, 1 + 0.4f * t, 0.1f * t,
                   frame < 40 || frame >= 55);
    };
    draw(0);
    MYRTracker tracker({.width = 160, .height = 120, .lumaStride = 160, .chromaStride = 160, .colour = true},
                       {});
    const myrFramePlanes planes{video.pixels.data(), video.pixels.data() + 160 * 120};
    const uint32_t id = tracker.registerObject(planes, video.truth, false);
    float before = 0, after = 0;
    for (int frame = 1; frame < 80; ++frame) {
        draw(frame);
        tracker.waitForLearning(); // as if the frames came slowly
        tracker.trackObjects(planes, &id, 1, results);
        if (frame < 40)
            before += video.overlap(results[0]);
        if (frame >= 60)
            after += video.overlap(results[0]);
    }
    EXPECT_GT(before / 39, 0.6f);
    EXPECT_GT(after / 20, 0.6f);
}

TEST_F(ObjectTrackerTest, RefusesWhatItCannotDo)
{
    const auto logged = [&](const char* text) { EXPECT_EQ(log.take(), std::vector<std::string>{text}); };
    EXPECT_EQ(ObjectTracker::deleteInstance(nullptr), TARU_SUCCESS);
    EXPECT_EQ(ObjectTracker::newInstance(nullptr, {}, TARU_COLOR_LUMA, nullptr, nullptr, {}, nullptr),
              nullptr);
    logged("TARU::ObjectTracker::newInstance - Invalid parameter 'pTaruContext'");
    scene.image.format = TARU_COLOR_PACKED;
    EXPECT_EQ(makeTracker(scene), nullptr);
    EXPECT_EQ(log.take(), (std::vector<std::string>{
                              "TARU::ObjectTracker::ObjectTracker - Unsupported Color Format",
                              "TARU::ObjectTracker::newInstance - Unable to initialize ObjectTracker"}));
    scene.image.format = TARU_COLOR_LUMA;
    scene.image.dimension.stride = 319;
    EXPECT_EQ(makeTracker(scene), nullptr) << "rows that overlap";
    EXPECT_EQ(log.take().at(0), "TARU::ObjectTracker::ObjectTracker() - Invalid parameter 'sDimension'");
    scene.image.dimension.stride = 320;

    const Tracker tracker = makeTracker(scene);
    EXPECT_EQ(tracker->TrackObjects(&scene.image, results, 1), TARU_ERROR_OT_NO_OBJECTS);
    logged("TARU::ObjectTracker::TrackObjects - No objects to track");
    unsigned handle = 7;
    const struct {
        _Rect roi;
        const char* size;
    } rois[] = {{{10, 10, 15, 40}, "small"},
                {{10, 10, 310, 40}, "big"},
                {{10, 10, 200, 200}, "big"},
                {{-90, 0, 100, 50}, "small"},
                {{0, 0, 60, 1000}, "big"}};
    for (const auto& [roi, size] : rois) {
        EXPECT_EQ(tracker->RegisterObject(&scene.image, roi, &handle, 0), TARU_ERROR_OT_REGISTRATION);
        logged(
            (std::string("TARU::ObjectTracker::RegisterObject - Invalid parameter 'ROI'. Object size too ") +
             size + ".")
                .c_str());
    }
    EXPECT_EQ(handle, 7u);
    EXPECT_EQ(tracker->RegisterObject(&scene.image, scene.truth, static_cast<void*>(nullptr), 0),
              TARU_ERROR_NO_CALLBACK);
    log.take();

    unsigned handles[5];
    for (unsigned& one : handles)
        one = registerObject(tracker);
    EXPECT_EQ(tracker->RegisterObject(&scene.image, scene.truth, &handle, 0), TARU_ERROR_OT_TOO_MANY_OBJECTS);
    logged("TARU::ObjectTracker::RegisterObject - Too many objects to track");
    EXPECT_EQ(tracker->TrackObjects(&scene.image, results, 4), TARU_ERROR_OT_RESULT_SIZE);
    EXPECT_EQ(tracker->GetSaliencyMap(handles, 1, &scene.image), TARU_ERROR_OT_SALIENCY);
    _Image empty{
        .data = nullptr, .dimension = scene.image.dimension, .format = TARU_COLOR_LUMA, .channels = 1};
    EXPECT_EQ(tracker->TrackObjects(&empty, results, 5), TARU_ERROR_INVALID_PARAM);
    EXPECT_EQ(tracker->TrackObjectsExt(&empty, handles, 1, results, 5), TARU_ERROR_INVALID_PARAM);
    EXPECT_EQ(tracker->RegisterObject(&empty, scene.truth, &handle, 0), TARU_ERROR_INVALID_PARAM);
    EXPECT_EQ(tracker->UnregisterObject(handles[2]), TARU_SUCCESS);
    log.take();
    EXPECT_EQ(tracker->UnregisterObject(handles[2]), TARU_ERROR_INVALID_PARAM);
    logged("TARU::ObjectTracker::UnregisterObject - Invalid Tracker Object");
    EXPECT_EQ(tracker->TrackObjectsExt(&scene.image, handles, 3, results, 5), TARU_ERROR_OT_OBJECT_INDEX);
    logged("TARU::ObjectTracker::TrackObjectsExt - Invalid object index in pIndices[]");
    handles[2] = handles[0];
    EXPECT_EQ(tracker->TrackObjectsExt(&scene.image, handles, 3, results, 5), TARU_ERROR_OT_OBJECT_INDEX);
    EXPECT_EQ(tracker->GetSaliencyMap(handles, 3, &scene.image), TARU_ERROR_OT_OBJECT_INDEX);
    log.take();
    handles[2] = handles[4];
    EXPECT_EQ(tracker->TrackObjectsExt(&scene.image, handles + 1, 2, results, 5), TARU_SUCCESS);
    EXPECT_GT(scene.overlap(results[1]), 0.8f);
}

TEST_F(ObjectTrackerTest, FindsTheObjectAtAPoint)
{
    const Tracker tracker = makeTracker(scene);
    for (uint32_t y = 0; y < 240; ++y) // two things of nearly one colour on a ground of another
        for (uint32_t x = 0; x < 320; ++x) {
            uint8_t& pixel = scene.pixels[y * 320 + x];
            const uint32_t column = x % 198;
            pixel = uint8_t((column >= 80 && column < 120 && y >= 90 && y < 114 ? 200 : 60) + pixel / 12);
        }
    unsigned handle = 7;
    for (const unsigned flags : {1u, 0u}) {
        EXPECT_EQ(tracker->RegisterObjectByPoint(&scene.image, 100, 100, &handle, flags),
                  TARU_OT_POINT_CONTINUES);
        EXPECT_EQ(handle, 0u);
    }
    ASSERT_EQ(tracker->RegisterObjectByPoint(&scene.image, 100, 100, &handle, TARU_OT_KEEP_COLOR),
              TARU_SUCCESS);
    ASSERT_EQ(tracker->TrackObjects(&scene.image, results, 1), TARU_SUCCESS);
    scene.truth = {76, 88, 48, 28}; // a tenth more on each side
    EXPECT_GT(scene.overlap(results[0]), 0.85f);

    std::vector<uint8_t> pixels(320 * 240);
    _Image map{pixels.data(), {320, 240, 320, {}, {}}, TARU_COLOR_LUMA, 1};
    ASSERT_EQ(tracker->GetSaliencyMap(&handle, 1, &map), TARU_SUCCESS);
    EXPECT_GT(pixels[102 * 320 + 100], 150);
    EXPECT_EQ(pixels[102 * 320 + 200], 0);

    EXPECT_EQ(tracker->RegisterObjectByPoint(&scene.image, 298, 100, &handle, 3), TARU_SUCCESS)
        << "with a tenth more it reaches the frame's edge";
    EXPECT_EQ(tracker->RegisterObjectByPoint(&scene.image, 321, 0, &handle, 1), TARU_ERROR_INVALID_PARAM);
    MovingObject tiny(48, 48);
    EXPECT_EQ(makeTracker(tiny)->RegisterObjectByPoint(&tiny.image, 24, 24, &handle, 3),
              TARU_ERROR_OT_REGISTRATION)
        << "what is found there is larger than an object may be";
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
        if (client.reported == 10) // with other requests that name it behind this one
            EXPECT_EQ(client.tracker->UnregisterObject(client.handle), TARU_SUCCESS);
    };
    const auto registration = [](int status, unsigned handle, void* userData, void*) {
        EXPECT_EQ(status, 0);
        EXPECT_NE(handle, 0u);
        ++static_cast<Client*>(userData)->registered;
    };
    Tracker tracker = makeTracker(scene, TARU_MODE_CPU, tracking, registration, &client);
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

namespace {

// Companions that say the object moves by a pixel with every frame, or fail.
struct FakeCompanions {
    explicit FakeCompanions(bool fails = false)
    {
        failing = fails;
        sessions = registered = 0;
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
                                             uint32_t, void* to, uint32_t size, void*, uint32_t,
                                             uint32_t* count, uint32_t*) {
            ++state.reported.box.x;
            memcpy(to, &state, size);
            *count = 1000000; // more than there can be, and nothing sensible
            return 1;
        };
        companions.taruMV_Init = [](uint32_t, uint32_t, uint32_t, void**) { return 1; };
        dspCompanions = [] { return const_cast<const DspCompanions*>(&companions); };
    }
    ~FakeCompanions()
    {
        dspCompanions = system;
        EXPECT_EQ(sessions, 0);
        EXPECT_EQ(registered, 0);
    }

    const DspCompanions* (*const system)() = dspCompanions;
    inline static DspCompanions companions;
    inline static MYRObjectState state;
    inline static int sessions, registered;
    inline static bool failing;
};

// Device memory for as many blocks as are asked for.
struct HostedDevice : PlatformScope {
    HostedDevice()
    {
        nmb::platform.open = [](const char*, int) { return 3; };
        nmb::platform.close = [](int) { return 0; };
        nmb::platform.ioctl = [](int, unsigned long number, void* record) {
            if (number == 0xC0144900) // the allocation's handle
                static_cast<uint32_t*>(record)[4] = 7;
            return 0;
        };
        nmb::platform.mmap = [](void*, size_t length, int, int, int, off_t) {
            return aligned_alloc(4096, (length + 4095) & ~size_t(4095));
        };
        nmb::platform.munmap = [](void* address, size_t) {
            free(address);
            return 0;
        };
    }
};

} // namespace

TEST_F(ObjectTrackerTest, LeavesAnObjectToTheDsp)
{
    const HostedDevice device;
    const FakeCompanions companions;
    const Tracker tracker = makeTracker(scene, TARU_MODE_DSP);
    ASSERT_TRUE(tracker);
    const unsigned first = registerObject(tracker);
    registerObject(tracker);
    EXPECT_EQ(FakeCompanions::registered, 1) << "the others stay on the processor";
    ASSERT_EQ(tracker->TrackObjects(&scene.image, results, 2), TARU_SUCCESS);
    EXPECT_EQ(results[0].confidence, 50u);
    EXPECT_GT(scene.overlap(results[0]), 0.8f);
    EXPECT_GT(scene.overlap(results[1]), 0.8f);
    tracker->UnregisterObject(first);
    registerObject(tracker);
    EXPECT_EQ(FakeCompanions::registered, 1) << "there is room again";
}

TEST_F(ObjectTrackerTest, FallsBackToTheProcessor)
{
    EXPECT_TRUE(makeTracker(scene, TARU_MODE_DSP)) << "no companions";
    EXPECT_FALSE(makeTracker(scene, TARU_MODE_DSP_ONLY));
    const FakeCompanions companions(true);
    EXPECT_TRUE(makeTracker(scene, TARU_MODE_DSP)) << "no device memory";
    const HostedDevice device;
    registerObject(makeTracker(scene, TARU_MODE_DSP));
    unsigned handle;
    EXPECT_EQ(makeTracker(scene, TARU_MODE_DSP_ONLY)->RegisterObject(&scene.image, scene.truth, &handle, 0),
              TARU_ERROR_OT_REGISTRATION);
    log.take();
}
