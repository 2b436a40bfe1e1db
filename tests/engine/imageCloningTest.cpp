#include "taru/imageCloning.h"

#include "tests/engine/owned.h"
#include "tests/engine/pictures.h"
#include "tests/fakes.h"
#include "tests/images.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <future>
#include <memory>
#include <thread>

using namespace TARU;

namespace {

using Cloning = Owned<ImageCloning>;

Cloning newCloning(ImageCloning::Callback callback = nullptr, void* userData = nullptr)
{
    const Owned<Context> context(Context::newInstance(TARU_MODE_DEFAULT));
    return Cloning(ImageCloning::newInstance(context.get(), callback, userData));
}

} // namespace

TEST(ImageCloning, FollowsTheTargetsColours)
{
    // The object has one colour, so the pasted region shows the target's own colours. One pixel of the object
    // is brighter by 30, and stays so.
    const Box box{40, 30, 200, 150};
    const auto ramp = [](int x, int y) { return uint32_t(x) << 16 | uint32_t(y) << 8 | 90; };
    const Picture object(240, 180, [](int x, int y) { return grey(x == 100 && y == 80 ? 80 : 50); });
    for (const uint32_t padding : {0u, 12u}) {
        Picture target(240, 180, ramp), before(240, 180, ramp);
        const Picture mask = filled(240, 180, box, padding);
        const Cloning cloning = newCloning();
        ASSERT_EQ(cloning->Init(&object, &mask, 1), TARU_SUCCESS);
        ASSERT_EQ(cloning->Run(&target), TARU_SUCCESS);
        for (uint32_t y = 0; y < 180; ++y)
            for (uint32_t x = 0; x < 240; ++x)
                for (int c = 0; c < 4; ++c) {
                    const int more = x == 100 && y == 80 && c < 3 ? 30 : 0;
                    const int tolerance = c < 3 && box.within(1).contains(int(x), int(y)) ? 1 : 0;
                    ASSERT_NEAR(target.at(x, y)[c], before.at(x, y)[c] + more, tolerance)
                        << x << ", " << y << ", " << c;
                }
    }
}

// Pastes a rectangular region in double precision, with mean-value coordinates of the samples on its border.
void cloneByFormula(Picture& target, Picture& object, const Box& box)
{
    std::vector<std::pair<int, int>> border; // counter-clockwise from the upper left corner
    const int right = box.right - 1, bottom = box.bottom - 1;
    for (int y = box.top; y < bottom; ++y)
        border.emplace_back(box.left, y);
    for (int x = box.left; x < right; ++x)
        border.emplace_back(x, bottom);
    for (int y = bottom; y > box.top; --y)
        border.emplace_back(right, y);
    for (int x = right; x > box.left; --x)
        border.emplace_back(x, box.top);
    const size_t length = border.size();
    const size_t step = length <= 1000 ? 2 : length <= 2500 ? 9 : length <= 4500 ? 23 : 25;
    const size_t count = length / step;
    struct Sample {
        double x, y, difference[3];
    };
    std::vector<Sample> seam(count);
    for (size_t i = 0; i < count; ++i) {
        const auto [x, y] = border[i * step];
        seam[i] = {double(x), double(y), {}};
        for (int c = 0; c < 3; ++c)
            seam[i].difference[c] = target.at(x, y)[c] - object.at(x, y)[c];
    }

    std::vector<double> away(count), tangents(count);
    for (int y = box.top + 1; y < bottom; ++y)
        for (int x = box.left + 1; x < right; ++x) {
            for (size_t i = 0; i < count; ++i)
                away[i] = std::sqrt((x - seam[i].x) * (x - seam[i].x) + (y - seam[i].y) * (y - seam[i].y));
            for (size_t i = 0; i < count; ++i) {
                const size_t next = (i + 1) % count;
                const double ax = x - seam[i].x, ay = y - seam[i].y, bx = x - seam[next].x,
                             by = y - seam[next].y, product = away[i] * away[next];
                const double facing = 1 + (ax * bx + ay * by) / product;
                tangents[i] = facing < 1e-8 ? 1e8 : std::abs(ax * by - ay * bx) / product / facing;
            }
            double sums[3] = {}, weights = 0;
            for (size_t i = 0; i < count; ++i) {
                const double weight = (tangents[i] + tangents[(i + count - 1) % count]) / away[i];
                weights += weight;
                for (int c = 0; c < 3; ++c)
                    sums[c] += weight * seam[i].difference[c];
            }
            for (int c = 0; c < 3; ++c)
                target.at(x, y)[c] =
                    uint8_t(std::clamp(std::floor(object.at(x, y)[c] + sums[c] / weights), 0., 255.));
        }
}

