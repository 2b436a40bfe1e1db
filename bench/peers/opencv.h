// Our buffers as OpenCV's images, over the same memory.
#pragma once

#include "../peers.h"

#include <climits>
#include <malloc.h>
#include <opencv2/core.hpp>
#include <opencv2/imgproc.hpp>

// OpenCV allocates images in many calls. The process keeps the memory that is freed: new pages, which the
// system has to clear, would double the time of some functions, depending on what ran before.
inline const bool isPrepared = [] {
    cv::setNumThreads(1);
    return mallopt(M_MMAP_THRESHOLD, 32 << 20) && mallopt(M_TRIM_THRESHOLD, INT_MAX);
}();

inline cv::Mat mat(const variants::Call& call, size_t index, int channels = 1)
{
    const variants::Buffer& buffer = call.buffers()[index];
    const bool isSigned = buffer.type.kind == variants::Type::integer;
    const int depth = buffer.type.kind == variants::Type::real ? CV_32F
                      : buffer.type.size == 1                  ? (isSigned ? CV_8S : CV_8U)
                      : buffer.type.size == 2                  ? (isSigned ? CV_16S : CV_16U)
                                                               : CV_32S;
    return cv::Mat(int(buffer.rows), int(buffer.columns) / channels, CV_MAKETYPE(depth, channels),
                   buffer.data, buffer.stride);
}

// Converts the colours of the call's first buffer into the second one. "code" is one of OpenCV's COLOR_
// constants.
inline Peer convert(int code, int srcChannels, int dstChannels)
{
    return [=](const variants::Call& call) {
        return [=, from = mat(call, 0, srcChannels), to = mat(call, 1, dstChannels)] {
            cv::cvtColor(from, to, code);
        };
    };
}
