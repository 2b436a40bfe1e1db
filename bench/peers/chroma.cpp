/*
 * Pairs function names with OpenCV calls that extract, merge and split channels. Each outer lambda
 * wraps the call's buffers once, and the lambda it returns only runs OpenCV over them.
 */
#include "opencv.h"

// A channel of several to a plane: buffer 0 to the last one.
static Peer extract(int channels, int channel)
{
    return [=](const variants::Call& call) {
        return [=, from = mat(call, 0, channels), to = mat(call, call.buffers().size() - 1)] {
            // "to" is const here, so OpenCV has to write into the call's buffer and can't allocate
            // another.
            cv::extractChannel(from, to, channel);
        };
    };
}
static const AddPeer extractRgb("inmbChannelExtractFromRGB", extract(3, 1));
static const AddPeer extractRgba("inmbChannelExtractFromRGBA", extract(4, 1));
static const AddPeer extractYuyv("inmbChannelExtractFromYUYV", extract(2, 0));

static Peer merge(int planes)
{
    return [=](const variants::Call& call) {
        std::vector<cv::Mat> from;
        for (int i = 0; i < planes; ++i)
            from.push_back(mat(call, i));
        // The result follows the sources: for 3 planes, buffers 0 to 2 go to buffer 3 with 3
        // channels.
        return [from, to = mat(call, planes, planes)] { cv::merge(from, to); };
    };
}
static const AddPeer interleave("nmbInterleaveu8", merge(2));
static const AddPeer combine2("nmbChannelCombine2Planesu8", merge(2));
static const AddPeer combine3("nmbChannelCombine3Planesu8", merge(3));
static const AddPeer combine4("nmbChannelCombine4Planesu8", merge(4));

static const AddPeer deinterleave("nmbDeinterleaveu8", [](const variants::Call& call) {
    return [from = mat(call, 0, 2), to = std::vector{mat(call, 1), mat(call, 2)}]() mutable {
        cv::split(from, to);
    };
});
