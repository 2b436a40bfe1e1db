/*
 * Pairs names with OpenCV's transpose and flip from the call's buffer 0 to buffer 1, moving pixels
 * of one or three channels whole.
 */
#include "opencv.h"

namespace {

Peer transpose(int channels)
{
    return [=](const variants::Call& call) {
        // "d" can't be reallocated, so it needs the rows and columns of "a" swapped.
        return [a = mat(call, 0, channels), d = mat(call, 1, channels)] { cv::transpose(a, d); };
    };
}

Peer flip(int channels)
{
    return [=](const variants::Call& call) {
        // Direction 1 mirrors left and right, 2 top and bottom, and other values both.
        const int direction = int(call.value(6)), code = direction == 1 ? 1 : direction == 2 ? 0 : -1;
        return [=, a = mat(call, 0, channels), d = mat(call, 1, channels)] { cv::flip(a, d, code); };
    };
}

const AddPeer all[] = {{"nmbTransposeu8", transpose(1)},
                       {"nmbTransposeu16", transpose(1)},
                       {"nmbTransposef32", transpose(1)},
                       {"nmbTransposeRGB888u8", transpose(3)},
                       {"nmbFlipu8", flip(1)},
                       {"nmbFlipu16", flip(1)},
                       {"nmbFlipRGB888u8", flip(3)}};

} // namespace
