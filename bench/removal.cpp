// Times ImageRemoval on a picture of 1280 x 720 pixels, and OpenCV's inpaint where OpenCV is installed.
#include "taru.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <functional>
#include <vector>
#ifdef HAS_OPENCV
#    include <opencv2/photo.hpp>
#endif

namespace {

constexpr int width = 1280, height = 720;

// An image that owns its pixels. The base is initialized before the vector exists, so data starts
// as null and is set in the body. A copy of the whole struct would still point to the pixels of
// its source; copy only the vector, as main() does.
struct Picture : TARU::_Image {
    std::vector<uint8_t> pixels = std::vector<uint8_t>(4 * width * height);

    Picture() : TARU::_Image{nullptr, {width, height, 0, {}, {}}, TARU::TARU_COLOR_FOUR_CHANNELS, 4}
    {
        data = pixels.data();
    }
};

// The least time of ten runs of work(), in milliseconds. prepare() runs before each, and isn't timed.
double best(const std::function<void()>& prepare, const std::function<void()>& work)
{
    using Clock = std::chrono::steady_clock;
    double least = 1e9;
    for (int i = 0; i < 10; ++i) {
        prepare();
        const auto start = Clock::now();
        work();
        least = std::min(least, std::chrono::duration<double, std::milli>(Clock::now() - start).count());
    }
    return least;
}

} // namespace

int main()
{
    TARU::Context* const context = TARU::Context::newInstance(TARU::TARU_MODE_DEFAULT);
    TARU::ImageRemoval* const removal = TARU::ImageRemoval::newInstance(context, nullptr, nullptr);
    Picture original;
    // Waves and a short pattern give values from 120 - 90 = 30 to 120 + 90 + 16 = 226, which fit a
    // byte. The fourth channel stays 0.
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            for (int c = 0; c < 3; ++c)
                original.pixels[4 * (y * width + x) + c] = uint8_t(
                    120 + 50 * std::sin(0.3 * x + 0.02 * c * y) + 40 * std::cos(0.23 * y) + x * 31 % 17);

    printf("%12s %12s %12s\n", "radius", "removed", "OpenCV");
    for (const int radius : {10, 30, 60, 120}) {
        Picture mask, picture;
        const auto isInside = [=](int x, int y) {
            return std::hypot(x - width / 2, y - height / 2) < radius;
        };
        // Marks a disc in the middle by the second channel alone. The test is strict: radius 10
        // marks 305 pixels, without the 12 at a distance of exactly 10.
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                if (isInside(x, y))
                    mask.pixels[4 * (y * width + x) + 1] = 255;
        // Run() gets no separate image for its result, so the picture is restored before each run.
        // The vectors have equal sizes, so the pixels are copied into the storage that data points
        // to.
        const double own = best([&] { picture.pixels = original.pixels; },
                                [&] { removal->Run(&picture, &mask, nullptr, 0); });
        printf("%12d %9.2f ms", radius, own);
#ifdef HAS_OPENCV
        cv::Mat all(height, width, CV_8UC4, original.pixels.data()), colours, marks, result;
        cv::cvtColor(all, colours, cv::COLOR_RGBA2RGB);
        // OpenCV takes the mask as an image of one channel, here the one that was marked above.
        // Its result goes to a separate matrix, so nothing has to be restored between runs.
        cv::extractChannel(cv::Mat(height, width, CV_8UC4, mask.pixels.data()), marks, 1);
        const double peer = best([] {}, [&] { cv::inpaint(colours, marks, result, 5, cv::INPAINT_TELEA); });
        printf(" %9.2f ms", peer);
#endif
        printf("\n");
    }
    TARU::ImageRemoval::deleteInstance(removal);
    TARU::Context::deleteInstance(context);
}
