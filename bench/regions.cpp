// Times the stable regions of a picture of 1280 x 720 pixels, beside their peer where there is one.
#include "nimbro.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <functional>
#include <vector>
#ifdef HAS_OPENCV
#    include <opencv2/features2d.hpp>
#endif

namespace {

constexpr int width = 1280, height = 720;
constexpr uint32_t most = 20000, room = 20000000, delta = 5, minSize = 60, maxSize = 14400;
constexpr float maxVariation = 0.25f, minDiversity = 0.2f;

// Slanted blocks with soft shading and a little noise.
std::vector<uint8_t> picture()
{
    std::vector<uint8_t> image(width * height);
    uint32_t noise = 1;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const uint32_t block = uint32_t((x + y / 3) / 37 * 7919 + (y + x / 5) / 29 * 104729);
            const double shade = 20 * std::sin(x * 0.1) + 15 * std::cos(y * 0.13);
            noise = noise * 1664525 + 1013904223;
            image[y * width + x] = uint8_t(50 + block % 150 + shade + (noise >> 24) % 5);
        }
    return image;
}

struct Work {
    const char* name;
    std::function<void()> run;
    double best = 1e9;
};

// The best of several rounds, taken in turns so that all see the same machine.
void measure(std::vector<Work>& works)
{
    using Clock = std::chrono::steady_clock;
    for (int round = 0; round < 15; ++round)
        for (Work& work : works) {
            const auto start = Clock::now();
            work.run();
            work.best =
                std::min(work.best, std::chrono::duration<double, std::milli>(Clock::now() - start).count());
        }
    for (const Work& work : works)
        printf("%-16s %8.2f ms\n", work.name, work.best);
}

} // namespace

int main()
{
    const std::vector<uint8_t> image = picture();
    nmbMserHandle* handle;
    if (!nmbMserInit(width, height, delta, minSize, maxSize, maxVariation, minDiversity, &handle))
        return 1;
    std::vector<uint16_t> boxes(4 * most), points(2 * room);
    std::vector<uint32_t> sizes(most);
    uint32_t count = 0;
    const auto find = [&](int variant) {
        nmbSetOperationMode(INT32_MIN | variant);
        nmbMseru8_v2(handle, image.data(), width, height, 0, most, &count, boxes.data(), sizes.data(), room,
                     points.data());
    };
    std::vector<Work> works = {{"one thread", [&] { find(2); }}, {"several threads", [&] { find(1); }}};
#ifdef HAS_OPENCV
    cv::setNumThreads(1);
    const cv::Mat from(height, width, CV_8U, const_cast<uint8_t*>(image.data()));
    const auto peer = cv::MSER::create(delta, minSize, maxSize, maxVariation, minDiversity);
    std::vector<std::vector<cv::Point>> regions;
    std::vector<cv::Rect> rectangles;
    works.push_back({"peer", [&] { peer->detectRegions(from, regions, rectangles); }});
#endif
    measure(works);
    nmbMserRelease(handle);
}
