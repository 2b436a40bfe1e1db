// Turns a frame from a video decoder into RGB, and RGB into a frame for an encoder.
//
//     nmbSetOperationMode(nmbModeCpuOnly); // once: the fastest code for this processor
//     while (decode(frame)) {              // an AVFrame of FFmpeg
//         av_frame_make_writable(frame);   // copies it if the decoder needs it for the next ones
//         const VideoFrame video{frame->width, frame->height, frame->data, frame->linesize};
//         videoToRgb(video, rgb);
//         change(rgb);
//         rgbToVideo(rgb, video);
//         encode(frame);
//     }
//
// Lines and boxes need no RGB. Draw them into the frame itself, in a small part of the time:
//
//         drawLine(video, left, top, right, top, {81, 90, 240});
#pragma once

#include <nimbro.h>

#include <algorithm>
#include <cmath>
#include <vector>

// A frame in I420 (AV_PIX_FMT_YUV420P) or NV12 (AV_PIX_FMT_NV12), with a chroma sample for each 2 x 2 pixels.
// Width and height may be odd: the last samples then belong to a single column or row. Other formats, such as
// those with 10 bits, must be converted before (sws_scale).
struct VideoFrame {
    int width, height;
    uint8_t* const* planes; // luma, Cb, Cr; of NV12 luma, pairs of Cb and Cr, null
    const int* strides;     // in bytes, positive

    uint8_t* row(int plane, uint32_t y) const { return planes[plane] + std::size_t(y) * stride(plane); }
    uint32_t stride(int plane) const { return uint32_t(strides[plane]); }
};

// Frames are BT.601 in video range: luma from 16 to 235, chroma from 16 to 240. HD video is mostly BT.709:
// strong colours then look slightly wrong in RGB, and right again in the frame. Frames in full range
// (AV_PIX_FMT_YUVJ420P) need tables that keep each level. RGB has packed rows. Colours beyond RGB are
// clipped.

constexpr uint32_t bandHeight = 16; // rows are converted in bands, whose buffers fit the processor's cache

inline void videoToRgb(const VideoFrame& frame, uint8_t* rgb)
{
    // The conversion takes full range.
    uint8_t lumaOf[256], chromaOf[256];
    for (int level = 0; level < 256; ++level) {
        lumaOf[level] = uint8_t(std::lround(std::clamp((level - 16) * 255 / 219., 0., 255.)));
        chromaOf[level] = uint8_t(std::lround(std::clamp(128 + (level - 128) * 255 / 224., 0., 255.)));
    }
    const uint32_t width = uint32_t(frame.width), height = uint32_t(frame.height), even = width + width % 2;
    const uint32_t chromaWidth = frame.planes[2] ? even / 2 : even;
    std::vector<uint8_t> luma(even * bandHeight), chroma[] = {luma, luma};
    for (uint32_t y = 0; y < height; y += bandHeight) {
        const uint32_t rows = std::min(bandHeight, height - y);
        uint8_t* const result = rgb + std::size_t(3) * width * y;
        nmbTableLookupu8(frame.row(0, y), width, rows, frame.stride(0), lumaOf, luma.data(), 0);
        for (int c = 0; c < 2 && frame.planes[1 + c]; ++c)
            nmbTableLookupu8(frame.row(1 + c, y / 2), chromaWidth, (rows + 1) / 2, frame.stride(1 + c),
                             chromaOf, chroma[c].data(), 0);
        if (frame.planes[2])
            nmbColorYCbCr420PlanarToRGB888u8(luma.data(), chroma[0].data(), chroma[1].data(), width, rows, 0,
                                             0, 0, result, 0);
        else
            nmbColorYCbCr420PseudoPlanarToRGB888u8(luma.data(), chroma[0].data(), width, rows, 0, even,
                                                   result, 0);
    }
}

inline void rgbToVideo(const uint8_t* rgb, const VideoFrame& frame)
{
    // The conversion gives full range.
    uint8_t lumaOf[256], chromaOf[256];
    for (int level = 0; level < 256; ++level) {
        lumaOf[level] = uint8_t(std::lround(16 + level * 219 / 255.));
        chromaOf[level] = uint8_t(std::lround(128 + (level - 128) * 224 / 255.));
    }
    const uint32_t width = uint32_t(frame.width), height = uint32_t(frame.height), even = width + width % 2;
    std::vector<uint8_t> bgr(3 * even * bandHeight), luma(even * bandHeight);
    std::vector<uint8_t> chroma[] = {luma, luma}, half[] = {luma, luma};
    for (uint32_t y = 0; y < height; y += bandHeight) {
        const uint32_t rows = std::min(bandHeight, height - y), evenRows = rows + rows % 2;
        // The conversion takes blue first. An odd last column or row is repeated, so that each has a partner.
        nmbColorRGB888ToBGR888u8(rgb + std::size_t(3) * width * y, width, rows, 0, bgr.data(), 3 * even);
        for (uint32_t row = 0; row < rows && width < even; ++row)
            std::copy_n(&bgr[3 * (even * row + width - 1)], 3, &bgr[3 * (even * row + width)]);
        if (rows < evenRows)
            std::copy_n(&bgr[3 * even * (rows - 1)], 3 * even, &bgr[3 * even * rows]);
        nmbColorRGB888ToYCbCr444Planaru8(bgr.data(), even, evenRows, 0, luma.data(), chroma[0].data(),
                                         chroma[1].data(), 0, 0, 0);
        nmbTableLookupu8(luma.data(), width, rows, even, lumaOf, frame.row(0, y), frame.stride(0));

        // The mean chroma of 2 x 2 pixels. A conversion to 4:2:0 would take that of one pixel, and thin lines
        // could lose their colour.
        for (int c = 0; c < 2; ++c) {
            nmbScaleDownBy2u8_v2(chroma[c].data(), even, evenRows, 0, half[c].data(), 0);
            nmbTableLookupu8(half[c].data(), even / 2, evenRows / 2, 0, chromaOf,
                             frame.planes[2] ? frame.row(1 + c, y / 2) : half[c].data(),
                             frame.planes[2] ? frame.stride(1 + c) : 0);
        }
        if (!frame.planes[2])
            nmbInterleaveu8(half[0].data(), half[1].data(), even / 2, evenRows / 2, 0, 0, frame.row(1, y / 2),
                            frame.stride(1));
    }
}

// Red is {81, 90, 240}, green {145, 54, 34}, yellow {210, 16, 146}, white {235, 128, 128}. The line is
// clipped to the frame.
inline void drawLine(const VideoFrame& frame, int x0, int y0, int x1, int y1, const uint8_t (&yCbCr)[3])
{
    const uint32_t width = uint32_t(frame.width), height = uint32_t(frame.height);
    nmbPolyLine(x0, y0, x1, y1, 1, yCbCr, frame.planes[0], width, height, frame.stride(0));
    for (int c = 1; c < 3 && frame.planes[c]; ++c)
        nmbPolyLine(x0 >> 1, y0 >> 1, x1 >> 1, y1 >> 1, frame.planes[2] ? 1 : 2, yCbCr + c, frame.planes[c],
                    (width + 1) / 2, (height + 1) / 2, frame.stride(c));
}
