#include "opencv.h"

#include <opencv2/core/hal/hal.hpp>

namespace {

// OpenCV's cosine transform takes and returns floats. The conversion from our integers isn't timed, nor is
// the preparation for blocks of 8 x 8, which cv::dct would repeat for each.
template <bool inverse>
std::function<void()> cosines(const variants::Call& call)
{
    cv::Mat levels;
    mat(call, 0).convertTo(levels, CV_32F);
    const auto transform = cv::hal::DCT2D::create(8, 8, CV_32F, inverse ? CV_HAL_DFT_INVERSE : 0);
    return [=, out = cv::Mat(levels.size(), CV_32F)]() mutable {
        for (int y = 0; y < levels.rows; y += 8)
            for (int x = 0; x < levels.cols; x += 8)
                transform->apply(levels.ptr(y, x), levels.step, out.ptr(y, x), out.step);
    };
}

std::function<void()> spectrum(const variants::Call& call)
{
    return [a = mat(call, 0), b = mat(call, 1, 2), levels = cv::Mat()]() mutable {
        a.convertTo(levels, CV_32F);
        cv::dft(levels, b, cv::DFT_COMPLEX_OUTPUT);
    };
}

// DFT_REAL_OUTPUT takes the spectrum for that of a real image, and so needs only half of it. Our function
// accepts any spectrum.
std::function<void()> fromSpectrum(const variants::Call& call)
{
    return [a = mat(call, 0, 2), b = mat(call, 1), levels = cv::Mat()]() mutable {
        cv::dft(a, levels, cv::DFT_INVERSE | cv::DFT_SCALE | cv::DFT_REAL_OUTPUT);
        levels.convertTo(b, CV_8U);
    };
}

const AddPeer all[] = {{"nmbDCTu8", cosines<false>},
                       {"nmbIDCTs16", cosines<true>},
                       {"nmbFFTu8", spectrum},
                       {"nmbIFFTf32", fromSpectrum}};

} // namespace
