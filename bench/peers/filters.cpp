/*
 * Pairs function names with OpenCV's filters, thresholds and morphology. Filters that need only a
 * source and a result can go through ofOne(), which takes them from buffers 0 and 1; others read
 * kernels or parameters from the call themselves. Correlation kernels are converted once, while
 * the closure is made. Template arguments fix sizes, depths and buffer numbers for the entries of
 * the tables.
 */
#include "opencv.h"

#include <cmath>

namespace {

using cv::Mat;

// Peer of functions that filter the call's first buffer into the second.
Peer ofOne(const std::function<void(const Mat&, Mat&)>& filter)
{
    return [=](const variants::Call& call) {
        return [=, a = mat(call, 0), d = mat(call, 1)]() mutable { filter(a, d); };
    };
}

template <int size>
void gaussian(const Mat& a, Mat& d)
{
    // Sigma 0 lets OpenCV derive the width from the size: for 11 it is 0.3 * ((11 - 1) / 2 - 1) +
    // 0.8 = 2.
    cv::GaussianBlur(a, d, {size, size}, 0);
}

// Correlates with a two-dimensional kernel. The kernel is the call's first buffer, the image the second.
template <int depth>
std::function<void()> whole(const variants::Call& call)
{
    const int size = int(std::sqrt(call.buffers()[0].columns));
    Mat kernel;
    mat(call, 0).convertTo(kernel, CV_32F);
    // A kernel comes as one row: 25 columns become 5 x 5. With 15 the root is cut to 3, and as 3 *
    // 3 isn't 15, the kernel becomes 3 rows of 5. Counts that aren't square must be multiples of
    // 3.
    kernel = size * size == kernel.cols ? kernel.reshape(1, size) : kernel.reshape(1, 3);
    return [=, a = mat(call, 1), d = mat(call, 2)]() mutable {
        // If "depth" differs from the type of buffer 2, OpenCV gives "d" new memory, and the
        // call's buffer stays unwritten.
        cv::filter2D(a, d, depth, kernel, {-1, -1}, 0, cv::BORDER_REPLICATE);
    };
}

// Correlates with one kernel along the rows and one along the columns. The template's numbers say which of
// the call's buffers hold the image, both kernels and the result.
template <int source, int row, int column, int result, int depth>
std::function<void()> separable(const variants::Call& call)
{
    // With <1, 0, 0, 3> buffer 0 serves as both kernels, buffer 1 is the image and buffer 3 the
    // result.
    Mat rows, columns;
    mat(call, row).convertTo(rows, CV_32F);
    mat(call, column).convertTo(columns, CV_32F);
    return [=, a = mat(call, source), d = mat(call, result)]() mutable {
        cv::sepFilter2D(a, d, depth, rows, columns, {-1, -1}, 0, cv::BORDER_REPLICATE);
    };
}

void dilate(const Mat& a, Mat& d, int size)
{
    cv::dilate(a, d, Mat::ones(size, size, CV_8U));
}

void erode(const Mat& a, Mat& d, int size)
{
    cv::erode(a, d, Mat::ones(size, size, CV_8U));
}

template <void (*filter)(const Mat&, Mat&, int), int size>
void sized(const Mat& a, Mat& d)
{
    // Binds the size, so that a filter of three arguments fits ofOne(): sized<dilate, 9> calls
    // dilate(a, d, 9).
    filter(a, d, size);
}

void median(const Mat& a, Mat& d, int size)
{
    cv::medianBlur(a, d, size);
}

template <int type>
void threshold(const Mat& a, Mat& d)
{
    // With THRESH_BINARY 100 becomes 0 and 101 becomes 255. With THRESH_OTSU OpenCV ignores the
    // 100 and finds the threshold from the image's histogram.
    cv::threshold(a, d, 100, 255, type);
}

const AddPeer all[] = {{"nmbFilterGaussian3x3u8_v2", ofOne(gaussian<3>)},
                       {"nmbFilterGaussian5x5u8_v2", ofOne(gaussian<5>)},
                       {"nmbFilterGaussian11x11u8_v2", ofOne(gaussian<11>)},
                       {"nmbFilterGaussian5x5s16_v2", ofOne(gaussian<5>)},
                       {"nmbFilterConvSepMxNs16", separable<0, 1, 2, 3, CV_16S>},
                       {"nmbFilterCorrSep9x9s16_v2", separable<1, 0, 0, 3, CV_16S>},
                       {"nmbFilterCorrSep13x13s16_v2", separable<1, 0, 0, 3, CV_16S>},
                       {"nmbFilterCorrSepNxNs16", separable<1, 0, 0, 3, CV_16S>},
                       {"nmbFilterCorrSepMxNu8", separable<2, 0, 1, 3, CV_8U>},
                       {"nmbFilterCorr3x3s8_v2", whole<CV_8U>},
                       {"nmbFilterCorrNxNu8", whole<CV_8U>},
                       {"nmbFilterCorrNxNu8s16", whole<CV_16S>},
                       {"nmbFilterCorrNxNu8f32", whole<CV_32F>},
                       {"nmbFilterConvolveMxNu8", whole<CV_8U>},
                       {"nmbFilterConvolveMxNu8s16", whole<CV_16S>},
                       {"nmbFilterMedian3x3u8_v2", ofOne(sized<median, 3>)},
                       {"nmbFilterDilate3x3u8_v2", ofOne(sized<dilate, 3>)},
                       {"nmbFilterErode3x3u8_v2", ofOne(sized<erode, 3>)},
                       {"nmbFilterDilateNxNu8", ofOne(sized<dilate, 9>)},
                       {"nmbFilterErodeNxNu8", ofOne(sized<erode, 9>)},
                       {"nmbFilterThresholdu8_v2", ofOne(threshold<cv::THRESH_BINARY>)},
                       {"nmbFilterThresholdOtsuu8", ofOne(threshold<cv::THRESH_OTSU>)}};

template <int size>
std::function<void()> box(const variants::Call& call)
{
    // Size 0 stands for a side that only the call knows.
    const int side = size ? size : int(call.value(4));
    return [=, a = mat(call, 0), d = mat(call, 1)]() mutable {
        cv::boxFilter(a, d, -1, {side, side}, {-1, -1}, true, cv::BORDER_REPLICATE);
    };
}

template <int size, int method>
std::function<void()> adaptive(const variants::Call& call)
{
    return [a = mat(call, 0), d = mat(call, 1)]() mutable {
        // The threshold is the local mean less 5: around a mean of 120, 116 becomes 255 and 115
        // becomes 0.
        cv::adaptiveThreshold(a, d, 255, method, cv::THRESH_BINARY, size, 5);
    };
}

template <int size>
std::function<void()> bilateral(const variants::Call& call)
{
    // The 4.0 keeps the division in floating point: size 5 gives a spatial sigma of 1.25, not 1.
    return
        [a = mat(call, 0), d = mat(call, 1)]() mutable { cv::bilateralFilter(a, d, size, 50, size / 4.0); };
}

const AddPeer boxesAndBilateral[] = {
    {"nmbBoxFilter3x3u8", box<3>},
    {"nmbBoxFilter5x5u8", box<5>},
    {"nmbBoxFilter11x11u8", box<11>},
    {"nmbBoxFilterNxNf32", box<0>},
    {"nmbAdaptiveThresholdMean3x3u8", adaptive<3, cv::ADAPTIVE_THRESH_MEAN_C>},
    {"nmbAdaptiveThresholdMean5x5u8", adaptive<5, cv::ADAPTIVE_THRESH_MEAN_C>},
    {"nmbAdaptiveThresholdMean11x11u8", adaptive<11, cv::ADAPTIVE_THRESH_MEAN_C>},
    {"nmbAdaptiveThresholdGaussian3x3u8", adaptive<3, cv::ADAPTIVE_THRESH_GAUSSIAN_C>},
    {"nmbAdaptiveThresholdGaussian5x5u8", adaptive<5, cv::ADAPTIVE_THRESH_GAUSSIAN_C>},
    {"nmbAdaptiveThresholdGaussian11x11u8", adaptive<11, cv::ADAPTIVE_THRESH_GAUSSIAN_C>},
    {"nmbBilateralFilter5x5u8", bilateral<5>},
    {"nmbBilateralFilter7x7u8", bilateral<7>},
    {"nmbBilateralFilter9x9u8", bilateral<9>}};

} // namespace
