#include "opencv.h"

namespace {

using cv::Mat;

// Peer of functions that calculate both derivatives of the call's first buffer, into the second and the
// third.
Peer gradient(const std::function<void(const Mat&, Mat&, int, int)>& derivative)
{
    return [=](const variants::Call& call) {
        return [=, a = mat(call, 0), dx = mat(call, 1), dy = mat(call, 2)]() mutable {
            derivative(a, dx, 1, 0);
            derivative(a, dy, 0, 1);
        };
    };
}

// Like ours, derivatives in floating point are divided by 8.
template <int size>
void sobel(const Mat& a, Mat& d, int x, int y)
{
    cv::Sobel(a, d, d.depth(), x, y, size, d.depth() == CV_32F ? 1. / 8 : 1, 0, cv::BORDER_REPLICATE);
}

// Calculates both derivatives at once, which OpenCV can only for this window and depth.
std::function<void()> sobel3x3s16(const variants::Call& call)
{
    return [a = mat(call, 0), dx = mat(call, 1), dy = mat(call, 2)] {
        cv::spatialGradient(a, dx, dy, 3, cv::BORDER_REPLICATE);
    };
}

// OpenCV can't interleave the derivatives as our function does: it calculates two images.
std::function<void()> scharr(const variants::Call& call)
{
    return [a = mat(call, 0), dx = Mat(), dy = Mat()]() mutable {
        cv::Scharr(a, dx, CV_16S, 1, 0);
        cv::Scharr(a, dy, CV_16S, 0, 1);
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

const AddPeer all[] = {{"nmbFilterCanny3x3u8_v2", cannyOfSmoothed},
                       {"nmbFilterCannyu8", canny},
                       {"nmbImageGradientSobelPlanars16_v3", sobel3x3s16},
                       {"nmbImageGradientSobelPlanarf32_v2", gradient(sobel<3>)},
                       {"nmbImageGradientSobelPlanarf32f32_v2", gradient(sobel<3>)},
                       {"nmbFilterSobel3x3u8s16", sobel3x3s16},
                       {"nmbFilterSobel5x5u8s16", gradient(sobel<5>)},
                       {"nmbFilterSobel7x7u8s16", gradient(sobel<7>)},
                       {"nmbImageGradientScharrInterleaveds16", scharr}};

} // namespace
