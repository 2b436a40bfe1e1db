#include "taru/objectSegmentation.h"

#include "engine/segmentation/slicGpu.h"
#include "tests/engine/owned.h"
#include "tests/fakes.h"
#include "tests/images.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <future>
#include <memory>
#include <sys/mman.h>
#include <thread>
#include <unistd.h>

using namespace TARU;

namespace {

struct Plane : _Image {
    std::vector<uint8_t> pixels;

    template <class Rule>
    Plane(uint32_t width, uint32_t height, uint32_t channels, Rule rule, uint32_t padding = 0)
        : _Image{.dimension = {.width = width, .height = height, .stride = channels * width + padding},
                 .channels = channels},
          pixels(size_t(channels * width + padding) * height, 77)
    {
        data = pixels.data();
        for (uint32_t y = 0; y < height; ++y)
            for (uint32_t x = 0; x < width; ++x) {
                const uint32_t value = rule(int(x), int(y));
                for (uint32_t c = 0; c < channels; ++c)
                    at(x, y)[c] = uint8_t(value >> 8 * c);
            }
    }
    Plane(Plane&&) = default;

    uint8_t* at(uint32_t x, uint32_t y) { return data + size_t(y) * dimension.stride + channels * size_t(x); }
};

// A red disc on blue, with a stroke on each.
struct Disc {
    int width, height, radius;

    bool contains(int x, int y) const
    {
        return std::hypot(x - width / 2 + 0.5, y - height / 2 + 0.5) < radius;
    }
    Plane picture(uint32_t padding = 0) const
    {
        return {uint32_t(width), uint32_t(height), 4,
                [this](int x, int y) { return contains(x, y) ? 0xC02010 : 0x1020C0; }, padding};
    }
    Plane strokes(uint32_t padding = 0) const
    {
        return {uint32_t(width), uint32_t(height), 1,
                [this](int x, int y) {
                    const bool isLine = std::abs(x - width / 2) < radius / 2;
                    return isLine && std::abs(y - height / 2) < 3 ? 2 : isLine && y < 4 ? 1 : 255;
                },
                padding};
    }
    Plane mask(uint32_t padding = 0) const
    {
        return {uint32_t(width), uint32_t(height), 1, [](int, int) { return 9; }, padding};
    }
    Plane expected(uint32_t padding = 0) const
    {
        return {uint32_t(width), uint32_t(height), 1, [this](int x, int y) { return contains(x, y) ? 2 : 1; },
                padding};
    }
};

using Segmentation = Owned<ObjectSegmentation>;

Segmentation newSegmentation(ObjectSegmentation::Callback callback = nullptr, void* userData = nullptr,
                             OperationMode mode = TARU_MODE_DEFAULT)
{
    const Owned<Context> context(Context::newInstance(mode));
    return Segmentation(ObjectSegmentation::newInstance(context.get(), callback, userData));
}

} // namespace

TEST(ObjectSegmentation, FollowsAnObjectsOutline)
{
    for (const auto& [mode, padding] :
         {std::pair(TARU_MODE_DEFAULT, 0u), {TARU_MODE_DEFAULT, 12u}, {TARU_MODE_DSP_GPU, 0u}}) {
        const Segmentation segmentation = newSegmentation(nullptr, nullptr, mode);
        const Disc disc{323, 240, 80};
        const Plane picture = disc.picture(padding), strokes = disc.strokes(padding);
        Plane mask = disc.mask(padding);
        ASSERT_EQ(segmentation->init(&picture), TARU_SUCCESS);
        ASSERT_EQ(segmentation->Run_Sync(&strokes, &mask), TARU_SUCCESS);
        EXPECT_EQ(mask.pixels, disc.expected(padding).pixels);
    }
}

TEST(ObjectSegmentation, FollowsColoursBeyondThoseOfTheStrokes)
{
    const Disc disc{320, 240, 80};
    const Plane picture(320, 240, 4, [&](int x, int y) {
        return disc.contains(x, y) ? uint32_t(0x300000 + 0x10000 * (x - 80)) : 0x1020C0;
    });
    const Plane strokes = disc.strokes();
    Plane mask = disc.mask();
    const Segmentation segmentation = newSegmentation();
    ASSERT_EQ(segmentation->init(&picture), TARU_SUCCESS);
    ASSERT_EQ(segmentation->Run_Sync(&strokes, &mask), TARU_SUCCESS);
    EXPECT_EQ(mask.pixels, disc.expected().pixels);
}

