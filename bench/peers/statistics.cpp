/*
 * Pairs the names of functions for averages, extremes, integral images, histograms and moments
 * with OpenCV calls. A peer gets its matrices from the call and returns a closure with the OpenCV
 * call. Closures that keep their output matrices are mutable: OpenCV allocates these in the first
 * run, and later runs of the same size reuse the memory.
 */
#include "opencv.h"

#include <opencv2/imgproc/hal/hal.hpp>

namespace {

std::function<void()> average(const variants::Call& call)
{
    return [a = mat(call, 0)] { cv::mean(a); };
}

std::function<void()> minMax(const variants::Call& call)
{
    return [a = mat(call, 0)] {
        double low, high;
        cv::Point lowest, highest;
        cv::minMaxLoc(a, &low, &high, &lowest, &highest);
    };
}

const AddPeer extremes[] = {{"nmbAverageu8", average},   {"nmbAverages32", average},
                            {"nmbMinMaxLocu8", minMax},  {"nmbMinMaxLocu16", minMax},
                            {"nmbMinMaxLocs16", minMax}, {"nmbMinMaxLocs32", minMax},
                            {"nmbMinMaxLocf32", minMax}};

using cv::Mat;

// Calculates the integral image of the call's first buffer, and with two results also that of its squares.
Peer integral(int results)
{
    return [=](const variants::Call& call) {
        return [=, image = mat(call, 0), sums = Mat(), squares = Mat()]() mutable {
            // The squares need doubles: 182 x 182 pixels of 255 already add up to 33124 * 65025,
            // more than 32 bits with a sign can hold. The plain sums fit up to about 8.4 million
            // such pixels.
            if (results == 1)
                cv::integral(image, sums, CV_32S);
            else
                cv::integral(image, sums, squares, CV_32S, CV_64F);
        };
    };
}

const AddPeer others[] = {
    {"nmbIntegrateImageu8_v2", integral(1)},
    {"nmbIntegrateImageu8u64", integral(2)},
    {"nmbIntegratePatchu8_v2", integral(2)},
    {"nmbIntegratePatchu8_v3", integral(2)},
    {"nmbTiltedIntegralu8s32",
     [](const variants::Call& call) {
         const Mat image = mat(call, 0);
         // Calls cv::hal::integral directly, as cv::integral would add up the squares, too.
         return [=, sums = Mat(image.rows + 1, image.cols + 1, CV_32S), tilted = mat(call, 1)]() mutable {
             // This function allocates nothing, so sums was made beforehand with the extra row and
             // column of an integral image. The null pointer skips the squares, and the last
             // argument is the number of channels.
             cv::hal::integral(CV_8U, CV_32S, CV_64F, image.data, image.step, sums.data, sums.step, nullptr,
                               0, tilted.data, tilted.step, image.cols, image.rows, 1);
         };
     }},
    {"nmbImageIntensityStats",
     [](const variants::Call& call) {
         return [image = mat(call, 0), mean = Mat(), deviation = Mat()]() mutable {
             cv::meanStdDev(image, mean, deviation);
         };
     }},
    {"nmbImageIntensityHistogram",
     [](const variants::Call& call) {
         return [image = mat(call, 0), histogram = Mat()]() mutable {
             const int channel = 0, size = 256;
             // The upper end is exclusive. With 256 bins, each is one level wide, and 255 falls
             // into the last.
             const float range[] = {0, 256};
             const float* ranges = range;
             cv::calcHist(&image, 1, &channel, Mat(), histogram, 1, &size, &ranges);
         };
     }},
    {"nmbImageHistogramEqualizeu8",
     [](const variants::Call& call) {
         return [image = mat(call, 0), result = mat(call, 1)]() mutable { cv::equalizeHist(image, result); };
     }},
    {"nmbImageMomentsu8",
     [](const variants::Call& call) { return [image = mat(call, 0)] { cv::moments(image); }; }}};

} // namespace
