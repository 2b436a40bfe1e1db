/*
 * Pairs function names with OpenCV's colour conversions and channel operations. The factories fix
 * channel counts and conversion codes; the Peer they give wraps the call's buffers as images and
 * returns a closure that runs just the conversion. Image headers are copied into the closures but
 * share their pixels, so repeated runs work on the same memory. Sizes are cut to what OpenCV
 * accepts before the closure exists, not while it runs.
 */
#include "opencv.h"

namespace {

// The low bits hold red in our RGB565 and blue in OpenCV's BGR565, so its BGR stands for our RGB.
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

// The largest part of an image with an even width and height: OpenCV converts no other 4:2:0 images.
cv::Mat even(const cv::Mat& image)
{
    // Clearing the lowest bit makes 641 x 361 into 640 x 360. The part shares the image's pixels
    // and stride, so writing to it writes to the call's buffer.
    return image(cv::Rect(0, 0, image.cols & ~1, image.rows & ~1));
}

// OpenCV takes planar 4:2:0 as one image, with the chroma below the luma.
cv::Mat stacked(const variants::Call& call)
{
    // Dividing first keeps the rows a multiple of 3: a height of 361 gives 180 * 3 = 540, that is
    // 360 of luma and 180 of chroma, where 361 * 3 / 2 would give 541.
    return cv::Mat(int(call.sizes().height) / 2 * 3, int(call.sizes().width) & ~1, CV_8U, cv::Scalar(99));
}

Peer fromPlanar(int channels, int code)
{
    return [=](const variants::Call& call) {
        // The source is the constant image of stacked(), so the call's planes aren't read. "dst"
        // is const and can't be reallocated: its size must be the one that follows from "src".
        return [=, src = stacked(call), dst = even(mat(call, 3, channels))] { cv::cvtColor(src, dst, code); };
    };
}

Peer fromPseudoPlanar(int channels, int code)
{
    return [=](const variants::Call& call) {
        // Chroma has one pair for 2 x 2 pixels: luma of 640 x 360 needs 320 x 180 pairs. An odd
        // image may have one more column or row of them, which is cut off.
        const cv::Mat y = even(mat(call, 0)), c = mat(call, 1, 2)(cv::Rect(0, 0, y.cols / 2, y.rows / 2));
        return [=, dst = even(mat(call, 2, channels))] { cv::cvtColorTwoPlane(y, c, dst, code); };
    };
}

Peer toPlanar(int channels, int code)
{
    return [=](const variants::Call& call) {
        // The result stays in the image of stacked(), and the call's output planes keep their
        // contents.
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

const AddPeer colorSpaces[] = {{"nmbColorRGB888ToGrayu8", convert(cv::COLOR_RGB2GRAY, 3, 1)},
                               {"nmbColorRGB888toYCrCbu8_v2", convert(cv::COLOR_RGB2YCrCb, 3, 3)},
                               {"nmbColorRGB888ToHSV888u8", convert(cv::COLOR_RGB2HSV_FULL, 3, 3)}};

// OpenCV converts only images of even width and height.
const AddPeer packed420("nmbColorYCrCb420PseudoPlanarToRGB8888u8", [](const variants::Call& call) {
    const cv::Mat from = mat(call, 0);
    return [from = from(cv::Rect(0, 0, from.cols & ~1, from.rows / 3 * 3)), to = cv::Mat()]() mutable {
        cv::cvtColor(from, to, cv::COLOR_YUV2RGBA_NV21);
    };
});

// OpenCV's Lab has three channels, ours four.
const AddPeer lab("nmbColorRGBA8888ToLABu8", [](const variants::Call& call) {
    return [from = mat(call, 0, 4), to = cv::Mat()]() mutable { cv::cvtColor(from, to, cv::COLOR_BGR2Lab); };
});

Peer extract(int channels)
{
    return [=](const variants::Call& call) {
        // The channel is the call's own, read once here, and must lie below "channels".
        return [from = mat(call, 0, channels), to = mat(call, 1), channel = int(call.value(4))] {
            cv::extractChannel(from, to, channel);
        };
    };
}
const AddPeer extractRgb("inmbChannelExtractFromRGB", extract(3));
const AddPeer extractRgba("inmbChannelExtractFromRGBA", extract(4));

// Two pixels are the bytes Y, U, Y, V: luma is a channel of each pixel, chroma of each pair.
const AddPeer extractYuyv("inmbChannelExtractFromYUYV", [](const variants::Call& call) {
    const int yuv = int(call.value(4));
    // A row of 1280 bytes holds 640 lumas but only 320 of each chroma, so the target is narrowed
    // to the source's width.
    const cv::Mat from = mat(call, 0, yuv ? 4 : 2), to = mat(call, 1).colRange(0, from.cols);
    // With four channels, yuv 1 gives channel 1 (U) and yuv 2 gives channel 3 (V); yuv 0 takes
    // channel 0 of two.
    return [=] { cv::extractChannel(from, to, yuv ? 2 * yuv - 1 : 0); };
});

Peer merge(int planes)
{
    return [=](const variants::Call& call) {
        std::vector<cv::Mat> from;
        for (int i = 0; i < planes; ++i)
            from.push_back(mat(call, i));
        return [from, to = mat(call, planes, planes)] { cv::merge(from, to); };
    };
}
const AddPeer interleave("nmbInterleaveu8", merge(2));
const AddPeer combine2("nmbChannelCombine2Planesu8", merge(2));
const AddPeer combine3("nmbChannelCombine3Planesu8", merge(3));
const AddPeer combine4("nmbChannelCombine4Planesu8", merge(4));

const AddPeer deinterleave("nmbDeinterleaveu8", [](const variants::Call& call) {
    // split() keeps these headers if size and type fit, so channel 0 lands in buffer 1 and channel
    // 1 in buffer 2.
    return [from = mat(call, 0, 2), to = std::vector{mat(call, 1), mat(call, 2)}]() mutable {
        cv::split(from, to);
    };
});

} // namespace