TEST(ObjectSegmentation, FillsHolesUnlessAStrokeSaysOtherwise)
{
    // Two rings of the same colour. Only the left one has a stroke.
    const auto distance = [](int x, int y, int cx) { return std::hypot(x - cx + 0.5, y - 100 + 0.5); };
    const auto isRing = [](double d) { return d >= 30 && d < 60; };
    const Plane picture(300, 200, 4, [&](int x, int y) {
        return isRing(distance(x, y, 80)) || isRing(distance(x, y, 220)) ? 0xC02010 : 0x1020C0;
    });
    const Segmentation segmentation = newSegmentation();
    ASSERT_EQ(segmentation->init(&picture), TARU_SUCCESS);
    for (const bool isHole : {false, true}) {
        const Plane strokes(300, 200, 1, [&](int x, int y) {
            if (y < 6 || (isHole && std::abs(x - 80) < 8 && std::abs(y - 100) < 8))
                return 1;
            return std::abs(x - 80) < 8 && y > 48 && y < 60 ? 2 : 0;
        });
        Plane mask(300, 200, 1, [](int, int) { return 9; });
        ASSERT_EQ(segmentation->Run_Sync(&strokes, &mask), TARU_SUCCESS);
        const Plane expected(300, 200, 1, [&](int x, int y) {
            const double d = distance(x, y, 80);
            return d < 60 && (!isHole || d >= 30) ? 2 : 1;
        });
        EXPECT_EQ(mask.pixels, expected.pixels) << isHole;
    }
}

TEST(ObjectSegmentation, FollowsFineShapesAndForgivesCarelessStrokes)
{
    using Rule = std::function<uint32_t(int x, int y)>;
    const auto colours = [](auto isObject) -> Rule {
        return [=](int x, int y) { return isObject(x, y) ? 0xC02010 : 0x1020C0; };
    };
    const auto strokes = [](auto isOnObject, auto isBeside) -> Rule {
        return [=](int x, int y) { return isOnObject(x, y) ? 2 : isBeside(x, y) ? 1 : 0; };
    };
    const auto distance = [](int x, int y) { return std::hypot(x - 160 + 0.5, y - 120 + 0.5); };
    const auto disc = [=](int x, int y) { return distance(x, y) < 80; };
    const auto atTop = [](int, int y) { return y < 4; };
    const auto comb = [](int x, int y) {
        return x >= 40 && x < 280 && y >= 60 && y < 180 && (y < 80 || x % 9 < 3);
    };
    const auto rings = [=](int x, int y) {
        const double d = distance(x, y);
        return (d >= 30 && d < 55) || (d >= 80 && d < 105);
    };
    const struct {
        const char* name;
        Rule picture, strokes, object;
    } cases[] = {
        {"many wrong pixels on the object, and a right one beside", colours(disc),
         strokes(
             [](int x, int y) {
                 return (x >= 140 && x < 180 && y >= 100 && y < 140 && (x % 4 != 3 || y % 4 != 3)) ||
                        (x == 3 && y == 3);
             },
             [](int x, int y) { return (x < 8 && y < 8) || (x >= 140 && x < 180 && y >= 100 && y < 140); }),
         disc},
        {"surroundings that change from top to bottom",
         [=](int x, int y) { return disc(x, y) ? 0x1020C0 : uint32_t(0x300000 + 0x10000 * (y * 3 / 4)); },
         strokes([](int x, int y) { return std::abs(x - 160) < 40 && std::abs(y - 120) < 3; }, atTop), disc},
        {"thin teeth", colours(comb),
         strokes([](int x, int y) { return x >= 50 && x < 270 && y >= 66 && y < 72; }, atTop), comb},
        {"one ring within the other", colours(rings),
         strokes(
             [](int x, int y) {
                 return std::abs(x - 160) < 4 && ((y >= 70 && y < 86) || (y >= 205 && y < 220));
             },
             [=](int x, int y) { return atTop(x, y) || distance(x, y) < 5; }),
         [=](int x, int y) { return distance(x, y) >= 30 && distance(x, y) < 105; }},
    };
    const Segmentation segmentation = newSegmentation();
    for (const auto& test : cases) {
        const Plane picture(320, 240, 4, test.picture), given(320, 240, 1, test.strokes);
        Plane mask(320, 240, 1, [](int, int) { return 9; });
        ASSERT_EQ(segmentation->init(&picture), TARU_SUCCESS);
        ASSERT_EQ(segmentation->Run_Sync(&given, &mask), TARU_SUCCESS);
        int wrong = 0;
        for (int y = 0; y < 240; ++y)
            for (int x = 0; x < 320; ++x) {
                const uint32_t stroke = test.strokes(x, y);
                wrong += *mask.at(x, y) != (stroke ? stroke : test.object(x, y) ? 2 : 1);
            }
        EXPECT_EQ(wrong, 0) << test.name;
    }
}

