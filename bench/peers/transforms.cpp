#include "opencv.h"

namespace {

// OpenCV's cosine transform takes and returns floats. The conversion from our integers isn't timed.
template <bool inverse>
std::function<void()> cosines(const variants::Call& call)
{
    cv::Mat levels;
    mat(call, 0).convertTo(levels, CV_32F);
    return [levels, out = cv::Mat(levels.size(), CV_32F)] {
        for (int y = 0; y < levels.rows; y += 8)
            for (int x = 0; x < levels.cols; x += 8) {
                const cv::Rect block(x, y, 8, 8);
                cv::Mat to = out(block);
                cv::dct(levels(block), to, inverse ? cv::DCT_INVERSE : 0);
            }
    };
}

std::function<void()> spectrum(const variants::Call& call)
{
    return [a = mat(call, 0), b = mat(call, 1, 2)] {
        cv::Mat levels;
        a.convertTo(levels, CV_32F);
        cv::dft(levels, b, cv::DFT_COMPLEX_OUTPUT);
    };
}

// DFT_REAL_OUTPUT takes the spectrum for that of a real image, and so needs only half of it. Our function
// accepts any spectrum.
std::function<void()> fromSpectrum(const variants::Call& call)
{
    return [a = mat(call, 0, 2), b = mat(call, 1)] {
        cv::Mat levels;
        cv::dft(a, levels, cv::DFT_INVERSE | cv::DFT_SCALE | cv::DFT_REAL_OUTPUT);
        levels.convertTo(b, CV_8U);
    };
}

const AddPeer all[] = {{"nmbDCTu8", cosines<false>},
                       {"nmbIDCTs16", cosines<true>},
                       {"nmbFFTu8", spectrum},
                       {"nmbIFFTf32", fromSpectrum}};

} // namespace
