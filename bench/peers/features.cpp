/*
 * Pairs names with OpenCV's corner detectors and its refinement of corners. Inputs are wrapped or
 * copied when the closure is made; the vectors for results live in the closure, so later runs can
 * reuse their memory.
 */
#include "opencv.h"

#include <opencv2/features2d.hpp>

namespace {

std::function<void()> fast(const variants::Call& call)
{
    // The last argument turns off non-maximum suppression, so neighbouring corners are all kept.
    return [image = mat(call, 0), barrier = int(call.value(4)),
            corners = std::vector<cv::KeyPoint>()]() mutable { cv::FAST(image, corners, barrier, false); };
}

// Unlike our functions, OpenCV's sorts the corners by their score. With these qualities it finds about as
// many as ours, some 1300 and 2000 in an image of 1280 x 720.
Peer goodFeatures(bool harris, double quality, double minDistance)
{
    return [=](const variants::Call& call) {
        return [=, image = mat(call, 0), corners = std::vector<cv::Point2f>()]() mutable {
            // The 0 sets no limit to the number of corners. Quality is relative to the best score:
            // with 0.01 and a best of 2, corners below 0.02 are dropped.
            cv::goodFeaturesToTrack(image, corners, 0, quality, minDistance, cv::noArray(), 5, harris,
                                    0.0625);
        };
    };
}

std::vector<cv::Point2f> pointsOf(const variants::Buffer& buffer)
{
    const uint32_t* const xy = reinterpret_cast<const uint32_t*>(buffer.data);
    std::vector<cv::Point2f> points;
    // Coordinates alternate in the first row, so "columns" must be even: 6 columns are 3 points.
    for (uint32_t i = 0; i < buffer.columns; i += 2)
        points.emplace_back(float(xy[i]), float(xy[i + 1]));
    return points;
}

const AddPeer all[] = {
    {"nmbCornerHarrisu8", goodFeatures(true, 0.001, 0)},
    {"nmbGoodFeatureToTracku8", goodFeatures(false, 0.01, 5)},
    {"nmbCornerRefineSubPixu8",
     [](const variants::Call& call) {
         return
             [image = mat(call, 0), points = pointsOf(call.buffers()[1]),
              corners = std::vector<cv::Point2f>(), window = cv::Size(int(call.value(4)), int(call.value(5))),
              criteria = cv::TermCriteria(3, int(call.value(6)), 0.01)]() mutable {
                 // cornerSubPix() overwrites its input, so each run must start again from the
                 // original points.
                 corners = points;
                 cv::cornerSubPix(image, corners, window, {-1, -1}, criteria);
             };
     }},
    {"nmbCornerFast9u8", fast},
};

} // namespace