TEST(ObjectSegmentation, GivesTheSameMaskInEveryRun)
{
    const Disc disc{160, 120, 40};
    const Image<uint8_t> grain = noise<uint8_t>(160, 120, 0, 90);
    const Plane picture(160, 120, 4, [&](int x, int y) {
        return uint32_t(80 + grain.at(x, y) + (disc.contains(x, y) ? 25 : 0)) * 0x010101;
    });
    const Plane strokes = disc.strokes();
    Plane first = disc.mask(), second = disc.mask();
    const Segmentation segmentation = newSegmentation();
    ASSERT_EQ(segmentation->init(&picture), TARU_SUCCESS);
    ASSERT_EQ(segmentation->Run_Sync(&strokes, &first), TARU_SUCCESS);
    ASSERT_EQ(segmentation->Run_Sync(&strokes, &second), TARU_SUCCESS);
    EXPECT_EQ(first.pixels, second.pixels);
}

TEST(ObjectSegmentation, HasNothingToDecideWithStrokesOfOneKind)
{
    const Disc disc{80, 60, 20};
    const Plane picture = disc.picture();
    int calls = 0;
    const Segmentation segmentation =
        newSegmentation([](int, void* calls, void*) { ++*static_cast<int*>(calls); }, &calls);
    ASSERT_EQ(segmentation->init(&picture), TARU_SUCCESS);
    for (const auto& [stroke, value] : {std::pair(2, 2), {1, 1}, {0, 2}, {255, 2}}) {
        const Plane strokes(80, 60, 1,
                            [stroke = stroke](int x, int y) { return x == 7 && y == 8 ? stroke : 0; });
        Plane first = disc.mask(5), second = disc.mask(5);
        const Plane expected(
            80, 60, 1, [value = value](int, int) { return value; }, 5);
        EXPECT_EQ(segmentation->Run_Sync(&strokes, &first), TARU_SUCCESS);
        EXPECT_EQ(segmentation->Run_Async(&strokes, &second, nullptr), TARU_SUCCESS);
        EXPECT_EQ(first.pixels, expected.pixels);
        EXPECT_EQ(second.pixels, expected.pixels);
    }
    EXPECT_EQ(calls, 0);
}

