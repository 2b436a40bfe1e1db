// Turns a frame from a video decoder into RGB, and RGB into a frame for an encoder.
//
//     nmbSetOperationMode(nmbModeCpuOnly); // once: the fastest code for this processor
//     while (decode(frame)) {
//         videoToRgb(frame, VideoFormat::nv12, width, height, rgb);
//         draw(rgb);
//         rgbToVideo(rgb, width, height, frame, VideoFormat::nv12);
//         encode(frame);
//     }
#pragma once

#include <nimbro.h>

#include <algorithm>
#include <cmath>
#include <vector>

// Both formats have a chroma sample for each 2 x 2 pixels. Behind the luma, I420 has the planes Cb and Cr;
// NV12 has one plane of pairs, Cb first.
enum class VideoFormat { i420, nv12 };

// Frames are BT.601 in video range. HD video is mostly BT.709: strong colours then come out slightly wrong.
// Rows are packed, width and height even. Each way, rounding changes levels by up to 0.5 on average, and
// by 1.2 at most. Colours beyond RGB are clipped.
inline void videoToRgb(const uint8_t* frame, VideoFormat format, uint32_t width, uint32_t height,
                       uint8_t* rgb)
{
    // The conversion takes pairs with Cr first, directly behind the luma. They go to a copy, because the
    // decoder may need the frame for the next ones.
    const std::size_t pixels = std::size_t(width) * height;
    std::vector<uint8_t> copy(pixels * 3 / 2), rgba(4 * pixels);
    std::copy_n(frame, pixels, copy.data());
    const uint8_t* const cb = frame + pixels;
    if (format == VideoFormat::nv12)
        nmbColorCbCrSwapu8(cb, width / 2, height / 2, 0, &copy[pixels], 0);
    else
        nmbInterleaveu8(cb + pixels / 4, cb, width / 2, height / 2, 0, 0, &copy[pixels], 0);
    nmbColorYCrCb420PseudoPlanarToRGB8888u8(copy.data(), width, height, 0, 0, rgba.data(), 0);
    nmbColorRGBA8888ToRGB888u8(rgba.data(), width, height, 0, rgb, 0);
}

inline void rgbToVideo(const uint8_t* rgb, uint32_t width, uint32_t height, uint8_t* frame,
                       VideoFormat format)
{
    // The conversion takes blue first.
    const std::size_t pixels = std::size_t(width) * height;
    std::vector<uint8_t> bgr(3 * pixels);
    nmbColorRGB888ToBGR888u8(rgb, width, height, 0, bgr.data(), 0);
    uint8_t* const chroma = frame + pixels;
    if (format == VideoFormat::nv12)
        nmbColorRGB888ToYCbCr420PseudoPlanaru8(bgr.data(), width, height, 0, frame, chroma, 0, 0);
    else
        nmbColorRGB888ToYCbCr420Planaru8(bgr.data(), width, height, 0, frame, chroma, chroma + pixels / 4, 0,
                                         0, 0);

    // It gives full range. Video has luma from 16 to 235 and chroma from 16 to 240.
    uint8_t lumaOf[256], chromaOf[256];
    for (int level = 0; level < 256; ++level) {
        lumaOf[level] = uint8_t(std::lround(16 + level * 219 / 255.));
        chromaOf[level] = uint8_t(std::lround(128 + (level - 128) * 224 / 255.));
    }
    nmbTableLookupu8(frame, width, height, 0, lumaOf, frame, 0);
    nmbTableLookupu8(chroma, width, height / 2, 0, chromaOf, chroma, 0);
}