TEST(ImageCloning, ShiftsColoursByMeanValueCoordinates)
{
    // The longer the border, the more coarsely it is sampled.
    constexpr struct {
        int width, height;
        uint32_t padding;
    } cases[] = {{100, 60, 20}, {17, 17, 0}, {498, 4, 0}, {1209, 4, 0}, {2248, 4, 0}, {2249, 4, 0}};
    for (const auto& test : cases) {
        const Box box{4, 3, 4 + test.width, 3 + test.height};
        const uint32_t columns = uint32_t(box.right) + 5, rows = uint32_t(box.bottom) + 4;
        const Image<uint8_t> grain = noise<uint8_t>(columns, rows, 60, 180);
        const auto texture = [](int x, int y) { return grey(110 + (x * 7 + y * 5) % 30); };
        const auto rough = [&](int x, int y) { return grain.at(x, y) * 0x010001 + (x % 200 << 8); };
        Picture object(columns, rows, texture, test.padding), target(columns, rows, rough, test.padding);
        for (size_t i = 3; i < target.pixels.size(); i += 4)
            target.pixels[i] ^= 255;
        Picture expected(columns, rows, rough, test.padding);
        expected.pixels.assign(target.pixels.begin(), target.pixels.end());
        cloneByFormula(expected, object, box);

        const Picture mask = filled(columns, rows, box);
        const Cloning cloning = newCloning();
        ASSERT_EQ(cloning->Init(&object, &mask, 1), TARU_SUCCESS);
        ASSERT_EQ(cloning->Run(&target), TARU_SUCCESS);
        const size_t stride = target.dimension.stride;
        for (size_t i = 0; i < target.pixels.size(); ++i)
            ASSERT_NEAR(target.pixels[i], expected.pixels[i], i % 4 < 3 ? 1 : 0)
                << test.width << " x " << test.height << ": " << i % stride / 4 << ", " << i / stride;
    }
}

TEST(ImageCloning, KeepsPlainDifferencesExactAndLimitsColours)
{
    const Picture object(64, 48, [](int x, int y) { return x == 30 && y == 25 ? 0xFF0080 : 0x808080; });
    Picture target(64, 48, [](int, int) { return 0xB35080; });
    const Picture mask = filled(64, 48, {10, 10, 50, 40});
    const Cloning cloning = newCloning();
    ASSERT_EQ(cloning->Init(&object, &mask, 1), TARU_SUCCESS);
    ASSERT_EQ(cloning->Run(&target), TARU_SUCCESS);
    for (uint32_t y = 11; y < 39; ++y)
        for (uint32_t x = 11; x < 49; ++x) {
            const uint8_t* const pixel = target.at(x, y);
            const bool odd = x == 30 && y == 25;
            ASSERT_EQ(pixel[0], odd ? 0xFF : 0xB3);
            ASSERT_EQ(pixel[1], odd ? 0 : 0x50);
            ASSERT_EQ(pixel[2], 0x80);
        }
}