TEST(ObjectSegmentation, SaysWhatItRefuses)
{
    {
        CapturedLog log("E TARU: TARU::ObjectSegmentation::newInstance - ");
        EXPECT_EQ(ObjectSegmentation::newInstance(nullptr, nullptr, nullptr), nullptr);
        EXPECT_EQ(log.take(), std::vector<std::string>{"Invalid TARU context 'pTaruContext'"});
    }
    ObjectSegmentation::deleteInstance(nullptr);

    const Disc disc{80, 60, 20};
    Plane picture = disc.picture(), strokes = disc.strokes(), mask = disc.mask();
    const auto changed = [](const _Image& image, auto change) {
        _Image other = image;
        change(other);
        return other;
    };
    const auto narrower = [](_Image& i) { --i.dimension.width; };
    const auto three = [](_Image& i) { i.channels = 3; };
    const _Image flat = changed(picture, [](_Image& i) { i.dimension.height = 0; });
    const _Image colours = changed(picture, three),
                 skewed = changed(picture, [](_Image&i) { i.dimension.stride = 319; });
    const auto overlapping = [](_Image& i) { --i.dimension.stride; };
    const _Image narrowStrokes = changed(strokes, narrower), skewedStrokes = changed(strokes, overlapping);
    _Image skewedMask = changed(mask, overlapping);
    _Image lowMask = changed(mask, [](_Image&i) { --i.dimension.height; }), colourMask = changed(mask, three);

    const Segmentation segmentation = newSegmentation();
    const auto init = [&](const _Image* image) {
        return [=, &segmentation] { return segmentation->init(image); };
    };
    const auto run = [&](const _Image* strokes, _Image* mask) {
        return [=, &segmentation] { return segmentation->Run_Sync(strokes, mask); };
    };
    const struct {
        std::function<Status()> call;
        Status status;
        const char* text;
    } cases[] = {
        {run(&strokes, &mask), TARU_ERROR_INVALID_PARAM, "No input image loaded"},
        {init(nullptr), TARU_ERROR_INVALID_PARAM, "no valid images loaded"},
        {init(&skewed), TARU_ERROR_INVALID_PARAM, "no valid images loaded"},
        {init(&flat), TARU_ERROR_INVALID_PARAM, "image size cannot be 0"},
        {init(&colours), TARU_ERROR_UNSUPPORTED, "4-channel image is acceptable. Channels = 3"},
        {[&] { // waits for the preparation, which logs how long it took
             const Status status = segmentation->init(&picture);
             return status ? status : segmentation->Run_Sync(&strokes, &mask);
         },
         TARU_SUCCESS, nullptr},
        {run(nullptr, &mask), TARU_ERROR_INVALID_PARAM, "no valid stroke image"},
        {run(&strokes, nullptr), TARU_ERROR_INVALID_PARAM, "no valid memory to store the output mask"},
        {run(&skewedStrokes, &mask), TARU_ERROR_INVALID_PARAM, "no valid stroke image"},
        {run(&strokes, &skewedMask), TARU_ERROR_INVALID_PARAM, "no valid memory to store the output mask"},
        {run(&narrowStrokes, &mask), TARU_ERROR_SEG,
         "input image should have the same dimension as stroke and mask."},
        {run(&strokes, &lowMask), TARU_ERROR_SEG,
         "input image should have the same dimension as stroke and mask."},
        {run(&strokes, &colourMask), TARU_ERROR_SEG,
         "1-channel stroke/mask images are acceptable. Stroke channels = 1, mask channels = 3"},
        {[&] { return segmentation->Run_Async(&strokes, &colourMask, nullptr); }, TARU_ERROR_SEG,
         "1-channel stroke image is acceptable. Stroke channels = 1, mask channels = 3"},
    };
    for (const auto& [call, status, text] : cases) {
        if (!text) {
            EXPECT_EQ(call(), status);
            continue;
        }
        CapturedLog log("E TARU: TARU::ObjectSegmentation: ");
        EXPECT_EQ(call(), status) << text;
        EXPECT_EQ(log.take(), std::vector<std::string>{text});
    }
}

TEST(ObjectSegmentation, ReportsASetUpThatFailed)
{
    if (!slicGpuInit())
        GTEST_SKIP() << "no OpenCL here";
    // In TARU_MODE_GPU_ONLY the GPU must calculate a share of the superpixels. For a tiny picture this
    // share is 0. An empty buffer can't be allocated, so the set-up fails.
    const Segmentation segmentation = newSegmentation(nullptr, nullptr, TARU_MODE_GPU_ONLY);
    constexpr std::pair<Disc, Status> cases[] = {{{100, 100, 30}, TARU_SUCCESS},
                                                 {{8, 8, 3}, TARU_ERROR_MALLOC}};
    for (const auto& test : cases) {
        const Disc& disc = test.first;
        const Status status = test.second;
        const Plane picture = disc.picture();
        const Plane strokes(uint32_t(disc.width), uint32_t(disc.height), 1, [&](int x, int y) {
            return y < 1 ? 1 : x == disc.width / 2 && y == disc.height / 2 ? 2 : 0;
        });
        Plane mask = disc.mask();
        ASSERT_EQ(segmentation->init(&picture), TARU_SUCCESS);
        EXPECT_EQ(segmentation->Run_Sync(&strokes, &mask), status);
        EXPECT_EQ(mask.pixels, (status ? disc.mask() : disc.expected()).pixels);
    }
}

