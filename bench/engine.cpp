// Times what the engine does with an object in pictures of 640 x 480 pixels: it tracks, cuts out, removes and
// clones it. The number beside each time is a hash of the result, which shows whether a change of the code
// has changed the pixels, too.
#include "emulatedProcessor.h"
#include "tests/engine/movingObject.h"

#include <chrono>
#include <cstdio>

namespace {

constexpr int width = 640, height = 480;

// Calls work(), which returns its result, and prints the time. Under the processor of emulatedProcessor.cpp
// these are the cycles of all threads at 1 GHz.
template <class Work>
void time(const char* name, Work&& work)
{
    using Clock = std::chrono::steady_clock;
    std::vector<uint8_t> result;
    const auto run = [&] { result = work(); };
    const auto start = Clock::now();
    double seconds;
    if (emulated) {
        seconds = emulated->secondsOf(run);
    } else {
        run();
        seconds = std::chrono::duration<double>(Clock::now() - start).count();
    }
    // Each byte is mixed in by xor and a multiplication modulo 2^32, so the order of the bytes
    // counts as well as their values. An empty result prints the start value, 811c9dc5.
    uint32_t hash = 2166136261;
    for (const uint8_t byte : result)
        hash = (hash ^ byte) * 16777619;
    std::printf("%-24s %9.3f ms   %08x\n", name, seconds * 1e3, hash);
    std::fflush(stdout);
}

// The base gets a null pointer first because pixels is constructed after it; the body then sets
// data. The implicit copy takes data over unchanged, so a copy points into the pixels of its
// source until data is set again.
struct Picture : TARU::_Image {
    // valueAt(x, y, channel) returns the pixels' values.
    template <class Value>
    Picture(uint32_t channels, Value valueAt)
        : TARU::_Image{nullptr, {width, height, 0, {}, {}}, TARU::TARU_COLOR_FOUR_CHANNELS, channels},
          pixels(channels * width * height)
    {
        data = pixels.data();
        // Channels run fastest, then x, then y. With 4 channels, i = 2565 is channel 1 of pixel
        // 641, thus x = 1 and y = 1.
        for (size_t i = 0; i < pixels.size(); ++i)
            pixels[i] =
                uint8_t(valueAt(int(i / channels % width), int(i / channels / width), int(i % channels)));
    }

    std::vector<uint8_t> pixels;
};

// A disc of radius 50 around (320, 240). The photograph and the object's mask both ask here, so
// they agree to the pixel.
bool isObject(int x, int y)
{
    return std::hypot(x - width / 2, y - height / 2) < 50;
}

void track(TARU::Context* context)
{
    MovingObject scene(width, height);
    scene.draw(250, 200);
    auto* const tracker =
        TARU::ObjectTracker::newInstance(context, scene.image.dimension, scene.image.format, nullptr, nullptr,
                                         TARU::TARU_OT_PRECISION_NORMAL, nullptr);
    unsigned handle = 0;
    tracker->RegisterObject(&scene.image, scene.truth, &handle, 0);
    // The frames are drawn ahead to keep the drawing out of the time. Frame 0 lies where the
    // object was registered, and each later one 3 pixels further right and 1 further down: frame
    // 19 is drawn at (307, 219) with a last argument of 1.19.
    std::vector<std::vector<uint8_t>> frames(20);
    for (size_t i = 0; i < frames.size(); ++i) {
        scene.draw(250 + 3 * float(i), 200 + float(i), 1 + 0.01f * float(i));
        frames[i] = scene.pixels;
    }
    time("track, 20 frames", [&] {
        std::vector<uint8_t> boxes;
        for (std::vector<uint8_t>& frame : frames) {
            TARU::ObjectTrackerResult found;
            scene.image.data = frame.data();
            tracker->TrackObjects(&scene.image, &found, 1);
            boxes.insert(boxes.end(), {uint8_t(found.x), uint8_t(found.y), uint8_t(found.width)});
        }
        return boxes;
    });
    TARU::ObjectTracker::deleteInstance(tracker);
}

void edit(TARU::Context* context)
{
    Picture photograph(4, [](int x, int y, int c) {
        const double waves = 50 * std::sin(0.3 * x + 0.02 * c * y) + 40 * std::cos(0.23 * y);
        return (isObject(x, y) ? 60 + 40 * c : 120) + waves + x * 31 % 17;
    });
    Picture object(4, [](int x, int y, int c) { return c == 1 && isObject(x, y) ? 255 : 0; });
    // A bar of 39 x 7 pixels with value 2 lies inside the disc, a band of value 1 covers the top 8
    // rows, which are outside it, and the rest is 0.
    Picture strokes(1, [](int x, int y, int) {
        return std::abs(x - width / 2) < 20 && std::abs(y - height / 2) < 4 ? 2 : y < 8 ? 1 : 0;
    });

    auto* const segmentation = TARU::ObjectSegmentation::newInstance(context, nullptr, nullptr);
    time("cut out, first strokes", [&] {
        Picture mask(1, [](int, int, int) { return 0; });
        segmentation->init(&photograph);
        segmentation->Run_Sync(&strokes, &mask);
        return mask.pixels;
    });
    time("cut out, other strokes", [&] {
        Picture mask(1, [](int, int, int) { return 0; });
        // There is no init here, so this time leaves that step out and relies on the one made in
        // the measurement above.
        segmentation->Run_Sync(&strokes, &mask);
        return mask.pixels;
    });
    TARU::ObjectSegmentation::deleteInstance(segmentation);

    auto* const removal = TARU::ImageRemoval::newInstance(context, nullptr, nullptr);
    Picture removed = photograph;
    // Without this line the removal would write into photograph, which the cloning still needs as
    // it was.
    removed.data = removed.pixels.data();
    time("remove", [&] {
        removal->Run(&removed, &object, nullptr, 0);
        return removed.pixels;
    });
    TARU::ImageRemoval::deleteInstance(removal);

    auto* const cloning = TARU::ImageCloning::newInstance(context, nullptr, nullptr);
    time("clone", [&] {
        // Run starts from the picture that the removal has changed, so this hash depends on that
        // step, too.
        cloning->Init(&photograph, &object, 1);
        cloning->Run(&removed);
        return removed.pixels;
    });
    TARU::ImageCloning::deleteInstance(cloning);
}

} // namespace

int main()
{
    TARU::Context* const context = TARU::Context::newInstance(TARU::TARU_MODE_CPU);
    track(context);
    edit(context);
    TARU::Context::deleteInstance(context);
}
