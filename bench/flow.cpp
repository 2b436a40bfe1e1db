// Times how long it takes to follow 500 points between two frames of 1280 x 720 pixels, beside OpenCV where
// it is installed.
#include "nimbro.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <functional>
#include <vector>
#ifdef HAS_OPENCV
#    include <opencv2/video.hpp>
#endif

namespace {

constexpr int width = 1280, height = 720, levels = 4, window = 9, iterations = 20;

// A pattern of waves, moved by (dx, dy)
std::vector<uint8_t> frame(float dx, float dy)
{
    std::vector<uint8_t> image(width * height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            // The pixel at (x, y) shows the pattern at (x - dx, y - dy), so with (5.3, -3.6) what
            // was at (100, 100) moves to (105.3, 96.4). The waves add up to at most 110 around
            // 128, which stays within a byte.
            const float u = x - dx, v = y - dy;
            image[y * width + x] =
                uint8_t(128 + 40 * std::sin(0.21f * u + 0.05f * v) + 40 * std::cos(0.17f * v - 0.03f * u) +
                        30 * std::sin(0.011f * u * v / 30));
        }
    return image;
}

// The shortest of many runs, in milliseconds
double best(const std::function<void()>& work)
{
    using Clock = std::chrono::steady_clock;
    double least = 1e9;
    for (int i = 0; i < 30; ++i) {
        const auto start = Clock::now();
        work();
        least = std::min(least, std::chrono::duration<double, std::milli>(Clock::now() - start).count());
    }
    return least;
}

} // namespace

int main()
{
    const std::vector<uint8_t> from = frame(0, 0), to = frame(5.3f, -3.6f);
    std::vector<float> points, found(1000);
    // A grid of 25 columns and 20 rows, as x, y pairs: point 26 is (88, 72). The last point is
    // (1192, 648), so the points keep at least 40 pixels from the borders.
    for (int i = 0; i < 500; ++i)
        points.insert(points.end(), {float(40 + i % 25 * 48), float(40 + i / 25 * 32)});
    std::vector<int32_t> status(500);
    nmbPyramidLevel_v2 first[levels] = {}, second[levels] = {};
    nmbPyramidAllocate_v2(first, width, height, width, 1, levels, 0);
    nmbPyramidAllocate_v2(second, width, height, width, 1, levels, 0);
    // Fills both pyramids, which follow() reads, so it has to run once before follow() is timed
    // alone.
    const auto build = [&] {
        nmbPyramidCreateu8_v2(from.data(), width, height, width, levels, first);
        nmbPyramidCreateu8_v2(to.data(), width, height, width, levels, second);
    };
    const auto follow = [&] {
        nmbTrackLKOpticalFlowu8_v2(from.data(), to.data(), width, height, width, first, second, points.data(),
                                   found.data(), status.data(), 500, window, window, iterations, levels);
    };
    nmbSetOperationMode(nmbModeCpuOnly);
    build();
    // The comma sets the mode before best() starts. The mode stays set afterwards, so the line
    // with pyramids below also measures the vector kernels.
    printf("portable kernels %8.3f ms\n", (nmbSetOperationMode(nmbModePortable), best(follow)));
    printf("vector kernels   %8.3f ms\n", (nmbSetOperationMode(nmbModeVector), best(follow)));
    printf("with pyramids    %8.3f ms\n", best([&] { build(), follow(); }));
    // Counts the points that are reported as found and lie less than 0.2 pixels from the true
    // place: (88, 72) has to arrive near (93.3, 68.4). It reads whatever the latest run left in
    // found.
    const auto hits = [&](auto good) {
        int count = 0;
        for (int i = 0; i < 500; ++i)
            count += good(i) && std::hypot(found[2 * i] - points[2 * i] - 5.3f,
                                           found[2 * i + 1] - points[2 * i + 1] + 3.6f) < 0.2f;
        return count;
    };
    printf("found            %8d\n", hits([&](int i) { return status[i] == 1; }));
#ifdef HAS_OPENCV
    cv::setNumThreads(1);
    const cv::Mat a(height, width, CV_8U, const_cast<uint8_t*>(from.data()));
    const cv::Mat b(height, width, CV_8U, const_cast<uint8_t*>(to.data()));
    const cv::Mat in(500, 1, CV_32FC2, points.data());
    // out is a header over found with the size and type that OpenCV needs, so the results land
    // there and hits() can check them. This overwrites our own results, which must have been
    // counted before.
    cv::Mat out(500, 1, CV_32FC2, found.data()), state, error;
    const cv::Size size(window, window);
    const cv::TermCriteria end(cv::TermCriteria::COUNT | cv::TermCriteria::EPS, iterations, 0.03);
    std::vector<cv::Mat> pyramidA, pyramidB;
    const auto buildPeer = [&] {
        // OpenCV takes the number of the highest level, counted from 0, so 3 gives the same four
        // levels as ours.
        cv::buildOpticalFlowPyramid(a, pyramidA, size, levels - 1);
        cv::buildOpticalFlowPyramid(b, pyramidB, size, levels - 1);
    };
    buildPeer();
    const auto followPeer = [&] {
        cv::calcOpticalFlowPyrLK(pyramidA, pyramidB, in, out, state, error, size, levels - 1, end);
    };
    printf("OpenCV           %8.3f ms\n", best(followPeer));
    printf("with pyramids    %8.3f ms\n", best([&] { buildPeer(), followPeer(); }));
    printf("found            %8d\n", hits([&](int i) { return state.at<uint8_t>(i); }));
#endif
}