TEST(ImageCloning, FillsAnOutlineWhereverItLies)
{
    const Box outer{5, 20, 70, 90}, hole{30, 40, 50, 60};
    const Picture object(240, 100, [](int x, int y) { return grey(x % 16 + y % 8); });
    const auto target = [] { return Picture(240, 100, [](int x, int) { return grey(100 + x / 4); }); };
    const auto run = [&](auto region, unsigned isFilled) {
        const Picture mask(240, 100, [&](int x, int y) { return region(x, y) ? green : 0; });
        Picture result = target();
        const Cloning cloning = newCloning();
        EXPECT_EQ(cloning->Init(&object, &mask, isFilled), TARU_SUCCESS);
        EXPECT_EQ(cloning->Run(&result), TARU_SUCCESS);
        return result.pixels;
    };
    const auto in = [](Box box) { return [box](int x, int y) { return box.contains(x, y); }; };
    const auto line = [&](Box box) {
        return [=](int x, int y) { return in(box)(x, y) && !in(box.within(1))(x, y); };
    };

    const std::vector<uint8_t> whole = run(in(outer), 1);
    EXPECT_NE(whole, target().pixels);
    EXPECT_EQ(run(line(outer), 0), whole);
    EXPECT_EQ(run(line(outer), 1), target().pixels); // the region consists of border pixels only

    // The picture's edge doesn't close an outline.
    const auto withLines = [](auto region) {
        return [=](int x, int y) { return region(x, y) || (x <= 5 && (y == 20 || y == 70)); };
    };
    EXPECT_EQ(run(withLines(line(outer)), 0), run(withLines(in(outer)), 1));

    const auto both = [&](int x, int y) { return line(outer)(x, y) || line(hole)(x, y); };
    const auto ring = [&](int x, int y) { return in(outer)(x, y) && !in(hole.within(1))(x, y); };
    EXPECT_EQ(run(both, 0), run(ring, 1));
}

TEST(ImageCloning, SaysWhatItRefuses)
{
    CapturedLog log("E TARU: TARU::ImageCloning::");
    EXPECT_EQ(ImageCloning::newInstance(nullptr, nullptr, nullptr), nullptr);
    EXPECT_EQ(log.take(), std::vector<std::string>{"newInstance - Invalid parameter 'pTaruContext'"});
    ImageCloning::deleteInstance(nullptr);

    Picture image = filled(64, 48, {10, 10, 30, 30});
    const auto changed = [&](auto change) {
        _Image other = image;
        change(other);
        return other;
    };
    _Image luma = changed([](_Image& i) { i.format = TARU_COLOR_LUMA; });
    _Image three = changed([](_Image& i) { i.channels = 3; });
    _Image higher = changed([](_Image& i) { ++i.dimension.height; });
    _Image empty = changed([](_Image& i) { i.data = nullptr; });
    _Image narrow = changed([](_Image& i) { i.dimension.stride = 4 * 64 - 1; });

    const Cloning cloning = newCloning(),
                  asynchronous = newCloning([](int, _Image*, void*, void*) { return 0; });
    const auto init = [&](const _Image* object, const _Image* mask) {
        return [=, &cloning] { return cloning->Init(object, mask, 1); };
    };
    const auto run = [&](_Image* target) { return [=, &cloning] { return cloning->Run(target); }; };
    const struct {
        std::function<Status()> call;
        Status status;
        const char* text;
    } cases[] = {
        {[&] { return cloning->Run_Async(nullptr, nullptr); }, TARU_ERROR_NO_CALLBACK,
         "Run_Async - Async function cannot be called without 'cbFunc' being registered"},
        {[&] { return asynchronous->Run_Async(&image, nullptr); }, TARU_ERROR_ICC_NOT_INIT,
         "Run - Session not initialized. Call 'Init' function first"},
        {[&] { return asynchronous->Run_Async(&three, nullptr); }, TARU_ERROR_UNSUPPORTED,
         "Run - Unsupported 'Num-Channels' on 'pTarget'. Supports only 4-channel"},
        {run(&image), TARU_ERROR_ICC_NOT_INIT, "Run - Session not initialized. Call 'Init' function first"},
        {run(nullptr), TARU_ERROR_INVALID_PARAM, "Run - Invalid parameter 'pTarget'"},
        {run(&empty), TARU_ERROR_INVALID_PARAM, "Run - Invalid parameter 'pTarget'"},
        {run(&luma), TARU_ERROR_UNSUPPORTED, "Run - Unsupported Color Format"},
        {run(&three), TARU_ERROR_UNSUPPORTED,
         "Run - Unsupported 'Num-Channels' on 'pTarget'. Supports only 4-channel"},
        {init(nullptr, &image), TARU_ERROR_INVALID_PARAM, "Init - Invalid parameter 'pObject'"},
        {init(&narrow, &image), TARU_ERROR_INVALID_PARAM, "Init - Invalid parameter 'pObject'"},
        {init(&image, nullptr), TARU_ERROR_INVALID_PARAM, "Init - Invalid parameter 'pMask'"},
        {init(&image, &luma), TARU_ERROR_UNSUPPORTED, "Init - Unsupported Color Format on 'pMask'"},
        {init(&image, &three), TARU_ERROR_UNSUPPORTED,
         "Init - Unsupported 'Num-Channels' on 'pMask'. Supports only 4-channel"},
        {init(&image, &higher), TARU_ERROR_ICC_SIZE, "Init - Dimensions of pObject and pMask should match"},
    };
    for (const auto& [call, status, text] : cases) {
        EXPECT_EQ(call(), status) << text;
        EXPECT_EQ(log.take(), std::vector<std::string>{text});
    }
}

