// Cutting an object out of a picture, beside OpenCV's grabCut from the same strokes, and finding the
// superpixels for it, beside OpenCV's SLIC, where these are installed.
#include "engine/segmentation/segContext.h"
#include "taru.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <random>

#ifdef HAS_OPENCV
#    include <opencv2/imgproc.hpp>
#    include <opencv2/ximgproc/slic.hpp>
#endif

namespace {

using Bytes = std::vector<uint8_t>;

// A blotched object with a waved outline on a textured ground that has some of its colours, under noise.
struct Scene {
    int width, height;
    Bytes picture = Bytes(size_t(4) * width * height), object = Bytes(size_t(width) * height),
          strokes = object;

    Scene(int width, int height) : width(width), height(height)
    {
        std::mt19937 random(1);
        std::normal_distribution<double> noise(0, 8);
        const double size = height / 720.;
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                const double dx = (x - width / 2) / size, dy = (y - height / 2) / size;
                const double angle = std::atan2(dy, dx), radius = std::hypot(dx, dy);
                const double outline = 220 + 40 * std::sin(5 * angle) + 12 * std::cos(13 * angle);
                const double wave = std::sin(dx / 17) * std::cos(dy / 23), light = 25 * std::sin(dx / 200);
                const bool isObject = radius < outline;
                const size_t at = size_t(y) * width + x;
                const double colour[3] = {isObject ? 60 + 30 * wave : 90 + 50 * wave,
                                          isObject ? 110 + 50 * wave : 120 + 30 * wave,
                                          isObject ? 170 - 40 * wave : 110 - 40 * wave};
                for (size_t c = 0; c < 3; ++c)
                    picture[4 * at + c] = uint8_t(std::clamp(colour[c] + light + noise(random), 0., 255.));
                object[at] = isObject ? 2 : 1;
                strokes[at] = std::abs(dy) < 4 && std::abs(dx) < 120 ? 2 : std::abs(dy + 320) < 4 ? 1 : 0;
            }
    }

    // Of the object and what was found of it.
    template <class IsFound>
    double overlap(IsFound isFound) const
    {
        size_t both = 0, any = 0;
        for (size_t i = 0; i < object.size(); ++i) {
            both += object[i] == 2 && isFound(i);
            any += object[i] == 2 || isFound(i);
        }
        return double(both) / double(any);
    }

    TARU::_Image image(const Bytes& pixels) const
    {
        TARU::_Image image{};
        image.data = const_cast<uint8_t*>(pixels.data());
        image.dimension.width = uint32_t(width);
        image.dimension.height = uint32_t(height);
        image.channels = uint32_t(pixels.size() / object.size());
        return image;
    }
};

// Milliseconds: the least of some runs.
template <class Run>
double measure(int runs, Run run)
{
    using Clock = std::chrono::steady_clock;
    double least = 1e9;
    for (int i = 0; i < runs; ++i) {
        const auto start = Clock::now();
        run();
        least = std::min(least, std::chrono::duration<double, std::milli>(Clock::now() - start).count());
    }
    return least;
}

void compare(int width, int height)
{
    const Scene scene(width, height);
    Bytes result(scene.object.size());
    const TARU::_Image picture = scene.image(scene.picture), strokes = scene.image(scene.strokes);
    TARU::_Image mask = scene.image(result);

    constexpr int step = 10;
    const double superpixels = measure(5, [&] {
        TARU::SlicState state;
        std::unique_ptr<int32_t[]> labels;
        TARU::slicSetGrid(width, height, uint32_t(4 * width), step * step, state);
        TARU::slicConvertToLab(scene.picture.data(), state.l.get(), state.a.get(), state.b.get(), state);
        TARU::slicRun(state, 16, labels);
    });
    TARU::Context* const context = TARU::Context::newInstance(TARU::TARU_MODE_DEFAULT);
    TARU::ObjectSegmentation* const segmentation =
        TARU::ObjectSegmentation::newInstance(context, nullptr, nullptr);
    const double whole = measure(5, [&] {
        segmentation->init(&picture);
        segmentation->Run_Sync(&strokes, &mask);
    });
    const double again = measure(5, [&] { segmentation->Run_Sync(&strokes, &mask); });
    TARU::ObjectSegmentation::deleteInstance(segmentation);
    TARU::Context::deleteInstance(context);
    std::printf("%d x %d: superpixels %.1f ms; cut-out %.1f ms, with other strokes %.1f ms, overlap %.3f\n",
                width, height, superpixels, whole, again,
                scene.overlap([&](size_t i) { return result[i] == 2; }));

#ifdef HAS_OPENCV
    if (width > 2000) // it takes minutes
        return;
    cv::Mat bgra(height, width, CV_8UC4, const_cast<uint8_t*>(scene.picture.data())), bgr, found;
    const double slic = measure(2, [&] {
        cv::Mat lab;
        cv::cvtColor(bgra, bgr, cv::COLOR_BGRA2BGR);
        cv::cvtColor(bgr, lab, cv::COLOR_BGR2Lab);
        const auto superpixels = cv::ximgproc::createSuperpixelSLIC(lab, cv::ximgproc::SLIC, step, 16);
        superpixels->iterate(10);
        superpixels->enforceLabelConnectivity(25);
    });
    const double grabCut = measure(1, [&] {
        found.create(height, width, CV_8UC1);
        for (size_t i = 0; i < scene.strokes.size(); ++i)
            found.data[i] = scene.strokes[i] == 2   ? cv::GC_FGD
                            : scene.strokes[i] == 1 ? cv::GC_BGD
                                                    : cv::GC_PR_BGD;
        cv::Mat models[2];
        cv::grabCut(bgr, found, {}, models[0], models[1], 5, cv::GC_INIT_WITH_MASK);
    });
    std::printf("    OpenCV: superpixels %.1f ms; cut-out %.1f ms, overlap %.3f\n", slic, grabCut,
                scene.overlap([&](size_t i) { return found.data[i] % 2 == 1; }));
#endif
}

} // namespace

int main()
{
    compare(640, 480);
    compare(1280, 720);
    compare(4000, 3000);
}
