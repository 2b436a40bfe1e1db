/*
 * Pairs the names of colour conversion functions with OpenCV calls of the same kind. A peer works
 * in two stages: given a call, it gets its matrices ready, and returns a closure that does nothing
 * but convert. The makers for 4:2:0 crop the RGB side to even sizes and allocate planar images to
 * fit, because OpenCV can't resize a destination that is passed as a const matrix, and throws if
 * the sizes differ.
 */
#include "opencv.h"

namespace {

// Low bits first is BGR565 there, as the first byte is blue.
const AddPeer packed[] = {{"nmbColorRGB565ToBGR888u8", convert(cv::COLOR_BGR5652RGB, 2, 3)},
                          {"nmbColorRGB565ToBGRA8888u8", convert(cv::COLOR_BGR5652RGBA, 2, 4)},
                          {"nmbColorRGB565ToRGB888u8", convert(cv::COLOR_BGR5652BGR, 2, 3)},
                          {"nmbColorRGB565ToRGBA8888u8", convert(cv::COLOR_BGR5652BGRA, 2, 4)},
                          {"nmbColorRGB888ToBGR565u8", convert(cv::COLOR_RGB2BGR565, 3, 2)},
                          {"nmbColorRGB888ToBGR888u8", convert(cv::COLOR_RGB2BGR, 3, 3)},
                          {"nmbColorRGB888ToBGRA8888u8", convert(cv::COLOR_RGB2BGRA, 3, 4)},
                          {"nmbColorRGB888ToRGB565u8", convert(cv::COLOR_BGR2BGR565, 3, 2)},
                          {"nmbColorRGB888ToRGBA8888u8", convert(cv::COLOR_RGB2RGBA, 3, 4)},
                          {"nmbColorRGBA8888ToBGR565u8", convert(cv::COLOR_RGBA2BGR565, 4, 2)},
                          {"nmbColorRGBA8888ToBGR888u8", convert(cv::COLOR_RGBA2BGR, 4, 3)},
                          {"nmbColorRGBA8888ToBGRA8888u8", convert(cv::COLOR_RGBA2BGRA, 4, 4)},
                          {"nmbColorRGBA8888ToRGB565u8", convert(cv::COLOR_BGRA2BGR565, 4, 2)},
                          {"nmbColorRGBA8888ToRGB888u8", convert(cv::COLOR_RGBA2RGB, 4, 3)}};

// 4:2:0 has even sizes only there.
cv::Mat even(const cv::Mat& image)
{
    // Clearing the lowest bit rounds down: 7 x 5 becomes 6 x 4. The result is a view of the same
    // pixels, not a copy, so a conversion into it writes to the given image.
    return image(cv::Rect(0, 0, image.cols & ~1, image.rows & ~1));
}

// The planar one is one image, the chroma below the luma.
cv::Mat stacked(const variants::Call& call)
{
    // The division comes first, so that an odd height is rounded down as in even(): 5 rows give 5
    // / 2 * 3 = 6, four of luma and two of chroma.
    return cv::Mat(int(call.sizes().height) / 2 * 3, int(call.sizes().width) & ~1, CV_8U, cv::Scalar(99));
}

Peer fromPlanar(int channels, int code)
{
    return [=](const variants::Call& call) {
        return [=, src = stacked(call), dst = even(mat(call, 3, channels))] { cv::cvtColor(src, dst, code); };
    };
}

Peer fromPseudoPlanar(int channels, int code)
{
    return [=](const variants::Call& call) {
        // One chroma pair serves 2 x 2 luma pixels, so a luma of 6 x 4 needs 3 x 2 pairs. y is
        // cropped before, which makes both halves exact.
        const cv::Mat y = even(mat(call, 0)), c = mat(call, 1, 2)(cv::Rect(0, 0, y.cols / 2, y.rows / 2));
        return [=, dst = even(mat(call, 2, channels))] { cv::cvtColorTwoPlane(y, c, dst, code); };
    };
}

Peer toPlanar(int channels, int code)
{
    return [=](const variants::Call& call) {
        return [=, src = even(mat(call, 0, channels)), dst = stacked(call)] { cv::cvtColor(src, dst, code); };
    };
}

const AddPeer planes[] = {
    {"nmbColorYCbCr420PlanarToRGB888u8", fromPlanar(3, cv::COLOR_YUV2RGB_I420)},
    {"nmbColorYCbCr420PlanarToRGBA8888u8", fromPlanar(4, cv::COLOR_YUV2RGBA_I420)},
    {"nmbColorYCbCr420PseudoPlanarToRGB888u8", fromPseudoPlanar(3, cv::COLOR_YUV2RGB_NV12)},
    {"nmbColorYCbCr420PseudoPlanarToRGBA8888u8", fromPseudoPlanar(4, cv::COLOR_YUV2RGBA_NV12)},
    {"nmbColorRGB888ToYCbCr420Planaru8", toPlanar(3, cv::COLOR_BGR2YUV_I420)},
    {"nmbColorRGBA8888ToYCbCr420Planaru8", toPlanar(4, cv::COLOR_BGRA2YUV_I420)}};

} // namespace