TEST(ImageCloning, LeavesAloneWhatItCannotPaint)
{
    const Picture object(64, 48, [](int x, int) { return grey(x); });
    const Picture mask = filled(64, 48, {10, 10, 30, 30});
    const Picture speck(64, 48, [](int x, int y) {
        return Box{10, 10, 30, 30}.contains(x, y) || Box{40, 2, 42, 3}.contains(x, y) ? green : 0;
    });
    const Cloning cloning = newCloning([](int, _Image*, void*, void*) { return 0; });
    CapturedLog log("E TARU: ");
    // The first target has another stride. The second mask has two regions, of which the first one counts: it
    // consists of two border pixels, so nothing is pasted.
    for (const auto& [region, padding] : {std::pair(&mask, 16u), {&speck, 0u}}) {
        Picture target(
            64, 48, [](int, int) { return grey(90); }, padding);
        const std::vector<uint8_t> before = target.pixels;
        EXPECT_EQ(cloning->Init(&object, region, 1), TARU_SUCCESS);
        EXPECT_EQ(cloning->Run(&target), TARU_SUCCESS);
        EXPECT_EQ(target.pixels, before);
    }
    EXPECT_EQ(log.take(), std::vector<std::string>{"image doesn't have the same size"});
}

TEST(ImageCloning, ReportsASetUpThatFailedAndPastesNothingThen)
{
    const Picture object(64, 48, [](int, int) { return grey(50); });
    const Picture mask = filled(64, 48, {10, 10, 30, 30});
    const Picture nearlyGreen(64, 48, [](int x, int) { return x % 2 ? 0x00FE00 : 0x00FFFF; });
    _Image huge = object;
    huge.dimension = {.width = 1 << 16, .height = 1 << 16, .stride = 1 << 18};
    Picture target(64, 48, [](int, int) { return grey(90); });
    Picture other(64, 50, [](int, int) { return grey(90); });
    const std::vector<uint8_t> before = target.pixels, otherBefore = other.pixels;

    const Cloning cloning = newCloning();
    CapturedLog log("E TARU: ");
    EXPECT_EQ(cloning->Init(&object, &nearlyGreen, 1), TARU_ERROR_INVALID_PARAM);
    EXPECT_EQ(cloning->Init(&huge, &huge, 1), TARU_ERROR_MALLOC);
    EXPECT_EQ(cloning->Run(&target), TARU_ERROR_ICC_NOT_INIT);
    log.take();

    EXPECT_EQ(cloning->Init(&object, &mask, 1), TARU_SUCCESS);
    EXPECT_EQ(cloning->Init(&object, &nearlyGreen, 1), TARU_ERROR_INVALID_PARAM);
    EXPECT_EQ(log.take(), std::vector<std::string>{"Failed to find contour."});
    EXPECT_EQ(cloning->Run(&target), TARU_ERROR_ICC_NOT_INIT);
    EXPECT_EQ(target.pixels, before);
    log.take();

    // Refused arguments leave the previous object.
    EXPECT_EQ(cloning->Init(&object, &mask, 1), TARU_SUCCESS);
    EXPECT_EQ(cloning->Init(&object, nullptr, 1), TARU_ERROR_INVALID_PARAM);
    log.take();
    EXPECT_EQ(cloning->Run(&other), TARU_SUCCESS);
    EXPECT_EQ(log.take(), std::vector<std::string>{"image doesn't have the same size"});
    EXPECT_EQ(other.pixels, otherBefore);
    object.data[4 * (20 * 64 + 20)] = 60;
    EXPECT_EQ(cloning->Run(&target), TARU_SUCCESS);
    EXPECT_EQ(target.at(20, 20)[0], 100);
}

