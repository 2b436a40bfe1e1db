// Times ImageCloning, and OpenCV's seamlessClone where OpenCV is installed.
#include "taru.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <vector>

#ifdef HAS_OPENCV
#    include <opencv2/photo.hpp>
#endif

namespace {

struct Picture : TARU::_Image {
    std::vector<uint8_t> pixels;

    template <class Rule>
    Picture(uint32_t width, uint32_t height, Rule rule)
        : TARU::_Image{.dimension = {.width = width, .height = height},
                       .format = TARU::TARU_COLOR_FOUR_CHANNELS,
                       .channels = 4},
          pixels(4 * size_t(width) * height)
    {
        data = pixels.data();
        for (size_t i = 0; i < pixels.size(); ++i)
            pixels[i] = uint8_t(rule(int(i / 4 % width), int(i / 4 / width), int(i % 4)));
    }
};

// Calls run() for half a second, at least three times, and returns the median time in milliseconds.
template <class Run>
double measure(Run run)
{
    using Clock = std::chrono::steady_clock;
    std::vector<double> times;
    const auto end = Clock::now() + std::chrono::milliseconds(500);
    while (times.size() < 3 || Clock::now() < end) {
        const auto start = Clock::now();
        run();
        times.push_back(std::chrono::duration<double, std::milli>(Clock::now() - start).count());
    }
    std::nth_element(times.begin(), times.begin() + times.size() / 2, times.end());
    return times[times.size() / 2];
}

void compare(uint32_t width, uint32_t height, double share)
{
    const auto texture = [](int x, int y, int c) {
        return 90 + 40 * std::sin(0.05 * x + c) + 30 * std::cos(0.07 * y) + (x * 7 + y * 13) % 16;
    };
    const auto mask = [=](int x, int y, int c) {
        return c == 1 && std::hypot((x - width / 2.) / width, (y - height / 2.) / height) < share / 2 ? 255
                                                                                                      : 0;
    };
    const Picture object(width, height, texture), region(width, height, mask);
    Picture target(width, height, [&](int x, int y, int c) { return 40 + texture(y, x, c); });

    TARU::Context* const context = TARU::Context::newInstance(TARU::TARU_MODE_DEFAULT);
    TARU::ImageCloning* const cloning = TARU::ImageCloning::newInstance(context, nullptr, nullptr);
    const double init = measure([&] { cloning->Init(&object, &region, 1); });
    const double run = measure([&] { cloning->Run(&target); });
    std::printf("%u x %u, object over %2.0f %% of each side: set up %6.1f ms, run %6.1f ms", width, height,
                100 * share, init, run);
    std::fflush(stdout);
    TARU::ImageCloning::deleteInstance(cloning);
    TARU::Context::deleteInstance(context);

#ifdef HAS_OPENCV
    if (width > 2000) // OpenCV takes minutes
        return void(std::printf("\n"));
    const auto threeChannels = [&](const Picture& picture) {
        cv::Mat result(int(height), int(width), CV_8UC3);
        for (size_t i = 0; i < size_t(width) * height * 3; ++i)
            result.data[i] = picture.pixels[i / 3 * 4 + i % 3];
        return result;
    };
    const cv::Mat from = threeChannels(object), to = threeChannels(target);
    cv::Mat where(int(height), int(width), CV_8UC1), result;
    for (size_t i = 0; i < size_t(width) * height; ++i)
        where.data[i] = region.pixels[4 * i + 1];
    std::printf(
        " (OpenCV: %6.1f ms)", measure([&] {
            cv::seamlessClone(from, to, where, {int(width / 2), int(height / 2)}, result, cv::NORMAL_CLONE);
        }));
#endif
    std::printf("\n");
}

} // namespace

int main()
{
    for (const double share : {0.2, 0.5, 0.9})
        compare(1280, 720, share);
    compare(4000, 3000, 0.5);
}
