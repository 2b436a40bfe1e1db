#include "opencv.h"

#include <numeric>

namespace {

// A conversion between the packed images in the call's two buffers.
struct Packed {
    const char* function;
    int srcChannels, dstChannels, code;
};

// Low bits first is BGR565 there, as the first byte is blue.
constexpr Packed packed[] = {{"nmbColorRGB565ToBGR888u8", 2, 3, cv::COLOR_BGR5652RGB},
                             {"nmbColorRGB565ToBGRA8888u8", 2, 4, cv::COLOR_BGR5652RGBA},
                             {"nmbColorRGB565ToRGB888u8", 2, 3, cv::COLOR_BGR5652BGR},
                             {"nmbColorRGB565ToRGBA8888u8", 2, 4, cv::COLOR_BGR5652BGRA},
                             {"nmbColorRGB888ToBGR565u8", 3, 2, cv::COLOR_RGB2BGR565},
                             {"nmbColorRGB888ToBGR888u8", 3, 3, cv::COLOR_RGB2BGR},
                             {"nmbColorRGB888ToBGRA8888u8", 3, 4, cv::COLOR_RGB2BGRA},
                             {"nmbColorRGB888ToRGB565u8", 3, 2, cv::COLOR_BGR2BGR565},
                             {"nmbColorRGB888ToRGBA8888u8", 3, 4, cv::COLOR_RGB2RGBA},
                             {"nmbColorRGBA8888ToBGR565u8", 4, 2, cv::COLOR_RGBA2BGR565},
                             {"nmbColorRGBA8888ToBGR888u8", 4, 3, cv::COLOR_RGBA2BGR},
                             {"nmbColorRGBA8888ToBGRA8888u8", 4, 4, cv::COLOR_RGBA2BGRA},
                             {"nmbColorRGBA8888ToRGB565u8", 4, 2, cv::COLOR_BGRA2BGR565},
                             {"nmbColorRGBA8888ToRGB888u8", 4, 3, cv::COLOR_RGBA2RGB}};

// Planar 4:2:0 is one image there, the chroma below the luma.
cv::Mat stacked(const columns::Call& call)
{
    return cv::Mat(int(call.sizes().height) * 3 / 2, int(call.sizes().width), CV_8U, cv::Scalar(99));
}

Peer fromPlanar(int channels, int code)
{
    return [=](const columns::Call& call) {
        return [=, src = stacked(call), dst = mat(call, 3, channels)] { cv::cvtColor(src, dst, code); };
    };
}

Peer fromPseudoPlanar(int channels, int code)
{
    return [=](const columns::Call& call) {
        return [=, y = mat(call, 0), c = mat(call, 1, 2), dst = mat(call, 2, channels)] {
            cv::cvtColorTwoPlane(y, c, dst, code);
        };
    };
}

Peer toPlanar(int channels, int code)
{
    return [=](const columns::Call& call) {
        return [=, src = mat(call, 0, channels), dst = stacked(call)] { cv::cvtColor(src, dst, code); };
    };
}

const AddPeer planes[] = {
    {"nmbColorYCbCr420PlanarToRGB888u8", fromPlanar(3, cv::COLOR_YUV2RGB_I420)},
    {"nmbColorYCbCr420PlanarToRGBA8888u8", fromPlanar(4, cv::COLOR_YUV2RGBA_I420)},
    {"nmbColorYCbCr420PseudoPlanarToRGB888u8", fromPseudoPlanar(3, cv::COLOR_YUV2RGB_NV12)},
    {"nmbColorYCbCr420PseudoPlanarToRGBA8888u8", fromPseudoPlanar(4, cv::COLOR_YUV2RGBA_NV12)},
    {"nmbColorRGB888ToYCbCr420Planaru8", toPlanar(3, cv::COLOR_BGR2YUV_I420)},
    {"nmbColorRGBA8888ToYCbCr420Planaru8", toPlanar(4, cv::COLOR_BGRA2YUV_I420)}};

const bool added = [] {
    for (const Packed& pair : packed)
        AddPeer(pair.function, [=](const columns::Call& call) {
            const auto image = [&](size_t buffer, int channels) {
                const cv::Mat bytes = mat(call, buffer);
                return cv::Mat(bytes.rows, bytes.cols / channels, CV_8UC(channels), bytes.data, bytes.step);
            };
            return [code = pair.code, src = image(0, pair.srcChannels), dst = image(1, pair.dstChannels)] {
                cv::cvtColor(src, dst, code);
            };
        });
    return true;
}();

} // namespace
