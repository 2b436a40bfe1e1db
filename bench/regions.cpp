// Times the detector of stable regions on an image of 1280 x 720 pixels, beside OpenCV's where that is
// installed.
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
// There is room for about 21 points per pixel of the picture (20000000 / 921600). The largest
// region allowed, 14400 pixels, is a 64th of the picture.
constexpr uint32_t maxContours = 20000, maxPoints = 20000000, delta = 5, minSize = 60, maxSize = 14400;
constexpr float maxVariation = 0.25f, minDiversity = 0.2f;

// Returns an image of slanted blocks with smooth shading and a little noise.
std::vector<uint8_t> picture()
{
    std::vector<uint8_t> image(width * height);
    uint32_t noise = 1;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            // Integer divisions number the blocks, and y / 3 and x / 5 slant their edges. At x =
            // 40, y = 30 both quotients are 1, so block is 7919 + 104729 = 112648, and block % 150
            // adds 148 to the base of 50.
            const uint32_t block = uint32_t((x + y / 3) / 37 * 7919 + (y + x / 5) / 29 * 104729);
            const double shade = 20 * std::sin(x * 0.1) + 15 * std::cos(y * 0.13);
            // The unsigned product wraps, and the fixed start gives the same noise in every run.
            // The top byte is used because the low bits of such a generator repeat soon.
            noise = noise * 1664525 + 1013904223;
            // The sum stays between 50 - 35 = 15 and 50 + 149 + 35 + 4 = 238, so the cast to a
            // byte can't wrap.
            image[y * width + x] = uint8_t(50 + block % 150 + shade + (noise >> 24) % 5);
        }
    return image;
}

struct Candidate {
    const char* name;
    std::function<void()> run;
    double milliseconds = 1e9;
};

// Prints each candidate's shortest time of several rounds. All candidates run in each round, so that changes
// of the machine's speed affect all of them.
void measure(std::vector<Candidate>& candidates)
{
    using Clock = std::chrono::steady_clock;
    for (int round = 0; round < 15; ++round)
        for (Candidate& candidate : candidates) {
            const auto start = Clock::now();
            candidate.run();
            const std::chrono::duration<double, std::milli> time = Clock::now() - start;
            candidate.milliseconds = std::min(candidate.milliseconds, time.count());
        }
    for (const Candidate& candidate : candidates)
        printf("%-16s %8.2f ms\n", candidate.name, candidate.milliseconds);
}

} // namespace

int main()
{
    const std::vector<uint8_t> image = picture();
    nmbMserHandle* handle;
    if (!nmbMserInit(width, height, delta, minSize, maxSize, maxVariation, minDiversity, &handle))
        return 1;
    // A rectangle takes four numbers and a point two. All runs write to these same buffers, so
    // allocating them isn't timed.
    std::vector<uint16_t> rectangles(4 * maxContours), points(2 * maxPoints);
    std::vector<uint32_t> sizes(maxContours);
    uint32_t count = 0;
    const auto find = [&](nmbOperationMode mode) {
        // The mode is set in every run, since the candidates take turns and each would otherwise
        // inherit the mode of the one before.
        nmbSetOperationMode(mode);
        nmbMseru8_v2(handle, image.data(), width, height, 0, maxContours, &count, rectangles.data(),
                     sizes.data(), maxPoints, points.data());
    };
    std::vector<Candidate> candidates = {{"one thread", [&] { find(nmbModePortable); }},
                                         {"several threads", [&] { find(nmbModeVector); }}};
#ifdef HAS_OPENCV
    cv::setNumThreads(1);
    // Wraps the picture without a copy. The constructor wants a pointer to mutable data, hence the
    // cast.
    const cv::Mat from(height, width, CV_8U, const_cast<uint8_t*>(image.data()));
    const auto peer = cv::MSER::create(delta, minSize, maxSize, maxVariation, minDiversity);
    std::vector<std::vector<cv::Point>> regions;
    std::vector<cv::Rect> peerRectangles;
    candidates.push_back({"OpenCV", [&] { peer->detectRegions(from, regions, peerRectangles); }});
#endif
    measure(candidates);
    nmbMserRelease(handle);
}