TEST(ObjectSegmentation, RunsOneAtATimeInTheBackground)
{
    struct Order {
        ObjectSegmentation* segmentation = nullptr;
        const Plane* strokes;
        Plane* masks;
        std::promise<void> started, gate;
        std::vector<void*> reported;
    } order;
    const Disc disc{120, 90, 30};
    const Plane picture = disc.picture(), strokes = disc.strokes();
    Plane masks[] = {disc.mask(), disc.mask(), disc.mask()};
    order.strokes = &strokes;
    order.masks = masks;
    Segmentation segmentation = newSegmentation(
        [](int status, void* creationUserData, void* callUserData) {
            Order& order = *static_cast<Order*>(creationUserData);
            EXPECT_EQ(status, 0);
            order.reported.push_back(callUserData);
            if (order.reported.size() == 1) { // callbacks may call Run_Sync and Run_Async
                EXPECT_EQ(order.segmentation->Run_Sync(order.strokes, &order.masks[1]), TARU_SUCCESS);
                EXPECT_EQ(order.segmentation->Run_Async(order.strokes, &order.masks[2], &order.masks[2]),
                          TARU_SUCCESS);
                order.started.set_value();
                order.gate.get_future().wait();
            }
        },
        &order);
    order.segmentation = segmentation.get();
    ASSERT_EQ(segmentation->init(&picture), TARU_SUCCESS);
    ASSERT_EQ(segmentation->Run_Async(&strokes, &masks[0], &masks[0]), TARU_SUCCESS);
    order.started.get_future().wait();
    {
        CapturedLog log("E TARU: TARU::ObjectSegmentation: ");
        EXPECT_EQ(segmentation->Run_Async(&strokes, &masks[0], nullptr), TARU_ERROR_INTERNAL);
        EXPECT_EQ(log.take(), std::vector<std::string>{
                                  "a Run_Async() method is already running. Cannot have more than one "
                                  "Run_Async() running simultaneously."});
    }
    order.gate.set_value();
    segmentation.reset();
    EXPECT_EQ(order.reported, (std::vector<void*>{&masks[0], &masks[2]}));
    for (const Plane& mask : masks)
        EXPECT_EQ(mask.pixels, disc.expected().pixels);
}

namespace {

// Keeps the instance's worker busy: its first callback waits until the gate is opened.
struct Gate {
    std::promise<void> started, opened;
    int reported = 0;

    static void callback(int, void* userData, void*)
    {
        Gate& gate = *static_cast<Gate*>(userData);
        if (gate.reported++ == 0) {
            gate.started.set_value();
            gate.opened.get_future().wait();
        }
    }
};

} // namespace

TEST(ObjectSegmentation, PreparesOnlyTheLatestOfManyPictures)
{
    Gate gate;
    const Disc first{32, 24, 8}, latest{120, 90, 30};
    const Plane picture = first.picture(), strokes = first.strokes(), latestStrokes = latest.strokes();
    Plane mask = first.mask(), latestMask = latest.mask();
    const Segmentation segmentation = newSegmentation(Gate::callback, &gate);
    ASSERT_EQ(segmentation->init(&picture), TARU_SUCCESS);
    ASSERT_EQ(segmentation->Run_Async(&strokes, &mask, nullptr), TARU_SUCCESS);
    gate.started.get_future().wait();
    CapturedLog log("I TARU: TARU::ObjectSegmentation: fun_name=");
    int refused = 0;
    for (int i = 0; i < 300; ++i)
        refused += segmentation->init(&picture) != TARU_SUCCESS;
    EXPECT_EQ(refused, 0);
    const Plane latestPicture = latest.picture();
    EXPECT_EQ(segmentation->init(&latestPicture), TARU_SUCCESS);
    gate.opened.set_value();
    EXPECT_EQ(segmentation->Run_Sync(&latestStrokes, &latestMask), TARU_SUCCESS);
    EXPECT_EQ(latestMask.pixels, latest.expected().pixels);
    const std::vector<std::string> steps = log.take();
    ASSERT_EQ(steps.size(), 2u);
    EXPECT_TRUE(steps[0].starts_with("[initThreadEntry]"));
    EXPECT_TRUE(steps[1].starts_with("[Run_Sync]"));
}

TEST(ObjectSegmentation, GivesPicturesBackWhileItPreparesThem)
{
    const Disc disc{640, 480, 150};
    const Plane strokes = disc.strokes();
    const Segmentation segmentation = newSegmentation();
    std::unique_ptr<Plane> picture;
    for (int i = 0; i < 30; ++i) {
        auto next = std::make_unique<Plane>(disc.picture());
        ASSERT_EQ(segmentation->init(next.get()), TARU_SUCCESS);
        picture = std::move(next); // frees the one before
        std::this_thread::sleep_for(std::chrono::microseconds(200 * i));
    }
    Plane mask = disc.mask();
    EXPECT_EQ(segmentation->Run_Sync(&strokes, &mask), TARU_SUCCESS);
    EXPECT_EQ(mask.pixels, disc.expected().pixels);
}

