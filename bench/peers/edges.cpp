#include "opencv.h"

namespace {

using cv::Mat;

// A gradient whose planes are the second and the third buffer.
Peer gradient(const std::function<void(const Mat&, Mat&, int, int)>& derivative)
{
    return [=](const variants::Call& call) {
        return [=, a = mat(call, 0), dx = mat(call, 1), dy = mat(call, 2)]() mutable {
            derivative(a, dx, 1, 0);
            derivative(a, dy, 0, 1);
        };
    };
}

template <int size>
void sobel(const Mat& a, Mat& d, int x, int y)
{
    cv::Sobel(a, d, d.depth(), x, y, size, 1, 0, cv::BORDER_REPLICATE);
}

// Of an interleaved gradient OpenCV has no more than the planes.
std::function<void()> scharr(const variants::Call& call)
{
    return [a = mat(call, 0), dx = Mat(), dy = Mat()]() mutable {
        cv::Scharr(a, dx, CV_16S, 1, 0);
        cv::Scharr(a, dy, CV_16S, 0, 1);
    };
}

template <int size>
std::function<void()> box(const variants::Call& call)
{
    const int side = size ? size : int(call.value(4));
    return [=, a = mat(call, 0), d = mat(call, 1)]() mutable {
        cv::boxFilter(a, d, -1, {side, side}, {-1, -1}, true, cv::BORDER_REPLICATE);
    };
}

template <int size, int method>
std::function<void()> adaptive(const variants::Call& call)
{
    return [a = mat(call, 0), d = mat(call, 1)]() mutable {
        cv::adaptiveThreshold(a, d, 255, method, cv::THRESH_BINARY, size, 5);
    };
}

std::function<void()> cannyOfSmoothed(const variants::Call& call)
{
    return [a = mat(call, 0), d = mat(call, 1), smoothed = Mat()]() mutable {
        cv::GaussianBlur(a, smoothed, {3, 3}, 0);
        cv::Canny(smoothed, d, 100, 300);
    };
}

std::function<void()> canny(const variants::Call& call)
{
    return [a = mat(call, 0), d = mat(call, 1), size = int(call.value(4)), low = double(call.value(5)),
            high = double(call.value(6)),
            squared = bool(call.value(7))]() mutable { cv::Canny(a, d, low, high, size, squared); };
}

template <int size>
std::function<void()> bilateral(const variants::Call& call)
{
    return
        [a = mat(call, 0), d = mat(call, 1)]() mutable { cv::bilateralFilter(a, d, size, 50, size / 4.0); };
}

const AddPeer all[] = {{"nmbBoxFilter3x3u8", box<3>},
                       {"nmbBoxFilter5x5u8", box<5>},
                       {"nmbBoxFilter11x11u8", box<11>},
                       {"nmbBoxFilterNxNf32", box<0>},
                       {"nmbAdaptiveThresholdMean3x3u8", adaptive<3, cv::ADAPTIVE_THRESH_MEAN_C>},
                       {"nmbAdaptiveThresholdMean5x5u8", adaptive<5, cv::ADAPTIVE_THRESH_MEAN_C>},
                       {"nmbAdaptiveThresholdMean11x11u8", adaptive<11, cv::ADAPTIVE_THRESH_MEAN_C>},
                       {"nmbAdaptiveThresholdGaussian3x3u8", adaptive<3, cv::ADAPTIVE_THRESH_GAUSSIAN_C>},
                       {"nmbAdaptiveThresholdGaussian5x5u8", adaptive<5, cv::ADAPTIVE_THRESH_GAUSSIAN_C>},
                       {"nmbAdaptiveThresholdGaussian11x11u8", adaptive<11, cv::ADAPTIVE_THRESH_GAUSSIAN_C>},
                       {"nmbFilterCanny3x3u8_v2", cannyOfSmoothed},
                       {"nmbFilterCannyu8", canny},
                       {"nmbBilateralFilter5x5u8", bilateral<5>},
                       {"nmbBilateralFilter7x7u8", bilateral<7>},
                       {"nmbBilateralFilter9x9u8", bilateral<9>},
                       {"nmbImageGradientSobelPlanars16_v3", gradient(sobel<3>)},
                       {"nmbImageGradientSobelPlanarf32_v2", gradient(sobel<3>)},
                       {"nmbImageGradientSobelPlanarf32f32_v2", gradient(sobel<3>)},
                       {"nmbFilterSobel3x3u8s16", gradient(sobel<3>)},
                       {"nmbFilterSobel5x5u8s16", gradient(sobel<5>)},
                       {"nmbFilterSobel7x7u8s16", gradient(sobel<7>)},
                       {"nmbImageGradientScharrInterleaveds16", scharr}};

} // namespace
