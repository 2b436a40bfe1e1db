#include "opencv.h"

namespace {

using cv::Mat;

// A function of one image and the result.
Peer ofOne(const std::function<void(const Mat&, Mat&)>& filter)
{
    return [=](const variants::Call& call) {
        return [=, a = mat(call, 0), d = mat(call, 1)]() mutable { filter(a, d); };
    };
}

template <int size>
void gaussian(const Mat& a, Mat& d)
{
    cv::GaussianBlur(a, d, {size, size}, 0);
}

// The kernels are the buffers of these places.
template <int row, int column, int result, int depth>
std::function<void()> separable(const variants::Call& call)
{
    Mat rows, columns;
    mat(call, row).convertTo(rows, CV_32F);
    mat(call, column).convertTo(columns, CV_32F);
    return [=, a = mat(call, 0), d = mat(call, result)]() mutable {
        cv::sepFilter2D(a, d, depth, rows, columns, {-1, -1}, 0, cv::BORDER_REPLICATE);
    };
}

const AddPeer all[] = {{"nmbFilterGaussian3x3u8_v2", ofOne(gaussian<3>)},
                       {"nmbFilterGaussian5x5u8_v2", ofOne(gaussian<5>)},
                       {"nmbFilterGaussian11x11u8_v2", ofOne(gaussian<11>)},
                       {"nmbFilterGaussian5x5s16_v2", ofOne(gaussian<5>)},
                       {"nmbFilterConvSepMxNs16", separable<1, 2, 3, CV_16S>}};

} // namespace