TEST(ObjectSegmentation, GoesOnAfterAFullQueue)
{
    Gate gate;
    const Disc disc{32, 24, 8};
    const Plane picture = disc.picture(), strokes = disc.strokes();
    Plane mask = disc.mask();
    Segmentation segmentation = newSegmentation(Gate::callback, &gate);
    ASSERT_EQ(segmentation->init(&picture), TARU_SUCCESS);
    ASSERT_EQ(segmentation->Run_Async(&strokes, &mask, nullptr), TARU_SUCCESS);
    gate.started.get_future().wait();
    {
        CapturedLog log;
        std::atomic<int> refused = 0;
        std::vector<std::thread> threads;
        for (int i = 0; i < 65; ++i) // one more than there is room for
            threads.emplace_back([&] {
                Plane own = disc.mask();
                if (segmentation->Run_Sync(&strokes, &own) == TARU_SUCCESS) {
                    EXPECT_EQ(own.pixels, disc.expected().pixels);
                    return;
                }
                ++refused;
                refused.notify_one();
            });
        refused.wait(0);
        EXPECT_EQ(segmentation->Run_Async(&strokes, &mask, nullptr), TARU_ERROR_INTERNAL);
        EXPECT_EQ(segmentation->init(&picture), TARU_ERROR_SEG);
        gate.opened.set_value();
        for (std::thread& thread : threads)
            thread.join();
        EXPECT_EQ(refused, 1);
    }
    EXPECT_EQ(segmentation->init(&picture), TARU_SUCCESS);
    EXPECT_EQ(segmentation->Run_Async(&strokes, &mask, nullptr), TARU_SUCCESS);
    segmentation.reset();
    EXPECT_EQ(gate.reported, 2);
}

TEST(ObjectSegmentation, TakesTheNextPictureInACallback)
{
    const Disc first{120, 90, 30};
    struct Order {
        ObjectSegmentation* segmentation = nullptr;
        std::promise<void> ended;
    } order;
    const Segmentation segmentation = newSegmentation(
        [](int, void* userData, void*) {
            Order& order = *static_cast<Order*>(userData);
            for (const Disc& disc : {Disc{120, 90, 20}, {200, 150, 50}}) {
                const Plane picture = disc.picture(), strokes = disc.strokes();
                Plane mask = disc.mask();
                EXPECT_EQ(order.segmentation->init(&picture), TARU_SUCCESS);
                EXPECT_EQ(order.segmentation->Run_Sync(&strokes, &mask), TARU_SUCCESS);
                EXPECT_EQ(mask.pixels, disc.expected().pixels);
            }
            order.ended.set_value();
        },
        &order);
    order.segmentation = segmentation.get();
    const Plane picture = first.picture(), strokes = first.strokes();
    Plane mask = first.mask();
    ASSERT_EQ(segmentation->init(&picture), TARU_SUCCESS);
    ASSERT_EQ(segmentation->Run_Async(&strokes, &mask, nullptr), TARU_SUCCESS);
    order.ended.get_future().wait();
}

TEST(ObjectSegmentation, GivesAPictureBackWhenTheNextOneIsGiven)
{
    const Disc first{200, 150, 50}, second{120, 90, 30};
    const Segmentation segmentation = newSegmentation();
    const Plane strokes = first.strokes();
    Plane mask = first.mask();
    auto picture = std::make_unique<Plane>(first.picture());
    ASSERT_EQ(segmentation->init(picture.get()), TARU_SUCCESS);
    ASSERT_EQ(segmentation->Run_Async(&strokes, &mask, nullptr), TARU_SUCCESS);
    const Plane next = second.picture(), nextStrokes = second.strokes();
    ASSERT_EQ(segmentation->init(&next), TARU_SUCCESS);
    picture.reset();
    Plane nextMask = second.mask();
    EXPECT_EQ(segmentation->Run_Sync(&nextStrokes, &nextMask), TARU_SUCCESS);
    EXPECT_EQ(nextMask.pixels, second.expected().pixels);
    EXPECT_EQ(mask.pixels, first.expected().pixels);
}