// The run that is being reported doesn't count: a callback can always start the next one.
TEST(ImageCloning, QueuesFiveRunsAndFinishesThemBeforeItEnds)
{
    struct Order {
        std::promise<void> gate;
        std::promise<void> started;
        std::vector<std::pair<_Image*, void*>> reported;
    } order;
    const Picture object(64, 48, [](int, int) { return grey(50); });
    const Picture mask = filled(64, 48, {10, 10, 30, 30});
    std::vector<Picture> targets;
    for (int i = 0; i < 7; ++i)
        targets.emplace_back(64, 48, [](int, int) { return grey(90); });

    Cloning cloning = newCloning(
        [](int status, _Image* target, void* creationUserData, void* callUserData) {
            Order& order = *static_cast<Order*>(creationUserData);
            EXPECT_EQ(status, 0);
            EXPECT_EQ(target->data[4 * (20 * 64 + 20)], 90);
            if (order.reported.empty()) {
                order.started.set_value();
                order.gate.get_future().wait();
            }
            order.reported.emplace_back(target, callUserData);
            return 0;
        },
        &order);
    ASSERT_EQ(cloning->Init(&object, &mask, 1), TARU_SUCCESS);
    for (int i = 0; i < 6; ++i) {
        EXPECT_EQ(cloning->Run_Async(&targets[i], &targets[i].pixels), TARU_SUCCESS);
        if (i == 0)
            order.started.get_future().wait();
    }
    {
        CapturedLog log("E TARU: TARU::ImageCloning::Run - ");
        EXPECT_EQ(cloning->Run(&targets[6]), TARU_ERROR_ICC_QUEUE_FULL);
        EXPECT_EQ(cloning->Run_Async(&targets[6], nullptr), TARU_ERROR_ICC_QUEUE_FULL);
        EXPECT_EQ(log.take(),
                  std::vector<std::string>(2, "Too many concurrent requests. Cloning queue is full."));
    }
    order.gate.set_value();
    cloning.reset();
    ASSERT_EQ(order.reported.size(), 6u);
    for (int i = 0; i < 6; ++i)
        EXPECT_EQ(order.reported[i],
                  std::pair(static_cast<_Image*>(&targets[i]), static_cast<void*>(&targets[i].pixels)));
}

TEST(ImageCloning, ServesSeveralThreadsEachWithItsOwnTarget)
{
    const Picture object(64, 48, [](int, int) { return grey(50); });
    const Picture mask = filled(64, 48, {10, 10, 30, 30});
    const Cloning instances[] = {newCloning(), newCloning()};
    for (const Cloning& cloning : instances)
        ASSERT_EQ(cloning->Init(&object, &mask, 1), TARU_SUCCESS);
    std::vector<std::thread> threads;
    for (int t = 0; t < 8; ++t)
        threads.emplace_back([&, t] {
            for (int i = 0; i < 50; ++i) {
                const int value = 60 + 10 * t + i % 7;
                Picture target(64, 48, [=](int, int) { return grey(value); });
                target.at(20, 20)[0] = 0;
                ASSERT_EQ(instances[t % 2]->Run(&target), TARU_SUCCESS);
                ASSERT_EQ(target.at(20, 20)[0], value);
            }
        });
    for (std::thread& thread : threads)
        thread.join();
}
