#include "opencv.h"

namespace {

Peer transpose(int channels)
{
    return [=](const columns::Call& call) {
        return [a = mat(call, 0, channels), d = mat(call, 1, channels)] { cv::transpose(a, d); };
    };
}
const AddPeer transposeu8("nmbTransposeu8", transpose(1)), transposeu16("nmbTransposeu16", transpose(1)),
    transposef32("nmbTransposef32", transpose(1)), transposeRgb("nmbTransposeRGB888u8", transpose(3));

Peer flip(int channels)
{
    return [=](const columns::Call& call) {
        const int direction = int(call.value(6)), code = direction == 1 ? 1 : direction == 2 ? 0 : -1;
        return [=, a = mat(call, 0, channels), d = mat(call, 1, channels)] { cv::flip(a, d, code); };
    };
}
const AddPeer flipu8("nmbFlipu8", flip(1)), flipu16("nmbFlipu16", flip(1)),
    flipRgb("nmbFlipRGB888u8", flip(3));

} // namespace
