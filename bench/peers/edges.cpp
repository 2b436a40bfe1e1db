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

const AddPeer all[] = {{"nmbImageGradientSobelPlanars16_v3", gradient(sobel<3>)},
                       {"nmbImageGradientSobelPlanarf32_v2", gradient(sobel<3>)},
                       {"nmbImageGradientSobelPlanarf32f32_v2", gradient(sobel<3>)},
                       {"nmbFilterSobel3x3u8s16", gradient(sobel<3>)},
                       {"nmbFilterSobel5x5u8s16", gradient(sobel<5>)},
                       {"nmbFilterSobel7x7u8s16", gradient(sobel<7>)},
                       {"nmbImageGradientScharrInterleaveds16", scharr}};

} // namespace
