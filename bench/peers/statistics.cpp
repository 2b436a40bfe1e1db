#include "opencv.h"

#include <opencv2/core/hal/hal.hpp>

namespace {

const AddPeer average("nmbAverageu8",
                      [](const columns::Call& call) { return [a = mat(call, 0)] { cv::mean(a); }; });

Peer minMax()
{
    return [](const columns::Call& call) {
        return [a = mat(call, 0)] {
            double low, high;
            cv::Point lowest, highest;
            cv::minMaxLoc(a, &low, &high, &lowest, &highest);
        };
    };
}
const AddPeer minMaxu8("nmbMinMaxLocu8", minMax()), minMaxu16("nmbMinMaxLocu16", minMax()),
    minMaxs16("nmbMinMaxLocs16", minMax()), minMaxs32("nmbMinMaxLocs32", minMax()),
    minMaxf32("nmbMinMaxLocf32", minMax());

const AddPeer bits("nmbBitCountu8", [](const columns::Call& call) {
    return [a = mat(call, 0)] { cv::norm(a, cv::NORM_HAMMING); };
});
const AddPeer distance("nmbHammingDistanceu8", [](const columns::Call& call) {
    return [a = mat(call, 0), b = mat(call, 1)] { cv::norm(a, b, cv::NORM_HAMMING); };
});

// Without the cost of a matrix around so few bytes.
Peer distanceOf(int bytes)
{
    return [=](const columns::Call& call) {
        return [=, a = call.buffers()[0].data, b = call.buffers()[1].data] {
            const volatile int sink = cv::hal::normHamming(a, b, bytes);
            (void)sink;
        };
    };
}
const AddPeer distance32("nmbHammingDistance32x1u8", distanceOf(32)),
    distance64("nmbHammingDistance64x1u8", distanceOf(64));

} // namespace