TEST(ObjectSegmentation, GivesAPictureBackAfterARunWithStrokesOfOneKind)
{
    const Disc disc{640, 480, 150};
    const Plane strokes(640, 480, 1, [](int x, int) { return x == 7 ? 2 : 0; });
    for (const bool isAsync : {false, true}) {
        const Segmentation segmentation = newSegmentation();
        auto picture = std::make_unique<Plane>(disc.picture());
        Plane mask = disc.mask();
        ASSERT_EQ(segmentation->init(picture.get()), TARU_SUCCESS);
        ASSERT_EQ(isAsync ? segmentation->Run_Async(&strokes, &mask, nullptr)
                          : segmentation->Run_Sync(&strokes, &mask),
                  TARU_SUCCESS);
        picture.reset();
        const Plane both = disc.strokes();
        EXPECT_EQ(segmentation->Run_Sync(&both, &mask), TARU_SUCCESS);
        EXPECT_EQ(mask.pixels, disc.expected().pixels);
    }
}

TEST(ObjectSegmentation, CancelsThePreparationWhenDeleted)
{
    // Of memory that nothing has touched yet, the system knows which pages were read.
    constexpr uint32_t width = 4000, height = 3000, size = 4 * width * height;
    const size_t pageSize = size_t(sysconf(_SC_PAGESIZE));
    std::vector<unsigned char> isRead((size + pageSize - 1) / pageSize, 1);
    const auto readsAll = [&] { return std::count(isRead.begin(), isRead.end(), 0) == 0; };
    for (int i = 0; i < 5 && readsAll(); ++i) { // this thread may have to wait between init and the deletion
        void* const pixels = mmap(nullptr, size, PROT_READ, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
        ASSERT_NE(pixels, MAP_FAILED);
        const _Image picture{.data = static_cast<uint8_t*>(pixels),
                             .dimension = {.width = width, .height = height, .stride = 4 * width},
                             .channels = 4};
        EXPECT_EQ(newSegmentation()->init(&picture), TARU_SUCCESS);
        EXPECT_EQ(mincore(pixels, size, isRead.data()), 0);
        munmap(pixels, size);
    }
    EXPECT_FALSE(readsAll());
}

TEST(ObjectSegmentation, LetsACallbackCutWhileItIsDeleted)
{
    const Disc first{200, 150, 50}, latest{120, 90, 30};
    const Plane picture = first.picture(), strokes = first.strokes();
    const Plane latestPicture = latest.picture(), latestStrokes = latest.strokes();
    Plane mask = first.mask(), latestMask = latest.mask();
    std::function<void()> cutLatest;
    Segmentation segmentation = newSegmentation(
        [](int, void* cutLatest, void*) { (*static_cast<std::function<void()>*>(cutLatest))(); }, &cutLatest);
    cutLatest = [&, instance = segmentation.get()] {
        EXPECT_EQ(instance->Run_Sync(&latestStrokes, &latestMask), TARU_SUCCESS);
    };
    ASSERT_EQ(segmentation->init(&picture), TARU_SUCCESS);
    ASSERT_EQ(segmentation->Run_Async(&strokes, &mask, nullptr), TARU_SUCCESS);
    ASSERT_EQ(segmentation->init(&latestPicture), TARU_SUCCESS);
    segmentation.reset();
    EXPECT_EQ(mask.pixels, first.expected().pixels);
    EXPECT_EQ(latestMask.pixels, latest.expected().pixels);
}

TEST(ObjectSegmentation, ServesSeveralInstancesAndThreads)
{
    const Disc disc{120, 90, 30};
    const Plane picture = disc.picture(), strokes = disc.strokes();
    const Segmentation instances[] = {newSegmentation(), newSegmentation()};
    for (const Segmentation& segmentation : instances)
        ASSERT_EQ(segmentation->init(&picture), TARU_SUCCESS);
    std::vector<std::thread> threads;
    for (int t = 0; t < 4; ++t)
        threads.emplace_back([&, t] {
            for (int i = 0; i < 5; ++i) {
                Plane mask = disc.mask();
                ASSERT_EQ(instances[t % 2]->Run_Sync(&strokes, &mask), TARU_SUCCESS);
                ASSERT_EQ(mask.pixels, disc.expected().pixels);
            }
        });
    for (std::thread& thread : threads)
        thread.join();
}
