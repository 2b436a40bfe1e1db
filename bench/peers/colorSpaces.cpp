/*
 * Pairs names of colour conversions with OpenCV's cvtColor, the last two with an output of their
 * own instead of the call's buffer.
 */
#include "opencv.h"

static const AddPeer colorSpaces[] = {
    {"nmbColorRGB888ToGrayu8", convert(cv::COLOR_RGB2GRAY, 3, 1)},
    {"nmbColorRGB888toYCrCbu8_v2", convert(cv::COLOR_RGB2YCrCb, 3, 3)},
    {"nmbColorRGB888ToHSV888u8", convert(cv::COLOR_RGB2HSV_FULL, 3, 3)},
};

// It has even sizes only.
static const AddPeer packed420("nmbColorYCrCb420PseudoPlanarToRGB8888u8", [](const variants::Call& call) {
    const cv::Mat from = mat(call, 0);
    // An image of 641 x 1082 is cut to 640 x 1080: 720 rows of luma and 360 of chroma.
    return [from = from(cv::Rect(0, 0, from.cols & ~1, from.rows / 3 * 3)), to = cv::Mat()]() mutable {
        cv::cvtColor(from, to, cv::COLOR_YUV2RGBA_NV21);
    };
});

// It gives Lab three channels.
static const AddPeer lab("nmbColorRGBA8888ToLABu8", [](const variants::Call& call) {
    return [from = mat(call, 0, 4), to = cv::Mat()]() mutable { cv::cvtColor(from, to, cv::COLOR_BGR2Lab); };
});
